// What the files of the text layer share.
//
// Text is written in pieces, each with a text matrix of its own, so that every word lies over its
// picture on the scan.
#pragma once

#include <cstdint>

#include "writers/pdf/writer_state.h"

namespace nuv {

/// Colour of visible text; without one it is black.
enum TextFlags : uint32_t {
    kTextVisible = 1,
    kTextBlue = 2,
    kTextGreen = 4,
    kTextRed = 8,
};

struct TextContext {
    const uint8_t* record;  // the analysis record
    int minor_version;      // of the document
    int rotation;           // of the text: 0, 90, 180, 270
    uint32_t flags;
    uint32_t fonts = 0;  // result: bit n - 1 for each font Fn that the text uses

    // The font that is set in the stream now, and its size in half points.
    int font = 0, font_size = 0;
};

/// Where a character starts on its base line, in pixels of the record.
struct TextOrigin {
    int x, y;
};

/// The stream of one text object.
int PDF_WriteTextStream(PdfWriter& writer, TextContext& context);
/// The text operators of one recognition record in an East Asian or a European font.
int WriteAsianLang(PdfWriter& writer, TextContext& context, int font, const uint8_t* text);
int WriteEurolang(PdfWriter& writer, TextContext& context, int font, const uint8_t* text);
/// The page's text in reading order, as a stream object.
int PDF_WritePlaneText(PdfWriter& writer, const uint8_t* record, int32_t* object);

/// Font and size, if they are not set already, and the text matrix.
int begin_text(PdfWriter& writer, TextContext& context, int font, int size, TextOrigin origin);
/// The size that makes text as wide as its `pixels` on the page; at most half as large again as
/// `size`. `units` is the width of its characters in 3/5 of 1/1000 em. 0 when there is none.
int fitted_size(const TextContext& context, int size, int64_t pixels, int64_t units);
/// How far the base line lies below the top of a single-byte character's box.
int Excmojipos(const uint8_t* character, uint16_t code, bool low_hyphen);

/// The same streams, without compression, into a buffer of *size bytes; *size becomes what they
/// take. The first gives the fonts as TextContext does.
int PDF_DAOFtoTextStream(const uint8_t* record, void* buffer, uint32_t* size, int minor_version,
                         int rotation, uint32_t flags, uint32_t* fonts);
int PDF_DAOFtoPlaneTextStream(const uint8_t* record, void* buffer, uint32_t* size);

}  // namespace nuv
