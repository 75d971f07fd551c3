// Calls on an open PDF or text output: where it goes, what it says about itself, how large it is.
#include <utility>

#include "front/extra_text.h"
#include "front/guard.h"
#include "front/outputs.h"
#include "front/setup.h"
#include "nuv.h"
#include "writers/container.h"
#include "writers/pdf/pdf_writer.h"
#include "writers/text_writer.h"

using namespace nuv;

namespace {

// The writer pointer is untyped, so this cast and the one in text() hold only in the matching
// state. The callers test NUV_setupFlg before they use either.
PdfWriter* pdf() {
    return static_cast<PdfWriter*>(setup.pdfmain);
}
TextWriter* text() {
    return static_cast<TextWriter*>(setup.pdfmain);
}

/// Runs the call of the writer that is open; other outputs have no such call.
template <typename PdfCall, typename TextCall>
int for_writer(PdfCall pdf_call, TextCall text_call) {
    switch (setup.NUV_setupFlg) {
        case kStatePdf:
            return guarded(NUV_ERR_W_MEMORY, pdf_call);
        case kStateText:
            return guarded(NUV_ERR_W_MEMORY, text_call);
        default:
            return NUV_ERR_STATE;
    }
}

// A text output answers NUV_ERR_STATE, the same as when no output is open.
template <typename PdfCall>
int for_pdf(PdfCall call) {
    return for_writer(call, [] { return NUV_ERR_STATE; });
}

}  // namespace

int NUVC_setoutputfile(const char* path) {
    const uint32_t mode = (setup.nuvextoption & kOptionWriterMode) != 0;
    // Shared by both writers. The full path is built before the writer is touched, because that
    // can run out of memory, and it is noted only when the writer took the file. is_output_file
    // would otherwise compare with a file that isn't in use.
    const auto set_file = [&](auto set) -> int {
        if (is_extra_text(path)) return NUV_ERR_W_ARGUMENT;
        std::string place = full_path(path);
        const int result = set();
        if (result == 0) note_output_file(std::move(place));
        return result;
    };
    return for_writer(
        [&] {
            return set_file(
                [&] { return PDF_Write_SetOutputdev(pdf(), const_cast<char*>(path), 0, mode); });
        },
        [&] { return set_file([&] { return KZ_TXTsetfile(text(), path, mode); }); });
}

int NUVC_setoutputmem(void* buffer, uint32_t size) {
    return for_writer([&] { return PDF_Write_SetBuffer(pdf(), buffer, size); },
                      [&] { return KZ_TXTsetmem(text(), buffer, size); });
}

int NUVC_termoutput(uint32_t* size, uint32_t flags) {
    // Only the lowest bit has a meaning here; the others are ignored.
    const uint32_t end_document = flags & 1;
    uint32_t written = 0;
    const int result =
        for_writer([&] { return PDF_Write_TermOutput(pdf(), &written, end_document); },
                   [&] { return KZ_TXTtermoutput(text(), &written, end_document); });
    // After NUV_ERR_STATE the caller's variable keeps its value. After other errors it is still
    // set, to 0 if the writer reported nothing.
    if (size && result != NUV_ERR_STATE) *size = written;
    return result;
}

int NUVC_getFileSize(uint32_t* size) {
    if (!size) return NUV_ERR_ARGUMENT;
    *size = 0;
    int result = 0;
    // Doesn't go through for_writer because containers and memory pages have an answer too. For
    // memory pages the size is 0.
    switch (setup.NUV_setupFlg) {
        case kStateContainer:
            result = NUV_WriteCurSize(static_cast<ContainerWriter*>(setup.pdfmain), size);
            break;
        case kStatePdf:
            result = PDF_GetSize(pdf(), size);
            break;
        case kStateText:
            result = KZ_TXTfsize(text(), size);
            break;
        case kStateMemory:
            break;
        default:
            return NUV_ERR_STATE;
    }
    // Every negative writer code becomes NUV_ERR_STATE, and positive ones are dropped.
    return result < 0 ? NUV_ERR_STATE : 0;
}

// The three unnamed arguments are accepted and ignored.
int NUVC_PDFpassword(const char* password, uintptr_t, uintptr_t, uintptr_t) {
    return for_pdf([&] { return PDF_Write_SetPassword(pdf(), password); });
}

int NUVC_PDFcreator(const char* creator, const char* producer) {
    const PdfControl keep_flags = {0, creator, producer};
    return for_pdf([&] { return PDF_SetControl(pdf(), &keep_flags); });
}

int NUVC_PDFthumbnail(const void* data, uint32_t length, int32_t width, int32_t height,
                      int32_t colour, int32_t jpeg) {
    return for_pdf([&]() -> int {
        const auto is_flag = [](int32_t value) { return value == 0 || value == 1; };
        if (!is_flag(colour) || !is_flag(jpeg)) return NUV_ERR_W_ARGUMENT;
        // Multiplied in 64 bits, so large sides can't overflow.
        const int64_t pixels = int64_t{width} * height;
        // Divides the length instead of multiplying the pixel count. A colour thumbnail of 100 by
        // 80 passes with 24000 bytes, as 24000 / 3 = 8000, and fails with 23999, which gives 7999.
        // The length of JPEG data says nothing about its sides, so it isn't tested.
        if (!jpeg && length / (colour ? 3 : 1) < pixels) return NUV_ERR_W_ARGUMENT;
        return PDF_SetThumbnail(pdf(), static_cast<const uint8_t*>(data), length, width, height,
                                colour ? 24 : 8, jpeg ? 3 : 0);
    });
}
