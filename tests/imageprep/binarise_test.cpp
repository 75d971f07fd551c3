/*
 * Checks how gray and colour pages become one-bit images: the threshold found from a histogram,
 * the bits written for whole pages and for windows, and the maps of edges. The pages and
 * histograms come from formulas or fixed seeds, so a failure repeats. nit_mode keeps its settings
 * between calls, so tests that call nit_core or nit_binacore set the mode first. In the bits, the
 * leftmost pixel is the top bit, and with polarity 1 a set bit is a pixel darker than the
 * threshold.
 */
#include "imageprep/binarise.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "imageprep/binarise_edges.h"

namespace nuv {
namespace {

// Method numbers as nit_mode takes them; 3 is the unknown one that it must refuse.
constexpr int kIT = 0, kNI = 1, kTiled = 2;

struct Spike {
    int level;
    uint32_t count;
};

// Levels not named stay at 0, and a level named twice keeps the later count.
Histogram histogram_of(const std::vector<Spike>& spikes) {
    Histogram histogram{};
    for (const Spike& spike : spikes)
        histogram[spike.level] = spike.count;
    return histogram;
}

TEST(Threshold, OfKnownHistograms) {
    // The thresholds are exact. Smoothing matters to kNI, which finds 107 with it and 40 without
    // for the same two spikes, while kIT finds 40 both times. An empty histogram must give 0.
    const struct {
        std::vector<Spike> spikes;
        uint32_t flags;
        int method, threshold;
    } cases[] = {
        {{}, kNitSmooth, kIT, 0},
        {{{77, 500}}, kNitSmooth, kIT, 77},
        {{{77, 500}}, kNitSmooth, kNI, 76},
        {{{40, 1000}, {220, 1000}}, kNitSmooth, kIT, 40},
        {{{40, 1000}, {220, 1000}}, 0, kIT, 40},
        {{{40, 1000}, {220, 1000}}, kNitSmooth, kNI, 107},
        {{{40, 1000}, {220, 1000}}, 0, kNI, 40},
    };
    for (const auto& c : cases) {
        Histogram histogram = histogram_of(c.spikes);
        // The mode holds until the next call, so it has to be set before each search.
        nit_mode(c.flags, c.method, -1);
        EXPECT_EQ(nit_core(histogram), c.threshold) << c.method << ", flags " << c.flags;
    }
}

TEST(Threshold, IsFoundForEveryHistogram) {
    // Dark pages with a little white once made the search swing between two bins for ever.
    std::vector<Histogram> histograms{
        histogram_of({{53, 1'000'000}, {54, 10'000'000}, {221, 100'000}}),
        histogram_of({{28, 10'000}, {29, 100'000}, {52, 100'000}, {53, 100'000}, {251, 1'000}})};
    std::minstd_rand random(5);
    for (int i = 0; i < 20'000; ++i) {
        Histogram histogram{};
        // One to eight bins are filled, fewer if the same level is drawn twice.
        for (auto bins = random() % 8 + 1; bins > 0; --bins) {
            // Counts are powers of ten up to 100,000,000. Eight of them still fit 32 bits as a
            // sum, but a count times its level may not: 255 * 100,000,000 is 25.5 billion.
            uint32_t count = 1;
            for (auto zeros = random() % 9; zeros > 0; --zeros)
                count *= 10;
            histogram[random() / 5 % 256] = count;
        }
        histograms.push_back(histogram);
    }
    for (const Histogram& histogram : histograms) {
        for (int method : {kIT, kNI, kTiled}) {
            for (uint32_t flags : {0U, kNitSmooth}) {
                nit_mode(flags, method, -1);
                // A fresh copy lets every method and flag start from the same counts, whatever the
                // search does to its argument.
                Histogram copy = histogram;
                const int threshold = nit_core(copy);
                ASSERT_GE(threshold, 0);
                // 256 is allowed: it is one above the highest level, so that every level lies
                // below it.
                ASSERT_LE(threshold, 256);
            }
        }
    }
}

TEST(Threshold, MeanOfARange) {
    // Both ends of the range count: from 5 to 20 the mean is (3 * 10 + 1 * 20) / 4 = 12.5. From 11
    // to 19 there are no pixels, and the call must fail instead of dividing by zero.
    Histogram histogram = histogram_of({{10, 3}, {20, 1}, {30, 9}});
    double mean = 0;
    EXPECT_EQ(calcaverage(5, 20, histogram, mean), 0);
    EXPECT_EQ(mean, 12.5);
    EXPECT_EQ(calcaverage(11, 19, histogram, mean), -1);
}

TEST(Threshold, ModeRefusesUnknownMethods) {
    Histogram spike = histogram_of({{77, 500}});
    nit_mode(kNitSmooth, kNI, -1);
    // For this spike kNI finds 76 and kIT 77, so the 76 below shows that the refused call changed
    // nothing.
    EXPECT_EQ(nit_mode(kNitSmooth, 3, -1), -2);
    EXPECT_EQ(nit_core(spike), 76) << "the method stays";
}

/// Dark bars on light, grainy paper: gray levels, row by row.
std::vector<uint8_t> gray_page(int width, int height) {
    std::minstd_rand random(9);
    std::vector<uint8_t> gray;
    for (int i = 0; i < width * height; ++i) {
        // Bars are 3 pixels wide and repeat every 12 columns; every fifth row is blank. Ink is 32
        // or 48 and paper 208 or 224, all multiples of 16, so that four bits can hold them without
        // loss.
        const bool ink = i % width / 3 % 4 == 0 && i / width % 5 != 0;
        gray.push_back(static_cast<uint8_t>((ink ? 2 : 13) * 16 + random() / 3 % 2 * 16));
    }
    return gray;
}

// The parameter is the width of the page in pixels.
class Binarising : public testing::TestWithParam<int> {};

TEST_P(Binarising, GivesTheSameBitsForEachTypeOfOnePage) {
    const int width = GetParam(), height = 40;
    const std::vector<uint8_t> gray = gray_page(width, height);
    // The 8-bit palette runs backwards, to prove that it is used: gray 48 is stored as 207, and
    // entry 207 is 48 again. In the 4-bit one gray 208 is stored as 13, and entry 13 is 208.
    uint8_t palette8[256 * 4] = {}, palette4[16 * 4] = {};
    for (int i = 0; i < 256 * 4; ++i)
        palette8[i] = static_cast<uint8_t>(255 - i / 4);
    for (int i = 0; i < 16 * 4; ++i)
        palette4[i] = static_cast<uint8_t>(i / 4 * 16);

    // Two pixels share a byte, the even column in the upper half; an odd width leaves the last
    // lower half empty.
    const int row4 = (width + 1) / 2;
    std::vector<uint8_t> colour, inverted, packed(size_t(row4) * height);
    for (size_t i = 0; i < gray.size(); ++i) {
        colour.insert(colour.end(), 3, gray[i]);
        inverted.push_back(static_cast<uint8_t>(255 - gray[i]));
        const size_t x = i % width;
        packed[i / width * row4 + x / 2] |= static_cast<uint8_t>(gray[i] / 16 << (x % 2 ? 0 : 4));
    }

    // The record only points at the data, so the vectors must live as long as the pages. The cast
    // is needed because TBM has no pointer to constant data.
    const auto record = [&](const std::vector<uint8_t>& data, int row, uint32_t type,
                            uint32_t count = 0, uint8_t* palette = nullptr) {
        return TBM{
            const_cast<uint8_t*>(data.data()), row, width, height, 300, 300, type, count, palette};
    };
    const TBM pages[] = {record(gray, width, kTypeGray), record(colour, 3 * width, kTypeColour),
                         record(inverted, width, kTypePalette8, 0, palette8),
                         record(packed, row4, kTypePalette4, 16, palette4),
                         // A wrong count must not lead beyond the 256 entries there can be.
                         record(inverted, width, kTypePalette8, 100'000, palette8)};
    const int out_row = (width + 7) / 8;
    for (const TBM& page : pages) {
        std::vector<uint8_t> out(size_t(out_row) * height);
        int threshold = -1;
        ASSERT_EQ(KZ_nitbina(page, out.data(), out_row, &threshold), 0);
        // Every threshold from 49 to 208 parts ink from paper, as the darkest paper, 208, is not
        // below 208.
        EXPECT_GT(threshold, 48);
        EXPECT_LE(threshold, 208);
        for (int y = 0; y < height; ++y) {
            // The loop runs on to the end of the last byte, where the bits beyond the width must
            // be 0: three of them at width 13.
            for (int x = 0; x < out_row * 8; ++x) {
                const bool black = out[size_t(y) * out_row + x / 8] >> (7 - x % 8) & 1;
                ASSERT_EQ(black, x < width && gray[size_t(y) * width + x] < threshold)
                    << "type " << page.type << " at " << x << ", " << y;
            }
        }
    }
}

// The widths include one that fills its bytes exactly, odd ones for the half bytes of the 4-bit
// page, and a long row.
INSTANTIATE_TEST_SUITE_P(Widths, Binarising, testing::Values(13, 16, 31, 1030));

TEST(Binarising, RefusesOtherTypesAndShortRows) {
    std::vector<uint8_t> data(64), out(8);
    TBM page{data.data(), 9, 9, 1, 300, 300, kTypeGray, 0, nullptr};
    // Nine pixels need two bytes, so a row of one is refused. Below, the row is long enough and
    // only the type is wrong.
    EXPECT_EQ(KZ_nitbina(page, out.data(), 1, nullptr), -1);
    page.type = kTypeBilevel;
    EXPECT_EQ(KZ_nitbina(page, out.data(), 2, nullptr), -1);
}

TEST(Binarising, OfAWindowKeepsTheRestOfThePage) {
    constexpr int kWidth = 40;
    for (int bits : {8, 24}) {
        // Starts from 0 to 16 and all widths that fit cover each position of both ends within a
        // byte, including windows that lie inside a single byte.
        for (int x = 0; x < 17; ++x) {
            for (int width = 1; x + width <= kWidth; ++width) {
                for (int polarity : {0, 1}) {
                    std::vector<uint8_t> data(size_t(2 * kWidth * bits / 8));
                    for (size_t i = 0; i < data.size(); ++i) {
                        // The levels lie on both sides of the threshold of 100: 99 is black, and
                        // 100 itself is white.
                        data[i] = i / (bits / 8) % 3 == 0 ? 99 : 100;
                    }
                    const ImageWindow window{data.data(), kWidth * bits / 8, 2, x, 1, width, 1};
                    // 0xA5 mixes set and clear bits, so a stray write outside the window shows
                    // whichever way it goes.
                    std::vector<uint8_t> out(kWidth / 8 * 2, 0xA5);
                    (bits == 8 ? RectBin8 : RectBin24)(window, out.data(), kWidth / 8, 100,
                                                       polarity);
                    // Here i counts pixels over both rows; the window lies in the second, so the
                    // whole first row must keep its 0xA5.
                    for (int i = 0; i < 2 * kWidth; ++i) {
                        const bool inside = i >= kWidth + x && i < kWidth + x + width;
                        const bool expected =
                            inside ? (i % 3 == 0) == (polarity == 1) : 0xA5 >> (7 - i % 8) & 1;
                        ASSERT_EQ(out[i / 8] >> (7 - i % 8) & 1, expected)
                            << bits << " bits, " << width << " from " << x << ", pixel " << i;
                    }
                }
            }
        }
    }
}

TEST(Binarising, OfAWindowIntoTheCorner) {
    for (const int bits : {8, 24}) {
        const int pixel = bits / 8;
        std::vector<uint8_t> data(size_t(32 * 4 * pixel), 0);
        for (int y = 2; y < 4; ++y)  // the window: half black, half white
            for (int x = 11; x < 27; ++x)
                std::fill_n(&data[size_t((32 * y + x) * pixel)], pixel, x < 19 ? 40 : 220);
        const ImageWindow window{data.data(), 32 * pixel, 4, 11, 2, 16, 2};
        std::vector<uint8_t> out(3 * 3, 0x5A);
        // The window's first pixel, at (11, 2), goes to the first bit of the output, not to its
        // place on the page. The 16 columns then fill two bytes, 0xFF and 0, in each of two rows;
        // the third byte and the third row keep 0x5A.
        nit_mode(kNitAtOrigin | kNitSmooth, 1, -1);
        EXPECT_EQ(nit_binacore(window, out.data(), 3, bits, 1, nullptr), 0);
        EXPECT_EQ(out, (std::vector<uint8_t>{0xFF, 0, 0x5A, 0xFF, 0, 0x5A, 0x5A, 0x5A, 0x5A}));
    }
}

TEST(Binarising, FindsLightTextOnADarkGround) {
    constexpr int kSide = 64;
    for (int bits : {8, 24}) {
        for (bool light_text : {false, true}) {
            std::vector<uint8_t> data, out(kSide * kSide / 8);
            for (int i = 0; i < kSide * kSide; ++i) {
                // Strokes are one pixel wide in every eighth column, on rows 4 to 15 of each 16.
                // This makes 384 pixels of 4,096, so text is clearly the smaller part.
                const bool text = i % kSide % 8 == 3 && i / kSide % 16 > 3;
                data.insert(data.end(), bits / 8, text == light_text ? 230 : 30);
            }
            const ImageWindow window{data.data(), kSide * bits / 8, kSide, 0, 0, kSide, kSide};
            nit_mode(kNitFindReversed | kNitSmooth, kNI, -1);
            // Starting at -1, a value never written fails in both cases.
            int reversed = -1;
            EXPECT_EQ(nit_binacore(window, out.data(), kSide / 8, bits, 1, &reversed), 0);
            EXPECT_EQ(reversed, light_text);
            // This is the first byte of row 4, the first with text; column 3 is bit 0x10.
            EXPECT_EQ(out[4 * kSide / 8], 0x10) << "text is black either way";
        }
    }
}

TEST(Edges, MarkSharpSteps) {
    // A step of 62 between two columns is no edge yet, one of 63 is.
    for (uint32_t type : {kTypeGray, kTypeColour}) {
        for (int step : {62, 63}) {
            const int bytes = type == kTypeGray ? 1 : 3;
            std::vector<uint8_t> data, out(2 * 8, 0xFF);
            for (int i = 0; i < 12 * 8; ++i)
                data.insert(data.end(), bytes, i % 12 < 6 ? 0 : step);
            const TBM page{data.data(), 12 * bytes, 12, 8, 300, 300, type, 0, nullptr};
            ASSERT_EQ(KZ_spMakeEdge(page, out.data(), 2), 0);
            for (int y = 0; y < 8; ++y) {
                // The edge is marked on the dark side, in column 5 (0x04), and only on rows 1 to
                // 4. The output began as 0xFF, so the empty rows and the padding must really be
                // written.
                const bool edge = step == 63 && y >= 1 && y <= 4;
                EXPECT_EQ(out[size_t(y) * 2], edge ? 0x04 : 0) << type << " row " << y;
                EXPECT_EQ(out[size_t(y) * 2 + 1], 0);
            }
        }
    }
}

TEST(Edges, OfABlackPixelAreItselfItsRightAndItsUpperNeighbour) {
    // The one black pixel is at column 7 of the middle row. Its right neighbour falls into the
    // next byte as 0x80, and the upper one into the row above.
    uint8_t data[] = {0, 0, 0x01, 0, 0, 0}, out[6];
    const TBM page{data, 2, 16, 3, 300, 300, kTypeBilevel, 0, nullptr};
    ASSERT_EQ(KZ_spMakeEdge(page, out, 2), 0);
    EXPECT_EQ(std::vector<uint8_t>(out, out + 6),
              (std::vector<uint8_t>{0x01, 0, 0x01, 0x80, 0, 0}));
    // Sixteen pixels need two bytes, so an output row of one byte is refused.
    EXPECT_EQ(KZ_spMakeEdge(page, out, 1), -104);
}

}  // namespace
}  // namespace nuv
