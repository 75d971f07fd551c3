/*
 * Builds a small page in memory whose single text block holds a solid bar and scattered single
 * pixels, runs KZ_rmtextnoise on it and checks which kind the block has afterwards. The first test
 * passes no gray image, so only the block's size and its pixels can decide; the second adds a gray
 * image, a threshold and flags. Page and gray image are drawn by the same calls, so a second
 * binarisation can be compared with the first.
 */
#include <gtest/gtest.h>

#include <vector>

#include "common/bitrect.h"
#include "common/daof.h"
#include "compact/compact.h"

namespace nuv {
namespace {

constexpr int kWidth = 450, kHeight = 100, kRow = 57;

/// A record with one text block, a page with a solid bar of `black` pixels and lone ones in it.
struct NoisyBlock {
    std::vector<uint8_t> record = std::vector<uint8_t>(kDaofHeaderSize + kDaofEntrySize);
    std::vector<uint8_t> bits = std::vector<uint8_t>(kRow * kHeight);
    std::vector<uint8_t> colours = std::vector<uint8_t>(kWidth * kHeight, 230);
    // These records keep the data pointers of the vectors, which must therefore be declared first.
    // A copy of the struct would still point into the original's vectors.
    RBM page{bits.data(), kRow, kWidth, kHeight, 300, kKindBilevel};
    RBM colour{colours.data(), kWidth, kWidth, kHeight, 300, kKindGray};

    NoisyBlock(int width, int height, int black, int lone) {
        put_u16(&record[4], 1);
        put_u16(entry() + 10, kBlockText);
        set_entry_rect(entry(), {10, 10, width, height});
        for (int i = 0; i < black; ++i)
            set(12 + i % 90, 12 + i / 90, 40);
        // Lone pixels take every third column and every second row, so no two touch: of 50, 30 lie
        // in the block's third row from the bottom and 20 two rows higher.
        for (int i = 0; i < lone; ++i)
            set(12 + i % 30 * 3, 10 + height - 3 - i / 30 * 2, 190);
    }
    uint8_t* entry() { return daof_entry(record.data(), 0); }
    void set(int x, int y, uint8_t gray) {
        bits[y * kRow + x / 8] |= 0x80 >> x % 8;
        colours[y * kWidth + x] = gray;
    }
    int64_t black() { return count_black(bilevel_tbm(ocr_image(page)), {0, 0, kWidth, kHeight}); }
};

TEST(TextNoise, BlocksOfLonePixelsBecomePictures) {
    // The share of lone pixels is not all that counts: 12 to 2000 makes a picture of a 100 by 60
    // block but leaves one of 300 by 60 as text.
    const struct {
        const char* name;
        int width, height, black, lone;
        bool text;
    } cases[] = {
        {"few", 100, 40, 1000, 3, true},
        {"one in fifty", 100, 40, 1000, 30, false},
        {"large block", 400, 60, 2000, 12, true},
        {"small block", 100, 60, 2000, 12, false},
        {"long block", 300, 60, 2000, 12, true},
        {"long block with many", 300, 70, 2000, 26, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        NoisyBlock b(c.width, c.height, c.black, c.lone);
        EXPECT_EQ(KZ_rmtextnoise(b.page, b.record.data(), nullptr, 0, 0), 0);
        EXPECT_EQ(entry_kind(b.entry()), c.text ? kBlockText : kBlockPicture);
        if (c.text) {
            EXPECT_EQ(b.black(), c.black) << "the lone pixels go";
        }
    }
}

TEST(TextNoise, ANoisyBlockIsBinarisedAgain) {
    // At 200 the specks of gray 190 count as dark and the paper of 230 does not; 10 is below even
    // the bar's 40.
    constexpr int kPageThreshold = 200, kLowThreshold = 10;
    {
        // The gray specks are paper by the block's own threshold.
        NoisyBlock b(100, 60, 1000, 50);
        KZ_rmtextnoise(b.page, b.record.data(), &b.colour, kPageThreshold, 0);
        EXPECT_EQ(entry_kind(b.entry()), kBlockText);
        EXPECT_EQ(b.black(), 1000);
    }
    for (const uint32_t flags : {0U, kCompactKeepRechecked}) {
        NoisyBlock b(100, 60, 1000, 50);
        KZ_rmtextnoise(b.page, b.record.data(), &b.colour, kLowThreshold, flags);
        EXPECT_EQ(entry_kind(b.entry()), flags ? kBlockText : kBlockPicture);
    }
    // A block at the right edge of a page whose width is no multiple of 8.
    NoisyBlock b(100, 60, 1000, 50);
    // The block ends at 10 + 440 = 450, two bits into the last of the row's 57 bytes.
    set_entry_rect(b.entry(), {kWidth - 440, 10, 440, 60});
    EXPECT_EQ(
        KZ_rmtextnoise(b.page, b.record.data(), &b.colour, kPageThreshold, kCompactRecheckNoise),
        0);
    EXPECT_EQ(entry_kind(b.entry()), kBlockText);
}

}  // namespace
}  // namespace nuv
