// The analysis driver and the calls that answer what a page holds.
#include "front/analysis.h"

#include <gtest/gtest.h>
#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "front/card_correction.h"
#include "front/normalise.h"
#include "front/setup.h"
#include "language/typeset.h"
#include "support/letter_page.h"
#include "support/plugin.h"

#ifdef __SANITIZE_ADDRESS__
// Declared by hand, as no sanitizer header is included. Under the sanitizer bytes_in_use() asks
// this function, because allocations then bypass the heap that mallinfo2 counts.
extern "C" size_t __sanitizer_get_current_allocated_bytes();
#endif

namespace nuv {
namespace {

using test::Bytes;
using test::LetterPage;
using test::Plugin;

constexpr double kDegree = 3.14159265358979 / 180;

const std::vector<std::string> kLines = {
    "Whoever looks at a page sees at once",    "where the text stands. A program has to",
    "put that together from dots, and before", "that needs to know how many of them",
    "make an inch, across the page and down.", "Scanners do not always agree on both."};

/// The rectangle around all text blocks.
AreaRect text_area(const uint8_t* record) {
    // Without any text block left stays at INT32_MAX and the width turns negative, so a comparison
    // with real ink fails instead of passing by chance.
    int left = INT32_MAX, top = INT32_MAX, right = 0, bottom = 0;
    for (uint32_t i = 0; i < daof_entry_count(record); i++) {
        const uint8_t* entry = daof_entry(record, i);
        if (!is_text_kind(entry_kind(entry))) continue;
        // An entry keeps its box as four 16-bit numbers from byte 2 on: x, y, width and height.
        const int x = get_u16(entry + 2), y = get_u16(entry + 4);
        left = std::min(left, x);
        top = std::min(top, y);
        right = std::max(right, x + get_u16(entry + 6));
        bottom = std::max(bottom, y + get_u16(entry + 8));
    }
    return {left, top, right - left, bottom - top};
}

/// The codes that were read in a block; none when it wasn't recognised.
std::vector<int> codes_of(const uint8_t* record, const uint8_t* entry) {
    std::vector<int> codes;
    const uint8_t* item = first_item(record, entry);
    if (!item) return codes;
    const uint8_t* text = item_data(record, item);
    const uint8_t* character = recognition_characters(text);
    for (uint32_t n = recognition_character_count(text); n > 0; n--) {
        codes.push_back(character_code(character));
        // The step is asked of the text and not taken as fixed, since the size of a character
        // belongs to the text that holds it.
        character += recognition_character_size(text);
    }
    return codes;
}

std::string text_of(const uint8_t* record) {
    std::string text;
    for (uint32_t i = 0; i < daof_entry_count(record); i++) {
        for (const int code : codes_of(record, daof_entry(record, i))) {
            // Spaces are dropped so that the result can be compared with joined(), which puts the
            // words together without any. The cast to char suits Latin text only.
            if (code != ' ') text += static_cast<char>(code);
        }
    }
    return text;
}

std::string joined(const LetterPage& page) {
    std::string text;
    for (const test::OcrWord& word : page.words())
        text += word.text;
    return text;
}

/// A gray page without the columns and rows that a coarser resolution leaves out.
struct Coarser {
    // Takes over the page's description, then replaces size and pixels. With x_step 2 it keeps
    // columns 0, 2, 4 and so on, and a row has no padding, so its length is the width.
    Coarser(const TBM& page, int x_step, int y_step) : image(page) {
        image.width = image.bytes_per_line = page.width / x_step;
        image.height = page.height / y_step;
        for (int y = 0; y < image.height; y++) {
            for (int x = 0; x < image.width; x++)
                bytes.push_back(pixels(page)[y * y_step * page.bytes_per_line + x * x_step]);
        }
        // Set only after the last push_back, which may move the bytes. The image points into this
        // very object and must not outlive it.
        image.data = bytes.data();
    }
    Bytes bytes;
    TBM image;
};

TEST(Resolution, ComesDownToOne) {
    ASSERT_GE(NUVC_modeset(NUV_PAGE_IMAGE, 0), 0);
    // Resolutions that are close stay as they are. Where one is about twice the other, the coarser
    // direction is doubled: 400 x 206 becomes 400 x 412. Ratios in between, such as 200 x 150, are
    // refused. With despeckling, 600 dots per inch are halved to 300, but 350 are kept.
    const struct {
        int x, y;  // of the page
        uint32_t processing;
        int result;
        int header_x, header_y;  // as the record tells it
        int x_step, y_step;      // from the page as drawn to the record, which may have
        int halved;              // half of its pixels
    } cases[] = {
        {300, 300, 0, 0, 300, 0, 1, 1, 1},
        {300, 290, 0, 0, 300, 290, 1, 1, 1},
        {400, 200, 0, 0, 400, 400, 1, 2, 1},
        {200, 400, kProcessBinarise, 0, 400, 400, 2, 1, 1},
        {400, 206, 0, 0, 400, 412, 1, 2, 1},
        {90, 45, 0, 0, 90, 90, 1, 2, 1},
        {350, 350, kProcessDespeckle, 0, 350, 0, 1, 1, 1},
        {600, 600, kProcessDespeckle, 0, 300, 0, 1, 1, 2},
        {600, 300, kProcessDespeckle, 0, 300, 300, 1, 2, 2},
        {200, 150, 0, -1005, 0, 0, 1, 1, 1},
        {90, 60, 0, -1005, 0, 0, 1, 1, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::to_string(c.x) + " x " + std::to_string(c.y));
        // The page is drawn for the finer of the two resolutions, so letters keep about the same
        // size on paper: 300 gives dots of 6 pixels and a page of 1560 x 960. At 90 the quotient
        // would be 1, so the lower limit of 2 applies.
        const int dot = std::max(2, std::max(c.x, c.y) / 50);
        LetterPage page(260 * dot, 160 * dot);
        const AreaRect ink = page.write(kLines, 20 * dot, 20 * dot, dot);
        // This line starts 130 dots down, while the area below ends at 110. If it were analysed
        // too, the text found would be too high.
        page.write({"outside"}, 20 * dot, 130 * dot, dot);
        const Coarser coarser(page.gray(), c.x_step, c.y_step);
        TBM image = coarser.image;
        image.x_res = c.x;
        image.y_res = c.y;
        PageImage bilevel;
        if (c.processing & kProcessDespeckle) {
            // The despeckling cases hand over a bilevel page. The PageImage is declared outside
            // this block because the record copied from it still points to its pixels.
            ASSERT_EQ(KZ_TBMbinarize(image, &bilevel, nullptr), 0);
            image = bilevel.record;
        }

        // The area counts in pixels of the page that is handed over, so it shrinks with the steps:
        // for 400 x 200 the dot is 8, and the top edge is 80 / 2 = 40.
        const AreaRect area{10 * dot / c.x_step, 10 * dot / c.y_step, 245 * dot / c.x_step,
                            100 * dot / c.y_step};
        Bytes record(1 << 20);
        PageImage work;
        ASSERT_EQ(KZ_spbinaDAOF(image, &work, &area, record.data(), 1 << 20, c.processing, nullptr),
                  c.result);
        // A refused page must not leave a working image behind, and a successful call must supply
        // one.
        EXPECT_EQ(work.empty(), c.result != 0);
        if (c.result != 0) continue;
        EXPECT_EQ(get_u16(&record[10]), c.header_x);
        // The second resolution is 0 when the page came with equal ones. A page that was stretched
        // names both, even though 90 x 45 ends as 90 x 90.
        EXPECT_EQ(get_u16(&record[14]), c.header_y);
        // The record describes the whole page, though only the area was analysed.
        EXPECT_EQ(get_u16(&record[6]), 260 * dot / c.halved);
        EXPECT_EQ(get_u16(&record[8]), 160 * dot / c.halved);
        const AreaRect found = text_area(record.data());
        // The ink was measured on the page as drawn, so only the halving has to be taken into
        // account. Position may be off by two dots, size by four, one pair for each side.
        EXPECT_NEAR(found.x, ink.x / c.halved, 2 * dot);
        EXPECT_NEAR(found.y, ink.y / c.halved, 2 * dot);
        EXPECT_NEAR(found.width, ink.width / c.halved, 4 * dot);
        EXPECT_NEAR(found.height, ink.height / c.halved, 4 * dot);
    }
}

class Analysis : public ::testing::Test {
  protected:
    void SetUp() override {
        std::filesystem::create_directories(folder_);
        for (const char* name : {"basicj.ocr", "basickr.ocr"})
            test::write_file(folder_ + name, {1});
        ASSERT_EQ(NUVC_changepath(folder_.c_str()), 0);
    }
    void TearDown() override {
        NUVC_close();
        std::filesystem::remove_all(folder_);
    }
    void open(uint32_t language, uint32_t options) {
        ASSERT_EQ(NUVC_modeset(NUV_PAGE_IMAGE, language), 0);
        ASSERT_EQ(NUVC_exopen(nullptr, options, 0), 0);
    }

    // The slash at the end is needed because file names are appended to this string directly.
    const std::string folder_ = ::testing::TempDir() + "nuv_card" + std::to_string(getpid()) + "/";
    Bytes record_ = Bytes(1 << 20);
};

TEST_F(Analysis, EachBlockGoesToTheEngineOfItsLanguage) {
    const struct {
        const char* engine;
        uint32_t language;
        // Each Asian engine answers these three codes for whatever block it gets, so they show
        // which engine was asked, not whether it read well.
        std::vector<int> codes;
    } cases[] = {{"japanese", NUV_LANG_JAPANESE, {0x467C, 0x4B5C, 0x386C}},
                 {"korean", NUV_LANG_KOREAN, {0xC7D1, 0xB1B9, 0xBEEE}}};
    for (const auto& c : cases) {
        const Plugin european("european"), asian(c.engine);
        open(NUV_LANG_ENGLISH | c.language, NUV_OPT_OCR);
        TypesetPage page(2000);
        page.add({"English"});
        page.skip(200);
        const AreaRect middle = page.add({"Japanese"});
        page.skip(200);
        page.add({"English"});
        const TBM image = bilevel_tbm(page.image());
        ASSERT_EQ(NUVD_spcreateDAOF(&image, nullptr, record_.data(), 1 << 20), 0);
        Bytes in_two_steps(1 << 20);
        PageImage work;
        // The same page goes through layout and recognition as two calls, with the working image
        // handed from one to the other. The record must equal that of the single call, up to the
        // length in its first four bytes.
        ASSERT_EQ(NUVD_spcreateBSOF(&image, nullptr, in_two_steps.data(), 1 << 20, &work), 0);
        ASSERT_EQ(NUVD_spmakeOCROFtoDAOF(in_two_steps.data(), 1 << 20, &work.record), 0);
        const size_t used = get_u32(record_.data());
        EXPECT_EQ(Bytes(&in_two_steps[0], &in_two_steps[used]), Bytes(&record_[0], &record_[used]));
        for (uint32_t i = 0; i < daof_entry_count(record_.data()); i++) {
            const uint8_t* entry = daof_entry(record_.data(), i);
            if (!is_text_kind(entry_kind(entry))) continue;
            // The middle of the block decides where it belongs. The comparison works both ways: a
            // block between the English ones must have the Asian codes, and one outside must not.
            const int y = get_u16(entry + 4) + get_u16(entry + 8) / 2;
            EXPECT_EQ(codes_of(record_.data(), entry) == c.codes,
                      y > middle.y && y < middle.y + middle.height)
                << y;
        }
        // The counters run on over both analyses, so they are checked against lower limits only.
        EXPECT_GE(european->blocks, 2);
        EXPECT_GE(asian->blocks, 1);
        // Closing here, while both plug-ins of this round still exist, lets the next round open
        // with another language.
        NUVC_close();
    }
}

/// A page with text in its upper half, and the same page as scanned: to be turned by `direction`
/// and straightened by 2 degrees.
struct ScannedPage {
    explicit ScannedPage(int direction) : drawn(1700, 1500) {
        // Both paragraphs together put the weight of the ink above the middle of the 1500 rows,
        // which is how the test detector tells an upright page.
        drawn.write(kLines, 150, 150);
        drawn.write(kLines, 150, 650);
        const TBM upright = drawn.gray();
        TBM turned{};
        // The page is turned the opposite way, so that correcting by `direction` and +2 degrees
        // restores it: for 90 it is turned by 270. The remainder keeps 0 from becoming 360.
        EXPECT_EQ(NUVF_spcorrect(&upright, &turned, (360 - direction) % 360, -2 * kDegree), 0);
        scan = PageImage::adopt(turned);
    }
    LetterPage drawn;
    PageImage scan;
};

TEST_F(Analysis, WhatIsDetectedCanBeCorrected) {
    const Plugin european("european"), detector("direction");
    open(NUV_LANG_ENGLISH, NUV_OPT_OCR | NUV_OPT_ROTATE | NUV_OPT_DESKEW);
    for (const int expected : {0, 90, 180, 270}) {
        SCOPED_TRACE(expected);
        ScannedPage page(expected);
        const TBM& scan = page.scan.record;
        int32_t direction = -1;
        double skew = -1;
        ASSERT_EQ(NUVD_spdetect(&scan, &direction, &skew), 0);
        EXPECT_EQ(direction, expected);
        EXPECT_NEAR(skew, 2 * kDegree, 0.2 * kDegree);

        // Both correcting functions have to bring back the drawn size of 1700 x 1500, also from a
        // page that lies on its side, and leave nothing more to detect.
        for (const auto correct : {NUVF_spcorrect, NUVF_spcorrectNF}) {
            TBM corrected{};
            ASSERT_EQ(correct(&scan, &corrected, direction, skew), 0);
            EXPECT_EQ(corrected.width, 1700);
            EXPECT_EQ(corrected.height, 1500);
            ASSERT_EQ(NUVD_spdetect(&corrected, &direction, &skew), 0);
            EXPECT_EQ(direction, 0);
            EXPECT_NEAR(skew, 0, 0.2 * kDegree);
            NUVF_spfreeimage(&corrected);
            // Detection on the corrected page has overwritten both values with about 0, so the
            // next function would otherwise correct nothing.
            direction = expected;
            skew = 2 * kDegree;
        }

        ASSERT_EQ(NUVE_spcreateDAOF(&scan, record_.data(), 1 << 20, &direction, &skew, 0), 0);
        EXPECT_EQ(direction, expected);
        // The European engine compares dots with its letters, so the full text in the right order
        // comes out only if the page was turned and straightened before it was read.
        EXPECT_EQ(text_of(record_.data()), joined(page.drawn));
        EXPECT_EQ(get_u16(&record_[6]), 1700);
    }
}

TEST_F(Analysis, WithoutADirectionThereIsNoText) {
    const Plugin european("european"), detector("direction");
    open(NUV_LANG_ENGLISH, NUV_OPT_OCR | NUV_OPT_ROTATE | NUV_OPT_DESKEW);
    ScannedPage page(0);
    // The engine's answer comes first, and a direction is reported only when the answer is 0. The
    // last case therefore works as a call but names 77 degrees, which is no quarter turn, and ends
    // like the answer 5.
    const struct {
        int32_t answer, found;
        int result;
    } cases[] = {{5, 0, 103}, {1, 0, -104}, {2, 0, -110}, {0, 77, 103}};
    for (const auto& [answer, found, result] : cases) {
        detector->answer = answer;
        detector->direction = found;
        int32_t direction = -1;
        double skew = -1;
        EXPECT_EQ(NUVD_spdetect(&page.scan.record, &direction, &skew), result);
        // Direction started at -1, so this shows that it is reset even though detection failed.
        EXPECT_EQ(direction, 0);
        // The failed detection is no error here: the call succeeds with a record of just 64 bytes,
        // which fits the buffer exactly.
        EXPECT_EQ(NUVE_spcreateDAOF(&page.scan.record, record_.data(), 64, &direction, &skew, 0),
                  0);
        EXPECT_EQ(get_u32(record_.data()), 64u);
        EXPECT_EQ(NUVE_spcreateDAOF(&page.scan.record, nullptr, 0, &direction, &skew, 0), -1005);
    }
    // Pages without a known direction must not reach recognition at all, in none of the cases.
    EXPECT_EQ(european->blocks, 0);
}

TEST_F(Analysis, WithoutABufferThereIsNoRecord) {
    const Plugin european("european");
    // Opened without the fixture's open(), which passes 0 where the second pass is asked for here.
    ASSERT_GE(NUVC_modeset(NUV_PAGE_IMAGE, NUV_LANG_ENGLISH), 0);
    ASSERT_EQ(NUVC_exopen(nullptr, NUV_OPT_OCR, NUV_FOCUS_SECOND_PASS), 0);
    LetterPage page(320, 200);
    page.write({"Some words"}, 20, 20, 4);
    const TBM image = page.gray();
    EXPECT_EQ(NUVE_spcreateDAOF(&image, nullptr, 0, nullptr, nullptr, 0), NUV_ERR_BUFFER);
}

TEST_F(Analysis, RefusesNumbersThatNoPageHas) {
    open(NUV_LANG_ENGLISH, 0);
    LetterPage page(320, 200);
    page.write({"bottom"}, 20, 20, 4);
    double skew = 0;
    // The record holds a resolution in 16 bits, so 65536 is the first that does not fit. All three
    // calls must refuse it before anything is cut off.
    for (const int32_t resolution : {-1, 65536, INT32_MAX}) {
        TBM image = page.gray();
        image.x_res = image.y_res = resolution;
        EXPECT_EQ(NUVD_spdetect(&image, nullptr, &skew), -104);
        EXPECT_EQ(NUVD_spcreateDAOF(&image, nullptr, record_.data(), 1 << 20), -104);
        EXPECT_EQ(NUVE_spcreateDAOF(&image, record_.data(), 1 << 20, nullptr, &skew, 0), -104);
    }
    // A stretched page doubles its area.
    TBM image = page.gray();
    image.x_res = 2 * image.y_res;
    // Doubling the rows would double this height past the range of int, and x plus width exceeds
    // it as well. The area has to be refused, not computed with.
    const AreaRect beyond{INT32_MAX, 0, 10, INT32_MAX};
    PageImage work;
    EXPECT_EQ(KZ_spbinaDAOF(image, &work, &beyond, record_.data(), 1 << 20, 0, nullptr), -1005);
}

TEST_F(Analysis, ACardIsCorrectedOrLeftAlone) {
    const Plugin european("european"), cards("cards");
    open(NUV_LANG_ENGLISH, NUV_OPT_OCR);
    ASSERT_EQ(NC_MeishiOpen(folder_.c_str(), 2), 0);
    LetterPage card(1080, 650);
    card.write({"Ada Byron"}, 200, 150, 8);
    card.write({"Analytical Engines", "12 Paper Street"}, 200, 400);
    const TBM page = card.bilevel();
    // The corrector changes the record whatever it answers. With -1 neither the star nor the title
    // may remain, so the caller has to restore the record, and the call itself still succeeds.
    for (const int32_t answer : {0, -1}) {
        cards->answer = answer;
        ASSERT_EQ(KZ_NC_BSandOCR(page, record_.data(), 1 << 20), 0);
        EXPECT_EQ(text_of(record_.data()).find('*') != std::string::npos, answer == 0);
        int titles = 0;
        for (uint32_t i = 0; i < daof_entry_count(record_.data()); i++)
            titles += entry_kind(daof_entry(record_.data(), i)) == kBlockTitle;
        // The comparison turns into 1 or 0, so a success must give exactly one title and a failure
        // none.
        EXPECT_EQ(titles, answer == 0);
    }
    NC_MeishiClose();
}

size_t bytes_in_use() {
#ifdef __SANITIZE_ADDRESS__
    return __sanitizer_get_current_allocated_bytes();
#else
    const struct mallinfo2 info = mallinfo2();
    // Large blocks are mapped on their own and missing from uordblks, so both numbers are needed
    // to see a lost page image.
    return info.uordblks + info.hblkhd;
#endif
}

TEST_F(Analysis, AThousandPagesLeaveNothingBehind) {
    const Plugin european("european"), detector("direction");
    open(NUV_LANG_ENGLISH, NUV_OPT_OCR | NUV_OPT_ROTATE | NUV_OPT_DESKEW);
    const NuvSubValues little_memory{1, 12, {16, 0, 0}};
    ASSERT_EQ(NUVC_submodeset(NUV_SUB_LAYOUT, &little_memory), 0);
    LetterPage text(320, 200), other(200, 320), blank(200, 200), turned(320, 200);
    text.write({"Some words", "of no weight"}, 20, 20, 3);
    other.write({"Others", "follow"}, 20, 30, 4);
    turned.write({"bottom"}, 150, 150, 4);
    LetterPage* const pages[] = {&text, &other, &blank, &turned};

    constexpr int kKinds = 8;  // the four pages made, two made again and two analysed
    Bytes first[kKinds];
    size_t in_use = 0;
    for (int i = 0; i < 1000; i++) {
        // A fresh copy each time keeps anything written into the image from reaching later rounds.
        LetterPage copy = *pages[i % 4];
        const TBM image = copy.gray();
        Bytes result;
        // The kind follows from i % 8 and the page from i % 4, so rounds 6 and 7 analyse the blank
        // and the turned page, and round 14 repeats round 6.
        if (i % kKinds < 6) {
            const MakeImage made{image.data, image.width, image.width, image.height, 300, 2};
            ASSERT_EQ(NUVC_makemem(&made, nullptr, record_.data(), 1 << 20), 0);
            // A made page tells its length at byte 8, the bare record below at byte 0. Only that
            // many bytes are compared, as the shared buffer still holds remains of earlier pages.
            result.assign(record_.begin(), record_.begin() + get_u32(&record_[8]));
        } else {
            int32_t direction;
            double skew;
            EXPECT_EQ(NUVE_spcreateDAOF(&image, record_.data(), 1 << 20, &direction, &skew, 0), 0);
            result.assign(record_.begin(), record_.begin() + get_u32(record_.data()));
        }
        if (i < kKinds) first[i] = result;
        // Each result must equal that of the same kind in the first eight rounds, so state carried
        // over from a different page in between would show.
        ASSERT_EQ(result, first[i % kKinds]) << i;
        // By now every kind has run twice, so what is allocated once and kept counts as part of
        // the starting level.
        if (i == 2 * kKinds) in_use = bytes_in_use();
    }
    EXPECT_LE(bytes_in_use(), in_use + 1000);
}

}  // namespace
}  // namespace nuv
