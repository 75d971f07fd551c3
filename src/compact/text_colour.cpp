// Finds the colours of a page's text, block by block. Then blocks whose only colours are almost the
// same get one, so that a page has one black and one red, and they can share a mask.
#include "compact/text_colour.h"

#include <algorithm>
#include <cstdlib>
#include <new>

#include "common/bitrect.h"
#include "common/daof.h"
#include "nuv.h"

namespace nuv {
namespace {

/// Photographs have grain that is cut like letters, but hardly differs from what is around it.
bool is_grain(const MccObj& block) {
    constexpr int kLeastContrast = 40;
    if (!has_paper_colour(block.entry)) return false;
    const Rgb text = block.colours[0], paper = paper_colour(block.entry);
    return std::abs(text.r - paper.r) < kLeastContrast &&
           std::abs(text.g - paper.g) < kLeastContrast &&
           std::abs(text.b - paper.b) < kLeastContrast;
}

/// Whether the block is a light shape on a dark ground, seen the wrong way round: along most of its
/// rim is ink, and what lies beyond has the same colour. As a mask the ground would be a flat
/// patch. The shape may touch the rim.
bool is_ground(const MccObj& block) {
    constexpr int kDistance = 4, kSameColour = 40;
    const RBM &page = block.page, &colour = block.colour;
    const int scale = colour.resolution == page.resolution ? 1 : 2;
    const Rgb ink = block.colours[0];
    const auto like_ink = [&](int x, int y) {
        x = std::clamp(x / scale, 0, colour.width - 1);
        y = std::clamp(y / scale, 0, colour.height - 1);
        const uint8_t* row = colour.data + static_cast<ptrdiff_t>(y) * colour.bytes_per_line;
        const bool gray = colour.kind == kKindGray;
        const uint8_t* pixel = row + (gray ? x : 3 * x);
        return std::abs(pixel[0] - ink.b) < kSameColour &&
               (gray || (std::abs(pixel[1] - ink.g) < kSameColour &&
                         std::abs(pixel[2] - ink.r) < kSameColour));
    };
    int going_on = 0;
    const auto look = [&](int x, int y, int dx, int dy) {
        const uint8_t* row = page.data + static_cast<ptrdiff_t>(y) * page.bytes_per_line;
        if (row[x / 8] >> (7 - x % 8) & 1 && like_ink(x + dx * kDistance, y + dy * kDistance))
            ++going_on;
    };
    const AreaRect r = entry_rect(block.entry);
    for (int x = r.x; x < r.x + r.width; ++x) {
        look(x, r.y, 0, -1);
        look(x, r.y + r.height - 1, 0, 1);
    }
    for (int y = r.y; y < r.y + r.height; ++y) {
        look(r.x, y, -1, 0);
        look(r.x + r.width - 1, y, 1, 0);
    }
    return going_on > r.width + r.height;
}

/// Whether the block is a few light shapes, the largest of which has not the colour of its text:
/// light text is taken for white, but petals in a photograph would change. Longer text may look
/// darker than it is, where its strokes are thin.
bool is_recoloured(const MccObj& block) {
    constexpr int kOtherColour = 60, kFewShapes = 3;
    if (!entry_reversed(block.entry) || block.piece_count > kFewShapes) return false;
    const RectInfo* largest = nullptr;
    for (int i = 0; i < block.piece_count; ++i) {
        const RectInfo& shape = block.pieces[i];
        if (shape.status == kPieceText && (!largest || shape.area > largest->area))
            largest = &shape;
    }
    if (!largest) return false;
    const Rgb text = block.colours[largest->colour_number - 1];
    return std::abs(text.r - largest->r) > kOtherColour ||
           std::abs(text.g - largest->g) > kOtherColour ||
           std::abs(text.b - largest->b) > kOtherColour;
}

/// Whether a good part of a title's ink lies in no piece. What is wider than 48 points isn't cut:
/// large letters that touch, or a large M. One or two pieces may be those of a photograph.
bool is_cut_in_part(const MccObj& block) {
    constexpr int kFewPieces = 2;
    if (entry_kind(block.entry) != kBlockTitle || block.piece_count <= kFewPieces) return false;
    const TBM page = bilevel_tbm(ocr_image(block.page));
    const int64_t ink = count_black(page, entry_rect(block.entry));
    int64_t in_pieces = 0;
    for (int i = 0; i < block.piece_count; ++i) {
        const RectInfo& piece = block.pieces[i];
        in_pieces += count_black(page, {piece.x, piece.y, piece.width, piece.height});
    }
    return 10 * (ink - in_pieces) > ink;
}

/// Text that no single colour renders as it is, or without character pieces. It is recognised, but
/// gets no mask: the background shows it.
constexpr int kTextInBackground = 4;

/// What the block's text is made of: an answer of nuvmccGetColors, kTextInBackground or an error.
int find_colours(MccObj& block, const OsegObj& characters) {
    if (const int failed = RectInfoInit(block, characters)) return failed;
    int result = DoIsThisChar(block);
    if (result == 0) {
        result = kPictureColours;
    } else if (result > 0) {
        RectInfoInitAgain(block);
        result = nuvmccGetColors(block);
        if (result == kOneColour && is_grain(block))
            result = kPictureColours;
        else if ((result == kOneColour && is_ground(block)) ||
                 ((result == kOneColour || result == kSeveralColours) && is_recoloured(block)))
            result = kTextInBackground;
        if (result == kOneColour && is_cut_in_part(block)) {
            result = kTextInBackground;  // with all its ink
        } else {
            const int failed = DeleteNonTextRects(block);
            if (result > 0 && failed != 0) result = failed;
        }
    }
    RectInfoTerm(block);
    return result;
}

/// Writes the block's colours into its entry, several also as a palette item. 0 or -101.
int setColorPalette(uint8_t* record, uint32_t capacity, const MccObj& block) {
    uint8_t* entry = block.entry;
    set_text_colour(entry, block.colours[0]);
    if (block.colour_count == 1) {
        set_colour_key(entry, block.key);
        set_colour_class(entry, kClassOneColour);
        return 0;
    }

    const uint32_t count = static_cast<uint32_t>(block.colour_count);
    const uint32_t size = kPaletteHeaderSize + palette_bytes(count);
    if (uint64_t{daof_used(record)} + kDaofItemSize + size > capacity) return NUV_ERR_BUFFER;
    uint8_t* item = incDAOF(record, capacity, kDaofItemSize, daof_chain_end(record, entry), true);
    put_u32(item, kItemPalette);
    uint8_t* palette = incDAOF(record, capacity, static_cast<int32_t>(size), item + 4, true);
    put_u32(palette, size);
    put_u32(palette + 4, palette_bytes(count));
    put_u16(palette + 8, count);
    put_u16(palette + 10, kOrderBgr);
    uint8_t* to = palette + kPaletteHeaderSize;
    for (uint32_t i = 0; i < count; ++i) {
        const Rgb colour = block.colours[i];
        *to++ = colour.b, *to++ = colour.g, *to++ = colour.r;
    }
    set_colour_class(entry, kClassPalette);
    return 0;
}

// ---- One colour for blocks of almost the same.

struct ColouredBlock {
    int key;
    uint8_t* entry;
};

/// Numbers the regions of colours that count as one.
int encode_ccv(ColourKey key) {
    const int y = key.y < 64 ? 0 : key.y < 128 ? 1 : key.y < 196 ? 2 : 3;
    const auto bin = [](int chroma) {
        return chroma < -65 ? 0 : chroma < -15 ? 1 : chroma < 15 ? 2 : chroma < 65 ? 3 : 4;
    };
    return bin(key.cb) * 32 + bin(key.cr) * 4 + y;
}

/// Gives the blocks their mean colour by area.
void setAverageColor(const ColouredBlock* first, const ColouredBlock* end) {
    int64_t r = 0, g = 0, b = 0, total = 0;
    for (const ColouredBlock* block = first; block != end; ++block) {
        const AreaRect rect = entry_rect(block->entry);
        const int64_t weight = int64_t{rect.width} * rect.height;
        const Rgb colour = text_colour(block->entry);
        r += weight * colour.r, g += weight * colour.g, b += weight * colour.b;
        total += weight;
    }
    if (total == 0) return;
    const Rgb mean{static_cast<uint8_t>(r / total), static_cast<uint8_t>(g / total),
                   static_cast<uint8_t>(b / total)};
    for (const ColouredBlock* block = first; block != end; ++block)
        set_text_colour(block->entry, mean);
}

int reductColors(uint8_t* record, uint32_t page_kind) {
    constexpr int kSameGray = 24;
    const bool colour = page_kind == kKindColour;
    const uint32_t entries = daof_entry_count(record);
    const std::unique_ptr<ColouredBlock[]> blocks(new (std::nothrow) ColouredBlock[entries]);
    if (!blocks) return kComposeNoMemory;
    ColouredBlock* end = blocks.get();
    for (uint32_t i = 0; i < entries; ++i) {
        uint8_t* entry = daof_entry(record, i);
        if (colour_class(entry) != kClassOneColour) continue;
        const ColourKey key = colour_key(entry);
        *end++ = {colour ? encode_ccv(key) : key.y, entry};
    }
    std::sort(blocks.get(), end,
              [](const ColouredBlock& a, const ColouredBlock& b) { return a.key < b.key; });

    for (const ColouredBlock* first = blocks.get(); first != end;) {
        const int last_key = first->key + (colour ? 0 : kSameGray);
        const ColouredBlock* next =
            std::find_if(first, static_cast<const ColouredBlock*>(end),
                         [last_key](const ColouredBlock& block) { return block.key > last_key; });
        if (next - first > 1) setAverageColor(first, next);
        first = next;
    }
    return 0;
}

}  // namespace

int KZ_colorizeDAOF(uint8_t* record, uint32_t capacity, const RBM& colour, const RBM& page,
                    uint8_t* segments) {
    MccObj block = nuvmccInitObj(colour, page);
    for (uint32_t i = 0; i < daof_entry_count(record); ++i) {
        uint8_t* entry = daof_entry(record, i);
        if (!is_text_kind(entry_kind(entry))) continue;
        block.entry = entry;

        int result = 0;
        const auto characters = nuvosegMakeObj(record, segments, entry, &result);
        if (result != 0) return result;
        result = characters ? find_colours(block, *characters) : kTextInBackground;
        if (result < 0) return result;

        set_colour_class(entry, kClassNone);
        if (result == kPictureColours)
            text2picblock(entry);
        else if (result == kTextInBackground)
            continue;
        else if (const int failed = setColorPalette(record, capacity, block))
            return failed;
    }
    return reductColors(record, colour.kind);
}

}  // namespace nuv
