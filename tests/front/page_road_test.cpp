// Pages from a host's pixels to a container file, read back by a program that knows only the
// format.
#include "front/page_road.h"
#include "support/folders.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <numeric>
#include <string>
#include <vector>

#include "compress/adapters.h"
#include "front/setup.h"
#include "support/stored_pages.h"

namespace nuv {
namespace {

using test::Bytes;
namespace fs = std::filesystem;

// Compression set of type-0 pages: sub-option 0.
void allow_compressions(uint32_t set) {
    const NuvSubValues record{1, 8, {set, 0, 0}};
    ASSERT_EQ(NUVC_submodeset(0, &record), 0);
}

class PageRoad : public ::testing::Test {
  protected:
    void SetUp() override {
        folder_ = fs::path(::testing::TempDir()) / ("page_road" + std::to_string(getpid()));
        fs::create_directories(folder_);
        ASSERT_GE(NUVC_modeset(0, 0), 0);
        allow_compressions(NUV_COMPRESS_FLATE);
    }
    void TearDown() override {
        NUVC_close();
        fs::remove_all(folder_);
    }
    std::string path(const char* name) const { return folder_ / name; }

    fs::path folder_;
};

struct HostPage {
    const char* name;
    int32_t bits, width, height;
    bool palette;
    int32_t colours;
    const char* suffix;  // of the file that the reader writes
};

class StoredPixels : public PageRoad, public ::testing::WithParamInterface<HostPage> {};

TEST_P(StoredPixels, ComeBackUnchanged) {
    const HostPage& page = GetParam();
    const int32_t row = (page.width * page.bits + 7) / 8, line = row + 5;
    Bytes pixels(line * page.height), palette(4 * 256);
    std::iota(palette.begin(), palette.end(), 3);
    // Regular enough to be compressed, and no two rows alike.
    for (int32_t i = 0; i < line * page.height; ++i)
        pixels[i] = (i / line * 7 + i % line / 4) % 200;

    // What the reader should give: rows without filler, colours as red, green, blue.
    Bytes expected;
    for (int32_t y = 0; y < page.height; ++y) {
        const uint8_t* in = &pixels[y * line];
        if (page.palette) {
            for (int32_t x = 0; x < page.width; ++x) {
                const int index = page.bits == 8 ? in[x] : x % 2 ? in[x / 2] & 15 : in[x / 2] >> 4;
                for (int c : {2, 1, 0})
                    expected.push_back(palette[4 * index + c]);
            }
        } else if (page.bits == 24) {
            for (int32_t x = 0; x < page.width; ++x)
                for (int c : {2, 1, 0})
                    expected.push_back(in[3 * x + c]);
        } else {
            expected.insert(expected.end(), in, in + row);
        }
    }

    ASSERT_GE(NUVC_exopen(path("page.nuv").c_str(), 0, 0), 0);
    const ExMakeImage image{pixels.data(),
                            line,
                            page.width,
                            page.height,
                            300,
                            page.bits,
                            page.colours,
                            page.bits == 1,
                            page.palette ? palette.data() : nullptr};
    const Bytes original = pixels;
    for (const uint32_t set : {uint32_t{0}, uint32_t{NUV_COMPRESS_FLATE}}) {
        allow_compressions(set);
        pixels = original;  // a colour page leaves them exchanged
        ASSERT_EQ(NUVC_exmake(&image), 0);
    }
    ASSERT_EQ(NUVC_close(), 0);

    const fs::path reader = fs::path(test::kTestFolder) / "tools/read_nuv.py";
    const std::string command = "python3 '" + reader.string() + "' '" + path("page.nuv") + "' '" +
                                path("out") + "' > '" + path("list") + "'";
    ASSERT_EQ(std::system(command.c_str()), 0);
    const Bytes list = test::read_file(path("list"));
    EXPECT_NE(std::string(list.begin(), list.end()).find("Flate"), std::string::npos);
    for (const char* name : {"out1", "out2"}) {
        const Bytes file = test::read_file(path(name) + page.suffix);
        ASSERT_GT(file.size(), expected.size());
        EXPECT_EQ(Bytes(file.end() - expected.size(), file.end()), expected) << name;
    }
}

INSTANTIATE_TEST_SUITE_P(Kinds, StoredPixels,
                         ::testing::Values(HostPage{"Bilevel", 1, 61, 40, false, 0, ".pbm"},
                                           HostPage{"Palette4", 4, 37, 21, true, 16, ".ppm"},
                                           HostPage{"Gray", 8, 51, 33, false, 0, ".pgm"},
                                           HostPage{"Palette200", 8, 51, 33, true, 200, ".ppm"},
                                           HostPage{"Palette256", 8, 51, 33, true, 0, ".ppm"},
                                           HostPage{"Colour", 24, 35, 27, false, 0, ".ppm"}),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(PageRoad, GrayAndColourPagesBecomeJpegByDefault) {
    allow_compressions(NUV_COMPRESS_MMR | NUV_COMPRESS_FLATE | NUV_COMPRESS_JPEG);
    ASSERT_GE(NUVC_exopen(path("page.nuv").c_str(), 0, 0), 0);
    Bytes pixels(48 * 16);
    std::iota(pixels.begin(), pixels.end(), 0);
    const Bytes before = pixels;
    const TBM image{pixels.data(), 48, 16, 16, 300, 300, kTypeColour, 0, nullptr};
    ASSERT_EQ(NUVC_spmake(&image, nullptr), 0);
    ASSERT_EQ(NUVC_close(), 0);
    EXPECT_EQ(pixels, before);

    uint32_t length = 0;
    int status = 0;
    const ByteBlock jpeg = KZ_TBM2JPGstream(image, 60, &length, &status);
    ASSERT_TRUE(jpeg);
    const Bytes file = test::read_file(path("page.nuv"));
    constexpr size_t kData = 80 + 20;  // behind the frame and the bitmap's header
    ASSERT_GE(file.size(), kData + length);
    EXPECT_TRUE(std::equal(jpeg.get(), jpeg.get() + length, &file[kData]));
}

TEST_F(PageRoad, RefusesWhatNoPageCanHold) {
    Bytes pixels(3 * 70000), palette(1024);
    const TBM good{pixels.data(), 8, 64, 16, 300, 300, kTypeBilevel, 0, nullptr};
    EXPECT_EQ(NUVC_spmake(&good, nullptr), -1006) << "no output is open";
    ASSERT_GE(NUVC_exopen(path("page.nuv").c_str(), 0, 0), 0);

    const struct {
        const char* what;
        TBM image;
    } cases[] = {
        {"wide", {pixels.data(), 70000, 70000, 1, 300, 300, kTypeGray, 0, nullptr}},
        {"tall", {pixels.data(), 1, 8, 65536, 300, 300, kTypeBilevel, 0, nullptr}},
        {"no pixels", {nullptr, 8, 64, 16, 300, 300, kTypeBilevel, 0, nullptr}},
        {"short rows", {pixels.data(), 7, 64, 16, 300, 300, kTypeBilevel, 0, nullptr}},
        {"no palette", {pixels.data(), 64, 64, 16, 300, 300, kTypePalette8, 0, nullptr}},
        {"too many colours",
         {pixels.data(), 32, 64, 16, 300, 300, kTypePalette4, 20, palette.data()}},
        {"unknown type", {pixels.data(), 64, 64, 16, 300, 300, 7, 0, nullptr}},
    };
    for (const auto& [what, image] : cases)
        EXPECT_EQ(NUVC_spmake(&image, nullptr), -104) << what;
    EXPECT_EQ(NUVC_spmake(nullptr, nullptr), -104);
    EXPECT_EQ(NUVC_make(nullptr, nullptr), -104);
    EXPECT_EQ(NUVC_spmake(&good, nullptr), 0) << "the output stays open";
}

// The page is lost with its output, and the host makes it again elsewhere from the same pixels.
TEST_F(PageRoad, KeepsColoursWhenTheDiskIsFull) {
    allow_compressions(0);
    fs::create_symlink("/dev/full", path("full.nuv"));
    ASSERT_GE(NUVC_exopen(path("full.nuv").c_str(), 0, 0), 0);
    Bytes pixels(3 * 600 * 600, 10);
    for (size_t i = 0; i < pixels.size(); i += 3)
        pixels[i] = 200;
    const Bytes before = pixels;
    const MakeImage image{pixels.data(), 1800, 600, 600, 300, 3};
    ASSERT_EQ(NUVC_make(&image, nullptr), -1001);
    EXPECT_EQ(pixels, before);
}

TEST_F(PageRoad, TextOutputBinarisesOverTheHostsPixels) {
    ASSERT_GE(NUVC_setNUVTYPE(1), 0);
    Bytes pixels(64 * 64, 230);
    for (int y = 20; y < 40; ++y)
        std::fill_n(&pixels[y * 64 + 16], 32, 20);
    const MakeImage image{pixels.data(), 64, 64, 64, 300, 2};

    ASSERT_GE(NUVC_exopen(nullptr, 0, 5), 0);
    const Bytes before = pixels;
    NUVC_make(&image, nullptr);
    EXPECT_EQ(pixels, before) << "the second pass binarises by itself";
    NUVC_close();

    ASSERT_GE(NUVC_exopen(nullptr, 0, 1), 0);
    NUVC_make(&image, nullptr);
    EXPECT_EQ(Bytes(&pixels[30 * 8], &pixels[31 * 8]), (Bytes{0, 0, 255, 255, 255, 255, 0, 0}));
}

TEST(PageSize, ResolutionMustSuitTheSides) {
    const struct {
        int32_t width, height, x, y;
        int changed;
        int32_t new_x, new_y;
    } cases[] = {
        {2480, 3508, 300, 300, 0, 300, 300},     {2480, 3508, 0, 0, 1, 96, 96},
        {2480, 3508, 0, 300, 1, 300, 300},       {2480, 3508, 300, 0, 1, 300, 300},
        {60000, 3000, 300, 300, 0, 300, 300},  // just 200 inches
        {60001, 3000, 300, 300, 1, 3636, 3636},  {70000, 3000, 300, 300, 1, 4242, 4242},
        {60000, 60000, 1, 1, 1, 5217, 5217},      // the short side decides
        {3000, 65000, 300, 150, 1, 7878, 3939},   // tall
        {65000, 3000, 150, 300, 1, 3939, 7878},   // wide
        {45000, 45000, 200, 224, 1, 3493, 3913},  // wide, height decides
        {45000, 45000, 224, 200, 1, 3913, 3493},  // tall, width decides
        {2480, 3508, 70000, 70000, 1, 96, 96},    // no page can tell such a resolution
        {2480, 3508, -5, 300, 1, 300, 300},       // nor this one
        {65535, 2, 1, 65535, 1, 3971, 65535},     // in the same proportion it would be too high
    };
    for (const auto& c : cases) {
        int32_t x = c.x, y = c.y;
        SCOPED_TRACE(std::to_string(c.width) + " x " + std::to_string(c.height) + " at " +
                     std::to_string(x) + " x " + std::to_string(y));
        EXPECT_EQ(checksize(c.width, c.height, x, y), c.changed);
        EXPECT_EQ(x, c.new_x);
        EXPECT_EQ(y, c.new_y);
    }
}

TEST(PageSize, CompactPagesGetAResolutionThatHalves) {
    ASSERT_GE(NUVC_modeset(2, 0), 0);
    const auto resolution = [](int32_t x, int32_t y, uint32_t type) {
        TBM image{nullptr, 1000, 1000, 1000, x, y, kTypeGray, 0, nullptr};
        EXPECT_EQ(KZ_TBMchecksize(image, type), 0);
        return std::pair(image.x_res, image.y_res);
    };
    EXPECT_EQ(resolution(301, 301, 2), std::pair(302, 302));
    EXPECT_EQ(resolution(300, 300, 2), std::pair(300, 300));
    EXPECT_EQ(resolution(301, 301, 0), std::pair(301, 301));
    EXPECT_EQ(resolution(301, 150, 2), std::pair(301, 150));
}

TEST(PageArea, TurnsWithThePage) {
    const AreaRect area{10, 20, 100, 50};
    const struct {
        int direction;
        AreaRect turned;
    } cases[] = {{0, area},
                 {90, {20, 890, 50, 100}},
                 {180, {890, 1930, 100, 50}},
                 {270, {1930, 10, 50, 100}}};
    for (const auto& [direction, expected] : cases) {
        const AreaRect turned = turned_area(area, direction, 1000, 2000);
        EXPECT_EQ(std::vector({turned.x, turned.y, turned.width, turned.height}),
                  std::vector({expected.x, expected.y, expected.width, expected.height}))
            << direction;
    }
}

}  // namespace
}  // namespace nuv
