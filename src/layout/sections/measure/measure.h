// Questions about sections that change nothing: distances, what lies between, what touches.
//
// In every operation `container` is the section whose text and non-text lists hold the others.
// Yes/no questions answer 1 or 0. A "limit" of a distance is an early exit: the measuring may stop
// at the first value that is no larger. Distances follow axis_gap: neighbours are at distance 1.
#pragma once

#include <cstdint>

#include "layout/lines/text_lines.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/members.h"
#include "layout/nodes/node_finder.h"
#include "layout/nodes/nodes.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {

/// A container's text, where it is at hand for finding what stands in an area.
using TextFinder = NodeFinder<SectionBlock>;

// ---- what lies between two nodes: rules, pictures, frames, no text

/// Between two sections, both by their outlines. Builds b's when it has none.
int cross_sec_secline(const SectionBlock* a, SectionBlock* b, const SectionBlock* container);
/// The same for a part of b, a block or a line, by its rectangle.
int cross_blk_secline(const SectionBlock* a, const SectionBlock* b, const Rect& block_or_line,
                      const SectionBlock* container);
/// Between a section and a block while the others are still blocks, too.
int cross_blk_line(const SectionBlock* section, const RectBlock* block, const RectBlock* container);
/// The same, but a frame, a table or a large picture that reaches between them always counts.
int cross_blk_line_nofrm(const SectionBlock* section, const RectBlock* block,
                         const RectBlock* container);
/// Whether a member of the block's non-text children lies in the box.
int cc_touch_halftable(const RectBlock* block, const Rect& box);
/// Whether a full gap of the container separates two sections: `direction` 1 side by side, 0 one
/// above the other.
int line_gap_between(int direction, const SectionBlock* a, const SectionBlock* b,
                     const SectionBlock* container);

// ---- distances

/// By their rectangles: the larger of the two gaps, which it also tells.
int dist_sec_sec(const SectionBlock* a, const SectionBlock* b, int* column_gap, int* row_gap);
/// Two texts, by their profiles.
int dist_tsec_tsec(const SectionBlock* a, const SectionBlock* b);
/// A section and a block, by their outlines.
int dist_ntblk_sec(const SectionBlock* section, RectBlock* block, int limit);
/// Two blocks.
int dist_ntblk_ntblk(RectBlock* a, RectBlock* b, int limit);
/// A picture, or each member of a group of pictures, and a text.
int dist_pic_sec(const SectionBlock* picture, const SectionBlock* section, int limit);
/// The same and a block.
int dist_blk_picsec(const SectionBlock* picture, RectBlock* block, int limit);
/// Two pictures or groups.
int dist_pic_pic(const SectionBlock* a, const SectionBlock* b, int limit);

// ---- who else touches the rectangle around two sections: the first one found, or null

/// Any text or title.
SectionBlock* touch_other_sec(const SectionBlock* a, const SectionBlock* b,
                              const SectionBlock* container, const TextFinder* texts = nullptr);
/// Text whose writing direction is known, or any title.
SectionBlock* touch_other_hvsec(const SectionBlock* a, const SectionBlock* b,
                                const SectionBlock* container, const TextFinder* texts = nullptr);
/// Text that truly lies between the two, not just at the edge of their rectangle, or any title.
SectionBlock* touch_other_sec2(const SectionBlock* a, const SectionBlock* b,
                               const SectionBlock* container, const TextFinder* texts = nullptr);
/// Large text or any title. Judges the size of all text on the way.
SectionBlock* touch_other_bigsec(const SectionBlock* a, const SectionBlock* b,
                                 const SectionBlock* container);
/// Text or a title that reaches out of the rectangle above or below.
SectionBlock* touch_sec_vrange(const SectionBlock* a, const SectionBlock* b,
                               const SectionBlock* container, const TextFinder* texts = nullptr);
/// On the left or right.
SectionBlock* touch_sec_hrange(const SectionBlock* a, const SectionBlock* b,
                               const SectionBlock* container, const TextFinder* texts = nullptr);
/// What is no text. *real: 1 for a true touch, 0 where only the rectangles overlap.
SectionBlock* touch_other_ntsec(const SectionBlock* a, const SectionBlock* b,
                                const SectionBlock* container, int* real);
/// Whether any other text touches a single section.
int touch_other_text(const SectionBlock* section, const SectionBlock* container);
/// Whether anything stands between two neighbours, `direction` 0 for those side by side, 1 for
/// stacked ones, or else within the rectangle around them without touching either.
int touch_sec(int direction, const SectionBlock* a, const SectionBlock* b,
              const SectionBlock* container);
/// Whether the ink of a picture lies in the rectangle.
int if_touch_picimage(const SectionBlock* section, const Rect& rect);
/// Whether other text fills the space between two sections side by side, on rows that they share.
bool text_between(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container);

// ---- ink

/// Whether the ink of a section, or of a group of pictures, lies in the rectangle.
int area_interfere(const Rect& rect, const SectionBlock* section);
/// Whether the rectangle crosses the edge of one of the section's white areas; of a cell of
/// a table made of frames: whether it lies outside.
int whitearea_interfere(const Rect& rect, const SectionBlock* section);
/// Whether the ink of a section, or of any member of a dummy group, overlaps the box.
int cc_overlap_allsec(const SectionBlock* section, const Rect& box);

// ---- lines and neighbours

/// Whether something above or below two sections side by side spans the gap between them, so that
/// they belong together.
int common_hneighbor(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container);
/// The same beside two stacked ones.
int common_vneighbor(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container);
/// Whether the lines of two sections interleave.
int line_overlap(const SectionBlock* a, const SectionBlock* b);
/// Whether the blocks of a section that counts as vertical stand on the lines of a horizontal one.
int vline_belong_hsec(const SectionBlock* vertical, const SectionBlock* horizontal);
/// The other way round.
int hline_belong_vsec(const SectionBlock* horizontal, const SectionBlock* vertical);
/// How a section lies to a picture under test. Kept in its flags, where it means nothing once the
/// next picture is tested.
inline constexpr uint8_t kInsidePicture = 1, kAcrossPicture = 2, kBesidePicture = 4;
inline constexpr uint8_t kOnPicture = kInsidePicture | kAcrossPicture;
inline constexpr uint8_t kPictureRelation = kOnPicture | kBesidePicture;
/// Appends to the array the text that its entries lead to along their lines.
void get_text_nearneighbor(const SectionBlock* container, int* count, SectionBlock** array);
int count_cc_in_tsec(const SectionBlock* section);
/// Whether a picture stands where a text begins: at the upper left of horizontal writing, at the
/// upper right of vertical writing.
int left_upper_corner(const SectionBlock* picture, const SectionBlock* section);
int right_upper_corner(const SectionBlock* picture, const SectionBlock* section);

// ---- what a section looks like

/// Number of real lines.
int line_of(const SectionBlock* section);
void test_text_size(SectionBlock* section);
/// Tags a section that has large text close by. The array holds sections from top to bottom.
void test_neighbor_around(SectionBlock** array, int index, int count);
/// The same among all text of the container.
void test_neighbor_around2(const SectionBlock* container, SectionBlock* section);
/// For each text of the container.
void test_neighbors_around(SectionBlock* container);
int all_sec_higher(const SectionBlock* section, const SectionBlock* container);
int contain_big_textblock(const SectionBlock* picture, const SectionBlock* container);
/// Whether small pieces prevail; *count: the number of pieces. The picture may be null.
int noise_dominate(const SectionBlock* section, int* count, const SectionBlock* picture,
                   int distance);
enum TextAnswer { kNoText = 0, kReadsAsText = 1, kDottedRow = 2 };
/// Whether the section reads as text. Keeps the answer in the tags.
int good_textsec(SectionBlock* section);
/// All text of the container.
void good_textsecs(SectionBlock* container);
/// Whether the ink lies otherwise than that of ordinary text, as in a leader or a dotted rule.
int good_dotted_line(const SectionBlock* section);
/// Whether the text lies between two others of its own writing direction.
int sandwiched_by_tsec(const SectionBlock* section, const SectionBlock* container);
/// All text sections with the captions of pictures, tables and frames, in a long-lived array. Sets
/// the parent of each.
SectionBlock** get_all_text(SectionBlock* container, int* count);
/// Mean slant of the container's text lines in 1/100 degree, or kNoSkew.
int doc_skew(const SectionBlock* container, int* lines);

// ---- the pieces of a section

/// Whether a block counts as the blocks it holds: merged blocks do, unless made of tiny parts.
inline bool counts_as_members(const RectBlock* block) {
    return (block->flags & (kMerged | kTinyParts)) == kMerged;
}

/// Visits the blocks of a chain, merged ones through their members.
template <class Visit>
void for_each_piece(RectBlock* first, Visit visit) {
    for (RectBlock* b = first; b != nullptr; b = b->next) {
        if (!counts_as_members(b)) {
            visit(b);
            continue;
        }
        for (RectBlock* m = b->text_head; m != nullptr; m = m->next)
            visit(m);
    }
}
/// Visits those of a section, first the blocks in its lines.
template <class Visit>
void for_each_piece(const SectionBlock* section, Visit visit) {
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next)
        for_each_piece(line->first_block, visit);
    for_each_piece(section->block_head, visit);
}

inline bool is_picture(const SectionBlock* section) {
    return section->kind == kPicture || section->kind == kHalftone;
}
/// Whether the section has one line, or none.
inline bool one_line(const SectionBlock* section) {
    return section->line_head == section->line_tail;
}
inline bool first_block_has(const SectionBlock* section, BlockFlag flag) {
    return section->block_head != nullptr && (section->block_head->flags & flag);
}

/// Whether two sections go together as writing of this direction: one has it, the other may be
/// undecided.
inline bool agree_on(Direction direction, const SectionBlock* a, const SectionBlock* b) {
    const Direction other = direction == kHorizontal ? kVertical : kHorizontal;
    return (a->dir == direction || b->dir == direction) && a->dir != other && b->dir != other;
}

/// The block that carries the ink of a block or container: itself, or its first non-text child.
/// Null where neither has an outline, as in a container of merged text.
RectBlock* ink_block(RectBlock* block);

}  // namespace nuv::layout
