// Sub-options: single settings that a host changes beside the mode.
//
// Each id comes with a record of its own size; the record says which version and size the host
// built it with. Whatever does not match is refused and changes nothing.
#include <algorithm>
#include <cstring>

#include "compact/compact.h"
#include "front/extra_text.h"
#include "front/guard.h"
#include "front/outputs.h"
#include "front/setup.h"
#include "layout/page_layout.h"
#include "nuv.h"
#include "writers/pdf/pdf_writer.h"

namespace nuv {

namespace {

constexpr uint16_t kRecordVersion = 1;
constexpr uint16_t kOneValue = 8;
constexpr uint16_t kTwoValues = 12;

/// Copies a record of the expected size out of the host's memory, which may be unaligned.
template <typename Record>
bool read_record(const void* source, uint16_t size, Record* record) {
    *record = {};
    if (!source) return false;
    uint16_t head[2];
    std::memcpy(head, source, sizeof head);
    if (head[0] != kRecordVersion || head[1] != size) return false;
    std::memcpy(record, source, size);
    return true;
}

/// Level of the colour-layer page from the host's scale of 0 (default) to 10 and above.
uint32_t page_level(uint32_t value) {
    if (value == 0) return 2;
    if (value == 1) return 0;
    if (value <= 5) return 1;
    return value <= 10 ? 2 : 3;
}

void set_layout(uint32_t units, uint32_t tables) {
    KZ_BSinit(static_cast<int32_t>(units), tables & 1   ? kTableMode1
                                           : tables & 2 ? kTableMode2
                                                        : kNoTableMode);
}

void set_quality(uint32_t value) {
    constexpr int32_t kLowestPageQuality = 60;  // for ordinary pages beside compact ones
    const int32_t quality = std::clamp(static_cast<int32_t>(value), 1, 100);
    if (setup.nuv_type == NUV_PAGE_COMPACT) {
        nuvcv2_mode[kModeBackgroundQuality] = quality;
        nuvcv2_mode[kModeJpegQuality] = std::max(quality, kLowestPageQuality);
    } else {
        nuvcv2_mode[kModeJpegQuality] = quality;
    }
}

void set_submode(uint32_t value) {
    setup.submode = static_cast<int32_t>(value);
    // 1-bit pages are smoothed when they are turned, unless they are cleaned of specks.
    setup.rotfilter = value & 1 ? setup.rotfilter & ~1u : setup.rotfilter | 1;
    if (setup.NUV_setupFlg > kStateReady) {
        constexpr uint32_t kBits = kProcessDespeckle | kProcessSecondPass;
        uint32_t& processing = nuvcv2_mode[kModeProcessing];
        processing = (processing & ~kBits) | (value << 1 & kBits);
    }
}

/// Takes the folder of a file's path. A path without one changes nothing.
void set_directory_of(const char* path) {
    if (!path) return;
    for (size_t i = std::strlen(path); i-- > 1;) {
        if (path[i] != '/' && path[i] != '\\') continue;
        if (i + 1 >= sizeof setup.nuvpath) return;
        std::memmove(setup.nuvpath, path, i + 1);
        setup.nuvpath[i + 1] = 0;
        return;
    }
}

bool set_pdf_control(const void* source) {
    NuvSubPdf record;
    if (setup.NUV_setupFlg != kStatePdf || !read_record(source, sizeof record, &record))
        return false;
    const PdfControl control = {record.control, record.creator, record.producer};
    return PDF_SetControl(static_cast<PdfWriter*>(setup.pdfmain), &control) == 0;
}

/// Begins the extra text file, which gets the recognised text of every page beside the output.
bool set_text_file(const void* source) {
    if (setup.NUV_setupFlg == kStateNoMode || nuvcv2_mode[kModeType23]) return false;
    NuvSubPath record;
    const bool good = read_record(source, sizeof record, &record);
    if (record.path && is_output_file(record.path)) return false;
    // Without a path this ends the file that is open.
    const int result = KZ_OCRopenText(record.path, setup.nuvextoption);
    return good && result == 0;
}

bool set_value(int32_t id, const void* source) {
    const bool two = id == NUV_SUB_FULL_BACKGROUND || id == NUV_SUB_LAYOUT;
    NuvSubValues record;
    if (!read_record(source, two ? kTwoValues : kOneValue, &record)) return false;
    const uint32_t first = record.value[0], second = record.value[1];
    const bool mode_set = setup.NUV_setupFlg != kStateNoMode;
    switch (id) {
        case NUV_SUB_COMPRESSION:
            nuvcv2_mode[kModeCompression] = first;
            return true;
        case NUV_SUB_FULL_BACKGROUND:
            if (second) {
                nuvcv2_mode[kModeCompactFlags] &= ~kCompactHalveBackground;
            } else {
                nuvcv2_mode[kModeCompactFlags] |= kCompactHalveBackground;
            }
            return true;
        case NUV_SUB_LAYER_LEVEL:
            nuvcv2_mode[kModeLevel] = page_level(first);
            return true;
        case NUV_SUB_LAYOUT:
            set_layout(first, second);
            return true;
        case NUV_SUB_JPEG_QUALITY:
            set_quality(first);
            return true;
        case NUV_SUB_SMOOTHING:
            if (mode_set) setup.rotfilter = first;
            return mode_set;
        case NUV_SUB_CLEANING:
            if (mode_set) set_submode(first);
            return mode_set;
        default:
            return false;
    }
}

bool set_sub_option(int32_t id, const void* source) {
    switch (id) {
        case NUV_SUB_DIRECTORY_OF: {
            NuvSubPath record;
            if (!read_record(source, sizeof record, &record)) return false;
            set_directory_of(record.path);
            return true;
        }
        case NUV_SUB_PDF:
            return set_pdf_control(source);
        case NUV_SUB_EXTRA_TEXT_FILE:
            return set_text_file(source);
        default:
            return set_value(id, source);
    }
}

}  // namespace

}  // namespace nuv

using namespace nuv;

int NUVC_submodeset(int32_t id, const void* record) {
    return guarded(NUV_ERR_MEMORY,
                   [&] { return set_sub_option(id, record) ? 0 : NUV_WARN_SUBOPTION; });
}
