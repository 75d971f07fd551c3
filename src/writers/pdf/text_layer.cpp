// The text layer of a page: its recognised text, each piece at its place. Over an image of the page
// it is invisible, so that the scan can be searched and copied; without an image it is the page.
#include "writers/pdf/text_layer.h"

#include <algorithm>

#include "common/daof.h"
#include "writers/codes/unicode.h"
#include "writers/pdf/fonts.h"

namespace nuv {
namespace {

// Turns the analysis record of a page into PDF text operators. PDF_WriteTextObject makes the
// stream object, PDF_WriteTextStream frames its body, and write_blocks sends each recognition item
// to the East Asian or the European writer, as the language of its entry decides. Those writers
// come back here for font, size and base line. They share the TextContext, which remembers the
// font set in the stream and gathers the fonts used; that set is complete once the stream is
// produced, so PDF_Add_Font comes after it.
bool is_right_angle(int rotation) {
    return rotation == 0 || rotation == 90 || rotation == 180 || rotation == 270;
}

/// 0 for text of an unknown language.
int font_of(uint8_t language, bool vertical) {
    switch (code_set_of(language)) {
        case CodeSet::kJis:
            return vertical ? kFontJapaneseVertical : kFontJapanese;
        case CodeSet::kGb2312:
            return vertical ? kFontSimplifiedChineseVertical : kFontSimplifiedChinese;
        case CodeSet::kBig5:
            return vertical ? kFontTraditionalChineseVertical : kFontTraditionalChinese;
        case CodeSet::kKsc5601:
            return vertical ? kFontKoreanVertical : kFontKorean;
        case CodeSet::kLatin1:
            return kFontLatin1;
        case CodeSet::kLatin2:
            return kFontLatin2;
        case CodeSet::kLatin4:
            return kFontLatin4;
        case CodeSet::kLatin5:
            return kFontTurkish;
        case CodeSet::kCyrillic:
            return kFontCyrillic;
        case CodeSet::kGreek:
            return kFontGreek;
        case CodeSet::kNone:
            break;
    }
    return 0;
}

int write_item(PdfWriter& writer, TextContext& context, int font, const uint8_t* text) {
    int status;
    switch (font) {
        case kFontSimplifiedChinese:
        case kFontSimplifiedChineseVertical:
            // Their encoding came with PDF 1.4.
            if (context.minor_version < 4) return NUV_ERR_W_PDF_VERSION;
            [[fallthrough]];
        case kFontJapanese:
        case kFontJapaneseVertical:
        case kFontTraditionalChinese:
        case kFontTraditionalChineseVertical:
        case kFontKorean:
        case kFontKoreanVertical:
            status = WriteAsianLang(writer, context, font, text);
            break;
        default:
            status = WriteEurolang(writer, context, font, text);
    }
    context.fonts |= font_bit(font);
    return status;
}

int write_blocks(PdfWriter& writer, TextContext& context) {
    const uint8_t* record = context.record;
    int status = 0;
    for (uint32_t i = 0; !status && i < daof_entry_count(record); ++i) {
        const uint8_t* entry = daof_entry(record, i);
        // Each direction but horizontal counts as vertical; this changes the font of the four East
        // Asian sets alone.
        const int font = font_of(entry_language(entry), entry_direction(entry) != kTextHorizontal);
        if (!is_text_kind(entry_kind(entry)) || !font) continue;
        auto* item = first_item(record, entry);
        for (; !status && item; item = next_item(record, item))
            if (item_kind(item) == kItemRecognition)
                status = write_item(writer, context, font, item_data(record, item));
    }
    return status;
}

/// The text's place on the page as it is stored, which viewers turn back by `rotation`.
int setchpos(PdfWriter& writer, const TextContext& context, TextOrigin origin) {
    const uint8_t* record = context.record;
    const int width = get_u16(record + 6), height = get_u16(record + 8);
    const int x_res = get_u16(record + 10);
    const int y_res = get_u16(record + 14) ? get_u16(record + 14) : x_res;
    // Pixels count down from the top, PDF units up from the bottom. On a page of 2480 by 3508
    // pixels at 300 dpi the origin (300, 600) has up = 2908 and right = 2180: it lands at 72.00
    // 697.92 unrotated, and at 697.92 523.20 with rotation 90.
    const int right = width - origin.x, up = height - origin.y;

    const char* turn = "1 0 0 1 ";
    int x = origin.x, y = up;
    if (context.rotation == 90) {
        turn = "0 -1 1 0 ";
        x = up;
        y = right;
    } else if (context.rotation == 180) {
        turn = "-1 0 0 -1 ";
        x = right;
        y = origin.y;
    } else if (context.rotation == 270) {
        turn = "0 1 -1 0 ";
        x = origin.y;
        y = origin.x;
    }
    return PDF_write(writer, turn, Decimal{x * 72.0 / x_res, 2}, " ", Decimal{y * 72.0 / y_res, 2},
                     " Tm\n");
}

}  // namespace

int begin_text(PdfWriter& writer, TextContext& context, int font, int size, TextOrigin origin) {
    // Tf stays in force until the next one, so a further piece in the same font and size needs
    // just its matrix.
    if (font != context.font || size != context.font_size) {
        const int status = PDF_write(writer, "/F", font, " ", Decimal{size / 2.0, 1}, " Tf\n");
        if (status) return status;
        context.font = font;
        context.font_size = size;
    }
    return setchpos(writer, context, origin);
}

int fitted_size(const TextContext& context, int size, int64_t pixels, int64_t units) {
    // 2 * 72 half points to an inch, 5000 / 3 units to the em.
    constexpr int64_t kHalfPointUnits = 240000;
    if (units <= 0) return 0;
    // Five half-em characters of 833 units over 150 pixels at 300 dpi give 150 * 240000 / (4165 *
    // 300) = 28 half points, or 14 points. From 8948 pixels on the product no longer fits into 32
    // bits.
    const int64_t fitted = pixels * kHalfPointUnits / (units * get_u16(context.record + 10));
    // The cap limits what an overly wide box can do: size 24 grows to 36 at most. On 0 the callers
    // keep the recorded size.
    return fitted <= 0 ? 0 : static_cast<int>(std::min<int64_t>(fitted, size * 3 / 2));
}

int Excmojipos(const uint8_t* character, uint16_t code, bool low_hyphen) {
    const int width = get_u16(character + 4), height = get_u16(character + 6);
    switch (code) {
        case '"':
        case '\'':
        case '^':
        case '`':
            return 5 * height / 2;
        case '(':
            return 3 * height / 4;
        case '-':
            // A dash is too flat for its height to tell its place, so its width is the measure.
            return low_hyphen ? width : width / 2;
        case '=':
            return 2 * height;
        case 'g':
        case 'j':
        case 'p':
        case 'q':
        case 'y':
            return 2 * height / 3;
        default:
            return height;
    }
}

int PDF_WriteTextStream(PdfWriter& writer, TextContext& context) {
    if (!context.record || !is_right_angle(context.rotation)) return NUV_ERR_W_ARGUMENT;
    // The producer may run twice for one object. With the font left over from the first run,
    // begin_text could leave out the first Tf and the second body would differ.
    context.fonts = 0;
    context.font = context.font_size = 0;

    const bool visible = context.flags & kTextVisible;
    const bool coloured = visible && context.flags & (kTextRed | kTextGreen | kTextBlue);
    const auto part = [&](uint32_t flag) { return context.flags & flag ? "1 " : "0 "; };
    int status = 0;
    // PDF allows q and Q only outside a text object, so they enclose BT and ET; the colour ends
    // with the text.
    if (coloured)
        status = PDF_write(writer, "q ", part(kTextRed), part(kTextGreen), part(kTextBlue), "rg\n");
    if (!status) status = PDF_write(writer, "BT\n", visible ? "0" : "3", " Tr\n");
    if (!status) status = write_blocks(writer, context);
    return status ? status : PDF_write(writer, coloured ? "ET\nQ\n" : "ET\n");
}

int PDF_WriteTextObject(PdfWriter& writer, PdfPageRecord& page, const uint8_t* record,
                        uint32_t ocr_bytes) {
    if (page.text_object) return NUV_ERR_W_PAGE;
    // The text turns against /Rotate: 90 on the page gives 270 here. 0 stays 0, since 360 would
    // fail the check in PDF_WriteTextStream.
    TextContext context{record, writer.minor_version, page.rotation ? 360 - page.rotation : 0,
                        page.images.empty() ? kTextVisible : 0u};
    constexpr uint32_t kFrame = 100;  // what stands around the text
    // The added frame also lifts the hint of a small record to 100, below which a body is never
    // compressed.
    int status = PDF_CreateStreamObject(
        writer, ocr_bytes + kFrame,
        [&context](PdfWriter& out) { return PDF_WriteTextStream(out, context); },
        !(writer.control & NUV_PDF_RAW_TEXT), &page.text_object);
    if (!status) status = PDF_Add_Font(writer, context.fonts, page);
    if (!status && writer.control & NUV_PDF_PLAIN_TEXT)
        status = PDF_WritePlaneText(writer, record, &page.plain_text_object);
    return status;
}

}  // namespace nuv
