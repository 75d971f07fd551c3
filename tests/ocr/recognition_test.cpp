// Recognition of given blocks by the test engines.
#include "ocr/recognition.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "ocr/engines.h"
#include "ocr/languages.h"
#include "support/letter_page.h"
#include "support/plugin.h"

namespace nuv {
namespace {

using test::Bytes;
using test::LetterPage;
using test::OcrWord;
using test::Plugin;

constexpr uint32_t kEnglish = 2, kJapanese = 1, kKorean = 1 << 20;
constexpr uint8_t kFailed = 1, kRecognised = 2;

struct Block {
    AreaRect area;
    uint8_t language = 1;
    bool vertical = false;
};

/// An analysis record with room behind its blocks.
class Record {
  public:
    Record(const std::vector<Block>& blocks, uint32_t room = 1 << 20)
        : bytes_(test::record_with_blocks(std::vector<uint16_t>(blocks.size(), kBlockText))) {
        for (uint32_t i = 0; i < blocks.size(); i++) {
            const auto& [area, language, vertical] = blocks[i];
            uint8_t* at = entry(i) + 2;
            for (const int32_t value : {area.x, area.y, area.width, area.height}) {
                put_u16(at, static_cast<uint32_t>(value));
                at += 2;
            }
            entry(i)[36] = language;
            entry(i)[37] = vertical ? 2 : 1;
        }
        bytes_.resize(bytes_.size() + room);
    }

    int recognise(const TBM& page) {
        return KZ_spmakeOCROF(bytes_.data(), static_cast<uint32_t>(bytes_.size()), page, 0);
    }
    uint8_t* data() { return bytes_.data(); }
    uint8_t* entry(uint32_t i) { return daof_entry(bytes_.data(), i); }
    int state(uint32_t i) { return entry(i)[38]; }
    /// Null for a block without text.
    uint8_t* text(uint32_t i) {
        const uint8_t* item = first_item(data(), entry(i));
        return item ? item_data(data(), item) : nullptr;
    }
    std::vector<uint16_t> codes(uint32_t i) {
        std::vector<uint16_t> out;
        const uint8_t* character = recognition_characters(text(i));
        for (uint32_t n = recognition_character_count(text(i)); n > 0; n--) {
            out.push_back(character_code(character));
            character += recognition_character_size(text(i));
        }
        return out;
    }

  private:
    Bytes bytes_;
};

/// The words of all blocks, as a LetterPage lists its own.
std::vector<OcrWord> words_of(Record& record) {
    std::vector<OcrWord> words;
    for (uint32_t i = 0; i < daof_entry_count(record.data()); i++) {
        const uint8_t* text = record.text(i);
        if (!text) continue;
        const uint8_t* character = recognition_characters(text);
        for (uint32_t line = 0; line < recognition_line_count(text); line++) {
            bool in_word = false;
            for (int n = line_length(recognition_line(text, line)); n > 0; n--) {
                const int x = get_u16(character), y = get_u16(character + 2);
                const char c = static_cast<char>(character_code(character));
                if (c != ' ') {
                    if (!in_word) words.push_back({"", x, y, 0, get_u16(character + 6)});
                    words.back().text += c;
                    words.back().width = x + get_u16(character + 4) - words.back().x;
                }
                in_word = c != ' ';
                character += recognition_character_size(text);
            }
        }
    }
    return words;
}

void expect_words(Record& record, const std::vector<OcrWord>& expected, int tolerance) {
    const std::vector<OcrWord> words = words_of(record);
    ASSERT_EQ(words.size(), expected.size());
    for (size_t i = 0; i < words.size(); i++) {
        EXPECT_EQ(words[i].text, expected[i].text);
        EXPECT_NEAR(words[i].x, expected[i].x, tolerance);
        EXPECT_NEAR(words[i].y, expected[i].y + expected[i].height * 14 / 100, tolerance);
        EXPECT_NEAR(words[i].width, expected[i].width, 2 * tolerance);
    }
}

class Recognition : public ::testing::Test {
  protected:
    void SetUp() override {
        std::filesystem::create_directories(folder_);
        for (const char* name : {"basicj.ocr", "basickr.ocr"})
            std::ofstream(folder_ + name) << "words";
    }
    void TearDown() override {
        KZ_OCRclose();
        std::filesystem::remove_all(folder_);
    }
    void open(uint32_t languages) {
        ASSERT_EQ(KZ_OCRsetlang(languages, 0), 0);
        ASSERT_EQ(KZ_OCRopen(folder_.c_str(), 0), 0);
    }

    const std::string folder_ = ::testing::TempDir() + "nuv_ocr" + std::to_string(getpid()) + "/";
};

// An engine without the page interface reads large blocks on a smaller image, and blocks of a tall
// page on a window of it.
TEST_F(Recognition, LargePagesAreReadInPlace) {
    const struct {
        const char* what;
        int width, height;
        AreaRect block;
        int dot;
        int given_width, given_height;  // of the image for an engine without the page interface
    } cases[] = {
        {"small", 1200, 900, {100, 200, 1000, 600}, 6, 1200, 900},
        {"small block", 3000, 900, {500, 200, 2000, 600}, 6, 3000, 900},
        {"wide block", 3001, 901, {101, 201, 2800, 600}, 12, 1500, 450},
        {"widest block", 6001, 903, {102, 203, 5600, 600}, 24, 1500, 225},
        {"small block of a tall page", 1500, 8000, {100, 7001, 1300, 600}, 6, 1500, 600},
        {"tall block", 1500, 8000, {100, 1000, 1300, 6500}, 12, 750, 4000},
    };
    for (const char* name : {"european", "european_without_page"}) {
        const Plugin engine(name);
        open(kEnglish);
        for (const auto& c : cases) {
            SCOPED_TRACE(std::string(name) + ", " + c.what);
            LetterPage page(c.width, c.height);
            page.write({"EVEN A LARGE", "PAGE IS READ"}, c.block.x + 20, c.block.y + 10, c.dot);
            Record record({{c.block}});
            ASSERT_EQ(record.recognise(page.bilevel()), 0);
            EXPECT_EQ(record.state(0), kRecognised);
            expect_words(record, page.words(), c.dot / 2);
            if (std::string(name) == "european") continue;
            EXPECT_EQ(engine->image.width, c.given_width);
            EXPECT_EQ(engine->image.height, c.given_height);
            EXPECT_EQ(get_u16(record.text(0) + 12),
                      c.block.y / 4 * 4 + c.block.y % 4 * (c.dot < 12));
        }
        KZ_OCRclose();
    }
}

TEST_F(Recognition, AnUnsoundResultCostsOnlyItsBlock) {
    const Plugin european("european"), japanese("japanese");
    open(kEnglish | kJapanese);
    LetterPage page(800, 600);
    const AreaRect area = page.write({"Sound"}, 100, 100);
    const struct {
        int32_t answer, false_count, false_size;
        bool sound;
    } cases[] = {{0, 0, 0, true},
                 {0, 1, 0, false},
                 {0, 60000, 0, false},
                 {0, 0, -4, false},
                 {7, 0, 0, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.answer + c.false_count + c.false_size);
        european->answer = japanese->answer = c.answer;
        european->false_count = japanese->false_count = c.false_count;
        european->false_size = japanese->false_size = c.false_size;
        Record record({{area, 1}, {area, 2}, {area, 0}});
        const uint32_t used = daof_used(record.data());
        ASSERT_EQ(record.recognise(page.bilevel()), 0);
        for (uint32_t i = 0; i < 2; i++) {
            EXPECT_EQ(record.state(i), c.sound ? kRecognised : kFailed);
            EXPECT_EQ(record.text(i) != nullptr, c.sound);
        }
        EXPECT_EQ(record.state(2), 0) << "no engine reads a block without a language";
        if (!c.sound) {
            EXPECT_EQ(daof_used(record.data()), used);
        }
        EXPECT_TRUE(daof_valid(record.data(), daof_used(record.data())));
    }
}

TEST_F(Recognition, AFullRecordKeepsWhatFitted) {
    const Plugin european("european"), japanese("japanese");
    LetterPage page(800, 600);
    const AreaRect area = page.write({"All"}, 100, 100);
    constexpr uint32_t kOneBlock = 16 + 28 + 16 + 3 * 28;
    for (const uint32_t room : {0u, 8u, 16u, 20u, kOneBlock - 4, kOneBlock, kOneBlock + 18}) {
        SCOPED_TRACE(room);
        for (const uint8_t language : {1, 2}) {
            open(language == 1 ? kEnglish : kJapanese);
            Record record({{area, language}, {area, language}}, room);
            const int result = record.recognise(page.bilevel());
            if (room < 20) {
                EXPECT_EQ(result, room == 0 || language == 1 ? -101 : 0);
            }
            EXPECT_EQ(record.text(0) != nullptr, room >= kOneBlock);
            EXPECT_EQ(record.text(1), nullptr);
            EXPECT_TRUE(daof_valid(record.data(), daof_used(record.data())));
            KZ_OCRclose();
        }
    }
}

// An engine that went on counting where its room ended.
TEST_F(Recognition, MoreThanFitsIsNoText) {
    const Plugin european("european"), japanese("japanese");
    european->false_size = japanese->false_size = 1 << 30;
    LetterPage page(800, 600);
    const AreaRect area = page.write({"All"}, 100, 100);
    open(kJapanese);
    Record asian({{area, 2}});
    EXPECT_EQ(asian.recognise(page.bilevel()), 0);
    EXPECT_EQ(asian.state(0), kFailed);
    KZ_OCRclose();
    open(kEnglish);
    Record western({{area, 1}});
    EXPECT_EQ(western.recognise(page.bilevel()), -101);
    EXPECT_EQ(western.state(0), kFailed);
}

TEST_F(Recognition, ColumnsOfSingleCharactersAreLines) {
    const Plugin japanese("japanese");
    open(kJapanese);
    LetterPage page(800, 600);
    Record record({{{100, 100, 300, 90}, 2, true}});
    ASSERT_EQ(record.recognise(page.bilevel()), 0);
    EXPECT_EQ(japanese->blocks, 2);
    EXPECT_EQ(recognition_line_count(record.text(0)), 1);
    EXPECT_EQ(record.entry(0)[37], 1) << "horizontal";
}

// Some Japanese marks have a second code.
TEST_F(Recognition, FoldsJapaneseCodes) {
    const Plugin japanese("japanese"), korean("korean");
    LetterPage page(800, 600);
    const struct {
        uint16_t read, kept;
    } cases[] = {{0x2742, 0x2D21}, {0x2750, 0x2D2F}, {0x2751, 0x2751}, {0x2321, 0x2D35},
                 {0x232A, 0x2D3E}, {0x232B, 0x232B}, {0x2320, 0x2320}, {0x2741, 0x2741}};
    for (const auto& [read, kept] : cases) {
        japanese->code = korean->code = read;
        open(kJapanese);
        Record record({{{100, 100, 300, 90}, 2}});
        ASSERT_EQ(record.recognise(page.bilevel()), 0);
        EXPECT_EQ(record.codes(0)[0], kept);
        KZ_OCRclose();

        open(kKorean);
        Record other({{{100, 100, 300, 90}, 5}});
        ASSERT_EQ(other.recognise(page.bilevel()), 0);
        EXPECT_EQ(other.codes(0)[0], read);
        KZ_OCRclose();
    }
}

}  // namespace
}  // namespace nuv
