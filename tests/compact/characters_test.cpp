/*
 * Checks the tree built over a segment record, the cutting of a bilevel page into letter pieces,
 * and the handing on of piece colours to recognised characters. The tree tests write line lengths
 * into a record by hand, build nodes over it and read the flags that deleted nodes leave there.
 * The segment tests draw letters at known places, so that counts, sizes and rectangles follow from
 * arithmetic. Nodes and fixtures point into the fixtures' own vectors, which therefore have to
 * outlive them.
 */
#include "compact/characters.h"

#include <gtest/gtest.h>

#include <vector>

#include "common/daof.h"
#include "compact/items.h"

namespace nuv {
namespace {

/// A segment record with these lines at byte 16 of a buffer, and a block that refers to it.
struct Characters {
    std::vector<uint8_t> segments = std::vector<uint8_t>(2048);
    std::vector<uint8_t> entry = std::vector<uint8_t>(kDaofEntrySize);
    uint8_t* text = &segments[16];

    // Only the line lengths are written; the characters behind them stay zero. The offset in the
    // entry has to match `text`, which points at byte 16 of `segments`. A copy of this object
    // would still point into the first one's buffer.
    explicit Characters(const std::vector<int>& lines) {
        set_segment_offset(entry.data(), 16);
        put_u16(text + 6, static_cast<uint32_t>(lines.size()));
        for (uint32_t i = 0; i < lines.size(); ++i)
            put_u16(recognition_line(text, i), static_cast<uint32_t>(lines[i]));
    }
    uint8_t flags(int character) {
        return recognition_characters(text)[24 * character + kCharacterFlags];
    }
    std::unique_ptr<OsegObj> tree() {
        // Starts as 1, so the check below also shows that the call wrote the 0.
        int error = 1;
        auto made = nuvosegMakeObj(segments.data(), segments.data(), entry.data(), &error);
        EXPECT_EQ(error, 0);
        return made;
    }
};

TEST(CharacterTree, LeavesOutEmptyLines) {
    Characters c({3, 0, 2});
    const auto tree = c.tree();
    ASSERT_TRUE(tree);
    EXPECT_EQ(tree->root->children, 3);
    EXPECT_EQ(nuvosegCountChar(*tree), 5);
    const OsegNode* second = tree->root->first_child->next;
    ASSERT_TRUE(second);
    EXPECT_EQ(second->entry, recognition_line(c.text, 2));
    EXPECT_EQ(second->first_child->next->entry, recognition_characters(c.text) + 24 * 4);
    EXPECT_EQ(second->next, nullptr);
    // A record without any character gives no tree, which is no error: `tree` expects 0 here too.
    EXPECT_EQ(Characters({0, 0}).tree(), nullptr);
}

TEST(CharacterTree, TheLineEndMovesBackToWhatIsLeft) {
    Characters c({3, 2});
    const auto tree = c.tree();
    OsegNode* first = tree->root->first_child->first_child;
    nuvosegDeleteNode(first->next);
    nuvosegDeleteNode(first->next);  // the third: it is next now
    EXPECT_EQ(c.flags(0), kCharacterEndsLine);
    EXPECT_EQ(c.flags(1), kCharacterIsNoText);
    EXPECT_EQ(c.flags(2), kCharacterIsNoText);
    nuvosegDeleteNode(first);
    EXPECT_EQ(c.flags(0), kCharacterIsNoText);
    EXPECT_EQ(nuvosegCountChar(*tree), 2);
    // The emptied first line keeps its node, so `next` is the second line. Deleting a line also
    // marks its characters, such as number 3.
    nuvosegDeleteNode(tree->root->first_child->next);
    EXPECT_EQ(c.flags(3), kCharacterIsNoText);
    EXPECT_EQ(nuvosegCountChar(*tree), 0);
}

/// A page of 300 dpi with letters of 16 x 24 pixels, each of two strokes and a bar between them.
struct LetterBlock {
    static constexpr int kWidth = 1600, kRow = kWidth / 8;
    int height;
    std::vector<uint8_t> bits;
    std::vector<uint8_t> record = std::vector<uint8_t>(kDaofHeaderSize + kDaofEntrySize + 4096);
    RBM page;

    LetterBlock(int lines, int columns)
        : height(60 + 40 * lines),
          bits(static_cast<size_t>(kRow) * height),
          page{bits.data(), kRow, kWidth, height, 300, kKindBilevel} {
        for (int line = 0; line < lines; ++line)
            for (int column = 0; column < columns; ++column)
                for (int y = 0; y < 24; ++y)
                    for (int x = 0; x < 16; ++x)
                        if (x < 4 || x >= 12 || (y > 9 && y < 14))
                            set(41 + 24 * column + x, 40 + 40 * line + y);
        put_u32(record.data(), kDaofHeaderSize + kDaofEntrySize);
        put_u16(&record[4], 1);
        put_u16(entry() + 10, kBlockText);
        set_entry_direction(entry(), kTextHorizontal);
        set_entry_rect(entry(), {35, 36, 24 * columns + 4, 40 * lines});
    }
    void set(int x, int y) { bits[y * kRow + x / 8] |= 0x80 >> x % 8; }
    uint8_t* entry() { return daof_entry(record.data(), 0); }
};

TEST(Segments, AFullPageInOneBlockKeepsAllItsLines) {
    LetterBlock b(150, 62);
    std::vector<uint8_t> segments(1 << 20);
    ASSERT_EQ(KZ_makeSegmentOF(b.record.data(), static_cast<uint32_t>(b.record.size()), b.page,
                               segments.data(), static_cast<uint32_t>(segments.size())),
              0);
    const uint8_t* text = character_record(b.record.data(), segments.data(), b.entry());
    ASSERT_EQ(text, &segments[16]);
    EXPECT_EQ(recognition_line_count(text), 150);
    EXPECT_EQ(recognition_character_count(text), 150u * 62);
    // A head of 28 bytes, 16 per line and 24 per character: 28 + 2400 + 223200 = 225628. The 16
    // bytes before the record make the total 225644.
    EXPECT_EQ(get_u32(text), 28 + 16 * 150 + 24u * 150 * 62);
    EXPECT_EQ(get_u32(segments.data()), 16 + get_u32(text));
    const AreaRect first = character_rect(recognition_characters(text));
    EXPECT_EQ(first.x, 41);
    EXPECT_EQ(first.width, 16);
    // The extent follows the letters, 1480 pixels from x = 41, and not the block, which has 1492
    // from x = 35.
    EXPECT_EQ(get_u16(text + 10), 41);
    EXPECT_EQ(get_u16(text + 14), 24 * 61 + 16);
}

TEST(Segments, RefusesABufferThatIsTooSmall) {
    LetterBlock b(2, 10);
    const uint32_t needed = 16 + 28 + 2 * 16 + 20 * 24;
    // The content takes 556 bytes, and the buffer has to be larger by at least one. The good size
    // comes first, so the refusals after it also show that an old offset in the entry goes back to
    // 0.
    for (const auto& [size, result] : {std::pair{needed + 1, 0}, {needed, -101}, {20u, -10}}) {
        std::vector<uint8_t> segments(size);
        EXPECT_EQ(KZ_makeSegmentOF(b.record.data(), 4096, b.page, segments.data(), size), result);
        EXPECT_EQ(segment_offset(b.entry()), result == 0 ? 16u : 0u);
    }
    // Without a buffer the segments go into the record; what doesn't fit leaves no trace in it.
    const uint32_t used = daof_used(b.record.data());
    // The lines and characters alone need 2 * 16 + 20 * 24 = 512 bytes, more than the 400 that are
    // left.
    EXPECT_EQ(KZ_makeSegmentOF(b.record.data(), used + 400, b.page, nullptr, 0), -101);
    EXPECT_EQ(daof_used(b.record.data()), used);
    EXPECT_EQ(first_item(b.record.data(), b.entry()), nullptr);
    ASSERT_EQ(KZ_makeSegmentOF(b.record.data(), 4096, b.page, nullptr, 0), 0);
    const uint8_t* text = character_record(b.record.data(), nullptr, b.entry());
    ASSERT_TRUE(text);
    EXPECT_EQ(recognition_character_count(text), 20u);
}

TEST(Segments, RecognisedCharactersTakeTheColourUnderThem) {
    LetterBlock b(1, 10);
    std::vector<uint8_t> segments(2048);
    // The same pieces in the record play the recognised characters.
    ASSERT_EQ(KZ_makeSegmentOF(b.record.data(), 4096, b.page, nullptr, 0), 0);
    ASSERT_EQ(KZ_makeSegmentOF(b.record.data(), 4096, b.page, segments.data(), 2048), 0);
    uint8_t* piece = recognition_characters(&segments[16]);
    for (int i = 0; i < 10; ++i)
        piece[24 * i + kCharacterColour] = static_cast<uint8_t>(i == 4 ? 3 : i % 2);
    uint8_t* character =
        recognition_characters(character_record(b.record.data(), nullptr, b.entry()));
    // Character 3 starts at x = 41 + 72 = 113 and now covers column 137, the first of piece 4. It
    // takes that piece's 3 over the 1 of its own piece.
    put_u16(character + 24 * 3 + 4, 24 + 1);  // reaches the next piece
    KZ_setSegColorToOCR(b.record.data(), segments.data());
    // Pieces of colour 0 give their characters 1, so only numbers 3 and 4 differ.
    for (int i = 0; i < 10; ++i)
        EXPECT_EQ(character[24 * i + kCharacterColour], i == 3 || i == 4 ? 3 : 1) << i;
    EXPECT_EQ(segment_offset(b.entry()), 0u);
}

}  // namespace
}  // namespace nuv
