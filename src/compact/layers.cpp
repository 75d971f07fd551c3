// First each pixel is replaced by the number of its colour cell, in place. Once the cells are
// merged into groups and the groups are put in order, the mask of a group is read off the numbers:
// where a later group will paint over it anyway, a mask may go on, which makes its runs longer and
// its code shorter.
#include "compact/layers.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "common/daof.h"
#include "compact/colour_cells.h"
#include "compact/items.h"
#include "compress/adapters.h"
#include "nuv.h"

namespace nuv {
namespace {

constexpr int kBadKind = -2;
constexpr int kPastLimit = 1;
constexpr uint32_t kLastLimitedLevel = 2;

/// Replaces a pixel row by cell numbers and counts them. `number` gives the cell of a pixel.
template <int PixelBytes, typename Number>
void count_row(const uint8_t* pixels, uint8_t* numbers, const RBM& page, int row, ColInfo& info,
               Number number) {
    for (int x = 0; x < page.width; ++x, pixels += PixelBytes) {
        const int blue = pixels[0], green = pixels[PixelBytes / 2], red = pixels[PixelBytes - 1];
        const int n = number(red, green, blue);
        numbers[x] = static_cast<uint8_t>(n);
        ColourCell& cell = info.cells[n];
        if (cell.count++ == 0) {
            cell.first_row = row;
            cell.left = cell.right = x;
        }
        cell.last_row = row;
        cell.left = std::min(cell.left, x);
        cell.right = std::max(cell.right, x);
        cell.r += red, cell.g += green, cell.b += blue;
    }
}

/// The cell numbers of a colour page lie without gaps at the start of its pixels: a row is written
/// before the place from which the next one is read.
RBM convRBMimgX(const RBM& page, ColInfo& info) {
    RBM numbers = page;
    numbers.bytes_per_line = page.width;
    for (int y = 0; y < page.height; ++y)
        count_row<3>(page.data + int64_t{y} * page.bytes_per_line,
                     page.data + int64_t{y} * page.width, page, y, info,
                     [](int r, int g, int b) { return r >> 6 << 4 | g >> 6 << 2 | b >> 6; });
    return numbers;
}

RBM convRBMimgG(const RBM& page, ColInfo& info) {
    for (int y = 0; y < page.height; ++y) {
        uint8_t* row = page.data + int64_t{y} * page.bytes_per_line;
        count_row<1>(row, row, page, y, info, [](int gray, int, int) { return gray >> 3; });
    }
    return page;
}

/// Orders the layers behind the first: the next lighter ones up to the lightest, then the next
/// darker ones down to the darkest. Each cell gets the rank of its group.
void sort_colY(ColInfo& info) {
    std::vector<int>& groups = info.groups;
    const int first = groups[0];
    const auto lighter = [&](int a, int b) { return info.cells[a].y > info.cells[b].y; };
    std::stable_sort(groups.begin(), groups.end(), lighter);
    const auto place = std::find(groups.begin(), groups.end(), first);
    std::reverse(groups.begin(), place + 1);

    for (ColourCell& cell : info.cells) {
        const auto group = std::find(groups.begin(), groups.end(), cell.group);
        cell.rank = group == groups.end() ? 0 : static_cast<int>(group - groups.begin());
    }
}

Rgb colour_of(const ColourCell& c) {
    return {static_cast<uint8_t>(c.mean_r), static_cast<uint8_t>(c.mean_g),
            static_cast<uint8_t>(c.mean_b)};
}

/// Paper that is all but white needs no colour of its own.
bool near_white(const ColourCell& c) {
    const auto [low, high] = std::minmax({c.mean_r, c.mean_g, c.mean_b});
    return low >= 201 && high - low <= 19;
}

AreaRect extent(const ColourCell& c) {
    return {c.left, c.first_row, c.right - c.left + 1, c.last_row - c.first_row + 1};
}

/// The mask of one layer. A run begins at a pixel of the layer and goes on over those of later
/// ones.
void draw_mask(const RBM& numbers, const ColInfo& info, int rank, const AreaRect& box,
               uint8_t* mask) {
    // What a pixel of each cell does: begin a run, let it go on.
    uint8_t begins[kColourCells], goes_on[kColourCells];
    for (int i = 0; i < kColourCells; ++i) {
        begins[i] = info.cells[i].rank == rank;
        goes_on[i] = info.cells[i].rank >= rank;
    }
    for (int y = 0; y < box.height; ++y) {
        const uint8_t* row = numbers.data + int64_t{box.y + y} * numbers.bytes_per_line + box.x;
        uint32_t on = 0, bits = 0;
        for (int x = 0; x < box.width; ++x) {
            on = begins[row[x]] | (on & goes_on[row[x]]);
            bits = bits << 1 | on;
            if (x % 8 == 7) *mask++ = static_cast<uint8_t>(bits);
        }
        if (box.width % 8) *mask++ = static_cast<uint8_t>(bits << (8 - box.width % 8));
    }
}

/// Writes the masks of all groups but the first, each for a block entry from `entry` on.
int addDAOFcolimg(uint8_t* record, uint32_t capacity, uint8_t* entry, ColInfo& info,
                  const RBM& numbers, uint8_t* mask, uint32_t size_limit) {
    sort_colY(info);
    for (size_t rank = 1; rank < info.groups.size(); ++rank, entry += kDaofEntrySize) {
        const ColourCell& group = info.cells[info.groups[rank]];
        const AreaRect box = extent(group);
        set_entry_rect(entry, box);

        const uint32_t used = daof_used(record);
        constexpr uint32_t kHeaders = kDaofItemSize + kMaskHeaderSize;
        if (uint64_t{used} + kHeaders >= capacity) return NUV_ERR_BUFFER;
        const int bytes_per_line = (box.width + 7) / 8;
        draw_mask(numbers, info, static_cast<int>(rank), box, mask);
        const TBM image =
            bilevel_tbm({mask, bytes_per_line, bytes_per_line * 8, box.height, numbers.resolution});
        uint8_t* item = record + used;
        uint32_t size = 0;
        const int result = KZ_TBM2MMRmem(image, item + kHeaders, capacity - used - kHeaders, &size);
        if (result == NUV_ERR_BUFFER && size_limit) return kPastLimit;
        if (result != 0) return result;

        std::memset(item, 0, kDaofItemSize);
        write_mask_header(item + kDaofItemSize, {size, box.x, bytes_per_line, box.height,
                                                 numbers.resolution, kOrderRgb, colour_of(group)});
        put_u32(entry + 24, used);
        put_u32(record, used + kDaofItemSize);
        finish_item(record, item, kItemMask, kMaskHeaderSize + size);
        if (size_limit && daof_used(record) > size_limit) return kPastLimit;
    }
    return 0;
}

int write_record(uint8_t* record, uint32_t capacity, ColInfo& info, const RBM& numbers,
                 uint8_t* mask, uint32_t size_limit) {
    const ColourCell& paper = info.cells[info.groups[0]];
    const bool has_paper_entry = !near_white(paper);
    const uint32_t entries = static_cast<uint32_t>(info.groups.size()) - !has_paper_entry;
    if (kDaofHeaderSize + kDaofEntrySize * entries > capacity) return NUV_ERR_BUFFER;

    begin_daof(record, entries, numbers.width, numbers.height, numbers.resolution);
    uint8_t* entry = daof_entry(record, 0);
    if (has_paper_entry) {
        set_entry_rect(entry, {0, 0, numbers.width, numbers.height});
        set_text_colour(entry, colour_of(paper));
        set_colour_class(entry, kClassMasked);
        entry += kDaofEntrySize;
    }
    return addDAOFcolimg(record, capacity, entry, info, numbers, mask, size_limit);
}

}  // namespace

int makeDAOFtype3(uint8_t* record, uint32_t capacity, const RBM& page, uint32_t level,
                  uint32_t size_limit) {
    constexpr size_t kManyGroups = 19;
    if (page.kind != kKindGray && page.kind != kKindColour) return kBadKind;
    capacity &= ~3u;
    const bool gray = page.kind == kKindGray;
    const ByteBlock mask =
        new_bytes(packed_row_bytes(page.width, 1) * static_cast<size_t>(page.height));
    if (!mask) return NUV_ERR_MEMORY;

    ColInfo info;
    const RBM numbers = gray ? convRBMimgG(page, info) : convRBMimgX(page, info);
    const uint64_t pixels =
        uint64_t{static_cast<uint32_t>(page.width)} * static_cast<uint32_t>(page.height);
    if (gray) {
        calcGray(info, pixels);
        rpexeGray(info, level);
    } else {
        calcRGB(info, pixels);
        rpexe(info, level);
        if (size_limit && level <= kLastLimitedLevel && info.groups.size() > kManyGroups) {
            rpretry(info, level, level + 1);
            ++level;
        }
    }

    for (;;) {
        if (level > kLastLimitedLevel) size_limit = 0;
        const int result = write_record(record, capacity, info, numbers, mask.get(), size_limit);
        if (result != kPastLimit) return result;
        sort_colinfo(info);
        if (gray)
            rpretryGray(info, level, level + 1);
        else
            rpretry(info, level, level + 1);
        ++level;
    }
}

}  // namespace nuv
