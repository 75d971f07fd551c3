// The colours of a page in 64 cells, and how cells of like colour are merged into a few groups.
//
// A cell holds the pixels with the same two high bits in red, green and blue; on gray pages one of
// 32 ranges of gray. Groups are kept heaviest first; each is known by the cell that took in the
// others.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace nuv {

inline constexpr int kColourCells = 64;

struct ColourCell {
    uint64_t count = 0;
    uint64_t r = 0, g = 0, b = 0;  // sums over its pixels
    int group = -1;                // the cell that stands for its group; -1: no pixels
    int rank = 0;                  // of its group among the layers of the page
    int first_row = 0, last_row = 0, left = 0, right = 0;
    int colour_class = 0;  // an_col
    int mean_r = 0, mean_g = 0, mean_b = 0;
    int y = 0, cr = 0, cb = 0;  // times 65536
};

struct ColInfo {
    std::array<ColourCell, kColourCells> cells;
    std::vector<int> groups;  // cells that stand for a group
};

/// Mean colours from the sums. The counts of very large pages are scaled down first, which drops
/// cells of a few pixels.
void calcRGB(ColInfo& info, uint64_t pixels);
void calcGray(ColInfo& info, uint64_t pixels);

/// Orders the groups by weighted size.
void sort_colinfo(ColInfo& info);

/// Merges cells into groups. A higher level leaves fewer.
void rpexe(ColInfo& info, uint32_t level);
void rpexeGray(ColInfo& info, uint32_t level);
/// Merges the groups of a level on to those of the next.
void rpretry(ColInfo& info, uint32_t level, uint32_t next_level);
void rpretryGray(ColInfo& info, uint32_t level, uint32_t next_level);

/// Merges each group into the most neutral of the heavier ones that are near; limits in levels.
void combColX(ColInfo& info, int y, int cr, int cb);

}  // namespace nuv
