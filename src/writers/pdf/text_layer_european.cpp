// European text, word by word: each word is as wide as on the scan, whatever its font there.
#include <algorithm>

#include "common/daof.h"
#include "writers/pdf/font_widths.h"
#include "writers/pdf/fonts.h"
#include "writers/pdf/text_layer.h"

namespace nuv {
namespace {

// Writes a recognition record in a single-byte font, one text piece for each word. WriteEurolang
// walks the lines, take_word measures the next word on the scan and in the width table of the
// font, and write_word derives the size from both and writes the codes. Width and output both use
// the low byte of a code, so they have to stay in step.
const uint16_t* widths_of(int font) {
    switch (font) {
        case kFontLatin1:
            return nuv_fontwidth_latin1;
        case kFontLatin2:
            return nuv_fontwidth_latin2;
        case kFontLatin4:
            return nuv_fontwidth_latin4;
        case kFontCyrillic:
            return nuv_fontwidth_cyrillic;
        case kFontGreek:
            return nuv_fontwidth_greek;
        case kFontTurkish:
            return nuv_fontwidth_turkish;
        default:
            return nullptr;
    }
}

struct Word {
    uint32_t length = 0;
    int right = 0;      // edge, pixels
    int64_t units = 0;  // see fitted_size
};

/// The word at the beginning of `left` characters, with the space that ends it.
Word take_word(const uint8_t* character, uint32_t step, uint32_t left, const uint16_t* widths) {
    Word word;
    // At least one character is taken while any are left, so the caller's loop always moves on.
    // "an ox" gives "an " with length 3, then "ox" with length 2.
    for (bool ended = false; !ended && word.length < left; character += step) {
        const uint16_t code = character_code(character);
        // Codes before the start of the table add no width. The index can reach 255 - kFirstWidth,
        // which a table has to cover.
        const int index = (code & 0xFF) - kFirstWidth;
        if (index >= 0) word.units += widths[index];
        word.right = std::max(word.right, get_u16(character) + get_u16(character + 4));
        ++word.length;
        ended = code <= ' ';
    }
    return word;
}

int write_word(PdfWriter& writer, TextContext& context, int font, const uint8_t* first,
               uint32_t step, const Word& word) {
    const int size = get_u16(first + 12), x = get_u16(first), y = get_u16(first + 2);
    const int fitted = fitted_size(context, size, word.right - x, word.units);
    // The first character sets the base line for the whole word: a "g" 30 pixels tall at y = 100
    // puts it at 120.
    const int base_line = y + Excmojipos(first, character_code(first), true);
    int status = begin_text(writer, context, font, fitted ? fitted : size, {x, base_line});
    if (!status) status = PDF_write(writer, "<");
    for (uint32_t i = 0; !status && i < word.length; ++i)
        status = PDF_write(writer, Padded{character_code(first + i * step) & 0xFFu, 2, 16});
    return status ? status : PDF_write(writer, "> Tj\n");
}

}  // namespace

int WriteEurolang(PdfWriter& writer, TextContext& context, int font, const uint8_t* text) {
    const uint16_t* widths = widths_of(font);
    if (!widths) return NUV_ERR_W_OBJECT;
    const uint32_t step = recognition_character_size(text);
    const uint8_t* character = recognition_characters(text);
    // Character spacing outlasts the piece that set it. What East Asian text left behind would
    // make words wider than the width tables say.
    int status = PDF_write(writer, "0.00 Tc\n");
    for (uint32_t line = 0; line < recognition_line_count(text); ++line) {
        for (uint32_t left = line_length(recognition_line(text, line)); left;) {
            const Word word = take_word(character, step, left, widths);
            if (!status) status = write_word(writer, context, font, character, step, word);
            character += word.length * step;
            left -= word.length;
        }
    }
    return status;
}

}  // namespace nuv
