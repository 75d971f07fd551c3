// A block of one colour is cut out of the page as it is. A block with a palette gets one mask for
// each colour, which holds the boxes of the characters of that colour. Blocks of the same colour
// can share a mask around all of them; it hangs on the topmost, whose top is the mask's.
#include "compact/text_masks.h"

#include <algorithm>

#include "common/daof.h"
#include "compact/characters.h"
#include "compact/items.h"
#include "compact/raster.h"
#include "nuv.h"

namespace nuv {
namespace {

/// Appends a 1-bit image painted in one colour. x is the page column of its left edge.
int add_painted(uint8_t* record, uint32_t capacity, int x, uint8_t* item, const RBM& image,
                Rgb colour) {
    // Two entries of three bytes, blue first: index 0 is black, index 1 the text's colour, in
    // which the set bits are painted. The array is local, so the mask must not outlive this call.
    uint8_t palette[6] = {0, 0, 0, colour.b, colour.g, colour.r};
    TBM mask = bilevel_tbm(ocr_image(image));
    mask.type = kTypeMask;
    mask.palette_count = 2;
    mask.palette = palette;
    return addImageMMR(record, capacity, x, item, mask);
}

// Masks all ink in the block's rectangle in one colour, without looking at characters. Where the
// rectangle lies on whole bytes, the page's own rows are used; otherwise it is copied first.
int whole_rectangle(uint8_t* record, uint32_t capacity, const RBM& page, const uint8_t* entry,
                    uint8_t* item) {
    const AreaRect block = entry_rect(entry);
    const Rgb colour = text_colour(entry);
    // Both must be multiples of 8, so that rows begin on a byte and the last byte holds no pixel
    // of a neighbour. A block at x = 16, 40 wide, is bytes 2 to 6 of each row; one at x = 20 has
    // to be copied.
    if (block.x % 8 == 0 && block.width % 8 == 0) {
        const size_t first = static_cast<size_t>(block.y) * page.bytes_per_line + block.x / 8;
        // Keeps the page's row length, since its rows are still that far apart.
        const RBM part{page.data + first, page.bytes_per_line, block.width,
                       block.height,      page.resolution,     kKindBilevel};
        return add_painted(record, capacity, block.x, item, part, colour);
    }
    const OwnRaster cut = rbm_duplicate(page, block);
    if (!cut.pixels) return kComposeNoMemory;
    return add_painted(record, capacity, block.x, item, cut.raster, colour);
}

// The colour at index i belongs to the characters numbered i + 1.
struct Palette {
    int count;
    Rgb colours[kMostTextColours];
};

/// The block's colours: those of its palette, or its only one.
Palette getPalette(const uint8_t* record, const uint8_t* entry) {
    for (auto* item = first_item(record, entry); item; item = next_item(record, item)) {
        if (item_kind(item) != kItemPalette) continue;
        const uint8_t* data = item_data(record, item);
        // The count comes from the record, so it is cut to what the array holds.
        Palette palette{std::min<int>(get_u16(data + 8), kMostTextColours), {}};
        const uint8_t* colour = data + kPaletteHeaderSize;
        for (int i = 0; i < palette.count; ++i, colour += 3)
            palette.colours[i] = {colour[2], colour[1], colour[0]};
        return palette;
    }
    // A block of one colour has no palette item, but still comes here when text_image_scale is not
    // 0.
    return {1, {text_colour(entry)}};
}

/// Copies the boxes of the characters with this colour number into a cut-out of the block; number 0
/// stands for every colour. `scale` is the image's resolution over the page's.
void copyPixelOnOCRChars(const RBM& image, const uint8_t* characters, const uint8_t* entry,
                         int number, const OwnRaster& cut, int scale) {
    const uint8_t* character = recognition_characters(characters);
    const uint32_t count = recognition_character_count(characters);
    const uint32_t size = recognition_character_size(characters);
    for (uint32_t i = 0; i < count; ++i, character += size) {
        const int own = character[kCharacterColour];
        if (character[kCharacterFlags] & kCharacterIsNoText) continue;
        // Characters without a colour number are left out even when every colour is wanted: of the
        // numbers 0, 1 and 2, number 0 takes 1 and 2, while number 2 takes only the last.
        if (number == 0 ? own == 0 : own != number) continue;
        // A box may reach beyond its block, but the cut-out covers only the block.
        const AreaRect box = common_part(character_rect(character), entry_rect(entry));
        rbm_copyblock(image, cut.raster,
                      {box.x * scale, box.y * scale, box.width * scale, box.height * scale},
                      cut.origin);
    }
}

// Paints one mask after another in the same cut-out, chaining an item for each. It stops at the
// first failure and leaves it to the caller to keep the items.
int masks_by_colour(uint8_t* record, uint32_t capacity, const uint8_t* characters, const RBM& image,
                    const uint8_t* entry, bool first_colour_only, ChainedItem& items) {
    Palette palette = getPalette(record, entry);
    if (first_colour_only) palette.count = 1;

    const int page_resolution = get_u16(record + 10);
    // An image of 600 dpi on a page of 300 gives 2, one of 300 gives 1. A page resolution of 0 is
    // never divided by.
    const int scale = page_resolution > 0 && image.resolution / page_resolution == 2 ? 2 : 1;
    const AreaRect block = entry_rect(entry);
    OwnRaster cut = rbm_create(scale * cut_width(block.x, block.width), scale * block.height, 1,
                               image.resolution);
    if (!cut.pixels) return kComposeNoMemory;
    // The left edge goes back to a multiple of 8: x = 21 becomes 16, or 32 in an image of scale 2.
    cut.origin = {scale * (block.x & ~7), scale * block.y};

    for (int i = 0; i < palette.count; ++i) {
        if (i > 0) items.add_another();
        if (!items.header()) return NUV_ERR_BUFFER;
        // Without this the characters of the previous colour would show up in this mask too.
        std::fill_n(cut.raster.data, pixel_bytes(bilevel_tbm(ocr_image(cut.raster))), uint8_t{0});
        copyPixelOnOCRChars(image, characters, entry, palette.count == 1 ? 0 : i + 1, cut, scale);
        if (const int failed = add_painted(record, capacity, block.x, items.header(), cut.raster,
                                           palette.colours[i]))
            return failed;
    }
    return 0;
}

/// Calls visit(entry) for this block and every later one of the same single colour.
template <typename Visit>
void for_each_of_colour(uint8_t* record, uint8_t* first, Visit visit) {
    // Taken before the walk, and only the class of the entry at hand is tested, so visit may
    // change that entry's class. Blocks before the first are not found.
    const Rgb colour = text_colour(first);
    uint8_t* const end = daof_entry(record, daof_entry_count(record));
    for (uint8_t* entry = first; entry != end; entry += kDaofEntrySize)
        if (colour_class(entry) == kClassOneColour && text_colour(entry) == colour) visit(entry);
}

// Copies only the members' rectangles, so ink of other blocks that lies between them stays out of
// the mask.
int group_mask(uint8_t* record, uint32_t capacity, const RBM& page, uint8_t* first,
               const AreaRect& area, uint8_t* item) {
    OwnRaster cut = rbm_create(cut_width(area.x, area.width), area.height, 1, page.resolution);
    if (!cut.pixels) return kComposeNoMemory;
    cut.origin = {area.x & ~7, area.y};
    for_each_of_colour(record, first, [&](const uint8_t* entry) {
        rbm_copyblock(page, cut.raster, entry_rect(entry), cut.origin);
    });
    return add_painted(record, capacity, area.x, item, cut.raster, text_colour(first));
}

}  // namespace

int setTextImage(uint8_t* record, uint32_t capacity, uint8_t* segments, const RBM& page,
                 uint8_t* entry, const CompMode& mode) {
    // Only masks_by_colour scales coordinates and tells colours apart. A palette block that is to
    // have one colour can go as a whole rectangle, in the first colour of its palette, which its
    // entry also holds.
    const bool by_colour = mode.text_image_scale != 0 ||
                           (colour_class(entry) == kClassPalette && !mode.one_colour_per_block);
    const uint8_t* characters = by_colour ? character_record(record, segments, entry) : nullptr;
    // No boxes means nothing to copy. This is no failure: the block just gets no mask and its text
    // stays in the background.
    if (by_colour && (!characters || recognition_character_count(characters) == 0)) {
        set_colour_class(entry, kClassNone);
        clear_paper_colour(entry);
        return 0;
    }

    ChainedItem items(record, capacity, entry);
    int result = NUV_ERR_BUFFER;
    if (items.header())
        result = by_colour ? masks_by_colour(record, capacity, characters, page, entry,
                                             mode.one_colour_per_block, items)
                           : whole_rectangle(record, capacity, page, entry, items.header());
    if (result != 0) {
        set_colour_class(entry, kClassNone);
        clear_paper_colour(entry);
        return result;
    }
    items.keep();
    // No longer kClassOneColour, so a later group of the same colour passes over this block.
    set_colour_class(entry, kClassMasked);
    return 0;
}

int setGroupTextImage(uint8_t* record, uint32_t capacity, uint8_t* segments, const RBM& page,
                      uint8_t* entry, const CompMode& mode) {
    int members = 0;
    uint8_t* topmost = entry;
    AreaRect area = entry_rect(entry);
    for_each_of_colour(record, entry, [&](uint8_t* member) {
        ++members;
        const AreaRect r = entry_rect(member);
        // Must be compared before area.y moves up. Of blocks equally high, the first stays
        // topmost.
        if (r.y < area.y) topmost = member;
        // Right and bottom are taken before the corner moves. An area at x = 100, 50 wide, joined
        // by a block at x = 40, 30 wide, ends at 150 and becomes 110 wide; with x moved first it
        // would end at 90.
        const int right = std::max(area.x + area.width, r.x + r.width);
        const int bottom = std::max(area.y + area.height, r.y + r.height);
        area.x = std::min(area.x, r.x);
        area.y = std::min(area.y, r.y);
        area.width = right - area.x;
        area.height = bottom - area.y;
    });
    if (members == 1) return setTextImage(record, capacity, segments, page, entry, mode);

    ChainedItem item(record, capacity, topmost);
    const int result = item.header()
                           ? group_mask(record, capacity, page, entry, area, item.header())
                           : NUV_ERR_BUFFER;
    if (result == 0) item.keep();
    // Marked only after the mask is made, because group_mask finds the members by the class that
    // changes here.
    for_each_of_colour(record, entry, [&](uint8_t* member) {
        set_colour_class(member, result == 0 ? kClassMasked : kClassNone);
    });
    return result;
}

}  // namespace nuv
