// Brings a row of samples to the full width of the image.
#pragma once

#include <cstddef>
#include <cstdint>

namespace nuv {

/// Writes width x factor samples. Those between two source samples are interpolated; the ones after
/// the last repeat it.
void interpolate_row(const uint8_t* source, size_t width, int factor, uint8_t* out);

/// The same without interpolation: every sample `factor` times.
void repeat_row(const uint8_t* source, size_t width, int factor, uint8_t* out);

}  // namespace nuv
