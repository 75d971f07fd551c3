// The analysis of one page: from its pixels to the finished section tree.
#pragma once

#include <cstddef>
#include <cstdint>

#include "common/image.h"
#include "layout/nodes/nodes.h"

namespace nuv::layout {

struct PageTask {
    RBM image;
    AreaRect area;
    int document_type;  // see Settings::DOCUMENT_T; anything else counts as 2
    int column_style;   // 1 or 2
    int order_mode;     // 1: every frame reads as part of the text
    uint32_t spec_mode;
    void* memory;  // for everything the analysis makes; the tree lies in it
    size_t memory_size;
    size_t map_limit;  // a larger page map ends the analysis like full memory
};

enum AnalysisCode {
    kAnalysed = 0,
    kBadArea = 1,  // or not a bilevel image
    kBadResolution = 9,
    kNothingToOrder = 11204,  // the tree stands, unordered and unfinished
};                            // else a code of LayoutAbort or of the reading order

inline constexpr int kLowestDpi = 75, kHighestDpi = 600;

/// The root of the section tree in page pixels, or null. The caller drops the arena afterwards.
SectionBlock* BlockSelection(const PageTask& task, int* code);

struct BGroup;
/// The same, with the groups of background that were found on the page's colour version; null:
/// none. The groups are converted in place.
SectionBlock* BlockSelectionWithBGroup(const PageTask& task, BGroup* groups, int* code);

/// The first steps alone: settings, arena and page map.
void open_page(const PageTask& task);

/// Finishes a tree whose reading order stands. What the order left out is dropped or moved; 1 when
/// something moved into a dummy group.
int rearrange_ignored_text(SectionBlock* section);
/// Dissolves dummy groups of noise.
void clean_pnoise_dummynode(SectionBlock* section);
/// Sorts all children by reading order and numbers them.
void reorder_tree(SectionBlock* section);

}  // namespace nuv::layout
