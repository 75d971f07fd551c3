// Deskew by shearing.
//
// A small turn is two shears: the columns move up or down in a staircase of vertical bands, then
// the rows move left or right in a staircase of horizontal bands. Each band moves by a whole number
// of pixels, so the work is copying memory inside the image, without resampling and without a
// buffer.
//
// One band in the middle of the page stays; the j-th band beside it moves by j. A step of the
// staircase is as long as the line needs to fall by one pixel: 1 / tan(angle).
//
// 1-bit images move whole bytes in the vertical shear and single pixels in the horizontal one, with
// band limits of their own.
#include "imageprep/deskew.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "imageprep/skew.h"

namespace nuv {
namespace {

enum Result { kDone = 0, kBadArgument = 1, kAngleTooLarge = 2 };

/// The part of an image that a shear moves, in bytes, with the bytes of one fill pixel.
struct Plane {
    uint8_t* data;
    int64_t bytes_per_line;
    int64_t width, height;  // pixels
    int64_t pixel_size;     // bytes; 1 for 1-bit images, where `width` then counts bytes
    uint8_t fill[3];
    uint8_t last_byte_mask;  // the bits of a row's last byte that belong to the page

    uint8_t* row(int64_t y) const { return data + y * bytes_per_line; }
};

void fillvalue(const Plane& plane, uint8_t* out, int64_t pixels) {
    if (plane.pixel_size == 1) {
        std::memset(out, plane.fill[0], static_cast<size_t>(pixels));
        return;
    }
    for (int64_t i = 0; i < pixels; i++, out += 3)
        std::memcpy(out, plane.fill, 3);
}

/// Copies between rows. Bands are often a few bytes wide; a call for each would cost the most.
void copy_columns(uint8_t* to, const uint8_t* from, size_t bytes) {
    if (bytes >= 8) {
        std::memcpy(to, from, bytes);
    } else if (bytes >= 4) {
        // Two halves that may overlap.
        std::memcpy(to, from, 4);
        std::memcpy(to + bytes - 4, from + bytes - 4, 4);
    } else {
        for (size_t i = 0; i < bytes; i++)
            to[i] = from[i];
    }
}

/// Moves the columns [begin, end) down by `rows` (up when negative) and fills what they uncover.
void move_columns(const Plane& plane, int64_t begin, int64_t end, int64_t rows) {
    begin = std::max<int64_t>(begin, 0);
    end = std::min(end, plane.width);
    if (begin >= end || rows == 0) return;
    // The last byte of a 1-bit row may hold pixels beyond the page: they stay as they are.
    const bool partial = end == plane.width && plane.last_byte_mask != 0xFF;
    const int64_t whole = partial ? end - 1 : end;
    const int64_t offset = begin * plane.pixel_size;
    const size_t bytes = static_cast<size_t>((whole - begin) * plane.pixel_size);
    const int64_t last = (end - 1) * plane.pixel_size;
    const int mask = plane.last_byte_mask;

    const int64_t step = rows > 0 ? -1 : 1;
    int64_t y = rows > 0 ? plane.height - 1 : 0;  // never overwrite a row still to be read
    for (int64_t left = plane.height; left > 0; left--, y += step) {
        const int64_t from = y - rows;
        const bool inside = from >= 0 && from < plane.height;
        if (bytes > 0) {
            if (inside)
                copy_columns(plane.row(y) + offset, plane.row(from) + offset, bytes);
            else
                fillvalue(plane, plane.row(y) + offset, whole - begin);
        }
        if (partial) {
            uint8_t& byte = plane.row(y)[last];
            const int value = inside ? plane.row(from)[last] : plane.fill[0];
            byte = static_cast<uint8_t>((byte & ~mask) | (value & mask));
        }
    }
}

/// Moves a row of whole-byte pixels right by `pixels` (left when negative).
void move_row(const Plane& plane, int64_t y, int64_t pixels) {
    const int64_t gap = std::min(std::abs(pixels), plane.width);
    const int64_t kept = plane.width - gap;
    uint8_t* row = plane.row(y);
    const size_t bytes = static_cast<size_t>(kept * plane.pixel_size);
    if (pixels > 0) {
        std::memmove(row + gap * plane.pixel_size, row, bytes);
        fillvalue(plane, row, gap);
    } else {
        std::memmove(row, row + gap * plane.pixel_size, bytes);
        fillvalue(plane, row + kept * plane.pixel_size, gap);
    }
}

/// Lengths of the staircase's steps: pixels of width for one row, rows of height for one pixel.
struct Steps {
    double across, down;
};

Steps steps_of(double angle, int x_resolution, int y_resolution) {
    const double x = x_resolution, y = y_resolution;
    return {std::fabs(x / y / std::tan(angle)), std::fabs(y / x / std::tan(angle))};
}

int64_t trunc(double value) {
    return static_cast<int64_t>(value);
}

int deskew_bytes(const Plane& plane, double angle, double flattest, int x_resolution,
                 int y_resolution) {
    if (angle == 0) return kDone;
    if (angle > kMaxSkew || angle < -kMaxSkew) return kAngleTooLarge;
    if (std::fabs(1 / std::tan(angle)) > flattest) return kDone;
    const Steps step = steps_of(angle, x_resolution, y_resolution);
    const int64_t sign = angle > 0 ? 1 : -1;

    const auto bands = [](int64_t length, double band, auto&& move) {
        const int64_t count = trunc(static_cast<double>(length) / band);
        if (count < 1) return;
        const int64_t fixed = count / 2;
        int64_t next;
        for (int64_t k = 0; k <= count; k = next) {
            const int64_t begin = trunc(static_cast<double>(k) * band);
            const int64_t end = k == count ? length : trunc(static_cast<double>(k + 1) * band);
            if (k != fixed) move(begin, end, fixed - k);
            // With very unequal resolutions most bands hold no pixel: go on near the next that
            // does.
            next = std::max(k + 1, trunc(static_cast<double>(begin + 1) / band) - 2);
            if (k < count) next = std::min(next, count);
        }
    };
    bands(plane.width, step.across, [&](int64_t begin, int64_t end, int64_t places_left) {
        move_columns(plane, begin, end, sign * places_left);
    });
    bands(plane.height, step.down, [&](int64_t begin, int64_t end, int64_t places_above) {
        for (int64_t y = begin; y < end; y++)
            move_row(plane, y, -sign * places_above);
    });
    return kDone;
}

/// Moves a 1-bit row right by `pixels` (left when negative); fill pixels enter at the open end.
void move_bits(const Plane& plane, int64_t y, int64_t pixels) {
    uint8_t* row = plane.row(y);
    const int64_t bytes = plane.width;
    const int fill = plane.fill[0];
    uint8_t& last = row[bytes - 1];
    last = static_cast<uint8_t>((last & plane.last_byte_mask) | (fill & ~plane.last_byte_mask));

    const int64_t whole = std::min(std::abs(pixels) / 8, bytes);
    const int shift = static_cast<int>(std::abs(pixels) % 8);
    const int64_t kept = bytes - whole;
    if (pixels < 0) {
        std::memmove(row, row + whole, static_cast<size_t>(kept));
        std::memset(row + kept, fill, static_cast<size_t>(whole));
        if (shift) {
            for (int64_t i = 0; i + 1 < bytes; i++)
                row[i] = static_cast<uint8_t>((row[i] << 8 | row[i + 1]) >> (8 - shift));
            last = static_cast<uint8_t>((last << 8 | fill) >> (8 - shift));
        }
    } else {
        std::memmove(row + whole, row, static_cast<size_t>(kept));
        std::memset(row, fill, static_cast<size_t>(whole));
        if (shift) {
            for (int64_t i = bytes - 1; i > 0; i--)
                row[i] = static_cast<uint8_t>((row[i - 1] << 8 | row[i]) >> shift);
            row[0] = static_cast<uint8_t>((fill << 8 | row[0]) >> shift);
        }
        // What moved past the page's right edge is lost.
        last = static_cast<uint8_t>((last & plane.last_byte_mask) | (fill & ~plane.last_byte_mask));
    }
}

/// Bands of a 1-bit image: the largest whole number below length / band.
int64_t bilevel_bands(int64_t length, double band) {
    return static_cast<int64_t>(std::ceil(static_cast<double>(length) / band)) - 1;
}

void shear_bilevel_columns(const Plane& plane, int64_t width, double step, int64_t sign) {
    const int64_t count = bilevel_bands(width, step);
    if (count < 1) return;
    const int64_t full_bytes = width / 8;
    const int64_t fixed = trunc(static_cast<double>(count / 2) * step) / 8;
    const int64_t most = plane.height - 1;

    const int64_t right =
        std::min(most, trunc(static_cast<double>((full_bytes - fixed) * 8) / step) - 1);
    int64_t begin = fixed + trunc(step) / 8;
    int64_t j = 1;
    for (; j <= right; j++) {
        const int64_t end = fixed + trunc(static_cast<double>(j + 1) * step) / 8;
        move_columns(plane, begin, end, -sign * j);
        begin = end;
    }
    move_columns(plane, begin, plane.width, -sign * j);

    const int64_t left = std::min(most, trunc(static_cast<double>(fixed * 8) / step));
    int64_t end = fixed;
    for (j = 1; j <= left; j++) {
        begin = fixed - (trunc(static_cast<double>(j) * step) + 7) / 8;
        move_columns(plane, begin, end, sign * j);
        end = begin;
    }
    move_columns(plane, 0, end, sign * j);
}

void shear_bilevel_rows(const Plane& plane, double step, int64_t sign) {
    const int64_t count = bilevel_bands(plane.height, step);
    if (count < 1) return;
    const int64_t fixed = trunc(static_cast<double>(count / 2) * step);
    const int64_t most = plane.width * 8 - 1;
    const auto move = [&](int64_t begin, int64_t end, int64_t pixels) {
        for (int64_t y = std::max<int64_t>(begin, 0); y < std::min(end, plane.height); y++)
            move_bits(plane, y, pixels);
    };

    const int64_t above = std::min(most, trunc(static_cast<double>(fixed) / step));
    int64_t end = fixed;
    int64_t k = 1;
    for (; k <= above; k++) {
        const int64_t begin = fixed - trunc(static_cast<double>(k) * step);
        move(begin, end, -sign * k);
        end = begin;
    }
    move(0, end, -sign * k);

    const int64_t below =
        std::min(most, trunc(static_cast<double>(plane.height - fixed) / step) - 1);
    int64_t begin = fixed + trunc(step);
    for (k = 1; k <= below; k++) {
        end = fixed + trunc(static_cast<double>(k + 1) * step);
        move(begin, end, sign * k);
        begin = end;
    }
    move(begin, plane.height, sign * k);
}

bool bad_arguments(const uint8_t* data, int bytes_per_line, int width, int height, int bits,
                   int x_resolution, int y_resolution) {
    return data == nullptr || bytes_per_line < 1 || width < 1 || height < 1 || x_resolution < 1 ||
           y_resolution < 1 || int64_t{bytes_per_line} * 8 < int64_t{width} * bits;
}

// Turns too small to move any pixel.
constexpr double kFlattest = 2147483647.0;
constexpr double kFlattestColour = 715827882.0;

}  // namespace

int OCRDeskewRot_1EX(uint8_t* data, int bytes_per_line, int width, int height, double angle,
                     int fill, int x_resolution, int y_resolution) {
    if (bad_arguments(data, bytes_per_line, width, height, 1, x_resolution, y_resolution))
        return kBadArgument;
    if (angle == 0) return kDone;
    if (angle > kMaxSkew || angle < -kMaxSkew) return kAngleTooLarge;
    if (std::fabs(1 / std::tan(angle)) > kFlattest) return kDone;

    const uint8_t ground = fill & 1 ? 0xFF : 0;
    const int used_bits = (width - 1) % 8 + 1;
    const Plane plane{data,
                      bytes_per_line,
                      (width + 7) / 8,
                      height,
                      1,
                      {ground, ground, ground},
                      static_cast<uint8_t>(0xFF << (8 - used_bits))};
    const Steps step = steps_of(angle, x_resolution, y_resolution);
    const int64_t sign = angle > 0 ? 1 : -1;
    shear_bilevel_columns(plane, width, step.across, sign);
    shear_bilevel_rows(plane, step.down, sign);
    return kDone;
}

int OCRDeskewRot_8EX(uint8_t* data, int bytes_per_line, int width, int height, double angle,
                     uint8_t fill, int x_resolution, int y_resolution) {
    if (bad_arguments(data, bytes_per_line, width, height, 8, x_resolution, y_resolution))
        return kBadArgument;
    const Plane plane{data, bytes_per_line, width, height, 1, {fill, fill, fill}, 0xFF};
    return deskew_bytes(plane, angle, kFlattest, x_resolution, y_resolution);
}

int OCRDeskewRot_24EX(uint8_t* data, int bytes_per_line, int width, int height, double angle,
                      uint8_t fill_blue, uint8_t fill_green, uint8_t fill_red, int x_resolution,
                      int y_resolution) {
    if (bad_arguments(data, bytes_per_line, width, height, 24, x_resolution, y_resolution))
        return kBadArgument;
    const Plane plane{data, bytes_per_line, width, height, 3, {fill_blue, fill_green, fill_red},
                      0xFF};
    return deskew_bytes(plane, angle, kFlattestColour, x_resolution, y_resolution);
}

int OCRDeskewRot_1(uint8_t* data, int bytes_per_line, int width, int height, double angle,
                   int fill) {
    return OCRDeskewRot_1EX(data, bytes_per_line, width, height, angle, fill, 1, 1);
}

int OCRDeskewRot_8(uint8_t* data, int bytes_per_line, int width, int height, double angle,
                   uint8_t fill) {
    return OCRDeskewRot_8EX(data, bytes_per_line, width, height, angle, fill, 1, 1);
}

int OCRDeskewRot_24(uint8_t* data, int bytes_per_line, int width, int height, double angle,
                    uint8_t fill_blue, uint8_t fill_green, uint8_t fill_red) {
    return OCRDeskewRot_24EX(data, bytes_per_line, width, height, angle, fill_blue, fill_green,
                             fill_red, 1, 1);
}

}  // namespace nuv
