// Bytes, pieces of syntax, object numbers and simple objects.
#include <charconv>

#include "writers/pdf/writer_state.h"

namespace nuv {

namespace {

/// What one cross-reference section holds.
constexpr size_t kMaxOffsets = 2047;

/// The letter behind the backslash that stands for this character in a string, or 0.
char escape(char c) {
    // Parentheses and the backslash would end or change a string. Line ends are escaped because a
    // reader turns a bare CR inside a string into LF.
    switch (c) {
        case '\n':
            return 'n';
        case '\r':
            return 'r';
        case '(':
        case ')':
        case '\\':
            return c;
        default:
            return 0;
    }
}

}  // namespace

// ---- Pieces of syntax

int write_part(PdfWriter& writer, std::string_view text) {
    return PDF_Zdataout(writer, text.data(), text.size());
}

int write_part(PdfWriter& writer, int64_t number) {
    // The longest 64-bit number has 20 characters with its sign, so the conversion cannot run out
    // of room.
    char text[24];
    const auto end = std::to_chars(std::begin(text), std::end(text), number).ptr;
    return PDF_Zdataout(writer, text, end - text);
}

int write_part(PdfWriter& writer, Decimal number) {
    char text[64];
    // Fixed notation is required, as PDF numbers have no exponents; the point does not depend on
    // the locale either. A value too long for the 64 characters returns an error.
    const auto [end, error] = std::to_chars(std::begin(text), std::end(text), number.value,
                                            std::chars_format::fixed, number.decimals);
    if (error != std::errc()) return NUV_ERR_W_OBJECT;
    return PDF_Zdataout(writer, text, end - text);
}

// Fills the digits from the right, so 37 with four decimal digits gives 0037. Higher digits that
// find no place are dropped. The buffer limits digits to 16, and the digit table limits the base
// to 16.
int write_part(PdfWriter& writer, Padded number) {
    char text[16];
    uint32_t value = number.value;
    for (int i = number.digits; i > 0; --i, value /= number.base)
        text[i - 1] = "0123456789ABCDEF"[value % number.base];
    return PDF_Zdataout(writer, text, number.digits);
}

// Writes runs of plain characters in one piece and puts a backslash pair between them: "a(b" goes
// out as "a", "\(" and "b".
int PDF_stringout(PdfWriter& writer, std::string_view text) {
    while (!text.empty()) {
        size_t plain = 0;
        while (plain < text.size() && !escape(text[plain]))
            ++plain;
        if (const int status = write_part(writer, text.substr(0, plain))) return status;
        if (plain == text.size()) return 0;
        const char escaped[] = {'\\', escape(text[plain])};
        if (const int status = PDF_Zdataout(writer, escaped, sizeof escaped)) return status;
        text.remove_prefix(plain + 1);
    }
    return 0;
}

// An empty text leaves out the whole entry, key included, unless even_if_empty asks for "()".
int Write_StringTag(PdfWriter& writer, std::string_view key, std::string_view text,
                    bool even_if_empty) {
    if (text.empty() && !even_if_empty) return 0;
    int status = PDF_write(writer, "/", key, " (");
    if (!status) status = PDF_stringout(writer, text);
    return status ? status : PDF_write(writer, ")\n");
}

// ---- Objects

int GetAndReserveObject(PdfWriter& writer, int32_t more, int32_t* object) {
    // The whole group has to fit into one section: with 2045 offsets in use and two more objects
    // wanted, the count would be 2048, so the section is closed first.
    const size_t count = static_cast<size_t>(more) + 1;
    if (writer.offsets.size() + count > kMaxOffsets) {
        // The section of an incremental update belongs behind its page, not into it.
        if (writer.control & NUV_PDF_INCREMENTAL) return NUV_ERR_W_TOO_LONG;
        if (const int status = PDF_Write_PagesXref(writer)) return status;
    }
    *object = writer.next_object;
    // The first object gets the current position, so the caller must write it next, before any
    // other output. The others start with offset zero until SetCurrentOffsetToObject is called for
    // them.
    writer.offsets.push_back(document_position(writer));
    writer.offsets.resize(writer.offsets.size() + more);
    writer.next_object += static_cast<int32_t>(count);
    return 0;
}

// Call this right before the first byte of a reserved object. Only numbers of the current section
// are accepted: if it starts at 2048, object 2050 has index 2.
int SetCurrentOffsetToObject(PdfWriter& writer, int32_t object) {
    if (object < writer.section_first_object || object >= writer.next_object)
        return NUV_ERR_W_OBJECT;
    writer.offsets[object - writer.section_first_object] = document_position(writer);
    return 0;
}

// Serves streams whose length is known only after their data; the object number must have been
// reserved beforehand.
int WriteLengthObject(PdfWriter& writer, int32_t object, uint32_t length) {
    if (const int status = SetCurrentOffsetToObject(writer, object)) return status;
    return PDF_write(writer, object, " 0 obj\n", length, " \nendobj\n");
}

// The flate flag only names the filter; the data must already be deflated, and n is their size as
// written.
int WriteSimpleObject(PdfWriter& writer, const void* data, size_t n, bool flate, int32_t* object) {
    int status = GetAndReserveObject(writer, 0, object);
    if (!status) {
        status = PDF_write(writer, *object, " 0 obj\n<< ", flate ? "/Filter /FlateDecode " : "",
                           "/Length ", n, " >>\nstream\n");
    }
    if (!status) status = PDF_Zdataout(writer, data, n);
    return status ? status : PDF_write(writer, "\nendstream\nendobj\n");
}

}  // namespace nuv
