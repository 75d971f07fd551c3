// The writing direction of a title, from what lines up with its seed.
//
// All that stands on the seed's columns is projected to the rows of the container, and all that
// stands on its rows to the columns. From the seed outwards the occupied rows (columns) form a run,
// which may bridge small gaps. The longer run, the nearer neighbour and line-like neighbours tell
// the direction.
#include <algorithm>

#include "layout/sections/titles/titles.h"

namespace nuv::layout {
namespace {

/// What stands on a row or column.
enum Tag : int16_t {
    // The order of the tags counts: tests such as "> kOrdinary" and "> kBulky" rank them, and
    // cut_at_walls clears places with a plain 0, so kEmpty has to stay first.
    kEmpty,
    kOrdinary,  // text
    kBulky,     // an undetermined block, or large text
    kLineLike,  // much longer than thick, or a title
    kWall,      // a dotted line wider than the seed: nothing behind it counts
};

/// The rows or the columns of the container.
struct Projection {
    // Both bounds are inclusive. The arrays are borrowed and indexed by the container's own
    // coordinates, not from 0, so they must reach up to `last`.
    Axis axis;
    int first, last;
    int16_t *tags, *counts;

    Projection(Axis axis, const Rect& container, int16_t* tags, int16_t* counts)
        : axis(axis),
          first(container.*axis.first),
          last(container.*axis.last),
          tags(tags),
          counts(counts) {
        std::fill(tags + first, tags + last + 1, int16_t{kEmpty});
        std::fill(counts + first, counts + last + 1, int16_t{0});
    }
    bool holds(int at) const { return at >= first && at <= last; }
    // Where blocks share a place, the last tag added wins while the counts add up. The parts of a
    // block beyond the container are cut off, and a wall leaves the count as it was.
    void add(const Rect& rect, Tag tag) {
        const int end = std::min<int>(rect.*axis.last, last);
        for (int i = std::max<int>(rect.*axis.first, first); i <= end; i++) {
            tags[i] = tag;
            counts[i] += tag != kWall;
        }
    }
    /// The first occupied place from `at` on; outside the container when there is none.
    int next_occupied(int at, int step) const {
        // The step is 1 or -1. An occupied start comes back unchanged, and so does one outside the
        // container, so callers test the answer with holds().
        while (holds(at) && tags[at] == kEmpty)
            at += step;
        return at;
    }
};

/// The run of occupied places around the seed.
struct Run {
    int length = 0;
    int nearest;       // distance of the nearest neighbour in it
    int smallest_gap;  // of the gaps that were met
    bool line_like = false;

    // Both distances start at the full extent of the block, so a side without neighbours or gaps
    // loses each comparison for the nearer or smaller one.
    explicit Run(int farthest) : nearest(farthest), smallest_gap(farthest) {}
};

/// Follows the run from an edge of the seed; answers how far it goes.
template <class Bridged>
int follow(const Projection& p, int edge, int step, Run& run, Bridged bridged) {
    constexpr int kCrowded = 4;  // blocks on a place: a paragraph begins
    int end = edge;
    // The walk starts just outside the seed, so what is projected on the seed itself has no say.
    // With an edge at 100 and places 101 to 104 empty, the gap is 4 and a bridge lands on 105.
    for (int at = edge + step; p.holds(at); at += step) {
        if (p.tags[at] != kEmpty) {
            // The crowded place stays outside the run, since `end` still marks the place before
            // it.
            if (p.counts[at] >= kCrowded) break;
            run.nearest = std::min(run.nearest, std::abs(at - edge));
            run.line_like = run.line_like || p.tags[at] > kBulky;
        } else {
            const int behind = p.next_occupied(at, step);
            // Emptiness up to the container's border is no gap: it ends the run and leaves
            // smallest_gap alone.
            if (!p.holds(behind)) break;
            const int gap = std::abs(behind - at);
            // Noted before the decision, so a gap too wide to bridge counts as well.
            run.smallest_gap = std::min(run.smallest_gap, gap);
            if (!bridged(gap, behind)) break;
            at = behind;
        }
        end = at;
    }
    return end;
}

bool much_longer(int length, int thickness, int least) {
    return length > 3 * thickness && length > least;
}

class TitleDirection {
  public:
    // The projections work in the shared lists of the settings, so a second object made while this
    // one is in use would wipe its places. The section must have a first block, which serves as
    // the seed.
    TitleDirection(const SectionBlock* section, const RectBlock* block)
        : section_(section),
          seed_(*section->block_head),
          rows_(kRows, *block, settings.pub_list2, settings.pub_list4),
          columns_(kColumns, *block, settings.pub_list1, settings.pub_list3),
          vertical_(block->height),
          horizontal_(block->width) {}

    void project(const RectBlock* block, const SectionBlock* container, RectBlock* const* ylist,
                 RectBlock* const* xlist, int count) {
        // The order matters: text overwrites the tags of titles, and these the tags of large
        // blocks. Walls are cut last, as anything added later would fill the places behind them
        // again.
        project_large_blocks(block);
        project_titles(container);
        project_text_beside(ylist, count);
        project_text_above_and_below(xlist, count);
        cut_at_walls();
    }

    // Needs project() first. The neighbours are asked only when the extents leave the question
    // open.
    Direction direction() {
        measure_runs();
        const Direction by_extent = from_extents();
        return by_extent != kUndecided ? by_extent : from_neighbours();
    }

    /// Distance of the nearest thing along the writing; 0 for none.
    int joining_length(Direction direction) const {
        if (direction == kUndecided) return 0;
        const Projection& p = direction == kVertical ? rows_ : columns_;
        // Measured from the whole section, not from the seed. If it covers 100 to 140 and the
        // nearest occupied places are 90 and 146, the distances are 10 and 6, and the answer is 6.
        const int first = (*section_).*p.axis.first, last = (*section_).*p.axis.last;
        const int before = p.next_occupied(first - 1, -1), behind = p.next_occupied(last + 1, 1);
        if (!p.holds(before)) return p.holds(behind) ? behind - last : 0;
        return p.holds(behind) ? std::min(first - before, behind - last) : first - before;
    }

  private:
    // The least lengths of a line-like block.
    static int line_width() { return 64 * settings.MAXFONT_HRI / 100; }
    static int line_height() { return 64 * settings.MAXFONT_VRI / 100; }

    // ---- projecting

    void project_large_blocks(const RectBlock* block) {
        constexpr int kAligned = 3000;
        for (const RectBlock* b = block->nt_head; b != nullptr; b = b->next) {
            if (b->kind != kUndetermined) continue;
            // One block may pass both tests and then counts for rows and columns alike.
            if (b->width <= 3 * seed_.width && kColumns.overlap(*b, seed_) > kAligned)
                rows_.add(*b, much_longer(b->height, b->width, line_height()) ? kLineLike : kBulky);
            if (b->height <= 3 * seed_.height && kRows.overlap(*b, seed_) > kAligned)
                columns_.add(*b,
                             much_longer(b->width, b->height, line_width()) ? kLineLike : kBulky);
        }
    }

    void project_titles(const SectionBlock* container) {
        for (const SectionBlock* s = container->nt_head; s != nullptr; s = s->next) {
            if (!(s->kind & kTitleBit)) continue;
            // A title is projected only along its own writing, so one without a direction adds
            // nothing.
            if (s->dir == kVertical && kColumns.meet(*s, seed_)) rows_.add(*s, kLineLike);
            if (s->dir == kHorizontal && kRows.meet(*s, seed_)) columns_.add(*s, kLineLike);
        }
    }

    void project_text_beside(RectBlock* const* ylist, int count) {
        // One and a half times the larger of the two: a seed 30 high with C_SIZE2 at 40 admits
        // text up to 60 high.
        const int highest = 3 * std::max<int>(seed_.height, settings.C_SIZE2) / 2;
        for (int i = 0; i < count; i++) {
            const RectBlock* b = ylist[i];
            if (b == nullptr || b->y1 < seed_.y0) continue;
            // Stopping here relies on ylist being in ascending order of y0; the loop over xlist
            // needs the same of x0.
            if (b->y0 > seed_.y1) break;
            if (b->height <= highest)
                columns_.add(
                    *b, much_longer(b->width, b->height, line_width()) ? kLineLike : kOrdinary);
        }
    }

    void project_text_above_and_below(RectBlock* const* xlist, int count) {
        const int widest = 3 * std::max<int>(seed_.width, settings.C_SIZE2) / 2;
        for (int i = 0; i < count; i++) {
            const RectBlock* b = xlist[i];
            if (b == nullptr || b->x1 < seed_.x0) continue;
            if (b->x0 > seed_.x1) break;
            // Blocks of tiny parts pass at any width, because the wide ones among them are the
            // walls.
            if ((b->flags & kTinyParts) || b->width <= widest) rows_.add(*b, tag_of_text(b));
        }
    }
    Tag tag_of_text(const RectBlock* b) const {
        // Tested first, so that a wall is not taken for ordinary text.
        if ((b->flags & kTinyParts) && b->width > section_->width) return kWall;
        if (much_longer(b->height, b->width, line_height())) return kLineLike;
        const int large = settings.C_SIZE2;
        return b->height > large && b->width > large ? kBulky : kOrdinary;
    }

    void cut_at_walls() {
        // Clears from the wall to the border of the container. With the seed on rows 200 to 230
        // and a wall on 180 to 182, the walk up meets row 182 and empties everything from there
        // upwards. The counts may stay, as they are read only at occupied places.
        for (int y = seed_.y0 - 1; rows_.holds(y); y--)
            if (rows_.tags[y] == kWall) std::fill(rows_.tags + rows_.first, rows_.tags + y + 1, 0);
        for (int y = seed_.y1 + 1; rows_.holds(y); y++)
            if (rows_.tags[y] == kWall) std::fill(rows_.tags + y, rows_.tags + rows_.last + 1, 0);
    }

    // ---- measuring

    void measure_runs() {
        const Settings& s = settings;
        constexpr int kNearlySquare = 13;
        int letter_gap = s.HSFONT;
        // A nearly square seed lowers the limit to half its longer side: for 40 by 42 it is 21, if
        // HSFONT is larger. Other seeds keep HSFONT.
        if (size_diff_long(seed_.height, seed_.width) <= kNearlySquare)
            letter_gap = std::min(letter_gap, std::max(seed_.width, seed_.height) / 2);
        const auto beside = [&](int gap, int behind) {
            return gap <= letter_gap || (columns_.tags[behind] > kOrdinary && gap <= s.HSFONT15);
        };
        // Both calls share one run, so nearest and smallest_gap cover the two sides together,
        // while the length includes the seed.
        const int left = follow(columns_, seed_.x0, -1, horizontal_, beside);
        const int right = follow(columns_, seed_.x1, 1, horizontal_, beside);
        horizontal_.length = right - left + 1;

        // A gap of exactly this size is bridged upwards only.
        const int wide_gap = (s.VSFONT2 + s.C_SIZE2) / 2;
        // With C_SIZE2 at 50 and VSFONT2 at 40, small_gap is 25 and wide_gap 45. A gap of 24 is
        // bridged at once, one of 30 only when something bulky soon follows.
        const int small_gap = 64 * std::min(s.C_SIZE2, s.VSFONT2) / 100;
        const int top = follow(rows_, seed_.y0, -1, vertical_, [&](int gap, int behind) {
            return gap < small_gap || (gap <= wide_gap && bulky_soon(behind, -1));
        });
        const int bottom = follow(rows_, seed_.y1, 1, vertical_, [&](int gap, int behind) {
            return gap < small_gap || (gap < wide_gap && bulky_soon(behind, 1));
        });
        vertical_.length = bottom - top + 1;
    }

    /// Whether more than ordinary text follows on these rows without a gap.
    bool bulky_soon(int row, int step) const {
        for (int i = 0; i <= settings.VSFONT2 && rows_.holds(row); i++, row += step) {
            if (rows_.tags[row] == kEmpty) return false;
            if (rows_.tags[row] > kOrdinary) return true;
        }
        return false;
    }

    // ---- deciding

    bool tall() const { return vertical_.length > settings.MAXFONT_VRI; }
    bool wide() const { return horizontal_.length > settings.MAXFONT_HRI; }

    Direction from_extents() const {
        const Settings& s = settings;
        const Run &v = vertical_, &h = horizontal_;
        const bool narrow = h.length < s.MAXFONT_HRI, low = v.length < s.MAXFONT_VRI;
        // Twice the other run is enough if that one is narrow or the neighbour above or below is
        // no farther. A lesser lead needs a near neighbour in any case.
        const bool taller =
            (v.length > 2 * h.length && (narrow || v.nearest <= h.nearest)) ||
            (v.length > h.length && (v.nearest <= s.VSPOINTI || v.nearest <= h.nearest));
        if (tall() && taller && (narrow || v.smallest_gap < h.smallest_gap)) return kVertical;
        // Lying text needs less of a lead than upright text: against a vertical run of 100, a
        // horizontal one of 151 passes the first test. Equal smallest gaps also count for it, but
        // the vertical case is tried first.
        const bool wider =
            (h.length > 3 * v.length / 2 && (low || h.nearest <= v.nearest)) ||
            (h.length > v.length && (h.nearest <= s.HSPOINTI || h.nearest <= v.nearest));
        if (wide() && wider && (low || h.smallest_gap <= v.smallest_gap)) return kHorizontal;
        return kUndecided;
    }

    Direction from_neighbours() const {
        const int size = settings.C_SIZE;
        const Run &v = vertical_, &h = horizontal_;
        // A nearest of 1 means that the place right beside the seed is occupied. If that holds
        // both ways and nothing is line-like, a wide run makes the title horizontal, as this test
        // comes first.
        if (wide() && (h.line_like || h.nearest == 1) && !v.line_like) return kHorizontal;
        if (tall() && !h.line_like && (v.line_like || v.nearest == 1)) return kVertical;
        // Here the seed's own shape decides, or a neighbour nearer than C_SIZE one way while the
        // other way has none within it.
        if (tall() && (seed_.height > 3 * seed_.width || (v.nearest < size && h.nearest > size)))
            return kVertical;
        if (wide() && (seed_.width > 3 * seed_.height || (h.nearest < size && v.nearest > size)))
            return kHorizontal;
        return kUndecided;
    }

    const SectionBlock* section_;
    const RectBlock& seed_;
    Projection rows_, columns_;
    Run vertical_, horizontal_;
};

}  // namespace

int possible_length(SectionBlock* section, SectionBlock* container, RectBlock* block,
                    RectBlock** ylist, RectBlock** xlist, int count) {
    const Settings& s = settings;
    const RectBlock* seed = section->block_head;
    const bool lying = much_longer(seed->width, seed->height, s.MAXFONT_HRI);
    const bool upright = much_longer(seed->height, seed->width, s.MAXFONT_VRI);
    // A seed that is already a line by itself, long but no thicker than a font, settles the
    // direction without any projection. The answer 0 then means that no distance was measured.
    if ((lying && seed->height < s.MAXFONT_VRI) || (upright && seed->width < s.MAXFONT_HRI)) {
        section->dir = lying ? kHorizontal : kVertical;
        return 0;
    }

    TitleDirection test(section, block);
    test.project(block, container, ylist, xlist, count);
    const Direction direction = test.direction();
    // This may store kUndecided, for which the joining length is 0.
    section->dir = direction;
    return test.joining_length(direction);
}

}  // namespace nuv::layout
