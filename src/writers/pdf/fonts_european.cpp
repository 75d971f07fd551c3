// Fonts of the European code pages other than Latin-1. An encoding object tells viewers the letter
// of each code, a character map the Unicode value for search and copy.
#include <algorithm>
#include <cstdio>
#include <string>

#include "writers/codes/unicode.h"
#include "writers/pdf/font_widths.h"
#include "writers/pdf/fonts.h"

namespace nuv {
namespace {

// The widths and letters are pieces of PDF syntax that are copied unchanged into arrays. In
// letters, a number sets the code of the name behind it and further names take the codes that
// follow: "165 /Lcaron /Sacute" gives Lcaron to 165 and Sacute to 166. Codes that are passed over
// keep their Windows-1252 letter.
struct EuropeanFont {
    int font;
    CodeSet codes;
    int map_number;       // in the name of the character map
    bool old_euro;        // maps 0x80 to the older euro sign too
    bool map_crlf;        // lines of the character map end with CR LF
    const char* widths;   // of the characters 32 to 255
    const char* letters;  // where they are not those of Windows-1252
};

// A change to the letters of a font may need a change in is_latin1 too, because the encoding
// decides what is seen and the character map what is found and copied.
constexpr EuropeanFont kEuropeanFonts[] = {
    {kFontLatin2, CodeSet::kLatin2, 2, false, false, nuv_widths_latin2,
     "161 /Aogonek\n163 /Lslash\n165 /Lcaron /Sacute\n169 /Scaron /Scedilla /Tcaron /Zacute\n"
     "174 /Zcaron /Zdotaccent\n177 /aogonek\n179 /lslash\n181 /lcaron /sacute\n"
     "185 /scaron /scedilla /tcaron /zacute\n"
     "190 /zcaron /zdotaccent /Racute /Aacute /Acircumflex /Abreve /Adieresis /Lacute /Cacute "
     "/Ccedilla /Ccaron /Eacute /Eogonek /Edieresis /Ecaron /Iacute /Icircumflex /Dcaron /Eth "
     "/Nacute /Ncaron /Oacute /Ocircumflex /Ohungarumlaut /Odieresis\n"
     "216 /Rcaron /Uring /Uacute /Uhungarumlaut /Udieresis /Yacute /Tcedilla /germandbls /racute "
     "/aacute /acircumflex /abreve /adieresis /lacute /cacute /ccedilla /ccaron /eacute /eogonek "
     "/edieresis /ecaron /iacute /icircumflex /dcaron /dmacron /nacute /ncaron /oacute "
     "/ocircumflex /ohungarumlaut /odieresis\n"
     "248 /rcaron /uring /uacute /uhungarumlaut /udieresis /yacute /tcedilla\n"},
    {kFontLatin4, CodeSet::kLatin4, 4, true, false, nuv_widths_latin4,
     "161 /Aogonek /kra /Rcedilla\n165 /Itilde /Lcedilla /section\n"
     "169 /Scaron /Emacron /Gcedilla /Tbar\n174 /Zcaron\n177 /aogonek\n179 /rcedilla\n"
     "181 /itilde /lcedilla\n"
     "185 /scaron /emacron /gcedilla /tbar /Eng /zcaron /eng /Amacron /Aacute /Acircumflex /Atilde "
     "/Adieresis /Aring /AE /Iogonek /Ccaron /Eacute /Eogonek /Edieresis /Edotaccent /Iacute "
     "/Icircumflex /Imacron /Eth /Ncedilla /Omacron /Kcedilla /Ocircumflex /Otilde /Odieresis\n"
     "216 /Oslash /Uogonek /Uacute /Ucircumflex /Udieresis /Utilde /Umacron /germandbls /amacron "
     "/aacute /acircumflex /atilde /adieresis /aring /ae /iogonek /ccaron /eacute /eogonek "
     "/edieresis /edotaccent /iacute /icircumflex /imacron /dmacron /ncedilla /omacron /kcedilla "
     "/ocircumflex /otilde /odieresis\n"
     "248 /oslash /uogonek /uacute /ucircumflex /udieresis /utilde /umacron"},
    {kFontCyrillic, CodeSet::kCyrillic, 5, true, false, nuv_widths_cyrillic,
     "161 /afii10023\n"
     "176 /afii10017 /afii10018 /afii10019 /afii10020 /afii10021 /afii10022 /afii10024 /afii10025 "
     "/afii10026 /afii10027 /afii10028 /afii10029 /afii10030 /afii10031 /afii10032 /afii10033 "
     "/afii10034 /afii10035 /afii10036 /afii10037 /afii10038 /afii10039 /afii10040 /afii10041 "
     "/afii10042 /afii10043 /afii10044 /afii10045 /afii10046 /afii10047 /afii10048 /afii10049 "
     "/afii10065 /afii10066 /afii10067 /afii10068 /afii10069 /afii10070 /afii10072 /afii10073 "
     "/afii10074 /afii10075 /afii10076 /afii10077 /afii10078 /afii10079 /afii10080 /afii10081 "
     "/afii10082 /afii10083 /afii10084 /afii10085 /afii10086 /afii10087 /afii10088 /afii10089 "
     "/afii10090 /afii10091 /afii10092 /afii10093 /afii10094 /afii10095 /afii10096 /afii10097\n"
     "241 /afii10071\n"},
    {kFontGreek, CodeSet::kGreek, 7, true, false, nuv_widths_greek,
     " 161 /quoteleft /quoteright\n175 /afii00208\n180 /tonos /dieresistonos /Alphatonos\n"
     "184 /Epsilontonos /Etatonos /Iotatonos\n188 /Omicrontonos\n"
     "190 /Upsilontonos /Omegatonos /iotadieresistonos /Alpha /Beta /Gamma /Delta /Epsilon /Zeta "
     "/Eta /Theta /Iota /Kappa /Lambda /Mu /Nu /Xi /Omicron /Pi /Rho\n"
     "211 /Sigma /Tau /Upsilon /Phi /Chi /Psi /Omega /Iotadieresis /Upsilondieresis /alphatonos "
     "/epsilontonos /etatonos /iotatonos /upsilondieresistonos /alpha /beta /gamma /delta /epsilon "
     "/zeta /eta /theta /iota /kappa /lambda /mu /nu /xi /omicron /pi /rho /sigma1 /sigma /tau "
     "/upsilon /phi /chi /psi /omega /iotadieresis /upsilondieresis /omicrontonos /upsilontonos "
     "/omegatonos"},
    {kFontTurkish, CodeSet::kLatin5, 9, false, true, nuv_widths_turkish,
     " 208 /Gbreve 221 /Idotaccent /Scedilla 240 /gbreve 253 /dotlessi /scedilla "},
};

// ---- Character map

/// Windows-1252 from 0x80 to 0x9F, with a bullet for the codes that are free there.
constexpr uint16_t kWindowsCodes[32] = {
    0x20AC, 0x2022, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x2022, 0x017D, 0x2022, 0x2022, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x2022, 0x017E, 0x0178,
};

/// Codes for which the font has the letter of Latin-1.
bool is_latin1(CodeSet codes, int code) {
    // The codes named here are gaps in the letters of their fonts, so the viewer shows the
    // Windows-1252 letter, which from 0xA0 on is that of Latin-1. In the Latin-2 font, for
    // example, the list goes from 161 to 163 and leaves out 0xA2 (162). The character map has to
    // give the same letter, not the one the code page has at that place.
    switch (codes) {
        case CodeSet::kLatin2:
            return code == 0xA2 || code == 0xB2 || code == 0xBD || code == 0xFF;
        case CodeSet::kCyrillic:  // the letters of other languages than Russian
            return (code > 0xA1 && code < 0xAF) || code == 0xF0 || code > 0xF1;
        default:
            return false;
    }
}

// Takes codes from 0x80 to 0xFF only; a smaller one would index before the start of kWindowsCodes.
// The order of the tests matters: the Windows range and the Latin-1 exceptions are settled before
// the code page is asked.
uint32_t unicode_of(CodeSet codes, int code) {
    if (code < 0xA0) return kWindowsCodes[code - 0x80];
    if (is_latin1(codes, code)) return code;
    if (codes != CodeSet::kLatin5) {
        // A space and a hyphen in a scanned line are there to be seen.
        if (code == 0xA0) return ' ';
        // The soft hyphen becomes a plain one, so that a search for a hyphen finds it. The Latin-5
        // font is left out of both replacements and takes the values of its code page.
        if (code == 0xAD) return '-';
    }
    uint32_t unicode = 0;
    // A code that cannot be converted stands for itself, so that each code in a range still gets
    // an entry.
    return nuv_ToUnicode(code, &unicode, 0, codes) == 0 ? unicode : code;
}

// Writes a hexadecimal string with at least the given number of digits: 0x80 with 2 gives <80>,
// and 0x192 with 4 gives <0192>. The longest 32-bit value takes eight digits, which with the
// brackets and the final zero fit into the 16 bytes.
std::string hex(uint32_t value, int digits) {
    char text[16];
    std::snprintf(text, sizeof text, "<%0*X>", digits, value);
    return text;
}

// Uses the form of a range that lists a value for each code, because the values do not follow one
// another. From 0x80 to 0x9F this makes 32 entries, starting with <20AC>. The entries must be as
// many as the codes, and in their order.
std::string map_range(CodeSet codes, int first, int last) {
    std::string range = hex(first, 2) + " " + hex(last, 2) + " [\n";
    for (int code = first; code <= last; ++code)
        range += hex(unicode_of(codes, code), 4) + "\n";
    return range + "]\n";
}

// Builds the whole map as text before any of it is written, so that its size is known to the
// caller. The map number becomes part of the name: 2 gives UCSL2.
std::string character_map(const EuropeanFont& font) {
    const std::string name = "UCSL" + std::to_string(font.map_number);
    std::string map =
        "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n/CIDSystemInfo\n"
        "<< /Registry (Talvo)\n/Ordering (" +
        name + ")\n/Supplement 0\n>> def\n/CMapName /Talvo-Identity-" + name +
        " def\n/CMapType 2 def\n1 begincodespacerange\n<00> <ff>\nendcodespacerange\n";
    if (font.old_euro) map += "1 beginbfchar\n<80> <20A0>\nendbfchar\n";
    // The count in front of beginbfrange must match the ranges that follow: ASCII, where code and
    // Unicode value are equal, then 0x80 to 0x9F, then 0xA0 to 0xFF. Together they cover the
    // codespace from 00 to ff that is declared above.
    map += "3 beginbfrange\n<00> <7F> <0000>\n" + map_range(font.codes, 0x80, 0x9F) +
           map_range(font.codes, 0xA0, 0xFF) +
           "endbfrange\nendcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
    // Inserting the CR moves the LF one place on, so the search continues two places further. In
    // "a\nb" the LF is at 1; it moves to 2 and the next search starts at 3. A smaller step would
    // find the same LF again and never end.
    if (font.map_crlf)
        for (size_t at = 0; (at = map.find('\n', at)) != std::string::npos; at += 2)
            map.insert(at, 1, '\r');
    return map;
}

// ---- Font

int write_descriptor(PdfWriter& writer, int32_t object) {
    // The descriptor holds no values of a single code page, since the European fonts here share
    // one base font. Its number was reserved along with the font, so its offset is set only now,
    // right before its first byte.
    const int status = SetCurrentOffsetToObject(writer, object);
    return status ? status
                  : PDF_write(writer, object,
                              " 0 obj\n<< \n/Type /FontDescriptor \n/FontName /Tahoma \n/Flags 32 "
                              "\n/FontBBox [ 250 -207 1664 1000 ] \n/MissingWidth 382\n/StemV 81\n"
                              "/StemH 81\n/ItalicAngle 0\n/CapHeight 1000\n/XHeight 500\n"
                              "/Ascent 1000\n/Descent -207\n/Leading 207\n/MaxWidth 1387\n"
                              "/AvgWidth 444\n>> \nendobj\n");
}

// The letters replace entries of WinAnsiEncoding, and codes without an entry, ASCII among them,
// keep their meaning from there. As with the descriptor, the object number must already be
// reserved.
int write_encoding(PdfWriter& writer, const EuropeanFont& font, int32_t object) {
    const int status = SetCurrentOffsetToObject(writer, object);
    return status ? status
                  : PDF_write(writer, object,
                              " 0 obj\n<< /Type /Encoding\n/BaseEncoding /WinAnsiEncoding\n"
                              "/Differences [",
                              font.letters, "] \n>> \nendobj\n");
}

}  // namespace

// Makes the character map first and then three objects with successive numbers: font, descriptor
// and encoding. Only the font's number is handed back, because the font refers to the others. An
// unknown font returns an error before anything is written.
int Add_Font_ToUni(PdfWriter& writer, int font, int32_t* object) {
    const auto found =
        std::find_if(std::begin(kEuropeanFonts), std::end(kEuropeanFonts),
                     [font](const EuropeanFont& european) { return european.font == font; });
    if (found == std::end(kEuropeanFonts)) return NUV_ERR_W_OBJECT;

    const std::string text = character_map(*found);
    int32_t map;
    // The map is a complete object before the font begins, since objects cannot be nested and the
    // font needs the map's number for /ToUnicode.
    int status = PDF_CreateStreamObject(
        writer, static_cast<uint32_t>(text.size()),
        [&text](PdfWriter& out) { return PDF_write(out, text); }, true, &map);
    if (!status) status = GetAndReserveObject(writer, 2, object);
    // Follows from reserving two more numbers with the font: if that is object 32, the descriptor
    // is 33 and the encoding 34. The two writers below must get these same numbers, or the
    // references in the font lead elsewhere.
    const int32_t descriptor = *object + 1, encoding = *object + 2;
    if (!status) {
        // /Widths needs one number for each code from /FirstChar to /LastChar, so the text in the
        // table has to hold 224 of them, beginning with the space.
        status = PDF_write(writer, *object,
                           " 0 obj\n<< \n/Type /Font \n/Subtype /TrueType \n/BaseFont /Tahoma \n"
                           "/FirstChar 32\n/LastChar 255\n/ToUnicode ",
                           map, " 0 R \n/FontDescriptor ", descriptor, " 0 R \n/Encoding ",
                           encoding, " 0 R \n/Widths [\n", found->widths, "]\n>> \nendobj\n");
    }
    if (!status) status = write_descriptor(writer, descriptor);
    return status ? status : write_encoding(writer, *found, encoding);
}

}  // namespace nuv
