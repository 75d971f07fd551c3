// The text writer.
//
// The text blocks of a page are written in reading order, each line of recognised characters as a
// line, with an empty line behind each block. UTF-8 takes every language. Native text takes the
// blocks of the languages that are set: an East Asian code page together with ASCII, or a European
// one.
#include "writers/text_writer.h"

#include <memory>
#include <new>
#include <utility>

#include "common/daof.h"
#include "nuv.h"
#include "ocr/languages.h"
#include "platform/platform.h"
#include "writers/codes/folding.h"
#include "writers/codes/unicode.h"
#include "writers/output_device.h"

namespace nuv {

// One document's state. The device may be attached to several outputs while the writer lives. The
// two language fields are copied at the start, so languages set later don't change a running
// document.
struct TextWriter {
    OutputDevice device;
    uint32_t pages = 0;  // of the document
    uint32_t mode = 0;
    uint16_t asian_code = 0;
    uint16_t euro_group = 0;
};

namespace {

// Decides both whether the page count restarts and whether a byte order mark is due.
bool nothing_written(const TextWriter& writer) {
    return writer.device.base == 0 && writer.device.current == 0;
}

/// A refused mode leaves the file of that name alone.
int attach_file(TextWriter& writer, const char* path, uint32_t mode) {
    const bool utf8 = mode & kTextUtf8;
    // The variant bit needs kTextUtf8 beside it: mode 4 is refused, mode 6 passes.
    if (mode & kTextRefused || (mode & kTextUtf8Variant && !utf8)) return NUV_ERR_W_ARGUMENT;
    const int status = KZOUT_setoutdev(&writer.device, const_cast<char*>(path), 0);
    if (status) return status;
    // The file type is set once the device has been attached. If that fails the output is ended
    // again, so that a failed call leaves no file attached.
    if ((utf8 ? nuvMac_SetUTF8FileType : nuvMac_SetTEXTFileType)(path) == 0) return 0;
    KZOUT_termoutput(&writer.device, nullptr);
    return NUV_ERR_W_FILE;
}

/// A new document counts its pages from 0.
int attached(TextWriter& writer, int status) {
    // An output that continues a document keeps the count.
    if (status == 0 && nothing_written(writer)) writer.pages = 0;
    return status;
}

// The device's own error goes before the warning. Text from KZ_outputtext alone counts no page, so
// such a document ends with the warning too.
int end_document(TextWriter& writer, uint32_t* size) {
    const int status = KZOUT_end(&writer.device, size);
    return status == 0 && writer.pages == 0 ? NUV_WARN_NO_TEXT : status;
}

// ---- Characters

/// The native form of a character: two bytes, the high one first, when it is above 0xFF.
uint16_t native_code(uint16_t asian_code, uint16_t code) {
    // The caller asks only with an East Asian code set, so the default stands for the last one,
    // Korean.
    switch (asian_code) {
        case kCodeJapanese:
            return JPN2SBYTE(code);
        case kCodeSimplifiedChinese:
            return SCN2SBYTE(code);
        case kCodeTraditionalChinese:
            return TCN2SBYTE(code);
        default:
            return KR2SBYTE(code);
    }
}

// A zero first byte marks a one-byte character: 0xB0A1 goes out as B0 A1, 0x0041 as 41 alone.
int write_native(TextWriter& writer, uint8_t language, uint16_t code) {
    uint8_t bytes[2] = {0, static_cast<uint8_t>(code)};
    if (writer.asian_code && language == writer.asian_code) {
        code = native_code(writer.asian_code, code);
        bytes[0] = code >> 8;
        bytes[1] = code & 0xFF;
    } else if (writer.asian_code && code > 127) {
        return 0;  // the bytes of accented letters would read as East Asian characters
    }
    return bytes[0] ? KZOUT_dataoutput(&writer.device, bytes, 2)
                    : KZOUT_dataoutput(&writer.device, &bytes[1], 1);
}

// The code becomes Unicode by the code set of its language, then UTF-8. If either step fails, the
// character is dropped and 0 returned, so that the rest of the line is still written.
int write_utf8(TextWriter& writer, uint8_t language, uint16_t code) {
    uint32_t unicode = 0, length = 0;
    uint8_t bytes[6];
    if (nuv_ToUnicode(code, &unicode, kFold, code_set_of(language)) ||
        nuv_UCS4toUTF8(unicode, bytes, sizeof bytes, &length))
        return 0;  // a code that stands for no character
    return KZOUT_dataoutput(&writer.device, bytes, static_cast<int32_t>(length));
}

int write_character(TextWriter& writer, uint8_t language, uint16_t code) {
    if (code == 0) return 0;  // the engine saw something but found no character for it
    return writer.mode & kTextUtf8 ? write_utf8(writer, language, code)
                                   : write_native(writer, language, code);
}

// ---- Blocks

bool has_form(const TextWriter& writer, uint8_t language) {
    // In native mode both the East Asian and the European language pass. With an East Asian code
    // set, write_native then cuts the European text down to ASCII.
    if (writer.mode & kTextUtf8) return code_set_of(language) != CodeSet::kNone;
    return language == writer.asian_code || language == writer.euro_group;
}

// Asked for at each recognition but written only in front of the first output, so a document
// without text gets no mark.
int write_bom(TextWriter& writer) {
    const bool wanted = writer.mode & kTextUtf8 && !(writer.mode & kTextNoBom);
    return wanted && nothing_written(writer) ? KZOUT_dataoutput(&writer.device, "\xEF\xBB\xBF", 3)
                                             : 0;
}

int end_line(TextWriter& writer) {
    return KZOUT_dataoutput(&writer.device, "\r\n", 2);
}

int write_recognition(TextWriter& writer, uint8_t language, const uint8_t* text) {
    const uint32_t lines = recognition_line_count(text);
    const uint8_t* character = recognition_characters(text);
    int status = write_bom(writer);
    for (uint32_t line = 0; !status && line < lines; ++line) {
        // The characters of all lines lie in one run, and the pointer isn't set back between
        // lines: after a line of 3, the next begins at the fourth character. It also moves on over
        // characters that write nothing.
        for (uint32_t left = line_length(recognition_line(text, line)); !status && left; --left) {
            status = write_character(writer, language, character_code(character));
            character += recognition_character_size(text);
        }
        if (!status) status = end_line(writer);
    }
    // The second line end makes the empty line behind the block. A block without lines gets none.
    return status || lines == 0 ? status : end_line(writer);
}

// Entries are taken in the record's order, and each recognition in an entry's chain is written as
// a block of its own. The first error ends both loops.
int write_record(TextWriter& writer, const uint8_t* record) {
    int status = 0;
    for (uint32_t i = 0; !status && i < daof_entry_count(record); ++i) {
        const uint8_t* entry = daof_entry(record, i);
        const uint8_t language = entry_language(entry);
        if (!is_text_kind(entry_kind(entry)) || !has_form(writer, language)) continue;
        auto* item = first_item(record, entry);
        for (; !status && item; item = next_item(record, item))
            if (item_kind(item) == kItemRecognition)
                status = write_recognition(writer, language, item_data(record, item));
    }
    return status;
}

}  // namespace

// ---- Start, outputs, end

TextWriter* KZ_TXTinit(const char* path, uint32_t mode, int* status) {
    // Owned here until the end, so a failed attachment frees the writer on return.
    std::unique_ptr<TextWriter> writer(new (std::nothrow) TextWriter);
    *status = NUV_ERR_W_MEMORY;
    if (!writer) return nullptr;
    const OcrLangSettings& languages = KZ_OCRgetinfo();
    writer->mode = mode;
    writer->asian_code = languages.asian_code;
    writer->euro_group = languages.euro_group;
    *status = path ? attach_file(*writer, path, mode) : 0;
    return *status ? nullptr : writer.release();
}

int KZ_TXTsetfile(TextWriter* writer, const char* path, uint32_t flag) {
    if (!writer || !path) return NUV_ERR_W_ARGUMENT;
    // Only the refusing bit comes from the flag, the encoding stays the writer's: mode 3 with flag
    // 0 attaches as 2. The stored mode isn't changed.
    const uint32_t mode = (writer->mode & ~kTextRefused) | (flag & kTextRefused);
    return attached(*writer, attach_file(*writer, path, mode));
}

int KZ_TXTsetmem(TextWriter* writer, void* buffer, uint32_t size) {
    // Size 0 is refused because attach_file passes it to the device together with a path.
    if (!writer || size == 0) return NUV_ERR_W_ARGUMENT;
    return attached(*writer, KZOUT_setoutdev(&writer->device, buffer, size));
}

int KZ_TXTtermoutput(TextWriter* writer, uint32_t* size, uint32_t end) {
    if (!writer) return NUV_ERR_W_ARGUMENT;
    // Ending the document keeps the writer, which can then take a new output.
    return end ? end_document(*writer, size) : KZOUT_termoutput(&writer->device, size);
}

int KZ_TXTend(TextWriter** address, uint32_t* size) {
    if (!address) return NUV_ERR_W_ARGUMENT;
    // The caller's pointer is cleared first, so a second call finds null and returns
    // NUV_ERR_W_ORDER. The writer is freed after the document has ended.
    const std::unique_ptr<TextWriter> writer(std::exchange(*address, nullptr));
    return writer ? end_document(*writer, size) : NUV_ERR_W_ORDER;
}

int KZ_TXTfsize(const TextWriter* writer, uint32_t* size) {
    if (!writer || !size) return NUV_ERR_W_ARGUMENT;
    *size = writer->device.current;
    return 0;
}

// ---- Pages

int KZ_TXToutput(TextWriter* writer, const uint8_t* page) {
    if (!writer || !page) return NUV_ERR_W_ARGUMENT;
    if (!writer->device.handle) return NUV_ERR_W_ORDER;
    for (uint32_t i = 0; i < nuvpage_object_count(page); ++i) {
        const uint8_t* entry = nuvpage_object_entry(page, i);
        // An object entry holds its kind at 4 and the place of its data, counted from the page's
        // start, at 12.
        if (get_u32(entry + 4) != kObjectDaof) continue;
        if (const int status = write_record(*writer, page + get_u32(entry + 12))) return status;
    }
    // Reached only when every record was written. A page without text counts as well.
    ++writer->pages;
    return 0;
}

int KZ_outputtext(TextWriter* writer, const uint8_t* record) {
    if (!writer) return 0;
    // The flush is skipped when writing failed.
    return write_record(*writer, record) || KZOUT_flush(&writer->device) ? NUV_ERR_TEXT : 0;
}

}  // namespace nuv
