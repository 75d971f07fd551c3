/*
 * Tests the MMR (Group 4) fax coder and decoder. Bitmap holds packed rows, encoded() and decode()
 * wrap the two functions, and uneven_runs() draws images that call for different kinds of codes.
 * Round trips show that both sides agree, while fixed bytes and a checksum tie the output to the
 * standard. The rest covers short buffers, uncompressed mode, damaged input and the reversal of
 * bits.
 */
#include "compress/mmr.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <algorithm>
#include <random>
#include <vector>

namespace nuv {
namespace {

using Bytes = std::vector<uint8_t>;

// Black pixels are 1 bits, the leftmost in the highest bit. The members build on one another in
// this order: `row_bytes` needs the width, and `pixels` needs both `row_bytes` and the height.
struct Bitmap {
    int32_t width, height, row_bytes = (width + 7) / 8;
    Bytes pixels = Bytes(static_cast<size_t>(row_bytes) * height);

    // Covers `from` up to but not including `to`, so equal ends draw nothing.
    void blacken(int y, int from, int to) {
        for (int x = from; x < to; ++x)
            pixels[static_cast<size_t>(y) * row_bytes + x / 8] |= 0x80 >> x % 8;
    }
};

Bytes encoded(const Bitmap& image) {
    Bytes out(image.pixels.size() * 8 + 64);
    // The room is given in 16-bit words but the result counts bytes, which is why it must be even.
    const int64_t length = encode_mmr(image.pixels.data(), image.row_bytes, image.width,
                                      image.height, out.data(), out.size() / 2);
    EXPECT_GT(length, 0);
    EXPECT_EQ(length % 2, 0);
    out.resize(static_cast<size_t>(std::max<int64_t>(length, 0)));
    return out;
}

int32_t decode(const Bytes& code, Bitmap& image) {
    return decode_mmr(code.data(), code.size(), image.width, image.height, image.pixels.data(),
                      image.row_bytes);
}

/// Runs of all sizes; every second row is the one above with its changes moved a little.
Bitmap uneven_runs(int32_t width, int32_t height) {
    Bitmap image{width, height};
    std::minstd_rand random(static_cast<unsigned>(width));
    std::vector<int> changes;
    for (int y = 0; y < height; ++y) {
        if (y % 2 == 0) {
            changes.clear();
            // Three steps in four are at most 9 pixels; the others reach 3000 and give runs that
            // need make-up codes.
            for (int x = 0; x < width; x += 1 + random() % (random() % 4 ? 9 : 3000))
                changes.push_back(x);
        } else {
            // Vertical codes reach three pixels to either side. Moves of up to four therefore also
            // produce changes that have to be coded in another way.
            for (int& x : changes)
                x = std::clamp<int>(x + random() % 9 - 4, 0, width);
            std::sort(changes.begin(), changes.end());
        }
        changes.push_back(width);
        // Changes are taken in pairs, the start and the end of a black run. Moved changes may
        // coincide, which leaves an empty run.
        for (size_t i = 0; i + 1 < changes.size(); i += 2)
            image.blacken(y, changes[i], changes[i + 1]);
    }
    return image;
}

TEST(Mmr, DecodesToTheSameImage) {
    for (int32_t width : {1, 8, 17, 64, 5000}) {
        const Bitmap image = uneven_runs(width, 101);
        Bitmap decoded{width, 101};
        EXPECT_EQ(decode(encoded(image), decoded), 101) << width;
        EXPECT_TRUE(decoded.pixels == image.pixels) << width;
    }
}

TEST(Mmr, WritesTheStandardsCodes) {
    // Five 1 bits, one for each unchanged row, then the end code 000000000001 twice: 29 bits,
    // filled up to two words.
    EXPECT_EQ(encoded({100, 5}), (Bytes{0xF8, 0x00, 0x80, 0x08}));  // five rows as the one above
    Bitmap dot{1, 1};
    dot.blacken(0, 0, 1);
    // 010 puts the change one pixel left of the row's end, and 1 ends the black run there. After
    // these four bits comes the end code.
    EXPECT_EQ(encoded(dot), (Bytes{0x50, 0x01, 0x00, 0x10}));

    // Every run length of both colours, alone between empty rows. An independent decoder has read
    // the data of this sum.
    Bitmap runs{5310, 5300};
    for (int y = 0; y < runs.height; y += 2)
        runs.blacken(y, y / 2, y + 7);
    const Bytes code = encoded(runs);
    EXPECT_EQ(adler32(1, code.data(), static_cast<uInt>(code.size())), 2150372624u);
}

TEST(Mmr, NeedsRoomForAllOfTheCode) {
    const Bitmap image = uneven_runs(500, 31);
    Bytes code = encoded(image);
    const auto encode = [&](size_t words) {
        Bytes out(words * 2);
        return encode_mmr(image.pixels.data(), image.row_bytes, image.width, image.height,
                          out.data(), words);
    };
    EXPECT_EQ(encode(code.size() / 2), static_cast<int64_t>(code.size()));
    EXPECT_EQ(encode(code.size() / 2 - 1), kMmrFull);
}

TEST(Mmr, DecodesPixelsSentAsTheyAre) {
    // Entry, 00001, 1, two more white pixels before the exit, black to follow; the row's last four
    // pixels are then one change at its end.
    Bitmap image{12, 1};
    EXPECT_EQ(decode({0x03, 0xC3, 0x00, 0xE0}, image), 1);
    // 0x0C is four white, two black and two white pixels; 0xF0 holds the last four black ones.
    EXPECT_EQ(image.pixels, (Bytes{0x0C, 0xF0}));
}

TEST(Mmr, SurvivesDamagedData) {
    const Bitmap image = uneven_runs(200, 9);
    const Bytes code = encoded(image);
    Bitmap decoded{200, 9};
    for (size_t i = 0; i < code.size(); ++i) {
        // Cuts the code after each possible length, the empty one included. The result counts rows
        // and must not exceed the nine that `decoded` has room for.
        EXPECT_LT(decode(Bytes(code.begin(), code.begin() + i), decoded), 10);
        // XOR with 1 to 255 tries every other value of the byte.
        for (int change = 1; change < 256; ++change) {
            Bytes damaged = code;
            damaged[i] ^= change;
            EXPECT_LT(decode(damaged, decoded), 10);
        }
    }
}

TEST(Mmr, BitsOfBytesAreReversed) {
    Bytes data = {0x01, 0x35, 0xF0, 0x80};
    // Only three bytes are to be changed, so the fourth keeps its 0x80. 0x35 is 00110101 and
    // becomes 10101100, which is 0xAC.
    filo_change(data.data(), 3);
    EXPECT_EQ(data, (Bytes{0x80, 0xAC, 0x0F, 0x80}));
}

}  // namespace
}  // namespace nuv
