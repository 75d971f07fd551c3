// Rules that have grown into pictures.
//
// A rule that touches a drawing is traced as one block with it. In the picture's profile it shows
// as a narrow band of columns or rows with much ink. Such rules are cut off, and what is left is
// searched again. Pictures along the edge of the page are mostly shadows: there a band may be wider
// and a rule shorter.
#include <algorithm>

#include "layout/backgrounds/group_blocks.h"
#include "layout/backgrounds/rule_cut.h"
#include "layout/nodes/runs.h"

namespace nuv::layout {
namespace {

/// Pictures of strokes that hold other blocks are frames.
void cvt_picjsolid_to_frame(RectBlock* block) {
    for (RectBlock* c = block->nt_head; c != nullptr; c = c->next) {
        if (c->kind == kPicture && (c->flags & kStrokePicture) && c->nt_head != nullptr) {
            c->flags &= static_cast<uint16_t>(~kStrokePicture);
            c->kind = kFrame;
        }
        cvt_picjsolid_to_frame(c);
    }
}

/// Whether a large block lies along a side of its parent.
bool is_edge_noise(const RectBlock* block, const RectBlock* parent) {
    const Rect inner = widened(*parent, -settings.HSPOINTI, -settings.VSPOINTI);
    const bool beside = block->x0 < inner.x0 || block->x1 > inner.x1;
    const bool above_or_below = block->y0 < inner.y0 || block->y1 > inner.y1;
    return (beside && block->height > settings.VSFONT2) ||
           (above_or_below && block->width > settings.HSFONT2);
}

// ---- bands of much ink

struct Band {
    int first, last;
};

/// The steepest rise of a profile, up to the first fall behind it. A rise or fall over several
/// steps counts whole.
bool getdivp(const int16_t* profile, int from, int to, int threshold, Band* band) {
    if (from >= to) return false;
    const int half = threshold / 2;
    int previous = 0, best = 0, rise = -2, fall = -2;
    for (int i = from; i <= to; i++) {
        const int change = profile[i] - previous;
        if (change > half && change > best) {
            best = change;
            if (rise != i - 1) rise = i;
            fall = -1;
        } else if (change < -half && (fall < 0 || fall == i - 2)) {
            fall = i - 1;
        }
        previous = profile[i];
    }
    if (-previous < -half && (fall < 0 || fall == to - 1)) fall = to;
    *band = {rise, fall};
    return best != 0 && rise >= 0 && fall >= rise;
}

/// What the search along one axis goes by.
struct BandSearch {
    bool upright;
    const int16_t* profile;
    int threshold;
    int widest;    // a band narrower than this may be a rule
    int margin;    // the rule may stray so far from the band
    int shortest;  // and is longer than this
};

class PictureSearch {
  public:
    PictureSearch(RectBlock* picture, RectBlock* parent, bool edge)
        : picture_(picture), parent_(parent), edge_(edge) {}

    /// Cuts rules off the picture; whether one was found.
    bool jpic_to_lines() {
        if (picture_->runs == nullptr) return false;
        set_histogram();
        const Settings& s = settings;
        const int width = picture_->width, height = picture_->height;
        const BandSearch upright =
            edge_ ? BandSearch{true, s.pub_list1, s.VSFONT, s.HSFONT, s.HSPOINTI, s.VSFONT05}
                  : BandSearch{true, s.pub_list1, height / 2, s.HSPOINTI, s.HSPOINTI / 2, s.VSFONT};
        const BandSearch lying =
            edge_ ? BandSearch{false, s.pub_list2, width / 4, s.VSFONT, s.VSPOINTI, s.HSFONT}
                  : BandSearch{false, s.pub_list2, width / 2, s.VSPOINTI, s.VSPOINTI / 2, s.HSFONT};
        return sep_loop(upright, picture_->x0, picture_->x1) ||
               sep_loop(lying, picture_->y0, picture_->y1);
    }

  private:
    /// Ink of the picture per map column (first list) and row (second list).
    void set_histogram() const {
        int16_t *columns = settings.pub_list1, *rows = settings.pub_list2;
        std::fill(columns + picture_->x0, columns + picture_->x1 + 1, int16_t{0});
        for (int y = picture_->y0; y <= picture_->y1; y++) {
            rows[y] = 0;
            const RowRecord* row = row_at(picture_, y);
            if (row == nullptr) continue;
            rows[y] = static_cast<int16_t>(row_sum(row));
            for (int i = 0; i < row->count; i++)
                for (int x = row->pairs()[i].start; x <= row->pairs()[i].end; x++)
                    columns[x]++;
        }
    }

    bool sep_loop(const BandSearch& search, int from, int to) {
        Band band;
        if (to - search.widest <= from ||
            !getdivp(search.profile, from, to, search.threshold, &band))
            return false;
        if (band.last - band.first + 1 < search.widest && cut(search, band)) return true;
        return sep_loop(search, from, band.first - 1) || sep_loop(search, band.last + 1, to);
    }

    /// Whether a rule lies in the band. It is cut off, unless that would spoil the rest.
    bool cut(const BandSearch& search, const Band& band) {
        RuleCut found;
        const bool upright = search.upright;
        const int low = upright ? picture_->x0 : picture_->y0;
        const int high = upright ? picture_->x1 : picture_->y1;
        const int first = std::max(band.first - search.margin, low);
        const int last = std::min(band.last + search.margin, high);
        if (!(upright ? is_vseparable : is_hseparable)(picture_, first, last, search.shortest,
                                                       &found))
            return false;
        RectBlock* rest = separate(picture_, found, parent_, edge_);
        if (rest == nullptr) return true;
        remove_nontextblock(picture_, parent_);
        if (upright ? rest->height > settings.VSPOINTI : rest->width > settings.HSPOINTI)
            PictureSearch(rest, parent_, edge_).jpic_to_lines();
        else
            rest->kind = upright ? kHorizontalRule : kVerticalRule;
        return true;
    }

    RectBlock *picture_, *parent_;
    bool edge_;
};

void separate_pic(RectBlock* block, bool top) {
    each_block(block->nt_head, [&](RectBlock* c) {
        if (c->nt_head != nullptr) separate_pic(c, false);
        const bool edge = top && is_edge_noise(c, block);
        if (edge && (c->kind & (kHorizontalRule | kVerticalRule))) c->flags |= kBorderStripe;
        if (c->kind & (kPicture | kHalftone)) PictureSearch(c, block, edge).jpic_to_lines();
    });
}

}  // namespace

void separate_pic_into_lines(RectBlock* root) {
    cvt_picjsolid_to_frame(root);
    separate_pic(root, true);
}

}  // namespace nuv::layout
