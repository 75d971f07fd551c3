// Each pixel is judged by the eight around it:
//
//   - a black pixel alone, or a horizontal pair alone, is a speck and goes;
//   - a black pixel that stands on the middle of a straight edge is a bump and goes;
//   - a white pixel in the middle of a straight edge, or a hole of one pixel, is filled.
//
// Vertical pairs stay, since they may be the thin part of a stroke. 64 pixels are judged at once: a
// row shifted by one pixel to either side lines each pixel up with its neighbours, and the rules
// become a few logical operations on whole words.
#include "imageprep/specks.h"

#include <new>

#include "imageprep/bit_words.h"
#include "nuv.h"

namespace nuv {
namespace {

constexpr size_t kRows = 3;
constexpr size_t kWidest = 4;  // times the width of the object's own image: enlarged copies fit too

std::unique_ptr<NrObj> nrInitObj(uint8_t* data, int32_t bytes_per_line, int32_t width) {
    // A word before and one after the pixels of each row.
    const size_t row_words = (static_cast<size_t>(width) * kWidest + 63) / 64 + 2;
    std::unique_ptr<uint64_t[]> rows(new (std::nothrow) uint64_t[kRows * row_words]());
    if (!rows) return nullptr;
    return std::unique_ptr<NrObj>(new (std::nothrow)
                                      NrObj{data, bytes_per_line, row_words, std::move(rows)});
}

/// Loads the bytes of a row behind a first word of black pixels. Black follows them too: a pair at
/// the end of the row is not seen to stand alone and stays.
void load_row(const uint8_t* bytes, size_t count, uint64_t* words) {
    *words++ = ~uint64_t{0};
    for (; count >= 8; count -= 8, bytes += 8)
        *words++ = load_word(bytes);
    *words = ~uint64_t{0};
    for (size_t i = 0; i < count; ++i) {
        *words ^= uint64_t{static_cast<uint8_t>(~bytes[i])} << (56 - 8 * i);
    }
}

// The neighbours of the pixels of a word: the pixels one or two to the left or right.
uint64_t left(const uint64_t* w, int by) {
    return w[0] >> by | w[-1] << (64 - by);
}
uint64_t right(const uint64_t* w, int by) {
    return w[0] << by | w[1] >> (64 - by);
}

/// 64 pixels of the current row as they should be.
uint64_t clean(const uint64_t* above, const uint64_t* current, const uint64_t* below) {
    const uint64_t pixel = *current;
    const uint64_t l = left(current, 1), r = right(current, 1);
    if ((pixel | l | r) == 0) return 0;  // most of a page: every rule here needs black in the row
    const uint64_t al = left(above, 1), a = *above, ar = right(above, 1);
    const uint64_t bl = left(below, 1), b = *below, br = right(below, 1);

    const uint64_t above_black = al & a & ar, above_white = ~(al | a | ar);
    const uint64_t below_black = bl & b & br, below_white = ~(bl | b | br);
    const uint64_t left_black = al & l & bl, left_white = ~(al | l | bl);
    const uint64_t right_black = ar & r & br, right_white = ~(ar | r | br);

    const uint64_t alone = above_white & below_white & ~l & ~r;
    const uint64_t bump = (~l & ~r & ((above_white & below_black) | (above_black & below_white))) |
                          (~a & ~b & ((left_white & right_black) | (left_black & right_white)));
    const uint64_t notch = (l & r & ((above_white & below_black) | (above_black & below_white))) |
                           (a & b & ((left_white & right_black) | (left_black & right_white)));
    const uint64_t hole = above_black & below_black & l & r;

    // A pair has white on all sides, also two pixels away on the side of its other half.
    const uint64_t white = above_white & below_white;
    const uint64_t white_right = ~(right(above, 2) | right(current, 2) | right(below, 2));
    const uint64_t white_left = ~(left(above, 2) | left(current, 2) | left(below, 2));
    const uint64_t pair = white & ((r & ~l & white_right) | (l & ~r & white_left));

    return (pixel & ~(alone | bump | pair)) | (~pixel & (notch | hole));
}

/// Writes a cleaned row, but for its first and last pixel.
void clean_row(const uint64_t* above, const uint64_t* current, const uint64_t* below,
               uint8_t* bytes, size_t count) {
    const uint8_t first = bytes[0] & 0x80, last = bytes[count - 1] & 0x01;
    for (size_t done = 0; done < count; done += 8) {
        ++above, ++current, ++below;
        store_bytes(bytes + done, clean(above, current, below),
                    count - done < 8 ? count - done : 8);
    }
    bytes[0] = (bytes[0] & 0x7F) | first;
    bytes[count - 1] = (bytes[count - 1] & 0xFE) | last;
}

}  // namespace

std::unique_ptr<NrObj> kznrInitObj(const RBM& image) {
    return nrInitObj(image.data, image.bytes_per_line, image.width);
}

std::unique_ptr<NrObj> kznrspInitObj(const TBM& image) {
    return nrInitObj(pixels(image), image.bytes_per_line, image.width);
}

void kznrNRinBlock(const NrObj* object, const AreaRect& area) {
    if (object != nullptr) kznrNRinBlockImg(object, object->data, object->bytes_per_line, area);
}

void kznrNRinBlockImg(const NrObj* object, uint8_t* data, int32_t bytes_per_line,
                      const AreaRect& area) {
    if (object == nullptr || area.width <= 0 || area.height < 3) return;
    const size_t first = static_cast<size_t>(area.x / 8);
    const size_t count = static_cast<size_t>((area.x + area.width - 1) / 8) + 1 - first;
    if ((count + 7) / 8 + 2 > object->row_words) return;

    // Rows are judged as they were before cleaning, so three of them are held aside.
    uint64_t* above = object->rows.get();
    uint64_t* current = above + object->row_words;
    uint64_t* below = current + object->row_words;
    uint8_t* row = data + static_cast<ptrdiff_t>(area.y) * bytes_per_line + first;
    load_row(row, count, above);
    row += bytes_per_line;
    load_row(row, count, current);
    for (int32_t j = 1; j < area.height - 1; ++j, row += bytes_per_line) {
        load_row(row + bytes_per_line, count, below);
        clean_row(above, current, below, row, count);
        uint64_t* free_row = above;
        above = current;
        current = below;
        below = free_row;
    }
}

int KZ_spNReduction(const TBM& image) {
    if (image.type != kTypeBilevel) return NUV_ERR_ARGUMENT;
    const auto object = kznrspInitObj(image);
    if (!object) return NUV_ERR_MEMORY;
    kznrNRinBlock(object.get(), {0, 0, image.width, image.height});
    return 0;
}

}  // namespace nuv
