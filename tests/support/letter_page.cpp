/*
 * Draws text as scaled dot letters on an 8-bit page and notes each word with the box a reader
 * should report. Writing only darkens pixels of the gray page. The bilevel form is packed from
 * them on request and shows what was written up to then.
 */
#include "support/letter_page.h"

#include <algorithm>

#include "engines/letters.h"

namespace nuv::test {

AreaRect LetterPage::write(const std::vector<std::string>& lines, int x, int y, int dot) {
    constexpr int kLinePitch = 13, kSpace = 3;
    const AreaRect start{x, y, 0, 0};
    // Capitals fill 72 percent of the font's height. With a dot of 6 they are 42 pixels high, the
    // font 58, and the word box starts 8 above them.
    const int font_height = kCapitalRows * dot * 100 / 72, above = font_height * 14 / 100;
    int right = x;
    for (const std::string& line : lines) {
        bool in_word = false;
        x = start.x;
        for (const char c : line) {
            if (c == ' ') {
                in_word = false;
                x += kSpace * dot;
                continue;
            }
            const Letter letter = find_letter(c);
            for (int row = 0; row < kLetterRows * dot; row++) {
                for (int column = 0; column < letter.width * dot; column++) {
                    if (letter_dot(&letter, row / dot, column / dot))
                        pixels_.at(static_cast<size_t>((y + row) * width_ + x + column)) = 0;
                }
            }
            if (!in_word) words_.push_back({"", x, y - above, 0, font_height});
            in_word = true;
            x += letter.width * dot;
            words_.back().text += c;
            words_.back().width = x - words_.back().x;
            right = std::max(right, x);
            // The blank dot after a letter is added last, so neither the word nor the ink includes
            // it.
            x += dot;
        }
        y += kLinePitch * dot;
    }
    // By now y is a full pitch below the last line; this takes off what lies under its capitals.
    return {start.x, start.y, right - start.x, y - start.y - (kLinePitch - kCapitalRows) * dot};
}

TBM LetterPage::bilevel() {
    const int row = (width_ + 7) / 8;
    bits_.assign(static_cast<size_t>(row) * static_cast<size_t>(height_), 0);
    for (int y = 0; y < height_; y++) {
        for (int x = 0; x < width_; x++) {
            if (pixels_[static_cast<size_t>(y * width_ + x)] < 128)
                bits_[static_cast<size_t>(y * row + x / 8)] |= static_cast<uint8_t>(0x80 >> x % 8);
        }
    }
    // Points into bits_, which the next call refills.
    return {bits_.data(), row, width_, height_, resolution_, resolution_, kTypeBilevel, 0, nullptr};
}

}  // namespace nuv::test
