// Is it a rule, and does the picture hold together without it?
//
// Along the band, a rule is a stretch with ink in the band alone, free at one end at least. Where
// it met the rest the cut leaves a notch, which is filled. A cut after which the rest falls apart,
// or no longer surrounds the grounds in it, isn't made.
#include "layout/backgrounds/rule_cut.h"

#include <algorithm>

#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/tables/ink_pieces.h"

namespace nuv::layout {
namespace {

// ---- upright rules: row by row

/// What a row has in a band of columns.
struct BandRow {
    // Besides a run that leaves the band, is_vseparable gives kCrossing to rows whose band ink is
    // merely next to the rest, so there it stands for any joint with the rest.
    enum State { kNoInk, kInside, kCrossing } state = kNoInk;
    bool beyond = false;    // ink outside the band,
    bool adjacent = false;  // right next to it
    RunPair extent{};       // of the ink inside
};

// Relies on runs ordered from left to right: the first one right of the band ends the walk. With
// the band 10 to 14, a run 3 to 9 sets beyond and adjacent, and a run 11 to 12 gives kInside. A
// null row answers kNoInk.
BandRow look_at(const RowRecord* row, int first, int last) {
    BandRow found;
    for (int i = 0; row != nullptr && i < row->count; i++) {
        const RunPair run = row->pairs()[i];
        if (run.end < first) {
            found.beyond = true;
            found.adjacent |= run.end == first - 1;
        } else if (run.start > last) {
            found.beyond = true;
            found.adjacent |= run.start == last + 1;
            break;
        } else if (run.start < first || run.end > last) {
            // Settles the row even if earlier runs lay inside the band; the extent gathered so far
            // is then not used.
            found.beyond = true;
            found.state = BandRow::kCrossing;
            break;
        } else {
            // The extent spans from the first to the last run inside, gaps included.
            if (found.state == BandRow::kNoInk) found.extent = run;
            found.extent.end = run.end;
            found.state = BandRow::kInside;
        }
    }
    return found;
}

/// Row numbers of the rest, unset at first.
struct Rows {
    int first = -1, last = -1;

    // Rows have to come in rising order, since the latest one simply becomes the last.
    void add(int y) {
        if (first < 0) first = y;
        last = y;
    }
};

// ---- lying rules: by columns

enum ColumnTag : int16_t { kEmpty = 0, kBandInk = 1, kContact = 2 };

/// Tags the columns where ink of the band touches ink of the row beside it.
void tag_contacts(const RowRecord* outside, const RowRecord* band, int16_t* tags) {
    if (outside == nullptr || band == nullptr) return;
    for (int i = 0, first = 0; i < outside->count; i++) {
        const RunPair a = outside->pairs()[i];
        // Band runs that end this far left can't touch later outside runs either. A run that does
        // touch isn't skipped, as it may also reach the next outside run.
        while (first < band->count && band->pairs()[first].end < a.start - 1)
            first++;
        for (int j = first; j < band->count && band->pairs()[j].start <= a.end + 1; j++) {
            const RunPair b = band->pairs()[j];
            // Runs that meet only at a corner touch too. An outside run 5 to 9 and band ink 10 to
            // 20 tag column 9, which is how the stretch starting at 10 is found to be joined on
            // its left. Tags stay within the outside run's columns.
            const int start = std::max<int>(b.start - 1, a.start);
            const int end = std::min<int>(a.end, b.end + 1);
            std::fill(tags + start, tags + end + 1, kContact);
        }
    }
}

/// Looks for a stretch of band ink without contact, free at one end.
bool find_lying_rule(const RectBlock* picture, const int16_t* tags, int shortest, RuleCut* cut) {
    // Stays set once a contact has been seen. Band ink that has met none up to the column after it
    // isn't cut.
    bool contact = false;
    for (int x = picture->x0; x <= picture->x1; x++) {
        contact |= tags[x] == kContact;
        if (tags[x] != kBandInk) continue;
        const int start = x;
        while (x < picture->x1 && tags[x] == kBandInk)
            x++;
        // The inner loop stops at the picture's last column even when that is still ink, so the
        // stretch then ends at x itself and not before it.
        const bool to_the_end = tags[x] == kBandInk;
        // The outer loop steps past this column without looking at it, so its contact has to be
        // noted here.
        contact |= tags[x] == kContact;
        const bool joined_left = start > picture->x0 && tags[start - 1] == kContact;
        const int end = to_the_end ? x : x - 1;
        // A stretch held at both ends is part of the picture's shape. The length is a difference:
        // with shortest 20, columns 10 to 30 are refused and 10 to 31 pass.
        if (!contact || (joined_left && tags[x] == kContact) || end - start <= shortest) continue;
        cut->rule.x0 = static_cast<int16_t>(start);
        cut->rule.x1 = static_cast<int16_t>(end);
        cut->joint = joined_left ? RuleCut::kLeft : RuleCut::kRight;
        return true;
    }
    return false;
}

// ---- the two outlines

/// A row with one more run, where runs that touch become one.
RowRecord* with_run(const RowRecord* row, int start, int end) {
    // The count plus one is the most that can result; the true number is set at the end. Adding 6
    // to 8 to the runs 2 to 5 and 9 to 12 gives the single run 2 to 12.
    const int count = row != nullptr ? row->count : 0;
    RowRecord* wider = new_row(count + 1);
    RunPair added = {static_cast<int16_t>(start), static_cast<int16_t>(end)};
    RunPair* out = wider->pairs();
    int i = 0;
    for (; i < count && row->pairs()[i].end < start - 1; i++)
        *out++ = row->pairs()[i];
    for (; i < count && row->pairs()[i].start <= end + 1; i++)
        added = {std::min(added.start, row->pairs()[i].start),
                 std::max(added.end, row->pairs()[i].end)};
    *out++ = added;
    for (; i < count; i++)
        *out++ = row->pairs()[i];
    wider->count = static_cast<uint16_t>(out - wider->pairs());
    return wider;
}

/// A row without the columns x0 to x1.
RowRecord* without(const RowRecord* row, int x0, int x1) {
    const int count = row != nullptr ? row->count : 0;
    // One run may span the gap and become two, hence the extra place: 3 to 20 without 8 to 12
    // leaves 3 to 7 and 13 to 20.
    RowRecord* rest = new_row(count + 1);
    RunPair* out = rest->pairs();
    for (int i = 0; i < count; i++) {
        const RunPair run = row->pairs()[i];
        if (run.start < x0)
            *out++ = {run.start, static_cast<int16_t>(std::min<int>(run.end, x0 - 1))};
        if (run.end > x1)
            *out++ = {static_cast<int16_t>(std::max<int>(run.start, x1 + 1)), run.end};
    }
    rest->count = static_cast<uint16_t>(out - rest->pairs());
    return rest;
}

/// The rule's rows: from the first to the last ink between its sides. A gap is as wide as the row
/// above.
RowRuns* rule_rows(const RectBlock* picture, const Rect& rule) {
    const int height = rule.y1 - rule.y0 + 1;
    RowRuns* rows = new_runs(height);
    for (int i = 0; i < height; i++) {
        const RowRecord* row = row_at(picture, rule.y0 + i);
        // Starts inverted, so that the first run found sets both ends.
        RunPair hull = {rule.x1, rule.x0};
        bool ink = false;
        for (int r = 0; row != nullptr && r < row->count; r++) {
            const RunPair run = row->pairs()[r];
            if (run.start > rule.x1 || run.end < rule.x0) continue;
            ink = true;
            hull = {std::min(hull.start, std::max(run.start, rule.x0)),
                    std::max(hull.end, std::min(run.end, rule.x1))};
        }
        if (ink)
            rows[i] = new_row(hull.start, hull.end);
        else
            rows[i] = i > 0 ? copy_row(rows[i - 1]) : new_row(0);
    }
    return rows;
}

/// The rows of the rest, whose columns are fitted to them.
RowRuns* rest_rows(const RectBlock* picture, const Rect& rule, Rect* rest) {
    // The rest's top and bottom are taken as given and only its sides are set. Rows without a
    // record become empty ones, so the steps that follow can read each row without a null check.
    const int height = rest->y1 - rest->y0 + 1;
    RowRuns* rows = new_runs(height);
    rest->x0 = INT16_MAX;
    rest->x1 = 0;
    for (int i = 0; i < height; i++) {
        const int y = rest->y0 + i;
        const RowRecord* row = row_at(picture, y);
        if (y >= rule.y0 && y <= rule.y1)
            rows[i] = without(row, rule.x0, rule.x1);
        else
            rows[i] = row != nullptr ? copy_row(row) : new_row(0);
        if (rows[i]->count == 0) continue;
        rest->x0 = std::min(rest->x0, rows[i]->pairs()[0].start);
        rest->x1 = std::max(rest->x1, rows[i]->pairs()[rows[i]->count - 1].end);
    }
    return rows;
}

// ---- the joint

/// Visits the gaps between ink.
template <class HasInk, class Visit>
void each_gap(int from, int to, HasInk has_ink, Visit visit) {
    // Only gaps with ink on both sides are visited: ink at 4, 5 and 9 gives the gap 6 to 8, while
    // what precedes 4 or follows 9 is left alone.
    int ink = -1;
    for (int i = from; i <= to; i++) {
        if (!has_ink(i)) continue;
        if (ink >= 0 && i > ink + 1) visit(ink + 1, i - 1);
        ink = i;
    }
}

/// Fills the gaps that the picture has where the rule met the rest.
void fix_joint(const RectBlock* picture, const RuleCut& cut, const Rect& rest, RowRuns* rows) {
    const Rect& rule = cut.rule;
    // Asks the picture and not the new rows, so filling one gap doesn't change the search for the
    // next.
    const auto has_ink = [&](int x, int y) {
        const RowRecord* row = row_at(picture, y);
        return row != nullptr && row_meets(row, x, x);
    };
    if (cut.joint == RuleCut::kBelow || cut.joint == RuleCut::kAbove) {
        const int y = cut.joint == RuleCut::kBelow ? rule.y1 + 1 : rule.y0 - 1;
        if (y < rest.y0 || y > rest.y1) return;
        RowRecord*& row = rows[y - rest.y0];
        // The search goes one column beyond the rule on each side to find the ink that borders the
        // notch. For a rule in columns 10 to 14 over a row with 5 to 11 and 13 to 20, it looks at
        // 9 to 15 and fills column 12.
        each_gap(
            std::max<int>(rule.x0 - 1, picture->x0), std::min<int>(rule.x1 + 1, picture->x1),
            [&](int x) { return has_ink(x, y); },
            [&](int first, int last) { row = with_run(row, first, last); });
        return;
    }
    const int x = cut.joint == RuleCut::kRight ? rule.x1 + 1 : rule.x0 - 1;
    if (x < picture->x0 || x > picture->x1) return;
    // Clipping to the rest's rows keeps the index into its rows valid.
    each_gap(
        std::max<int>(rule.y0 - 1, rest.y0), std::min<int>(rule.y1 + 1, rest.y1),
        [&](int y) { return has_ink(x, y); },
        [&](int first, int last) {
            for (int y = first; y <= last; y++)
                rows[y - rest.y0] = with_run(rows[y - rest.y0], x, x);
        });
}

// ---- grounds in the picture

/// Whether the rest surrounds an element on its left and right in all its rows. Without an outline
/// its rectangle counts.
template <class Element>
bool surrounded(const Element* e, const Rect& rest, const RowRuns* rows) {
    // The rest needs a row above and a row below the element. This also keeps the row index below
    // in range.
    if (e->y0 <= rest.y0 || e->y1 >= rest.y1) return false;
    for (int y = e->y0; y <= e->y1; y++) {
        const RowRecord* row = rows[y - rest.y0];
        if (row->count == 0) return false;
        RunPair span = {e->x0, e->x1};
        if (e->runs != nullptr) {
            const RowRecord* own = e->runs[y - e->y0];
            if (own == nullptr || own->count == 0) continue;
            span = row_hull(own);
        }
        // Only the outermost ink counts, and it has to lie strictly further out: a rest from 10 to
        // 90 doesn't surround an element from 10 to 50.
        const RunPair around = row_hull(row);
        if (span.start <= around.start || span.end >= around.end) return false;
    }
    return true;
}

// A ground with white areas is judged by those instead of by its own outline, but its rows must
// lie strictly within the rest's in either case. Children of other kinds aren't looked at.
bool check_save_white(const RectBlock* picture, const Rect& rest, const RowRuns* rows) {
    for (const RectBlock* ground = picture->nt_head; ground != nullptr; ground = ground->next) {
        if (ground->kind != kGround) continue;
        if (ground->y0 <= rest.y0 || ground->y1 >= rest.y1) return false;
        if (ground->white_head == nullptr && !surrounded(ground, rest, rows)) return false;
        for (const WhiteArea* w = ground->white_head; w != nullptr; w = w->next)
            if (!surrounded(w->part_count > 0 ? w->parts[0] : w, rest, rows)) return false;
    }
    return true;
}

// The block keeps the given array, whose first row must be that of the box's top.
RectBlock* new_block(const Rect& box, RowRuns* rows, int kind, bool border_stripe) {
    RectBlock* block = bm_block_rect();
    copy_rect_erect(box, *block);
    block->runs = rows;
    block->kind = static_cast<uint16_t>(kind);
    block->flags = static_cast<uint16_t>(kOutlineStored | (border_stripe ? kBorderStripe : 0));
    return block;
}

}  // namespace

// Finds the first stretch of rows with ink inside the band that is long enough and not joined at
// both ends. The cut is written only on success. The rest may share rows with the rule, where the
// picture has ink beside the band.
bool is_vseparable(const RectBlock* picture, int first, int last, int shortest, RuleCut* cut) {
    Rows rest;
    BandRow above;  // the row before
    bool open = false, joined_above = false;
    int top = 0;
    RunPair extent{};
    for (int y = picture->y0; y <= picture->y1; y++) {
        const bool at_end = y == picture->y1;
        BandRow row = look_at(row_at(picture, y), first, last);
        // Ink right beside the band joins the row to the rest. An empty row just under the stretch
        // counts as well, since such ink can touch the stretch at a corner.
        if (row.adjacent && (row.state == BandRow::kInside ||
                             (row.state == BandRow::kNoInk && above.state == BandRow::kInside)))
            row.state = BandRow::kCrossing;
        if (row.beyond) rest.add(y);

        const bool inside = row.state == BandRow::kInside;
        // The last row can't open a stretch, as it would have no length.
        if (inside && !open && !at_end) {
            open = true;
            top = y;
            joined_above = above.state != BandRow::kNoInk || above.adjacent;
            extent = row.extent;
        } else if (inside && open) {
            extent = {std::min(extent.start, row.extent.start),
                      std::max(extent.end, row.extent.end)};
        }
        above = row;
        if (!open || (inside && !at_end)) continue;

        open = false;
        const int bottom = inside ? y : y - 1;
        const bool joined_below = row.state == BandRow::kCrossing;
        // A refused stretch belongs to the rest, so the rest now runs from the picture's top to
        // this row, including rows without ink outside the band.
        if ((joined_above && joined_below) || bottom - top <= shortest) {
            rest = {picture->y0, y};
            continue;
        }
        // No ink outside the band so far means that the rule comes first and the rest starts below
        // it.
        if (rest.first < 0) rest = {bottom + 1, picture->y1};
        // The walk ends here, so the rows further down are taken into the rest unseen.
        if (row.beyond) rest.last = picture->y1;
        cut->rule = {extent.start, extent.end, static_cast<int16_t>(top),
                     static_cast<int16_t>(bottom)};
        cut->rest = {picture->x0, picture->x1, static_cast<int16_t>(rest.first),
                     static_cast<int16_t>(rest.last)};
        cut->joint = joined_above ? RuleCut::kAbove : RuleCut::kBelow;
        return true;
    }
    return false;
}

// Works on columns where is_vseparable works on rows. The tags are in shared scratch memory,
// indexed by map column, and only the picture's columns are cleared. As there, a failure leaves
// the cut untouched.
bool is_hseparable(const RectBlock* picture, int first, int last, int shortest, RuleCut* cut) {
    int16_t* tags = settings.pub_list3;
    std::fill(tags + picture->x0, tags + picture->x1 + 1, kEmpty);
    for (int y = first; y <= last; y++) {
        const RowRecord* row = row_at(picture, y);
        for (int i = 0; row != nullptr && i < row->count; i++)
            std::fill(tags + row->pairs()[i].start, tags + row->pairs()[i].end + 1, kBandInk);
    }
    // Has to follow the marking of band ink, which would otherwise overwrite the contacts.
    tag_contacts(row_at(picture, first - 1), row_at(picture, first), tags);
    tag_contacts(row_at(picture, last + 1), row_at(picture, last), tags);
    if (!find_lying_rule(picture, tags, shortest, cut)) return false;

    Rows rule, rest;
    if (first > picture->y0) rest = {picture->y0, first - 1};
    for (int y = first; y <= last; y++) {
        const RowRecord* row = row_at(picture, y);
        if (row == nullptr) continue;
        // A row can belong to both: the rule's columns go to one block, and ink to either side of
        // them keeps the row in the rest.
        if (row_meets(row, cut->rule.x0, cut->rule.x1)) rule.add(y);
        if (row->pairs()[0].start < cut->rule.x0 || row->pairs()[row->count - 1].end > cut->rule.x1)
            rest.add(y);
    }
    if (rest.first < 0) rest.first = last + 1;
    if (last < picture->y1) rest.last = picture->y1;
    cut->rule.y0 = static_cast<int16_t>(rule.first);
    cut->rule.y1 = static_cast<int16_t>(rule.last);
    cut->rest = {picture->x0, picture->x1, static_cast<int16_t>(rest.first),
                 static_cast<int16_t>(rest.last)};
    return true;
}

// Builds the rest completely before it changes anything: on null, neither the parent nor the
// picture's children have been touched. On success the new picture takes over those children, and
// the old one isn't taken out of the parent here.
RectBlock* separate(RectBlock* picture, const RuleCut& cut, RectBlock* parent, bool border_stripe) {
    Rect rest = cut.rest;
    // Happens when the rule takes up all the rows, as neither search then finds a row for the
    // rest.
    if (rest.y1 < rest.y0) return nullptr;
    RowRuns* rows = rest_rows(picture, cut.rule, &rest);
    // Comes before the checks, so that they judge the outline with its notch filled.
    fix_joint(picture, cut, rest, rows);
    if (b4pc_count_cc(rows, rest.y0, rest.y1) != 1 || !check_save_white(picture, rest, rows))
        return nullptr;

    const Rect& r = cut.rule;
    // The shape decides, whichever search made the cut; equal sides give a horizontal rule.
    const Kind kind = r.x1 - r.x0 < r.y1 - r.y0 ? kVerticalRule : kHorizontalRule;
    add_rectblock(2, new_block(r, rule_rows(picture, r), kind, border_stripe), parent);
    RectBlock* block = new_block(rest, rows, kPicture, border_stripe);
    // The list as it stands: what lies beyond the rest doesn't widen it.
    append_list(block->nontexts(), picture->nontexts());
    add_rectblock(2, block, parent);
    return block;
}

}  // namespace nuv::layout
