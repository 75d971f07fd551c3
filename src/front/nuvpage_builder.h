// The frame that every page maker fills: container header, page record and object entries.
#pragma once

#include <cstdint>
#include <cstring>

#include "common/daof.h"

namespace nuv {

// Object kinds in an entry.
inline constexpr uint32_t kEntryBitmap = 1;
inline constexpr uint32_t kEntryRecord = 2;     // compact or colour-layer record, made without OCR
inline constexpr uint32_t kEntryOcrRecord = 3;  // analysis record with recognised text
inline constexpr uint32_t kEntryCompactOcr = 4;

/// Where the first object of a page with this many entries begins.
constexpr uint32_t first_object_offset(uint32_t entries) {
    return kNuvHeaderSize + kNuvPageRecordSize + entries * kNuvEntrySize;
}

inline void set_nuvpage_entry(uint8_t* page, uint32_t index, uint32_t kind, uint32_t type,
                              uint32_t offset) {
    uint8_t* entry = page + first_object_offset(index);
    put_u32(entry, kind);
    put_u32(entry + 4, type);
    put_u32(entry + 8, 0);
    put_u32(entry + 12, offset);
}

/// Writes the frame with empty entries. The page counts as unfinished until finish_nuvpage.
inline void begin_nuvpage(uint8_t* page, uint32_t page_type, uint32_t entries) {
    std::memset(page, 0, first_object_offset(entries));
    put_u32(page, kNuvMagic);
    put_u32(page + 4, kNuvVersion);
    put_u32(page + 8, kNuvHeaderSize);
    put_u32(page + kNuvHeaderSize, entries);
    put_u16(page + kNuvHeaderSize + 8, page_type);
    for (uint32_t i = 0; i < entries; ++i)
        set_nuvpage_entry(page, i, 0, kObjectEmpty, 0);
}

inline void finish_nuvpage(uint8_t* page, uint32_t total_size) {
    put_u32(page + 8, total_size);
    put_u32(page + 16, 1);  // page count
}

}  // namespace nuv
