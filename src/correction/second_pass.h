// Second binarisation: each text block of a page by a threshold of its own.
//
// The text blocks are found twice, on the page binarised as a whole and on its edge image, where
// light text on a dark ground shows up as well. Blocks that only the edge image knows are tested
// for such text and inverted when they hold it. Everything outside text blocks comes out white.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Bytes of work memory that holds both block lists.
inline constexpr uint32_t kSecondPassWork = 1 << 20;

/// What the first half hands to the second.
struct XbinContext {
    uint8_t* edge_list;  // null: not made
    uint8_t* page_list;
    uint8_t* rest;  // work memory behind the lists
    uint32_t rest_size;
    uint8_t* out;
    int32_t out_bytes_per_line;
    const TBM* image;
};

/// Finds the text blocks of a 1-bit, gray or 24-bit page, or of an area of it when given.
/// Afterwards `out`, a 1-bit buffer of the page's size, holds the page's edge image (1-bit page) or
/// the page binarised as a whole. 0, or -1 when the page can't be binarised.
int KZ_spxbinpre(const TBM& image, const AreaRect* area, uint8_t* out, int32_t out_bytes_per_line,
                 uint8_t* work, uint32_t work_size, XbinContext* context);

/// Merges the two lists, into `record` when given, and binarises `out` again block by block. -100,
/// -101 (the list does not fit) or -104 (image type) on failure.
int KZ_spxbinpost(const XbinContext& context, uint8_t* record, uint32_t capacity);

/// Both halves with work memory of their own: `record` becomes the page's block list.
int KZ_spxbinaDAOFcore(const TBM& image, const AreaRect* area, uint8_t* out,
                       int32_t out_bytes_per_line, uint8_t* record, uint32_t capacity);

}  // namespace nuv
