// A failing extra text file costs the page nothing: the file ends, and its end tells the host.
#include "front/extra_text.h"

#include <filesystem>
#include <string>
#include <utility>

#include "front/setup.h"
#include "nuv.h"
#include "ocr/engines.h"
#include "ocr/recognition.h"
#include "writers/text_writer.h"

namespace nuv {
namespace {

// `txtmain` is set exactly while a file is open. `failed` outlives the file, until a call of
// KZ_OCRopenText without a path reports it.
struct {
    TextWriter* txtmain = nullptr;
    std::string path;
    bool failed = false;  // and no host knows yet
} extra;

void end_file() {
    // The hook is cleared before the writer goes, because write_text needs an open one.
    recognised_record = nullptr;
    if (!extra.txtmain) return;
    uint32_t size;
    if (KZ_TXTend(&extra.txtmain, &size) < 0) extra.failed = true;
    extra.txtmain = nullptr;
}

void write_text(const uint8_t* record) {
    if (KZ_outputtext(extra.txtmain, record) >= 0) return;
    extra.failed = true;
    end_file();
}

}  // namespace

bool same_file(const char* a, const char* b) {
    std::error_code missing;
    // Devices and directories don't count as the same file, and a path that doesn't exist gives
    // false.
    return std::filesystem::equivalent(a, b, missing) &&
           std::filesystem::is_regular_file(a, missing);
}

bool is_extra_text(const char* path) {
    return extra.txtmain && path && same_file(path, extra.path.c_str());
}

int KZ_OCRopenText(const char* path, uint32_t options) {
    end_file();
    // The exchange reports a failure once; the next call answers 0.
    if (!path) return std::exchange(extra.failed, false) ? NUV_ERR_TEXT : 0;
    // Stored as absolute, so that is_extra_text still works after the working directory changes.
    extra.path = std::filesystem::absolute(path);
    int status = 0;
    extra.txtmain = KZ_TXTinit(path, text_mode(options), &status);
    if (!extra.txtmain) return NUV_ERR_TEXT;
    recognised_record = write_text;
    return status;
}

int end_recognition() {
    const int text = KZ_OCRopenText(nullptr, 0);
    const int engines = KZ_OCRclose();
    // An engine error hides a text failure, which is already cleared by then.
    return engines != 0 ? engines : text;
}

}  // namespace nuv
