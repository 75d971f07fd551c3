// What the library asks of the system it runs on: plug-in bundles, the host's folder, the clock,
// the type mark of output files and the form of texts.
#pragma once

#include <cstddef>
#include <cstdint>
#include <ctime>
#include <string>

namespace nuv {

/// A plug-in bundle is a shared object whose SONAME is its identifier and which the host process
/// has already loaded. Nothing is ever searched for on disk: no path setting can choose which code
/// runs.
struct Bundle;
Bundle* nuv_MacLoadFramework(const char* identifier);  // null: not known to this process
void* bundle_symbol(Bundle* bundle, const char* entry_point);
void bundle_release(Bundle* bundle);

/// "<folder of the host program>/Frameworks", without a '/' at the end; empty when not available.
std::string host_frameworks_dir();

time_t nuv_time(time_t* out);
struct tm* nuv_localtime_r(const time_t* time, struct tm* out);
struct tm* nuv_gmtime_r(const time_t* time, struct tm* out);
/// UTC minus local time in minutes, summer time included: negative east of Greenwich. 0, or -1 when
/// the zone can't be had. The first form asks for now, the second for a given moment.
int nuv_timediff(int* minutes);
int nuv_timediff(time_t when, int* minutes);

/// Marks a file's type. There is no such mark on this system: 0 when the file exists, else -1.
int nuvMac_SetPDFFileType(const char* path);
int nuvMac_SetTEXTFileType(const char* path);
int nuvMac_SetUTF8FileType(const char* path);

/// Between wide and multibyte text, by the user's locale. Both answer how much room the result
/// takes with its end; 0 when the text can't be converted or the destination is too small. Without
/// a destination they only measure.
size_t KZ_uni2mb(const wchar_t* text, char* destination, size_t capacity);
size_t KZ_mb2uni(const char* text, wchar_t* destination, size_t capacity);

}  // namespace nuv
