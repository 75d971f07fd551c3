/*
 * Wraps an iconv conversion that is opened once and serves many strings, each from a fresh start.
 */
#include "support/recode.h"

#include <stdexcept>

namespace nuv::test {

Recoder::Recoder(const char* from, const char* to) : state_(iconv_open(to, from)) {
    if (state_ == reinterpret_cast<iconv_t>(-1))
        throw std::runtime_error(std::string("no conversion from ") + from + " to " + to);
}

Recoder::~Recoder() {
    iconv_close(state_);
}

std::optional<std::string> Recoder::operator()(std::string_view text) const {
    std::string out(4 * text.size() + 8, '\0');
    char* from = const_cast<char*>(text.data());
    char* to = out.data();
    size_t from_left = text.size(), to_left = out.size();
    // Drops any state that an earlier, failed call has left.
    iconv(state_, nullptr, nullptr, nullptr, nullptr);
    if (iconv(state_, &from, &from_left, &to, &to_left) == static_cast<size_t>(-1)) return {};
    // Writes what the conversion still holds back; only after that does to_left give the final
    // length.
    if (iconv(state_, nullptr, nullptr, &to, &to_left) == static_cast<size_t>(-1)) return {};
    out.resize(out.size() - to_left);
    return out;
}

}  // namespace nuv::test
