// Page layout: which parts of a bilevel page are text, titles, pictures, rules and tables, and in
// which order they read.
#pragma once

#include <cstddef>
#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Looking for tables without rules, in two ways; also the options of nuvBS_exec. Which stages each
/// one turns on: nodes/settings.h.
enum TableMode : uint32_t { kNoTableMode = 0, kTableMode1 = 2, kTableMode2 = 4 };

/// Work memory is counted in units.
inline constexpr uint32_t kWorkUnit = 0x10000;
/// Work memory to grant when the host sets none.
uint32_t nuvBS_defaultmemsize();
/// The options that nuvBS_exec knows.
uint32_t nuvBS_supportoption();

/// Analyses a page of 75 to 600 dpi, or an area of it (null: all), and writes its block list as an
/// analysis record (common/daof.h). 0, or -1. The work size says how much memory a page may take, 1
/// to 64 MB.
int nuvBS_exec(const TBM& image, const AreaRect* area, uint8_t* output, uint32_t capacity,
               size_t work_size, uint32_t options);

// ---- the same with all its settings

/// Settings of the analysis. They stay until changed; nuvBS_exec begins with the defaults.
enum LayoutParameter : uint32_t {
    kAllDefaults = 0,
    kDocumentType = 257,  // 1 horizontal, 2 vertical, 3 (default) decided per section, 4 automatic
    kColumnStyle = 258,   // 1: every frame reads as part of the text; 2 (default)
    kTables = 259,        // 1 (default) none, or a TableMode
    kFixedChoice = 260,   // 2
    kWorkUnits = 513,     // work memory in units; 0: 4 MB
    kUnusedChoice = 515,  // 1 (default) to 3
    kExplicitMode =
        1025,  // optional stages (nodes/settings.h) in place of the table mode's; 0: none
};
/// Values are checked when a page is analysed; an unknown parameter changes nothing.
void NBS4b_setParameter(uint32_t id, int32_t value);

enum LayoutResult {
    kLayoutWritten = 0,
    kLayoutBadImage = 1,  // or area
    kLayoutListTooLong = 2,
    kLayoutBadParameter = 3,
    kLayoutNoMemory = 4,
    kLayoutFailed = 5,
};
/// All four edges belong to it.
struct PageArea {
    int32_t left, top, right, bottom;
};
LayoutResult NBS4b_doBlockSelection(const RBM& image, const PageArea* area, uint8_t* output,
                                    uint32_t capacity);
/// The same in the caller's memory: 16 to 1024 units. Pointers count double, so that a unit takes
/// 128 KB.
LayoutResult NBS4b_doBlockSelection_ExtMem(const RBM& image, const PageArea* area, uint8_t* output,
                                           uint32_t capacity, void* work, int32_t work_units);

}  // namespace nuv
