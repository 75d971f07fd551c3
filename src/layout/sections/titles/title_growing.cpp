// Growing a section from a large component along its writing direction.
//
// The direction comes from the document, from what lines up with the seed, or from its nearest
// neighbour. Then blocks within reach of a member join the section, large ones and text in turn,
// until nothing more is found. No rule or picture may stand between. In vertical writing the reach
// follows the gaps that are met on the way.
#include <algorithm>

#include "layout/nodes/arena.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/titles/titles.h"

namespace nuv::layout {
namespace {

bool undetermined(const RectBlock* block) {
    return block->kind == kUndetermined;
}

// ---- the seed's nearest neighbours

enum class Source { kNone, kText, kLarge };

class SeedNeighbours {
  public:
    SeedNeighbours(const SectionBlock* section, const RectBlock* block)
        : vertical(block->height),
          horizontal(block->width),
          section_(section),
          seed_(section->block_head),
          block_(block) {}

    void find(const SectionBlock* container, RectBlock* const* ylist, int count) {
        for (const RectBlock* b = block_->nt_head; b != nullptr; b = b->next) {
            if (!undetermined(b)) continue;
            if (below(*b)) break;
            consider(b, Source::kLarge);
        }
        for (const SectionBlock* s = container->nt_head; s != nullptr; s = s->next) {
            const RectBlock* b = s->block_head;
            if (s->kind != kCandidate || b == nullptr || b->next != nullptr || !undetermined(b))
                continue;
            if (below(*b)) break;
            consider(b, Source::kLarge);
        }
        for (int i = 0; i < count; i++) {
            if (ylist[i] == nullptr) continue;
            if (below(*ylist[i])) break;
            consider(ylist[i], Source::kText);
        }
    }

    /// Whether the writing goes on below or above rather than beside.
    bool prefer_vertical() const {
        return vertical < horizontal ||
               (vertical == horizontal && horizontal_source == Source::kText &&
                vertical_source == Source::kLarge);
    }

    int vertical, horizontal;  // the gaps
    Source vertical_source = Source::kNone, horizontal_source = Source::kNone;

  private:
    bool below(const Rect& rect) const { return rect.y0 > seed_->y1 + settings.VSFONT2; }

    void consider(const RectBlock* b, Source source) {
        if (b->y1 < seed_->y0 - settings.VSFONT2) return;
        uint16_t covered[2];
        cover_rect(*b, *seed_, covered);
        if (covered[1] < covered[0])
            above_or_below(b, source);
        else if (covered[0] < covered[1])
            beside(b, source);
    }

    void above_or_below(const RectBlock* b, Source source) {
        const int distance = kRows.distance(*b, *seed_);
        if (distance >= vertical) return;
        if (source == Source::kText) {
            if (speck(b->width, b->height, settings.HSPOINTI, settings.VSPOINTI)) return;
            if (b->flags & kTinyParts) {  // a dotted line over the seed ends its column
                if (b->width > seed_->width) vertical = block_->height;
                return;
            }
        }
        if (cross_blk_line(section_, b, block_)) return;
        vertical = distance;
        vertical_source = source;
    }

    void beside(const RectBlock* b, Source source) {
        const int distance = kColumns.distance(*b, *seed_);
        if (distance >= horizontal) return;
        if (source == Source::kText &&
            speck(b->height, b->width, settings.VSPOINTI, settings.HSPOINTI))
            return;
        if (cross_blk_line(section_, b, block_)) return;
        horizontal = distance;
        horizontal_source = source;
    }

    /// Tables have specks that would pass for neighbours.
    static bool speck(int across, int along, int across_point, int along_point) {
        return spec_mode(Stage::kTableText) && (across <= across_point || along <= along_point / 2);
    }

    const SectionBlock* section_;
    const RectBlock* seed_;
    const RectBlock* block_;
};

// ---- growing

class TitleGrowth {
  public:
    TitleGrowth(SectionBlock* section, RectBlock* block, RectBlock** ylist, RectBlock** xlist,
                int count, int length)
        : section_(section),
          block_(block),
          ylist_(ylist),
          xlist_(xlist),
          count_(count),
          refusals_(count),
          vertical_(section->dir == kVertical),
          least_reach_(std::max(settings.VSFONT, length)),
          reach_x_(vertical_ ? 0 : std::max(settings.HSFONT, length)),
          reach_y_(vertical_ ? least_reach_ : 0) {}

    void run() {
        bool first = true, text = false, large;
        do {
            const int saved = reach_y_;
            if (text && reach_y_ != 0 && reach_y_ < least_reach_)
                reach_y_ = std::max(settings.C_SIZE2, reach_y_);
            large = closest_unknown();
            if (!large) {
                reach_y_ = saved;
                if (!first && !text) return;
            }
            text = closest_text();
            first = false;
        } while (large || text);
    }

  private:
    static bool within(const Rect& rect, const Rect& of, int dx, int dy) {
        return rect.x0 <= of.x1 + dx && rect.x1 >= of.x0 - dx && rect.y0 <= of.y1 + dy &&
               rect.y1 >= of.y0 - dy;
    }

    /// A gap well below the reach tells how closely the column is set: then true.
    bool adapt_reach(int gap) {
        if (gap >= reach_y_ / 2) return false;
        reach_y_ = std::max((gap + reach_y_) / 2, settings.VSFONT064);
        return adapted_ = true;
    }

    /// Takes the large blocks within reach; false when there was none.
    bool closest_unknown() {
        const int dx = vertical_ ? 2 * reach_x_ : std::max<int>(section_->height, reach_x_);
        int dy = 2 * reach_y_;
        if (vertical_) dy = adapted_ ? reach_y_ : std::max<int>(dy, section_->width);

        bool found = false;
        for (RectBlock *b = block_->nt_head, *next; b != nullptr; b = next) {
            next = b->next;
            if (!undetermined(b) || !within(*b, *section_, dx, dy) || !near_member(b, dx, dy) ||
                cross_blk_line_nofrm(section_, b, block_))
                continue;
            if (vertical_ && b->y0 >= section_->y1 && adapt_reach(b->y0 - section_->y1))
                dy = reach_y_;
            update_ntsection(b, block_, section_);
            found = true;
        }
        return found;
    }
    bool near_member(const RectBlock* b, int dx, int dy) const {
        for (const RectBlock* m = section_->block_tail; m != nullptr; m = m->prev)
            if (within(*b, *m, dx, dy)) return true;
        return false;
    }

    /// Takes the text blocks within reach, from top to bottom; false when there was none.
    bool closest_text() {
        bool found = false;
        widening_ = Widening::kPossible;
        for (int i = 0; i < count_; i++) {
            RectBlock* b = ylist_[i];
            if (b == nullptr) continue;
            if (widening_ == Widening::kPossible && b->y0 > section_->y1 + reach_y_ &&
                ends_in_small_mark())
                widen();
            if (b->y0 > section_->y1 + reach_y_) break;
            if (!within(*b, *section_, reach_x_, reach_y_) || !accepts(b, &refusals_[i])) continue;
            update_section(b, block_, section_);
            b->kind = kText;
            xlist_[b->nt_state] = nullptr;
            ylist_[i] = nullptr;
            found = true;
        }
        end_widening();
        return found;
    }

    /// No member up to `last` is within the vertical reach `reach` of a block. Members are only
    /// added, behind the others, so that a later pass asks the new ones alone.
    struct Refusal {
        const RectBlock* last;
        int reach;
    };

    bool accepts(const RectBlock* b, Refusal* refusal) {
        const RectBlock* known = reach_y_ <= refusal->reach ? refusal->last : nullptr;
        const bool fits = large_enough(b) || touches(b);
        bool free_way = false;
        for (const RectBlock* m = section_->block_tail; m != known; m = m->prev) {
            if (!within(*b, *m, reach_x_, reach_y_)) continue;
            if (!free_way && cross_blk_line_nofrm(section_, b, block_)) return false;
            free_way = true;
            if (vertical_) {
                end_widening();
                adapt_reach(kRows.distance(*b, *section_));
            }
            if (fits) return true;
        }
        if (!free_way) *refusal = {section_->block_tail, reach_y_};
        return false;
    }
    static bool large_enough(const RectBlock* b) {
        const Settings& s = settings;
        return !spec_mode(Stage::kTableText) || ((b->height > s.VSFONT || b->width > s.HSPOINTI) &&
                                                 (b->width > s.HSFONT || b->height > s.HSPOINTI));
    }
    bool touches(const RectBlock* b) const {
        return kColumns.distance(*b, *section_) < 2 && kRows.distance(*b, *section_) < 2;
    }

    // A column may end in a comma or full stop, which stands at the right of its cell: the next
    // character is then further away than the reach. Once in a pass it is widened for that.

    enum class Widening { kPossible, kActive, kDone };

    bool ends_in_small_mark() const {
        const Settings& s = settings;
        const RectBlock *last = section_->block_tail, *seed = section_->block_head;
        if (reach_y_ == 0 || last == seed || undetermined(last)) return false;
        const bool small = last->width < s.C_SIZE && last->height < s.C_SIZE &&
                           last->width >= s.HSPOINTI && last->height >= s.VSPOINTI;
        if (!small || last->y0 <= seed->y1 || last->x0 <= kColumns.middle(*section_)) return false;
        for (const RectBlock* m = last->prev; m != nullptr; m = m->prev)
            if (m->y1 > last->y0) return false;
        return true;
    }
    void widen() {
        saved_reach_ = reach_y_;
        reach_y_ = std::min(reach_y_ + settings.C_SIZE, settings.C_SIZE2);
        widening_ = Widening::kActive;
    }
    void end_widening() {
        if (widening_ != Widening::kActive) return;
        reach_y_ = saved_reach_;
        widening_ = Widening::kDone;
    }

    SectionBlock* section_;
    RectBlock* block_;
    RectBlock **ylist_, **xlist_;
    int count_;
    Scratch<Refusal> refusals_;  // of the blocks in ylist_
    bool vertical_;
    int least_reach_;
    int reach_x_, reach_y_;  // y: the joining gap of vertical writing, 0 in horizontal writing
    bool adapted_ = false;   // to a measured gap
    Widening widening_ = Widening::kDone;
    int saved_reach_ = 0;
};

}  // namespace

void make_title(RectBlock* block, SectionBlock* container, SectionBlock* section, RectBlock** ylist,
                RectBlock** xlist, int count) {
    const Settings& s = settings;
    if (s.DOCUMENT_T == kHorizontal || s.DOCUMENT_T == kVertical)
        section->dir = static_cast<uint8_t>(s.DOCUMENT_T);
    int length = 0;
    if (section->dir == kUndecided)
        length = possible_length(section, container, block, ylist, xlist, count);
    if (section->dir == kUndecided) {
        SeedNeighbours near(section, block);
        near.find(container, ylist, count);
        const bool vertical = near.prefer_vertical();
        const int farthest = vertical ? s.VSFONT : s.MAXFONT / (8 * s.HSCALE_RATIO);
        if ((vertical ? near.vertical : near.horizontal) > farthest) return;  // it stays alone
        section->dir = vertical ? kVertical : kHorizontal;
    }
    TitleGrowth(section, block, ylist, xlist, count, length).run();
}

}  // namespace nuv::layout
