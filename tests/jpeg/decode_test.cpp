// Decodes the files in data/, all of one smooth picture (data/make.sh), and damaged copies of them.
#include <gtest/gtest.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <random>
#include <string>
#include <vector>

#include "jpeg/decoder.h"
#include "jpeg/inverse_dct.h"
#include "jpeg/tables.h"
#include "jpeg/write_pixels.h"
#include "open_reader.h"
#include "support/jpeg_files.h"

namespace nuv {
namespace {

using test::Bytes;
constexpr auto load = test::load_jpeg;

// Neither side is a multiple of 8 or 16, so blocks at the right and lower edges are partly outside
// the picture. With MCUs of 16 x 16 there are 3 by 3 of them.
constexpr int kWidth = 43, kHeight = 37;

// After a failure the size may be set while pixels is empty or filled in part, so the status has
// to be looked at first.
struct Decoded {
    JpegStatus status = kJpegOk;
    int32_t width = 0, height = 0, components = 0;
    Bytes pixels;
};

JpegStatus deliver(JpegReader* reader, const JpegRect& rect, int32_t lines) {
    uint32_t process = 0;
    jpgReadGetCodingProcess(reader, &process);
    // False asks for the finished picture. With true, as in ProgressiveImageRefinesScanByScan, a
    // call stops after one scan.
    return process == kJpegProgressive ? jpgReadProgressiveToRect(reader, rect, lines, false)
                                       : jpgReadToRect(reader, rect, lines);
}

/// Decodes in bands of `band` lines.
Decoded decode(const Bytes& data, int32_t band = 1 << 30, int mode = kJpegNeedsEnd) {
    Decoded out;
    JpegReaderPtr reader;
    out.status =
        jpgReadPrologFromMemory(data.data(), static_cast<uint32_t>(data.size()), mode, reader);
    if (out.status) return out;
    jpgReadGetImageSize(reader.get(), &out.width, &out.height);
    jpgReadGetNumberOfChannels(reader.get(), &out.components);
    const int32_t row_bytes = out.width * out.components;
    // The product is taken in 64 bits because a damaged header can claim 65535 by 65535 pixels.
    // The limit also keeps the thousands of damaged copies from filling huge buffers; the real
    // picture needs 43 * 37 * 3 = 4773 bytes.
    if (int64_t{row_bytes} * out.height > 4'000'000) {  // a damaged size
        out.status = kJpegFailure;
        return out;
    }
    out.pixels.resize(static_cast<size_t>(row_bytes) * static_cast<size_t>(out.height));
    // The rectangle keeps the height of the whole picture for every band; its data pointer alone
    // moves down.
    JpegRect rect = {out.width, out.height, row_bytes, out.components, 8, out.pixels.data()};
    for (int32_t y = 0; y < out.height && !out.status; y += band) {
        rect.data = out.pixels.data() + static_cast<size_t>(y) * static_cast<size_t>(row_bytes);
        // The last band may be shorter: 37 lines in bands of 16 are read as 16, 16 and 5.
        out.status = deliver(reader.get(), rect, std::min(band, out.height - y));
    }
    return out;
}

/// The largest distance of any pixel from the picture.
int error(const Decoded& image) {
    int worst = 0;
    const uint8_t* pixel = image.pixels.data();
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x, pixel += image.components) {
            // Within 43 x 37 pixels red runs from 60 to 228, green from 220 down to 40 and blue
            // from 30 to 186, so nothing needs clamping.
            const int red = 60 + 4 * x, green = 220 - 5 * y, blue = 30 + 2 * x + 2 * y;
            if (image.components == 1) {
                const double gray = 0.299 * red + 0.587 * green + 0.114 * blue;
                worst = std::max(worst, std::abs(pixel[0] - static_cast<int>(gray + 0.5)));
                continue;
            }
            // Decoded pixels have blue first.
            const int wanted[3] = {blue, green, red};
            for (int k = 0; k < 3; ++k)
                worst = std::max(worst, std::abs(pixel[k] - wanted[k]));
        }
    return worst;
}

TEST(JpegDecode, SamplingsGiveThePicture) {
    const struct {
        const char* name;
        int components, tolerance;  // repeated or interpolated colour is off on a slope
    } cases[] = {{"444", 3, 4},  {"422", 3, 6},  {"440", 3, 10}, {"420", 3, 10},
                 {"411", 3, 12}, {"gray", 1, 2}, {"rgb", 3, 3}};
    for (const auto& c : cases) {
        const Decoded image = decode(load(c.name));
        // This has to stop the test, since error() walks width times height pixels and a failed
        // decode may have stored fewer.
        ASSERT_EQ(image.status, kJpegOk) << c.name;
        EXPECT_EQ(image.width, kWidth);
        EXPECT_EQ(image.height, kHeight);
        EXPECT_EQ(image.components, c.components);
        EXPECT_LE(error(image), c.tolerance) << c.name;
    }
}

TEST(JpegDecode, OtherScansOfTheSameCoefficientsGiveTheSamePixels) {
    // The files differ in how the coefficients are spread over scans and restart intervals, not in
    // their values, so the pixels must be equal and not just close.
    const Bytes expected = decode(load("420")).pixels;
    for (const char* name : {"420_restart", "420_two_scans", "420_three_scans", "420_progressive",
                             "420_progressive_restart"}) {
        const Decoded image = decode(load(name));
        EXPECT_EQ(image.status, kJpegOk) << name;
        EXPECT_TRUE(image.pixels == expected) << name;
        // Sixteen lines are one row of MCUs at this sampling, so each band ends where a row of
        // MCUs does.
        EXPECT_TRUE(decode(load(name), 16).pixels == expected) << name << " in bands";
    }
    EXPECT_EQ(decode(load("gray_progressive")).pixels, decode(load("gray")).pixels);
}

TEST(JpegDecode, FillBytesBeforeRestartMarkers) {
    Bytes data = load("420_restart");
    const Bytes expected = decode(data).pixels;
    int added = 0;
    // The format allows extra 0xFF bytes before a marker. In coded data a 0xFF that belongs to the
    // data is followed by 0, so a pair of 0xFF and 0xD0 to 0xD7 there is a restart marker.
    for (size_t i = 0; i + 1 < data.size(); ++i)
        if (data[i] == 0xFF && data[i + 1] >= 0xD0 && data[i + 1] <= 0xD7) {
            // The i++ steps over the new byte. With a marker at 10, its old 0xFF moves to 11 and
            // the loop goes on at 12; without the step, the pair at 11 would be found again and
            // the loop would insert for ever.
            data.insert(data.begin() + static_cast<std::ptrdiff_t>(i++), 0xFF);
            ++added;
        }
    // Nine MCUs with a restart interval of one have eight markers between them. The check keeps
    // the test from passing on unchanged data.
    EXPECT_GT(added, 5);
    EXPECT_EQ(decode(data).pixels, expected);
}

TEST(JpegDecode, ProgressiveImageRefinesScanByScan) {
    const Bytes data = load("420_progressive"), final = decode(data).pixels;
    const JpegReaderPtr reader = open_reader(data);
    Bytes pixels(final.size());
    const JpegRect rect = {kWidth, kHeight, 3 * kWidth, 3, 8, pixels.data()};
    int scans = 0;
    for (bool completed = false; !completed; ++scans) {
        // Checked before each scan, so the picture may become final with the last scan and no
        // earlier.
        EXPECT_NE(pixels, final);
        ASSERT_EQ(jpgReadProgressiveToRect(reader.get(), rect, kHeight, true), kJpegOk);
        ASSERT_EQ(jpgReadProgressiveIsCompleted(reader.get(), &completed), kJpegOk);
    }
    EXPECT_GT(scans, 5);
    EXPECT_EQ(pixels, final);
    // Once the last scan is read there is nothing left to refine, and one more call is refused.
    EXPECT_EQ(jpgReadProgressiveToRect(reader.get(), rect, kHeight, true), kJpegRefused);
}

TEST(JpegDecode, ReducedSizesAreMeansOfTheFullOne) {
    const Bytes data = load("gray");
    const Decoded full = decode(data);
    // One reader serves all three levels, so it must be able to start over at another size after a
    // complete read.
    const JpegReaderPtr reader = open_reader(data);
    for (int level = 0; level < 3; ++level) {
        int32_t width = 0, height = 0;
        ASSERT_EQ(jpgReadScaleOutputGetImageSize(reader.get(), &width, &height, level), kJpegOk);
        // Levels 0, 1 and 2 make one pixel out of 8 x 8, 4 x 4 and 2 x 2.
        const int step = 8 >> level;
        // Sides are rounded down, so cells that the edge cuts are dropped: 43 x 37 becomes 5 x 4,
        // 10 x 9 and 21 x 18.
        EXPECT_EQ(width, kWidth / step);
        EXPECT_EQ(height, kHeight / step);
        ASSERT_EQ(jpgReadScaleOutputSetLevel(reader.get(), level), kJpegOk);
        Bytes small(static_cast<size_t>(width) * static_cast<size_t>(height));
        const JpegRect rect = {width, height, width, 1, 8, small.data()};
        ASSERT_EQ(jpgReadScaleOutputToRect(reader.get(), rect, height, level), kJpegOk);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                int sum = 0;
                // Here i runs through one cell row by row: i / step is the line in it and i % step
                // the column.
                for (int i = 0; i < step * step; ++i)
                    sum += full.pixels[static_cast<size_t>((y * step + i / step) * kWidth +
                                                           x * step + i % step)];
                EXPECT_NEAR(small[static_cast<size_t>(y * width + x)], sum / (step * step), 2);
            }
    }
}

TEST(JpegDecode, PassingOverLeadsToTheSamePixels) {
    const Bytes data = load("420_restart");
    const Bytes expected = decode(data).pixels;
    const size_t row_bytes = 3 * kWidth, second_row = 16 * row_bytes;
    for (const bool markers : {false, true}) {
        const JpegReaderPtr reader = open_reader(data);
        // Three MCUs make a row, each ended by a restart marker.
        ASSERT_EQ(markers ? jpgReadSeekRestartMarker(reader.get(), 3, true)
                          : jpgReadSeekMcu(reader.get(), 3, true),
                  kJpegOk);
        Bytes row(second_row);
        const JpegRect rect = {kWidth, 16, 3 * kWidth, 3, 8, row.data()};
        // Three MCUs are the whole second row, so all 16 lines of the buffer get filled.
        ASSERT_EQ(jpgReadMcuToRect(reader.get(), rect, 3), kJpegOk);
        EXPECT_TRUE(std::equal(row.begin(), row.end(), expected.begin() + second_row));
    }
}

TEST(JpegDecode, TellsWhatTheHeadersSay) {
    const JpegReaderPtr reader = open_reader(load("420_restart"));
    int32_t width = 0, height = 0, interval = 0;
    uint32_t sampling = 0;
    EXPECT_EQ(jpgReadGetMcuSize(reader.get(), &width, &height), kJpegOk);
    EXPECT_EQ(jpgReadGetRestartInterval(reader.get(), &interval), kJpegOk);
    EXPECT_EQ(jpgReadGetSubsamplingFactor(reader.get(), &sampling), kJpegOk);
    EXPECT_EQ((std::array{width, height, interval}), (std::array{16, 16, 1}));
    // One byte for each component, the first on top, with the horizontal factor in the upper four
    // bits: 2 x 2, 1 x 1, 1 x 1.
    EXPECT_EQ(sampling, 0x221111u);
}

TEST(JpegDecode, SamplesLeaveInTheirOrderWhenAsked) {
    const Bytes data = load("rgb");
    Bytes expected = decode(data).pixels, pixels(expected.size());
    // The file holds red, green, blue, while a normal decode puts blue first. Swapping the outer
    // two gives the order in the file.
    for (size_t i = 0; i < expected.size(); i += 3)
        std::swap(expected[i], expected[i + 2]);
    const JpegReaderPtr reader = open_reader(data);
    ASSERT_EQ(jpgReadSetNoColorConversion(reader.get()), kJpegOk);
    const JpegRect rect = {kWidth, kHeight, 3 * kWidth, 3, 8, pixels.data()};
    ASSERT_EQ(jpgReadToRect(reader.get(), rect, kHeight), kJpegOk);
    EXPECT_EQ(pixels, expected);
}

TEST(JpegDecode, MemoryForCoefficientsIsThatOfWholeMcuRows) {
    JpegHandle frame(sizeof(JpegHandle));
    frame.width = 40;
    frame.component_count = 3;
    for (size_t i = 0; i < 3; ++i)
        frame.components[i].sampling = i == 0 ? 0x22 : 0x11;
    frame.derive_geometry();
    // A width of 40 takes three MCUs of 16, each with 4 + 1 + 1 blocks of 64 coefficients. A 17th
    // line starts a second row of MCUs and doubles the amount.
    EXPECT_EQ(jpgGetJPEGBlockMemorySize(frame, 16), 3 * 6 * 64);
    EXPECT_EQ(jpgGetJPEGBlockMemorySize(frame, 17), 2 * 3 * 6 * 64);
}

/// Offset of the first byte after a marker and its length field.
size_t body(const Bytes& data, uint8_t marker) {
    // Walks from segment to segment, starting behind the two bytes of the start marker. The length
    // field counts itself but not the marker, so a table with length 67 takes up 69 bytes. Coded
    // data has no lengths, so this finds nothing reliably beyond the first scan header.
    for (size_t i = 2; i + 4 < data.size(); i += 2u + (data[i + 2] << 8 | data[i + 3]))
        if (data[i + 1] == marker) return i + 4;
    ADD_FAILURE() << "no marker " << int{marker};
    // The test has failed already; an offset of 4 still lets the callers' small offsets, such as
    // -3, stay within the data.
    return 4;
}

TEST(JpegDecode, UnsoundHeadersAreRefused) {
    // Each case changes one byte of a good file. Offset -3 is the marker's code and -1 the low
    // byte of the length. In a frame header the sizes end at 4, the number of components is at 5,
    // and three bytes for each follow: id, sampling, table. In a scan header the number is at 0,
    // followed by an id and a table byte for each component; with three components the band is at
    // 7 and 8 and the bit positions at 9.
    const struct {
        const char* name;
        const char* what;
        uint8_t marker;
        int offset;  // from the segment's body
        uint8_t value;
        JpegStatus status;
    } cases[] = {
        {"420", "no components", 0xC0, 5, 0, kJpegBadData},
        {"420", "five components", 0xC0, 5, 5, kJpegBadData},
        {"420", "H of 0", 0xC0, 7, 0x02, kJpegBadData},
        {"420", "V of 0", 0xC0, 10, 0x10, kJpegBadData},
        {"420", "H of 5", 0xC0, 7, 0x52, kJpegBadData},
        {"420", "undefined quantisation table", 0xC0, 8, 3, kJpegBadData},
        {"420", "no scan components", 0xDA, 0, 0, kJpegBadData},
        {"420", "four scan components", 0xDA, 0, 4, kJpegBadData},
        {"420", "a component twice", 0xDA, 3, 1, kJpegBadData},
        {"420", "a component not in the frame", 0xDA, 3, 9, kJpegBadData},
        {"420", "undefined entropy table", 0xDA, 2, 0x33, kJpegBadData},
        {"420", "a frame header instead of a scan", 0xDA, -3, 0xC0, kJpegBadData},
        {"420", "a scan before any frame", 0xC0, -3, 0xDA, kJpegUnsupported},
        {"420", "arithmetic coding", 0xC0, -3, 0xC9, kJpegUnsupported},
        {"420_restart", "long restart segment", 0xDD, -1, 5, kJpegBadSegmentLength},
        {"420", "quantisation table cut short", 0xDB, -1, 66, kJpegBadSegmentLength},
        {"420_progressive", "band past 63", 0xDA, 8, 64, kJpegBadData},
        {"420_progressive", "bit 14", 0xDA, 9, 0x0E, kJpegBadData},
        {"420_progressive", "12 bits a sample", 0xC2, 0, 12, kJpegUnsupported},
    };
    for (const auto& c : cases) {
        Bytes data = load(c.name);
        const size_t at = body(data, c.marker);
        // The sum is taken with signs because the offset can be negative.
        data[static_cast<size_t>(static_cast<std::ptrdiff_t>(at) + c.offset)] = c.value;
        EXPECT_EQ(decode(data).status, c.status) << c.what;
    }
    // Factors without a whole number of samples to a group.
    Bytes data = load("420");
    const size_t frame = body(data, 0xC0);
    // The first component gets 3 samples across and the second 2, so one sample of the second
    // would cover one and a half of the first. Such a header is legal, hence unsupported and not
    // bad data.
    data[frame + 7] = 0x31;
    data[frame + 10] = 0x21;
    EXPECT_EQ(decode(data).status, kJpegUnsupported);
}

TEST(JpegDecode, SamplingOfALoneComponentMeansNothing) {
    Bytes data = load("gray");
    const Bytes expected = decode(data).pixels;
    // A scan of one component has one block to an MCU whatever its factors say. Even 0, an error
    // in a colour file, must change nothing here.
    for (const uint8_t sampling : {0x22, 0x00}) {
        data[body(data, 0xC0) + 7] = sampling;
        EXPECT_EQ(decode(data).pixels, expected) << int{sampling};
    }
}

TEST(JpegDecode, EndOfTheData) {
    Bytes data = load("420");
    EXPECT_EQ(decode({0xFF, 0xD8}).status, kJpegBadData);
    EXPECT_EQ(decode({0xFF, 0xD8, 0xFF, 0xD9}).status, kJpegEndOfData);
    const Bytes expected = decode(data).pixels;
    // Takes off the end marker alone; the coded data stay whole, so the result depends on the mode
    // the reader is opened with.
    data.resize(data.size() - 2);
    EXPECT_EQ(decode(data).status, kJpegBadData);  // no end marker
    EXPECT_EQ(decode(data, 1 << 30, kJpegAnyEnd).pixels, expected);
    // Now coded data are missing too, which the tolerant mode doesn't excuse.
    data.resize(data.size() - 20);
    EXPECT_EQ(decode(data, 1 << 30, kJpegAnyEnd).status, kJpegEndOfData);
}

TEST(JpegDecode, NothingIsDecodedAfterABadScanHeader) {
    Bytes data = load("420_two_scans");
    // The second scan asks for tables that nobody defined.
    const uint8_t header[] = {0xFF, 0xDA, 0, 10, 2};
    const auto scan = std::search(data.begin(), data.end(), std::begin(header), std::end(header));
    ASSERT_NE(scan, data.end());
    // Byte 5 is the id of the scan's first component and byte 6 names its tables, here 3 for both
    // DC and AC.
    scan[6] = 0x33;
    const JpegReaderPtr reader = open_reader(data);
    Bytes pixels(3 * kWidth * kHeight);
    const JpegRect rect = {kWidth, kHeight, 3 * kWidth, 3, 8, pixels.data()};
    EXPECT_EQ(jpgReadScaleOutputToRect(reader.get(), rect, kHeight, 3), kJpegBadData);
    // Asking again at another size must give the same error and not go on with what the bad header
    // left behind.
    EXPECT_EQ(jpgReadScaleOutputToRect(reader.get(), rect, kHeight, 2), kJpegBadData);
}

/// A progressive gray file of one block, whose scans bring nothing: each is a header and a zero
/// byte.
Bytes progressive_scans(const std::vector<std::array<uint8_t, 3>>& scans) {
    // Start marker, then quantisation table 0 with 64 entries of 1: the length is 2 + 1 + 64 = 67.
    Bytes data = {0xFF, 0xD8, 0xFF, 0xDB, 0, 67, 0};
    data.insert(data.end(), 64, 1);
    // Frame header of a progressive picture of 8 x 8 pixels with one component, whose id is 1 and
    // whose table is 0.
    data.insert(data.end(), {0xFF, 0xC2, 0, 11, 8, 0, 8, 0, 8, 1, 1, 0x11, 0});
    for (const uint8_t table : {0x00, 0x10}) {  // one code of one bit, for the symbol 0
        // The length is 2 + 1 + 16 + 1 = 20. The last 1 says that there is one code of one bit;
        // the 16 zeros after it are the counts for the other 15 lengths and the symbol itself.
        data.insert(data.end(), {0xFF, 0xC4, 0, 20, table, 1});
        data.insert(data.end(), 16, 0);
    }
    // The scan's data is the final 0: its first bit is the code for symbol 0, which means no
    // difference for DC and the end of the block for AC.
    for (const auto& [first, last, bits] : scans)
        data.insert(data.end(), {0xFF, 0xDA, 0, 8, 1, 1, 0, first, last, bits, 0});
    data.insert(data.end(), {0xFF, 0xD9});
    return data;
}

TEST(JpegDecode, ScansThatRefineWithoutEndAreRefused) {
    const std::array<uint8_t, 3> dc{0, 0, 0}, ac{1, 63, 0};
    EXPECT_EQ(decode(progressive_scans({dc, ac})).status, kJpegOk);
    // The AC coefficients of a component may not come before its first DC scan.
    EXPECT_EQ(decode(progressive_scans({ac, dc})).status, kJpegBadData);
    // Never the same coefficient more than twice.
    std::vector<std::array<uint8_t, 3>> scans = {dc};
    // Coefficients 1 to 63 get one refining scan each, and the 64th goes round to coefficient 1
    // again. The 0x10 refines from bit 1 to bit 0.
    for (uint8_t i = 0; i < 64; i++)
        scans.push_back({uint8_t(1 + i % 63), uint8_t(1 + i % 63), 0x10});
    EXPECT_EQ(decode(progressive_scans(scans)).status, kJpegOk);
    // This is just the second scan for coefficient 5, and a second one for coefficient 1 passed
    // above. So it isn't the count for one coefficient that is refused: 65 scans in all pass here
    // and 66 don't.
    scans.push_back({5, 5, 0x10});
    EXPECT_EQ(decode(progressive_scans(scans)).status, kJpegBadData);
}

TEST(JpegDecode, HugeProgressiveFrameIsRefusedBeforeAnyMemoryIsTaken) {
    Bytes data = load("420_progressive");
    // The four bytes behind the sample precision are height and width, which both become 65535.
    std::fill_n(data.begin() + static_cast<std::ptrdiff_t>(body(data, 0xC2)) + 1, 4, 0xFF);
    // This status has to come from opening the reader, since decode() would answer kJpegFailure at
    // its own limit on the size.
    EXPECT_EQ(decode(data).status, kJpegNoMemory);
}

TEST(JpegDecode, DamagedFilesEndInAStatus) {
    for (const char* name :
         {"420", "420_three_scans", "420_progressive_restart", "gray_progressive"}) {
        const Bytes data = load(name);
        // Without its last three bytes a file may still be whole: the end marker and a full byte.
        for (size_t length = 1; length + 3 < data.size(); ++length) {
            // A copy of exactly this length, so that a memory checker can notice a read past the
            // cut.
            const Bytes cut(data.begin(), data.begin() + static_cast<std::ptrdiff_t>(length));
            EXPECT_NE(decode(cut, 1 << 30, kJpegAnyEnd).status, kJpegOk) << name << ' ' << length;
        }
        Bytes damaged = data;
        for (size_t i = 0; i < data.size(); ++i) {
            // Every single bit is turned, then the whole byte. The status is ignored, because some
            // changes leave a valid file; what counts is that each call returns.
            for (const int flip : {1, 2, 4, 8, 16, 32, 64, 128, 255}) {
                damaged[i] = static_cast<uint8_t>(data[i] ^ flip);
                decode(damaged);
            }
            // Puts the byte back, so that each copy has one damaged byte.
            damaged[i] = data[i];
        }
    }
}

TEST(JpegDecode, OnePixelIsConvertedLikeALine) {
    std::minstd_rand random(2);
    std::array<std::array<uint8_t, 24>, 3> rows;  // read in whole eights
    // About a third of the samples are 0 or 255, which drives the conversion into its clamping.
    for (auto& row : rows)
        for (uint8_t& sample : row)
            sample = static_cast<uint8_t>(random() % 3 ? random() >> 8 : random() % 2 * 255);
    // Widths from 1 to 24 cover whole groups of eight and every possible remainder.
    for (size_t width = 1; width <= 24; ++width) {
        Bytes line(3 * width);
        write_ycbcr({rows[0].data(), rows[1].data(), rows[2].data()}, width, line.data());
        for (size_t x = 0; x < width; ++x) {
            uint8_t red, green, blue;
            jpgReadYuv2RGB(&red, &green, &blue, rows[0][x], rows[1][x], rows[2][x]);
            EXPECT_EQ((std::array{blue, green, red}),
                      (std::array{line[3 * x], line[3 * x + 1], line[3 * x + 2]}));
        }
    }
}

/// The transform as its definition has it.
double exact_sample(const int16_t* block, int x, int y) {
    double sum = 0;
    for (int v = 0; v < 8; ++v)
        for (int u = 0; u < 8; ++u) {
            // The factor is 1/4, times the root of 1/2 for each index that is 0. A lone DC
            // coefficient of 8 thus adds 8 / 2 / 4 = 1 to every sample and gives 129.
            const double scale = (u ? 1 : std::sqrt(0.5)) * (v ? 1 : std::sqrt(0.5)) / 4;
            sum += scale * block[8 * v + u] * std::cos((2 * x + 1) * u * std::numbers::pi / 16) *
                   std::cos((2 * y + 1) * v * std::numbers::pi / 16);
        }
    return std::clamp(sum + 128, 0.0, 255.0);
}

// The second argument promises that all coefficients after that place in zigzag order are zero,
// which allows the transform to leave out work. Each block is transformed with the exact place,
// with 63, which promises nothing, and with the bound worked out from the block. All three must
// agree to the bit, and be within 1 of the definition.
TEST(InverseDct, StaysCloseToTheDefinitionAndKnowsItsShortcuts) {
    std::minstd_rand random(7);
    for (int last = 0; last < 64; ++last) {
        int16_t block[64] = {};
        for (int k = 0; k <= last; ++k)
            block[kNaturalOrder[static_cast<size_t>(k)]] =
                static_cast<int16_t>(static_cast<int>(random() % 161) - 80);
        uint8_t samples[64], whole[64], bounded[64];
        jpgReadInverseDCT(block, last, samples, 8);
        jpgReadInverseDCT(block, 63, whole, 8);
        jpgReadInverseDCT(block, last_coefficient_bound(block), bounded, 8);
        for (int i = 0; i < 64; ++i) {
            EXPECT_NEAR(samples[i], exact_sample(block, i % 8, i / 8), 1);
            EXPECT_EQ(samples[i], whole[i]);
            EXPECT_EQ(samples[i], bounded[i]);
        }
    }
}

/// Also for coefficients that only a hostile file has, at which sums wrap.
TEST(InverseDct, StaysTheSameToTheBit) {
    std::minstd_rand random(11);
    uLong checksum = 0;
    for (int i = 0; i < 4000; ++i) {
        // The size runs from 16 to 32768, so the values drawn below reach from small ones to the
        // full range of 16 bits.
        const int last = i % 64, size = 1 << (4 + i % 12);
        int16_t block[64] = {};
        for (int k = 0; k <= last; ++k)
            block[kNaturalOrder[static_cast<size_t>(k)]] =
                static_cast<int16_t>(static_cast<int>(random() >> 8) % (2 * size) - size);
        uint8_t samples[64];
        jpgReadInverseDCT(block, last, samples, 8);
        checksum = crc32(checksum, samples, sizeof samples);
    }
    // The number depends on the seed, the order of the draws and the count of blocks as well as on
    // the transform. The standard fixes what minstd_rand returns, so the blocks are the same on
    // every platform.
    EXPECT_EQ(checksum, 0xE1500AC6u);
}

}  // namespace
}  // namespace nuv
