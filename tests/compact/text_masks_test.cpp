// Masks must give back exactly the black pixels of their blocks, each in its own colour.
#include "compact/text_masks.h"

#include <gtest/gtest.h>

#include "record_page.h"

namespace nuv {
namespace {

using test::packed;
using test::RecordPage;

constexpr Rgb kRed{200, 10, 20}, kBlue{1, 2, 180};

// Grouping lets blocks of one colour share a mask, which the case with three blocks and two masks
// depends on.
CompMode default_mode() {
    CompMode mode{};
    mode.group_text = true;
    return mode;
}

// The right and lower edges are outside: a block at 83 that is 13 wide ends with column 95.
bool inside(const AreaRect& r, int x, int y) {
    return x >= r.x && x < r.x + r.width && y >= r.y && y < r.y + r.height;
}

TEST(TextMasks, PaintTheInkOfEachBlockInItsColour) {
    // The rectangles try the ways a mask can lie on the bytes of a row: 21 to 33 starts and ends
    // within bytes, 17 to 21 stays in byte 2, and 16 to 79 is exactly eight bytes. In the last
    // case the two red blocks together span columns 5 to 69 and rows 2 to 39, which takes in most
    // of the blue one, so the red mask has to leave out the blue ink.
    const struct {
        const char* what;
        std::vector<std::pair<AreaRect, Rgb>> blocks;
        int masks;
    } cases[] = {
        {"at no byte's edge", {{{21, 3, 13, 9}, kRed}}, 1},
        {"inside one byte", {{{17, 0, 5, 48}, kRed}}, 1},
        {"whole bytes, cut from the page itself", {{{16, 5, 64, 43}, kRed}}, 1},
        {"up to the last column and row", {{{83, 40, 13, 8}, kRed}}, 1},
        {"a group around another block; its top comes last",
         {{{50, 20, 20, 20}, kRed}, {{3, 16, 30, 5}, kBlue}, {{5, 2, 11, 7}, kRed}},
         2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        RecordPage page;
        page.fill_with_ink();
        std::vector<RecordPage::Block> blocks;
        for (const auto& [rect, colour] : c.blocks)
            blocks.push_back({kBlockText, rect});
        page.set_blocks(blocks);
        for (uint32_t i = 0; i < blocks.size(); ++i) {
            // Colour and class come after set_blocks, which would clear them.
            set_text_colour(page.entry(i), c.blocks[i].second);
            set_colour_class(page.entry(i), kClassOneColour);
        }
        int masks = 0;
        for (uint32_t i = 0; i < blocks.size(); ++i) {
            // An earlier call has already taken this block into its group. Of the three blocks the
            // last is skipped in this way, so two calls are counted.
            if (colour_class(page.entry(i)) == kClassMasked) continue;
            ++masks;
            // Blocks of one colour need no characters, so there are no segments to pass.
            ASSERT_EQ(setGroupTextImage(page.record.data(), page.kCapacity, nullptr, page.page,
                                        page.entry(i), default_mode()),
                      0);
        }
        EXPECT_EQ(masks, c.masks);
        const auto painted = page.painted();
        for (int y = 0; y < page.kHeight; ++y)
            for (int x = 0; x < page.kWidth; ++x) {
                // -1 stands for a pixel that no mask paints, as a packed colour is never negative.
                // White pixels inside a block must stay unpainted too.
                int expected = -1;
                for (const auto& [rect, colour] : c.blocks)
                    if (page.black(x, y) && inside(rect, x, y)) expected = packed(colour);
                const auto found = painted.find({x, y});
                ASSERT_EQ(found == painted.end() ? -1 : found->second, expected) << x << ", " << y;
            }
    }
}

// A block with a palette has a mask for each colour. Deleted characters and those without a colour
// stay in the background, and a box that leaves the block does no harm.
TEST(TextMasks, PaintCharactersInTheirColours) {
    // Colour 0 means none, and the flag for no text keeps a character out even when it has a
    // colour; the flag for the end of a line doesn't. The last box covers columns 50 to 79 and
    // rows 2 to 10, of which only columns 50 to 59 and rows 5 to 10 lie in the block.
    const struct {
        AreaRect box;
        uint8_t colour, flags;
        int painted;
    } characters[] = {{{11, 6, 7, 9}, 1, 0, packed(kRed)},
                      {{19, 6, 9, 9}, 2, kCharacterEndsLine, packed(kBlue)},
                      {{30, 6, 7, 9}, 2, kCharacterIsNoText, -1},
                      {{40, 6, 7, 9}, 0, 0, -1},
                      {{50, 2, 30, 9}, 1, 0, packed(kRed)}};
    constexpr AreaRect kBlock{10, 5, 50, 20};
    RecordPage page;
    page.fill_with_ink();
    page.set_blocks({{kBlockText, kBlock}});

    // The characters lie behind 16 leading bytes, a header and one line.
    std::vector<uint8_t> segments(16 + kRecognitionHeaderSize + kRecognitionLineSize +
                                  std::size(characters) * kRecognitionCharacterSize);
    uint8_t* text = &segments[16];
    put_u16(text + 6, 1);
    put_u16(recognition_line(text, 0), std::size(characters));
    uint8_t* character = recognition_characters(text);
    for (const auto& c : characters) {
        set_character_rect(character, c.box);
        character[kCharacterColour] = c.colour;
        character[kCharacterFlags] = c.flags;
        character += kRecognitionCharacterSize;
    }
    set_segment_offset(page.entry(0), 16);

    // The item goes to the end of the entry's chain first, because the palette is then attached at
    // byte 4 of that item.
    uint8_t* item = incDAOF(page.record.data(), page.kCapacity, kDaofItemSize,
                            daof_chain_end(page.record.data(), page.entry(0)), true);
    put_u32(item, kItemPalette);
    uint8_t* palette = incDAOF(page.record.data(), page.kCapacity,
                               kPaletteHeaderSize + palette_bytes(2), item + 4, true);
    put_u32(palette, kPaletteHeaderSize + palette_bytes(2));
    put_u16(palette + 8, 2);
    // The palette stores blue first and has no place for colour 0, so a character with number 1 is
    // red.
    const uint8_t colours[] = {kRed.b, kRed.g, kRed.r, kBlue.b, kBlue.g, kBlue.r};
    std::copy(std::begin(colours), std::end(colours), palette + kPaletteHeaderSize);
    // This class makes the colour of each character count instead of one colour for the block.
    set_colour_class(page.entry(0), kClassPalette);

    ASSERT_EQ(setTextImage(page.record.data(), page.kCapacity, segments.data(), page.page,
                           page.entry(0), default_mode()),
              0);
    const auto painted = page.painted();
    for (int y = 0; y < page.kHeight; ++y)
        for (int x = 0; x < page.kWidth; ++x) {
            int expected = -1;
            // The boxes don't overlap, so at most one character decides each pixel.
            for (const auto& c : characters)
                if (page.black(x, y) && inside(kBlock, x, y) && inside(c.box, x, y))
                    expected = c.painted;
            const auto found = painted.find({x, y});
            ASSERT_EQ(found == painted.end() ? -1 : found->second, expected) << x << ", " << y;
        }
}

// Tries each shortage from 0 to 89 bytes, with a lone block and with a group, so that the space
// runs out at different steps of the work. Whatever was begun must be taken back.
TEST(TextMasks, AFullRecordStaysAsItWas) {
    for (const bool group : {false, true}) {
        RecordPage page;
        page.fill_with_ink();
        page.set_blocks({{kBlockText, {0, 9, 64, 30}}, {kBlockText, {8, 0, 80, 20}}});
        for (uint32_t i = 0; i < 2; ++i) {
            set_colour_class(page.entry(i), kClassOneColour);
            // The same red lets both blocks share a mask; otherwise their colours differ by one
            // step of red.
            set_text_colour(page.entry(i), group ? kRed : Rgb{static_cast<uint8_t>(i), 0, 0});
        }
        const uint32_t used = daof_used(page.record.data());
        for (uint32_t room = 0; room < 90; ++room) {
            // A failed call leaves the first block with kClassNone, so the classes are set again
            // for each round.
            set_colour_class(page.entry(0), kClassOneColour);
            if (group) set_colour_class(page.entry(1), kClassOneColour);
            // The capacity is only what the call is told; the buffer itself is larger.
            ASSERT_EQ(setGroupTextImage(page.record.data(), used + room, nullptr, page.page,
                                        page.entry(0), default_mode()),
                      -101);
            EXPECT_EQ(daof_used(page.record.data()), used);
            EXPECT_EQ(colour_class(page.entry(0)), kClassNone);
            // Nothing may be left of a mask that was begun, not even one that the chain of an
            // entry still reaches.
            EXPECT_TRUE(page.painted().empty());
        }
    }
}

}  // namespace
}  // namespace nuv
