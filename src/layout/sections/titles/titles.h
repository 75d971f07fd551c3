// Titles: grown from large text, joined, and given back to the text.
#pragma once

#include <cstdint>

#include "layout/lines/text_lines.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/members.h"
#include "layout/nodes/nodes.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {

// ---- titles grown from seed blocks. Both lists hold the container's text blocks, sorted by rows
// and by columns; the entry of a block that is taken becomes null.

void title_scan(RectBlock* block, SectionBlock* container, RectBlock** ylist, RectBlock** xlist,
                int count);
void make_title(RectBlock* block, SectionBlock* container, SectionBlock* section, RectBlock** ylist,
                RectBlock** xlist, int count);
int possible_length(SectionBlock* section, SectionBlock* container, RectBlock* block,
                    RectBlock** ylist, RectBlock** xlist, int count);

// ---- passes over a container

void combine_text_title(SectionBlock* container);
void transform_title_to_text(SectionBlock* container);
void combine_regtest_and_text(SectionBlock* container);
void combine_regtest_and_pic(SectionBlock* container);
/// The number of joins.
int final_combine_ltitle(SectionBlock* container);
void part_level_headings(SectionBlock* container);

}  // namespace nuv::layout
