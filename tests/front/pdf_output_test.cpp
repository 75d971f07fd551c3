// PDF documents made the way a host makes them.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "nuv.h"
#include "support/pdf_file.h"

namespace nuv {
namespace {

using test::Bytes;
using test::PdfFile;

constexpr int kBlock = 45, kColumns = 4, kRows = 3;  // no whole byte in a bilevel row
constexpr int kWidth = kBlock * kColumns, kHeight = kBlock * kRows;

struct Colour {
    int red, green, blue;
};

/// A page of 4 x 3 squares, each in one colour: large enough to tell that it's the right way up and
/// in its place, however a viewer smooths it.
struct Squares {
    // Rows are rounded up to whole bytes and not padded further: 180 pixels of one bit take (180 +
    // 7) / 8 = 23 bytes, or 3105 for the page. The image keeps bare pointers into this object's
    // vectors, so a copied Squares would still point into the one it came from.
    Squares(uint32_t type, int bits)
        : pixels(static_cast<size_t>((kWidth * bits + 7) / 8 * kHeight)),
          image{pixels.data(), (kWidth * bits + 7) / 8, kWidth, kHeight, 300, 300, type, 0,
                nullptr} {
        if (type == NUV_IMAGE_PALETTE4 || type == NUV_IMAGE_PALETTE8)
            image.palette = palette.data();
        if (type == NUV_IMAGE_PALETTE4) image.palette_count = 12;
        for (uint32_t i = 0; i < 12; ++i) {
            const Colour c = colour(i);
            palette[4 * i] = c.blue;
            palette[4 * i + 1] = c.green;
            palette[4 * i + 2] = c.red;
        }
        for (int y = 0; y < kHeight; ++y) {
            uint8_t* row = &pixels[static_cast<size_t>(y * image.bytes_per_line)];
            // Squares count from the top left, row by row: x = 100, y = 50 lies in row 1 and
            // column 2, which is square 1 * 4 + 2 = 6.
            for (int x = 0; x < kWidth; ++x)
                set(row, x, bits, y / kBlock * kColumns + x / kBlock);
        }
    }

    // Writes one pixel in the layout of the type. The packed formats OR their bits in, so they
    // rely on the zeros the vector starts with and on meeting a pixel once.
    void set(uint8_t* row, int x, int bits, int square) const {
        const Colour c = colour(square);
        if (bits == 1) {
            // A set bit is black, and the leftmost pixel has the highest bit: x = 10 goes to byte
            // 1, shifted by 7 - 2 = 5.
            row[x / 8] |= (c.red == 0) << (7 - x % 8);
        } else if (bits == 4) {
            row[x / 2] |= square << (x % 2 ? 0 : 4);
        } else if (image.type == NUV_IMAGE_GRAY) {
            // Has to come before the 8-bit case: gray has 8 bits as well, but stores the level
            // itself and not a palette index.
            row[x] = c.red;
        } else if (bits == 8) {
            row[x] = square;
        } else {
            row[3 * x] = c.blue;
            row[3 * x + 1] = c.green;
            row[3 * x + 2] = c.red;
        }
    }

    // The constructor paints with these colours and expect_shown compares with them. Black falls
    // on squares 0, 3, 6 and 9, a pattern that changes when the page is mirrored or turned upside
    // down. In colour, square 7 is 140, 115, 200.
    Colour colour(int square) const {
        const int step = square * 20;
        switch (image.type) {
            case NUV_IMAGE_BILEVEL:
                return square % 3 ? Colour{255, 255, 255} : Colour{0, 0, 0};
            case NUV_IMAGE_GRAY:
                return {step, step, step};
            default:
                return {step, 255 - step, square % 2 * 200};
        }
    }

    // Declared ahead of the image, because members are initialised in this order and the image
    // takes the address of the pixels.
    Bytes palette = Bytes(1024), pixels;
    TBM image;
};

// Looks at the middle of each square, 22 pixels from its edges, so a blurred border or a size off
// by one does no harm. Square 6 is read at x = 2 * 45 + 22 = 112 and y = 45 + 22 = 67. The picture
// has red first, unlike the blue-first image.
void expect_shown(const Squares& page, const test::Picture& picture) {
    EXPECT_NEAR(picture.width, kWidth, 1);
    EXPECT_NEAR(picture.height, kHeight, 1);
    for (int i = 0; i < 12; ++i) {
        const int x = i % kColumns * kBlock + kBlock / 2, y = i / kColumns * kBlock + kBlock / 2;
        const uint8_t* shown = &picture.pixels.at(3 * static_cast<size_t>(y * picture.width + x));
        const Colour colour = page.colour(i);
        constexpr int kJpegError = 6;
        EXPECT_NEAR(shown[0], colour.red, kJpegError) << "square " << i;
        EXPECT_NEAR(shown[1], colour.green, kJpegError) << "square " << i;
        EXPECT_NEAR(shown[2], colour.blue, kJpegError) << "square " << i;
    }
}

class PdfOutput : public ::testing::Test {
  protected:
    void SetUp() override { ASSERT_GE(NUVC_modeset(NUV_PAGE_IMAGE, 0), 0); }
    // The result is ignored, since a test may have closed its document already. Removing a file
    // that was never made is no error either.
    void TearDown() override {
        NUVC_close();
        std::filesystem::remove(path);
    }
    static void set_control(uint32_t control) {
        const NuvSubPdf settings = {1, sizeof(NuvSubPdf), control, nullptr, nullptr};
        ASSERT_EQ(NUVC_submodeset(NUV_SUB_PDF, &settings), 0);
    }
    static int add_page() {
        Squares page(NUV_IMAGE_BILEVEL, 1);
        return NUVC_spmake(&page.image, nullptr);
    }

    const std::string path = ::testing::TempDir() + "nuv_" + std::to_string(getpid()) + ".pdf";
};

TEST_F(PdfOutput, ShowsEveryKindOfImage) {
    const test::DecimalComma comma;
    const struct {
        uint32_t type;
        int bits;
    } types[] = {{NUV_IMAGE_BILEVEL, 1},
                 {NUV_IMAGE_GRAY, 8},
                 {NUV_IMAGE_PALETTE4, 4},
                 {NUV_IMAGE_PALETTE8, 8},
                 {NUV_IMAGE_COLOUR, 24}};
    std::vector<Squares> pages;
    pages.reserve(20);
    ASSERT_EQ(NUVC_exopen(path.c_str(), 0, 0), 0);
    for (const uint32_t compression : {0, 2, 7}) {
        const NuvSubValues set = {1, 8, {compression, 0, 0}};
        ASSERT_EQ(NUVC_submodeset(NUV_SUB_COMPRESSION, &set), 0);
        for (const auto& [type, bits] : types) {
            pages.emplace_back(type, bits);
            TBM copy = pages.back().image;
            Bytes pixels = pages.back().pixels;  // the library may change them
            copy.data = pixels.data();
            ASSERT_EQ(NUVC_spmake(&copy, nullptr), 0);
        }
    }
    ASSERT_EQ(NUVC_close(), 0);

    const Bytes file = test::read_file(path);
    const PdfFile pdf(file);
    ASSERT_EQ(pdf.pages().size(), pages.size());
    // 180 pixels at 300 dpi are 180 * 72 / 300 = 43.2 points, and 135 are 32.4.
    EXPECT_NE(pdf.object(pdf.pages()[0]).find("/MediaBox [ 0 0 43.20 32.40 ]"), std::string::npos);

    // At the images' own 300 dpi one rendered pixel stands for one source pixel, so expect_shown
    // can use the original coordinates.
    const auto shown = test::render(file, 300);
    if (!shown) GTEST_SKIP() << "needs pdftoppm";
    ASSERT_EQ(shown->size(), pages.size());
    for (size_t i = 0; i < pages.size(); ++i) {
        SCOPED_TRACE("page " + std::to_string(i + 1));
        expect_shown(pages[i], (*shown)[i]);
    }
}

TEST_F(PdfOutput, GoesOnFromOneOutputToTheNext) {
    Bytes buffer(20000), whole;
    uint32_t size = 0;
    ASSERT_EQ(NUVC_exopen(".pdf", 0, 0), 0);
    ASSERT_EQ(NUVC_setoutputmem(buffer.data(), buffer.size()), 0);
    ASSERT_EQ(add_page(), 0);

    // Refused outputs change nothing.
    EXPECT_EQ(NUVC_setoutputfile(path.c_str()), NUV_ERR_W_ORDER);
    // An output is open here, yet the answer is about the argument and not the order, so arguments
    // are looked at first.
    EXPECT_EQ(NUVC_setoutputmem(buffer.data(), 0), NUV_ERR_W_ARGUMENT);
    EXPECT_EQ(NUVC_setoutputfile(nullptr), NUV_ERR_W_ARGUMENT);
    // With 0 the output ends and the document stays open for the next one; with 1, as below, the
    // document ends too.
    ASSERT_EQ(NUVC_termoutput(&size, 0), 0);
    whole.assign(buffer.begin(), buffer.begin() + size);
    EXPECT_EQ(NUVC_termoutput(&size, 1), NUV_ERR_W_ARGUMENT) << "no output to end the document in";

    ASSERT_EQ(NUVC_setoutputfile(path.c_str()), 0);
    ASSERT_EQ(add_page(), 0);
    uint32_t so_far = 0;
    EXPECT_EQ(NUVC_getFileSize(&so_far), 0);
    ASSERT_EQ(NUVC_termoutput(&size, 1), 0);
    EXPECT_GT(size, so_far);
    const Bytes second = test::read_file(path);
    // The size counts this output alone, without the part that went to memory.
    EXPECT_EQ(second.size(), size);
    whole.insert(whole.end(), second.begin(), second.end());
    EXPECT_EQ(PdfFile(whole).pages().size(), 2u);

    // The next output begins a new document.
    ASSERT_EQ(NUVC_setoutputmem(buffer.data(), buffer.size()), 0);
    ASSERT_EQ(add_page(), 0);
    ASSERT_EQ(NUVC_exclose(&size), 0);
    EXPECT_EQ(PdfFile(Bytes(buffer.begin(), buffer.begin() + size)).pages().size(), 1u);
}

TEST_F(PdfOutput, IsCompleteAfterEveryPageWhenIncremental) {
    uint32_t size = 0;
    ASSERT_EQ(NUVC_exopen(path.c_str(), 0, 0), 0);
    set_control(NUV_PDF_INCREMENTAL);
    for (int pages = 1; pages <= 3; ++pages) {
        ASSERT_EQ(add_page(), 0);
        ASSERT_EQ(NUVC_getFileSize(&size), 0);
        const Bytes file = test::read_file(path);
        // The document is still open while its file is read, so a finished page may not wait in a
        // buffer: what the library counts must be in the file already.
        ASSERT_EQ(file.size(), size);
        const PdfFile pdf(file);
        EXPECT_EQ(pdf.pages().size(), static_cast<size_t>(pages));
        EXPECT_EQ(pdf.sections(), pages);
    }
    uint32_t final_size = 0;
    ASSERT_EQ(NUVC_exclose(&final_size), 0);
    EXPECT_EQ(final_size, size) << "nothing was left to write";
}

TEST_F(PdfOutput, CarriesItsSettings) {
    ASSERT_EQ(NUVC_exopen(path.c_str(), 0, 0), 0);
    set_control(NUV_PDF_HIDE_TOOLBAR | NUV_PDF_HIDE_WINDOW_UI | NUV_PDF_NAME_IMAGES);
    // The limit of 127 counts characters as the host passes them; escaped, these take 254 in the
    // file.
    const std::string longest(127, '('), too_long(128, 'x');
    EXPECT_EQ(NUVC_PDFcreator(longest.c_str(), "a\\b\r\n"), 0);
    // A refused call must leave the earlier creator and producer alone, as both are looked for
    // below.
    EXPECT_EQ(NUVC_PDFcreator(too_long.c_str(), nullptr), NUV_ERR_W_TOO_LONG);
    EXPECT_EQ(NUVC_PDFpassword("secret", 0, 0, 0), NUV_ERR_W_ARGUMENT);
    EXPECT_EQ(NUVC_PDFpassword(nullptr, 0, 0, 0), 0);

    const Bytes gray(106 * 106, 0x77);
    const auto thumbnail = [&](int32_t side) {
        return NUVC_PDFthumbnail(gray.data(), side * side, side, side, 0, 0);
    };
    // The sides multiply to 2^62 - 2^32 + 1, whose low 32 bits are 1. In 32-bit arithmetic that
    // would seem to fit into 9 bytes, so the check needs a wider type.
    EXPECT_EQ(NUVC_PDFthumbnail(gray.data(), 9, INT32_MAX, INT32_MAX, 1, 0), NUV_ERR_W_ARGUMENT);
    // The call claims 107 * 107 = 11449 bytes where gray has 11236, so the refusal has to come
    // before a pixel is read.
    EXPECT_EQ(thumbnail(107), NUV_ERR_W_ARGUMENT);
    EXPECT_EQ(thumbnail(106), 0);
    // Accepted, but without effect: the stream compared below is still the one of 106 by 106.
    EXPECT_EQ(thumbnail(5), 0) << "the page has one already";
    EXPECT_EQ(NUVC_termoutput(nullptr, 1), NUV_ERR_W_ORDER) << "the thumbnail waits for its page";
    ASSERT_EQ(add_page(), 0);
    ASSERT_EQ(add_page(), 0);
    ASSERT_EQ(NUVC_close(), 0);

    const PdfFile pdf(test::read_file(path));
    std::string creator;
    for (int i = 0; i < 127; ++i)
        creator += "\\(";
    EXPECT_NE(pdf.object(1).find("/Creator (" + creator + ")\n"), std::string::npos);
    EXPECT_NE(pdf.object(1).find("/Producer (a\\\\b\\r\\n)\n"), std::string::npos);
    EXPECT_NE(pdf.object(2).find("<< \n/HideToolbar true\n/HideWindowUI true\n>>"),
              std::string::npos);
    const std::vector<int> pages = pdf.pages();
    EXPECT_EQ(pdf.stream(pdf.reference(pages[0], "/Thumb ")),
              std::string(gray.begin(), gray.end()));
    EXPECT_EQ(pdf.reference(pages[1], "/Thumb "), 0);
    EXPECT_NE(pdf.object(5).find("/Name /Obj5 "), std::string::npos);
}

TEST_F(PdfOutput, LeavesOutAThumbnailThatDoesNotFit) {
    Bytes buffer(8000);
    const Bytes gray(100 * 100, 0x77);
    uint32_t size = 0;
    ASSERT_EQ(NUVC_exopen(".pdf", 0, 0), 0);
    ASSERT_EQ(NUVC_setoutputmem(buffer.data(), buffer.size()), 0);
    // The thumbnail's 10000 bytes can't go into 8000. Unlike a page that doesn't fit, it leaves
    // the document open, and the second round shows the same once a page is stored.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(NUVC_PDFthumbnail(gray.data(), gray.size(), 100, 100, 0, 0), NUV_ERR_W_FULL);
        ASSERT_EQ(add_page(), 0);
    }
    ASSERT_EQ(NUVC_exclose(&size), 0);
    const PdfFile pdf(Bytes(buffer.begin(), buffer.begin() + size));
    ASSERT_EQ(pdf.pages().size(), 2u);
    EXPECT_EQ(pdf.reference(pdf.pages()[0], "/Thumb "), 0);
}

TEST_F(PdfOutput, TellsTheLocalTime) {
    // POSIX zones count westward, so their sign is the reverse of the one in the PDF: AAA-9 lies
    // nine hours east and becomes +09'00'.
    const struct {
        const char *zone, *end;
    } cases[] = {{"UTC0", "Z00'00')\n"}, {"AAA-9", "+09'00')\n"}, {"BBB3:30", "-03'30')\n"}};
    for (const auto& c : cases) {
        setenv("TZ", c.zone, 1);
        ASSERT_EQ(NUVC_exopen(path.c_str(), 0, 0), 0);
        ASSERT_EQ(add_page(), 0);
        ASSERT_EQ(NUVC_close(), 0);
        const std::string info = PdfFile(test::read_file(path)).object(1);
        const size_t date = info.find("/CreationDate (D:");
        ASSERT_NE(date, std::string::npos);
        // 17 is the length of the text searched for and 14 that of the digits from year to second;
        // the zone follows them.
        EXPECT_EQ(info.compare(date + 17 + 14, std::strlen(c.end), c.end), 0) << info;
    }
    unsetenv("TZ");
}

TEST_F(PdfOutput, AFailureEndsTheDocument) {
    Bytes buffer(1000);
    ASSERT_EQ(NUVC_exopen(".pdf", 0, 0), 0);
    EXPECT_EQ(NUVC_close(), NUV_ERR_PDF) << "there was no output";

    ASSERT_EQ(NUVC_exopen(path.c_str(), 0, 0), 0);
    EXPECT_EQ(NUVC_close(), NUV_ERR_W_EMPTY);

    ASSERT_EQ(NUVC_exopen(".pdf", NUV_OPT_WRITER_CODES, 0), 0);
    // 700 bytes are too few for the page, and that failure closes the document at once, so the
    // host's own close finds none.
    ASSERT_EQ(NUVC_setoutputmem(buffer.data(), 700), 0);
    EXPECT_EQ(add_page(), NUV_ERR_W_FULL);
    EXPECT_EQ(NUVC_close(), NUV_ERR_STATE) << "it is closed";

    // A small document waits in a buffer until it is closed.
    ASSERT_EQ(NUVC_exopen(".pdf", NUV_OPT_WRITER_CODES, 0), 0);
    // On Linux this device opens like a file but fails writes as a full disk does, so the error
    // comes when the buffer is written out.
    ASSERT_EQ(NUVC_setoutputfile("/dev/full"), 0);
    ASSERT_EQ(add_page(), 0);
    EXPECT_EQ(NUVC_close(), NUV_ERR_W_FILE);
}

TEST(FileId, GivesNewDigitsEachTime) {
    std::string a(33, '#'), b = a;
    EXPECT_EQ(NUVE_createFileID(0, nullptr), NUV_ERR_ARGUMENT);
    ASSERT_EQ(NUVE_createFileID(1000000000, a.data()), 0);
    ASSERT_EQ(NUVE_createFileID(1000000000, b.data()), 0);
    EXPECT_NE(a, b);
    // 32 digits and a closing zero fill the 33 characters; the search stops at the zero, which
    // isn't among the digits.
    EXPECT_EQ(a.find_first_not_of("0123456789abcdef"), 32u);
    EXPECT_EQ(a[32], '\0');
}

}  // namespace
}  // namespace nuv
