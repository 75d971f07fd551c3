/*
 * Checks how JPEG data becomes an image record: pixels after a round trip through the encoder,
 * resolution from JFIF and Exif headers, refusal of damaged data, and reading from an offset
 * inside a file. Most cases take a sample file and overwrite a few header bytes with patched(),
 * then let Decoded run the decoder and take ownership of the result. Without the `pixels` flag the
 * decoder fills in the header fields but leaves the data pointer null.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

#include "compress/adapters.h"
#include "support/jpeg_files.h"

namespace nuv {
namespace {

using test::Bytes;
constexpr auto load = test::load_jpeg;

/// Replaces the first place where `from` stands.
Bytes patched(Bytes data, const Bytes& from, const Bytes& to) {
    const auto at = std::search(data.begin(), data.end(), from.begin(), from.end());
    EXPECT_NE(at, data.end());
    std::copy(to.begin(), to.end(), at);
    return data;
}

struct Decoded {
    int status;
    PageImage image;

    explicit Decoded(const Bytes& data, bool pixels = false) {
        TBM record{};
        status = KZ_JPGmem2TBM(data.data(), static_cast<uint32_t>(data.size()), &record, pixels);
        image = PageImage::adopt(record);
    }
    std::string resolution() const {
        return std::to_string(image.record.x_res) + "x" + std::to_string(image.record.y_res);
    }
};

TEST(JpegAdapters, EncodedImagesComeBack) {
    for (const uint32_t type : {kTypeGray, kTypeColour}) {
        const int32_t width = 21, height = 10, row = type == kTypeGray ? width : 3 * width;
        Bytes pixels(static_cast<size_t>(row * height));
        // Rises slowly within each channel, up to 160 + 78 = 238 for the 630 bytes of the colour
        // image, so nothing wraps and little is lost at quality 100.
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = static_cast<uint8_t>(60 + 50 * (i % 3) + i / 8);
        // Unsorted, neighbouring gray pixels would differ by 50, and such edges survive JPEG less
        // well than the tolerance of 4 allows.
        if (type == kTypeGray) std::sort(pixels.begin(), pixels.end());
        const TBM page = {pixels.data(), row, width, height, 300, 200, type, 0, nullptr};
        uint32_t size = 0;
        int status = -1;
        const ByteBlock jpeg = KZ_TBM2JPGstream(page, 100, &size, &status);
        ASSERT_EQ(status, 0);

        const Decoded back({jpeg.get(), jpeg.get() + size}, true);
        ASSERT_EQ(back.status, 0);
        const TBM& record = back.image.record;
        EXPECT_EQ(record.type, type);
        EXPECT_EQ(record.width, width);
        EXPECT_EQ(record.height, height);
        EXPECT_EQ(record.bytes_per_line, row);
        EXPECT_EQ(back.resolution(), "300x200");
        for (size_t i = 0; i < pixels.size(); ++i)
            ASSERT_NEAR(static_cast<uint8_t*>(record.data)[i], pixels[i], 4) << i;
    }
}

TEST(JpegAdapters, ResolutionOfJfif) {
    const Bytes name = {'J', 'F', 'I', 'F', 0, 1, 1};
    const struct {
        uint8_t unit, x, y;
        const char* resolution;
    } cases[] = {{0, 118, 59, "0x0"}, {1, 118, 59, "118x59"}, {2, 118, 59, "300x150"}};
    for (const auto& c : cases) {
        // Runs on past the name and version into unit and densities, which are two bytes each,
        // high byte first. Unit 2 counts dots per centimetre: 118 * 2.54 = 299.7 gives 300, and 59
        // * 2.54 = 149.9 gives 150. Unit 0 states only a ratio, hence no resolution.
        const Bytes to = {'J', 'F', 'I', 'F', 0, 1, 1, c.unit, 0, c.x, 0, c.y};
        EXPECT_EQ(Decoded(patched(load("420"), name, to)).resolution(), c.resolution);
    }
}

TEST(JpegAdapters, ResolutionOfExif) {
    // The two byte orders of Exif, II with the low byte first and MM with the high byte first,
    // must give the same result.
    EXPECT_EQ(Decoded(load("exif_II")).resolution(), "300x200");
    EXPECT_EQ(Decoded(load("exif_MM")).resolution(), "300x200");

    // The patterns are directory entries with the high byte first: tag 0x011A of type 5, a
    // fraction, and tag 0x0128 of type 3, where the value 2 means inches.
    const Bytes x_resolution = {1, 0x1A, 0, 5, 0, 0, 0, 1};  // tag, type, count
    const Bytes unit = {1, 0x28, 0, 3, 0, 0, 0, 1, 0, 2};
    // The fraction 300 / 1, as 0x012C is 300.
    const Bytes x_value = {0, 0, 1, 0x2C, 0, 0, 0, 1};
    // Per centimetre, 300 and 200 become 762 and 508. A useless fraction clears only its own
    // direction, whereas a broken structure fails the whole image. The wrapping count is
    // 0x20000001: times 8 bytes it is 0x100000008, which in 32 bits looks like the 8 bytes of a
    // proper fraction. The misplaced value gets an offset of 65536 or more, beyond what a JPEG
    // segment can hold.
    const struct {
        const char* what;
        Bytes from, to;
        int status;
        const char* resolution;
    } cases[] = {
        {"centimetres", unit, {1, 0x28, 0, 3, 0, 0, 0, 1, 0, 3}, 0, "762x508"},
        {"no unit", unit, {1, 0x29}, 0, "0x0"},
        {"a zero denominator", x_value, {0, 0, 1, 0x2C, 0, 0, 0, 0}, 0, "0x200"},
        {"no sensible number", x_value, {0xFF, 0xFF, 0xFF, 0xFF}, 0, "0x200"},
        {"another type", x_resolution, {1, 0x1A, 0, 4}, -102, "0x0"},
        {"a count whose size wraps", x_resolution, {1, 0x1A, 0, 5, 0x20, 0, 0, 1}, -102, "0x0"},
        {"a value outside the data", x_resolution, {1, 0x1A, 0, 5, 0, 0, 0, 1, 0, 1}, -102, "0x0"},
        {"a directory outside the data", {0, 0x2A, 0, 0, 0, 8}, {0, 0x2A, 0xFF}, -102, "0x0"},
        {"other data in the segment", {'E', 'x', 'i', 'f'}, {'h', 't', 't', 'p'}, 0, "0x0"},
    };
    for (const auto& c : cases) {
        const Decoded image(patched(load("exif_MM"), c.from, c.to));
        EXPECT_EQ(image.status, c.status) << c.what;
        EXPECT_EQ(image.resolution(), c.resolution) << c.what;
    }
}

TEST(JpegAdapters, RefusedData) {
    // A frame header of length 11 for one component, with 8 bits per sample, height 37 and width
    // 43.
    const Bytes frame = {0xFF, 0xC0, 0, 11, 8, 0, 37, 0, 43};
    const Bytes data = load("gray");
    const Bytes no_height = {0xFF, 0xC0, 0, 11, 8, 0, 0, 0, 43};
    const Bytes no_width = {0xFF, 0xC0, 0, 11, 8, 0, 37, 0, 0};
    // Replaces the marker and the sample size only; height and width stay valid.
    const Bytes twelve_bits = {0xFF, 0xC1, 0, 11, 12};
    for (const Bytes& header : {no_height, no_width, twelve_bits}) {
        const Decoded image(patched(data, frame, header), true);
        EXPECT_EQ(image.status, -102);
        EXPECT_TRUE(image.image.empty());
    }
    // 65535 by 65535 pixels don't fit into any buffer.
    const Bytes huge = {0xFF, 0xC0, 0, 11, 8, 0xFF, 0xFF, 0xFF, 0xFF};
    EXPECT_EQ(Decoded(patched(data, frame, huge), true).status, -100);
    // The last 30 bytes hold the end marker and some of the coded pixels, so the data stops in the
    // middle of the scan.
    const Decoded cut(Bytes(data.begin(), data.end() - 30), true);
    EXPECT_EQ(cut.status, -102);
    EXPECT_TRUE(cut.image.empty());
}

TEST(JpegAdapters, JpegInsideAFile) {
    const std::string path = testing::TempDir() + "nuv_jpeg_decode_test.jpg";
    const Bytes data = load("420_progressive");
    std::ofstream file(path, std::ios::binary);
    // These 9 bytes put the JPEG data at offset 9, the value passed below.
    file << "before it";
    file.write(reinterpret_cast<const char*>(data.data()),
               static_cast<std::streamsize>(data.size()));
    // Closing writes the buffered bytes out; the reader opens the file by its name.
    file.close();
    TBM image{};
    EXPECT_EQ(KZ_JPG2TBM(path.c_str(), 9, &image, false), 0);
    EXPECT_EQ(image.width, 43);
    EXPECT_EQ(image.data, nullptr);
    EXPECT_EQ(KZ_JPG2TBM(path.c_str(), 9, &image, true), 0);
    EXPECT_NE(image.data, nullptr);
    // The pixels belong to the caller, who releases them with free.
    std::free(image.data);
    EXPECT_EQ(KZ_JPG2TBM(path.c_str(), 0, &image, true), -102);
    const auto end = static_cast<uint32_t>(9 + data.size());
    // This offset is exactly the end of the file, where nothing is left to read.
    EXPECT_EQ(KZ_JPG2TBM(path.c_str(), end, &image, true), -102);
    EXPECT_EQ(KZ_JPG2TBM(path.c_str(), 0xFFFFFFFF, &image, true), -102);
    std::remove(path.c_str());
    EXPECT_EQ(KZ_JPG2TBM(path.c_str(), 0, &image, true), -102);
    // A directory instead of a file.
    EXPECT_EQ(KZ_JPG2TBM(testing::TempDir().c_str(), 0, &image, true), -102);
}

}  // namespace
}  // namespace nuv
