// The library's one global setup: the mode a host has set, the options of the open output and the
// settings that every page maker reads.
#pragma once

#include <cstdint>

#include "nuv.h"

namespace nuv {

/// Setup states. Each open output kind is a state of its own.
enum State : uint32_t {
    kStateNoMode = 0,
    kStateReady = 1,      // mode set, no output open
    kStateContainer = 2,  // page container file open
    kStatePdf = 3,
    kStateMemory = 4,  // no writer: pages go to caller buffers
    kStateText = 5,
    kStateReserved = 6,  // no open call produces it
};

/// An open option beside those of nuv.h (NuvOption).
inline constexpr uint32_t kOptionWriterMode = 1 << 4;
/// The options of the text writer (TextMode) are bits 4 to 7 of the open options.
constexpr uint32_t text_mode(uint32_t options) {
    return options >> 4 & 15;
}

/// Words of the mode table, handed whole to every page maker.
enum ModeWord {
    kModeJpegQuality = 0,
    kModeBackgroundQuality = 1,
    kModeLevel = 2,
    kModeBackgroundCode = 3,
    kModeTextCode = 4,
    kModeFrameTableCode = 5,
    kModeProcessing = 6,
    kModeCompression = 7,  // NuvCompression
    kModeReservedOutput = 8,
    kModeCompactFlags = 9,  // compact/compact.h
    kModeType23 = 10,
};
struct ModeTable {
    uint32_t word[11];
    uint32_t& operator[](int i) { return word[i]; }
    uint32_t operator[](int i) const { return word[i]; }
};

// Processing bits (mode word 6).
inline constexpr uint32_t kProcessBinarise = 1 << 0;
inline constexpr uint32_t kProcessDespeckle = 1 << 1;  // and halve above 350 dpi
inline constexpr uint32_t kProcessSecondPass = 1 << 2;
inline constexpr uint32_t kProcessReversed = 1 << 3;

struct SetupState {
    uint32_t NUV_setupFlg = kStateNoMode;
    void* pdfmain = nullptr;    // the open writer's context
    uint32_t orgnuvoption = 0;  // options given at open
    uint32_t nuvextoption = 0;  // current options, a subset
    uint32_t nuvextfocus = 0;
    int32_t submode = -1;  // sub-option 99; -1: never given
    uint32_t rotfilter = 0;
    char nuvpath[1024] = "";             // plug-in and dictionary directory, ends in '/'
    uint32_t nuv_type = NUV_PAGE_IMAGE;  // the first four of NuvPageType
};

extern SetupState setup;
extern ModeTable nuvcv2_mode;

/// The page language word: the stored one with bit 31 telling whether OCR is on for pages.
uint32_t OCRgetlang();

}  // namespace nuv
