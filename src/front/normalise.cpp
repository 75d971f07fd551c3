// Bringing a page to one resolution.
//
// Scanners deliver resolutions that differ a little, which is read as a mean, or by two to one,
// which is stretched away by doubling rows or columns. Bilevel pages finer than 350 dpi may be
// halved: that is fine enough for layout and recognition.
#include "front/normalise.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

#include "common/bitrect.h"
#include "front/setup.h"
#include "imageprep/binarise.h"
#include "imageprep/specks.h"
#include "nuv.h"

namespace nuv {
namespace {

constexpr int kHalveAbove = 350;  // dpi

struct Resolution {
    int x, y;
};

/// The pair that stands for (x, y): equal, or exactly two to one, or unchanged when it is neither.
/// False when the page can't be analysed at all.
bool normalise(Resolution* r) {
    constexpr int kCoarse = 100;          // dpi: below, only an exact two to one will do
    constexpr int kClose = 7, kFar = 55;  // in 127ths
    if (r->x == r->y) return true;
    const int64_t high = std::max(r->x, r->y), low = std::min(r->x, r->y);
    // At 48 by 96 the pair passes unchanged, while 72 by 75 is refused although the two are close.
    if (high < kCoarse) return low * 2 == high;
    // The gap as a share of the higher resolution, so one limit serves coarse and fine scans
    // alike. For 200 by 203 it is 3 * 127 / 203 = 1, and both axes become the mean rounded up,
    // 202.
    const int64_t apart = (high - low) * 127 / high;
    if (apart < kClose) {
        r->x = r->y = static_cast<int>((low + high + 1) / 2);
    } else if (apart > kFar && std::abs(high - 2 * low) * 127 / high < kClose) {
        // Rounds the average of low and high / 2, weighing both readings. For 204 by 100 the gap
        // is 64 and the distance from two to one is 2, so half is (200 + 204 + 3) / 4 = 101 and
        // the pair becomes 202 by 101.
        const int half = static_cast<int>((2 * low + high + 3) / 4);
        *r = r->x > r->y ? Resolution{2 * half, half} : Resolution{half, 2 * half};
    }
    // A pair such as 300 by 200 gets here unchanged and still counts as success. It is commonproc
    // that refuses it, once halving has had its chance to make the axes agree.
    return true;
}

/// Halves the columns of 1-bit rows: a pixel is black when either of two was.
void halve_columns(TBM& image) {
    const int row = (image.width + 7) / 8;
    const int half_row = (image.width / 2 + 7) / 8;
    // Works in place. The shorter output rows are packed from the start of the buffer, so going
    // from the top down never overwrites a row that is still to be read.
    for (int y = 0; y < image.height; y++) {
        const uint8_t* in = pixels(image) + int64_t{y} * image.bytes_per_line;
        // The smaller count covers both ends. A width of 8 has one input byte though the output
        // has room for two, and a width of 17 has three, of which only two belong to the 8
        // remaining columns.
        or_column_pairs(in, in, std::min(row, 2 * half_row), pixels(image) + int64_t{y} * half_row);
    }
    image.width /= 2;
    image.bytes_per_line = half_row;
    image.x_res /= 2;
}

// Each output row is the OR of two input rows, so thin black lines survive. Output row y never
// lies behind input row 2 * y, which makes the ascending order safe in place. An odd last row is
// dropped: 5 rows become 2.
void halve_rows(TBM& image) {
    const size_t row = static_cast<size_t>(image.bytes_per_line);
    image.height /= 2;
    image.y_res /= 2;
    for (int y = 0; y < image.height; y++) {
        uint8_t* out = pixels(image) + row * static_cast<size_t>(y);
        const uint8_t* in = pixels(image) + row * 2 * static_cast<size_t>(y);
        for (size_t i = 0; i < row; i++)
            out[i] = in[i] | in[row + i];
    }
}

/// A copy without specks, halved where it is finer than 350 dpi.
int KZ_spEDproc(const TBM& source, PageImage* result, AreaRect* area) {
    // Only the header is copied here. Once `data` is replaced, `clean` and the result's record
    // describe the same new pixels, and the result owns them.
    TBM clean = source;
    clean.bytes_per_line = (source.bytes_per_line + 3) / 4 * 4;
    clean.data = new_bytes(pixel_bytes(clean)).release();
    *result = PageImage::adopt(clean);
    if (result->empty()) return NUV_ERR_MEMORY;
    const size_t row = packed_row_bytes(source.width, 1);
    for (int y = 0; y < source.height; y++)
        std::memcpy(pixels(clean) + int64_t{y} * clean.bytes_per_line,
                    pixels(source) + int64_t{y} * source.bytes_per_line, row);
    if (const int failed = KZ_spNReduction(clean)) {
        result->reset();
        return failed;
    }
    // The tests read `clean`, whose header keeps the resolution from before halving. Each axis is
    // halved at most once, so 1200 dpi becomes 600 and not 300.
    if (clean.y_res > kHalveAbove) {
        halve_rows(result->record);
        if (area) area->y /= 2, area->height /= 2;
    }
    if (clean.x_res > kHalveAbove) {
        halve_columns(result->record);
        if (area) area->x /= 2, area->width /= 2;
    }
    return 0;
}

// Needs lines allocated at twice the row size, as make_bilevel does. The second half of each line
// becomes the copy of the first, and halving bytes_per_line then turns 100 lines of 64 bytes into
// 200 rows of 32 without moving them.
void double_rows(TBM& image) {
    const int32_t row = image.bytes_per_line / 2;
    for (int y = 0; y < image.height; y++) {
        uint8_t* pair = pixels(image) + int64_t{y} * image.bytes_per_line;
        std::memcpy(pair + row, pair, static_cast<size_t>(row));
    }
    image.height *= 2;
    image.bytes_per_line = row;
    image.y_res *= 2;
}

// Needs the same double-length lines as double_rows, but the widened row fills the whole line, so
// bytes_per_line stays as it is.
void double_columns(TBM& image) {
    static const auto doubled = [] {
        std::array<uint8_t, 16> table{};
        // Every bit of a nibble becomes two equal bits: 0101 turns into 00110011.
        for (int bits = 0; bits < 16; bits++)
            for (int i = 0; i < 4; i++)
                if (bits >> i & 1) table[bits] |= static_cast<uint8_t>(3 << (2 * i));
        return table;
    }();
    const int32_t row = image.bytes_per_line / 2;
    for (int y = 0; y < image.height; y++) {
        uint8_t* bytes = pixels(image) + int64_t{y} * image.bytes_per_line;
        // Runs from the right because byte i spreads to 2 * i and 2 * i + 1, which would overwrite
        // unread bytes in the other direction. The byte is copied first since at i = 0 it is
        // overwritten itself.
        for (int32_t i = row - 1; i >= 0; i--) {
            const uint8_t byte = bytes[i];
            bytes[2 * i] = doubled[byte >> 4];
            bytes[2 * i + 1] = doubled[byte & 15];
        }
    }
    image.width *= 2;
    image.x_res *= 2;
}

/// Keeps an area's doubled numbers small. One that reaches over the page's edges still does.
void clip_to_page(AreaRect& area, const TBM& page) {
    // On a page 1000 wide, an x of 2000000000 becomes 1001, still outside, and can be doubled
    // without overflowing an int.
    area.x = std::clamp(area.x, -1, page.width + 1);
    area.y = std::clamp(area.y, -1, page.height + 1);
    area.width = std::clamp(area.width, 0, page.width + 1);
    area.height = std::clamp(area.height, 0, page.height + 1);
}

enum class Stretch { kNone, kRows, kColumns };

/// A new 1-bit image of the page, stretched along one axis.
int make_bilevel(PageImage& image, Stretch stretch, int* status) {
    const TBM& from = image.record;
    TBM to = from;
    to.type = kTypeBilevel;
    to.palette_count = 0;
    to.palette = nullptr;
    // Both kinds of stretching need twice the bytes, and both get them as longer lines. The height
    // is still the old one here; double_rows changes it afterwards.
    const size_t row = aligned_row_bytes(from.width, 1) * (stretch == Stretch::kNone ? 1 : 2);
    to.bytes_per_line = static_cast<int32_t>(row);
    to.data = new_bytes(pixel_bytes(to)).release();
    PageImage bilevel = PageImage::adopt(to);
    if (bilevel.empty()) return NUV_ERR_MEMORY;

    if (from.type == kTypeBilevel) {
        const size_t used = packed_row_bytes(from.width, 1);
        for (int y = 0; y < from.height; y++)
            std::memcpy(pixels(to) + int64_t{y} * to.bytes_per_line,
                        pixels(from) + int64_t{y} * from.bytes_per_line, used);
    } else if (const int failed = KZ_nitbina(from, pixels(to), to.bytes_per_line, status)) {
        return failed;
    }
    // `from` still refers to the caller's image, so that is replaced only after everything has
    // succeeded.
    if (stretch == Stretch::kRows) double_rows(bilevel.record);
    if (stretch == Stretch::kColumns) double_columns(bilevel.record);
    image = std::move(bilevel);
    return 0;
}

}  // namespace

// Keeps two pairs of numbers: the normalised ones steer the work, while the reported ones follow
// the scanner's own values through each halving and doubling. A page of 204 by 100 is worked on as
// 202 by 101, has its rows doubled, and ends with 202 in `working` and 204 by 200 in its record.
int commonproc(PageImage& image, AreaRect* area, uint32_t processing, int* status, int* working) {
    Resolution reported{image.record.x_res, image.record.y_res};
    Resolution normalised = reported;
    if (!normalise(&normalised)) return NUV_ERR_UNSUPPORTED;
    image.record.x_res = normalised.x;
    image.record.y_res = normalised.y;

    bool binarise = processing & kProcessBinarise;
    if (image.record.type == kTypeBilevel) {
        binarise = false;
        if (processing & kProcessDespeckle) {
            PageImage clean;
            if (const int failed = KZ_spEDproc(image.record, &clean, area)) return failed;
            // A changed resolution is the sign that KZ_spEDproc halved that axis.
            if (clean.record.x_res != normalised.x) reported.x /= 2;
            if (clean.record.y_res != normalised.y) reported.y /= 2;
            image = std::move(clean);
        }
    }

    Stretch stretch = Stretch::kNone;
    // Read after halving, which can settle the matter: a cleaned page of 600 by 300 is now 300 by
    // 300 and needs no stretch.
    const int64_t x = image.record.x_res, y = image.record.y_res;
    if (x != y) {
        if (x * 2 == y)
            stretch = Stretch::kColumns;
        else if (x == y * 2)
            stretch = Stretch::kRows;
        else
            return NUV_ERR_UNSUPPORTED;
    }
    if (area && stretch != Stretch::kNone) clip_to_page(*area, image.record);
    // Stretching works on 1-bit rows only, so a grey or colour page with unequal axes is binarised
    // even when the processing bits don't ask for it.
    if (binarise || stretch != Stretch::kNone) {
        if (const int failed = make_bilevel(image, stretch, status)) return failed;
    }
    if (stretch == Stretch::kColumns) {
        reported.x *= 2;
        if (area) area->x *= 2, area->width *= 2;
    } else if (stretch == Stretch::kRows) {
        reported.y *= 2;
        if (area) area->y *= 2, area->height *= 2;
    }
    *working = image.record.x_res;
    image.record.x_res = reported.x;
    image.record.y_res = reported.y;
    return 0;
}

int KZ_TBMbinarize(const TBM& image, PageImage* result, int* status) {
    TBM bilevel = image;
    bilevel.type = kTypeBilevel;
    bilevel.bytes_per_line = static_cast<int32_t>(aligned_row_bytes(image.width, 1));
    bilevel.data = new_bytes(pixel_bytes(bilevel)).release();
    *result = PageImage::adopt(bilevel);
    if (result->empty()) return NUV_ERR_MEMORY;
    // Only a negative result is a failure here, and each one becomes -1. make_bilevel instead
    // passes on any result other than 0.
    if (KZ_nitbina(image, pixels(bilevel), bilevel.bytes_per_line, status) < 0) {
        result->reset();
        return -1;
    }
    return 0;
}

}  // namespace nuv
