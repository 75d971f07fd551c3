// Which segments of a boundary are ruled.
//
// Every segment brings a word of evidence. The segments beside cell parts tell how convincing the
// boundary is as a whole, and that verdict makes the rule for its segments stricter or looser.
#include "layout/tables/grid/grid.h"

namespace nuv::layout {
namespace {

// Decides segment by segment whether a grid boundary is ruled, from the evidence bits in each
// segment's word, and stores the class in that same word. ebd_onrl first has bd_cntstrong collect
// the segments beyond doubt, and judge_line turns their number, share and length into a verdict.
// Each segment then gets its class by the ordinary rule, which a doubtful verdict may take back
// and a convincing one may add to. ebd_onrl2 works on classes already set and closes gaps in a
// line that is nearly complete.
int level(uint16_t word) {
    return word & kInkLevel;
}

// ---- one segment

enum Strength { kWeak, kByRuling, kByDots, kByInk };

/// The strict rule: decides only what is beyond doubt.
Strength ebd_strong(uint16_t& word) {
    // A word that has its class already is left alone and counts as weak, so this rule finds
    // something only before the ordinary one has run.
    if (is_no_line(word) || is_ruled(word)) return kWeak;
    const auto rule = [&word](Strength strength) {
        set_class(word, kRuled);
        return strength;
    };
    // Tested ahead of the evidence for a line, so that no amount of ink outweighs these two bits.
    if (word & (kInFrame | kCrossed)) {
        set_class(word, kNoLine);
        return kWeak;
    }
    if ((word & kOuter) && ((word & (kInkSolid | kInkFilled)) || level(word) >= 2))
        return rule(kByRuling);
    if ((word & kPartEdge) && ((word & kInkFilled) || level(word) >= 1)) return rule(kByRuling);
    // Beside a dot match, aligned ink of level 1 is enough, and at level 0 the run may not be
    // short. Without alignment it takes level 2.
    const bool aligned = (word & kInkAligned) != 0;
    if ((word & kDotMatch) &&
        (level(word) >= 2 || (aligned && (level(word) >= 1 || !(word & kShortRun)))))
        return rule(kByDots);
    if ((word & kInkFilled) && aligned && level(word) >= 2) return rule(kByInk);
    return kWeak;
}

/// The ordinary rule.
bool looks_ruled(uint16_t word, uint32_t mode) {
    const bool aligned = (word & kInkAligned) != 0;
    if (word & (kInFrame | kCrossed)) return false;
    if (word & kDotMatch) return true;
    // This is final for a part's edge: at level 0, neither outer nor filled, it is not ruled,
    // whatever the remaining bits say.
    if (word & kPartEdge) return (word & (kOuter | kInkFilled)) || level(word) > 0;
    if ((word & kOuter) && (level(word) >= 2 || (level(word) >= 1 && (word & kInkSolid))))
        return true;
    if (word & kOutside) {
        if ((mode & kModeStrictOutside) && level(word) < 3) return false;
        if (!aligned || level(word) < 2) return false;
    }
    if (!(word & kInkSolid) && level(word) < (aligned ? 2 : 3)) return false;
    if (!aligned) return false;
    // Offset ink of level 2 fails here unless the segment is outer or the mode is single pass;
    // level 3 passes.
    return (mode & kModeSinglePass) || !(word & kInkOffset) || (word & kOuter) || level(word) >= 3;
}
void ebd_normal(uint16_t& word, uint32_t mode) {
    set_class(word, looks_ruled(word, mode) ? kRuled : kNoLine);
}

// ---- a whole boundary

/// The convincing segments of a boundary beside cell parts.
struct Convincing {
    int count, shorts;
    int length;   // of the parts beside them
    int percent;  // of all segments beside a part
};

/// Looks for a part that ends at the boundary, before or behind segment t. 1: it does; 2: a part
/// spans the boundary; 0: there is none.
int part_at(const TableFormContext& form, const BoundaryList& lines, int idx, int t, bool behind,
            RectBlock** part) {
    // Interval idx ends at boundary idx and interval idx + 1 begins there. The caller therefore
    // may not look before boundary 0 or behind the last one.
    const int interval = behind ? idx + 1 : idx;
    RectBlock* chain = form.matrix.cell(lines, interval, t).parts;
    RectBlock* found = nullptr;
    const int side = lines.columns
                         ? (behind ? clist_tleft : clist_tright)(chain, interval, t, &found)
                         : (behind ? clist_tupper : clist_tlower)(chain, t, interval, &found);
    // Written only on a find, so that a part found before the boundary outlives an empty look
    // behind it.
    if (side != 0) *part = found;
    return side;
}

Convincing bd_cntstrong(const TableFormContext& form, const BoundaryList& lines, int idx) {
    const BoundaryList& along = form.crossing(lines);
    Convincing c{};
    int total = 0;
    for (int t = 1; t < along.count; t++) {
        uint16_t& word = form.matrix.border(lines, idx, t);
        const Strength strength = ebd_strong(word);
        RectBlock* part = nullptr;
        bool exact = false;
        if (idx > 0) exact = part_at(form, lines, idx, t, false, &part) == 1 && strength != kWeak;
        if (!exact && idx < lines.last())
            exact = part_at(form, lines, idx, t, true, &part) == 1 && strength != kWeak;
        if (part == nullptr) continue;

        total++;
        // Ruling counts only where a part ends at the boundary; dots and ink count even when the
        // part spans it.
        if (!exact && strength != kByDots && strength != kByInk) continue;
        const WhiteArea& white = *part->white_head;
        c.count++;
        // The whole part is added for each convincing segment beside it. A part over segments 2
        // and 3, with points 1 to 3 at 10, 50 and 90, brings 81 each time, so 162 if both
        // convince.
        c.length += along.pos[along.last_cell(white)] - along.pos[along.first_cell(white) - 1] + 1;
        c.shorts += (word & kShortRun) != 0;
    }
    if (total > 0) c.percent = c.count * 100 / total;
    return c;
}

// ebd_onrl goes by the sign: below 0 ruled segments may be dropped, above 0 others may be added.
enum Verdict { kVeryDoubtful = -2, kDoubtful = -1, kOrdinary = 0, kSure = 1, kTableEdge = 2 };

Verdict judge_line(const Convincing& c, const BoundaryList& lines, const BoundaryList& along,
                   int idx, uint32_t mode) {
    if ((idx == 0 || idx == lines.last()) && c.count > 0) return kTableEdge;
    // 11 convincing segments of 13, 84 percent, make a line sure; 10 of 10 don't.
    if (c.count > 10 && c.percent > 80) return kSure;
    if (!(mode & kModeSinglePass)) {
        // This holds without a convincing segment too: 0 <= 0 at 0 percent, so nine points across
        // are enough for the worst verdict.
        if (c.count <= c.shorts && c.percent < 30 &&
            ((c.count == 1 && along.count > 2) || (c.count <= 2 && along.count > 8)))
            return kVeryDoubtful;
        if (c.count < 2 && c.length < along.short_limit) return kDoubtful;
        if (c.count <= 3 && c.count - c.shorts <= 1 && c.percent < 40 &&
            c.length < along.short_limit * c.count)
            return kDoubtful;
    }
    return c.count < 2 && c.percent < 20 ? kDoubtful : kOrdinary;
}

/// Whether a ruled segment stays so on a doubtful boundary.
bool stays_ruled(uint16_t word, Verdict verdict, uint32_t mode) {
    if (word & kOuter) return true;
    if ((word & kDotMatch) && ((mode & kModeShortDots) || level(word) >= 1)) return true;
    if (!(word & kInkAligned) || level(word) < 2) return false;
    if (mode & kModeSinglePass) return true;
    return level(word) >= 3 && !(verdict == kVeryDoubtful && (word & kShortRun));
}

/// Whether a segment without a line becomes ruled on a convincing boundary.
bool becomes_ruled(uint16_t word, Verdict verdict, int t) {
    if (word & (kInFrame | kCrossed)) return false;
    const bool some_ink = level(word) >= 1;
    if ((word & kOuter) && some_ink && (word & (kShortRun | kInkAligned))) return true;
    // On the table's edge the side of a part is enough, even with no ink at all.
    if (verdict == kTableEdge) return (word & kPartEdge) != 0;
    return t > 1 && (word & kInkAligned) && some_ink;
}

}  // namespace

void ebd_onrl(const TableFormContext& form, const BoundaryList& lines, int idx) {
    const BoundaryList& along = form.crossing(lines);
    // The verdict has to come before the loop: once ebd_normal has given every word a class,
    // ebd_strong would find nothing convincing.
    const Verdict verdict =
        judge_line(bd_cntstrong(form, lines, idx), lines, along, idx, form.mode);
    for (int t = 1; t < along.count; t++) {
        uint16_t& word = form.matrix.border(lines, idx, t);
        ebd_normal(word, form.mode);
        if (verdict < 0 && is_ruled(word) && !stays_ruled(word, verdict, form.mode))
            set_class(word, kNoLine);
        else if (verdict > 0 && is_no_line(word) && becomes_ruled(word, verdict, t))
            set_class(word, kRuled);
    }
}

void ebd_onrl2(const TableFormContext& form, const BoundaryList& lines, int idx) {
    const BoundaryList& along = form.crossing(lines);
    const CellMatrix& matrix = form.matrix;
    // Boundary 0 has no interval before it, so the first one stands in.
    const int beside = idx == 0 ? 1 : idx;  // the interval looked at
    int parts = 0, ruled = 0, length = 0;
    for (int t = 1; t < along.count; t++) {
        const RectBlock* part = matrix.cell(lines, beside, t).parts;
        parts += part != nullptr && along.first_cell(*part->white_head) == t;
        if (!is_ruled(matrix.border(lines, idx, t))) continue;
        ruled++;
        length += along.pos[t] - along.pos[t - 1];
    }
    const int percent = length * 100 / (along.pos[along.last()] - along.pos[0]);
    // A line with 80 percent of its length ruled goes on with 10 ruled segments but not with 9. At
    // 100 percent there is no gap to close.
    if (percent < 75 || percent > 99 || (ruled < 10 && percent < 85)) return;

    bool leading = true;
    for (int t = 1; t < along.count; t++) {
        uint16_t& word = matrix.border(lines, idx, t);
        if (is_ruled(word)) {
            leading = false;
            continue;
        }
        if (word & (kOutside | kInFrame | kCrossed)) continue;
        // Only one segment gets this test, the first unruled one that isn't skipped above. If it
        // fails, later gaps are still looked at.
        if (leading && t + 1 < along.count) {
            // A line that begins late has to go on, and may not begin at a rule across.
            leading = false;
            if (is_no_line(matrix.border(lines, idx, t + 1)) ||
                is_ruled(matrix.border(along, t, beside)) ||
                (idx != lines.last() && is_ruled(matrix.border(along, t, idx + 1))))
                continue;
        }
        // With fewer than 8 parts beside the line, alignment alone will do at level 0; with more,
        // level 1 is needed and alignment doesn't help.
        constexpr int kManyParts = 8;
        const bool inked =
            parts < kManyParts ? level(word) >= 2 || (word & kInkAligned) != 0 : level(word) >= 1;
        if ((word & kShortRun) && inked) set_class(word, kRuled);
    }
}

}  // namespace nuv::layout
