// Second binarisation of a page, block by block.
#include "correction/second_pass.h"

#include <array>
#include <cstring>
#include <vector>

#include "common/bitrect.h"
#include "common/daof.h"
#include "imageprep/binarise.h"
#include "imageprep/binarise_edges.h"
#include "layout/page_layout.h"
#include "nuv.h"

namespace nuv {
namespace {

/// Room for the merged list where the caller gives none.
constexpr uint32_t kMergedListSize = 1 << 19;

/// Where a block of the merged list was found, at entry byte 30 until it is binarised.
constexpr uint32_t kFromPage = 0, kFromEdges = 1;

/// Whether an entry meets any of the first `count` of the record, the page's own left out.
bool check_overlap(const uint8_t* record, uint32_t count, const uint8_t* entry) {
    for (uint32_t i = 1; i < count; i++)
        if (overlap(entry_rect(daof_entry(record, i)), entry_rect(entry))) return true;
    return false;
}

/// The text blocks of both lists as one flat list behind the page's own entry.
int conbineDAOF(uint8_t* record, uint32_t capacity, const XbinContext& context) {
    constexpr uint32_t kSmallest = kDaofHeaderSize + kDaofEntrySize + 1;
    if (capacity < kSmallest) return NUV_ERR_BUFFER;

    uint32_t count = 0;
    const auto append = [&](const uint8_t* entry, uint32_t source) {
        const uint32_t end = kDaofHeaderSize + kDaofEntrySize * (count + 1);
        if (end > capacity) return false;
        uint8_t* copy = daof_entry(record, count++);
        std::memcpy(copy, entry, kDaofEntrySize);
        put_u16(copy + 30, source);
        put_u32(record, end);
        return true;
    };

    const TBM& image = *context.image;
    begin_daof(record, 0, image.width, image.height, image.x_res);

    const uint8_t* first = context.page_list ? context.page_list : context.edge_list;
    if (first && daof_entry_count(first) > 0) append(daof_entry(first, 0), kFromPage);

    if (context.page_list) {
        for (uint32_t i = 1; i < daof_entry_count(context.page_list); i++) {
            const uint8_t* entry = daof_entry(context.page_list, i);
            if (is_text_kind(entry_kind(entry)) && !append(entry, kFromPage)) return NUV_ERR_BUFFER;
        }
    }
    if (context.edge_list) {
        const uint32_t from_page = count;
        for (uint32_t i = 1; i < daof_entry_count(context.edge_list); i++) {
            const uint8_t* entry = daof_entry(context.edge_list, i);
            if (!is_text_kind(entry_kind(entry)) || check_overlap(record, from_page, entry))
                continue;
            if (!append(entry, kFromEdges)) return NUV_ERR_BUFFER;
        }
    }
    put_u16(record + 4, count);
    return 0;
}

/// Widens one side pair of a block by `growth`, or by the one pixel that is left.
void grow(int32_t* position, int32_t* size, int32_t limit, int32_t growth) {
    const int32_t before = *position == 1 ? 1 : *position == 0 ? 0 : growth;
    *position -= before;
    *size += before;
    const int32_t left = limit - (*position + *size);
    if (left > 0) *size += left == 1 ? 1 : growth;
}

/// Whether more than half of a rectangle is black.
bool check_revbw(const TBM& image, const AreaRect& r) {
    return 2 * count_black(image, r) > int64_t{r.width} * r.height;
}

/// Whether at least three quarters of a rectangle's outermost pixels have a colour.
bool has_rim(const TBM& page, const AreaRect& r, bool black) {
    if (r.width < 3 || r.height < 3) return false;
    const int64_t rim = 2 * (int64_t{r.width} + r.height) - 4;
    const int64_t found =
        count_black(page, r) - count_black(page, {r.x + 1, r.y + 1, r.width - 2, r.height - 2});
    return 4 * (black ? found : rim - found) >= 3 * rim;
}

/// Whitens the black that reaches a rectangle's rim, as far as it goes on inside.
void clear_from_rim(const TBM& page, const AreaRect& r) {
    struct Point {
        int x, y;
    };
    std::vector<Point> open;  // one or more in each black run still to be cleared
    const int right = r.x + r.width, bottom = r.y + r.height;
    const auto is_black = [&](int x, int y) {
        const uint8_t* row = pixels(page) + static_cast<ptrdiff_t>(y) * page.bytes_per_line;
        return (row[x / 8] >> (7 - x % 8) & 1) != 0;
    };
    const auto open_runs = [&](int first, int end, int y) {
        for (int x = first; x < end; ++x)
            if (is_black(x, y) && (x == first || !is_black(x - 1, y))) open.push_back({x, y});
    };
    open_runs(r.x, right, r.y);
    open_runs(r.x, right, bottom - 1);
    for (int y = r.y; y < bottom; ++y) {
        open_runs(r.x, r.x + 1, y);
        open_runs(right - 1, right, y);
    }
    while (!open.empty()) {
        const auto [x, y] = open.back();
        open.pop_back();
        if (!is_black(x, y)) continue;
        int first = x, end = x + 1;
        while (first > r.x && is_black(first - 1, y))
            --first;
        while (end < right && is_black(end, y))
            ++end;
        KRJlib_ClearBWRect(page, first, y, end - first, 1);
        if (y > r.y) open_runs(first, end, y - 1);
        if (y + 1 < bottom) open_runs(first, end, y + 1);
    }
}

/// Whether ink runs on for longer than a letter is wide both near the top and near the bottom of a
/// line of text or a piece of it, as above and below the light words of dark buttons.
bool has_long_runs(const TBM& page, const AreaRect& r, int margin) {
    const auto is_long_at = [&](int y) {
        const uint8_t* row = pixels(page) + static_cast<ptrdiff_t>(y) * page.bytes_per_line;
        int run = 0;
        for (int x = r.x; x < r.x + r.width && run < r.height; ++x)
            run = row[x / 8] >> (7 - x % 8) & 1 ? run + 1 : 0;
        return run >= r.height;
    };
    return is_long_at(r.y + margin) && is_long_at(r.y + r.height - 1 - margin);
}

/// Whether a piece of such a line is dark along all four sides and has something light inside. Bars
/// are dark throughout, letters beside buttons are not as tall, and heavy letters that touch each
/// other are open somewhere.
bool is_button(const TBM& page, const AreaRect& r, int margin) {
    const int corner = r.height / 4, right = r.x + r.width - 1, bottom = r.y + r.height - 1;
    if (r.width <= 2 * corner) return false;
    const AreaRect across{r.x + corner, r.y + margin, r.width - 2 * corner, 1};
    const AreaRect down{r.x + margin, r.y + corner, 1, r.height - 2 * corner};
    const auto is_dark = [&](const AreaRect& side) {
        return 8 * count_black(page, side) >= 7 * int64_t{side.width} * side.height;
    };
    if (!is_dark(across) || !is_dark({across.x, bottom - margin, across.width, 1}) ||
        !is_dark(down) || !is_dark({right - margin, down.y, 1, down.height}))
        return false;
    const AreaRect inner{r.x + margin, r.y + margin, r.width - 2 * margin, r.height - 2 * margin};
    return 100 * count_black(page, inner) < 99 * int64_t{inner.width} * inner.height;
}

/// Leaves of the dark buttons in a line of text only their light words, in black. Whether there are
/// any: a heavy O or D is dark all round, too, so one button must be wider than a letter.
bool clear_buttons(const TBM& page, const AreaRect& r) {
    const int margin = r.height / 8;
    if (!has_long_runs(page, r, margin)) return false;
    std::vector<AreaRect> buttons;
    bool any_wide = false;
    for (int x = r.x, first = r.x; x <= r.x + r.width; ++x) {
        if (x < r.x + r.width && count_black(page, {x, r.y, 1, r.height}) > 0) continue;
        const AreaRect piece{first, r.y, x - first, r.height};
        first = x + 1;
        if (!is_button(page, piece, margin)) continue;
        buttons.push_back(piece);
        any_wide = any_wide || has_long_runs(page, piece, margin);
    }
    if (!any_wide) return false;
    for (const AreaRect& b : buttons) {
        KRJlib_ReverseBWRect(page, b.x, b.y, b.width, b.height);
        clear_from_rim(page, b);
    }
    return true;
}

/// Dark panels with light text, side by side or one above the other, look like the letters of one
/// block. Leaves only their text, in black: the paper around them is no ink. Whether the block's
/// text is light.
bool clear_panels(const TBM& page, const AreaRect& r, bool reversed) {
    if (!has_rim(page, r, reversed)) return reversed;
    if (reversed) KRJlib_ReverseBWRect(page, r.x, r.y, r.width, r.height);
    if (clear_buttons(page, r)) return true;
    if (!reversed && !check_revbw(page, r)) return false;
    KRJlib_ReverseBWRect(page, r.x, r.y, r.width, r.height);
    clear_from_rim(page, r);
    return true;
}

/// Binarises one block into its place. Whether its text was light on dark.
bool rebina_block(const TBM& image, const AreaRect& r, bool from_edges, uint8_t* out,
                  int32_t out_bytes_per_line) {
    if (image.type == kTypeBilevel) {
        KRJlib_CopyBWRect(image, out, out_bytes_per_line, r.x, r.y, r.width, r.height);
        TBM page = image;
        page.data = out;
        page.bytes_per_line = out_bytes_per_line;
        if (!from_edges || !check_revbw(page, r)) return false;
        KRJlib_ReverseBWRect(page, r.x, r.y, r.width, r.height);
        return true;
    }
    nit_mode(from_edges ? kNitSmooth | kNitFindReversed : kNitSmooth,
             static_cast<int>(ThresholdMethod::kNI), -1.0f);
    const ImageWindow window{pixels(image), image.bytes_per_line, image.height, r.x, r.y, r.width,
                             r.height};
    int reversed = 0;
    nit_binacore(window, out, out_bytes_per_line, bits_per_pixel(image.type), 1, &reversed);
    return reversed != 0;
}

/// Binarises all blocks. Skew is measured on panels, too: their edges are straight.
int rebina(uint8_t* record, const TBM& image, uint8_t* out, int32_t out_bytes_per_line,
           bool keep_panels) {
    if (image.type != kTypeBilevel && image.type != kTypeGray && image.type != kTypeColour)
        return NUV_ERR_ARGUMENT;
    const int resolution = get_u16(record + 10);
    const int growth = resolution >= 300 ? 2 : resolution >= 150 ? 1 : 0;
    std::memset(out, 0,
                static_cast<size_t>(image.height) * static_cast<size_t>(out_bytes_per_line));

    TBM page = image;
    page.type = kTypeBilevel;
    page.data = out;
    page.bytes_per_line = out_bytes_per_line;
    for (uint32_t i = 0; i < daof_entry_count(record); i++) {
        uint8_t* entry = daof_entry(record, i);
        const bool from_edges = get_u16(entry + 30) == kFromEdges;
        put_u16(entry + 30, 0);
        if (!is_text_kind(entry_kind(entry)) && entry_kind(entry) != kBlockOtherText) continue;
        AreaRect r = entry_rect(entry);
        if (!from_edges && growth > 0) {
            grow(&r.x, &r.width, image.width, growth);
            grow(&r.y, &r.height, image.height, growth);
            set_entry_rect(entry, r);
        }
        bool reversed = rebina_block(image, r, from_edges, out, out_bytes_per_line);
        if (!keep_panels)
            reversed = from_edges ? clear_panels(page, r, reversed) : clear_buttons(page, r);
        if (reversed) set_entry_reversed(entry);
    }
    return 0;
}

using Entry = std::array<uint8_t, kDaofEntrySize>;

uint32_t count_text(const uint8_t* list) {
    uint32_t count = 0;
    for (uint32_t i = 1; list && i < daof_entry_count(list); i++)
        count += is_text_kind(entry_kind(daof_entry(list, i)));
    return count;
}

/// Gives light text its place in the reading order: the blocks that only the edges show stand last
/// in the record, but a headline on a dark ground is read first. The list of the edges has an order
/// of its own, so such a block goes before the text that follows it there. The other new blocks are
/// mostly crumbs of photographs and stay where they are.
void put_light_text_in_order(uint8_t* record, const XbinContext& context) {
    const uint32_t texts = count_text(context.page_list), all = daof_entry_count(record);
    if (texts == 0 || all <= texts + 1) return;

    // From the rear, so that what follows a block is known.
    std::vector<std::vector<Entry>> before(texts + 2);  // each place's blocks, the last one first
    uint32_t next = texts + 1, newest = all - 1;
    for (uint32_t i = daof_entry_count(context.edge_list); i-- > 1;) {
        const uint8_t* edges = daof_entry(context.edge_list, i);
        if (!is_text_kind(entry_kind(edges))) continue;
        const uint8_t* found = daof_entry(record, newest);
        if (newest > texts && std::memcmp(found + 2, edges + 2, 8) == 0) {
            Entry& entry = before[entry_reversed(found) ? next : texts + 1].emplace_back();
            std::memcpy(entry.data(), found, entry.size());
            newest--;
            continue;
        }
        for (uint32_t k = 1; k <= texts; k++)
            if (overlap(entry_rect(daof_entry(record, k)), entry_rect(edges))) {
                next = k;
                break;
            }
    }

    uint32_t to = all;
    for (uint32_t place = texts + 1; place > 0; place--) {
        if (place <= texts)
            std::memmove(daof_entry(record, --to), daof_entry(record, place), kDaofEntrySize);
        for (const Entry& entry : before[place])
            std::memcpy(daof_entry(record, --to), entry.data(), entry.size());
    }
    for (uint32_t i = 1; i < all; i++)
        put_u16(daof_entry(record, i) + 12, i);
}

}  // namespace

int KZ_spxbinpre(const TBM& image, const AreaRect* area, uint8_t* out, int32_t out_bytes_per_line,
                 uint8_t* work, uint32_t work_size, XbinContext* context) {
    if (!work || work_size < kSecondPassWork || !context) return NUV_ERR_ARGUMENT;
    *context = {nullptr, nullptr, work, work_size, out, out_bytes_per_line, &image};

    // A failed analysis just leaves its list out.
    const auto find_blocks = [&](const TBM& page) -> uint8_t* {
        uint8_t* list = context->rest;
        if (KZ_spBSexec(page, area, list, context->rest_size) != 0) return nullptr;
        context->rest += daof_used(list);
        context->rest_size -= daof_used(list);
        return list;
    };

    TBM bilevel = image;
    bilevel.data = out;
    bilevel.bytes_per_line = out_bytes_per_line;
    bilevel.type = kTypeBilevel;
    if (KZ_spMakeEdge(image, out, out_bytes_per_line) == 0)
        context->edge_list = find_blocks(bilevel);

    if (image.type != kTypeBilevel) {
        const int result = KZ_nitbina(image, out, out_bytes_per_line, nullptr);
        if (result < 0) return result;
    }
    context->page_list = find_blocks(image.type == kTypeBilevel ? image : bilevel);
    return 0;
}

int KZ_spxbinpost(const XbinContext& context, uint8_t* record, uint32_t capacity) {
    const bool for_skew = !record;
    ByteBlock own;
    if (for_skew) {
        record = context.rest;
        capacity = context.rest_size;
        if (capacity < kMergedListSize) {
            own = new_bytes(kMergedListSize);
            if (!own) return NUV_ERR_MEMORY;
            record = own.get();
            capacity = kMergedListSize;
        }
    }
    const int result = conbineDAOF(record, capacity, context);
    if (result != 0) return result;
    const int binarised =
        rebina(record, *context.image, context.out, context.out_bytes_per_line, for_skew);
    if (binarised == 0) put_light_text_in_order(record, context);
    return binarised;
}

int KZ_spxbinaDAOFcore(const TBM& image, const AreaRect* area, uint8_t* out,
                       int32_t out_bytes_per_line, uint8_t* record, uint32_t capacity) {
    const ByteBlock work = new_bytes(kSecondPassWork);
    if (!work) return NUV_ERR_MEMORY;
    XbinContext context;
    const int result =
        KZ_spxbinpre(image, area, out, out_bytes_per_line, work.get(), kSecondPassWork, &context);
    return result != 0 ? result : KZ_spxbinpost(context, record, capacity);
}

}  // namespace nuv
