// Building the frame of a group from the pieces of its border.
//
// Where many columns or rows of ink begin and end, the border's lines run: that gives the outer and
// the inner rectangle. The pieces often hold more than the border, as text that touches it. So
// what reaches inside or sticks out is cut off as blocks of its own, and only the rest is given up
// to the frame.
#include <algorithm>

#include "layout/backgrounds/group_blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/tables/ink_pieces.h"

namespace nuv::layout {
namespace {

// ---- the lines of the border

/// The line's first coordinate from outside, and the first one past it.
struct Line {
    int outer, inner;
};

/// Looks from outside for the steepest rise of a profile, and for the steepest fall behind it.
bool getdivp(const int16_t* profile, int from, int to, int threshold, Line* line) {
    const int step = from >= to ? -1 : 1, half = threshold / 2;
    int previous = 0, rise = 0, fall = 0;
    int rise_at = from, fall_at = from;
    const auto note_fall = [&](int change, int i) {
        if (change >= -half || change >= fall) return;
        fall = change;
        fall_at = i;
    };
    for (int i = from;; i += step) {
        const int change = profile[i] - previous;
        if (change > half && change > rise) {
            rise = change;
            rise_at = i;
        }
        note_fall(change, i);
        previous = profile[i];
        if (i == to) break;
    }
    note_fall(-previous, to);
    if (rise == 0) return false;
    const bool falls_behind = fall < 0 && (fall_at - rise_at) * step >= 0;
    *line = {rise_at, falls_behind ? fall_at : rise_at + step};
    return true;
}

/// How one side of the group is sought in a profile.
struct Side {
    const int16_t* profile;
    int from, reach;  // where the search begins, and how far it goes
    int threshold;
    int edge;      // the group's
    int line;      // a line may begin so far inside the group,
    int outside;   // or so far outside,
    int thickest;  // and must not be thicker
};

/// The line of one side, `inward` 1 for left and upper sides, -1 for the others. Where none is
/// found it is a pixel on the group's edge.
Line find_line(const Side& side, int inward) {
    Line line;
    if (getdivp(side.profile, side.from, side.from + inward * side.reach, side.threshold, &line)) {
        const int beyond = (side.edge - line.outer) * inward;
        if (beyond > -side.line && beyond <= side.outside &&
            (line.inner - line.outer) * inward <= side.thickest)
            return line;
    }
    return {side.edge, side.edge + inward};
}

void estimate_frame(const BGroup* group, const FrameParts& parts, Rect* frame, Rect* ground) {
    const Settings& s = settings;
    const Rect& e = parts.extent;
    const int height = e.y1 - e.y0, width = e.x1 - e.x0;
    const auto column = [&](int from, int edge, int inward) {
        return find_line(
            {parts.columns, from, width / 4, height, edge, VLINEW(), s.HSFONT05, s.HSFONT}, inward);
    };
    const auto row = [&](int from, int edge, int inward) {
        Line line = find_line(
            {parts.rows, from, height / 4, width / 4, edge, HLINEW(), s.VSFONT05, 2 * s.VSPOINTI},
            inward);
        if (height <= s.VSFONT) line.inner = line.outer + inward;
        return line;
    };
    const Line left = column(e.x0, group->x0, 1), right = column(e.x1, group->x1, -1);
    const Line top = row(e.y0, group->y0, 1), bottom = row(e.y1, group->y1, -1);
    *frame = {static_cast<int16_t>(left.outer), static_cast<int16_t>(right.outer),
              static_cast<int16_t>(top.outer), static_cast<int16_t>(bottom.outer)};
    *ground = {static_cast<int16_t>(left.inner), static_cast<int16_t>(right.inner),
               static_cast<int16_t>(top.inner), static_cast<int16_t>(bottom.inner)};
}

void clip(Rect& rect, const Rect& to) {
    rect = {std::max(rect.x0, to.x0), std::min(rect.x1, to.x1), std::max(rect.y0, to.y0),
            std::min(rect.y1, to.y1)};
}
bool is_empty(const Rect& rect) {
    return rect.x0 > rect.x1 || rect.y0 > rect.y1;
}

// ---- tests of pieces

bool in_band(int a0, int a1, int first, int last, int line) {
    return a0 >= first - line && a1 <= last + line;
}
bool in_column_band(const Rect& b, const Rect& outer, const Rect& inner) {
    return in_band(b.x0, b.x1, outer.x0, inner.x0, VLINEW()) ||
           in_band(b.x0, b.x1, inner.x1, outer.x1, VLINEW());
}
bool in_row_band(const Rect& b, const Rect& outer, const Rect& inner) {
    return in_band(b.y0, b.y1, outer.y0, inner.y0, HLINEW()) ||
           in_band(b.y0, b.y1, inner.y1, outer.y1, HLINEW());
}

bool frame_noise(const RectBlock* block, const Rect& frame, const Rect& ground) {
    return if_bs_rect_within(*block, widened(frame, settings.HSPOINTI, settings.VSPOINTI)) &&
           (in_column_band(*block, frame, ground) || in_row_band(*block, frame, ground));
}

/// Whether a block is a trace of a rounded corner.
bool round_noise(const RectBlock* block, const Rect& ground, const BGroup* group) {
    const Settings& s = settings;
    const bool low = block->height < s.VSPOINTI;
    if ((group->flags & kRoundLeft) && (block->x0 <= ground.x0 + 1 || low) &&
        block->x1 < group->x0 + s.HSFONT)
        return true;
    return (group->flags & kRoundRight) && (block->x1 >= ground.x1 - 1 || low) &&
           block->x0 > group->x1 - s.HSFONT;
}

/// Whether enough ink reaches into the ground to be text that touches the border.
bool contacted_text(const RectBlock* block, const Rect& ground) {
    const Settings& s = settings;
    if (block->width <= s.HSPOINTI || block->height <= s.VSPOINTI) return false;
    int total = 0, widest = 0, long_runs = 0;
    for (int y = ground.y0 + HLINEW(); y <= ground.y1 - HLINEW(); y++) {
        const RowRecord* row = row_at(block, y);
        int sum = 0;
        for (int i = 0; row != nullptr && i < row->count; i++) {
            const int length = std::min(row->pairs()[i].end, ground.x1) -
                               std::max(row->pairs()[i].start, ground.x0) + 1;
            sum += std::max(length, 0);
            long_runs += length > VLINEW();
        }
        total += sum;
        widest = std::max(widest, sum);
    }
    return widest > s.HSPOINTI && long_runs >= 3 && total > 3 * s.HSPOINTI;
}

bool valid_attachment(const RectBlock* block, const Rect& frame) {
    return !if_bs_rect_within(*block, widened(frame, settings.HSFONT, settings.VSFONT));
}

// ---- the frame

class FrameBuilder {
  public:
    FrameBuilder(BGroup* group, FrameParts& parts, RectBlock* base)
        : group_(group), parts_(parts), base_(base) {}

    void build() {
        Rect frame, ground;
        estimate_frame(group_, parts_, &frame, &ground);
        if (!modify_coords(frame, ground)) {
            give_back();
            return;
        }
        frame_ = bm_block_rect();
        ground_ = bm_block_rect();
        copy_rect_erect(frame, *frame_);
        copy_rect_erect(ground, *ground_);
        cut_parts();
        fill_ground();
        place();
    }

  private:
    /// Settles the rectangles by the blocks inside and by the base. Blocks on the border itself are
    /// dropped as pieces of it. False when nothing is left inside.
    bool modify_coords(Rect& frame, Rect& ground) {
        BlockList on_line_txt, on_line_nt;
        const auto settle = [&](BlockList& inner, BlockList& on_line) {
            each_block(inner.head, [&](RectBlock* b) {
                if (!on_border(*b, frame, ground)) {
                    compare_rect(*b, ground);
                    return;
                }
                remove_node(inner.list(), b);
                on_line.add(b);
            });
        };
        settle(parts_.inner_txt, on_line_txt);
        settle(parts_.inner_nt, on_line_nt);
        clip(ground, *base_);
        if (is_empty(ground)) {
            append_list(parts_.inner_txt.list(), on_line_txt.list());
            append_list(parts_.inner_nt.list(), on_line_nt.list());
            return false;
        }
        compare_rect(widened(ground, 1, 1), frame);
        clip(frame, *base_);
        return true;
    }

    void give_back() {
        for (RectBlock* head : {parts_.edge_txt.head, parts_.inner_txt.head})
            each_block(head, [&](RectBlock* b) { add_rectblock(1, b, base_); });
        for (RectBlock* head : {parts_.edge_nt.head, parts_.inner_nt.head})
            each_block(head, [&](RectBlock* b) { add_rectblock(2, b, base_); });
    }

    // ---- pieces of the border

    void cut_parts() {
        each_block(parts_.edge_txt.head, [&](RectBlock* b) {
            if (!frame_noise(b, *frame_, *ground_)) cut(b);
        });
        each_block(parts_.edge_nt.head, [&](RectBlock* b) {
            if (b->kind == kFrame) {
                remove_node(parts_.edge_nt.list(), b);
                parts_.inner_nt.add(b);
            } else if (frame_noise(b, *frame_, *ground_)) {
                return;
            } else if (!has_ground_child(b)) {
                cut(b);
            } else if (move_children(b) > 0) {
                remove_node(parts_.edge_nt.list(), b);
                add_rectblock(2, b, base_);
            }
        });
    }

    void cut(const RectBlock* block) {
        if (contacted_text(block, *ground_)) pick_cc_inside(block);
        if (valid_attachment(block, *frame_)) pick_cc_outside(block);
    }

    /// A twentieth of the rectangle, at least a line and at most two points.
    static int margin(int size, int line, int point) {
        return std::min(std::max(size / 20, line), 2 * point);
    }
    static Rect with_margin(const ErectRect& r, int sign) {
        return widened(r, sign * margin(r.width, VLINEW(), settings.HSPOINTI),
                       sign * margin(r.height, HLINEW(), settings.VSPOINTI));
    }

    void pick_cc_inside(const RectBlock* block) {
        const int dx = settings.HSPOINTI, dy = settings.VSPOINTI;
        const Rect& g = *ground_;
        const Rect inside = with_margin(*ground_, -1);
        InkPieces pieces(block, g, InkSide::kInside);
        for (int i = 0; i < pieces.count(); i++) {
            const Rect& p = pieces.box(i);
            const bool at_border =
                p.x1 <= g.x0 + dx || p.x0 >= g.x1 - dx || p.y1 <= g.y0 + dy || p.y0 >= g.y1 - dy;
            if (at_border) continue;
            RectBlock* piece = pieces.make(i);
            if (!has_ink_in(piece, inside)) continue;
            (tiny_att(piece) == kText ? parts_.inner_txt : parts_.inner_nt).add(piece);
        }
    }

    static bool has_ink_in(const RectBlock* block, const Rect& r) {
        for (int y = r.y0; y <= r.y1; y++) {
            const RowRecord* row = row_at(block, y);
            if (row != nullptr && row_meets(row, r.x0, r.x1)) return true;
        }
        return false;
    }

    void pick_cc_outside(const RectBlock* block) {
        const Rect reach = with_margin(*frame_, 1);
        InkPieces pieces(block, *frame_, InkSide::kOutside);
        for (int i = 0; i < pieces.count(); i++) {
            if (if_bs_rect_within(pieces.box(i), reach)) continue;
            RectBlock* target =
                group_->flags & kUnderSibling ? overlapped_base(pieces.box(i)) : base_;
            if (target == nullptr) continue;
            RectBlock* piece = pieces.make(i);
            piece->flags |= block->flags & kBorderStripe;
            add_rectblock(tiny_att(piece) == kText ? 1 : 2, piece, target);
        }
    }

    /// Where a piece belongs when the group lies under another one: in that one's ground if it lies
    /// there wholly, nowhere when it crosses that frame.
    RectBlock* overlapped_base(const Rect& piece) {
        for (RectBlock* c = base_->nt_head; c != nullptr; c = c->next) {
            if (c->kind != kFrame || !(c->flags & kColourFrame) || !if_bs_rect_overlap(*c, piece))
                continue;
            RectBlock* ground = c->nt_head;
            const bool inside =
                ground != nullptr && if_bs_rect_within(piece, widened(*ground, -1, -1));
            return inside ? ground : nullptr;
        }
        return base_;
    }

    // ---- pieces that hold others

    /// Moves what the piece holds inside the frame; answers how many blocks stay with it.
    int move_children(RectBlock* block) {
        int left = 0;
        for (RectBlock* held = block->nt_head; held != nullptr; held = held->next) {
            if (held->kind != kGround) continue;
            each_block(held->text_head, [&](RectBlock* t) {
                if (!if_bs_rect_within(*t, *ground_)) {
                    left++;
                    return;
                }
                remove_textblock(t, held);
                parts_.inner_txt.add(t);
            });
            each_block(held->nt_head, [&](RectBlock* n) {
                if (!if_bs_rect_within(*n, *ground_)) {
                    left++;
                    return;
                }
                remove_nontextblock(n, held);
                parts_.inner_nt.add(n);
            });
        }
        return left;
    }

    // ---- the new blocks

    void fill_ground() {
        const Rect ground = *ground_;
        const auto put = [&](int list_class, RectBlock* head) {
            each_block(head, [&](RectBlock* b) {
                if (!round_noise(b, ground, group_)) add_rectblock(list_class, b, ground_);
            });
        };
        put(1, parts_.inner_txt.head);
        put(2, parts_.inner_nt.head);
        compare_rect_erect(*ground_, *frame_);  // the contents may have widened it
    }

    void place() {
        frame_->kind = kFrame;
        frame_->flags |= kColourFrame | kOutlineStored;
        if (group_->type & kWhiteGroup) frame_->flags |= kWhiteFrame;
        frame_->white_count = 1;
        frame_->runs = full_runs(*frame_);

        WhiteArea* white = bm_new<WhiteArea>();
        copy_rect_erect(*ground_, *white);
        white->runs = full_runs(*white);
        white->flags |= kOutlineStored;
        append_node(ground_->whites(), white);
        ground_->kind = kGround;
        ground_->ground_no = 1;

        add_rectblock(2, frame_, base_);
        add_rectblock(2, ground_, frame_);
        group_->block = frame_;
    }

    BGroup* group_;
    FrameParts& parts_;
    RectBlock *base_, *frame_ = nullptr, *ground_ = nullptr;
};

}  // namespace

bool on_border(const Rect& block, const Rect& outer, const Rect& inner) {
    return (block.x0 >= outer.x0 - VLINEW() && block.x1 <= outer.x1 + VLINEW() &&
            in_row_band(block, outer, inner)) ||
           (block.y0 >= outer.y0 - HLINEW() && block.y1 <= outer.y1 + HLINEW() &&
            in_column_band(block, outer, inner));
}

int tiny_att(RectBlock* block) {
    const Settings& s = settings;
    const int width = block->width, height = block->height;
    if (width <= s.HSPOINTI && height > s.VSFONT05)
        block->kind = kVerticalRule;
    else if (height <= s.VSPOINTI && width > s.HSFONT05)
        block->kind = kHorizontalRule;
    else if (width <= 8 * s.HSFONT2 && height <= s.VSFONT2)
        block->kind = kText;
    else
        block->kind = width > s.HSFONT2 || height > 8 * s.VSFONT2 ? kPicture : kText;
    return block->kind;
}

void make_cframe(BGroup* group, FrameParts& parts, RectBlock* base) {
    FrameBuilder(group, parts, base).build();
}

}  // namespace nuv::layout
