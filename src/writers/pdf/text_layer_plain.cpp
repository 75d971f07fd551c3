// The text of a page without places, for programs that read it from the file, and both forms of
// the text into a caller's buffer.
#include "common/daof.h"
#include "writers/codes/folding.h"
#include "writers/codes/unicode.h"
#include "writers/pdf/text_layer.h"

namespace nuv {
namespace {

// Writes the text of a page as bare character codes, without fonts or positions, and offers both
// text streams to callers with a buffer of their own. PDF_CreatePlaneTextStream picks the Japanese
// and Latin-1 entries and writes their recognition items in record order. PDF_WritePlaneText wraps
// this in a stream object, while write_to_buffer runs a producer on a temporary writer whose
// device is the caller's memory.
int write_code(PdfWriter& writer, uint16_t code) {
    const uint8_t bytes[] = {static_cast<uint8_t>(code >> 8), static_cast<uint8_t>(code)};
    // The high byte goes first and is dropped when it is 0: 0x0041 becomes the byte 41, 0x82A0 the
    // bytes 82 A0.
    return bytes[0] ? PDF_Zdataout(writer, bytes, 2) : PDF_Zdataout(writer, &bytes[1], 1);
}

/// Only Japanese and Western text has this form.
int write_item(PdfWriter& writer, CodeSet codes, bool horizontal, const uint8_t* text) {
    const uint8_t* character = recognition_characters(text);
    int status = 0;
    for (uint32_t left = recognition_character_count(text); !status && left; --left) {
        uint16_t code = character_code(character);
        if (codes == CodeSet::kLatin1)
            code &= 0xFF;
        else
            code = horizontal ? JPN2SBYTE(code) : JTOSJIS(code);
        status = write_code(writer, code);
        character += recognition_character_size(text);
    }
    // The line feed ends the item; the lines within it run on without a break.
    return status ? status : PDF_write(writer, "\n");
}

int PDF_CreatePlaneTextStream(PdfWriter& writer, const uint8_t* record) {
    const uint32_t begin = document_position(writer);
    int status = 0;
    for (uint32_t i = 0; i < daof_entry_count(record); ++i) {
        const uint8_t* entry = daof_entry(record, i);
        const CodeSet codes = code_set_of(entry_language(entry));
        if (!is_text_kind(entry_kind(entry))) continue;
        if (codes != CodeSet::kJis && codes != CodeSet::kLatin1) continue;
        auto* item = first_item(record, entry);
        for (; !status && item; item = next_item(record, item))
            if (item_kind(item) == kItemRecognition)
                status = write_item(writer, codes, entry_direction(entry) == kTextHorizontal,
                                    item_data(record, item));
    }
    // A page without suitable text still gets one line feed, so the stream is not empty. The
    // comparison relies on bytes reaching the device directly, without a compressor that holds
    // them back.
    const bool empty = document_position(writer) == begin;
    return status || !empty ? status : PDF_write(writer, "\n");
}

/// What a producer writes, into a buffer.
template <typename Producer>
int write_to_buffer(void* buffer, uint32_t* size, const Producer& producer) {
    PdfWriter writer;
    // *size is the room on entry. Afterwards it takes the device's count, even when the producer
    // failed.
    int status = KZOUT_setoutdev(&writer.device, buffer, *size);
    if (!status) status = producer(writer);
    *size = writer.device.current;
    return status;
}

}  // namespace

int PDF_WritePlaneText(PdfWriter& writer, const uint8_t* record, int32_t* object) {
    // The second number is for the length, which is known only behind the stream: object 12 refers
    // to 13.
    if (const int status = GetAndReserveObject(writer, 1, object)) return status;
    int status =
        PDF_write(writer, *object, " 0 obj\n<< /Length ", *object + 1, " 0 R >> \nstream\n");
    const uint32_t begin = document_position(writer);
    if (!status) status = PDF_CreatePlaneTextStream(writer, record);
    // Measured before the line feed that precedes endstream, which is not part of the data.
    const uint32_t length = document_position(writer) - begin;
    if (!status) status = PDF_write(writer, "\nendstream\nendobj\n");
    return status ? status : WriteLengthObject(writer, *object + 1, length);
}

int PDF_DAOFtoTextStream(const uint8_t* record, void* buffer, uint32_t* size, int minor_version,
                         int rotation, uint32_t flags, uint32_t* fonts) {
    const bool known_version = minor_version >= 2 && minor_version <= 4;
    if (!record || !buffer || !size || !*size || !fonts || !known_version)
        return NUV_ERR_W_ARGUMENT;
    // fitted_size divides whole numbers by this value, so 0 has to be turned away before the text
    // is written.
    if (get_u16(record + 10) == 0) return NUV_ERR_W_PAGE;  // no resolution to place text by
    TextContext context{record, minor_version, rotation, flags};
    const int status = write_to_buffer(
        buffer, size, [&](PdfWriter& writer) { return PDF_WriteTextStream(writer, context); });
    *fonts = context.fonts;
    return status;
}

int PDF_DAOFtoPlaneTextStream(const uint8_t* record, void* buffer, uint32_t* size) {
    if (!record || !buffer || !size || !*size) return NUV_ERR_W_ARGUMENT;
    return write_to_buffer(
        buffer, size, [&](PdfWriter& writer) { return PDF_CreatePlaneTextStream(writer, record); });
}

}  // namespace nuv
