// A 1-bit page at 300 dpi with paragraphs of real characters (data/glyphs.txt).
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "common/image.h"
#include "support/folders.h"

namespace nuv {

struct Glyph {
    int advance, left, top, width, height;
    std::string rows;  // in hexadecimal, each of whole bytes

    // A row takes whole bytes, so two digits for each eight pixels begun. A digit holds four
    // pixels, the leftmost in its highest bit. With width 10 a row has 4 digits, and x = 5 reads
    // digit 1 of the row and shifts it by 2. The digits have to be lower case, and x and y inside
    // the bitmap.
    bool black(int x, int y) const {
        const int digits = (width + 7) / 8 * 2;
        const char digit = rows[static_cast<size_t>(y * digits + x / 4)];
        return (digit <= '9' ? digit - '0' : digit - 'a' + 10) >> (3 - x % 4) & 1;
    }
};

/// The sample texts by name, as the glyphs of their characters.
inline const std::map<std::string, std::vector<Glyph>>& sample_texts() {
    static const auto texts = [] {
        std::ifstream file(std::filesystem::path(test::kTestFolder) / "language/data/glyphs.txt");
        std::map<std::string, std::string> names;
        std::string line, name, character;
        // An empty line parts the texts from the glyphs. Extraction stops at white space, so a
        // text can't contain any.
        while (std::getline(file, line) && !line.empty())
            std::istringstream(line) >> name >> names[name];
        std::map<std::string, Glyph> glyphs;
        for (Glyph g;
             file >> character >> g.advance >> g.left >> g.top >> g.width >> g.height >> g.rows;)
            glyphs[character] = g;

        std::map<std::string, std::vector<Glyph>> out;
        for (const auto& [title, text] : names) {
            for (size_t i = 0, end; i < text.size(); i = end) {
                // Bytes of the form 10xxxxxx continue a UTF-8 character, so end stops at the next
                // leading byte. A character of three bytes at i = 0 gives end = 3. One without a
                // glyph makes at() throw.
                for (end = i + 1; end < text.size() && (text[end] & 0xC0) == 0x80;)
                    end++;
                out[title].push_back(glyphs.at(text.substr(i, end - i)));
            }
        }
        return out;
    }();
    return texts;
}

struct Paragraph {
    std::string text;
    int lines = 5;
    int length = 900;  // of a line, in pixels
    int tracking = 0;  // added to the distance of the characters
    bool vertical = false;
};

class TypesetPage {
  public:
    static constexpr int kWidth = 1400, kEm = 42, kLinePitch = 62, kMargin = 100;

    /// The lines sink by `slope` pixels a pixel.
    explicit TypesetPage(int height, double slope = 0)
        : height_(height), slope_(slope), bits_(static_cast<size_t>(kWidth / 8 * height)) {}

    // Points into bits_, so the page has to outlive the image.
    OcrImage image() { return {bits_.data(), kWidth / 8, kWidth, height_, 300}; }

    /// Sets a paragraph below the last one and returns the rectangle of its ink.
    AreaRect add(const Paragraph& paragraph) {
        const std::vector<Glyph>& text = sample_texts().at(paragraph.text);
        // An inverted box, so that the first black pixel sets all four sides.
        left_ = top_ = INT32_MAX;
        right_ = bottom_ = 0;
        size_t next = 0;
        for (int line = 0; line < paragraph.lines; line++) {
            const int across = line * kLinePitch;
            for (int along = 0; along < paragraph.length;) {
                // The index runs on from line to line and wraps at the end of the text, so a short
                // text fills a paragraph of any size.
                const Glyph& glyph = text[next++ % text.size()];
                if (paragraph.vertical) {
                    draw(glyph, kWidth / 2 - across, y_ + along);
                    along += kEm;
                } else {
                    draw(glyph, kMargin + along, y_ + across);
                    along += glyph.advance + paragraph.tracking;
                }
            }
        }
        // Measured from the lowest ink, so what the slope adds is already included.
        y_ = bottom_ + 60;
        return {left_, top_, right_ - left_ + 1, bottom_ - top_ + 1};
    }

    /// Leaves room above the next paragraph.
    void skip(int height) { y_ += height; }

  private:
    void draw(const Glyph& glyph, int x0, int y0) {
        for (int v = 0; v < glyph.height; v++) {
            for (int u = 0; u < glyph.width; u++) {
                if (!glyph.black(u, v)) continue;
                const int x = x0 + glyph.left + u;
                // The slope shifts whole columns of pixels and doesn't rotate the glyphs: at 0.01
                // a pixel at x = 500 sinks by 5.
                const int y = y0 + glyph.top + v + static_cast<int>(std::lround(slope_ * x));
                // A row is 175 bytes, with the leftmost pixel in the highest bit: x = 10 sets 0x20
                // in byte 1. Ink below the page makes at() throw.
                bits_.at(static_cast<size_t>(y * (kWidth / 8) + x / 8)) |=
                    static_cast<uint8_t>(0x80 >> x % 8);
                left_ = std::min(left_, x);
                right_ = std::max(right_, x);
                top_ = std::min(top_, y);
                bottom_ = std::max(bottom_, y);
            }
        }
    }

    int height_;
    double slope_;
    std::vector<uint8_t> bits_;
    int y_ = 60;
    int left_ = 0, top_ = 0, right_ = 0, bottom_ = 0;  // of the paragraph
};

}  // namespace nuv
