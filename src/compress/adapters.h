// Image records to compressed data and back: JPEG, Flate and MMR.
//
// Results: 0 done; -100 no memory; -101 the output does not fit; -102 the JPEG codec refused or
// could not decode; -103 it could not encode; -104 bad argument or image type; -107 Flate failed;
// -108 MMR failed. On failure the size is 0.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

inline constexpr int kCodecRefused = -102;  // besides those of nuv.h

// More 24-bit types: red comes first in the first; the second is coded without colour conversion.
inline constexpr uint32_t kTypeRgb = 0x10088;
inline constexpr uint32_t kTypeUnconverted = 0x20088;

/// JPEG of a gray or 24-bit image, with a JFIF segment, into the caller's buffer.
int KZ_TBM2JPGmem(const TBM& image, int quality, uint8_t* buffer, uint32_t capacity,
                  uint32_t* size);
/// The same into a new block; null on failure, with the reason in *status.
ByteBlock KZ_TBM2JPGstream(const TBM& image, int quality, uint32_t* size, int* status);
/// The same into a file, with an optional comment.
int KZ_TBM2JPG(const TBM* image, const char* path, int quality, bool jfif, const char* comment);
/// With a wide path, here and below: -1 when the user's locale has no form for it.
int KZ_TBM2JPG_wc(const TBM* image, const wchar_t* path, int quality, bool jfif,
                  const char* comment);

/// Decodes the JPEG at an offset of a file. Without `decode` only the header is read: the record
/// then has no pixels. With it the record's pixels are new, from malloc, and the caller frees them.
int KZ_JPG2TBM(const char* path, uint32_t offset, TBM* image, bool decode);
int KZ_JPG2TBM_wc(const wchar_t* path, uint32_t offset, TBM* image, bool decode);
/// The same from memory.
int KZ_JPGmem2TBM(const uint8_t* data, uint32_t size, TBM* image, bool decode);

/// zlib stream of the packed rows of an image.
int KZ_TBM2DFXmem(const TBM& image, uint8_t* buffer, uint32_t capacity, uint32_t* size);
int KZ_Image2DFXmem(const uint8_t* rows, int32_t bytes_per_line, int32_t row_bytes,
                    int32_t row_count, uint8_t* buffer, uint32_t capacity, uint32_t* size);
/// ITU-T T.6 data of a 1-bit image. The buffer begins at an even address.
int KZ_TBM2MMRmem(const TBM& image, uint8_t* buffer, uint32_t capacity, uint32_t* size);
int KZ_RBM2MMRmem(const RBM& raster, uint8_t* buffer, uint32_t capacity, uint32_t* size);

}  // namespace nuv
