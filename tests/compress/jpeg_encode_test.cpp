/*
 * Checks the JPEG encoder's adapters for memory and files. Page supplies a small image with a
 * fixed pattern, and encode() gives the stream that the other ways of writing are compared with.
 * The tests cover a buffer that is one byte too small, pixels whose red and blue are swapped, the
 * exact first bytes of a written file, and the error codes for bad paths, arguments and comments.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "compress/adapters.h"

namespace nuv {
namespace {

// The record points into this object's own vector, so a copied Page would still refer to the
// pixels of the first.
struct Page {
    std::vector<uint8_t> pixels;
    TBM image;

    explicit Page(uint32_t type, int width = 21, int height = 10) {
        // Types other than gray get three bytes per pixel. For a bilevel page that is more than
        // enough, so its rows are not the reason for a refusal.
        const int bytes = type == kTypeGray ? width : 3 * width;
        for (int i = 0; i < bytes * height; ++i)
            pixels.push_back(static_cast<uint8_t>(i * 7));
        image = {pixels.data(), bytes, width, height, 300, 200, type, 0, nullptr};
    }
};

std::vector<uint8_t> encode(const TBM& image) {
    uint32_t size = 0;
    int status = -1;
    const ByteBlock data = KZ_TBM2JPGstream(image, 80, &size, &status);
    EXPECT_EQ(status, 0);
    return {data.get(), data.get() + size};
}

TEST(JpegAdapters, BufferMustHoldTheWholeStream) {
    Page page(kTypeGray);
    const std::vector<uint8_t> expected = encode(page.image);
    const auto length = static_cast<uint32_t>(expected.size());
    std::vector<uint8_t> buffer(length, 0xAA);
    uint32_t size = 1;
    EXPECT_EQ(KZ_TBM2JPGmem(page.image, 80, buffer.data(), length - 1, &size), -101);
    EXPECT_EQ(size, 0u);
    // On failure the buffer stays untouched at its first byte; no partial stream is left there.
    EXPECT_EQ(buffer[0], 0xAA);
    EXPECT_EQ(KZ_TBM2JPGmem(page.image, 80, buffer.data(), length, &size), 0);
    EXPECT_EQ(size, length);
    EXPECT_EQ(buffer, expected);
}

TEST(JpegAdapters, OrderOfRedAndBlueIsTheCallersAgain) {
    Page blue_first(kTypeColour), red_first(kTypeRgb);
    // Swaps the outer bytes of each pixel, so both pages show the same picture in different byte
    // order.
    for (size_t i = 0; i < red_first.pixels.size(); i += 3)
        std::swap(red_first.pixels[i], red_first.pixels[i + 2]);
    const std::vector<uint8_t> before = red_first.pixels;
    EXPECT_EQ(encode(red_first.image), encode(blue_first.image));
    // The caller's pixels must read the same after the call, whatever the encoder does to bring
    // them into its order.
    EXPECT_EQ(red_first.pixels, before);

    red_first.image.type = kTypeUnconverted;
    // With this type the same bytes are not swapped, so red and blue trade places and the stream
    // differs.
    EXPECT_NE(encode(red_first.image), encode(blue_first.image));
    EXPECT_EQ(red_first.pixels, before);

    // A refused image too.
    Page wide(kTypeRgb, 65536, 1);
    const std::vector<uint8_t> wide_before = wide.pixels;
    uint32_t size;
    uint8_t buffer[1];
    EXPECT_EQ(KZ_TBM2JPGmem(wide.image, 80, buffer, 1, &size), -103);
    EXPECT_EQ(wide.pixels, wide_before);
}

TEST(JpegAdapters, FileCarriesDensityAndComment) {
    Page page(kTypeColour);
    const std::string path = testing::TempDir() + "nuv_jpeg_encode_test.jpg";
    const std::wstring wide(path.begin(), path.end());
    ASSERT_EQ(KZ_TBM2JPG_wc(&page.image, wide.c_str(), 80, true, "hello"), 0);
    TBM read{};
    EXPECT_EQ(KZ_JPG2TBM_wc(wide.c_str(), 0, &read, false), 0);
    EXPECT_EQ(read.width, page.image.width);
    std::ifstream file(path, std::ios::binary);
    const std::string data{std::istreambuf_iterator<char>(file), {}};
    std::remove(path.c_str());
    // Start marker, JFIF segment of 16 bytes with densities 0x012C and 0x00C8, then a comment
    // segment whose length 7 counts its own two bytes and the five letters, and the marker of the
    // first table.
    const char head[] =
        "\xFF\xD8"
        "\xFF\xE0\0\x10"
        "JFIF\0\x01\x01\x01\x01\x2C\0\xC8\0\0"  // 300 by 200 dots per inch
        "\xFF\xFE\0\x07"
        "hello\xFF\xDB";
    // The array holds zero bytes, so its length must come from sizeof, less the closing zero.
    EXPECT_EQ(data.substr(0, sizeof head - 1), std::string(head, sizeof head - 1));
}

TEST(JpegAdapters, FileErrors) {
    Page page(kTypeGray), bilevel(kTypeBilevel);
    const std::string nowhere = testing::TempDir() + "no such folder/x.jpg";
    EXPECT_EQ(KZ_TBM2JPG(&page.image, nowhere.c_str(), 80, true, nullptr), -102);
    // This Linux device opens normally but fails each write as if the disk were full, so errors
    // after opening must be reported as well.
    EXPECT_EQ(KZ_TBM2JPG(&page.image, "/dev/full", 80, true, nullptr), -102);
    EXPECT_EQ(KZ_TBM2JPG(&page.image, nullptr, 80, true, nullptr), -104);
    // The path is bad as well, yet the answer is -104: the image is checked before the file is
    // opened.
    EXPECT_EQ(KZ_TBM2JPG(&bilevel.image, nowhere.c_str(), 80, true, nullptr), -104);
    TBM short_rows = page.image;
    short_rows.bytes_per_line = short_rows.width - 1;
    EXPECT_EQ(KZ_TBM2JPG(&short_rows, "/dev/null", 80, true, nullptr), -104);
    // A comment's 16-bit length includes its own two bytes: 65534 + 2 = 65536 is one too many.
    const std::string comment(65534, 'c');
    EXPECT_EQ(KZ_TBM2JPG(&page.image, "/dev/null", 80, true, comment.c_str()), -103);
}

}  // namespace
}  // namespace nuv
