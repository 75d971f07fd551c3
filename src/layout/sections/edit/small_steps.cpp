// Small steps that many passes of sectioning share.
#include "layout/sections/edit/edit.h"

#include "layout/lines/text_lines.h"
#include "layout/nodes/runs.h"

namespace nuv::layout {

// Works from the section's block list, so blocks that still sit in lines must be gathered first,
// as lay_out_horizontally does. `len` is the gap that ends a line.
void rebuild_lines(SectionBlock* section, int direction, int len) {
    if (direction == kHorizontal) {
        get_horizontal_line(section, len);
        sort_line_v(section);
    } else {
        get_vertical_line(section, len);
        sort_line_h(section);
    }
}

void lay_out_horizontally(SectionBlock* section) {
    gather_blocks(section);
    section->dir = kHorizontal;
    rebuild_lines(section, kHorizontal, get_len_for_make_line(section));
}

void make_noise_section(SectionBlock* section, SectionBlock* container) {
    remove_section(container->texts(), section);
    sec_to_ntsec(section, container);
    bundle_block_in_sec(section);
    section->kind = kNoise;
}

// A caption stays text and keeps its kind and tags, while any other role takes the kind of the
// group and joins its non-text list. The section is not taken out of a former list here, so that
// must happen before the call.
SectionBlock* join_group(SectionBlock* container, SectionBlock* picture, SectionBlock* section,
                         GroupRole role) {
    SectionBlock* group = get_dummy_level(container, picture);
    if (role == GroupRole::kCaptionText) {
        add_section(group->texts(), section);
    } else {
        section->tags = 0;
        section->kind = group->kind;
        add_section(group->nontexts(), section);
    }
    compare_erect(*section, *group);
    return group;
}

}  // namespace nuv::layout
