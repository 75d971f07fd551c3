// Between wide strings and the multibyte form of the user's locale.
#include <clocale>
#include <cstdlib>
#include <cwchar>

#include "platform/platform.h"

namespace nuv {
namespace {

/// The user's own locale for this thread while it lives; the host's choice stays as it was.
class UserLocale {
  public:
    UserLocale()
        : locale_(newlocale(LC_CTYPE_MASK, "", nullptr)),
          before_(uselocale(locale_)) {}  // without a locale it only tells the one in use
    ~UserLocale() {
        uselocale(before_);
        if (locale_) freelocale(locale_);
    }
    UserLocale(const UserLocale&) = delete;
    UserLocale& operator=(const UserLocale&) = delete;

  private:
    locale_t locale_, before_;
};

template <class To, class From, class Convert>
size_t convert(const From* text, To* destination, size_t capacity, Convert function) {
    const UserLocale locale;
    const size_t length = function(nullptr, text, 0);
    if (length == static_cast<size_t>(-1)) return 0;
    if (!destination) return length + 1;
    return capacity > length ? function(destination, text, length + 1) + 1 : 0;
}

}  // namespace

size_t KZ_uni2mb(const wchar_t* text, char* destination, size_t capacity) {
    return convert(text, destination, capacity, std::wcstombs);
}

size_t KZ_mb2uni(const char* text, wchar_t* destination, size_t capacity) {
    return convert(text, destination, capacity, std::mbstowcs);
}

}  // namespace nuv
