// A 1-bit page of letter-like marks, turned by geometry: every pixel is traced back to the straight
// page, so the angle is exact.
#pragma once

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace nuv {

inline constexpr double kRadian = 3.141592653589793 / 180;  // of one degree

struct TextPage {
    int dpi, width, height, row_bytes;
    std::vector<uint8_t> data;

    TextPage(int dpi_, int width_, int height_)
        : dpi(dpi_),
          width(width_),
          height(height_),
          row_bytes((width + 7) / 8),
          data(static_cast<size_t>(row_bytes) * static_cast<size_t>(height)) {}

    void blacken(int x, int y) {
        data[static_cast<size_t>(y) * static_cast<size_t>(row_bytes) +
             static_cast<size_t>(x) / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
    }
};

/// Whether the straight page is black at (along, across) the text lines.
inline bool text_ink(int dpi, double along, double across) {
    const double pitch = dpi / 5.0, advance = dpi / 14.0;
    const double line = std::floor(across / pitch), letter = std::floor(along / advance);
    // Which letter stands here: some are gaps between words, some have an upper or a lower length.
    const auto kind = (static_cast<uint32_t>(line * 131 + letter + 9999) * 2654435761U >> 16) % 12;
    if (kind < 2) return false;
    const double x = (along - letter * advance) / advance, y = (across - line * pitch) / pitch;
    const double top = kind == 2 || kind == 3 ? 0.15 : 0.3, bottom = kind == 4 ? 0.75 : 0.6;
    return x < 0.8 && y >= top && y < bottom;
}

/// 6 x 8 inches of text; positive degrees turn it counterclockwise as displayed.
inline TextPage text_page(int dpi, double degrees, bool vertical) {
    TextPage page(dpi, 6 * dpi, 8 * dpi);
    const double cosine = std::cos(degrees * kRadian), sine = std::sin(degrees * kRadian);
    const double cx = page.width / 2.0, cy = page.height / 2.0, margin = 0.6 * dpi;
    for (int y = 0; y < page.height; y++) {
        for (int x = 0; x < page.width; x++) {
            const double sx = (x - cx) * cosine - (y - cy) * sine;
            const double sy = (x - cx) * sine + (y - cy) * cosine;
            if (std::fabs(sx) > cx - margin || std::fabs(sy) > cy - margin) continue;
            if (vertical ? text_ink(dpi, sy, sx) : text_ink(dpi, sx, sy)) page.blacken(x, y);
        }
    }
    return page;
}

}  // namespace nuv
