// A page written in letters that the test engine reads (tests/engines/letters.h).
#pragma once

#include <string>
#include <vector>

#include "common/image.h"
#include "support/ocr_page.h"

namespace nuv::test {

class LetterPage {
  public:
    LetterPage(int width, int height, int resolution = 300)
        : width_(width),
          height_(height),
          resolution_(resolution),
          pixels_(static_cast<size_t>(width) * static_cast<size_t>(height), 255) {}

    /// Writes lines of words. `dot` is the width of a letter's dot in pixels; a capital is 7 dots
    /// high, and a line begins 13 dots below the one before it. Returns the rectangle of the ink.
    AreaRect write(const std::vector<std::string>& lines, int x, int y, int dot = 6);

    /// The words so far. Their boxes are as high as the font: capitals and some room around them.
    const std::vector<OcrWord>& words() const { return words_; }

    /// Black on white, 8 bits a pixel. The pixels are the page's own.
    TBM gray() {
        return {pixels_.data(), width_,    width_, height_, resolution_,
                resolution_,    kTypeGray, 0,      nullptr};
    }
    /// The same with 1 bit a pixel, as it is now.
    TBM bilevel();

  private:
    int width_, height_, resolution_;
    Bytes pixels_, bits_;
    std::vector<OcrWord> words_;
};

}  // namespace nuv::test
