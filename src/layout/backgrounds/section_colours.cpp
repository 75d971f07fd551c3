// The colours of sections.
//
// The first stage left in each group the block that stands for it. A section that was made from
// that block takes the group's colours; text and grounds take those of the group around them.
#include <cstdint>

#include "layout/backgrounds/group_blocks.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {
namespace {

constexpr uint8_t kUnderAnother = 16;  // added to the kind of a frame under an overlapping sibling

int64_t area(const SectionBlock* s) {
    return int64_t{s->width} * s->height;
}

uint8_t type_of(const BGroup* group) {
    return static_cast<uint8_t>(group->type);
}
uint8_t white_bit(const BGroup* group) {
    return static_cast<uint8_t>(group->type & kWhiteGroup);
}

void set_colour(SectionBlock* section, uint32_t color, int kind) {
    section->color[0] = static_cast<uint8_t>(color >> 24);
    section->color[1] = static_cast<uint8_t>(color >> 16);
    section->color[2] = static_cast<uint8_t>(color >> 8);
    section->color_kind = static_cast<uint8_t>(kind);
}

// ---- frames without real contents

bool is_valid_cfrm_section(const SectionBlock* frame) {
    const SectionBlock* ground = frame->nt_head;
    if (ground == nullptr) return false;
    if (frame->sflags == kFrameTable && (frame->col_count != 1 || frame->line_count != 1))
        return true;
    const int64_t whole = area(ground);
    if (whole > sixteen_square_inches()) return true;
    const SectionBlock* text = ground->text_head;
    if (text != nullptr) {
        const bool one_line = text->line_head == text->line_tail;
        if (text->next != nullptr || area(text) * 100 < whole * 75 || !(text->tags & kSmall) ||
            one_line)
            return true;
    }
    int64_t nontext = 0;
    for (const SectionBlock* n = ground->nt_head; n != nullptr; n = n->next)
        nontext += area(n);
    return nontext != 0 && nontext * 100 < whole * 40;
}

bool stands_for_group(const SectionBlock* section, BlockFlag flag) {
    return section->block_head != nullptr && (section->block_head->flags & flag);
}

void chk_cfrm_section(SectionBlock* section) {
    for (SectionBlock* c = section->nt_head; c != nullptr; c = c->next) {
        if (c->kind != kFrame || !stands_for_group(c, kColourFrame) || is_valid_cfrm_section(c)) {
            chk_cfrm_section(c);
            continue;
        }
        c->kind = kPicture;
        mark_as_picture(c->block_head);
        c->nt_head = c->nt_tail = nullptr;
    }
}

// ---- the groups of a block

int count_groups(const BGroup* group) {
    int count = 0;
    for (; group != nullptr; group = group->sibling)
        count += 1 + count_groups(group->child);
    return count;
}

/// All groups, in the order in which a block's are found: siblings first, then the children of the
/// last sibling, and so on back to the first.
class GroupSearch {
  public:
    explicit GroupSearch(BGroup* root) : groups_(count_groups(root)) { add(root); }

    /// The next group that the block stands for, which is released; null when there is none left.
    const BGroup* search_bgroup(const RectBlock* block) {
        for (int i = 0; i < count_; i++)
            if (groups_[i]->block == block) {
                groups_[i]->block = nullptr;
                return groups_[i];
            }
        return nullptr;
    }

  private:
    void add(BGroup* first) {
        const int begin = count_;
        for (BGroup* g = first; g != nullptr; g = g->sibling)
            groups_[count_++] = g;
        for (int i = count_ - 1; i >= begin; i--)
            if (groups_[i]->child != nullptr) add(groups_[i]->child);
    }

    Scratch<BGroup*> groups_;
    int count_ = 0;
};

// ---- colours

void put_text_fgc(SectionBlock* section, const BGroup* group, bool captions) {
    for (SectionBlock* t = section->text_head; t != nullptr; t = t->next)
        if (((t->sflags & kCaption) != 0) == captions)
            set_colour(t, group->text_color, type_of(group));
    if (captions) return;
    for (SectionBlock* n = section->nt_head; n != nullptr; n = n->next)
        if (n->kind == kFrame || n->kind == kTable) put_text_fgc(n, group, true);
}

void colour_cell(SectionBlock* cell, const BGroup* group, int kind) {
    set_colour(cell, group->back_color, kind);
    for (SectionBlock* t = cell->text_head; t != nullptr; t = t->next)
        set_colour(t, group->text_color, white_bit(group));
}

class SectionColours {
  public:
    explicit SectionColours(BGroup* root) : search_(root) {}

    /// `group` is that of the nearest section around that has one, or null.
    void rq_assign(SectionBlock* section, const BGroup* group) {
        if (section->kind == kGround) {
            if (group != nullptr) set_colour(section, group->back_color, type_of(group));
        } else if (section->kind == kFrame) {
            if (stands_for_group(section, kColourFrame))
                group = assign_frame_bgroup(section, group);
            else if (group != nullptr)
                colour_plain_frame(section, group);
        } else if (section->kind == kTable) {
            assign_table_bgroup(section, stands_for_group(section, kColourFrame) ? nullptr : group);
            return;
        } else if (stands_for_group(section, kGroupPicture)) {
            assign_picture_bgroup(section);
        }
        if (group != nullptr) put_text_fgc(section, group, false);
        for (SectionBlock* c = section->nt_head; c != nullptr; c = c->next)
            rq_assign(c, group);
    }

  private:
    static void colour_plain_frame(SectionBlock* frame, const BGroup* around) {
        set_colour(frame, white_bit(around) ? 0xFFFFFFFF : 0, white_bit(around));
    }

    /// The frame's own group; null when another section has taken it. A panel in a cell doesn't
    /// colour the whole table, which then has the colours around it.
    const BGroup* assign_frame_bgroup(SectionBlock* frame, const BGroup* around) {
        const BGroup* found = nullptr;
        bool panel = false;
        while (const BGroup* g = search_.search_bgroup(frame->block_head)) {
            const Rect reach = widened(rect_of(g), settings.HSFONT05, settings.VSFONT05);
            if (!(frame->sflags & kFrameTable) || if_bs_rect_within(*frame, reach))
                found = g;
            else
                panel = true;
        }
        if (found != nullptr) {
            set_colour(frame, found->back_color,
                       type_of(found) + (found->flags & kUnderSibling ? kUnderAnother : 0));
            return found;
        }
        if (!panel || around == nullptr) return nullptr;
        colour_plain_frame(frame, around);
        return around;
    }

    void assign_table_bgroup(SectionBlock* table, const BGroup* group) {
        if (group != nullptr) {
            for (SectionBlock* cell = table->link; cell != nullptr; cell = cell->next)
                colour_cell(cell, group, white_bit(group));
            return;
        }
        if (table->block_head == nullptr) return;
        while (const BGroup* g = search_.search_bgroup(table->block_head)) {
            const Rect reach = widened(rect_of(g), settings.HSPOINTI, settings.VSPOINTI);
            for (SectionBlock* cell = table->link; cell != nullptr; cell = cell->next)
                if (if_bs_rect_within(*cell, reach)) colour_cell(cell, g, type_of(g));
        }
    }

    void assign_picture_bgroup(SectionBlock* picture) {
        if (const BGroup* g = search_.search_bgroup(picture->block_head))
            picture->color_kind = type_of(g);
    }

    GroupSearch search_;
};

}  // namespace

void assign_bgroups(SectionBlock* root) {
    chk_cfrm_section(root);
    if (rootBG == nullptr) return;
    set_colour(root, rootBG->back_color, static_cast<int>(white_bit(rootBG) | kFrameGroup));
    SectionColours(rootBG).rq_assign(root, rootBG);
}

}  // namespace nuv::layout
