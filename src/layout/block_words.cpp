/*
 * Turns one packed entry of the block list into a line of text. The fixed part comes from 16-bit
 * fields in the entry's first 16 bytes; text kinds then get their direction, and tables and
 * grounds a suffix read from the detail bytes at offset 32. Nothing is kept between calls, and the
 * entry is only read.
 */
#include "layout/block_words.h"

#include <cstdio>

#include "common/daof.h"

namespace nuv::layout {
namespace {

const char* kind_name(int kind) {
    switch (kind) {
        case kBlockText:
            return "text";
        case kBlockTitle:
            return "title";
        case kBlockCaption:
            return "caption";
        case kBlockHalftone:
            return "halftone";
        case kBlockPicture:
            return "picture";
        case 6:
            return "rule -";
        case 7:
            return "rule |";
        case 8:
            return "rule /";
        case kBlockTable:
            return "table";
        case kBlockGround:
            return "ground";
        case kBlockGroup:
            return "group";
        default:
            return "other";
    }
}

/// The size of a table's grid; the place of a cell in it, and which of its sides are ruled.
std::string grid_in_words(const uint8_t* entry) {
    const uint8_t* details = entry + 32;
    char text[80];
    // A table whose byte 8 is 0 falls through to the ground test, fails it and gets an empty
    // suffix.
    if (entry_kind(entry) == kBlockTable && details[8] != 0) {
        std::snprintf(text, sizeof text, ", %d rows x %d columns", details[11], details[10]);
        return text;
    }
    if (entry_kind(entry) != kBlockGround || details[4] == 0) return "";
    // The place is stored column first but printed row first. The low four bits of byte 2 name the
    // ruled sides: 5 is 1 + 4 and prints " left right".
    std::snprintf(text, sizeof text, ", rows %d-%d columns %d-%d, ruled%s%s%s%s", details[5],
                  details[7], details[4], details[6], details[2] & 1 ? " left" : "",
                  details[2] & 2 ? " top" : "", details[2] & 4 ? " right" : "",
                  details[2] & 8 ? " bottom" : "");
    return text;
}

}  // namespace

std::string entry_in_words(const uint8_t* entry) {
    char text[80];
    std::snprintf(text, sizeof text, "%-12s %5d %5d  %5d x %-5d %4d group %d",
                  kind_name(entry_kind(entry)), get_u16(entry + 2), get_u16(entry + 4),
                  get_u16(entry + 6), get_u16(entry + 8), get_u16(entry + 12), get_u16(entry + 14));
    std::string line = text;
    if (is_text_kind(entry_kind(entry)))
        line += entry_direction(entry) == kTextVertical ? " vertical" : " horizontal";
    return line + grid_in_words(entry);
}

}  // namespace nuv::layout
