/*
 * Checks the splitting of a gray or colour page into masks of one colour each, mostly by painting
 * the finished record again and comparing it with the source. Other tests cover an all-white page,
 * a limit on the record's size and the joining of similar colour cells. The repainting starts from
 * white or from the paper's colour and then applies the masks in the order of the record, so it
 * depends on that order as a viewer does.
 */
#include "compact/layers.h"

#include <gtest/gtest.h>

#include <vector>

#include "common/daof.h"
#include "compact/colour_cells.h"
#include "compact/items.h"
#include "support/painted_masks.h"

namespace nuv {
namespace {

using Bytes = std::vector<uint8_t>;

/// The page as a viewer shows it: the paper, then every mask over those before it.
std::vector<Rgb> painted(const uint8_t* record) {
    const int width = get_u16(record + 6), height = get_u16(record + 8);
    std::vector<Rgb> page(static_cast<size_t>(width) * height, Rgb{255, 255, 255});
    // Paper that isn't white is the first block, which has no mask.
    if (daof_entry_count(record) > 0 && !first_item(record, daof_entry(record, 0)))
        page.assign(page.size(), text_colour(daof_entry(record, 0)));
    test::paint_masks(record, [&](int x, int y, int c) {
        page.at(y * width + x) = {uint8_t(c >> 16), uint8_t(c >> 8), uint8_t(c)};
    });
    return page;
}

// Colours that are far apart come back exactly, each pixel in its own.
TEST(Layers, EachPixelIsPaintedInItsColour) {
    constexpr int kWidth = 53, kHeight = 31;
    const std::vector<Rgb> inks = {{20, 20, 30},  {255, 255, 255}, {180, 30, 30},
                                   {30, 60, 180}, {240, 220, 40},  {40, 130, 60}};
    const std::vector<Rgb> grays = {{10, 10, 10}, {90, 90, 90}, {170, 170, 170}, {255, 255, 255}};
    for (const uint32_t kind : {kKindGray, kKindColour}) {
        const std::vector<Rgb>& colours = kind == kKindGray ? grays : inks;
        const int bytes = kind == kKindGray ? 1 : 3;
        for (size_t paper = 0; paper < colours.size(); ++paper) {
            SCOPED_TRACE(paper);
            std::vector<Rgb> page;
            Bytes pixels;
            uint32_t random = 7;
            for (int i = 0; i < kWidth * kHeight; ++i) {
                random = random * 1664525 + 1013904223;
                const size_t ink = random >> 24;
                // The top byte picks the colour: each one gets 16 of the 256 values and the paper
                // all the rest. With four grays, 64 values are shared out and 192 go to the paper,
                // which has 208 with its own 16.
                page.push_back(colours[ink < colours.size() * 16 ? ink / 16 : paper]);
                // Colour pixels are stored blue first; a gray page gets only the one byte pushed
                // below.
                if (bytes == 3) pixels.insert(pixels.end(), {page.back().b, page.back().g});
                pixels.push_back(page.back().r);
            }
            Bytes record(20000);
            const RBM image{pixels.data(), bytes * kWidth, kWidth, kHeight, 300, kind};
            ASSERT_EQ(makeDAOFtype3(record.data(), 20000, image, 2, 0), 0);
            EXPECT_TRUE(painted(record.data()) == page);
        }
    }
}

TEST(Layers, AHugeWhitePageStaysWhite) {
    // The gray values add up to 255 * 35000000 = 8925000000, more than 32 bits hold. White paper
    // needs no block, so the record stays empty.
    constexpr int kWidth = 5000, kHeight = 7000;
    Bytes pixels(static_cast<size_t>(kWidth) * kHeight, 255), record(1000);
    const RBM page{pixels.data(), kWidth, kWidth, kHeight, 600, kKindGray};
    ASSERT_EQ(makeDAOFtype3(record.data(), 1000, page, 2, 0), 0);
    EXPECT_EQ(daof_entry_count(record.data()), 0);
}

TEST(Layers, ASizeLimitLeavesFewerColours) {
    constexpr int kSide = 64;
    Bytes ramp;
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x)
            ramp.insert(ramp.end(), {uint8_t(4 * x), uint8_t(4 * y), uint8_t(2 * x + 2 * y)});
    // Makes a record from a fresh copy of the ramp, so that both runs start from the same pixels.
    // A limit of 0 means none.
    const auto make = [&](uint32_t limit) {
        Bytes pixels = ramp, record(40000);
        const RBM page{pixels.data(), 3 * kSide, kSide, kSide, 300, kKindColour};
        EXPECT_EQ(makeDAOFtype3(record.data(), 40000, page, 0, limit), 0);
        EXPECT_TRUE(daof_valid(record.data(), daof_used(record.data())));
        return record;
    };
    // The second limit is half of what the first record used. The checks ask for fewer blocks and
    // fewer bytes, not that the half is reached.
    const Bytes all = make(0), fewer = make(daof_used(all.data()) / 2);
    EXPECT_LT(daof_entry_count(fewer.data()), daof_entry_count(all.data()));
    EXPECT_LT(daof_used(fewer.data()), daof_used(all.data()));
}

// Of two groups as near, the more neutral one takes the colour in.
TEST(ColourCells, ANeutralGroupAttractsMost) {
    ColInfo info;
    const Rgb colours[] = {{150, 110, 110}, {125, 125, 125}, {135, 120, 120}};
    for (int i = 0; i < 3; ++i) {
        const uint64_t count = 10 - i;
        ColourCell& c = info.cells[i];
        c.count = count;
        // Cells hold sums over their pixels and not means: the first has 10 pixels and a red of
        // 1500. The three counts, 10 + 9 + 8, make the 27 below.
        c.r = count * colours[i].r, c.g = count * colours[i].g, c.b = count * colours[i].b;
    }
    calcRGB(info, 27);
    combColX(info, 40, 15, 40);
    EXPECT_EQ(info.cells[2].group, 1);
}

}  // namespace
}  // namespace nuv
