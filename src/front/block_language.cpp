// One language of the setup serves every block; where a Western and an East Asian language are set,
// each block's own characters decide.
#include "front/block_language.h"

#include "common/daof.h"
#include "language/labels.h"
#include "nuv.h"
#include "ocr/languages.h"

namespace nuv {
namespace {

template <typename Change>
void for_each_text(uint8_t* record, Change change) {
    for (uint32_t i = 0; i < daof_entry_count(record); i++) {
        uint8_t* entry = daof_entry(record, i);
        const uint16_t kind = entry_kind(entry);
        if (is_text_kind(kind) || kind == kBlockOtherText) change(entry);
    }
}

}  // namespace

int KZ_splangDetect(const TBM& image, uint8_t* record, uint32_t capacity) {
    const OcrLangSettings& languages = KZ_OCRgetinfo();
    const bool by_block = languages.euro_group && languages.asian_code;
    if (by_block && (image.type != kTypeBilevel || image.x_res != image.y_res))
        return NUV_ERR_ARGUMENT;
    return KZ_langDetect(image, record, capacity);
}

int KZ_langDetect(const TBM& image, uint8_t* record, uint32_t capacity) {
    const OcrLangSettings& languages = KZ_OCRgetinfo();
    uint16_t code = languages.euro_group ? languages.euro_group : languages.asian_code;
    if (languages.euro_group && languages.asian_code) {
        code = languages.asian_code;
        if (EJ_SetLangAll(ocr_image(image), record, capacity) != -1) {
            // The East Asian label is the Japanese engine's code.
            if (code != kCodeJapanese) {
                for_each_text(record, [code](uint8_t* entry) {
                    if (entry_language(entry) == kLabelEastAsian) set_entry_language(entry, code);
                });
            }
            return 0;
        }
    }
    for_each_text(record, [code](uint8_t* entry) { set_entry_language(entry, code); });
    return 0;
}

}  // namespace nuv
