// Page layout: which parts of a bilevel page are text, titles, pictures, rules and tables, and in
// which order they read.
#pragma once

#include <cstddef>
#include <cstdint>

#include "common/image.h"

namespace nuv {

// Options of nuvBS_exec: looking for tables without rules, in two ways.
inline constexpr uint32_t kLayoutTableMode1 = 2;
inline constexpr uint32_t kLayoutTableMode2 = 4;  // without the other one

/// Work memory to grant when the host sets none.
uint32_t nuvBS_defaultmemsize();
/// The options that nuvBS_exec knows.
uint32_t nuvBS_supportoption();

/// Analyses a page of 75 to 600 dpi, or an area of it (null: all), and writes its block list as an
/// analysis record (common/daof.h). 0, or -1. The work size says how much memory a page may take, 1
/// to 64 MB.
int nuvBS_exec(const TBM& image, const AreaRect* area, uint8_t* output, uint32_t capacity,
               size_t work_size, uint32_t options);

}  // namespace nuv
