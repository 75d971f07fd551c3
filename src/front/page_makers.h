// Page makers: each turns one prepared page into a one-page container image in a buffer.
//
// They answer 0, -101 when the buffer can't hold the page, and -104 for an image that a page can't
// store. A capacity that is no multiple of 4 counts as the next lower one: everything in a page
// begins and ends on a 4-byte boundary.
#pragma once

#include <cstdint>
#include <functional>

#include "common/image.h"
#include "front/setup.h"

namespace nuv {

/// Page image and text layer.
int KZ_spmakeTYPE0(const TBM& image, const AreaRect* area, uint8_t* buffer, uint32_t capacity,
                   uint32_t language, const ModeTable& mode);
/// Text only: one analysis record. Warning 1003 when the text of some blocks is missing.
int KZ_spmakeTYPE1(const TBM& image, const AreaRect* area, uint8_t* buffer, uint32_t capacity,
                   uint32_t language, const ModeTable& mode);
int KZ_spmakeTYPE2(const TBM& image, const AreaRect* area, uint8_t* buffer, uint32_t capacity,
                   uint32_t language, const ModeTable& mode);
/// A compact page of a gray or colour page. With a 1-bit page given, the layout is taken from it
/// and its pixels change. The text image, which may be null, is the 1-bit page at twice the
/// resolution.
int KZ_makeTYPE2(const RBM& source, const RBM* given_page, const RBM* text_image,
                 const AreaRect* area, uint8_t* buffer, uint32_t capacity, uint32_t language,
                 const ModeTable& mode);
int KZ_spmakeTYPE3(const TBM& image, const AreaRect* area, uint8_t* buffer, uint32_t capacity,
                   uint32_t language, const ModeTable& mode);

/// The page maker of a page type.
int build_page(int page_type, const TBM& image, const AreaRect* area, uint8_t* buffer,
               uint32_t capacity, uint32_t language, const ModeTable& mode);

/// Makes a page of the current type in the caller's buffer; only while memory is the output.
int NUVC_spmakemem(const TBM* image, const AreaRect* area, void* buffer, uint32_t capacity);

/// Copies n bytes of ready JPEG data into a page. 0 or an error.
using JpegCopyFn = std::function<int(uint8_t* destination, uint32_t n)>;
/// From an encoded stream, which is freed as soon as it is copied.
JpegCopyFn outputmemfree(ByteBlock& stream);
/// From the start of a file. -1001 when it can't be opened or is shorter than n.
JpegCopyFn outputfile(const char* path);
/// From the caller's memory.
JpegCopyFn outputmem(const void* data);

/// A page of type 0 around n bytes of ready JPEG data. `image` gives size, resolution and colour,
/// and the pixels to recognise when it has any; pixels that it owns are freed as early as possible.
int KZ_spmakeTYPE0jpgX(const JpegCopyFn& copy, uint32_t n, PageImage& image, uint8_t* buffer,
                       uint32_t capacity, uint32_t language, const ModeTable& mode);

/// Whether a page can say how large this image is: its fields for the two sides have 16 bits.
bool sides_fit_page(const TBM& image);
/// The same, and pixels and palette are there and rows are long enough to be read.
bool readable_page_image(const TBM& image);

}  // namespace nuv
