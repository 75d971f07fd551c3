/*
 * Encodes made-up pictures and judges the result by decoding it again, by checksums or by looking
 * at single bytes of the stream. Most tests go through encode(), which sets up a writer, feeds it
 * rows in bands and takes over the finished data; decode() and loss() then compare the pixels with
 * the picture. The others drive the writer step by step, because they are about the order of
 * calls: settings come before the first output, and an open marker segment must be filled before
 * rows are taken.
 */
#include <gtest/gtest.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "jpeg/decoder.h"
#include "jpeg/encode_dct.h"
#include "jpeg/encoder.h"
#include "open_reader.h"

namespace nuv {
namespace {

// One byte for each component: the first has two samples across to one of the others, so an MCU is
// 16 x 8 pixels.
constexpr uint32_t kSampling = 0x211111;

struct Picture {
    int width, height, components;
    std::vector<uint8_t> pixels;

    /// Waves of another direction for each component.
    Picture(int w, int h, int n) : width(w), height(h), components(n) {
        for (int y = 0; y < h; ++y)
            for (int x = 0; x < w; ++x)
                for (int k = 0; k < n; ++k)
                    pixels.push_back(static_cast<uint8_t>(wave(x, y, k)));
    }
    // A triangle wave between 40 and 140 that repeats every 200 steps. With k from 0 to 2 both
    // weights are positive, so the phase can't be negative. At x 10, y 20, k 0 the phase is 30 +
    // 100 = 130 and the sample 40 + 70 = 110.
    static int wave(int x, int y, int k) {
        const int phase = (x * (3 + k) + y * (5 - k)) % 200;
        return 40 + (phase < 100 ? phase : 200 - phase);
    }
    // The rectangle points into the pixels, so it is good for as long as the picture lives and its
    // vector isn't resized.
    JpegRect rect() { return {width, height, width * components, components, 8, pixels.data()}; }
};

struct Settings {
    int quality = 90;
    uint32_t sampling = kSampling;
    int method = 1;
    int band = 0;  // lines of a call; 0: all
    int restart = 0;
};

std::vector<uint8_t> encode(Picture& picture, const Settings& settings = {}) {
    JpegWriterPtr writer;
    EXPECT_EQ(jpgWritePrologToMemory(writer), kJpegOk);
    EXPECT_EQ(jpgWriteSetQuantizationFactor(writer.get(), settings.quality), kJpegOk);
    EXPECT_EQ(jpgWriteSetSubsamplingFactor(writer.get(), settings.sampling), kJpegOk);
    EXPECT_EQ(jpgWriteSetSubsamplingMethod(writer.get(), settings.method), kJpegOk);
    EXPECT_EQ(jpgWriteSetRestartInterval(writer.get(), settings.restart), kJpegOk);
    JpegRect rect = picture.rect();
    const int band = settings.band ? settings.band : picture.height;
    // The rectangle keeps the full height in each call, while the line count shrinks for the last
    // band: 43 lines in bands of 16 go in as 16, 16 and 11.
    for (int y = 0; y < picture.height; y += band, rect.data += band * rect.bytes_per_line)
        EXPECT_EQ(jpgWriteFromRect(writer.get(), rect, std::min(band, picture.height - y)),
                  kJpegOk);
    ByteBlock data;
    uint32_t size = 0;
    EXPECT_EQ(jpgWriteEpilogToMemory(std::move(writer), data, size), kJpegOk);
    // The bytes are copied out because the block that holds them is freed on return.
    return {data.get(), data.get() + size};
}

std::vector<uint8_t> decode(Picture& picture, const std::vector<uint8_t>& jpeg) {
    const JpegReaderPtr reader = open_reader(jpeg);
    std::vector<uint8_t> pixels(picture.pixels.size());
    JpegRect rect = picture.rect();
    // The layout is taken from the picture but the pixels go to a separate buffer, so the original
    // stays there to compare with.
    rect.data = pixels.data();
    EXPECT_EQ(jpgReadToRect(reader.get(), rect, picture.height), kJpegOk);
    return pixels;
}

/// Root mean square difference between a picture and what its JPEG data decode to.
double loss(Picture& picture, const std::vector<uint8_t>& jpeg) {
    const std::vector<uint8_t> decoded = decode(picture, jpeg);
    double sum = 0;
    for (size_t i = 0; i < decoded.size(); ++i)
        sum += std::pow(picture.pixels[i] - decoded[i], 2);
    return std::sqrt(sum / static_cast<double>(decoded.size()));
}

TEST(JpegEncode, PicturesOfAllSidesComeBack) {
    // The sides lie on and around the borders of blocks and MCUs, so that the filling of
    // incomplete blocks is covered, down to a single pixel.
    const int sides[][2] = {{1, 1}, {7, 7}, {8, 8}, {9, 9}, {17, 17}, {1, 40}, {33, 2}, {50, 23}};
    for (const auto& [width, height] : sides) {
        SCOPED_TRACE(std::to_string(width) + " x " + std::to_string(height));
        Picture gray(width, height, 1), colour(width, height, 3);
        EXPECT_LT(loss(gray, encode(gray)), 2.5);
        // With all colour samples kept, so that only the coding itself loses something.
        EXPECT_LT(loss(colour, encode(colour, {.sampling = 0x111111})), 3.5);
        // The first component alone is at full width here, so the limit is wider than with all
        // samples kept.
        EXPECT_LT(loss(colour, encode(colour)), 6);
    }
}

/// The arithmetic is fixed: any change to a single coefficient or bit shows here.
TEST(JpegEncode, StreamStaysTheSameToTheBit) {
    struct Case {
        int components;
        Settings settings;
        unsigned long checksum;
    };
    // Between them the cases cover one and three components, both kinds of subsampling and both
    // methods, with quality up to 100. The checksum is over the whole stream, so a change in the
    // headers shows as well.
    const Case cases[] = {
        {1, {.quality = 90}, 0xBB23963F},
        {3, {.quality = 75}, 0x932B8839},
        {3, {.quality = 30, .sampling = 0x221111, .method = 0}, 0x2A40608B},
        {3, {.quality = 100, .sampling = 0x221111, .method = 1}, 0xA0377C4E},
    };
    for (const Case& c : cases) {
        Picture picture(37, 21, c.components);
        const std::vector<uint8_t> jpeg = encode(picture, c.settings);
        EXPECT_EQ(crc32(0, jpeg.data(), static_cast<uInt>(jpeg.size())), c.checksum)
            << c.components << " components, quality " << c.settings.quality;
    }
}

/// Blocks of nothing but the darkest and lightest samples drive the sums to the end of their range.
TEST(ForwardDct, StaysTheSameToTheBit) {
    uLong checksum = 0;
    for (int pattern = 0; pattern < 256 * 256; pattern += 37) {
        for (const int darkest : {-128, -127}) {
            int16_t block[64];
            // The low byte of the pattern gives a bit for each column and the high byte one for
            // each row; where the two differ, the sample is light. Pattern 37 has bits 0, 2 and 5
            // set, which makes those three columns light in all rows.
            for (int i = 0; i < 64; ++i)
                block[i] = static_cast<int16_t>(
                    darkest + 255 * ((pattern >> i % 8 ^ pattern >> (8 + i / 8)) & 1));
            complibIntFDCT8x8(block);
            for (const int16_t value : block) {
                // The low byte goes first whatever the machine's byte order, so the checksum is
                // the same everywhere.
                const Bytef bytes[] = {static_cast<Bytef>(value), static_cast<Bytef>(value >> 8)};
                checksum = crc32(checksum, bytes, sizeof bytes);
            }
        }
    }
    EXPECT_EQ(checksum, 0x9DE9DAE9u);
}

TEST(JpegEncode, BandsGiveTheSameStream) {
    Picture picture(50, 43, 3);
    EXPECT_EQ(encode(picture, {.band = 16}), encode(picture));
}

TEST(JpegEncode, RestartMarkersChangeNoPixel) {
    Picture picture(150, 43, 3);
    const std::vector<uint8_t> plain = decode(picture, encode(picture));
    for (const int interval : {1, 7, 10}) {
        const std::vector<uint8_t> jpeg = encode(picture, {.restart = interval});
        EXPECT_EQ(decode(picture, jpeg), plain) << interval;
        const uint8_t eighth[] = {0xFF, 0xD7};
        // Restart markers count from 0xD0 to 0xD7 and none follows the last interval. An interval
        // of 7 makes nine intervals with eight markers, the last being 0xD7; an interval of 10
        // makes six with five markers. In coded data a 0xFF is followed by 0, so the pair can't
        // turn up by chance there.
        EXPECT_EQ(std::search(jpeg.begin(), jpeg.end(), eighth, eighth + 2) != jpeg.end(),
                  interval < 8);  // 60 MCUs
    }
}

TEST(JpegEncode, PiecesCanBeDecodedApart) {
    constexpr int kBand = 16;
    Picture picture(50, 48, 3);
    const std::vector<uint8_t> whole = decode(picture, encode(picture));
    // A row of this picture is four MCUs, so the second round has a restart interval for each row.
    for (const int restart : {0, 4}) {
        JpegWriterPtr writer;
        ASSERT_EQ(jpgWritePrologToMemory(writer, kJpegInPieces), kJpegOk);
        JpegWriter* w = writer.get();
        const uint8_t* data;
        uint32_t size;
        EXPECT_EQ(jpgWriteGetPartialBitstream(w, data, size), kJpegWrongState);  // of no size yet
        ASSERT_EQ(jpgWriteSetImageSize(w, 50, 48), kJpegOk);
        ASSERT_EQ(jpgWriteSetNumberOfChannels(w, 3), kJpegOk);
        ASSERT_EQ(jpgWriteSetSubsamplingFactor(w, kSampling), kJpegOk);
        ASSERT_EQ(jpgWriteSetSubsamplingMethod(w, 1), kJpegOk);
        ASSERT_EQ(jpgWriteSetRestartInterval(w, restart), kJpegOk);
        // The first piece is the headers. Once they are handed out the settings in them are fixed,
        // which is why the two calls below are refused.
        ASSERT_EQ(jpgWriteGetPartialBitstream(w, data, size), kJpegOk);
        EXPECT_EQ(jpgWriteSetRestartInterval(w, 1), kJpegWrongState);
        EXPECT_EQ(jpgWriteSetNoColorConversion(w), kJpegWrongState);
        // The headers are copied and declared before the reader, so they outlive it whatever the
        // writer does with its own buffer.
        const std::vector<uint8_t> headers(data, data + size);
        const JpegReaderPtr reader = open_reader(headers, kJpegInPieces);

        std::vector<uint8_t> pixels(picture.pixels.size());
        JpegRect from = picture.rect(), to = from;
        to.data = pixels.data();
        from.height = 0;  // the height is known already
        for (int y = 0; y < picture.height; y += kBand) {
            const uint32_t before = size;
            ASSERT_EQ(jpgWriteFromRect(w, from, kBand), kJpegOk);
            ASSERT_EQ(jpgWriteGetPartialBitstream(w, data, size), kJpegOk);
            // The writer gives its whole stream each time, so the new piece is what lies beyond
            // the size before the call.
            ASSERT_EQ(jpgReadSetPartialBitstream(reader.get(), data + before, size - before),
                      kJpegOk);
            ASSERT_EQ(jpgReadToRect(reader.get(), to, kBand), kJpegOk);
            from.data += kBand * from.bytes_per_line;
            to.data += kBand * to.bytes_per_line;
        }
        // The whole picture was encoded with quality 90, while no quality is set on this writer.
        // The two agree only as long as 90 is what a writer starts with.
        EXPECT_EQ(pixels, whole) << restart;
    }
}

/// Components stored as RGB with tables that lose next to nothing.
TEST(JpegEncode, SettingsReachTheReader) {
    Picture picture(20, 12, 3);
    JpegWriterPtr writer;
    ASSERT_EQ(jpgWritePrologToMemory(writer), kJpegOk);
    JpegWriter* w = writer.get();
    std::array<uint16_t, 64> ones;
    ones.fill(1);
    // At 50 tables are used as they are given, so the ones stay ones.
    ASSERT_EQ(jpgWriteSetQuantizationFactor(w, 50), kJpegOk);
    ASSERT_EQ(jpgWriteSetDefaultQuantizationTable(w, 1, ones.data()), kJpegOk);
    ASSERT_EQ(jpgWriteSetQuantizationTableSelector(w, 0, 1), kJpegOk);
    ASSERT_EQ(jpgWriteSetDCEntropyTableSelector(w, 0, 1), kJpegOk);
    ASSERT_EQ(jpgWriteSetACEntropyTableSelector(w, 2, 0), kJpegOk);
    ASSERT_EQ(jpgWriteSetSubsamplingFactor(w, 0x111111), kJpegOk);
    ASSERT_EQ(jpgWriteSetNoColorConversion(w), kJpegOk);
    // Starts at 1 so that the 0 expected below must come from the call. Switching off the colour
    // conversion has set the method to 0.
    int method = 1;
    EXPECT_EQ(jpgWriteGetSubsamplingMethod(w, &method), kJpegOk);
    EXPECT_EQ(method, 0);
    ASSERT_EQ(jpgWriteSetInternalColorSpace(w, 1), kJpegOk);
    // Entries have to fit in one byte, and 256 is the first that doesn't.
    ones[63] = 256;
    EXPECT_EQ(jpgWriteSetDefaultQuantizationTable(w, 0, ones.data()), kJpegOutOfRange);
    EXPECT_EQ(jpgWriteSetDCEntropyTableSelector(w, 0, 2), kJpegOutOfRange);

    int32_t written = 0;
    ASSERT_EQ(jpgWriteWriteMarkerCode(w, kMarkerCom, 5), kJpegOk);
    ASSERT_EQ(jpgWriteWriteMarkerData(w, "he", 2, &written), kJpegOk);
    EXPECT_EQ(jpgWriteFromRect(w, picture.rect(), 12), kJpegWrongState);  // the segment is open
    // The segment was announced with 5 bytes and has 2, so 3 of these 4 are taken and the
    // exclamation mark is left over. That fills the segment and allows rows again.
    ASSERT_EQ(jpgWriteWriteMarkerData(w, "llo!", 4, &written), kJpegOk);
    EXPECT_EQ(written, 3);
    EXPECT_EQ(jpgWriteWriteMarkerData(w, "!", 1, &written), kJpegOutOfRange);
    EXPECT_EQ(written, -1);

    ASSERT_EQ(jpgWriteFromRect(w, picture.rect(), 12), kJpegOk);
    ByteBlock data;
    uint32_t size = 0;
    ASSERT_EQ(jpgWriteEpilogToMemory(std::move(writer), data, size), kJpegOk);
    // With steps of 1 and no change of colour space, little more than rounding is lost. The limit
    // also fails if the reader takes the components for anything but RGB.
    EXPECT_LT(loss(picture, {data.get(), data.get() + size}), 1);
}

TEST(JpegEncode, HeightMayFollowTheRows) {
    Picture picture(9, 11, 1);
    JpegWriterPtr writer;
    ASSERT_EQ(jpgWritePrologToMemory(writer), kJpegOk);
    JpegRect rect = picture.rect();
    rect.height = 0;
    ASSERT_EQ(jpgWriteFromRect(writer.get(), rect, 11), kJpegOk);
    ByteBlock data;
    uint32_t size = 0;
    ASSERT_EQ(jpgWriteEpilogToMemory(std::move(writer), data, size), kJpegOk);
    // As the height was unknown when the frame header was written, it follows the scan in a
    // segment of its own: marker 0xFFDC, length 4, height 11, and then the end marker.
    const std::vector<uint8_t> tail(data.get() + size - 8, data.get() + size);
    EXPECT_EQ(tail, (std::vector<uint8_t>{0xFF, 0xDC, 0, 4, 0, 11, 0xFF, 0xD9}));
}

TEST(JpegEncode, QualityScalesTheQuantisation) {
    Picture picture(1, 1, 1);
    // The first entry is 16 at quality 50. At the ends it stops at 255 and 1, the largest and
    // smallest values that a one-byte entry can have.
    const int cases[][2] = {{1, 255}, {50, 16}, {90, 3}, {100, 1}};
    // This counts on the quantisation table being the first segment; anything written before it
    // would move the entry.
    constexpr size_t kFirstEntry = 2 + 4 + 1;  // after SOI and the segment's head
    for (const auto& [quality, entry] : cases)
        EXPECT_EQ(encode(picture, {.quality = quality})[kFirstEntry], entry) << quality;
}

TEST(JpegEncode, RefusesWhatTheFormatCannotHold) {
    JpegWriterPtr writer;
    ASSERT_EQ(jpgWritePrologToMemory(writer), kJpegOk);
    JpegWriter* w = writer.get();
    // The length field has 16 bits and counts its own two bytes, so 65535 - 2 = 65533 bytes are
    // the most that a segment holds.
    const std::string comment(65534, 'c');
    EXPECT_EQ(jpgWriteWriteMarkerSegment(w, kMarkerCom, comment.data(), 65534), kJpegOutOfRange);
    EXPECT_EQ(jpgWriteWriteMarkerSegment(w, kMarkerCom, comment.data(), 0), kJpegOutOfRange);
    EXPECT_EQ(jpgWriteWriteMarkerSegment(w, kMarkerCom, comment.data(), 65533), kJpegOk);
    // Three components with 2 x 2 blocks each make 12, and the format allows 10 in an MCU.
    EXPECT_EQ(jpgWriteSetSubsamplingFactor(w, 0x222222), kJpegOutOfRange);  // 12 blocks
    EXPECT_EQ(jpgWriteSetSubsamplingFactor(w, 0x311121), kJpegOutOfRange);  // 2 in 3

    std::vector<uint8_t> row(65536);
    const JpegRect wide = {65536, 1, 65536, 1, 8, row.data()};
    const JpegRect tall = {1, 65536, 1, 1, 8, row.data()};
    EXPECT_EQ(jpgWriteFromRect(w, wide, 1), kJpegOutOfRange);
    EXPECT_EQ(jpgWriteFromRect(w, tall, 65536), kJpegOutOfRange);
    const JpegRect widest = {65535, 1, 65535, 1, 8, row.data()};
    // The same writer still works after all the refusals, and 65535 is the largest side that the
    // 16-bit fields of the frame header hold.
    EXPECT_EQ(jpgWriteFromRect(w, widest, 1), kJpegOk);
}

}  // namespace
}  // namespace nuv
