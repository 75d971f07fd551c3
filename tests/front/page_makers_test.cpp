// Pages built into buffers that are exactly as large as the maker is told: one byte too many ends
// the test under the address sanitizer.
#include "front/page_makers.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "common/daof.h"
#include "ocr/recognition.h"
#include "support/stored_pages.h"

namespace nuv {
namespace {

using test::Bytes;

constexpr ModeTable kRaw{};
constexpr uint32_t kBitmap = 80;  // where the bitmap of a type-0 page begins

TEST(PageMakers, StayInsideTheCallersBuffer) {
    Bytes pixels(3 * 7 * 5, 0x5A), palette(64);
    const TBM images[] = {
        {pixels.data(), 3, 19, 5, 300, 300, kTypeBilevel, 0, nullptr},
        {pixels.data(), 7, 7, 5, 300, 150, kTypeGray, 0, nullptr},
        {pixels.data(), 4, 7, 5, 300, 300, kTypePalette4, 16, palette.data()},
        {pixels.data(), 21, 7, 5, 300, 300, kTypeColour, 0, nullptr},
    };
    for (const TBM& image : images) {
        SCOPED_TRACE(image.type);
        int made = 0;
        for (uint32_t capacity = 0; capacity < 260; ++capacity) {
            const std::unique_ptr<uint8_t[]> buffer(new uint8_t[capacity]);
            // With OCR: the text layer goes into what is left behind the bitmap.
            const int result = KZ_spmakeTYPE0(image, nullptr, buffer.get(), capacity, 0, kRaw);
            if (result == 0) {
                ++made;
                EXPECT_LE(nuvpage_size(buffer.get()), capacity);
                EXPECT_TRUE(nuvpage_valid(buffer.get(), nuvpage_size(buffer.get())));
            } else {
                EXPECT_EQ(result, -101);
                EXPECT_EQ(made, 0) << "a larger buffer must do as well";
            }
            KZ_spmakeTYPE1(image, nullptr, buffer.get(), capacity, 0, kRaw);
        }
        EXPECT_GT(made, 0);
    }
}

TEST(PageMakers, ChooseTheCompression) {
    Bytes plain(3 * 64 * 64, 0xFF), noise(3 * 64 * 64), palette(1024), long_row(65501);
    uint32_t random = 1;
    for (uint8_t& byte : noise)
        byte = (random = random * 1664525 + 1013904223) >> 24;
    enum { kRaw, kMmr, kFlate, kJpeg };
    const struct {
        const char* what;
        uint32_t type;
        Bytes& pixels;
        uint32_t set;
        int compression;
        int32_t width = 64, height = 64;
    } cases[] = {
        {"1-bit", kTypeBilevel, plain, 7, kMmr},
        {"1-bit, a single byte", kTypeBilevel, plain, 7, kRaw, 1, 1},
        {"1-bit noise, longer in any other way", kTypeBilevel, noise, 7, kRaw},
        {"1-bit without MMR", kTypeBilevel, plain, NUV_COMPRESS_FLATE, kFlate},
        {"palette", kTypePalette8, plain, 7, kFlate},
        {"gray", kTypeGray, plain, 7, kJpeg},
        {"gray without JPEG", kTypeGray, plain, 3, kFlate},
        {"gray, as long as JPEG readers take", kTypeGray, long_row, 7, kJpeg, 65500, 1},
        {"gray, longer", kTypeGray, long_row, 7, kFlate, 65501, 1},
        {"colour", kTypeColour, plain, 7, kJpeg},
        {"colour without JPEG", kTypeColour, noise, 3, kRaw},
        {"nothing allowed", kTypeGray, plain, 0, kRaw},
    };
    for (const auto& c : cases) {
        const int32_t line = (c.width * bits_per_pixel(c.type) + 7) / 8;
        const TBM image{c.pixels.data(), line, c.width,       c.height, 300, 300,
                        c.type,          0,    palette.data()};
        ModeTable mode{};
        mode[kModeJpegQuality] = 60;
        mode[kModeCompression] = c.set;
        Bytes page(20000);
        ASSERT_EQ(KZ_spmakeTYPE0(image, nullptr, page.data(), page.size(), kNoOcr, mode), 0)
            << c.what;
        EXPECT_EQ(get_u16(&page[kBitmap + 14]), c.compression) << c.what;
        EXPECT_TRUE(nuvpage_valid(page.data(), nuvpage_size(page.data()))) << c.what;
    }
}

// A gray page that doesn't fit at its own quality is stored at a lower one.
TEST(PageMakers, LowerTheJpegQualityUntilThePageFits) {
    Bytes noise(128 * 128);
    uint32_t random = 1;
    for (uint8_t& byte : noise)
        byte = (random = random * 1664525 + 1013904223) >> 24;
    const TBM image{noise.data(), 128, 128, 128, 300, 300, kTypeGray, 0, nullptr};
    const auto make = [&](uint32_t quality, uint32_t capacity) {
        ModeTable mode{};
        mode[kModeJpegQuality] = quality;
        mode[kModeCompression] = NUV_COMPRESS_JPEG;
        Bytes page(capacity);
        const int result = KZ_spmakeTYPE0(image, nullptr, page.data(), capacity, kNoOcr, mode);
        return result == 0 ? Bytes(page.begin(), page.begin() + nuvpage_size(page.data()))
                           : Bytes{};
    };
    const Bytes at_60 = make(60, 40000), at_45 = make(45, 40000), at_22 = make(22, 40000);
    ASSERT_FALSE(at_22.empty());
    EXPECT_EQ(make(60, at_60.size() - 4), at_45);
    EXPECT_EQ(make(60, at_45.size() - 4), at_22);
    EXPECT_TRUE(make(60, at_22.size() - 4).empty());
}

TEST(PageMakers, ASecondTryStoresTheSameColours) {
    ASSERT_GE(NUVC_modeset(0, 0), 0);
    const NuvSubValues no_compression{1, 8, {0, 0, 0}};
    ASSERT_EQ(NUVC_submodeset(0, &no_compression), 0);
    ASSERT_GE(NUVC_exopen(nullptr, 0, 0), 0);

    Bytes pixels{1, 2, 3, 4, 5, 6};  // blue, green, red
    const MakeImage image{pixels.data(), 6, 2, 1, 300, 3};
    Bytes buffer(112);
    EXPECT_EQ(NUVC_makemem(&image, nullptr, buffer.data(), 104), -101);
    EXPECT_EQ(pixels, (Bytes{1, 2, 3, 4, 5, 6}));
    ASSERT_EQ(NUVC_makemem(&image, nullptr, buffer.data(), 112), 0);
    const uint8_t* stored = &buffer[kBitmap + 20];
    EXPECT_EQ(Bytes(stored, stored + 8), (Bytes{3, 2, 1, 6, 5, 4, 0, 0}));
    NUVC_close();
}

TEST(PageMakers, EmbedReadyJpegDataUnchanged) {
    const Bytes jpeg{0xFF, 0xD8, 1, 2, 3, 0xFF, 0xD9};
    const std::string path = ::testing::TempDir() + "/embedded.jpg";
    test::write_file(path, jpeg);
    PageImage header = PageImage::borrow({nullptr, 48, 16, 9, 300, 150, kTypeColour, 0, nullptr});
    const auto make = [&](const JpegCopyFn& copy, uint32_t n, Bytes& page) {
        return KZ_spmakeTYPE0jpgX(copy, n, header, page.data(), page.size(), 0, kRaw);
    };
    constexpr uint32_t kData = kBitmap + 24;

    ByteBlock stream = new_bytes(jpeg.size());
    std::copy(jpeg.begin(), jpeg.end(), stream.get());
    for (const JpegCopyFn& copy :
         {outputmem(jpeg.data()), outputfile(path.c_str()), outputmemfree(stream)}) {
        Bytes page(kData + 8);
        ASSERT_EQ(make(copy, jpeg.size(), page), 0);
        EXPECT_EQ(Bytes(&page[kData], &page[kData] + jpeg.size()), jpeg);
        EXPECT_EQ(nuvpage_size(page.data()), page.size());
        EXPECT_TRUE(nuvpage_valid(page.data(), page.size()));
    }
    EXPECT_FALSE(stream);

    Bytes page(kData + 12);
    EXPECT_EQ(make(outputfile(path.c_str()), jpeg.size() + 1, page), -1001)
        << "file became shorter";
    EXPECT_EQ(make(outputmem(jpeg.data()), 12, page), -101);
}

}  // namespace
}  // namespace nuv
