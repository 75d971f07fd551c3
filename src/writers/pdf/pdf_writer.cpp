// The life of a PDF writer: its outputs, its settings, the pages handed to it, its end.
//
// A document needs all of its pages and its tail. So a page or an output that fails ends the
// document, and the writer takes nothing more; a thumbnail that fails is left out. A call that is
// refused for its arguments or because it comes at the wrong time changes nothing.
#include "writers/pdf/pdf_writer.h"

#include <cstring>
#include <memory>
#include <new>
#include <utility>

#include "common/daof.h"
#include "platform/platform.h"
#include "writers/pdf/writer_state.h"

namespace nuv {

namespace {

constexpr size_t kLongestText = 127;  // Creator and Producer
constexpr size_t kLongestAuthor = 255;
constexpr int32_t kLargestThumbnail = 106;  // pixels a side
constexpr int kModeRefused = -1;

// The assignment wipes the whole writer, device included, so this has to run before an output is
// attached.
void PDF_initPDFmain(PdfWriter& writer, uint32_t control) {
    writer = PdfWriter{};
    writer.control = control;
    writer.creation_time = nuv_time(nullptr);
}

/// Ends the output and the document. The result is that of closing the output.
int PDF_free_PDFmain(PdfWriter& writer) {
    // The device must be ended before the reset, which drops the only record of it in the writer.
    const int status = KZOUT_end(&writer.device, nullptr);
    writer = PdfWriter{};
    // Set after the reset, which would overwrite it. From now on PDF_Write_SetOutputdev answers
    // NUV_ERR_W_ORDER.
    writer.closed = true;
    return status;
}

template <typename Step>
int run(Step&& step) {
    // Only a failed allocation is turned into a status; other exceptions pass through to the
    // caller.
    try {
        return step();
    } catch (const std::bad_alloc&) {
        return NUV_ERR_W_MEMORY;
    }
}

/// Runs a step that writes. Its failure ends the document.
template <typename Step>
int write_or_close(PdfWriter& writer, Step&& step) {
    const int status = run(step);
    if (status) PDF_free_PDFmain(writer);
    return status;
}

/// Runs a step that the document can do without. Its failure takes back what it wrote.
template <typename Step>
int write_or_undo(PdfWriter& writer, Step&& step) {
    // The copy covers the whole state, so putting it back also undoes changes to object numbers,
    // positions and the thumbnail.
    const PdfWriter before = writer;
    const int status = run(step);
    if (!status) return 0;
    // The old state is valid only if the output can return to the old position. If it can't, the
    // output and the state would disagree, so the document is ended instead.
    if (KZOUT_seek(&writer.device, document_position(before)) == 0)
        writer = before;
    else
        PDF_free_PDFmain(writer);
    return status;
}

/// Size 0: the target is a path.
int attach_output(PdfWriter& writer, void* target, uint32_t size, uint32_t mode) {
    // Bit 0 of the mode is refused for a path, before the device is touched. For a buffer the mode
    // isn't looked at.
    if (!size && mode & 1) return kModeRefused;
    if (const int status = KZOUT_setoutdev(&writer.device, target, size)) return status;
    if (size) return 0;
    return nuvMac_SetPDFFileType(static_cast<const char*>(target));
}

// An absent text leaves the destination as it was and counts as success, and so does a text that
// is too long, except for its error status. The limit excludes the terminator: 127 characters need
// 128 bytes.
int copy_text(char* destination, const char* text, size_t longest) {
    if (!text) return 0;
    const size_t length = std::strlen(text);
    if (length > longest) return NUV_ERR_W_TOO_LONG;
    std::memcpy(destination, text, length + 1);
    return 0;
}

// ---- Pages

int rotation_of(uint8_t code) {
    // The angle is 360 minus 90 times the code, so 1 gives 270 and 3 gives 90. Every other code
    // counts as not rotated.
    switch (code) {
        case 1:
            return 270;
        case 2:
            return 180;
        case 3:
            return 90;
        default:
            return 0;
    }
}

// A magic number that matches only after its bytes are swapped gets an error of its own, which
// tells a page of the other byte order from data that is no page at all.
int NUV_Endian_Check(const uint8_t* page) {
    const uint32_t magic = get_u32(page);
    if (magic == kNuvMagic) return 0;
    return magic == __builtin_bswap32(kNuvMagic) ? NUV_ERR_W_BYTE_ORDER : NUV_ERR_W_PAGE;
}

// An entry holds its kind at offset 0, the type of its object at 4 and, at 12, the object's
// distance from the start of the stored page. The kind matters only for an analysis record, where
// 2 to 4 are accepted.
int write_object(PdfWriter& writer, PdfPageRecord& page, uint8_t* nuvpage, const uint8_t* entry) {
    const uint32_t kind = get_u32(entry);
    uint8_t* object = nuvpage + get_u32(entry + 12);
    switch (get_u32(entry + 4)) {
        case kObjectDaof:
            return kind >= 2 && kind <= 4 ? PDF_Write_DAOF_X(writer, page, object) : NUV_ERR_W_PAGE;
        case kObjectBitmap:
            return Write_PFD_Bitmap(writer, page, object);
        case kObjectEmpty:
            return 0;
        default:
            return NUV_ERR_W_PAGE;
    }
}

// The objects come first because they fill in the page record, its size and images among them,
// which the later steps take. The first failure stops the sequence.
int write_page(PdfWriter& writer, uint8_t* nuvpage, const uint8_t* record) {
    PdfPageRecord page;
    page.rotation = rotation_of(record[10]);
    int status = 0;
    for (uint32_t i = 0; !status && i < get_u32(record); ++i)
        status =
            write_object(writer, page, nuvpage, record + kNuvPageRecordSize + kNuvEntrySize * i);
    if (!status)
        status = PDF_Write_NUVTYPE(writer, page, static_cast<int16_t>(get_u16(record + 8)));
    if (!status) status = PDF_WriteDrawobj(writer, page);
    if (!status) status = PDF_Write_Page(writer, page);
    // An incremental document gets its cross-reference after every page, by the same call that
    // PDF_Write_tail uses, and is then flushed.
    if (!status && writer.control & NUV_PDF_INCREMENTAL) {
        status = PDF_Write_PagesXref(writer);
        if (!status) status = KZOUT_flush(&writer.device);
    }
    return status;
}

int PDF_Write_main(PdfWriter& writer, uint8_t* nuvpage) {
    if (!writer.device.handle) return NUV_ERR_W_ARGUMENT;
    int status = NUV_Endian_Check(nuvpage);
    if (!status) status = Write_PDFHeader(writer);
    // The first page record follows the header directly. Each record gives the offset of the next
    // one at its byte 4.
    uint32_t position = kNuvHeaderSize;
    for (uint32_t left = get_u32(nuvpage + 16); !status && left > 0; --left) {
        // An offset inside the header is refused, but only when another page is still due. The
        // link of the last record is read and never followed, so it may be 0.
        if (position < kNuvHeaderSize) return NUV_ERR_W_PAGE;
        const uint8_t* record = nuvpage + position;
        status = write_page(writer, nuvpage, record);
        position = get_u32(record + 4);
    }
    return status;
}

// ---- End and thumbnail

int ready_for_tail(const PdfWriter& writer) {
    // Shared by both ways of ending a document. It writes nothing, so it can be asked beforehand.
    if (!writer.device.handle) return NUV_ERR_W_ARGUMENT;
    return writer.thumbnail_object ? NUV_ERR_W_ORDER : 0;
}

// The size is stored on failure too. It has to be taken here, since both callers reset the device
// right afterwards.
int PDF_Write_tail(PdfWriter& writer, uint32_t* size) {
    int status = ready_for_tail(writer);
    if (!status) status = PDF_Write_PagesXref(writer);
    *size = writer.device.current;
    return status;
}

int PDF_Write_SetThumbnail(PdfWriter& writer, const uint8_t* data, uint32_t length, int32_t width,
                           int32_t height, int32_t bits, bool jpeg) {
    // The header is asked for first because a thumbnail may come before any page. The number is
    // kept in the writer only after the last byte is written, so a failed thumbnail is never
    // referred to.
    int32_t object;
    int status = Write_PDFHeader(writer);
    if (!status) status = GetAndReserveObject(writer, 0, &object);
    if (!status) {
        status = PDF_write(writer, object, " 0 obj\n<< /Width ", width, " /Height ", height,
                           " \n/BitsPerComponent 8 /ColorSpace ",
                           bits == 24 ? "/DeviceRGB" : "/DeviceGray", "\n",
                           jpeg ? "/Filter /DCTDecode " : "", "/Length ", length, " >> \nstream\n");
    }
    if (!status) status = PDF_Zdataout(writer, data, length);
    if (!status) status = PDF_write(writer, "\nendstream\nendobj\n");
    if (!status) writer.thumbnail_object = object;
    return status;
}

}  // namespace

// ---- Start, outputs, end

PdfWriter* PDF_Write_StartEX(const char* path, uint32_t control, uint32_t mode, int* status) {
    if (!status) return nullptr;
    std::unique_ptr<PdfWriter> writer(new (std::nothrow) PdfWriter);
    *status = NUV_ERR_W_MEMORY;
    if (!writer) return nullptr;
    // Initialising resets the device, so it must come before the output is attached. Without a
    // path the writer starts with no output, and PDF_Write_SetOutputdev has to supply one before a
    // page is written.
    PDF_initPDFmain(*writer, control);
    *status = path ? attach_output(*writer, const_cast<char*>(path), 0, mode) : 0;
    if (*status == 0) return writer.release();
    PDF_free_PDFmain(*writer);
    return nullptr;
}

int PDF_Write_Start(const char* path, uint32_t control, PdfWriter** writer) {
    // This stays the answer when the caller gives no place for the writer; then none is created.
    int status = NUV_ERR_W_ARGUMENT;
    if (writer) *writer = PDF_Write_StartEX(path, control, 0, &status);
    return status;
}

int PDF_Write_SetOutputdev(PdfWriter* writer, void* target, uint32_t size, uint32_t mode) {
    if (!writer || !target) return NUV_ERR_W_ARGUMENT;
    // A writer takes one output at a time, and none after its document has ended. Both refusals
    // leave it unchanged.
    if (writer->closed || writer->device.handle) return NUV_ERR_W_ORDER;
    const int status = attach_output(*writer, target, size, mode);
    if (status) {
        PDF_free_PDFmain(*writer);
    } else if (document_position(*writer) == 0) {
        writer->creation_time = nuv_time(nullptr);
    }
    return status;
}

int PDF_Write_SetBuffer(PdfWriter* writer, void* buffer, uint32_t size) {
    // Size 0 would make attach_output read the buffer as a path, so it is turned into a null
    // target, which is refused.
    return PDF_Write_SetOutputdev(writer, size ? buffer : nullptr, size, 0);
}

int PDF_Write_NUVwSize(PdfWriter* writer, uint8_t* page, uint32_t buffer_size) {
    if (!writer) return NUV_ERR_W_ARGUMENT;
    return write_or_close(*writer, [&]() -> int {
        // Tested inside the step, so a missing page ends the document like any other page that
        // fails.
        if (!page) return NUV_ERR_W_ARGUMENT;
        const uint32_t size = nuvpage_size(page);
        // The part of the buffer behind the page serves as scratch: a page of 1000 bytes in a
        // buffer of 5000 leaves 4000. A page that fills the buffer leaves none.
        if (size > 0 && size < buffer_size) writer->scratch = {page + size, buffer_size - size};
        const int status = PDF_Write_main(*writer, page);
        // The buffer belongs to the caller, so no pointer into it may outlast the call. If an
        // allocation throws, this line is skipped, but write_or_close then resets the whole
        // writer.
        writer->scratch = {};
        return status;
    });
}

int PDF_Write_TermOutput(PdfWriter* writer, uint32_t* size, uint32_t end_document) {
    *size = 0;
    if (!writer) return NUV_ERR_W_ARGUMENT;
    // This finishes only the current output; the document and its settings stay.
    if (!end_document) return KZOUT_termoutput(&writer->device, size);
    // Asked before anything is written or reset, so a refused call leaves the document open.
    if (const int status = ready_for_tail(*writer)) return status;

    // Ending and initialising both wipe the writer. Only these two settings are carried into the
    // next document; author, creator and producer must be set again.
    const uint32_t control = writer->control;
    const int minor_version = writer->minor_version;
    const int status = PDF_Write_tail(*writer, size);
    const int closed = PDF_free_PDFmain(*writer);
    PDF_initPDFmain(*writer, control);
    writer->minor_version = minor_version;
    return status ? status : closed;
}

int PDF_Write_exEnd(PdfWriter** address, uint32_t* size) {
    *size = 0;
    if (!address || !*address) return NUV_ERR_W_ARGUMENT;
    // The caller's pointer is cleared and the writer deleted whatever happens next, so unlike
    // PDF_Write_TermOutput this call can't be repeated after NUV_ERR_W_ORDER.
    const std::unique_ptr<PdfWriter> writer(std::exchange(*address, nullptr));
    const int status = PDF_Write_tail(*writer, size);
    const int closed = PDF_free_PDFmain(*writer);
    return status ? status : closed;
}

int PDF_GetSize(const PdfWriter* writer, uint32_t* size) {
    if (!writer || !size) return NUV_ERR_W_ARGUMENT;
    *size = writer->device.current;
    return 0;
}

// ---- Settings

int PDF_SetControl(PdfWriter* writer, const PdfControl* record) {
    if (!writer) return NUV_ERR_W_ARGUMENT;
    if (record->control) writer->control = record->control;
    // Both texts are tried even if the first is too long; the producer's error is the one reported
    // when both fail.
    const int producer = copy_text(writer->producer, record->producer, kLongestText);
    const int creator = copy_text(writer->creator, record->creator, kLongestText);
    return producer ? producer : creator;
}

int PDF_setAuthor(PdfWriter* writer, const char* author) {
    return writer ? copy_text(writer->author, author, kLongestAuthor) : NUV_ERR_W_ARGUMENT;
}

int PDF_SetVersion(PdfWriter* writer, uint32_t minor) {
    if (!writer || minor < 2 || minor > 4) return NUV_ERR_W_ARGUMENT;
    // The version is fixed as soon as the document has a page.
    if (!writer->pages.empty()) return NUV_ERR_W_ORDER;
    writer->minor_version = static_cast<int>(minor);
    return 0;
}

int PDF_Write_SetPassword(PdfWriter* writer, const char* password) {
    // Only the pointer is tested, so an empty string is refused as well.
    if (!writer || password) return NUV_ERR_W_ARGUMENT;
    return writer->pages.empty() ? 0 : NUV_ERR_W_ORDER;
}

int PDF_SetThumbnail(PdfWriter* writer, const uint8_t* data, uint32_t length, int32_t width,
                     int32_t height, int32_t bits, int32_t compression) {
    constexpr int32_t kPlain = 0, kJpeg = 3;
    // A second thumbnail is ignored and reported as success, before its arguments are checked.
    if (writer && writer->thumbnail_object) return 0;
    const auto side_fits = [](int32_t side) { return side > 0 && side <= kLargestThumbnail; };
    // The null test must stay first: the last condition reads the writer's device.
    if (!writer || !data || !length || !side_fits(width) || !side_fits(height) ||
        (bits != 24 && bits != 8) || (compression != kPlain && compression != kJpeg) ||
        !writer->device.handle)
        return NUV_ERR_W_ARGUMENT;
    return write_or_undo(*writer, [&] {
        return PDF_Write_SetThumbnail(*writer, data, length, width, height, bits,
                                      compression == kJpeg);
    });
}

}  // namespace nuv
