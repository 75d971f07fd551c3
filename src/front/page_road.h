// The road of a page from pixels to the open writer, and its single steps for pages that join or
// leave it elsewhere.
#pragma once

#include <cstddef>
#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Fills in a missing resolution, and replaces one at which the page would be over 200 inches long.
/// 1 when it changed something: such a page is made without OCR.
int checksize(int32_t width, int32_t height, int32_t& x_res, int32_t& y_res);
/// The same for an image that becomes a page of this type.
int KZ_TBMchecksize(TBM& image, uint32_t page_type);

/// In place of a page type: type 0 around a JPEG stream that is encoded first.
inline constexpr int kJpegFirst = -1;
/// Bytes that the page buffer takes. Changes the type where the image can't become such a page.
size_t getsize_tbm(const TBM& image, int& page_type, uint32_t compression);

/// Room for the text layer of a page around ready JPEG data.
inline constexpr size_t kTextLayerRoom = 8 << 20;

/// Turns a bilevel copy of the page into its new pixels. 0 or a negative error.
int binarise_over_pixels(TBM& image);

/// Detects direction and skew as the options ask and corrects them into `corrected`, which stays
/// empty when there is nothing to correct. The area turns with the page. Positive: not decided, so
/// no OCR.
int DoPreproc(const TBM& image, PageImage* corrected, AreaRect* area, uint32_t options);
/// The area's place on a page turned by a right angle; width and height are those before turning.
AreaRect turned_area(const AreaRect& area, int direction, int32_t width, int32_t height);
/// Goes on with the corrected image: copied over the page's pixels when it takes at most `room`
/// bytes there, else in their place.
void adopt_corrected(PageImage& page, PageImage corrected, size_t room);

/// Makes a page of this type and hands it to the open writer.
int KZ_spmake(const TBM& image, const AreaRect* area, uint32_t page_type, uint32_t language);

}  // namespace nuv
