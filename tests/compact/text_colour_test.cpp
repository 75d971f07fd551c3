/*
 * Draws square letters on a 1-bit page and on a matching colour or gray page, then checks the
 * colours found for them. ColourLine supplies the images, a record with one block and the
 * characters of that block. Some tests call its search, which leaves the palette in an MccObj; the
 * others call KZ_colorizeDAOF and read the outcome from the entries. Both ways write into the
 * buffers they are given, so a case starts from new buffers or puts back what it needs.
 */
#include "compact/text_colour.h"

#include <gtest/gtest.h>

#include <vector>

#include "common/daof.h"

namespace nuv {
namespace {

/// A line of letters on a white page of 300 dpi, each in a colour of its own.
struct ColourLine {
    // A pitch of 40 pixels is five whole bytes, so a line of any number of letters has no spare
    // bits. Letters wider than 37 pixels run into the next pitch, as each begins 3 pixels into its
    // own.
    static constexpr int kPitch = 40, kHeight = 60;
    struct Letter {
        Rgb colour;
        int size = 20;
    };

    // Members are initialised in the order of declaration: the sizes of the buffers are worked out
    // from these two, and the images then point into the buffers.
    int width, scale;
    std::vector<uint8_t> bits, pixels, segments, record;
    RBM page, colour;

    /// At scale 2 the colour page has half the 1-bit page's resolution.
    explicit ColourLine(const std::vector<Letter>& letters, int colour_scale = 1)
        : width(kPitch * static_cast<int>(letters.size())),
          scale(colour_scale),
          bits(static_cast<size_t>(width / 8 * kHeight)),
          pixels(static_cast<size_t>(3 * width / scale * (kHeight / scale)), 255),
          segments(2048),
          record(1024),
          page{bits.data(), width / 8, width, kHeight, 300, kKindBilevel},
          colour{pixels.data(),   3 * width / scale, width / scale,
                 kHeight / scale, 300 / scale,       kKindColour} {
        // The record holds one text block that covers the whole page.
        put_u32(record.data(), kDaofHeaderSize + kDaofEntrySize);
        put_u16(&record[4], 1);
        put_u16(entry() + 10, kBlockText);
        set_entry_rect(entry(), {0, 0, width, kHeight});
        // The characters begin at byte 16 because an offset of 0 means that the block has none.
        set_segment_offset(entry(), 16);
        uint8_t* text = &segments[16];
        put_u16(text + 6, 1);
        put_u16(recognition_line(text, 0), static_cast<uint32_t>(letters.size()));
        for (size_t i = 0; i < letters.size(); ++i)
            draw(letters[i], static_cast<int>(i));
    }

    uint8_t* entry() { return daof_entry(record.data(), 0); }
    uint8_t* character(int i) {
        return recognition_characters(&segments[16]) + kRecognitionCharacterSize * i;
    }

    void draw(const Letter& letter, int i) {
        // Letter 1 begins at column 43 and, with size 20, ends at column 62. At scale 2 these are
        // columns 21 to 31 of the colour page; a colour pixel that the letter covers only in part
        // is still painted wholly in its colour.
        const int x0 = kPitch * i + 3, y0 = 5;
        put_u16(character(i), static_cast<uint32_t>(x0));
        put_u16(character(i) + 2, y0);
        put_u16(character(i) + 4, static_cast<uint32_t>(letter.size));
        put_u16(character(i) + 6, static_cast<uint32_t>(letter.size));
        for (int y = y0; y < y0 + letter.size; ++y)
            for (int x = x0; x < x0 + letter.size; ++x) {
                bits[y * page.bytes_per_line + x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
                uint8_t* p = &pixels[y / scale * colour.bytes_per_line + 3 * (x / scale)];
                // Pixels are stored blue first.
                p[0] = letter.colour.b, p[1] = letter.colour.g, p[2] = letter.colour.r;
            }
    }

    /// The answer of the search, with the characters numbered and the colours in `block`.
    int search(MccObj& block) {
        int error = 0;
        const auto tree = nuvosegMakeObj(record.data(), segments.data(), entry(), &error);
        // The block needs its images and its entry before RectInfoInit brings in the characters of
        // the tree, and the search comes last.
        block = nuvmccInitObj(colour, page);
        block.entry = entry();
        EXPECT_EQ(RectInfoInit(block, *tree), 0);
        return nuvmccGetColors(block);
    }
    // Colours are numbered from 1, so number n belongs to colours[n - 1] of the block.
    std::vector<int> numbers(int count) {
        std::vector<int> result;
        for (int i = 0; i < count; ++i)
            result.push_back(character(i)[kCharacterColour]);
        return result;
    }
};

constexpr Rgb kBlack{10, 10, 10}, kRed{200, 20, 20}, kBlue{20, 30, 190}, kGreen{20, 140, 30};

// Each channel may be off by at most 13: 10 matches 23, but not 24.
bool near(Rgb a, Rgb b) {
    return std::abs(a.r - b.r) < 14 && std::abs(a.g - b.g) < 14 && std::abs(a.b - b.b) < 14;
}

// Red is the first letter of "several" and yet number 4, so the palette doesn't follow the order
// of the letters. The grays of 120 and 90 have a mean of 105, far from the 50 expected, which
// shows the darkening; those of 190 and 170 have a mean of 180, which is within the tolerance of
// 170. The red dot of 8 x 8 gets the number of the letter before it; after the black one the
// shared colour is near 41 instead of 10.
TEST(TextColour, NumbersLettersByColour) {
    const struct {
        const char* name;
        std::vector<ColourLine::Letter> letters;
        std::vector<int> numbers;
        std::vector<Rgb> colours;
    } cases[] = {
        {"black", {{kBlack}, {kBlack}}, {1, 1}, {kBlack}},
        {"gray text darkens", {{{120, 120, 120}}, {{90, 90, 90}}}, {1, 1}, {{50, 50, 50}}},
        {"light gray does not", {{{190, 190, 190}}, {{170, 170, 170}}}, {1, 1}, {{170, 170, 170}}},
        {"red only", {{kRed}, {kRed}}, {1, 1}, {kRed}},
        {"several",
         {{kRed}, {kBlack}, {kBlue}, {kBlue}, {kGreen}},
         {4, 1, 2, 2, 3},
         {kBlack, kBlue, kGreen, kRed}},
        {"a dot takes the colour before it",
         {{kBlack}, {kRed, 8}, {kBlue}, {kRed, 8}},
         {1, 1, 2, 2},
         {{41, 41, 41}, kBlue}},
    };
    for (const auto& c : cases)
        for (const int scale : {1, 2}) {
            SCOPED_TRACE(c.name + std::string(scale == 2 ? ", half size" : ""));
            ColourLine line(c.letters, scale);
            MccObj block;
            // The answer tells a single colour from several, so it follows from the length of the
            // expected palette.
            ASSERT_EQ(line.search(block), c.colours.size() == 1 ? kOneColour : kSeveralColours);
            EXPECT_EQ(line.numbers(static_cast<int>(c.letters.size())), c.numbers);
            ASSERT_EQ(block.colour_count, static_cast<int>(c.colours.size()));
            for (size_t i = 0; i < c.colours.size(); ++i)
                EXPECT_TRUE(near(block.colours[i], c.colours[i]))
                    << i << ": " << int(block.colours[i].r) << ' ' << int(block.colours[i].g) << ' '
                    << int(block.colours[i].b);
        }
}

// At half the size its hairlines are mixed with paper, but the letter is black all the same.
TEST(TextColour, ALargeLetterWithHairlinesHasOneColour) {
    constexpr int kSize = 52;
    for (const int hairline : {4, 5}) {  // filling pixels of the colour page, or parts of two
        SCOPED_TRACE(hairline);
        // The second letter has no pixels, but it widens the page to 80, as the first one reaches
        // column 54.
        ColourLine line({{kBlack, kSize}, {kBlack, 0}}, 2);
        for (int y = 5; y < 5 + kSize; ++y)
            for (int x = 30; x < 3 + kSize; ++x) {
                // Hairline 4 gives ink at columns 34 and 35, which together are pixel 17 of the
                // colour page. Hairline 5 gives columns 35 and 36, which are halves of pixels 17
                // and 18.
                const bool ink = x > 32 && (x % 6 == hairline || x % 6 == (hairline + 1) % 6);
                // The letter was drawn as a full square; clearing the gaps from column 30 on
                // leaves a solid stem of 27 columns and the hairlines.
                if (!ink) line.bits[y * line.page.bytes_per_line + x / 8] &= ~(0x80 >> x % 8);
                // Both columns of a colour pixel get the same level, 255 in the middle of a gap
                // and 130 at and beside a hairline, so no pixel of the hairlines is as dark as the
                // stem.
                const int paper = x % 6 == 2 || x % 6 == 3 ? 255 : 130;
                for (int c = 0; c < 3; ++c)
                    line.pixels[y / 2 * line.colour.bytes_per_line + 3 * (x / 2) + c] =
                        static_cast<uint8_t>(paper);
            }
        MccObj block;
        EXPECT_EQ(line.search(block), kOneColour);
        EXPECT_TRUE(near(block.colours[0], kBlack));
    }
}

TEST(TextColour, TooManyColoursAreAPicture) {
    // Ten distinct colours are too many, while four still make a palette in the cases above. The
    // exact limit isn't tested here.
    ColourLine line({{kBlack},
                     {{200, 20, 20}},
                     {{20, 30, 190}},
                     {{20, 140, 30}},
                     {{230, 200, 0}},
                     {{230, 0, 230}},
                     {{0, 220, 230}},
                     {{255, 120, 0}},
                     {{110, 0, 200}},
                     {{120, 255, 0}}});
    MccObj block;
    EXPECT_EQ(line.search(block), kPictureColours);
}

TEST(TextColour, SeveralColoursNeedRoomForTheirPalette) {
    ColourLine line({{kBlack}, {kRed}, {kBlack}, {kRed}});
    const uint32_t used = daof_used(line.record.data());
    // Only the record of this copy is used. Its images still point into the pixels of `line`.
    const ColourLine fresh = line;
    const auto colorize = [&](uint32_t capacity) {
        return KZ_colorizeDAOF(line.record.data(), capacity, line.colour, line.page,
                               line.segments.data());
    };
    // The palette of two colours takes 44 bytes with its item. One byte less must fail and leave
    // the used size as it was.
    EXPECT_EQ(colorize(used + 43), NUV_ERR_BUFFER);
    EXPECT_EQ(daof_used(line.record.data()), used);
    // An unchanged size doesn't prove unchanged entries, so the second call gets the whole record
    // as it was before the first.
    line.record = fresh.record;
    ASSERT_EQ(colorize(used + 44), 0);
    EXPECT_EQ(colour_class(line.entry()), kClassPalette);
    const uint8_t* item = first_item(line.record.data(), line.entry());
    ASSERT_TRUE(item);
    EXPECT_EQ(item_kind(item), kItemPalette);
    EXPECT_EQ(get_u16(item_data(line.record.data(), item) + 8), 2);
    EXPECT_TRUE(daof_valid(line.record.data(), used + 44));
}

TEST(TextColour, GrainOfAPhotographBecomesAPicture) {
    for (const bool grain : {false, true}) {
        ColourLine line({{{150, 100, 70}}, {{150, 100, 70}}, {{150, 100, 70}}, {{150, 100, 70}}});
        if (grain)
            for (size_t i = 0; i < line.pixels.size(); i += 3)
                if (line.pixels[i] == 255)
                    line.pixels[i] = 100, line.pixels[i + 1] = 130, line.pixels[i + 2] = 180;
        ASSERT_EQ(
            KZ_colorizeDAOF(line.record.data(), 1024, line.colour, line.page, line.segments.data()),
            0);
        EXPECT_EQ(entry_kind(line.entry()), grain ? kBlockPicture : kBlockText);
        EXPECT_EQ(colour_class(line.entry()), grain ? kClassNone : kClassOneColour);
    }
}

// A frame on white paper is a character; the sky around the sun is not, also where the sun touches
// the block's rim. It may be light text all the same, so it is left to recognition, without a mask.
TEST(TextColour, AHoleInTheGroundGetsNoMask) {
    const struct {
        bool ground;
        int top;
    } cases[] = {{false, 13}, {false, 5}, {true, 13}, {true, 5}};
    for (const auto& [ground, top] : cases) {
        ColourLine line({{kBlue, 32}});
        // The block is exactly the letter, columns 3 to 34 and rows 5 to 36. The hole in it spans
        // columns 11 to 26 and ends at row 28, which leaves 8 pixels on each side; with top 5 it
        // opens at the upper rim instead.
        set_entry_rect(line.entry(), {3, 5, 32, 32});
        for (int y = 0; y < ColourLine::kHeight; ++y)
            for (int x = 0; x < line.width; ++x) {
                uint8_t* p = &line.pixels[y * line.colour.bytes_per_line + 3 * x];
                if (x >= 11 && x < 27 && y >= top && y < 29) {
                    line.bits[y * line.page.bytes_per_line + x / 8] &= ~(0x80 >> x % 8);
                    p[0] = p[1] = p[2] = 255;
                } else if (ground) {
                    // This colours the paper outside the block as well, while the 1-bit page stays
                    // white there. The two pages then differ, and that alone separates the ground
                    // from a frame.
                    p[0] = kBlue.b, p[1] = kBlue.g, p[2] = kBlue.r;
                }
            }
        ASSERT_EQ(
            KZ_colorizeDAOF(line.record.data(), 1024, line.colour, line.page, line.segments.data()),
            0);
        EXPECT_EQ(entry_kind(line.entry()), kBlockText) << top;
        EXPECT_EQ(colour_class(line.entry()), ground ? kClassNone : kClassOneColour) << top;
    }
}

// Light text is white, but shapes of another light colour would change.
TEST(TextColour, PaleShapesGetNoMask) {
    const Rgb pale{225, 170, 175}, white{240, 235, 235}, pink{246, 77, 143};
    // The larger shape decides in these cases: next to pink with 400 pixels, a white shape of 1024
    // gets a mask and a pale one doesn't.
    const struct {
        std::vector<ColourLine::Letter> shapes;
        bool mask;
    } cases[] = {{{{white, 32}}, true},
                 {{{pale, 32}}, false},
                 {{{pale, 32}, {pink, 20}}, false},
                 {{{white, 32}, {pink, 20}}, true}};
    for (const auto& [shapes, mask] : cases) {
        ColourLine line(shapes);
        // No channel of the shapes is 255, so this darkens the paper alone.
        for (uint8_t& p : line.pixels)
            if (p == 255) p = 70;
        // The entry has to say that its text is lighter than the ground.
        set_entry_reversed(line.entry());
        ASSERT_EQ(
            KZ_colorizeDAOF(line.record.data(), 1024, line.colour, line.page, line.segments.data()),
            0);
        EXPECT_EQ(entry_kind(line.entry()), kBlockText);
        EXPECT_EQ(colour_class(line.entry()) != kClassNone, mask) << shapes.size() << " shapes";
    }
}

// The segmenter takes no letters over 48 points, but an engine can read them.
TEST(TextColour, ABlockWithoutCharactersStaysText) {
    ColourLine line({{kBlack}});
    // Offset 0 takes the characters away, although the letter is still drawn on both pages.
    set_segment_offset(line.entry(), 0);
    ASSERT_EQ(
        KZ_colorizeDAOF(line.record.data(), 1024, line.colour, line.page, line.segments.data()), 0);
    EXPECT_EQ(entry_kind(line.entry()), kBlockText);
    EXPECT_EQ(colour_class(line.entry()), kClassNone);
}

// Of a headline the segmenter may take some letters only: recognition needs all of them.
TEST(TextColour, ATitleCutInPartKeepsItsInk) {
    ColourLine line({{kBlack}, {kBlack}, {kBlack}, {kBlack}});
    // The fourth letter stays drawn inside the block but is no longer counted, so the characters
    // don't account for all the ink.
    put_u16(recognition_line(&line.segments[16], 0), 3);
    put_u16(line.entry() + 10, kBlockTitle);
    const std::vector<uint8_t> before = line.bits;
    ASSERT_EQ(
        KZ_colorizeDAOF(line.record.data(), 1024, line.colour, line.page, line.segments.data()), 0);
    EXPECT_EQ(entry_kind(line.entry()), kBlockTitle);
    EXPECT_EQ(colour_class(line.entry()), kClassNone);
    // The call gets a pointer to these bits and could change them. All four letters must still be
    // there for recognition.
    EXPECT_EQ(line.bits, before);
}

// A large letter is of one shade inside, however blurred its edges are and also where a print
// screen made it of dots; a piece of a photograph isn't.
TEST(TextColour, AShadedShapeBecomesAPicture) {
    constexpr int kSide = 96, kPage = 128, kInk = 60;
    // The rim has its own level, so the blurred case differs only there. Dots make the level jump
    // by 60 between neighbouring squares and are still text, while a step of 25 between the two
    // halves is enough for a picture.
    const struct {
        const char* name;
        int edge, right_half, dots, kind;
    } cases[] = {{"sharp", kInk, kInk, 0, kBlockText},
                 {"blurred", 170, kInk, 0, kBlockText},
                 {"printed in dots", kInk, kInk, 60, kBlockText},
                 {"slightly shaded", kInk, kInk + 25, 0, kBlockPicture}};
    for (const auto& c : cases)
        for (const int channels : {1, 3}) {
            SCOPED_TRACE(c.name + std::string(channels == 1 ? ", gray" : ", colour"));
            ColourLine line({{kBlack}});
            std::vector<uint8_t> bits(kPage / 8 * kPage), pixels(channels * kPage * kPage, 255);
            for (int y = 0; y < kSide; ++y)
                for (int x = 0; x < kSide; ++x) {
                    bits[y * kPage / 8 + x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
                    // The rim is 3 pixels wide: rows and columns 0 to 2 and 93 to 95.
                    const bool edge = std::min(x, y) < 3 || std::max(x, y) >= kSide - 3;
                    // Dots form a chequerboard of squares of 2 x 2 pixels.
                    const int dot = x / 2 % 2 == y / 2 % 2 ? c.dots : 0;
                    const int level = edge ? c.edge : dot + (x > kSide / 2 ? c.right_half : kInk);
                    std::fill_n(&pixels[channels * (y * kPage + x)], channels,
                                static_cast<uint8_t>(level));
                }
            const RBM page{bits.data(), kPage / 8, kPage, kPage, 300, kKindBilevel};
            const RBM colour{pixels.data(), channels * kPage,
                             kPage,         kPage,
                             300,           channels == 1 ? kKindGray : kKindColour};
            // Only the record and the characters of the ColourLine are used, with the block and
            // its character fitted to the larger page.
            set_entry_rect(line.entry(), {0, 0, kPage, kPage});
            set_character_rect(line.character(0), {0, 0, kSide, kSide});
            ASSERT_EQ(KZ_colorizeDAOF(line.record.data(), 1024, colour, page, line.segments.data()),
                      0);
            EXPECT_EQ(entry_kind(line.entry()), c.kind);
        }
}

TEST(TextColour, BlocksOfSimilarGraysGetTheirMeanByArea) {
    std::vector<uint8_t> bits(16 * 40), gray(128 * 40, 255), segments(2048), record(1024);
    const RBM page{bits.data(), 16, 128, 40, 300, kKindBilevel};
    const RBM colour{gray.data(), 128, 128, 40, 300, kKindGray};
    put_u32(record.data(), kDaofHeaderSize + 3 * kDaofEntrySize);
    put_u16(&record[4], 3);
    // The first two blocks have 100 and 300 pixels, so their mean is (100 * 100 + 300 * 120) / 400
    // = 115; without regard to area it would be 110. The third keeps its 125, since a mean of all
    // three would be 117.
    const struct {
        AreaRect r;
        uint8_t level;
    } blocks[] = {{{8, 8, 10, 10}, 100}, {{24, 8, 30, 10}, 120}, {{64, 8, 10, 10}, 125}};
    for (uint32_t i = 0; i < 3; ++i) {
        const AreaRect r = blocks[i].r;
        uint8_t* entry = daof_entry(record.data(), i);
        // Each block has 100 bytes for its own text, at 16, 116 and 216, with one line of one
        // character.
        uint8_t* text = &segments[16 + 100 * i];
        put_u16(entry + 10, kBlockText);
        set_entry_rect(entry, r);
        set_segment_offset(entry, 16 + 100 * i);
        put_u16(text + 6, 1);
        put_u16(recognition_line(text, 0), 1);
        uint8_t* character = recognition_characters(text);
        set_character_rect(character, r);
        for (int y = r.y; y < r.y + r.height; ++y)
            for (int x = r.x; x < r.x + r.width; ++x) {
                bits[y * 16 + x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
                gray[y * 128 + x] = blocks[i].level;
            }
    }
    ASSERT_EQ(KZ_colorizeDAOF(record.data(), 1024, colour, page, segments.data()), 0);
    const uint8_t expected[] = {115, 115, 125};
    // The page is gray, so a single channel is compared.
    for (uint32_t i = 0; i < 3; ++i)
        EXPECT_EQ(text_colour(daof_entry(record.data(), i)).g, expected[i]);
}

}  // namespace
}  // namespace nuv
