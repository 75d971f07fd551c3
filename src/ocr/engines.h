// The recognition plug-ins: found and started at open, released at close.
#pragma once

#include <cstdint>

#include "nuv_engine.h"

namespace nuv {

/// Loads the engines of the languages set, with their dictionaries from a directory that ends in
/// '/'. -1002 no memory, -1004 dictionary missing or its path too long, -1008 bundle or entry point
/// missing. A failed open leaves nothing held.
int KZ_OCRopen(const char* directory, int text_output);
/// 0, or -105 when the dictionary could not be released.
int KZ_OCRclose();

/// Entry points of the Asian engine. Without an engine each answers -1.
struct AsianEngine {
    int (*init)(const NuvPageImage*);
    NuvAsianRecognition recognition;
    int (*term)();
    int (*dic_term)();
};
/// Entry points of the European engine. Without an engine each answers -1.
struct EuropeanEngine {
    int (*init)(int);
    int (*end)();
    int (*set_controls)(const NuvEuropeanControls*);
    int (*set_language)(uint32_t);
    int (*set_language_group)(int);
    int (*switch_spell_check)(int);
    int (*set_spell_check_location)(const char*);
    /// -99: the engine takes the image with each block.
    int (*init_image_page)(const NuvEngineImage*);
    NuvEuropeanRecognition recognise_area;
    int (*end_image_page)();
};
inline constexpr int kNoPageInterface = -99;

const AsianEngine& asian_engine();
const EuropeanEngine& european_engine();

/// Starts the European engine's settings for a page. 0 or -106.
int init_xocr();
/// An Asian engine's code as one of ours.
int convJOCRerr(int code);

}  // namespace nuv
