/*
 * Builds pages in memory, runs them through the PDF writer into a buffer and checks the objects
 * and streams that PdfFile finds in the result. A test goes from start() through write() to
 * finish(), and may call start() again for a fresh writer. Expected object numbers follow the
 * writing order: three objects for the document, then for each page its images, text, contents and
 * the page itself. Expected coordinates are points counted from the bottom of the page, while the
 * records hold pixels counted from the top. The last parts test streams, their compression and the
 * file identifier without going through whole pages alone.
 */
#include "writers/pdf/pdf_writer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>

#include "support/pdf_file.h"
#include "writers/file_id.h"
#include "writers/pdf/writer_state.h"

namespace nuv {
namespace {

using test::Bytes;
using test::PdfFile;

bool contains(const std::string& text, const std::string& part) {
    return text.find(part) != std::string::npos;
}

// The fixed seed gives the same bytes on every run. Only the top byte of each step is used,
// because the low bits of such a generator repeat after a few steps.
std::string incompressible(size_t size) {
    std::string text(size, 0);
    uint32_t random = 1;
    for (char& c : text)
        c = static_cast<char>((random = random * 1664525 + 1013904223) >> 24);
    return text;
}

/// A writer into memory.
class Pdf : public ::testing::Test {
  protected:
    void SetUp() override { start(0); }
    void TearDown() override {
        uint32_t size;
        // The guard skips a null writer only, so after finish() it relies on PDF_Write_exEnd
        // having cleared the pointer.
        if (writer) PDF_Write_exEnd(&writer, &size);
    }

    void start(uint32_t control) {
        // Ends a writer that is still open, also one stuck after a failed page, so tests can start
        // several in a row. All of them share one buffer, which is why finish() hands PdfFile a
        // copy.
        TearDown();
        int status;
        writer = PDF_Write_StartEX(nullptr, control, 0, &status);
        ASSERT_EQ(PDF_Write_SetBuffer(writer, buffer.data(), buffer.size()), 0);
    }
    /// `spare`: bytes behind the page that the writer may use.
    int write(Bytes page, size_t spare = 0) {
        page.resize(page.size() + spare);
        // Drops unused capacity, so that a write behind the spare bytes leaves the allocation,
        // where a memory checker can see it.
        page.shrink_to_fit();
        return PDF_Write_NUVwSize(writer, page.data(), page.size());
    }
    PdfFile finish(bool sound_images = true) {
        uint32_t size = 0;
        EXPECT_EQ(PDF_Write_exEnd(&writer, &size), 0);
        return PdfFile(Bytes(buffer.begin(), buffer.begin() + size), sound_images);
    }

    Bytes buffer = Bytes(1 << 20);
    PdfWriter* writer = nullptr;
};

// ---- Images of an analysis record

struct RecordImage {
    uint16_t kind, compression;
    uint16_t x, bytes_per_line, height, resolution;
    uint16_t palette_order;  // 0: no palette
    Bytes pixels;
};

/// A record of 600 x 900 pixels at 300 dpi. Its first block is the page, red; the images belong to
/// the second, at 100, 200, with 300 x 150 pixels.
Bytes record_with(const std::vector<RecordImage>& images) {
    // A 16-byte header and two blocks of 48 bytes, at 16 and 64. Items are appended behind them
    // and reached by offsets, since resize() may move the data.
    Bytes record(16 + 2 * 48);
    const auto put = [&](size_t at, std::initializer_list<uint16_t> values) {
        for (const uint16_t value : values) {
            put_u16(&record[at], value);
            at += 2;
        }
    };
    put(4, {2, 600, 900, 300});
    put(16 + 2, {0, 0, 600, 900});
    put(16 + 16, {255, 0x8000});
    put(64 + 2, {100, 200, 300, 150});
    // Place of the field that gets the next item's offset: first the block's own, then the one in
    // the item just added. The last stays 0 from resize(), which ends the chain.
    size_t link = 64 + 24;
    for (const RecordImage& image : images) {
        const uint32_t item = record.size(), data = item + 16;
        // The pixels start 16 bytes into the data, or 48 with a palette: its 12 bytes, four
        // entries of three, lie from 36 on.
        const uint32_t head = image.palette_order ? 36 + 12 : 16;
        record.resize(round_up4(data + head + image.pixels.size()));
        put_u32(&record[link], item);
        link = item + 8;
        put_u32(&record[item], image.palette_order ? kItemMask : kItemImage);
        put_u32(&record[item + 4], data);
        put_u32(&record[data], head + image.pixels.size());
        put(data + 4, {image.x, image.bytes_per_line, image.height, image.kind, image.resolution,
                       image.compression});
        if (image.palette_order) {
            put_u32(&record[data + 20], 12);
            put(data + 24, {4, image.palette_order, 256});
            const Bytes palette = {0, 0, 0, 1, 2, 3, 128, 128, 128, 9, 9, 9};
            std::copy(palette.begin(), palette.end(), &record[data + 36]);
        }
        std::copy(image.pixels.begin(), image.pixels.end(), &record[data + head]);
    }
    // Comes last because each image makes the record longer.
    put_u32(record.data(), record.size());
    return record;
}

Bytes compact_page(const std::vector<RecordImage>& images) {
    // The bitmap-free page has a single object, the record itself, and is checked here so that a
    // fault in the builder does not pass for one in the writer.
    Bytes page = test::stored_page(2, {{2, kObjectDaof, record_with(images)}});
    EXPECT_TRUE(nuvpage_valid(page.data(), page.size()));
    return page;
}

TEST_F(Pdf, WritesAPageInItsFixedOrder) {
    ASSERT_EQ(write(test::stored_page(0, {{1, kObjectBitmap, test::raw_bitmap()}})), 0);
    const PdfFile pdf = finish();
    // Three for the document and four for this page: image, text, contents, page.
    EXPECT_EQ(pdf.object_count(), 7u);
    EXPECT_EQ(pdf.object(2), "<< \n/Pages 3 0 R \n/Type /Catalog \n>> \n");
    EXPECT_EQ(pdf.object(4),
              "<< /Type /XObject /Subtype /Image /Width 8 /Height 4 \n/BitsPerComponent 1 "
              "/ColorSpace /DeviceGray /Decode [1 0]\n/Length 4 >> \n");
    EXPECT_EQ(pdf.stream(4), "\x01\xFF\x7E\x81");
    EXPECT_EQ(pdf.stream(5), "% TALVO_QDINF_TYPE0_TEXTOFF\n");
    // The 8 x 4 pixels at 300 dpi take 0.24 points each, hence 1.92 by 0.96. The expected page box
    // below is larger, 4 by 4 points.
    EXPECT_EQ(pdf.stream(6), "q\n1.92 0 0 0.96 0.00 0.00 cm\n/Obj4 Do\nQ\n");
    EXPECT_EQ(pdf.object(7),
              "<< \n/Type /Page \n/MediaBox [ 0 0 4.00 4.00 ] \n/Parent 3 0 R \n"
              "/Resources << /XObject << /Obj4 4 0 R >>\n"
              "/ProcSet [ /PDF /Text /ImageB /ImageC /ImageI ] >> \n"
              "/Contents [ 5 0 R 6 0 R ] \n>> \n");
}

TEST_F(Pdf, PlacesTheImagesOfACompactPage) {
    // Twelve bytes serve every image, read as 1 x 12, 50 x 2 or 4 x 3 as the fields say; the
    // results below depend on the fields and not on the pixels.
    const Bytes row(12, 0x55);
    ASSERT_EQ(write(compact_page({
                  {3, 0, 0, 12, 1, 150, 0, row},      // background: fills its block
                  {129, 0, 100, 2, 50, 300, 5, row},  // mask at page resolution, entry 3 2 1
                  {129, 0, 100, 2, 50, 600, 6, row},  // at its own, entry 1 2 3
                  {130, 0, 110, 3, 4, 300, 6, row},   // four colours, the first transparent
              })),
              0);
    const PdfFile pdf = finish();
    const int page = pdf.pages()[0];
    EXPECT_TRUE(contains(pdf.object(page), "/MediaBox [ 0 0 144.00 216.00 ]"));
    // The key includes the first entry of the array, so the reference found is the second one, the
    // stream that draws.
    EXPECT_EQ(pdf.stream(pdf.reference(page, "/Contents [ 9 0 R ")),
              "q b 1.000 0.000 0.000 RG 1.000 0.000 0.000 rg 0 0 144.00 216.00 re B Q\n"
              "q\n72.00 0 0 36.00 24.00 132.00 cm\n/Obj4 Do\nQ\n"
              "q\n0.012 0.008 0.004 rg\n3.84 0 0 12.00 24.00 156.00 cm\n/Obj5 Do\nQ\n"
              "q\n0.004 0.008 0.012 rg\n1.92 0 0 6.00 24.00 162.00 cm\n/Obj6 Do\nQ\n"
              "q\n2.88 0 0 0.96 26.40 167.04 cm\n/Obj8 Do\nQ\n");
    // At 300 dpi a pixel is 0.24 points and the page is 216 points high. The block's bottom is at
    // 216 - (200 + 150) * 0.24 = 132. The first mask has 2 * 8 = 16 pixels by 50 lines, 3.84 by 12
    // points, with its bottom at 216 - 48 - 12 = 156. At 600 dpi the same mask is half as large,
    // but its x of 100 still means 24 points.
    EXPECT_TRUE(contains(pdf.object(5), "/Decode [1 0] /ImageMask true"));
    // The palette has an object of its own, four entries of three bytes, written just before the
    // image that refers to it.
    EXPECT_EQ(pdf.stream(7).size(), 12u);
    EXPECT_TRUE(contains(pdf.object(8), "/Indexed /DeviceRGB 3 7 0 R ] /Mask [ 0 0 ]"));
}

TEST_F(Pdf, APageOfOneColourHasNoImage) {
    Bytes bitmap = test::raw_bitmap();
    put_u16(&bitmap[10], 0);
    put_u16(&bitmap[16], 2);
    // 0x80 is 128, and 128 / 255 gives the 0.502 below.
    put_u32(&bitmap[20], 0x808080);
    ASSERT_EQ(write(test::stored_page(0, {{1, kObjectBitmap, bitmap}})), 0);
    const PdfFile pdf = finish();
    // With no image object the contents move up to number 5 and the page to 6.
    EXPECT_EQ(pdf.stream(5), "q b 0.502 G 0.502 g 0 0 1.92 0.96 re B Q\n");
    EXPECT_FALSE(contains(pdf.object(6), "/XObject"));
}

TEST_F(Pdf, TurnsAPage) {
    Bytes page = test::stored_page(0, {{1, kObjectBitmap, test::raw_bitmap()}});
    for (const uint8_t code : {1, 2, 3}) {
        // Byte 10 of the page header, behind the 32 bytes of the file header. The expected angle
        // is 360 - 90 * code. write() takes a copy, so the page can be changed and used again.
        page[32 + 10] = code;
        ASSERT_EQ(write(page), 0);
    }
    const PdfFile pdf = finish();
    const std::vector<int> pages = pdf.pages();
    EXPECT_TRUE(contains(pdf.object(pages[0]), "/Rotate 270"));
    EXPECT_TRUE(contains(pdf.object(pages[1]), "/Rotate 180"));
    EXPECT_TRUE(contains(pdf.object(pages[2]), "/Rotate 90"));
}

TEST_F(Pdf, DeflatesJpegDataThatShrink) {
    const std::string noise = incompressible(2000);
    const struct {
        const char* what;
        Bytes data;
        uint32_t control;
        bool deflated;
    } cases[] = {{"repetitive", Bytes(409599, 7), 0, true},
                 {"too long", Bytes(409600, 7), 0, false},
                 {"noise", Bytes(noise.begin(), noise.end()), 0, false},
                 {"not wanted", Bytes(2000, 7), NUV_PDF_PLAIN_JPEG, false}};
    for (const auto& c : cases) {
        // Room behind the page may serve the writer as working space, but must not change what
        // comes out.
        for (const size_t spare : {0, 500000}) {
            SCOPED_TRACE(c.what);
            start(c.control);
            ASSERT_EQ(write(compact_page({{2, 40, 0, 8, 8, 300, 0, c.data}}), spare), 0);
            // These bytes are no real JPEG data, so PdfFile must not insist on sound images.
            const PdfFile pdf = finish(false);
            EXPECT_EQ(contains(pdf.object(4), "/Filter [ /FlateDecode /DCTDecode ]"), c.deflated);
            if (!c.deflated) {
                EXPECT_TRUE(contains(pdf.object(4), "/Filter /DCTDecode"));
                // Compared inside EXPECT_TRUE, which keeps a failure from printing hundreds of
                // kilobytes.
                EXPECT_TRUE(pdf.stream(4) == std::string(c.data.begin(), c.data.end()));
            }
        }
    }
}

TEST_F(Pdf, RefusesWhatIsNoPage) {
    const Bytes good = test::stored_page(0, {{1, kObjectBitmap, test::raw_bitmap()}});
    // With one entry, the entry starts at 48 and the bitmap at 64: 52 is the object's type and 76
    // the bitmap's resolution.
    const auto changed = [&](size_t at, uint32_t value) {
        Bytes page = good;
        put_u32(&page[at], value);
        return page;
    };
    const struct {
        const char* what;
        Bytes page;
        int result;
    } cases[] = {{"other byte order", changed(0, 0x0056554E), -1909},
                 {"other file", changed(0, 0x46445025), -1910},
                 {"two pages, no link to the second", changed(16, 2), -1910},
                 {"unknown object", changed(52, 5), -1910},
                 {"no resolution", changed(64 + 12, 0), -1910}};
    for (const auto& c : cases) {
        start(0);
        EXPECT_EQ(write(c.page), c.result) << c.what;
        // Even a good page is refused after a failure, and a new buffer does not revive the
        // writer; only start() does.
        EXPECT_EQ(write(good), -1901) << "nothing goes on after " << c.what;
        EXPECT_EQ(PDF_Write_SetBuffer(writer, buffer.data(), buffer.size()), -1907);
    }
}

TEST_F(Pdf, ManyObjectsNeedSeveralSections) {
    const Bytes page = test::stored_page(0, {{1, kObjectBitmap, test::raw_bitmap()}});
    constexpr size_t kPages = 1100;
    for (size_t i = 0; i < kPages; ++i)
        ASSERT_EQ(write(page), 0);
    const PdfFile pdf = finish();
    EXPECT_EQ(pdf.sections(), 3);
    // 3 + 4 * 1100 = 4403 objects.
    EXPECT_EQ(pdf.object_count(), 3 + 4 * kPages);
    EXPECT_EQ(pdf.pages().size(), kPages);
}

TEST_F(Pdf, LimitsTheObjectsOfAPage) {
    const Bytes small = compact_page({});
    const Bytes large =
        compact_page(std::vector<RecordImage>(2047, {1, 0, 0, 4, 2, 300, 0, Bytes(8)}));
    ASSERT_EQ(write(small), 0);
    EXPECT_EQ(write(large), -1914);
    // The same page fails in this mode too, but with another code.
    start(NUV_PDF_INCREMENTAL);
    ASSERT_EQ(write(small), 0);
    EXPECT_EQ(write(large), -1905);
}

TEST_F(Pdf, VersionAndAuthorBelongBeforeTheFirstPage) {
    EXPECT_EQ(PDF_SetVersion(writer, 5), -1901);
    EXPECT_EQ(PDF_SetVersion(writer, 4), 0);
    EXPECT_EQ(PDF_setAuthor(writer, "Ann"), 0);
    // 256 characters are too many; the refused name leaves the earlier one in place, as the end of
    // the test shows.
    EXPECT_EQ(PDF_setAuthor(writer, std::string(256, 'x').c_str()), -1905);
    ASSERT_EQ(write(compact_page({})), 0);
    // Both settings are refused once a page is written, although 3 would be a valid version.
    EXPECT_EQ(PDF_SetVersion(writer, 3), -1907);
    EXPECT_EQ(PDF_Write_SetPassword(writer, nullptr), -1907);
    const PdfFile pdf = finish();
    EXPECT_EQ(std::string(&buffer[0], &buffer[9]), "%PDF-1.4\n");
    EXPECT_TRUE(contains(pdf.object(1), "/Author (Ann)\n"));
}

// ---- Streams

/// Writes a stream with the given size hint between the objects of a page, and reads it back.
class PdfStream : public Pdf {
  protected:
    // The producer writes the whole body whatever the hint says, so a test can give a hint that is
    // wrong on purpose. The header must be written first, because the stream comes before any
    // page. Returns the object's dictionary; the content is compared here.
    std::string round_trip(const std::string& body, uint32_t hint, bool compress) {
        int32_t object = 0;
        const auto producer = [&](PdfWriter& out) { return PDF_write(out, body); };
        EXPECT_EQ(Write_PDFHeader(*writer), 0);
        EXPECT_EQ(PDF_CreateStreamObject(*writer, hint, producer, compress, &object), 0);
        EXPECT_EQ(write(compact_page({})), 0);
        const PdfFile pdf = finish();
        EXPECT_TRUE(pdf.stream(object) == body);
        return pdf.object(object);
    }
};

TEST_F(PdfStream, CompressesFromOneHundredBytesOn) {
    const std::string body(99, 'x');
    EXPECT_EQ(round_trip(body, 99, true), "<< /Length 5 0 R >> \n");
    start(0);
    // The body still has 99 bytes: the hint decides whether to compress, not the length that
    // follows.
    EXPECT_TRUE(contains(round_trip(body, 100, true), "<< /Filter /FlateDecode /Length "));
}

// Larger than its hint, so that it fits neither memory nor the scratch area.
TEST_F(PdfStream, ThatIsTooLongForMemoryGoesStraightToTheOutput) {
    const std::string body = incompressible(3000);
    // The length is known only after the data are out, so the dictionary refers to object 5 for
    // it. Into memory the data are compressed even so; into a file, below, they stay as they are.
    EXPECT_EQ(round_trip(body, 200, true), "<< /Filter /FlateDecode /Length 5 0 R >>\n");

    const std::string path = ::testing::TempDir() + "nuv_stream.pdf";
    // finish() has ended the earlier writer, so the pointer is free to take this one.
    ASSERT_EQ(PDF_Write_Start(path.c_str(), 0, &writer), 0);
    int32_t object;
    const auto producer = [&](PdfWriter& out) { return PDF_write(out, body); };
    ASSERT_EQ(Write_PDFHeader(*writer), 0);
    ASSERT_EQ(PDF_CreateStreamObject(*writer, 200, producer, true, &object), 0);
    ASSERT_EQ(write(compact_page({})), 0);
    uint32_t size;
    ASSERT_EQ(PDF_Write_exEnd(&writer, &size), 0);
    const PdfFile pdf(test::read_file(path));
    std::remove(path.c_str());
    EXPECT_EQ(pdf.object(object), "<< /Length 5 0 R >> \n");
    EXPECT_TRUE(pdf.stream(object) == body);
}

TEST_F(PdfStream, UsesTheScratchArea) {
    Bytes scratch(5000);
    // The area must live until the writer is ended, which round_trip() does before it returns.
    writer->scratch = {scratch.data(), 5000};
    // Here the length stands in the dictionary itself, as the whole body was held before anything
    // was written.
    EXPECT_EQ(round_trip(std::string(4000, 'x'), 4000, false), "<< /Length 4000 >>\n");
}

TEST(PdfBody, IsCompressedOnlyForAGain) {
    const struct {
        size_t size;
        bool worth;
    } cases[] = {{30, false}, {100, true}};
    for (const auto& c : cases) {
        const Bytes body(c.size, 'x');
        Bytes out(200);
        // In: the room in out; out: the bytes used. It is therefore set anew before each call.
        size_t length = out.size();
        EXPECT_EQ(compress_stream(out.data(), &length, body.data(), c.size), c.worth);
        // One byte short of the body must be refused, however well the body compresses.
        length = c.size - 1;
        EXPECT_EQ(PDF_convshortstream(body.data(), c.size, out.data(), &length), -1908);
        length = out.size();
        EXPECT_EQ(PDF_convshortstream(body.data(), c.size, out.data(), &length), 0);
        EXPECT_EQ(Bytes(&out[0], &out[length]), body);
    }
}

// ---- Identifiers

TEST(FileId, OneBitOfTimeIsOneBitOfTheIdentifier) {
    uint8_t a[16], b[16];
    nuv_CreateFileID(0x12345678, a, 99);
    for (int bit = 0; bit < 32; ++bit) {
        // The shift binds tighter than the exclusive or, so one bit of the time is flipped. The
        // last argument stays the same, which leaves the time as the only cause of a difference.
        nuv_CreateFileID(0x12345678 ^ 1u << bit, b, 99);
        int changed = 0;
        for (int i = 0; i < 16; ++i)
            changed += std::popcount(static_cast<unsigned>(a[i] ^ b[i]));
        // Exactly one of 128 bits: with none, two times would share an identifier.
        EXPECT_EQ(changed, 1) << "bit " << bit;
    }
}

}  // namespace
}  // namespace nuv
