// Passes over pictures, their captions and what lies on them.
#pragma once

#include <cstdint>

#include "layout/lines/text_lines.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/members.h"
#include "layout/nodes/nodes.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {

// ---- passes over a container

void square_picture_test(SectionBlock* container);
void combine_nontextsection(SectionBlock* container);
void transform_tpic_to_pic(SectionBlock* container);
void handle_smallpic_overlap(SectionBlock* container);
void check_pic_from_unknown(SectionBlock* container);
void final_piccombine(SectionBlock* container);
void text_split_by_smallpic(SectionBlock* container);
void detect_text_in_dummy(SectionBlock* container);
void detect_overlap(SectionBlock* container);

// ---- passes over the finished tree

/// Whether the section's children are ground regions.
inline bool holds_grounds(const SectionBlock* section) {
    return section->nt_head != nullptr && section->nt_head->kind == kGround;
}
void detect_pic_inside_pic(SectionBlock* picture);
void check_nt_of_hpic(SectionBlock* section);
void detect_overlap2(SectionBlock* section);

}  // namespace nuv::layout
