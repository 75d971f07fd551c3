// What the parts of the PDF writer share: its state, the record of the page in hand, and the calls
// through which every byte of a document goes.
//
// A document is written strictly forward. Each object's position is noted when the object begins;
// the page tree and the cross-reference table follow at the end. A document may run through several
// outputs, so a position counts from the document's first byte, not the output's.
//
// All calls answer 0 or a PdfResult or an output device's code. After a failure the document can't
// go on: the page call gives up and clears the writer.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <ctime>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "nuv.h"
#include "writers/output_device.h"
#include "writers/pdf/pdf_writer.h"

struct z_stream_s;

namespace nuv {

inline constexpr size_t kPdfFonts = 14;

/// Spare memory that the page in hand may use: behind the page in the caller's buffer, or an image
/// of the page that is already written.
struct ScratchArea {
    uint8_t* data = nullptr;
    uint32_t size = 0;
};

struct PdfWriter {
    OutputDevice device;
    z_stream_s* compressor = nullptr;  // of the stream in hand, if it is compressed
    std::array<uint8_t, 256> staging;  // compressed bytes on their way to the device
    ScratchArea scratch;

    uint32_t control = 0;  // NuvPdfControl
    int minor_version = 3;
    time_t creation_time = 0;
    char creator[128] = "Talvo ";
    char producer[128] = " ";
    char author[256] = "";
    char file_id[33] = "";
    bool closed = false;  // a failure ended the document: nothing more is taken

    // Objects. The offsets are those of the objects since the last cross-reference section.
    int32_t next_object = 1;
    int32_t section_first_object = 1;
    std::vector<uint32_t> offsets;
    uint32_t last_section = 0;  // position of the last cross-reference section, 0 before the first
    int32_t info_object = 0, catalog_object = 0, pages_object = 0;
    int32_t thumbnail_object = 0;  // waits for its page

    std::vector<int32_t> pages;
    int32_t page_first_object = 1;  // next_object when the page in hand began

    uint32_t fonts_written = 0;  // bit n - 1: font Fn is in this document
    std::array<int32_t, kPdfFonts> font_objects{};
};

struct PdfColour {
    uint8_t red, green, blue;
};

/// An image of the page in hand and its place: size and lower left corner in points.
struct PdfImage {
    int32_t object = 0;
    float width = 0, height = 0, x = 0, y = 0;
    std::optional<PdfColour> mask;  // set: a 1-bit mask, painted in this colour
};

/// The page in hand, filled while its objects are written. An object number 0 means "none".
struct PdfPageRecord {
    float width = 0, height = 0;  // in points; the first image or analysis record sets them
    int rotation = 0;             // for /Rotate: 0, 90, 180, 270
    std::optional<PdfColour> background;
    std::vector<PdfImage> images;
    uint32_t fonts = 0;  // bit n - 1: font Fn is used
    int32_t information_object = 0, draw_object = 0, text_object = 0;
    int32_t plain_text_object = 0;
};

// ---- Bytes and pieces of syntax. They go through the compressor while a stream is compressed.

int PDF_Zdataout(PdfWriter& writer, const void* data, size_t n);

/// A number with a fixed count of decimals and always a decimal point, whatever the locale.
struct Decimal {
    double value;
    int decimals;
};
/// A whole number filled up with zeros: decimal, or upper-case hexadecimal with base 16.
struct Padded {
    uint32_t value;
    int digits;
    int base = 10;
};

int write_part(PdfWriter& writer, std::string_view text);
int write_part(PdfWriter& writer, int64_t number);
int write_part(PdfWriter& writer, Decimal number);
int write_part(PdfWriter& writer, Padded number);

/// Writes texts and numbers one behind the other, up to the first failure:
///   PDF_write(writer, object, " 0 obj\n<< /Width ", width, " >>\nendobj\n")
template <typename... Parts>
int PDF_write(PdfWriter& writer, const Parts&... parts) {
    int status = 0;
    ((status = status ? status : write_part(writer, parts)), ...);
    return status;
}

/// The text as it stands between the parentheses of a PDF string.
int PDF_stringout(PdfWriter& writer, std::string_view text);
/// "/Key (text)" and a line feed; nothing for an empty text, unless it is asked for.
int Write_StringTag(PdfWriter& writer, std::string_view key, std::string_view text,
                    bool even_if_empty = false);

// ---- Objects

/// Bytes of the document so far, those of earlier outputs included.
inline uint32_t document_position(const PdfWriter& writer) {
    return writer.device.base + writer.device.current;
}

/// Takes the next object number for an object that begins here, and `more` numbers for objects
/// right behind it; those call SetCurrentOffsetToObject when they begin.
int GetAndReserveObject(PdfWriter& writer, int32_t more, int32_t* object);
int SetCurrentOffsetToObject(PdfWriter& writer, int32_t object);
/// An object that is one number: the length of a stream, known only behind it.
int WriteLengthObject(PdfWriter& writer, int32_t object, uint32_t length);
/// A stream object of ready data. `flate`: they are compressed already, in zlib format.
int WriteSimpleObject(PdfWriter& writer, const void* data, size_t n, bool flate, int32_t* object);

/// Writes one stream body. It may be called a second time, when the body did not fit into memory,
/// and must then write the same again.
using StreamProducer = std::function<int(PdfWriter&)>;
/// A stream object whose body a producer writes. The hint is about the body's size in bytes: it
/// decides how much memory is tried first; below 100 the body is never compressed.
int PDF_CreateStreamObject(PdfWriter& writer, uint32_t size_hint, const StreamProducer& producer,
                           bool compress, int32_t* object);

/// Compresses a ready body in one go. Whether that is worth it: the dictionary then has to name the
/// filter. *length is the room, then what was used of it.
bool compress_stream(uint8_t* destination, size_t* length, const uint8_t* source, size_t n);
/// Takes a short body as it is, in the same way. 0, or -1908 when there is no room for it.
int PDF_convshortstream(const uint8_t* source, size_t n, uint8_t* destination, size_t* length);

// ---- Document (document.cpp)

/// Header, Info and Catalog, when nothing of the document has been written yet.
int Write_PDFHeader(PdfWriter& writer);
/// The Page object of a page whose other objects are written.
int PDF_Write_Page(PdfWriter& writer, const PdfPageRecord& page);
/// The page tree and a cross-reference section for the objects since the last one.
int PDF_Write_PagesXref(PdfWriter& writer);

// ---- Page images and drawing (page_images.cpp, record_images.cpp, draw.cpp)

/// The image of a whole page.
int Write_PFD_Bitmap(PdfWriter& writer, PdfPageRecord& page, uint8_t* bitmap);
/// An analysis record: its images, then its text.
int PDF_Write_DAOF_X(PdfWriter& writer, PdfPageRecord& page, uint8_t* record);
/// The stream that puts background and images on the page.
int PDF_WriteDrawobj(PdfWriter& writer, PdfPageRecord& page);
/// The stream that tells the page type; nothing for a negative one.
int PDF_Write_NUVTYPE(PdfWriter& writer, PdfPageRecord& page, int page_type);

// ---- Text layer and fonts (text_layer*.cpp, fonts*.cpp)

/// The page's text object, its fonts and, under NUV_PDF_PLAIN_TEXT, the plain text. `ocr_bytes` is
/// the size of the record's recognition items, which is never 0 here. The page's images are in
/// page.images already: text over them is invisible.
int PDF_WriteTextObject(PdfWriter& writer, PdfPageRecord& page, const uint8_t* record,
                        uint32_t ocr_bytes);
/// Adds fonts to the page and writes those that are not yet in the document. Bit n - 1: font Fn.
int PDF_Add_Font(PdfWriter& writer, uint32_t fonts, PdfPageRecord& page);

}  // namespace nuv
