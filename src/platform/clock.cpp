// The clock and the local time zone.
#include "platform/platform.h"

namespace nuv {

time_t nuv_time(time_t* out) {
    return time(out);
}
struct tm* nuv_localtime_r(const time_t* when, struct tm* out) {
    // localtime_r alone need not look at a zone that was set after the program started.
    tzset();
    return localtime_r(when, out);
}
struct tm* nuv_gmtime_r(const time_t* when, struct tm* out) {
    return gmtime_r(when, out);
}

int nuv_timediff(int* minutes) {
    return nuv_timediff(time(nullptr), minutes);
}

int nuv_timediff(time_t when, int* minutes) {
    struct tm local;
    if (!minutes || !nuv_localtime_r(&when, &local)) return -1;
    *minutes = static_cast<int>(-local.tm_gmtoff / 60);
    return 0;
}

}  // namespace nuv
