/*
 * Checks the adapters that pack an image record into a Flate or MMR stream in the caller's buffer.
 * The Flate output is unpacked with zlib itself and compared with rows packed by hand; the MMR
 * output is compared with that of the raster adapter and decoded again. Both parts also try a
 * buffer one byte too small and arguments that must be refused, where the reported size has to
 * become 0.
 */
#include <gtest/gtest.h>
#include <zlib.h>

#include <numeric>
#include <vector>

#include "compress/adapters.h"
#include "compress/mmr.h"

namespace nuv {
namespace {

using Bytes = std::vector<uint8_t>;

// The height follows from the buffer: 40 bytes at 4 bytes per line make 10 rows. The record only
// points into `pixels`, which must outlive it.
TBM image_over(Bytes& pixels, int32_t bytes_per_line, int32_t width, uint32_t type) {
    return {pixels.data(), bytes_per_line,
            width,         static_cast<int32_t>(pixels.size()) / bytes_per_line,
            300,           300,
            type,          0,
            nullptr};
}

TEST(FlateOfImages, HoldsThePackedRows) {
    struct Case {
        uint32_t type;
        int32_t width;
        size_t row_bytes;
    };
    for (const Case c : {Case{kTypeBilevel, 9, 2},
                         {kTypePalette4, 5, 3},
                         {kTypeGray, 5, 5},
                         {kTypePalette8, 5, 5},
                         {kTypeColour, 2, 6}}) {
        // With filler the lines are longer than their pixels need; those two bytes per row must
        // not reach the stream.
        for (int filler : {0, 2}) {
            const size_t line = c.row_bytes + filler;
            Bytes pixels(line * 7), packed;
            std::iota(pixels.begin(), pixels.end(), uint8_t{1});
            for (size_t y = 0; y < 7; ++y)
                packed.insert(packed.end(), &pixels[y * line], &pixels[y * line] + c.row_bytes);

            const TBM image = image_over(pixels, static_cast<int32_t>(line), c.width, c.type);
            Bytes out(200), back(200);
            uint32_t size = 0;
            ASSERT_EQ(KZ_TBM2DFXmem(image, out.data(), 200, &size), 0);
            // Holds the capacity going in and the unpacked length coming out, so surplus bytes
            // would show in the comparison.
            uLongf length = back.size();
            ASSERT_EQ(uncompress(back.data(), &length, out.data(), size), Z_OK);
            back.resize(length);
            EXPECT_EQ(back, packed) << c.type << " with filler " << filler;

            const uint32_t short_by_one = size - 1;
            EXPECT_EQ(KZ_TBM2DFXmem(image, out.data(), short_by_one, &size), -101);
            EXPECT_EQ(size, 0u);
        }
    }
}

TEST(FlateOfImages, RefusesBadArguments) {
    Bytes pixels(40), out(100);
    uint32_t size = 5;
    TBM image = image_over(pixels, 4, 8, 3);
    EXPECT_EQ(KZ_TBM2DFXmem(image, out.data(), 100, &size), -104);
    EXPECT_EQ(size, 0u);
    image.type = kTypeGray;  // rows shorter than their pixels
    EXPECT_EQ(KZ_TBM2DFXmem(image, out.data(), 100, &size), -104);
}

TEST(MmrOfImages, EncodesBilevelRecords) {
    // Nine pixels use one bit of each row's second byte. The other seven are zero here, so the
    // decoded bytes can be compared whole.
    Bytes pixels = {0x00, 0x00, 0x3C, 0x80, 0x3D, 0x80, 0x18, 0x00};
    const TBM image = image_over(pixels, 2, 9, kTypeBilevel);
    const RBM raster = {pixels.data(), 2, 9, 4, 300, kKindBilevel};
    alignas(2) uint8_t out[2][64];
    uint32_t size[2];
    ASSERT_EQ(KZ_TBM2MMRmem(image, out[0], 64, &size[0]), 0);
    ASSERT_EQ(KZ_RBM2MMRmem(raster, out[1], 64, &size[1]), 0);
    EXPECT_EQ(Bytes(out[0], out[0] + size[0]), Bytes(out[1], out[1] + size[1]));
    Bytes back(pixels.size());
    EXPECT_EQ(decode_mmr(out[0], size[0], 9, 4, back.data(), 2), 4);
    EXPECT_EQ(back, pixels);

    EXPECT_EQ(KZ_TBM2MMRmem(image, out[0], size[0] - 1, &size[1]), -101);
    EXPECT_EQ(size[1], 0u);
    // The room of 62 bytes is even and lies inside the array; what is wrong is the odd address.
    EXPECT_EQ(KZ_TBM2MMRmem(image, out[0] + 1, 62, &size[1]), -104);
    // Two gray pixels do fit a line of 2 bytes, so the type alone is the reason for the refusal.
    EXPECT_EQ(KZ_TBM2MMRmem(image_over(pixels, 2, 2, kTypeGray), out[0], 64, &size[1]), -104);
}

}  // namespace
}  // namespace nuv
