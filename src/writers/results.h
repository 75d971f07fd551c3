// Result codes that the writers and their output device share.
#pragma once

namespace nuv {

inline constexpr int kWriterBadArgument = -1901;  // also: no output attached
inline constexpr int kWriterNoMemory = -1902;
inline constexpr int kWriterFileFailed = -1903;
inline constexpr int kWriterBufferFull = -1904;
inline constexpr int kWriterTooLong = -1905;  // a text, or an update with too many objects
inline constexpr int kWriterNoDate = -1906;
inline constexpr int kWriterWrongState = -1907;
inline constexpr int kWriterBadObject = -1908;  // or nothing to write
inline constexpr int kWriterOtherByteOrder = -1909;
inline constexpr int kWriterBadPage = -1910;
inline constexpr int kWriterTooLarge = -1911;      // the output would pass 2 GB
inline constexpr int kWriterOldVersion = -1913;    // the text's fonts need a later PDF version
inline constexpr int kWriterPageTooLarge = -1914;  // too many objects
inline constexpr int kWriterNoPage = -1915;

}  // namespace nuv
