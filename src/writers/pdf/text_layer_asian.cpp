// East Asian text. Each ideograph stands alone, at its place and in its size. Letters and digits
// are half as wide in the fonts: a run of them gets the size that makes it as wide as on the scan.
#include <algorithm>
#include <limits>

#include "common/daof.h"
#include "writers/codes/folding.h"
#include "writers/pdf/fonts.h"
#include "writers/pdf/text_layer.h"

namespace nuv {
namespace {

bool is_single_byte(uint16_t code) {
    return code <= 0xFF;
}

bool is_vertical(int font) {
    return font == kFontJapaneseVertical || font == kFontSimplifiedChineseVertical ||
           font == kFontTraditionalChineseVertical || font == kFontKoreanVertical;
}

/// From here on Big5 fonts have no characters: the first candidate below counts, or a space.
uint16_t rm_tcn_extention(const uint8_t* character, uint32_t candidates) {
    constexpr uint16_t kExtension = 0xFA00, kSpace = 0xA140;
    for (uint32_t i = 0; i < candidates; ++i) {
        const uint16_t code =
            get_u16(character + kRecognitionCharacterSize + kRecognitionCandidateSize * i);
        if (code < kExtension) return code;
    }
    return kSpace;
}

/// The character in the encoding of the font.
uint16_t code_of(int font, const uint8_t* character, uint32_t candidates) {
    const uint16_t code = character_code(character);
    switch (font) {
        case kFontJapanese:
            return JPN2SBYTE(code);
        case kFontJapaneseVertical:
            return JTOSJIS(code);
        case kFontSimplifiedChinese:
        case kFontSimplifiedChineseVertical:
            return SCN2SBYTE(code);
        case kFontTraditionalChinese:
        case kFontTraditionalChineseVertical:
            return TCN2SBYTE(rm_tcn_extention(character, candidates));
        default:
            return KR2SBYTE(code);
    }
}

/// Characters whose ink doesn't reach from the base line to the top. Where their origin lies from
/// the top left corner of the box, in halves of its width and height.
struct Placement {
    int font;
    uint16_t first, last;  // JIS codes, in other languages those of the font
    int right_widths, down_widths, down_heights;
};
constexpr Placement kPlacements[] = {
    {kFontJapanese, 0x2126, 0x2126, -4, 0, 4},
    {kFontJapanese, 0x213C, 0x213D, 0, 1, 0},
    {kFontJapanese, 0x2141, 0x2141, 0, 0, 4},
    {kFontJapanese, 0x2144, 0x2144, 0, 0, 5},
    {kFontJapanese, 0x2148, 0x2149, 0, 0, 6},
    {kFontJapanese, 0x2156, 0x2156, -3, 5, 0},
    {kFontJapanese, 0x2158, 0x2158, -3, 5, 0},
    {kFontJapanese, 0x306C, 0x306C, 0, 1, 0},
    {kFontSimplifiedChinese, 0xD2BB, 0xD2BB, 0, 0, 8},
    {kFontTraditionalChinese, 0xA141, 0xA141, 0, 0, 4},
    {kFontTraditionalChinese, 0xA142, 0xA144, 0, 0, 5},
    {kFontTraditionalChinese, 0xA158, 0xA158, 0, 0, 14},
    {kFontTraditionalChinese, 0xA175, 0xA175, 0, 0, 4},
    {kFontTraditionalChinese, 0xA440, 0xA440, 0, 0, 8},
    {kFontKorean, 0xA1A4, 0xA1A4, 0, 0, 4},
    {kFontKorean, 0xA1AA, 0xA1AA, 0, 1, 0},
    {kFontKorean, 0xA1AD, 0xA1AD, 0, 1, 0},
    {kFontKorean, 0xA1AE, 0xA1B1, 0, 0, 8},
    {kFontKorean, 0xA1EB, 0xA1EB, 0, 0, 4},
    {kFontKorean, 0xA2AB, 0xA2AB, 0, 0, 8},
};

TextOrigin origin_of(int font, const uint8_t* character, uint16_t code) {
    const int x = get_u16(character), y = get_u16(character + 2);
    const int width = get_u16(character + 4), height = get_u16(character + 6);
    const uint16_t engine_code = character_code(character);
    if (is_vertical(font)) {
        // Vertical text hangs from the middle of its top edge. Comma and full stop are small and
        // stand at the right.
        const bool at_right =
            font == kFontJapaneseVertical && (engine_code == 0x2124 || engine_code == 0x2125);
        return {at_right ? x - width : x + width / 2, y - 1};
    }
    if (is_single_byte(code)) {
        const bool tall = font == kFontJapanese && code == '(';
        return {x, y + (tall ? height : Excmojipos(character, code, false))};
    }
    const uint16_t shape = font == kFontJapanese ? engine_code : code;
    for (const Placement& place : kPlacements) {
        if (place.font == font && shape >= place.first && shape <= place.last)
            return {x + place.right_widths * width / 2,
                    y + place.down_widths * width / 2 + place.down_heights * height / 2};
    }
    return {x, y + height};
}

/// Writes the pieces of one recognition record.
class AsianText {
  public:
    AsianText(PdfWriter& writer, TextContext& context, int font, const uint8_t* text)
        : writer_(writer),
          context_(context),
          font_(font),
          candidates_(recognition_candidate_count(text)),
          step_(recognition_character_size(text)) {}

    int write_line(const uint8_t* line, const uint8_t* character) {
        const double spacing = line_spacing(line, character);
        int status = 0;
        for (uint32_t left = line_length(line); !status && left;) {
            const Run run = take_run(character, left);
            status = write_run(character, run, spacing);
            character += run.length * step_;
            left -= run.length;
        }
        return status;
    }

  private:
    struct Run {
        uint32_t length = 1;
        int right;      // edge, pixels
        int bytes = 0;  // 0: an ideograph
    };

    uint16_t code(const uint8_t* character) const { return code_of(font_, character, candidates_); }

    double line_spacing(const uint8_t* line, const uint8_t* first) const {
        const auto pixels = static_cast<int16_t>(get_u16(line + 4));
        return 8.0 *
               std::min(pixels * 72.0 / get_u16(context_.record + 10), 0.075 * get_u16(first + 12));
    }

    /// Letters and what follows them. An ideograph right behind a letter ends the run and belongs
    /// to it; behind a space it begins a piece of its own.
    Run take_run(const uint8_t* character, uint32_t left) const {
        const auto right_edge = [](const uint8_t* c) { return get_u16(c) + get_u16(c + 4); };
        Run run;
        run.right = right_edge(character);
        uint16_t previous = code(character);
        if (!is_single_byte(previous) || is_vertical(font_)) return run;
        run.bytes = 1;
        while (previous != 0 && run.length < left) {
            character += step_;
            const uint16_t next = code(character);
            if (!is_single_byte(next) && previous == ' ') break;
            run.right = std::max(run.right, right_edge(character));
            run.bytes += is_single_byte(next) ? 1 : 2;
            ++run.length;
            previous = is_single_byte(next) ? next : 0;
        }
        return run;
    }

    int write_run(const uint8_t* first, const Run& run, double spacing) {
        constexpr int kByteWidth = 833;  // half an em, see fitted_size
        int size = get_u16(first + 12);
        const int fitted =
            fitted_size(context_, size, run.right - get_u16(first), run.bytes * kByteWidth);
        if (fitted) {
            size = fitted;
            spacing = 0;
        }

        int status = set_spacing(spacing);
        if (!status) {
            status =
                begin_text(writer_, context_, font_, size, origin_of(font_, first, code(first)));
        }
        if (!status) status = PDF_write(writer_, "<");
        for (uint32_t i = 0; !status && i < run.length; ++i) {
            const uint16_t next = code(first + i * step_);
            status = PDF_write(writer_, Padded{next, is_single_byte(next) ? 2 : 4, 16});
        }
        return status ? status : PDF_write(writer_, "> Tj\n");
    }

    int set_spacing(double spacing) {
        if (spacing == spacing_) return 0;
        spacing_ = spacing;
        // Vertical text runs toward smaller coordinates.
        return PDF_write(writer_, Decimal{is_vertical(font_) ? -spacing : spacing, 2}, " Tc\n");
    }

    PdfWriter& writer_;
    TextContext& context_;
    const int font_;
    const uint32_t candidates_, step_;
    double spacing_ = std::numeric_limits<double>::quiet_NaN();  // the last one written
};

}  // namespace

int WriteAsianLang(PdfWriter& writer, TextContext& context, int font, const uint8_t* text) {
    AsianText out(writer, context, font, text);
    const uint8_t* character = recognition_characters(text);
    int status = 0;
    for (uint32_t i = 0; !status && i < recognition_line_count(text); ++i) {
        const uint8_t* line = recognition_line(text, i);
        if (line_length(line) == 0) continue;
        status = out.write_line(line, character);
        character += line_length(line) * recognition_character_size(text);
    }
    return status;
}

}  // namespace nuv
