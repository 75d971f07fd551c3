#include "front/extra_text.h"

#include "front/results.h"
#include "ocr/engines.h"
#include "ocr/recognition.h"
#include "writers/text_writer.h"

namespace nuv {
namespace {

TextWriter* txtmain = nullptr;

int write_text(const uint8_t* record) {
    const int result = KZ_outputtext(txtmain, record);
    if (result < 0) KZ_OCRopenText(nullptr, 0);
    return result;
}

}  // namespace

int KZ_OCRopenText(const char* path, uint32_t options) {
    recognised_record = nullptr;
    if (txtmain) {
        uint32_t size;
        KZ_TXTend(&txtmain, &size);
        txtmain = nullptr;
    }
    if (!path) return 0;
    int status = 0;
    txtmain = KZ_TXTinit(path, options >> 4 & 15, &status);
    if (!txtmain) return kTextFailed;
    recognised_record = write_text;
    return status;
}

int end_recognition() {
    KZ_OCRopenText(nullptr, 0);
    return KZ_OCRclose();
}

}  // namespace nuv
