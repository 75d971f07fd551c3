/*
 * Turns recognized text into PDF and checks it at three levels. Whole documents from pdf_of() are
 * compared with the words of the page, partly by way of outside tools; a test skips itself when
 * test::ask_about() or test::render() gives no answer. Font objects are followed by their
 * references through PdfFile. For the operators, stream_of() calls PDF_DAOFtoTextStream on a bare
 * record, which tests may first change through recognition(). Pixels become points at 0.24 each,
 * so the usual x of 100 appears as 24.00.
 */
#include "writers/pdf/text_layer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

#include "support/ocr_page.h"
#include "support/pdf_file.h"
#include "writers/pdf/fonts.h"
#include "writers/pdf/pdf_writer.h"

namespace nuv {
namespace {

using test::Bytes;
using test::expect_words;
using test::ocr_page;
using test::OcrBlock;
using test::OcrPage;
using test::OcrWord;
using test::PdfFile;

/// Documents of version 1.4, as Simplified Chinese needs.
Bytes pdf_of(std::vector<Bytes> pages, uint32_t control = 0) {
    Bytes buffer(4 << 20);
    int status;
    PdfWriter* writer = PDF_Write_StartEX(nullptr, control, 0, &status);
    EXPECT_EQ(PDF_Write_SetBuffer(writer, buffer.data(), buffer.size()), 0);
    // Must come before the first page.
    EXPECT_EQ(PDF_SetVersion(writer, 4), 0);
    for (Bytes& page : pages) {
        EXPECT_TRUE(nuvpage_valid(page.data(), page.size()));
        EXPECT_EQ(PDF_Write_NUVwSize(writer, page.data(), page.size()), 0);
    }
    uint32_t size = 0;
    EXPECT_EQ(PDF_Write_exEnd(&writer, &size), 0);
    buffer.resize(size);
    return buffer;
}

TEST(TextLayer, HasEachWordWhereItWasScanned) {
    const OcrPage page = ocr_page(test::blocks_of_every_language());
    expect_words(pdf_of({page.with_image()}), page.words);
}

TEST(TextLayer, HasDecimalPointsInEveryLocale) {
    const OcrPage page = ocr_page(test::blocks_of_every_language());
    const Bytes pdf = [&] {
        // Lives only while the PDF is written, so that the comparison runs in the usual locale. A
        // comma in a number would break the operators.
        const test::DecimalComma comma;
        return pdf_of({page.text_only()});
    }();
    // Built only for what its constructor does with the document.
    PdfFile{pdf};
    expect_words(pdf, page.words);
}

TEST(TextLayer, IsInReadingOrder) {
    const OcrPage page = ocr_page(test::blocks_of_every_language());
    // The -raw option keeps the order of the content stream instead of sorting by position, so it
    // shows the order in which the text was written.
    const auto answer = test::ask_about(pdf_of({page.with_image()}), "pdftotext -raw $PDF -");
    if (!answer) GTEST_SKIP();
    std::string found, expected;
    std::istringstream text(*answer);
    // Joins the words without white space, so that only the order of the characters counts, not
    // how the tool splits lines.
    for (std::string word; text >> word;)
        found += word;
    for (const OcrWord& word : page.words)
        expected += word.text;
    EXPECT_EQ(found, expected);
}

TEST(TextLayer, FindsEveryLetterOfTheCodePages) {
    constexpr struct {
        uint8_t language;
        const char* letters;
    } code_pages[] = {
        {16, "ÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏÐÑÒÓÔÕÖØÙÚÛÜÝÞßàáâãäåæçèéêëìíîïðñòóôõöøùúûüýþÿ"},
        {32, "ĄŁĽŚŠŞŤŹŽŻŔÂĂĹĆČĘĚĎĐŃŇÓŐŘŮŰÝŢßąłľśšşťźžżŕâăĺćčęěďđńňóőřůűýţ"},
        {64, "ĄĸŖĨĻŠĒĢŦŽĀÁÅÆĮČĘĖÍĪĐŅŌĶÕØŲÜŨŪßąŗĩļšēģŧŊžŋāáåæįčęėíīđņōķõøųüũū"},
        {80, "ЁАБВГДЕЖЗИЙКЛМНОПРСТУФХЦЧШЩЪЫЬЭЮЯабвгдежзийклмнопрстуфхцчшщъыьэюяё"},
        {112, "ΆΈΉΊΌΎΏΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩΪΫΐάέήίΰαβγδεζηθικλμνξοπρςστυφχψωϊϋόύώ"},
        {144, "ĞİŞğış"},
    };
    std::vector<OcrBlock> blocks;
    std::string expected;
    for (const auto& [language, letters] : code_pages) {
        // One line per code page, 100 pixels apart: 100, 200, 300 and so on. The size of 8 points
        // below keeps the long rows small.
        const int y = 100 + 100 * static_cast<int>(blocks.size());
        blocks.push_back({language, {letters}, 50, y, false, 8});
        expected += std::string(letters) + "\n";
    }
    const auto answer =
        test::ask_about(pdf_of({ocr_page(blocks).text_only()}), "pdftotext -raw $PDF -");
    if (!answer) GTEST_SKIP();
    // pdftotext ends each page with a form feed.
    EXPECT_EQ(*answer, expected + "\f");
}

TEST(TextLayer, ShowsOnlyWithoutAnImage) {
    const OcrPage page = ocr_page({{1, {"Quick"}}});
    const auto pages = test::render(pdf_of({page.with_image(), page.text_only()}), 72);
    if (!pages) GTEST_SKIP();
    const auto has_ink = [](const test::Picture& picture) {
        return std::any_of(picture.pixels.begin(), picture.pixels.end(),
                           [](uint8_t value) { return value < 128; });
    };
    ASSERT_EQ(pages->size(), 2u);
    // Holds only because the scan of with_image() has no dark pixels itself; ink could come from
    // the text alone.
    EXPECT_FALSE(has_ink((*pages)[0]));
    EXPECT_TRUE(has_ink((*pages)[1]));
}

/// The scan lies on its side or head in the file, and the page tells viewers to turn it.
TEST(TextLayer, TurnsWithThePage) {
    const OcrPage upright = ocr_page({{1, {"Quick brown fox"}, 300, 200}});
    for (const uint8_t turn : {1, 2, 3}) {
        SCOPED_TRACE(static_cast<int>(turn));
        Bytes page = upright.with_image();
        page[kNuvHeaderSize + 10] = turn;
        uint8_t* bitmap = &page[get_u32(nuvpage_object_entry(page.data(), 0) + 12)];
        // A quarter turn swaps the sides of the scan, so the bitmap gets the page's height as its
        // width; a half turn keeps them. The words are still expected at their upright places.
        if (turn != 2) {
            put_u16(bitmap + 6, test::kOcrPageHeight);
            put_u16(bitmap + 8, test::kOcrPageWidth);
        }
        expect_words(pdf_of({page}), upright.words);
    }
}

// ---- Fonts

TEST(Fonts, AreWrittenOnce) {
    const Bytes page = ocr_page(test::blocks_of_every_language()).text_only();
    const Bytes pdf = pdf_of({page, page});
    PdfFile{pdf};
    const auto fonts = test::ask_about(pdf, "pdffonts $PDF");
    if (!fonts) GTEST_SKIP();
    constexpr int kHeading = 2;
    // pdffonts prints two lines of heading and then one per font. Two equal pages still give 14,
    // so the second page reuses the fonts of the first.
    EXPECT_EQ(std::count(fonts->begin(), fonts->end(), '\n'), kHeading + 14);
}

TEST(Fonts, OfOneLanguageShareTheirDescendant) {
    const PdfFile pdf(pdf_of({
        ocr_page({{2, {"横"}}}).text_only(),
        ocr_page({{2, {"縦"}, 100, 100, true}}).text_only(),
    }));
    const auto pages = pdf.pages();
    const int horizontal = pdf.reference(pages[0], "/F1 "),
              vertical = pdf.reference(pages[1], "/F2 ");
    ASSERT_TRUE(horizontal && vertical);
    // The descendant is the object right after the horizontal font, and the vertical font, written
    // later, points back to it.
    EXPECT_EQ(pdf.reference(horizontal, "/DescendantFonts [ "), horizontal + 1);
    EXPECT_EQ(pdf.reference(vertical, "/DescendantFonts [ "), horizontal + 1);
    // A reference that is not found is 0: the second page lists only the font it uses.
    EXPECT_EQ(pdf.reference(pages[1], "/F1 "), 0);
}

TEST(Fonts, MapTheirCodesToUnicode) {
    const PdfFile pdf(pdf_of({ocr_page({{80, {"Ж"}}, {144, {"ş"}}}).text_only()}));
    // Follows two references: from the page to the font, and from the font to its map.
    const auto map = [&](const char* font) {
        return pdf.stream(pdf.reference(pdf.reference(pdf.pages()[0], font), "/ToUnicode "));
    };
    // Of the Cyrillic code page only Russian letters; the others stand for those of Latin-1.
    EXPECT_NE(map("/F8 ").find("[\n<0020>\n<0401>\n<00A2>\n"), std::string::npos);
    // The entries follow the codes one by one: 0xAC to 0xAE stand for themselves, 0xAF becomes
    // 040F and 0xB0 becomes 0410.
    EXPECT_NE(map("/F8 ").find("<00AC>\n<00AD>\n<00AE>\n<040F>\n<0410>\n"), std::string::npos);
    // 0131 is the dotless i, which is not in the text: the map covers the font's codes, not just
    // the letters used.
    EXPECT_NE(map("/F14 ").find("<0131>\r\n"), std::string::npos);
}

// ---- Operators

struct Stream {
    int status;
    std::string text;
    uint32_t fonts;
};
Stream stream_of(const Bytes& record, int version = 4, int rotation = 0, uint32_t flags = 0) {
    std::string text(10000, 0);
    // In: the room for the text; out: its length, to which the string is then cut.
    uint32_t size = text.size(), fonts = 0;
    const int status =
        PDF_DAOFtoTextStream(record.data(), text.data(), &size, version, rotation, flags, &fonts);
    text.resize(size);
    return {status, text, fonts};
}

// Points into the record itself, at the data of the first item of its first block, so a test can
// change what was recognized.
uint8_t* recognition(Bytes& record) {
    return item_data(record.data(), first_item(record.data(), daof_entry(record.data(), 0)));
}

TEST(TextStream, GivesLettersInAsianTextTheWidthOnTheScan) {
    const Stream stream = stream_of(ocr_page({{2, {"字AB 字C字字"}}}).record);
    EXPECT_EQ(stream.status, 0);
    EXPECT_EQ(stream.fonts, font_bit(kFontJapanese));
    // A character of 12 points fills its size, a letter or space half of it: "AB " starts at 36
    // and takes 3 * 6, so the next run starts at 54. "C" and the character after it take 6 + 12,
    // from 66 to 84. Each new Tm puts the run back at its place on the scan.
    EXPECT_EQ(stream.text,
              "BT\n3 Tr\n0.00 Tc\n/F1 12.0 Tf\n1 0 0 1 24.00 560.88 Tm\n<8E9A> Tj\n"
              "1 0 0 1 36.00 560.88 Tm\n<414220> Tj\n"
              "1 0 0 1 54.00 560.88 Tm\n<8E9A> Tj\n"
              "1 0 0 1 66.00 560.88 Tm\n<438E9A> Tj\n"
              "1 0 0 1 84.00 560.88 Tm\n<8E9A> Tj\nET\n");
}

TEST(TextStream, WidensLettersByHalfAtMost) {
    Bytes record = ocr_page({{1, {"ab"}}}).record;
    put_u16(recognition_characters(recognition(record)) + 4, 1000);
    // The first letter's changed value asks for far more, but the size stops at 12 * 1.5 = 18.
    EXPECT_NE(stream_of(record).text.find("/F3 18.0 Tf"), std::string::npos);
}

TEST(TextStream, MeasuresVeryWideWords) {
    // 2000 points high, 13832 pixels wide.
    const Bytes record = ocr_page({{1, {"mm"}, 0, 100, false, 2000}}).record;
    // 13832 pixels are 3319.68 points. The size is fitted to that width, hence 1993 and not the
    // nominal 2000.
    EXPECT_NE(stream_of(record).text.find("/F3 1993.0 Tf"), std::string::npos);
}

TEST(TextStream, KeepsTheSizeOfLettersInVerticalText) {
    // The x of 30.00 is 24 plus half of 12, the middle of the column. Each letter gets its own
    // position, a full 12 points below the last, instead of half as in horizontal text.
    EXPECT_EQ(stream_of(ocr_page({{3, {"中AB"}, 100, 100, true}}).record).text,
              "BT\n3 Tr\n-0.00 Tc\n/F5 12.0 Tf\n1 0 0 1 30.00 571.44 Tm\n<D6D0> Tj\n"
              "1 0 0 1 30.00 559.44 Tm\n<41> Tj\n1 0 0 1 30.00 547.44 Tm\n<42> Tj\nET\n");
}

TEST(TextStream, SpacesVerticalLinesDownward) {
    Bytes record = ocr_page({{2, {"縦"}, 100, 100, true}}).record;
    for (const auto& [pixels, operand] :
         {std::pair{1, "\n-1.92 Tc\n"}, std::pair{-1, "\n1.92 Tc\n"}}) {
        // In vertical writing a negative Tc moves characters apart, so the sign is turned round.
        // The -1 is stored as 0xFFFF and has to be read back as signed.
        put_u16(recognition_line(recognition(record), 0) + 4, pixels);
        EXPECT_NE(stream_of(record).text.find(operand), std::string::npos) << operand;
    }
}

TEST(TextStream, TakesAnotherCandidateForBig5Extensions) {
    Bytes record = ocr_page({{4, {"中"}}}).record;
    // The code lies directly behind the character's fixed part.
    put_u16(recognition_characters(recognition(record)) + kRecognitionCharacterSize, 0xFA40);
    // Without another one it becomes a space.
    EXPECT_NE(stream_of(record).text.find("<20> Tj"), std::string::npos);
}

TEST(TextStream, ColoursVisibleText) {
    const std::string text =
        stream_of(ocr_page({{1, {"a"}}}).record, 4, 0, kTextVisible | kTextRed).text;
    // The q and the Q at the end confine the colour to this text. Mode 0 fills the letters, where
    // the invisible layer has mode 3.
    EXPECT_EQ(text.rfind("q 1 0 0 rg\nBT\n0 Tr\n", 0), 0u);
    EXPECT_TRUE(text.ends_with("ET\nQ\n"));
}

TEST(TextStream, RefusesWhatItCannotWrite) {
    Bytes chinese = ocr_page({{3, {"中"}}}).record;
    EXPECT_EQ(stream_of(chinese, 3).status, NUV_ERR_W_PDF_VERSION);
    EXPECT_EQ(stream_of(chinese, 5).status, NUV_ERR_W_ARGUMENT);
    EXPECT_EQ(stream_of(chinese, 4, 45).status, NUV_ERR_W_ARGUMENT);
    // Changes the record for good, so this check has to come last.
    put_u16(&chinese[10], 0);  // its resolution
    EXPECT_EQ(stream_of(chinese).status, NUV_ERR_W_PAGE);
}

TEST(PlainText, HasJapaneseAndWesternText) {
    const OcrPage page = ocr_page({{1, {"Caf\u00E9"}}, {2, {"字A"}}, {5, {"로"}}});
    const PdfFile pdf(pdf_of({page.text_only()}, NUV_PDF_PLAIN_TEXT));
    // The Japanese literal is split because an "A" right after \x9A would be read as a further hex
    // digit. The Korean block leaves no trace, not even a line of its own.
    EXPECT_EQ(pdf.stream(pdf.reference(pdf.pages()[0], "/Subtype ")),
              "Caf\xE9\n\x8E\x9A"
              "A\n");

    char text[8];
    uint32_t size = sizeof text;
    const Bytes korean = ocr_page({{5, {"로"}}}).record;
    EXPECT_EQ(PDF_DAOFtoPlaneTextStream(korean.data(), text, &size), 0);
    // A record with Korean text alone still succeeds and yields just the line end.
    EXPECT_EQ(std::string(text, size), "\n");
}

}  // namespace
}  // namespace nuv
