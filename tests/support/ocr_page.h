// Pages with recognised text, made as the recognition engines would return it: every character in
// its language's code, with the box that its ink fills.
#pragma once

#include <string>
#include <vector>

#include "support/stored_pages.h"

namespace nuv::test {

struct OcrBlock {
    uint8_t language;                // as in a block entry
    std::vector<std::string> lines;  // UTF-8; in East Asian text ASCII becomes full-width
    int x = 100, y = 100;            // top left corner, pixels
    bool vertical = false;           // lines run down, the first one at the right
    int points = 12;
    uint16_t kind = kBlockText;
};

/// A piece of a line without spaces. The box is as high as the font, as viewers measure words; that
/// of a vertical word is as wide.
struct OcrWord {
    std::string text;
    int x, y, width, height;  // pixels
};

struct OcrPage {
    Bytes record;                // the analysis record
    std::vector<OcrWord> words;  // in reading order

    Bytes with_image() const;  // page type 0, over an empty bilevel image
    Bytes text_only() const;   // page type 1
};

inline constexpr int kOcrPageWidth = 1748, kOcrPageHeight = 2480;  // A5
inline constexpr int kOcrPageResolution = 300;

OcrPage ocr_page(const std::vector<OcrBlock>& blocks);

/// Two lines in each language and code page, side by side on one page, then the four East Asian
/// languages in vertical lines.
const std::vector<OcrBlock>& blocks_of_every_language();

}  // namespace nuv::test
