// The first level: from the page map to a tree of classified blocks.
//
// All components begin as text children of the page. Those that lie inside another one move into
// it, those that are no characters move to the non-text list. There each block is classified, its
// white areas are searched for contents, and every region found inside is treated like a page of
// its own. What needs the neighbours follows once all children of a parent are done.
#include "layout/blocks/first_level.h"

#include <algorithm>

#include "layout/blocks/circles.h"
#include "layout/blocks/gaps.h"
#include "layout/blocks/little_blocks.h"
#include "layout/blocks/nontext.h"
#include "layout/blocks/undetermined.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"
#include "layout/nodes/stages.h"
#include "layout/tables/tables.h"
#include "layout/trace/block_ink.h"

namespace nuv::layout {
namespace {

constexpr int kFinished = 64;           // nt_state of a non-text child that is done with
constexpr int kMostComponents = 15000;  // of a page
constexpr int kMaterial = kMaterialBefore | kMaterialAfter;

bool has_children(const RectBlock* b) {
    return b->text_head != nullptr || b->nt_head != nullptr;
}
bool is_container(const RectBlock* b) {
    return (b->flags & kContainer) != 0;
}
bool is_broken_table(const RectBlock* b) {
    return (b->kind & kTable) && (b->flags & kBrokenTable);
}

// ---- the page

/// The typical character size, from the mean height and width of the page's text.
void set_character_size() {
    Settings& s = settings;
    constexpr int kAlike10 = 13;
    const bool alike = s.text_length != 0 && s.text_width != 0 &&
                       size_diff_long(s.text_length, s.text_width) <= kAlike10;
    const int size10 =
        alike ? std::max(s.text_length, s.text_width) : std::min(s.text_length, s.text_width);
    constexpr int kMuchText = 99;
    const int allowance = s.total_text > kMuchText ? 0 : s.HSPOINTI;
    s.C_SIZE = std::max(s.VSFONT / 2, (size10 + 5) / 10 + allowance);
    s.C_SIZE15 = 3 * s.C_SIZE / 2;
    s.C_SIZE2 = 2 * s.C_SIZE;
    s.C_SIZE4 = 4 * s.C_SIZE;
    s.C_SIZE3 = (s.C_SIZE2 + s.C_SIZE4) / 2;
}

/// Moves b2, a later child, into b1.
void put_inside(RectBlock* b2, RectBlock* b1, RectBlock* parent) {
    converto_headblock(b1);
    b2->flags |= kMovedInside;
    transfer_block(1, 1, b2, parent, b1);
}

/// Moves b1 into b2, a later child. A container gives its contents instead.
void put_into_later(RectBlock* b1, RectBlock* b2, RectBlock* parent) {
    converto_headblock(b2);
    b2->flags = kContainer;
    if (!is_container(b1)) {
        b1->flags |= kMovedInside;
        transfer_block(1, 1, b1, parent, b2);
        return;
    }
    while (RectBlock* child = b1->text_head) {
        child->flags = kMovedInside;
        transfer_block(1, 1, child, b1, b2);
    }
    remove_textblock(b1, parent);
}

/// Drops all components but the largest; the number left.
int limit_1stcc(RectBlock* root, int count, int limit) {
    if (count <= limit) return count;
    int n;
    RectBlock** blocks = list_to_array(root->text_head, &n);
    bbsort_wordoffset(blocks, n, [](const RectBlock& b) { return -(b.width * b.height); });
    bbsort_wordoffset(blocks, limit, &RectBlock::serial);
    relink(root->texts(), blocks, limit);
    for (int i = 0; i < limit; i++)
        blocks[i]->serial = static_cast<uint16_t>(i + 1);
    root->text_count = static_cast<uint16_t>(limit);
    bm_free_tmpmem(blocks, sizeof(RectBlock*) * static_cast<size_t>(n));
    return limit;
}

/// Looks into a frame that stands in a table cell.
void search_frame(RectBlock* frame, uint8_t** map, const TraceTables& tables) {
    density_of_object(frame, map, tables);
    frame->flags |= kFrameInTable;
    constexpr int kDark = 90;
    if (frame->box_density >= kDark) return;
    int serial = 0;
    for (WhiteArea* w = frame->white_head; w != nullptr; w = w->next) {
        w->serial = static_cast<uint16_t>(++serial);
        if (w->runs == nullptr || w->width <= settings.HSFONT2 || w->height <= settings.VSFONT2)
            continue;
        block_in_white(frame, map, w, tables);
    }
    for (RectBlock* b = frame->text_head; b != nullptr; b = b->next)
        if (b->white_tail != nullptr) {
            b->ground_no = b->white_tail->serial;
            b->white_tail = nullptr;
        }
}
void chk_sbox_in_table(uint8_t** map, RectBlock* root, const TraceTables& tables) {
    for (RectBlock* table = root->nt_head; table != nullptr; table = table->next) {
        if (table->kind != kTable) continue;
        for (RectBlock* cell = table->nt_head; cell != nullptr; cell = cell->next)
            for (RectBlock* b = cell->nt_head; b != nullptr; b = b->next)
                if (b->kind == kFrame && b->runs != nullptr && b->density == 0)
                    search_frame(b, map, tables);
    }
}

// ---- one non-text child

/// What to analyse of a child: itself, or the component that a container was made from.
struct Target {
    RectBlock* block;
    bool analyse, inner;
};
Target target_of(RectBlock* c) {
    if (!has_children(c)) return {c, true, false};
    const bool halftone_container = (c->kind & kHalftone) && is_container(c);
    if (!halftone_container && c->nt_head != nullptr && !has_children(c->nt_head))
        return {c->nt_head, true, true};
    return {c, false, true};
}

/// Whether a block is large enough to look inside. Rules are not, frames always are.
bool worth_analysing(const RectBlock* t, const RectBlock* parent) {
    if (spec_mode(Stage::kSingleCells) && t->white_head != nullptr) return true;
    if (t->kind & (kHorizontalRule | kVerticalRule)) return false;
    if (t->kind & kFrame) return true;
    const Settings& s = settings;
    if (t->height > s.MAXFONT_VRI || t->width > s.MAXFONT_HRI) return true;
    if (s.DOCUMENT_T != kHorizontal && s.DOCUMENT_T != kVertical) return false;

    // With a known writing direction also what is smaller both ways, or spans half its surroundings
    // along the lines.
    if (t->height > s.MAXFONT_VRI / 2 && t->width > s.MAXFONT_HRI / 2) return true;
    const bool in_ground = parent->kind == kGround && parent->white_head != nullptr;
    const ErectRect& around = in_ground ? static_cast<const ErectRect&>(*parent->white_head)
                                        : static_cast<const ErectRect&>(*parent);
    return s.DOCUMENT_T == kHorizontal ? t->width >= around.width / 2
                                       : t->height >= around.height / 2;
}

void analyse(const Target& target, RectBlock* c, RectBlock* parent, uint8_t** map,
             const TraceTables& tables) {
    RectBlock* t = target.block;
    block_in_block(map, t, parent, tables);
    constexpr int kWithContents = kPicture | kHalftone | kTable;
    if (target.inner && (t->kind & kWithContents)) {
        c->kind = static_cast<uint16_t>((c->kind | t->kind) & ~kUndetermined);
        c->flags |= t->flags & kBrokenTable;
    }
    if (t->kind == kPicture && !(t->flags & kMerged)) if_JSOLID(c);
    if (t->kind == kFrame || (t->kind & (kPicture | kTable))) {
        text_discriminate(t, map);
        group_process(t, map, tables);
    }
}

/// Thick rules may have pieces among the text.
void collect_rule_pieces(RectBlock* t, RectBlock* parent, uint8_t** map) {
    const auto slanted = [t](int rule) { return (t->kind & rule) && (t->kind & kSlantedBit); };
    if (t->height > settings.VSPOINTI &&
        (t->kind == kHorizontalRule ||
         (slanted(kHorizontalRule) && t->height <= 2 * max_vertical(t))))
        collect_thick_hline(parent, t, map);
    if (t->width > settings.HSPOINTI &&
        (t->kind == kVerticalRule || (slanted(kVerticalRule) && t->width <= 2 * max_horizontal(t))))
        collect_thick_vline(parent, t, map);
}

/// Gives a container's text back to the parent, and dissolves it if nothing else is left. Answers
/// the block in its place.
RectBlock* open_container(RectBlock* c, RectBlock* parent, uint8_t** map) {
    if (c->kind & kHalftone) {
        hpic_square(parent, c);
        constexpr int kKeptWhole = kTinyParts | kStrokePicture;
        if ((c->flags & kKeptWhole) == kKeptWhole) {
            c->nt_state = kFinished;
            return c;
        }
    }
    if (c->text_head != nullptr) text_recover(parent, c, map);
    RectBlock* block = one_nontext_contained(c, parent);
    if (block->kind != kUndetermined) block->nt_state = kFinished;
    return block;
}

/// What another examination of a container would begin with.
struct Look {
    const RectBlock *block, *texts, *nontexts;
    int kind, inner_kind, inner_flags;

    explicit Look(const RectBlock* b)
        : block(b),
          texts(b->text_head),
          nontexts(b->nt_head),
          kind(b->kind),
          inner_kind(b->nt_head ? b->nt_head->kind : 0),
          inner_flags(b->nt_head ? b->nt_head->flags : 0) {}
    bool operator==(const Look&) const = default;
};

/// Classifies a child and looks inside it. Answers the block that stands in its place, which may
/// have to be examined again.
RectBlock* examine(RectBlock* c, RectBlock* parent, uint8_t** map, const TraceTables& tables) {
    const Look before(c);
    nontext_classify(map, c, parent, tables);
    const Target target = target_of(c);
    if (target.analyse && worth_analysing(target.block, parent))
        analyse(target, c, parent, map, tables);
    collect_rule_pieces(target.block, parent, map);

    if (!has_children(c) || is_broken_table(target.block) || !is_container(c)) {
        c->nt_state = kFinished;
        return c;
    }
    RectBlock* block = open_container(c, parent, map);
    if (Look(block) == before) block->nt_state = kFinished;
    return block;
}

// ---- what follows when all children are classified

void arrange_broken_tables(RectBlock* parent) {
    for (RectBlock *c = parent->nt_head, *next; c != nullptr; c = next) {
        next = c->next;
        if (is_container(c) && c->nt_head != nullptr && is_broken_table(c->nt_head))
            arrange_broken_table(parent, c, c->nt_head);
        else if (is_broken_table(c))
            arrange_broken_table(parent, nullptr, c);
    }
}

/// Cuts off the text that sticks to a rule. `cut_after` takes what follows the rule, `cut_before`
/// what comes before it.
void split_rule(RectBlock* rule, RectBlock* parent, bool thick,
                void (*cut_after)(RectBlock*, RectBlock*),
                void (*cut_before)(RectBlock*, RectBlock*)) {
    if (!thick || rule->box_density == 100)
        rule->kind &= static_cast<uint16_t>(~kMaterial);
    else if (rule->kind & kMaterialAfter)
        cut_after(rule, parent);
    else if (rule->kind & kMaterialBefore)
        cut_before(rule, parent);
}

void split_text_off_rules(RectBlock* parent, uint8_t** map) {
    for (RectBlock *c = parent->nt_head, *next; c != nullptr; c = next) {
        next = c->next;
        if (c->kind & kHorizontalRule) {
            block_density(map, c);
            split_rule(c, parent, c->height > settings.VSFONT05 + 1, split_top_of_line,
                       split_bottom_of_line);
        } else if (c->kind & kVerticalRule) {
            block_density(map, c);
            split_rule(c, parent, c->width > settings.HSFONT05 + 1, split_left_of_line,
                       split_right_of_line);
        } else if ((c->kind & kFrame) && !(c->flags & kStrokePicture)) {
            split_frame_vattach(c, parent);
        }
    }
}

}  // namespace

RectBlock* block_circulate(uint8_t** map, int width, int height) {
    Settings& s = settings;
    const bool automatic = s.DOCUMENT_T == kAutomatic;
    if (automatic) s.DOCUMENT_T = kDecidedPerSection;

    RectBlock* root = s.firstblock = bm_block_rect();
    copy_rect_erect({0, static_cast<int16_t>(width - 1), 0, static_cast<int16_t>(height - 1)},
                    *root);
    const TraceTables tables = new_trace_tables();
    int components = block_in_range(map, root, tables);
    constexpr int kVeryMany = 5000, kLargest = 1000;
    if (spec_mode(Stage::kLargestOnly) && components > kVeryMany)
        components = limit_1stcc(root, components, kLargest);
    if (components > kMostComponents) nrerror(kTooManyComponents);
    make_blk_table(root);
    rearrange_rectblock(root);
    text_discriminate(root, map);
    firstlevelnontextsearch(map, root, tables);
    convert_pic_to_hpic(root);

    set_character_size();
    if (automatic) {
        direction_test(root, s.total_text);
        if (s.DOCUMENT_T == kDecidedPerSection) s.DOCUMENT_T = kHorizontal;
    }
    const bool circles = spec_mode(Stage::kCircles);
    if (circles) chk_sbox_in_table(map, root, tables);
    table_manipulation(root, map);
    if (circles) pick_circular_pattern(root);
    if (!without_grids()) b5_table_preformat(root, map);
    free_trace_tables(tables);
    return root;
}

void firstlevelnontextsearch(uint8_t** map, RectBlock* parent, const TraceTables& tables) {
    // New children may appear anywhere in the list, so passes go on until one finds nothing to do.
    for (bool again = true; again;) {
        again = false;
        for (RectBlock* c = parent->nt_head; c != nullptr; c = c->next)
            while (c->nt_state != kFinished) {
                again = true;
                c = examine(c, parent, map, tables);
            }
    }

    if (spec_mode(Stage::kBorderlessTables) && !spec_mode(Stage::kCircles))
        for (RectBlock *c = parent->nt_head, *next; c != nullptr; c = next) {
            next = c->next;
            if (c->flags & kStreamTableSource) remove_nontextblock(c, parent);
        }
    arrange_broken_tables(parent);
    if (parent->kind != kTable) make_little_group(parent, map);
    make_gap(parent, map);
    check_unknown_image(parent);
    check_unknown(parent, map);
    split_text_off_rules(parent, map);
    for (RectBlock* c = parent->nt_head; c != nullptr; c = c->next)
        if (c->kind == kPicture) make_pic_gap(parent, c);
    rearrange_invisible_line(parent);
}

void group_process(RectBlock* block, uint8_t** map, const TraceTables& tables) {
    if (block->white_count <= 0) return;
    if (!(block->kind & kTable)) {
        multi_group_rearrange(map, block);
        RectBlock* ground = block->nt_head;
        if (ground != nullptr && ground->kind == kGround) {
            if (block->kind == kFrame || (block->kind & kPicture))
                for (; ground != nullptr; ground = ground->next)
                    firstlevelnontextsearch(map, ground, tables);
            return;
        }
    } else {
        firstlevelnontextsearch(map, block, tables);
        table_group(block, map);
    }
    if (block->kind == kFrame || (block->kind & kPicture))
        firstlevelnontextsearch(map, block, tables);
}

void rearrange_rectblock(RectBlock* parent) {
    for (RectBlock *b1 = parent->text_head, *next; b1 != nullptr; b1 = next) {
        bool moved = false;
        for (RectBlock *b2 = b1->next, *after; !moved && b2 != nullptr && b2->y0 <= b1->y1;
             b2 = after) {
            after = b2->next;
            if (b2->ground_no != b1->ground_no) continue;
            if (if_bs_rect_within(*b2, *b1)) {
                put_inside(b2, b1, parent);
            } else if (if_bs_rect_within(*b1, *b2)) {
                next = b1->next;
                put_into_later(b1, b2, parent);
                moved = true;
            }
        }
        if (!moved) next = b1->next;
    }
}

void convert_pic_to_hpic(RectBlock* block) {
    for (RectBlock* c = block->nt_head; c != nullptr; c = c->next) {
        if (c->nt_head != nullptr && c->nt_head->kind == kGround)
            for (RectBlock* ground = c->nt_head; ground != nullptr; ground = ground->next)
                convert_pic_to_hpic(ground);
        if (c->kind == kPicture && (c->flags & kMerged)) c->kind = kHalftone;
    }
}

}  // namespace nuv::layout
