// Font objects: when they are written, and those of Western and East Asian text.
//
// No font is embedded: the objects name fonts that viewers have or replace. Each is written once,
// behind the first text that uses it.
#include "writers/pdf/fonts.h"

#include <algorithm>

namespace nuv {
namespace {

// One entry serves both writing directions of a language: only the encoding differs between them,
// while name, collection and widths are shared. The half_width text goes unchanged into the /W
// array as triples of first character, last character and width, so "231 389 500" makes characters
// 231 to 389 half as wide as the default of 1000.
struct CidFont {
    int horizontal, vertical;
    const char* name;
    const char* horizontal_encoding;
    const char* vertical_encoding;
    const char* ordering;  // the character collection
    int supplement;
    const char* half_width;  // the characters that are 500 wide; all others are 1000
};

constexpr CidFont kCidFonts[] = {
    {kFontJapanese, kFontJapaneseVertical, "MS-Gothic", "90ms-RKSJ-H", "90ms-RKSJ-V", "Japan1", 2,
     "231 389 500 \n631 631 500 \n"},
    {kFontSimplifiedChinese, kFontSimplifiedChineseVertical, "SimHei", "GBK2K-H", "GBK2K-V", "GB1",
     4, "1 95 500 \n"},
    {kFontTraditionalChinese, kFontTraditionalChineseVertical, "big5", "ETen-B5-H", "ETen-B5-V",
     "CNS1", 0, "13648 13742 500 \n"},
    {kFontKorean, kFontKoreanVertical, "Dotum", "KSC-EUC-H", "KSC-EUC-V", "Korea1", 2,
     "8094 8188 500 \n"},
};

// One object is enough here: Helvetica is a standard PDF font, so neither widths nor a descriptor
// have to be given.
int write_helvetica(PdfWriter& writer, int32_t* object) {
    const int status = GetAndReserveObject(writer, 0, object);
    return status ? status
                  : PDF_write(writer, *object,
                              " 0 obj\n<< \n/Type /Font \n/Subtype /Type1 \n/BaseFont /Helvetica \n"
                              "/Encoding /WinAnsiEncoding \n>> \nendobj\n");
}

// Writes two objects, the descendant font and, under the next number, its descriptor. Both numbers
// must already be reserved in the current cross-reference section, or SetCurrentOffsetToObject
// returns an error.
int write_descendant(PdfWriter& writer, const CidFont& font, int32_t object) {
    const int32_t descriptor = object + 1;
    int status = SetCurrentOffsetToObject(writer, object);
    if (!status) {
        status = PDF_write(writer, object,
                           " 0 obj\n<< \n/Type /Font \n/Subtype /CIDFontType2 \n/BaseFont /",
                           font.name, " \n/WinCharSet 128 \n/FontDescriptor ", descriptor,
                           " 0 R \n/CIDSystemInfo \n<< \n");
    }
    if (!status) status = Write_StringTag(writer, "Registry", "Adobe");
    if (!status) status = Write_StringTag(writer, "Ordering", font.ordering);
    if (!status) {
        // /DW2 is for vertical text: the origin of a character lies 864 above the baseline, and
        // each character moves the position down by 1000.
        status = PDF_write(writer, "/Supplement ", font.supplement, " \n>> \n/DW 1000 \n/W [ \n",
                           font.half_width, "] \n/DW2 [864 -1000] \n>> \nendobj\n");
    }
    if (!status) status = SetCurrentOffsetToObject(writer, descriptor);
    return status ? status
                  : PDF_write(writer, descriptor,
                              " 0 obj\n<< \n/Type /FontDescriptor \n/FontName /", font.name,
                              " \n/Flags 39 \n/FontBBox [ -150 -136 1100 864 ] \n/StemV 91 \n"
                              "/ItalicAngle 0 \n/CapHeight 864 \n/XHeight 604 \n/Ascent 864 \n"
                              "/Descent -136 \n>> \nendobj\n");
}

// Fonts without a case of their own go to Add_Font_CID, which returns an error for numbers that
// are not in its table.
int write_font(PdfWriter& writer, int font, int32_t* object) {
    switch (font) {
        case kFontLatin1:
            return write_helvetica(writer, object);
        case kFontLatin2:
        case kFontLatin4:
        case kFontCyrillic:
        case kFontGreek:
        case kFontTurkish:
            return Add_Font_ToUni(writer, font, object);
        default:
            return Add_Font_CID(writer, font, object);
    }
}

}  // namespace

/// The horizontal and the vertical font of a language share their descendant, which stands right
/// behind the one that was written first.
int Add_Font_CID(PdfWriter& writer, int font, int32_t* object) {
    const auto found = std::find_if(
        std::begin(kCidFonts), std::end(kCidFonts),
        [font](const CidFont& cid) { return cid.horizontal == font || cid.vertical == font; });
    if (found == std::end(kCidFonts)) return NUV_ERR_W_OBJECT;
    const bool vertical = font == found->vertical;
    // The object number of the other direction's font, or 0 if that is not written yet. Font
    // numbers start at 1 and the array at 0, hence the subtraction.
    const int32_t twin = writer.font_objects[(vertical ? found->horizontal : found->vertical) - 1];

    // The first font of a pair reserves three numbers in a row: itself, the descendant and the
    // descriptor. If the horizontal font becomes object 20, these are 21 and 22. A vertical font
    // that follows as object 40 reserves only its own number and refers to 21, which is twin + 1.
    // Anything that changes this numbering must also change the sum below.
    int status = GetAndReserveObject(writer, twin ? 0 : 2, object);
    const int32_t descendant = (twin ? twin : *object) + 1;
    if (!status) {
        status = PDF_write(
            writer, *object, " 0 obj\n<< \n/Type /Font \n/Subtype /Type0 \n/BaseFont /",
            found->name, " \n/DescendantFonts [ ", descendant, " 0 R ] \n/Encoding /",
            vertical ? found->vertical_encoding : found->horizontal_encoding, " \n>> \nendobj\n");
    }
    // With a twin, the descendant and its descriptor exist already, so only the first font of a
    // pair goes on to write them.
    return status || twin ? status : write_descendant(writer, *found, descendant);
}

// The page notes every font it is given, including those an earlier page caused to be written,
// while the loop writes only the new ones. If fonts has the bits of fonts 1 and 3 and font 1 is
// already written, just font 3 gets an object, and its number goes to font_objects[2].
int PDF_Add_Font(PdfWriter& writer, uint32_t fonts, PdfPageRecord& page) {
    page.fonts |= fonts;
    for (int font = 1; font <= static_cast<int>(kPdfFonts); ++font) {
        if (!(fonts & ~writer.fonts_written & font_bit(font))) continue;
        writer.fonts_written |= font_bit(font);
        const int status = write_font(writer, font, &writer.font_objects[font - 1]);
        if (status) return status;
    }
    return 0;
}

}  // namespace nuv
