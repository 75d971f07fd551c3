// Recognising the text blocks of a page.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Bit 31 of a page's language word: the page is made without OCR.
inline constexpr uint32_t kNoOcr = 0x80000000;

/// Recognises the text blocks of an analysis record, each by the engine of its language, and
/// appends what was read. A block that can't be read is marked so and keeps no text. Without OCR
/// (bit 31 of the language word) nothing happens. -101 no room, -1 no blocks or a failed page,
/// -106, -105 or -100 when an engine doesn't start.
int KZ_makeOCROF(uint8_t* record, uint32_t capacity, const OcrImage& image, uint32_t language);
/// The same for a page image. -113 unless it is 1-bit with equal resolutions, -114 without blocks.
/// `lost_blocks`, when given, counts the blocks whose text an engine failed to deliver; one that
/// holds no text is not among them.
int KZ_spmakeOCROF(uint8_t* record, uint32_t capacity, const TBM& work, uint32_t language,
                   int* lost_blocks = nullptr);

/// Called with each record that was recognised, when set.
extern void (*recognised_record)(const uint8_t* record);

}  // namespace nuv
