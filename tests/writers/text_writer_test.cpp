/*
 * Feeds the text writer pages built in memory and compares the bytes it leaves in a buffer or a
 * file with text derived from the same blocks. The helper `written` shows the full order of calls:
 * make a writer, give it a target, put out pages, ask for the size, end it. Later tests break that
 * order, or give too little room, and expect a specific code. The languages are set outside the
 * writer, so the fixture puts them back after each test.
 */
#include "writers/text_writer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "ocr/languages.h"
#include "support/ocr_page.h"
#include "support/pdf_file.h"
#include "support/recode.h"

namespace nuv {
namespace {

using test::Bytes;
using test::OcrBlock;

const std::string kBom = "\xEF\xBB\xBF";

/// Blocks as a text file shows them.
std::string text_of(const std::vector<OcrBlock>& blocks) {
    // Every line ends in CRLF and every block adds one more, so a block of lines "a" and "b" gives
    // "a\r\nb\r\n\r\n".
    std::string text;
    for (const OcrBlock& block : blocks) {
        for (const std::string& line : block.lines)
            text += line + "\r\n";
        text += "\r\n";
    }
    return text;
}

Bytes page_of(const std::vector<OcrBlock>& blocks) {
    return test::ocr_page(blocks).text_only();
}

// Points into `record` itself, so that a test can overwrite character codes in place. Blocks count
// from 0.
uint8_t* first_character(Bytes& record, uint32_t block) {
    const uint8_t* item = first_item(record.data(), daof_entry(record.data(), block));
    return recognition_characters(item_data(record.data(), item));
}

/// What a writer of this mode makes of pages in memory.
std::string written(uint32_t mode, const std::vector<Bytes>& pages) {
    int status = -1;
    TextWriter* writer = KZ_TXTinit(nullptr, mode, &status);
    EXPECT_EQ(status, 0);
    // The buffer has to hold the whole output, as running out of room makes KZ_TXToutput fail. The
    // '#' filling makes bytes that were counted but not written show up in a comparison.
    std::string buffer(10000, '#');
    EXPECT_EQ(KZ_TXTsetmem(writer, buffer.data(), buffer.size()), 0);
    for (const Bytes& page : pages)
        EXPECT_EQ(KZ_TXToutput(writer, page.data()), 0);
    uint32_t size = 0, end = 0;
    EXPECT_EQ(KZ_TXTfsize(writer, &size), 0);
    EXPECT_EQ(KZ_TXTend(&writer, &end), 0);
    EXPECT_EQ(writer, nullptr);
    EXPECT_EQ(end, size);
    return buffer.substr(0, size);
}

class TextOutput : public ::testing::Test {
  protected:
    // KZ_OCRsetlang takes no writer, so a setting would leak into the next test. The UTF-8 tests
    // that set no language count on this.
    void TearDown() override { KZ_OCRsetlang(0, 0); }
};

TEST_F(TextOutput, Utf8HasEveryLanguage) {
    const test::DecimalComma comma;
    const auto& blocks = test::blocks_of_every_language();
    const test::OcrPage page = test::ocr_page(blocks);
    for (const Bytes& stored : {page.text_only(), page.with_image()}) {
        EXPECT_TRUE(nuvpage_valid(stored.data(), stored.size()));
        EXPECT_EQ(written(kTextUtf8, {stored}), kBom + text_of(blocks));
    }
    EXPECT_EQ(written(kTextUtf8 | kTextNoBom, {page.text_only()}), text_of(blocks));
}

// The blocks of the languages that are set, in a form that other programs read as the same text.
TEST_F(TextOutput, NativeTextSaysTheSameAsUtf8) {
    // The page holds blocks of every language, and `blocks` lists the language numbers that may
    // come through. In the first case bits 0 and 1 are set, the output is CP932, and only blocks
    // of languages 1 and 2 are expected.
    const struct {
        uint32_t language, language2;
        const char* charset;
        std::vector<uint8_t> blocks;
    } cases[] = {
        {1 << 0 | 1 << 1, 0, "CP932", {1, 2}}, {1 << 2 | 1 << 1, 0, "GBK", {1, 3}},
        {1 << 2, 1 << 8, "CP950", {4}},        {1 << 20, 0, "CP949", {5}},
        {1 << 1, 0, "ISO-8859-1", {1}},        {0, 128, "ISO-8859-1", {16}},
        {0, 129, "ISO-8859-2", {32}},          {0, 130, "ISO-8859-4", {64}},
        {0, 131, "ISO-8859-5", {80}},          {1 << 3, 4, "ISO-8859-7", {112}},
    };
    const Bytes page = page_of(test::blocks_of_every_language());
    for (const auto& c : cases) {
        SCOPED_TRACE(c.charset);
        ASSERT_EQ(KZ_OCRsetlang(c.language, c.language2), 0);
        std::vector<OcrBlock> blocks;
        for (const OcrBlock& block : test::blocks_of_every_language())
            if (std::count(c.blocks.begin(), c.blocks.end(), block.language))
                blocks.push_back(block);
        // Mode 0 writes the native charset, so the bytes are recoded to UTF-8 before they are
        // compared.
        EXPECT_EQ(test::Recoder(c.charset, "UTF-8")(written(0, {page})), text_of(blocks));
    }
}

TEST_F(TextOutput, AccentsWouldReadAsAsianCharacters) {
    const Bytes page = page_of({{1, {"Café ×2"}}});
    ASSERT_EQ(KZ_OCRsetlang(1 << 0 | 1 << 1, 0), 0);
    // In CP932 the byte E9 opens a two-byte character and D7 is a half-width katakana, so é and ×
    // are dropped here. With bit 1 alone the output is ISO-8859-1 and both stay.
    EXPECT_EQ(written(0, {page}), "Caf 2\r\n\r\n");
    ASSERT_EQ(KZ_OCRsetlang(1 << 1, 0), 0);
    // The literal is split because a hex escape takes every hex digit that follows: "\xD72" would
    // be one escape.
    EXPECT_EQ(written(0, {page}),
              "Caf\xE9 \xD7"
              "2\r\n\r\n");
}

TEST_F(TextOutput, LeavesOutWhatIsNoText) {
    OcrBlock picture{1, {"picture"}}, other{1, {"other"}}, unknown{99, {"unknown"}};
    picture.kind = 5;
    other.kind = kBlockOtherText;
    OcrBlock title{1, {"title"}}, gap{2, {"東京"}};
    title.kind = kBlockTitle;
    test::OcrPage page = test::ocr_page({picture, other, unknown, title, gap});
    // Block 4 is `gap`. The code lies kRecognitionCharacterSize bytes into a character, so the 0
    // goes over 東 and only 京 is left.
    put_u16(first_character(page.record, 4) + kRecognitionCharacterSize, 0);  // not recognised

    ASSERT_EQ(KZ_OCRsetlang(1 << 0 | 1 << 1, 0), 0);
    EXPECT_EQ(written(kTextUtf8 | kTextNoBom, {page.text_only()}), "title\r\n\r\n京\r\n\r\n");
    EXPECT_EQ(written(0, {page.text_only()}), "title\r\n\r\n\x8B\x9E\r\n\r\n");
}

TEST_F(TextOutput, OneDocumentOverSeveralOutputs) {
    const Bytes page = page_of({{1, {"one"}}});
    const std::string text = "one\r\n\r\n";
    int status;
    TextWriter* writer = KZ_TXTinit(nullptr, kTextUtf8, &status);
    ASSERT_TRUE(writer);
    // The BOM belongs to the document, not to the output: the second and third outputs go on with
    // the first document and have none. The third ends it, so the fourth starts with a BOM again.
    const struct {
        uint32_t end_document;
        std::string expected;
    } outputs[] = {{0, kBom + text}, {0, text}, {1, text}, {1, kBom + text}};
    for (const auto& output : outputs) {
        std::string buffer(100, '#');
        uint32_t size = 0;
        // KZ_TXTtermoutput takes the target away but keeps the writer, so each round starts
        // without one and output is refused until KZ_TXTsetmem succeeds.
        EXPECT_EQ(KZ_TXToutput(writer, page.data()), -1907);
        EXPECT_EQ(KZ_TXTsetmem(writer, buffer.data(), 0), -1901);
        EXPECT_EQ(KZ_TXTsetmem(writer, buffer.data(), 100), 0);
        EXPECT_EQ(KZ_TXToutput(writer, page.data()), 0);
        EXPECT_EQ(KZ_TXTtermoutput(writer, &size, output.end_document), 0);
        EXPECT_EQ(buffer.substr(0, size), output.expected);
    }
    // The next document has no page of its own.
    char buffer[10];
    EXPECT_EQ(KZ_TXTsetmem(writer, buffer, sizeof buffer), 0);
    // 1003 tells that no page was written. The writer is still ended and its pointer cleared,
    // which is why the second KZ_TXTend returns -1907.
    EXPECT_EQ(KZ_TXTtermoutput(writer, nullptr, 1), 1003);
    EXPECT_EQ(KZ_TXTend(&writer, nullptr), 1003);
    EXPECT_EQ(KZ_TXTend(&writer, nullptr), -1907);
}

TEST_F(TextOutput, LeavesOutCodesWithoutACharacter) {
    test::OcrPage unknown = test::ocr_page({{2, {"漢字ひ"}}});
    // Characters are 28 bytes apart, so this replaces the code of the second one, 字.
    put_u16(first_character(unknown.record, 0) + 28 + kRecognitionCharacterSize, 0x7E7E);
    EXPECT_EQ(written(kTextUtf8 | kTextNoBom, {unknown.text_only()}), "漢ひ\r\n\r\n");
}

TEST_F(TextOutput, FailuresKeepWhatWasWritten) {
    const test::OcrPage page = test::ocr_page({{1, {"abcdefgh"}}});

    int status;
    TextWriter* writer = KZ_TXTinit(nullptr, kTextUtf8 | kTextNoBom, &status);
    ASSERT_TRUE(writer);
    std::string buffer(10, '#');
    // Seven of the eight letters fit. They stay in the buffer after the failure, and the bytes
    // past the limit are untouched.
    ASSERT_EQ(KZ_TXTsetmem(writer, buffer.data(), 7), 0);
    EXPECT_EQ(KZ_TXToutput(writer, page.text_only().data()), -1904);
    EXPECT_EQ(buffer, "abcdefg###");
    EXPECT_EQ(KZ_outputtext(writer, page.record.data()), -1007);
    EXPECT_EQ(KZ_outputtext(nullptr, page.record.data()), 0);
    EXPECT_EQ(KZ_TXTend(&writer, nullptr), 1003) << "no page was written whole";
}

TEST_F(TextOutput, ARefusedModeLeavesTheFileAlone) {
    const std::string path = testing::TempDir() + "nuv_text_writer_test";
    test::write_file(path, {'o', 'l', 'd'});
    int status = 0;
    // The mode has to be checked before the path is opened, or the old content would be lost.
    for (const uint32_t mode : {1u, 3u, 4u, 5u, 7u}) {
        EXPECT_EQ(KZ_TXTinit(path.c_str(), mode, &status), nullptr);
        EXPECT_EQ(status, -1901);
    }
    TextWriter* writer = KZ_TXTinit(nullptr, kTextUtf8, &status);
    EXPECT_EQ(KZ_TXTsetfile(writer, path.c_str(), 1), -1901);
    EXPECT_EQ(test::read_file(path), (Bytes{'o', 'l', 'd'}));
    EXPECT_EQ(KZ_TXTsetfile(writer, path.c_str(), 0), 0);
    EXPECT_EQ(KZ_TXToutput(writer, page_of({{1, {"new"}}}).data()), 0);
    EXPECT_EQ(KZ_TXTend(&writer, nullptr), 0);
    // "new" and two CRLFs make 7 bytes after the BOM, and nothing of "old" is left.
    EXPECT_EQ(test::read_file(path).size(), kBom.size() + 7);
    std::filesystem::remove(path);

    EXPECT_EQ(KZ_TXTinit("/no/such/folder/x", 0, &status), nullptr);
    EXPECT_EQ(status, -1903);
}

}  // namespace
}  // namespace nuv
