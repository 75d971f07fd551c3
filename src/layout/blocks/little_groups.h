// The groups of little blocks of one container, while they are judged.
#pragma once

#include <cstdint>
#include <vector>

#include "layout/nodes/nodes.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {

/// All groups, in the order they were made (from top to bottom) and by their left edges. A group
/// that gave its members to another stays listed, empty.
struct LittleGroups {
    int count;
    RectBlock** by_row;     // a group's place is its y_order
    RectBlock** by_column;  // its nt_state; null where a merged group stood
    RectBlock** line;       // room for a selection of groups

    RectBlock* container;
    uint8_t** map;

    std::vector<const RectBlock*> standing_rules;  // among the container's non-text children
    std::vector<const RectBlock*> judged_rules;    // groups; also such as were merged since
};

/// Pieces thinner than this are dots, thicker ones dashes.
inline int dot_size() {
    return (settings.HSPOINT10 + settings.HSFONT10 / 2) / 20;
}

/// Decides whether an undetermined group is a rule, alone or with others in its line, or a picture
/// made of joint lines.
void judge_group(LittleGroups& groups, RectBlock* group);

/// Whether a group is made of long lines of strokes, such as a grid.
bool joint_lines(const RectBlock* group);
/// Cuts such a group into rules among the container's non-text children.
void cut_joint_lines(RectBlock* group, RectBlock* container);

/// Makes rules of dotted and dashed lines that cross among the container's text.
void take_broken_lines(RectBlock* container);

/// Whether a horizontal rule leads from text to text, or stands at the middle of text's height.
bool leads_to_text(const RectBlock* group, RectBlock* container);
/// Keeps the one dense band of a group as a rule and gives the rest back to the text; false when
/// there is no such band.
bool keep_rule_band(RectBlock* group, RectBlock* container);

}  // namespace nuv::layout
