// Speck removal against a walk over the pixels by a table of the patterns that change.
#include "imageprep/specks.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <string>
#include <vector>

namespace nuv {
namespace {

bool black(const std::vector<uint8_t>& image, int row_bytes, int x, int y) {
    return image[size_t(y) * row_bytes + x / 8] >> (7 - x % 8) & 1;
}

void set_black(std::vector<uint8_t>& image, int row_bytes, int x, int y, bool value) {
    const auto bit = static_cast<uint8_t>(0x80 >> x % 8);
    uint8_t& byte = image[size_t(y) * row_bytes + x / 8];
    byte = value ? byte | bit : byte & ~bit;
}

// Reads from image and writes to result only, so a changed pixel never influences its neighbours.
// Doing it in place would let one removal set off the next.
std::vector<uint8_t> cleaned(const std::vector<uint8_t>& image, int row_bytes, AreaRect area) {
    // The 3 x 3 pixels around the middle one, row by row from the top bit: what the middle becomes.
    static const std::map<int, bool> changes{{0b000'010'000, false}, {0b000'010'111, false},
                                             {0b001'011'001, false}, {0b100'110'100, false},
                                             {0b111'010'000, false}, {0b000'101'111, true},
                                             {0b011'001'011, true},  {0b110'100'110, true},
                                             {0b111'101'000, true},  {0b111'101'111, true}};
    std::vector<uint8_t> result = image;
    // The columns are widened to whole bytes: x 10 and width 10 give 8 to 23. Pixels beside the
    // area can therefore change, while its rows are taken as they are.
    const int first = area.x / 8 * 8, last = (area.x + area.width - 1) | 7;
    // The outermost rows and columns lack a full set of neighbours and stay as they are. With a
    // height of 1 or 2 nothing changes at all.
    for (int y = area.y + 1; y < area.y + area.height - 1; ++y) {
        for (int x = first + 1; x < last; ++x) {
            int around = 0;
            for (int k = 0; k < 9; ++k) {
                // The top left pixel ends up in bit 8, the middle one in bit 4 and the bottom
                // right one in bit 0, matching the three groups of the binary keys.
                around = around * 2 + black(image, row_bytes, x + k % 3 - 1, y + k / 3 - 1);
            }
            if (const auto change = changes.find(around); change != changes.end()) {
                set_black(result, row_bytes, x, y, change->second);
            }
            // The bound is tested first, so no pixel beyond the last column is read. A pair that
            // ends at the last column is not removed.
            const bool white_behind = x + 2 <= last && !black(image, row_bytes, x + 2, y - 1) &&
                                      !black(image, row_bytes, x + 2, y) &&
                                      !black(image, row_bytes, x + 2, y + 1);
            // A lone pair of black pixels needs a look one column further than the 3 x 3 square
            // shows. Without it, the start of a longer horizontal line would be erased.
            if (around == 0b000'011'000 && white_behind) {
                set_black(result, row_bytes, x, y, false);
                set_black(result, row_bytes, x + 1, y, false);
            }
        }
    }
    return result;
}

TEST(Specks, FollowTheTableOnNoise) {
    std::minstd_rand random(3);
    for (int width = 1; width <= 140; ++width) {
        // Heights 1 and 2 have no inner row, 3 has exactly one.
        for (int height : {1, 2, 3, 4, 30}) {
            for (uint32_t percent : {4U, 20U, 50U, 85U}) {
                const int row_bytes = (width + 7) / 8;
                std::vector<uint8_t> image(size_t(row_bytes) * height);
                // Fills the spare bits of each row with noise too, since the widened columns take
                // them in: at width 10 the walk runs up to column 15.
                for (int i = 0; i < row_bytes * 8 * height; ++i) {
                    set_black(image, row_bytes, i % (row_bytes * 8), i / (row_bytes * 8),
                              random() / 7 % 100 < percent);
                }
                const AreaRect whole{0, 0, width, height};
                // A part that begins away from the left edge, often inside a byte. At width 140 it
                // starts at column 46, which the model widens to 40.
                const AreaRect part{width / 3, height / 4, width - width / 3, height - height / 4};
                // Both routines work in place, so each gets its own copy and image stays as the
                // source for the model.
                std::vector<uint8_t> page = image, block = image;
                const TBM record{page.data(), row_bytes, width, height, 300, 300, 33, 0, nullptr};
                ASSERT_EQ(KZ_spNReduction(record), 0);
                ASSERT_EQ(page, cleaned(image, row_bytes, whole)) << width << " x " << height;

                const RBM raster{block.data(), row_bytes, width, height, 300, kKindBilevel};
                // The temporary that kznrInitObj returns lives until the end of the full
                // statement, so the pointer from get() is valid during the call but must not be
                // kept.
                kznrNRinBlock(kznrInitObj(raster).get(), part);
                ASSERT_EQ(block, cleaned(image, row_bytes, part)) << width << " x " << height;
            }
        }
    }
}

TEST(Specks, OnlyBilevelPages) {
    uint8_t pixel = 0;
    // The same kind of record as above with 8 in place of 33 is refused with a negative code.
    EXPECT_EQ(KZ_spNReduction({&pixel, 1, 1, 1, 300, 300, 8, 0, nullptr}), -104);
}

}  // namespace
}  // namespace nuv
