// Text from one character set to another by the system's own tables.
#pragma once

#include <iconv.h>

#include <optional>
#include <string>
#include <string_view>

namespace nuv::test {

class Recoder {
  public:
    Recoder(const char* from, const char* to);
    ~Recoder();
    Recoder(const Recoder&) = delete;
    Recoder& operator=(const Recoder&) = delete;

    /// Nothing when a character is unknown to either set.
    std::optional<std::string> operator()(std::string_view text) const;

  private:
    iconv_t state_;
};

}  // namespace nuv::test
