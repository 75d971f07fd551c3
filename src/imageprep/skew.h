// The small angle by which the text of a scanned page is turned.
#pragma once

#include <cstdint>

namespace nuv {

/// 10 degrees: pages turned further are not straightened.
inline constexpr double kMaxSkew = 0.17453292519943295;

// Result codes; 0 is success.
inline constexpr int kSkewNoDirection = 11301;  // writing direction not decided
inline constexpr int kSkewBadArgument = 11302;
inline constexpr int kSkewAreaTooSmall = 11303;  // for the measuring windows
inline constexpr int kSkewUnstable = 11304;      // too few measurements, or they don't agree
inline constexpr int kSkewAreaOutside = 11305;   // the area leaves the image
inline constexpr int kSkewBadRecord = 11306;     // image or area record
inline constexpr int kSkewNoMemory = 11307;
inline constexpr int kSkewRegionOutside = 11308;  // the text region leaves the image
inline constexpr int kSkewRegionSmall = 11309;    // the text region is under half an inch
inline constexpr int kSkewBeyondLimit = 11310;    // more than 10 degrees
inline constexpr int kSkewAboveLimit = 11311;     // the same, told apart by sign
inline constexpr int kSkewBelowLimit = 11312;

/// Measures the skew of a 1-bit page, in radians; positive when the content is turned
/// counterclockwise as displayed. On failure the angle is 0.0, except beyond the limit, where it is
/// still given.
int OCRSkew_Detect(const uint8_t* data, int bytes_per_line, int width, int height, int resolution,
                   double* angle);
/// The same with a resolution for each axis; 11311 and 11312 tell the sign of an angle out of
/// range. With `retry` a page whose text can't be measured one way is tried the other way.
int bodyOCRSkew_Detect(const uint8_t* data, int bytes_per_line, int width, int height,
                       int x_resolution, int y_resolution, double* angle, bool retry);
/// With `retry`.
int OCRSkew_DetectEX(const uint8_t* data, int bytes_per_line, int width, int height,
                     int x_resolution, int y_resolution, double* angle);

}  // namespace nuv
