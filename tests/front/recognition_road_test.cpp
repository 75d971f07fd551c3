// Whole pages with the test engines: from a scanned JPEG to searchable documents.
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <sstream>

#include "nuv.h"
#include "support/folders.h"
#include "support/letter_page.h"
#include "support/pdf_file.h"
#include "support/plugin.h"

namespace nuv {
namespace {

using test::Bytes;
using test::LetterPage;
using test::OcrWord;
using test::Plugin;
namespace fs = std::filesystem;

constexpr double kDegree = 3.14159265358979 / 180;
constexpr uint32_t kAllCorrections = NUV_OPT_OCR | NUV_OPT_DESKEW | NUV_OPT_ROTATE;

const std::vector<std::string> kFirst = {
    "Pages that were laid on the glass without",    "much care lie there on their side and are",
    "somewhat askew. The library turns them round", "and makes their lines run level again.",
    "Nobody who reads the document will know how",  "they came in, for every line begins where",
    "the one above begins, and the margins are",    "straight.",
};
const std::vector<std::string> kSecond = {
    "All the text is found as though they had",   "been laid down with patience. Each word",
    "stands in its own place, and who looks for", "one will find that marked there. Whoever",
    "copies sentences gets their words in the",   "order in which they are read, down to the",
    "last line of the last paragraph, and then",  "the next page.",
};

class RecognitionRoad : public ::testing::Test {
  protected:
    // This mode stays in force until a test sets another, which the tests of other page types do
    // before they open a document.
    void SetUp() override {
        fs::create_directories(folder_);
        ASSERT_GE(NUVC_modeset(NUV_PAGE_IMAGE, NUV_LANG_ENGLISH), 0);
    }
    // Closes before the folder goes, as a test may leave a document open. The result is ignored,
    // since there may be none.
    void TearDown() override {
        NUVC_close();
        fs::remove_all(folder_);
    }
    std::string path(const std::string& name) const { return folder_ / name; }
    std::string text_of(const std::string& name) const {
        const Bytes file = test::read_file(path(name));
        return {file.begin(), file.end()};
    }

    const fs::path folder_ = fs::path(::testing::TempDir()) / ("road" + std::to_string(getpid()));
};

/// A5 with two paragraphs in its upper half.
LetterPage two_paragraphs() {
    LetterPage page(1748, 2480);
    // write returns the box of what it wrote, so the second paragraph begins at 200 + height + 80,
    // which leaves 80 pixels between the two.
    page.write(kSecond, 200, page.write(kFirst, 200, 200).height + 280);
    return page;
}

/// As a scanner delivers a page that must be turned by `direction` and straightened by `skew`.
void scan(LetterPage page, int direction, double skew, const std::string& path) {
    const TBM upright = page.gray();
    TBM scanned{};
    // Applies the opposite of the correction expected later: a page that must be turned by 90 is
    // turned by 270 here. The remainder keeps 0 at 0 instead of 360.
    ASSERT_EQ(NUVF_spcorrect(&upright, &scanned, (360 - direction) % 360, -skew), 0);
    ASSERT_EQ(NUVF_spJPEGencode(&scanned, path.c_str(), 80, nullptr), 0);
    NUVF_spfreeimage(&scanned);
}

// Ends each word with one space, just as words_in does, so the two strings can be compared: line
// breaks and spacing drop out, the order of the words stays.
std::string joined(const std::vector<OcrWord>& words) {
    std::string text;
    for (const OcrWord& word : words)
        text += word.text + " ";
    return text;
}

/// The words of a document in its own order.
std::string words_in(const std::string& text) {
    std::istringstream in(text);
    std::string out, word;
    while (in >> word)
        out += word + " ";
    return out;
}

// Hands the words to expect_words, then compares the order of the whole text. With -raw, pdftotext
// keeps the order of the content stream instead of restoring the layout, so a paragraph written
// out of turn shows up. Where ask_about gives nothing, that second comparison is left out.
void expect_searchable(const Bytes& pdf, const std::vector<OcrWord>& words) {
    const test::PdfFile file(pdf);
    test::expect_words(pdf, words, 4);
    if (const auto text = test::ask_about(pdf, "pdftotext -raw $PDF -")) {
        EXPECT_EQ(words_in(*text), joined(words));
    }
}

TEST_F(RecognitionRoad, ATurnedAndSkewedPageBecomesSearchable) {
    // The plugins live as long as the test body, so they are there when the documents open and go
    // after the last one is closed.
    const Plugin european("european"), detector("direction");
    const LetterPage page = two_paragraphs();
    for (const int direction : {90, 180, 270}) {
        SCOPED_TRACE(direction);
        scan(page, direction, 2 * kDegree, path("scan.jpg"));
        ASSERT_EQ(NUVC_exopen(path("page.pdf").c_str(), kAllCorrections, 0), 0);
        ASSERT_EQ(NUVC_addimage(path("scan.jpg").c_str()), 0);
        ASSERT_EQ(NUVC_close(), 0);
        // These are the words of the upright page and not of the scan, so the text must fit the
        // page as the corrections leave it.
        expect_searchable(test::read_file(path("page.pdf")), page.words());
    }
}

TEST_F(RecognitionRoad, TheSameTextInEveryOutput) {
    const Plugin european("european"), detector("direction");
    const LetterPage page = two_paragraphs();
    scan(page, 90, 2 * kDegree, path("scan.jpg"));
    for (const char* name : {"page.txt", "page.nuv"}) {
        ASSERT_EQ(NUVC_exopen(path(name).c_str(), kAllCorrections, 0), 0);
        // The record holds a bare pointer to this text, so the string has to outlive the calls
        // that use it.
        const std::string extra = path("extra.txt");
        const NuvSubPath record{1, sizeof(NuvSubPath), 0, extra.c_str()};
        ASSERT_EQ(NUVC_submodeset(NUV_SUB_EXTRA_TEXT_FILE, &record), 0);
        ASSERT_EQ(NUVC_addimage(path("scan.jpg").c_str()), 0);
        ASSERT_EQ(NUVC_close(), 0);
        // Both rounds use the same extra file and find the text in it once, so the second document
        // replaces the file and doesn't append to it.
        EXPECT_EQ(words_in(text_of("extra.txt")), joined(page.words()));
    }
    EXPECT_EQ(words_in(text_of("page.txt")), joined(page.words()));

    // Opened without OCR or corrections, so the words and their places must come from what
    // page.nuv has stored.
    ASSERT_EQ(NUVC_exopen(path("page.pdf").c_str(), 0, 0), 0);
    ASSERT_EQ(NUVC_addimage(path("page.nuv").c_str()), 0);
    ASSERT_EQ(NUVC_close(), 0);
    expect_searchable(test::read_file(path("page.pdf")), page.words());
}

TEST_F(RecognitionRoad, ALayerPageIsSearchableToo) {
    const Plugin european("european");
    LetterPage page = two_paragraphs();
    const TBM image = page.gray();
    // Replaces the mode from SetUp before the document opens. OCR is the one option used, so no
    // direction plugin has to be loaded.
    ASSERT_GE(NUVC_modeset(NUV_PAGE_LAYERS, NUV_LANG_ENGLISH), 0);
    ASSERT_EQ(NUVC_exopen(path("page.pdf").c_str(), NUV_OPT_OCR, 0), 0);
    ASSERT_EQ(NUVC_spmake(&image, nullptr), 0);
    ASSERT_EQ(NUVC_close(), 0);
    expect_searchable(test::read_file(path("page.pdf")), page.words());
}

TEST_F(RecognitionRoad, TextIsReadAsItLiesWhenTheDirectionStaysUnknown) {
    const Plugin european("european"), detector("direction");
    // With this answer the detector settles no direction. The page is upright in both forms, so
    // the text is right if nothing is turned.
    detector->answer = 5;
    LetterPage page = two_paragraphs();
    const TBM image = page.gray();
    scan(page, 0, 0, path("scan.jpg"));
    ASSERT_EQ(NUVC_setNUVTYPE(NUV_PAGE_TEXT), 0);
    for (const char* name : {"page.txt", "page.nuv"}) {
        ASSERT_EQ(NUVC_exopen(path(name).c_str(), kAllCorrections, 0), 0);
        // The same page comes in once from memory and once as a JPEG, which is why its words are
        // expected twice below.
        ASSERT_EQ(NUVC_spmake(&image, nullptr), 0);
        ASSERT_EQ(NUVC_addimage(path("scan.jpg").c_str()), 0);
        ASSERT_EQ(NUVC_close(), 0);
    }
    // Without options nothing is recognised anew: this text is the one kept in page.nuv.
    ASSERT_EQ(NUVC_exopen(path("stored.txt").c_str(), 0, 0), 0);
    ASSERT_EQ(NUVC_addimage(path("page.nuv").c_str()), 0);
    ASSERT_EQ(NUVC_close(), 0);
    for (const char* name : {"page.txt", "stored.txt"})
        EXPECT_EQ(words_in(text_of(name)), joined(page.words()) + joined(page.words())) << name;
    detector->answer = 0;
}

// Where nothing but the text is stored, its loss is told.
TEST_F(RecognitionRoad, LostTextIsToldWhereNothingElseIsStored) {
    const Plugin european("european");
    LetterPage page = two_paragraphs();
    const TBM image = page.gray();
    // A PDF with the page image still shows the words when OCR fails, so that case expects 0. The
    // other two have no picture to fall back on and expect the warning.
    const struct {
        const char* name;
        uint32_t type;
        int lost;
    } cases[] = {{"page.txt", NUV_PAGE_IMAGE, NUV_WARN_NO_TEXT},
                 {"page.pdf", NUV_PAGE_TEXT, NUV_WARN_NO_TEXT},
                 {"page.pdf", NUV_PAGE_IMAGE, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.name) + std::to_string(c.type));
        ASSERT_EQ(NUVC_modeset(c.type, NUV_LANG_ENGLISH), 0);
        ASSERT_EQ(NUVC_exopen(path(c.name).c_str(), NUV_OPT_OCR, 0), 0);
        EXPECT_EQ(NUVC_spmake(&image, nullptr), 0);
        // Makes recognition fail for the second page alone. The close still gives 0, so the loss
        // is told with the page it concerns and not again at the end.
        european->answer = 1;
        EXPECT_EQ(NUVC_spmake(&image, nullptr), c.lost);
        european->answer = 0;
        EXPECT_EQ(NUVC_close(), 0);
    }
}

// The page itself loses nothing by it.
TEST_F(RecognitionRoad, AnExtraTextFileThatFailsIsReportedOnce) {
    const Plugin european("european");
    LetterPage page = two_paragraphs();
    const TBM image = page.gray();
    // Linux opens this device but fails what is written to it for lack of space. The null path in
    // the other record switches the extra file off.
    const NuvSubPath full{1, sizeof(NuvSubPath), 0, "/dev/full"},
        none{1, sizeof(NuvSubPath), 0, nullptr};
    // Whichever call ends the extra file tells of the failure. If the host ends it, that call
    // gives NUV_WARN_SUBOPTION and the close gives 0; otherwise the close gives NUV_ERR_TEXT. The
    // PDF must be complete both ways.
    for (const bool ended_by_host : {false, true}) {
        ASSERT_EQ(NUVC_exopen(path("page.pdf").c_str(), NUV_OPT_OCR, 0), 0);
        ASSERT_EQ(NUVC_submodeset(NUV_SUB_EXTRA_TEXT_FILE, &full), 0);
        ASSERT_EQ(NUVC_spmake(&image, nullptr), 0);
        if (ended_by_host) {
            EXPECT_EQ(NUVC_submodeset(NUV_SUB_EXTRA_TEXT_FILE, &none), NUV_WARN_SUBOPTION);
        }
        EXPECT_EQ(NUVC_close(), ended_by_host ? 0 : NUV_ERR_TEXT);
        expect_searchable(test::read_file(path("page.pdf")), page.words());
    }
}

TEST_F(RecognitionRoad, AnExtraTextFileEndsWithItsMode) {
    const Plugin european("european");
    LetterPage page = two_paragraphs();
    const TBM image = page.gray();
    const NuvSubPath full{1, sizeof(NuvSubPath), 0, "/dev/full"};
    ASSERT_EQ(NUVC_submodeset(NUV_SUB_EXTRA_TEXT_FILE, &full), 0);
    // Setting the mode drops the extra file set just before. Had it stayed, the close would give
    // NUV_ERR_TEXT, as in the test above.
    ASSERT_GE(NUVC_modeset(NUV_PAGE_IMAGE, NUV_LANG_ENGLISH), 0);
    ASSERT_EQ(NUVC_exopen(path("page.pdf").c_str(), NUV_OPT_OCR, 0), 0);
    ASSERT_EQ(NUVC_spmake(&image, nullptr), 0);
    EXPECT_EQ(NUVC_close(), 0);
}

TEST_F(RecognitionRoad, OneFileIsNeverOutputAndExtraTextAtOnce) {
    const Plugin european("european");
    // One file in two spellings, so comparing the strings as they are wouldn't notice the clash.
    const std::string output = path("page.pdf"), spelt = path("./page.pdf");
    const NuvSubPath extra{1, sizeof(NuvSubPath), 0, spelt.c_str()};
    ASSERT_EQ(NUVC_exopen(output.c_str(), NUV_OPT_OCR, 0), 0);
    EXPECT_EQ(NUVC_submodeset(NUV_SUB_EXTRA_TEXT_FILE, &extra), NUV_WARN_SUBOPTION);
    EXPECT_EQ(NUVC_close(), NUV_ERR_W_EMPTY);
    // Now the other way round: the extra file comes first and stays set, so the clash must be
    // noticed by the opening, and by the later call that names an output for a bare extension.
    ASSERT_EQ(NUVC_submodeset(NUV_SUB_EXTRA_TEXT_FILE, &extra), 0);
    EXPECT_EQ(NUVC_exopen(output.c_str(), NUV_OPT_OCR, 0), NUV_ERR_ARGUMENT);
    ASSERT_EQ(NUVC_exopen(".pdf", NUV_OPT_OCR, 0), 0);
    EXPECT_EQ(NUVC_setoutputfile(output.c_str()), NUV_ERR_W_ARGUMENT);
}

// Light text on a dark ground is only found where each block is binarised by itself.
TEST_F(RecognitionRoad, TheSecondPassReadsReversedText) {
    const Plugin european("european");
    // In its place, be it the last paragraph or the first.
    for (const AreaRect& box : {AreaRect{150, 835, 1448, 800}, {150, 150, 1448, 685}}) {
        // The two boxes meet between the paragraphs, at y = 150 + 685 = 835, so one paragraph is
        // reversed and the other stays dark on light. A new page in each round starts without the
        // previous reversal.
        LetterPage page = two_paragraphs();
        const TBM image = page.gray();
        for (int y = box.y; y < box.y + box.height; y++) {
            uint8_t* row = pixels(image) + int64_t{y} * image.bytes_per_line;
            std::transform(row + box.x, row + box.x + box.width, row + box.x,
                           [](uint8_t v) { return static_cast<uint8_t>(255 - v); });
        }
        ASSERT_EQ(NUVC_exopen(path("page.txt").c_str(), NUV_OPT_OCR, NUV_FOCUS_SECOND_PASS), 0);
        ASSERT_EQ(NUVC_spmake(&image, nullptr), 0);
        ASSERT_EQ(NUVC_close(), 0);
        EXPECT_EQ(words_in(text_of("page.txt")), joined(page.words()));
    }
}

// The panels look like the letters of one block, and the paper beside them like ink.
TEST_F(RecognitionRoad, TheSecondPassReadsRowsAndColumnsOfPanels) {
    const Plugin european("european");
    const std::vector<std::string> words = {"Sales", "New", "Open", "Menu"};
    const struct {
        // A panel is a box to be reversed, and its word starts 70 to the right of its corner and
        // 40 below. In the third arrangement the last panel is 0 wide, so nothing is reversed
        // there: its word begins at 1240 + 70 = 1310, 30 pixels past the panel that ends at 940 +
        // 340 = 1280.
        std::vector<AreaRect> panels;
        std::vector<std::string> texts;
    } arrangements[] = {
        {{{200, 500, 1200, 170},
          {200, 710, 700, 170},
          {200, 920, 1000, 170},
          {200, 1130, 600, 170}},
         words},
        {{{200, 500, 340, 130}, {570, 500, 340, 130}, {940, 500, 340, 130}, {1310, 500, 340, 130}},
         words},
        // the last word stands beside them on paper
        {{{200, 500, 340, 130}, {570, 500, 340, 130}, {940, 500, 340, 130}, {1240, 500, 0, 130}},
         words},
        {{{200, 500, 160, 130}, {390, 500, 160, 130}, {580, 500, 160, 130}, {770, 500, 160, 130}},
         {"1", "2", "3", "4"}}};
    for (const auto& [panels, texts] : arrangements) {
        SCOPED_TRACE(texts[0] + " at " + std::to_string(panels[1].x));
        // All words are written dark on light first, and the panels are reversed afterwards in the
        // finished image. The order of writing is also the order in which the text is expected.
        LetterPage page(1748, 2480);
        for (size_t i = 0; i < panels.size(); i++)
            page.write({texts[i]}, panels[i].x + 70, panels[i].y + 40);
        const TBM image = page.gray();
        for (const AreaRect& panel : panels)
            for (int y = panel.y; y < panel.y + panel.height; y++) {
                uint8_t* row = pixels(image) + int64_t{y} * image.bytes_per_line + panel.x;
                std::transform(row, row + panel.width, row,
                               [](uint8_t v) { return static_cast<uint8_t>(255 - v); });
            }
        ASSERT_EQ(NUVC_exopen(path("page.txt").c_str(), NUV_OPT_OCR, NUV_FOCUS_SECOND_PASS), 0);
        ASSERT_EQ(NUVC_spmake(&image, nullptr), 0);
        ASSERT_EQ(NUVC_close(), 0);
        EXPECT_EQ(words_in(text_of("page.txt")), joined(page.words()));
    }
}

// Letters that touch, here two E, are as wide as a button, and D and O are as dark all round.
TEST_F(RecognitionRoad, TheSecondPassKeepsHeavyCapitals) {
    const Plugin european("european");
    constexpr int kDot = 12, kLeft = 200, kTop = 500;
    LetterPage page(1748, 2480);
    page.write({"FREED DOOR"}, kLeft, kTop, kDot);
    const TBM image = page.gray();
    // The gap is column 17 of the text, at pixel 200 + 17 * 12 = 404. Filling it in rows 0 and 6,
    // from y = 500 and y = 572, joins the letters at top and bottom.
    for (const int row : {0, 6})  // between the two E
        for (int y = kTop + row * kDot; y < kTop + (row + 1) * kDot; y++)
            std::fill_n(pixels(image) + int64_t{y} * image.bytes_per_line + kLeft + 17 * kDot, kDot,
                        uint8_t{0});
    ASSERT_EQ(NUVC_exopen(path("page.txt").c_str(), NUV_OPT_OCR, NUV_FOCUS_SECOND_PASS), 0);
    ASSERT_EQ(NUVC_spmake(&image, nullptr), 0);
    ASSERT_EQ(NUVC_close(), 0);
    // The joined pair comes out as a single question mark. What counts is that the second pass
    // drops neither it nor the letters around it.
    EXPECT_EQ(words_in(text_of("page.txt")), "FR?D DOOR ");
}

/// A gray page in colours: blue on yellow, and below `dark` white on green. Rows have no filler.
Bytes coloured(const TBM& gray, int dark) {
    // The bytes come blue first. A row takes exactly 3 * width of them, which the callers have to
    // give as bytes_per_line.
    constexpr uint8_t kInk[2][3] = {{150, 40, 20}, {255, 255, 255}};
    constexpr uint8_t kPaper[2][3] = {{120, 230, 250}, {50, 90, 30}};
    Bytes colours;
    for (int y = 0; y < gray.height; ++y)
        for (int x = 0; x < gray.width; ++x)
            for (int c = 0; c < 3; ++c) {
                // Above 127 a pixel is paper, otherwise ink, and the row then picks the pair of
                // colours: with a limit of 835, row 834 is blue on yellow and row 835 white on
                // green.
                const bool paper = pixels(gray)[int64_t{y} * gray.bytes_per_line + x] > 127;
                colours.push_back((paper ? kPaper : kInk)[y >= dark][c]);
            }
    return colours;
}

TEST_F(RecognitionRoad, ACompactPageHasItsTextTwice) {
    const Plugin european("european");
    LetterPage page(1747, 2479);  // odd, for what is halved
    page.write(kSecond, 201, page.write(kFirst, 201, 201).height + 281);
    const Bytes scan = coloured(page.gray(), 835);
    for (const uint32_t type : {NUV_PAGE_COMPACT, NUV_PAGE_COMPACT_HALVED}) {
        SCOPED_TRACE(type);
        // A fresh copy for each mode, so the second starts from the same scan whatever was done to
        // the pixels of the first.
        Bytes canvas = scan;
        const TBM image{canvas.data(), 3 * 1747, 1747, 2479, 300, 300, kTypeColour, 0, nullptr};
        ASSERT_GE(NUVC_modeset(type, NUV_LANG_ENGLISH), 0);
        ASSERT_EQ(NUVC_exopen(path("page.pdf").c_str(), NUV_OPT_OCR, NUV_FOCUS_SECOND_PASS), 0);
        ASSERT_EQ(NUVC_spmake(&image, nullptr), 0);
        ASSERT_EQ(NUVC_close(), 0);
        const Bytes pdf = test::read_file(path("page.pdf"));
        expect_searchable(pdf, page.words());
        // What is left in the background is paper: the ink is in masks.
        if (const auto list =
                test::ask_about(pdf, "pdfimages -list $PDF | awk '{print $3, $13}'")) {
            // The blank line comes from the dashes under the heading, which have no third or
            // thirteenth field. The background has half the resolution, 150, while the two masks
            // keep 300, and both modes must give the same list.
            EXPECT_EQ(*list, "type x-ppi\n \nimage 150\nstencil 300\nstencil 300\n");
        }
    }
}

// The second pass finds its blocks in two ways, both of them in the area.
TEST_F(RecognitionRoad, AnAreaIsReadAloneAndThePageStoredWhole) {
    const Plugin european("european");
    LetterPage page(1748, 2480), second(1748, 2480);
    // This box places the rest: the first paragraph ends at 200 + height, the area begins at 240 +
    // height and the second paragraph at 280 + height, so the area's upper edge has 40 pixels to
    // either side.
    const AreaRect first = page.write(kFirst, 200, 200);
    page.write(kSecond, 200, first.height + 280);
    // Holds the second paragraph alone, at the place it has on the full page, and so gives the
    // words to expect.
    second.write(kSecond, 200, first.height + 280);
    const AreaRect area{100, first.height + 240, 1600, 1000};
    for (const uint32_t focus : {0, int{NUV_FOCUS_SECOND_PASS}}) {
        SCOPED_TRACE(focus);
        // 2480 is the height of the page, so no row reaches the dark part and the whole page is
        // blue on yellow.
        Bytes canvas = coloured(page.gray(), 2480);
        const TBM image{canvas.data(), 3 * 1748, 1748, 2480, 300, 300, kTypeColour, 0, nullptr};
        ASSERT_GE(NUVC_modeset(NUV_PAGE_COMPACT, NUV_LANG_ENGLISH), 0);
        ASSERT_EQ(NUVC_exopen(path("page.pdf").c_str(), NUV_OPT_OCR, focus), 0);
        ASSERT_EQ(NUVC_spmake(&image, &area), 0);
        ASSERT_EQ(NUVC_close(), 0);
        const Bytes pdf = test::read_file(path("page.pdf"));
        expect_searchable(pdf, second.words());
        if (const auto list = test::ask_about(
                pdf, "pdfimages -list $PDF | awk '$3 == \"image\" {print $4, $5, $13}'")) {
            // 874 by 1240 is the whole page of 1748 by 2480 halved, so the area has limited the
            // reading but not the picture.
            EXPECT_EQ(*list, "874 1240 150\n");
        }
    }
}

TEST_F(RecognitionRoad, AMissingPieceFailsTheOpeningOnly) {
    constexpr uint32_t kBoth = NUV_LANG_ENGLISH | NUV_LANG_JAPANESE;
    // Joining an empty name to a folder adds a slash, so the two parts make a proper path. It is
    // set once, while the folder behind it is made anew for each case.
    ASSERT_EQ(NUVC_changepath((path("") + "dictionaries/").c_str()), 0);
    // With both engines there, a missing dictionary gives NUV_ERR_DICTIONARY. Once the dictionary
    // is there, kAllCorrections still fails for want of a direction plugin.
    const struct {
        std::vector<const char*> plugins;
        uint32_t language, options;
        bool dictionary;
        int result;
    } cases[] = {
        {{}, NUV_LANG_ENGLISH, NUV_OPT_OCR, true, NUV_ERR_PLUGIN},
        {{"empty_european"}, NUV_LANG_ENGLISH, NUV_OPT_OCR, true, NUV_ERR_PLUGIN},
        {{"empty_japanese"}, NUV_LANG_JAPANESE, NUV_OPT_OCR, true, NUV_ERR_PLUGIN},
        {{"japanese"}, kBoth, NUV_OPT_OCR, true, NUV_ERR_PLUGIN},
        {{"japanese", "empty_european"}, kBoth, NUV_OPT_OCR, true, NUV_ERR_PLUGIN},
        {{"japanese", "european"}, kBoth, NUV_OPT_OCR, false, NUV_ERR_DICTIONARY},
        {{"japanese", "european"}, kBoth, kAllCorrections, true, NUV_ERR_PLUGIN},
        {{"european", "empty_direction"}, NUV_LANG_ENGLISH, kAllCorrections, true, NUV_ERR_PLUGIN},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        // Each round ends by writing a dictionary, which would hide its absence from the next case
        // if it weren't removed.
        fs::remove_all(path("dictionaries"));
        fs::create_directories(path("dictionaries"));
        if (c.dictionary) test::write_file(path("dictionaries/basicj.ocr"), {1});
        ASSERT_EQ(NUVC_modeset(NUV_PAGE_IMAGE, c.language), 0);
        {
            // The inner block lets go of the test's own plugins before the check for libraries
            // still held, so that they don't count.
            std::vector<std::unique_ptr<Plugin>> loaded;
            for (const char* name : c.plugins)
                loaded.push_back(std::make_unique<Plugin>(name));
            EXPECT_EQ(NUVC_exopen(path("page.pdf").c_str(), c.options, 0), c.result);
            // A failed opening leaves no document behind, so there is nothing to close.
            EXPECT_EQ(NUVC_close(), NUV_ERR_STATE);
        }
        for (const char* name : c.plugins) {
            // With RTLD_NOLOAD, dlopen loads nothing and gives a handle just when the library is
            // still in the process. Null therefore shows that the failed opening has released what
            // it took.
            EXPECT_FALSE(
                dlopen((test::kEngineFolder + "/" + name + ".so").c_str(), RTLD_NOW | RTLD_NOLOAD))
                << name << " is still held";
        }
        const Plugin european("european"), japanese("japanese"), detector("direction");
        test::write_file(path("dictionaries/basicj.ocr"), {1});
        // Once the missing pieces are supplied, the opening succeeds without the mode being set
        // again, so the failure hasn't spoilt it. No page follows, and for a text file the close
        // answers that with a warning.
        EXPECT_EQ(NUVC_exopen(path("page.txt").c_str(), kAllCorrections, 0), 0);
        EXPECT_EQ(NUVC_close(), NUV_WARN_NO_TEXT);
    }
}

}  // namespace
}  // namespace nuv
