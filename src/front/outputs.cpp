// The open output: starting the writer that a name asks for, handing it pages, ending it.
//
// A writer answers codes of its own, -1900 and below. Hosts see the code of the output kind
// instead, unless they asked for the writers' codes; at open the sense of that option is the other
// way round.
#include "front/outputs.h"

#include <filesystem>
#include <string>
#include <utility>

#include "correction/correction.h"
#include "front/extra_text.h"
#include "front/guard.h"
#include "front/setup.h"
#include "nuv.h"
#include "ocr/languages.h"
#include "writers/container.h"
#include "writers/pdf/pdf_writer.h"
#include "writers/text_writer.h"

namespace nuv {

namespace {

std::string output_path;

constexpr int kFirstWriterCode = -1900;

bool writer_codes() {
    return setup.nuvextoption & NUV_OPT_WRITER_CODES;
}

/// The output kind's code; `code` itself for a state without a writer.
int kind_code(uint32_t state, int code) {
    switch (state) {
        case kStateContainer:
            return NUV_ERR_CONTAINER;
        case kStatePdf:
            return NUV_ERR_PDF;
        case kStateText:
            return NUV_ERR_TEXT;
        case kStateReserved:
            return NUV_ERR_RESERVED;
        default:
            return code;
    }
}

PdfWriter* start_pdf(const char* name, uint32_t options, uint32_t language, int* status) {
    PdfWriter* writer = PDF_Write_StartEX(name, 0, (options & kOptionWriterMode) != 0, status);
    // The fonts of Simplified Chinese need PDF 1.4.
    if (writer && language & NUV_LANG_CHINESE && !(KZ_OCRgetlang(1) & NUV_TRADITIONAL_CHINESE)) {
        PDF_SetVersion(writer, 4);
    }
    return writer;
}

int start_writer(const char* name, uint32_t kind, uint32_t options, uint32_t language) {
    int status = 0;
    switch (kind) {
        case kStateContainer:
            setup.pdfmain = NUV_WriteStart(name, &status);
            break;
        case kStatePdf:
            setup.pdfmain = start_pdf(name, options, language, &status);
            break;
        case kStateText:
            setup.pdfmain = KZ_TXTinit(name, text_mode(options), &status);
            break;
        case kStateReserved:
            status = NUV_ERR_RESERVED;
            break;
        default:
            break;
    }
    return status;
}

/// Ends the open writer, which frees itself whether or not its last bytes could be written.
int end_writer(uint32_t* size) {
    void* context = std::exchange(setup.pdfmain, nullptr);
    switch (setup.NUV_setupFlg) {
        case kStateContainer: {
            auto* writer = static_cast<ContainerWriter*>(context);
            return NUV_WriteEnd(&writer, size);
        }
        case kStatePdf: {
            auto* writer = static_cast<PdfWriter*>(context);
            return PDF_Write_exEnd(&writer, size);
        }
        case kStateText: {
            auto* writer = static_cast<TextWriter*>(context);
            return KZ_TXTend(&writer, size);
        }
        case kStateReserved:
            return NUV_ERR_RESERVED;
        default:
            return 0;
    }
}

/// What a host sees of a writer's result at close. A document without a page is told apart for PDF
/// and text only.
int close_result(int result) {
    const uint32_t state = setup.NUV_setupFlg;
    if (result == NUV_ERR_W_EMPTY && state == kStateText) return NUV_WARN_NO_TEXT;
    if (result == NUV_ERR_W_EMPTY && state == kStatePdf) return result;
    return result < 0 && !writer_codes() ? kind_code(state, result) : result;
}

}  // namespace

int KZ_nuvopenproc(const char* name, uint32_t kind, uint32_t options, uint32_t language) {
    setup.pdfmain = nullptr;
    const int status =
        guarded(NUV_ERR_W_MEMORY, [&] { return start_writer(name, kind, options, language); });
    return status && options & NUV_OPT_WRITER_CODES ? kind_code(kind, status) : status;
}

std::string full_path(const char* path) {
    std::error_code unknown_folder;
    return path ? std::filesystem::absolute(path, unknown_folder).string() : std::string();
}

void note_output_file(std::string path) noexcept {
    output_path = std::move(path);
}

bool is_output_file(const char* path) {
    return same_file(path, output_path.c_str());
}

int KZ_nuvpageproc(uint8_t* page, uint32_t size) {
    return guarded(NUV_ERR_W_MEMORY, [&]() -> int {
        switch (setup.NUV_setupFlg) {
            case kStateContainer:
                return NUV_WriteNUV(static_cast<ContainerWriter*>(setup.pdfmain), page);
            case kStatePdf:
                return PDF_Write_NUVwSize(static_cast<PdfWriter*>(setup.pdfmain), page, size);
            case kStateText:
                return KZ_TXToutput(static_cast<TextWriter*>(setup.pdfmain), page);
            case kStateReserved:
                return NUV_ERR_RESERVED;
            default:
                return 0;
        }
    });
}

int KZ_errorproc(int code, uint32_t state) {
    if (code > kFirstWriterCode) return code;
    if (!writer_codes()) code = kind_code(state, code);
    KZ_nuvendproc(nullptr);
    return code;
}

int KZ_nuvendproc(uint32_t* size) {
    KZ_PPROCclose();
    const int recognition = end_recognition();
    uint32_t written = 0;
    const int writer =
        close_result(guarded(NUV_ERR_W_MEMORY, [&] { return end_writer(&written); }));
    if (size) *size = written;
    setup.orgnuvoption = 0;
    setup.nuvextoption = 0;
    setup.nuvextfocus = 0;
    output_path.clear();
    setup.NUV_setupFlg = kStateReady;
    // A lost document matters more than engines that were not released or a lost extra text file,
    // and those more than a warning.
    return writer < 0 || recognition == 0 ? writer : recognition;
}

}  // namespace nuv
