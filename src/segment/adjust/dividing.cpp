// Dividing a piece that is far longer than a character: touching characters, or a word that is
// fused with its underline or box.
//
// First the piece is cut into three bands along the line. Where the strokes of all three break at
// nearly the same place, it is cut: touching characters mostly touch in one band only. When that
// gives nothing and ruled lines run along the piece, it is cut at the gaps between what lies
// between the rules, and the sides of a box are thrown away.
#include <algorithm>
#include <array>

#include "segment/adjust/passes.h"
#include "segment/piece_edit.h"

namespace nuv {
namespace {

constexpr int kNoRun = INT32_MAX;
constexpr int kMaxCuts = 16;

/// The last positions before each cut, in ascending order.
struct CutList {
    int count = 0;
    std::array<int, kMaxCuts> cuts;
};

using Bands = std::array<PosList, 3>;

/// Finds the places where a run of each band ends before the next ones begin, or overlaps them by
/// no more than two pixels.
void CutOverlap(Bands& bands, CutList* cuts) {
    std::array<int, 3> current{};
    const auto left = [&](size_t i) { return current[i] < bands[i].count; };
    const auto run = [&](size_t i) -> PosList::Run& { return bands[i].runs[current[i]]; };

    cuts->count = 0;
    while (cuts->count < kMaxCuts) {
        int end = kNoRun, start = kNoRun;
        for (size_t i = 0; i < bands.size(); i++)
            if (left(i)) end = std::min(end, run(i).end);
        for (size_t i = 0; i < bands.size(); i++)
            if (left(i) && run(i).end == end) current[i]++;
        for (size_t i = 0; i < bands.size(); i++)
            if (left(i)) start = std::min(start, run(i).start);
        if (start == kNoRun) return;
        if (end - 1 > start) continue;
        cuts->cuts[static_cast<size_t>(cuts->count++)] = end;
        for (size_t i = 0; i < bands.size(); i++)
            if (left(i) && run(i).start == start) run(i).start = end + 1;
    }
}

/// Drops cuts that stand too close to each other or to the ends of the piece.
void CheckOverlapPos(int character_width, CutList* cuts, int first, int last) {
    const int least = std::max(character_width / 10, 8);
    CutList kept;
    int bound = last;
    for (int i = cuts->count; i-- > 0;) {
        const int cut = cuts->cuts[static_cast<size_t>(i)];
        if (cut <= first || cut >= bound || bound - cut < least) continue;
        kept.cuts[static_cast<size_t>(kept.count++)] = bound = cut;
    }
    if (kept.count > 0 && bound - first < least) kept.count--;
    std::reverse(kept.cuts.begin(), kept.cuts.begin() + kept.count);
    *cuts = kept;
}

/// The parts that replace a piece, the first of which takes its record. They can be taken back.
class Parts {
  public:
    Parts(CharArea* piece, bool vertical)
        : piece_(piece), last_(piece), saved_(*piece), vertical_(vertical) {}

    /// False when the area is full.
    bool add(const AreaRect& box) {
        if (count_ > 0) {
            CharArea* next = ocrAddChar(last_);
            if (!next) return false;
            last_ = next;
        }
        set_piece_box(last_, box, vertical_);
        count_++;
        return true;
    }
    void finish() { refresh_next(last_, vertical_); }
    void undo() {
        for (; count_ > 1; count_--)
            OCRSeg_DeleteData(piece_->next);
        *piece_ = saved_;
    }
    int count() const { return count_; }
    CharArea* last() const { return last_; }

  private:
    CharArea *piece_, *last_;
    const CharArea saved_;
    const bool vertical_;
    int count_ = 0;
};

int result_for(int cuts) {
    return cuts <= 2 ? kPassDivided : kPassDividedMany;
}

/// What a direction does.
struct Mode {
    bool vertical;
    bool bands_from_right;  // the last band takes what a third of the thickness leaves over
    bool always_at_gaps;    // whatever the option for dividing says
    bool at_rules;
};

class Division {
  public:
    Division(LineArea* line, CharArea* piece, const Mode& mode)
        : area_(*ocrSetBlockInfo(line)),
          piece_(piece),
          mode_(mode),
          vertical_(mode.vertical),
          character_width_(line->character_width),
          box_(piece_box(*piece)),
          length_(along(box_, vertical_)),
          depth_(across(box_, vertical_)) {}

    int run();

  private:
    void project_bands(BorrowedWork& work);
    int divide_at_gaps();
    bool choose_edges();
    Stretch between_rules(const PosList::Run& run) const;
    int divide_between_rules(BorrowedWork& work);
    bool in_box(const CharArea& first, const CharArea& last) const;

    SegArea& area_;
    CharArea* const piece_;
    const Mode mode_;
    const bool vertical_;
    const int character_width_;
    const AreaRect box_;
    const Stretch length_, depth_;
    Bands bands_;  // from the top, or as the mode says
    // Rules at the bottom or right edge, and at the top or left one
    int far_ = 0, near_ = 0, run_ = 0;
};

void Division::project_bands(BorrowedWork& work) {
    const int size = depth_.size();
    const std::array<int, 4> borders{0, size / 3, 2 * size / 3, size};
    for (size_t i = 0; i < bands_.size(); i++) {
        const Stretch band =
            mode_.bands_from_right
                ? Stretch{depth_.end - borders[i + 1], depth_.end - borders[i]}
                : Stretch{depth_.start + borders[i], depth_.start + borders[i + 1]};
        work.project(box_of(length_, band, vertical_));
        int start = length_.start;
        work.next_runs(&start, &bands_[i]);
    }
}

/// 0 when there is no place to cut, or no room for the parts.
int Division::divide_at_gaps() {
    CutList cuts;
    CutOverlap(bands_, &cuts);
    CheckOverlapPos(character_width_, &cuts, length_.start, length_.end - 1);
    if (cuts.count == 0) return 0;
    Parts parts(piece_, vertical_);
    int start = length_.start;
    for (int i = 0; i <= cuts.count; i++) {
        const int end = i < cuts.count ? cuts.cuts[static_cast<size_t>(i)] + 1 : length_.end;
        AreaRect box = box_of({start, end}, depth_, vertical_);
        if (!tighten_across(area_.image, &box, vertical_) || !parts.add(box)) {
            parts.undo();
            return 0;
        }
        start = end;
    }
    parts.finish();
    return result_for(cuts.count);
}

/// Decides at which edges a rule may be, from the shape of the piece and its outer bands: a rule
/// leaves a single run there.
bool Division::choose_edges() {
    const bool far = bands_[mode_.bands_from_right ? 0 : 2].count == 1;
    const bool near = bands_[mode_.bands_from_right ? 2 : 0].count == 1;
    const int length = length_.size(), depth = depth_.size();
    if (length <= 2 * depth) return false;
    // A very long piece hardly is anything else: look at both edges, unless one stands out.
    const bool both = length > 8 * depth && far == near;
    far_ = far || both ? 1 : -1;
    near_ = near || both ? 1 : -1;
    return far_ == 1 || near_ == 1;
}

/// What lies across the line between the rules, along a run of it.
Stretch Division::between_rules(const PosList::Run& run) const {
    const int slope = std::abs(run_);
    const int from_start = (run.end - length_.start + 1) / slope;
    const int to_end = (length_.end - run.start) / slope;
    const bool sinks = (run_ > 0) != vertical_;  // towards the far edge
    Stretch between = depth_;
    if (near_ > 0) between.start += near_ + (sinks ? from_start : to_end);
    if (far_ > 0) between.end -= far_ + (sinks ? to_end : from_start);
    return between;
}

/// Whether the outer parts are the sides of a box.
bool Division::in_box(const CharArea& first, const CharArea& last) const {
    if (far_ <= 0 || near_ <= 0) return false;
    const int slope = std::abs(run_), depth = depth_.size();
    const int thickest = (11 * std::max(far_, near_) + 12) / 10 + depth / slope + 1;
    const int least_height = (9 * (depth - far_ - near_ - 2 * length_.size() / slope) - 9) / 10;
    const auto is_side = [&](const CharArea& piece) {
        return along(piece, vertical_).size() <= thickest &&
               across(piece, vertical_).size() >= least_height;
    };
    return is_side(first) && is_side(last);
}

/// Deletes the side of a box. What follows begins anew.
void delete_side(CharArea* piece) {
    if (CharArea* next = piece->next) {
        next->gap = kNoGap;
        next->centre_distance = 0;
    }
    OCRSeg_DeleteData(piece);
}

int Division::divide_between_rules(BorrowedWork& work) {
    if (!choose_edges()) return 0;
    const int result = vertical_ ? ocrvGetLineWidth(piece_, &far_, &near_, &run_)
                                 : ocrhGetLineWidth(piece_, &far_, &near_, &run_);
    if (result != 0) return 0;
    work.clear();
    if (vertical_) {
        ocrvGetNoLineProject(area_.image, length_.start, length_.end - 1, box_.x, box_.width, far_,
                             near_, run_, work.projection());
    } else {
        ocrhGetNoLineProject(area_.image, length_.start, length_.end - 1, box_.y, box_.height, far_,
                             near_, run_, work.projection());
    }

    Parts parts(piece_, vertical_);
    PosList runs;
    for (int start = length_.start; work.next_runs(&start, &runs) > 0;) {
        for (int i = 0; i < runs.count; i++) {
            const PosList::Run& run = runs.runs[i];
            const Stretch between = between_rules(run);
            AreaRect box = box_of({run.start, run.end + 1}, between, vertical_);
            if (between.size() < 1 || !tighten_across(area_.image, &box, vertical_)) {
                parts.undo();
                return 0;
            }
            if (is_noise(area_, box, vertical_)) continue;
            if (!parts.add(box)) {
                parts.undo();
                return kPassDivisionFull;
            }
        }
    }
    if (parts.count() == 0) return 0;
    parts.finish();
    if (parts.count() >= 3 && in_box(*piece_, *parts.last())) {
        delete_side(parts.last());
        delete_side(piece_);
        return result_for(parts.count() - 3);
    }
    return result_for(parts.count() - 1);
}

int Division::run() {
    if (depth_.size() <= 2) return 0;
    BorrowedWork work(&area_, box_, vertical_);
    if (!work) return 0;
    project_bands(work);
    if (bands_[0].count + bands_[1].count + bands_[2].count == 0) return 0;
    if (area_.options.dividing == 1 || mode_.always_at_gaps) {
        if (const int result = divide_at_gaps()) return result;
    }
    return mode_.at_rules ? divide_between_rules(work) : 0;
}

}  // namespace

int ocrhSegDivide(LineArea* line, CharArea* piece) {
    return Division(line, piece, {false, false, false, true}).run();
}

int ocrvSegDivide(LineArea* line, CharArea* piece) {
    return Division(line, piece, {true, false, false, false}).run();
}

int ocrvSegDivide_DIRFIND(LineArea* line, CharArea* piece) {
    return Division(line, piece, {true, true, true, true}).run();
}

}  // namespace nuv
