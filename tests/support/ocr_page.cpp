/*
 * Builds analysis records with recognised text from UTF-8 lines, together with the words and boxes
 * that a reader should get back. ocr_page() makes a record with one entry for each block, and
 * add_text() then adds the recognition item of each. While a Setter moves across the block it
 * writes every character's box and code and gathers the words, so both come from the same
 * positions. The finished record can be wrapped as a stored page with or without an image.
 */
#include "support/ocr_page.h"

#include <algorithm>
#include <stdexcept>

#include "support/recode.h"

namespace nuv::test {
namespace {

constexpr double kAscent = 0.86;  // of the font's height; the rest is below the base line
constexpr double kLineStep = 1.6;

struct Charset {
    uint8_t language;
    const char* name;
};
constexpr Charset kCharsets[] = {
    {1, "ISO-8859-1"},  {2, "EUC-JP-MS"},    {3, "GBK"},          {4, "CP950"},
    {5, "CP949"},       {16, "ISO-8859-1"},  {32, "ISO-8859-2"},  {64, "ISO-8859-4"},
    {80, "ISO-8859-5"}, {112, "ISO-8859-7"}, {144, "ISO-8859-9"},
};

bool is_asian(const OcrBlock& block) {
    return block.language >= 2 && block.language <= 5;
}

std::u32string characters(const std::string& utf8) {
    const std::string bytes = Recoder("UTF-8", "UTF-32LE")(utf8).value();
    std::u32string text;
    // UTF-32 takes four bytes for each character, so the length of the result is the number of
    // character entries needed.
    for (size_t i = 0; i < bytes.size(); i += 4)
        text += get_u32(reinterpret_cast<const uint8_t*>(&bytes[i]));
    return text;
}

std::string utf8(char32_t c) {
    // Takes the character's bytes as they lie in memory, which is UTF-32LE on a little-endian
    // machine.
    return Recoder("UTF-32LE", "UTF-8")({reinterpret_cast<const char*>(&c), 4}).value();
}

uint16_t code_of(const OcrBlock& block, char32_t c) {
    // Full-width forms follow the order of ASCII: 'A' is 0x41 and becomes 0xFF21. The space has
    // its own place at 0x3000.
    if (is_asian(block) && c < 0x80) c = c == ' ' ? 0x3000 : c + 0xFEE0;
    const auto charset =
        std::find_if(std::begin(kCharsets), std::end(kCharsets),
                     [&](const Charset& set) { return set.language == block.language; });
    // A language without a charset keeps the character's own number as its code.
    if (charset == std::end(kCharsets)) return c;
    const auto code = Recoder("UTF-8", charset->name)(utf8(c));
    if (!code || code->size() > 2)
        throw std::invalid_argument(utf8(c) + " is not in " + charset->name);
    // Without the cast a signed char would be extended: 0xE9 would become 0xFFE9.
    if (code->size() == 1) return static_cast<uint8_t>((*code)[0]);
    const uint16_t value = static_cast<uint8_t>((*code)[0]) << 8 | static_cast<uint8_t>((*code)[1]);
    // Clearing the high bits turns the EUC code into the JIS code: 0xC6FC becomes 0x467C.
    return block.language == 2 ? value & 0x7F7F : value;
}

bool one_of(const char32_t* set, char32_t c) {
    return std::u32string_view(set).find(c) != std::u32string_view::npos;
}

/// To the next character, in heights of the font.
double advance(const OcrBlock& block, char32_t c) {
    // Comes first, so in vertical text a space or Latin letter also takes a full height.
    if (block.vertical || c >= 0x1100) return 1;
    // ASCII advances by half a height although its code is that of the full-width form.
    if (is_asian(block)) return 0.5;
    if (one_of(U" iljtfI.,:;'!|()", c)) return 0.28;
    if (one_of(U"mwMW", c)) return 0.83;
    return c >= 'A' && c <= 'Z' ? 0.68 : 0.55;
}

/// Top and bottom of a character's ink above the base line.
struct Ink {
    double top, bottom;
};
Ink ink(char32_t c) {
    // These flat strokes are above 0x1100 too, so they must be tested before the general case.
    if (one_of(U"一ー", c)) return {0.45, 0.34};
    if (c >= 0x1100) return {0.86, 0};
    // The negative bottom puts the tail below the base line.
    if (one_of(U"gjpqy", c)) return {0.5, -0.24};
    return {one_of(U"acemnorsuvwxz", c) ? 0.52 : 0.72, 0};
}

/// Sets the characters of a block one after the other and collects the words.
class Setter {
  public:
    Setter(const OcrBlock& block, std::vector<OcrWord>& words)
        : block_(block),
          words_(words),
          height_(block.points * kOcrPageResolution / 72.0),
          x_(block.x),
          y_(block.y) {
        // The first line stands at the right. Two lines of 12 points are 50 pixels high and start
        // at block.x + 80, so that the last one comes to lie at block.x.
        if (block.vertical) x_ += (block.lines.size() - 1) * kLineStep * height_;
    }

    void set(char32_t c, uint8_t* character) {
        // The position itself stays fractional and is cut to whole pixels only here, so rounding
        // does not add up along a line.
        const int left = x_, top = y_;
        const double step = advance(block_, c) * height_;
        (block_.vertical ? y_ : x_) += step;
        // Taken between two rounded positions, so the boxes of neighbours meet without a gap.
        const int width = block_.vertical ? height_ : static_cast<int>(x_) - left;
        int ink_top = top, ink_height = height_;
        if (!block_.vertical) {
            // The base line lies 0.86 of the height below the top. For an 'a' 50 pixels high the
            // ink starts about 17 down and is about 26 high.
            ink_top = top + static_cast<int>((kAscent - ink(c).top) * height_);
            ink_height = static_cast<int>((ink(c).top - ink(c).bottom) * height_);
        }
        put_u16(character, left);
        put_u16(character + 2, ink_top);
        put_u16(character + 4, width);
        put_u16(character + 6, ink_height);
        // The size is stored doubled: 12 points give 24.
        put_u16(character + 12, 2 * block_.points);
        // The code goes into the candidate that directly follows the character's fixed part.
        put_u16(character + kRecognitionCharacterSize, code_of(block_, c));
        right_ = std::max(right_, left + width);
        bottom_ = std::max(bottom_, top + static_cast<int>(height_));

        // A space has been written and counted in the block's extent by now, but it belongs to no
        // word.
        if (c == ' ') {
            in_word_ = false;
            return;
        }
        if (!in_word_) words_.push_back({"", left, top, 0, 0});
        in_word_ = true;
        OcrWord& word = words_.back();
        word.text += utf8(c);
        word.width = left + width - word.x;
        // In a horizontal line top equals word.y and the height stays that of the font; in a
        // vertical one it grows with each character.
        word.height = top + static_cast<int>(height_) - word.y;
    }

    void end_line() {
        in_word_ = false;
        // Vertical lines go on to the left and start again at the top.
        x_ = block_.vertical ? x_ - kLineStep * height_ : block_.x;
        y_ = block_.vertical ? block_.y : y_ + kLineStep * height_;
    }

    int width() const { return right_ - block_.x; }
    int height() const { return bottom_ - block_.y; }

  private:
    const OcrBlock& block_;
    std::vector<OcrWord>& words_;
    double height_;  // of the font, pixels
    double x_, y_;
    int right_ = 0, bottom_ = 0;
    bool in_word_ = false;
};

void put_box(uint8_t* at, const OcrBlock& block, const Setter& setter) {
    put_u16(at, block.x);
    put_u16(at + 2, block.y);
    put_u16(at + 4, setter.width());
    put_u16(at + 6, setter.height());
}

void add_text(OcrPage& page, uint32_t index, const OcrBlock& block) {
    std::vector<std::u32string> lines;
    size_t count = 0;
    for (const std::string& line : block.lines) {
        lines.push_back(characters(line));
        count += lines.back().size();
    }
    constexpr uint32_t kCharacter = kRecognitionCharacterSize + kRecognitionCandidateSize;
    // The item is sized for all lines and characters at once. The pointer leads into the record,
    // so the record must not grow while it is being filled.
    uint8_t* text =
        add_item(page.record, index, kItemRecognition,
                 kRecognitionHeaderSize + kRecognitionLineSize * lines.size() + kCharacter * count);
    put_u16(text + 6, lines.size());
    put_u16(text + 18, 1);

    Setter setter(block, page.words);
    uint8_t* character = recognition_characters(text);
    for (uint32_t i = 0; i < lines.size(); ++i) {
        // The characters of all lines follow each other without a break; only these counts tell
        // where a line ends.
        put_u16(recognition_line(text, i), lines[i].size());
        for (const char32_t c : lines[i]) {
            setter.set(c, character);
            character += kCharacter;
        }
        setter.end_line();
    }
    // The extent is known only after the last character, so the boxes in the item and in the
    // block's entry are written at the end.
    put_box(text + 10, block, setter);

    uint8_t* entry = daof_entry(page.record.data(), index);
    put_box(entry + 2, block, setter);
    entry[36] = block.language;
    entry[37] = block.vertical ? 2 : 1;
    entry[38] = 2;
}

}  // namespace

OcrPage ocr_page(const std::vector<OcrBlock>& blocks) {
    std::vector<uint16_t> kinds;
    for (const OcrBlock& block : blocks)
        kinds.push_back(block.kind);
    // The record gets its entries in the order of the blocks, so index i below means the same
    // block in both.
    OcrPage page = {record_with_blocks(kinds), {}};
    put_u16(&page.record[6], kOcrPageWidth);
    put_u16(&page.record[8], kOcrPageHeight);
    put_u16(&page.record[10], kOcrPageResolution);
    for (uint32_t i = 0; i < blocks.size(); ++i)
        add_text(page, i, blocks[i]);
    return page;
}

Bytes OcrPage::with_image() const {
    // Rows are rounded up to whole bytes: 1748 pixels take 219. The bits stay zero, which leaves
    // the image empty.
    constexpr uint32_t size = kPageBitmapHeaderSize + (kOcrPageWidth + 7) / 8 * kOcrPageHeight;
    Bytes bitmap(size);
    put_u32(&bitmap[0], size);
    put_u16(&bitmap[4], kPageBitmapHeaderSize);
    put_u16(&bitmap[6], kOcrPageWidth);
    put_u16(&bitmap[8], kOcrPageHeight);
    put_u16(&bitmap[10], 1);
    put_u16(&bitmap[12], kOcrPageResolution);
    put_u16(&bitmap[16], 1);
    return stored_page(0, {{1, kObjectBitmap, bitmap}, {3, kObjectDaof, record}});
}

Bytes OcrPage::text_only() const {
    return stored_page(1, {{3, kObjectDaof, record}});
}

const std::vector<OcrBlock>& blocks_of_every_language() {
    // Static, so the returned reference stays valid after the call.
    static const std::vector<OcrBlock> blocks = {
        {1, {"Quick brown fox", "jumps over 12 dogs"}, 100, 100},
        {16, {"Café déjà vu", "Größe señor"}, 100, 300},
        {32, {"Příliš žluťoučký", "Łódź Győr"}, 100, 500},
        {64, {"Ķēniņš ūdens", "ąžuolas"}, 100, 700},
        {80, {"Русский текст", "съёмка"}, 100, 900},
        {112, {"Ελληνικά", "ρήμα στίχος"}, 100, 1100},
        {144, {"Türkçe yazı", "İstanbul ağaç"}, 100, 1300},
        {2, {"日本語の文書", "一覧 ABC 123 データ"}, 100, 1500},
        {3, {"简体中文", "第二行 ABC 123"}, 100, 1700},
        {4, {"繁體中文", "第二行 ABC 123"}, 100, 1900},
        {5, {"한국어 문서", "둘째 줄 ABC 123"}, 100, 2100},
        {2, {"縦書きの文書", "二行目"}, 1100, 100, true},
        {3, {"竖排文字", "第二行"}, 1100, 600, true},
        {4, {"直排文字", "第二行"}, 1100, 1100, true},
        {5, {"세로쓰기", "둘째줄"}, 1100, 1600, true},
    };
    return blocks;
}

}  // namespace nuv::test
