// The slant of a frame. In every byte column, runs of rows that are nearly black are noted; runs of
// neighbouring columns that overlap form chains, and the middles of the longest chain's runs lie on
// a straight line.
#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <list>

#include "segment/adjust/frame_rules.h"
#include "segment/adjust/slanting_rule.h"

namespace nuv {
namespace {

constexpr int kNearlyBlack = 7;  // pixels of a byte
constexpr int kLeastHeight = 9;
constexpr int kExcluded = -1;

struct Run {
    int first, last;  // rows of the box
    int label;        // of its chain; 0 when it is free
    Run *left, *right;

    bool overlaps(const Run& other) const { return first <= other.last && other.first <= last; }
};
using Column = std::list<Run>;

struct Chain {
    Run* seed;
    int column;       // of the seed
    int length;       // runs
    int first, last;  // rows that it spans in the end
};

class Chains {
  public:
    Chains(const OcrImage& image, const AreaRect& box, const WholeBytes& bytes);
    void build();
    void bridge();
    /// The run of the best chain in each column, or null.
    std::vector<const Run*> best(int height);

  private:
    void follow(Chain* chain, int label, int step);
    void bridge(const Chain& chain, int step);
    int count() const { return static_cast<int>(columns_.size()); }
    Column& column(int i) { return columns_[static_cast<size_t>(i)]; }

    std::vector<Column> columns_;
    std::vector<Chain> chains_;
};

Chains::Chains(const OcrImage& image, const AreaRect& box, const WholeBytes& bytes)
    : columns_(static_cast<size_t>(bytes.count)) {
    for (int i = 0; i < count(); i++) {
        const uint8_t* p =
            image.data + static_cast<ptrdiff_t>(box.y) * image.bytes_per_line + bytes.first + i;
        bool inside = false;
        for (int y = 0; y < box.height; y++, p += image.bytes_per_line) {
            const bool black = std::popcount(*p) >= kNearlyBlack;
            if (black && !inside) column(i).push_back({y, y, 0, nullptr, nullptr});
            if (black) column(i).back().last = y;
            inside = black;
        }
    }
}

/// Follows a chain to one side. Where a run reaches above or below the chain, as a vertical rule
/// does, only the chain's part of it is taken.
void Chains::follow(Chain* chain, int label, int step) {
    Run* current = chain->seed;
    int first = current->first, last = current->last;
    for (int i = chain->column + step; i >= 0 && i < count(); i += step) {
        Column& runs = column(i);
        const auto found = std::find_if(runs.begin(), runs.end(), [&](const Run& run) {
            return run.label == 0 && run.overlaps(*current);
        });
        if (found == runs.end()) break;
        if (std::abs(found->first - first) <= 2) first = found->first;
        if (std::abs(found->last - last) <= 2) last = found->last;
        Run* next = &*found;
        if (found->first < first || found->last > last) {
            const Run part{std::max(found->first, first), std::min(found->last, last), 0, nullptr,
                           nullptr};
            if (part.first > part.last) break;
            next = &*runs.insert(std::next(found), part);
        }
        next->label = label;
        (step < 0 ? current->left : current->right) = next;
        (step < 0 ? next->right : next->left) = current;
        current = next;
        chain->length++;
    }
    chain->first = first;
    chain->last = last;
}

/// Begins chains in the middle third.
void Chains::build() {
    chains_.clear();
    for (int i = count() / 3; i < (2 * count() + 2) / 3; i++) {
        for (Run& run : column(i)) {
            if (run.label != 0) continue;
            chains_.push_back({&run, i, 1, run.first, run.last});
            const int label = run.label = static_cast<int>(chains_.size());
            follow(&chains_.back(), label, -1);
            follow(&chains_.back(), label, 1);
        }
    }
}

/// Fills the gap between the end of a chain and others that go on at the same height.
void Chains::bridge(const Chain& chain, int step) {
    const auto outer = [=](Run* run) -> Run*& { return step < 0 ? run->left : run->right; };
    const auto inner = [=](Run* run) -> Run*& { return step < 0 ? run->right : run->left; };
    Run* end = chain.seed;
    int at = chain.column;
    const auto to_end = [&] {
        for (; outer(end); at += step)
            end = outer(end);
    };
    to_end();
    for (int distance = 2; distance < chain.length; distance++) {
        const int beyond = at + step * distance;
        if (beyond < 0 || beyond >= count()) return;
        Column& runs = column(beyond);
        const auto found = std::find_if(runs.begin(), runs.end(), [&](Run& run) {
            return run.label > 0 && !inner(&run) && run.overlaps(*end);
        });
        if (found == runs.end()) continue;
        const Run filling{std::max(found->first, end->first), std::min(found->last, end->last),
                          chain.seed->label, nullptr, nullptr};
        for (at += step; at != beyond; at += step) {
            Column& gap = column(at);
            const auto place = std::find_if(
                gap.begin(), gap.end(), [&](const Run& run) { return run.first > filling.first; });
            Run* next = &*gap.insert(place, filling);
            outer(end) = next;
            inner(next) = end;
            end = next;
        }
        outer(end) = &*found;
        inner(&*found) = end;
        end = &*found;
        to_end();
        distance = 1;
    }
}

/// Bridges all chains and builds them anew from their runs alone.
void Chains::bridge() {
    for (const Chain& chain : chains_) {
        bridge(chain, -1);
        bridge(chain, 1);
    }
    for (Column& runs : columns_)
        for (Run& run : runs)
            run = {run.first, run.last, run.label > 0 ? 0 : kExcluded, nullptr, nullptr};
    build();
}

/// The longest chain; of equal ones that nearer to the middle row.
std::vector<const Run*> Chains::best(int height) {
    const int middle = height / 2;
    const auto distance = [=](int first, int last) {
        return first >= middle ? first - middle : middle - last;
    };
    const Chain* best = nullptr;
    for (const Chain& chain : chains_) {
        const bool better = !best || chain.length > best->length ||
                            (chain.length == best->length &&
                             distance(chain.first, chain.last) <
                                 std::max(distance(best->seed->first, best->seed->last), 0));
        if (better) best = &chain;
    }
    std::vector<const Run*> found(columns_.size());
    if (!best) return {};
    auto at = static_cast<size_t>(best->column);
    for (const Run* run = best->seed; run; run = run->left)
        found[at--] = run;
    at = static_cast<size_t>(best->column);
    for (const Run* run = best->seed; run; run = run->right)
        found[at++] = run;
    return found;
}

/// The columns in which the rule has its usual thickness: the fuller pair of neighbouring classes.
struct UsualThickness {
    explicit UsualThickness(const std::vector<const Run*>& runs) {
        int thickest = 0;
        for (const Run* run : runs)
            if (run) thickest = std::max(thickest, run->last - run->first);
        unit_ = std::max(thickest + 1, 10);
        std::array<int, 10> classes{};
        for (const Run* run : runs)
            if (run) classes[class_of(*run)]++;
        for (size_t i = 8; i-- > 0;)
            if (classes[i] + classes[i + 1] >= classes[best_] + classes[best_ + 1]) best_ = i;
    }
    bool has(const Run& run) const { return class_of(run) == best_ || class_of(run) == best_ + 1; }

  private:
    size_t class_of(const Run& run) const {
        return static_cast<size_t>((run.last - run.first) * 10 / unit_);
    }
    int unit_;
    size_t best_ = 8;
};

}  // namespace

double ocrhGetFrameSlant(const OcrImage& image, const AreaRect& box, bool bridge) {
    const WholeBytes bytes(box.x, box.width);
    if (box.height < kLeastHeight || bytes.count < 1) return kNoFrameSlant;
    const double level = 2 * box.width;
    if (bytes.count <= 2) return level;
    Chains chains(image, box, bytes);
    chains.build();
    if (bridge) chains.bridge();
    const std::vector<const Run*> runs = chains.best(box.height);
    if (runs.empty()) return level;

    const UsualThickness usual(runs);
    double n = 0, sum_x = 0, sum_y = 0, sum_xy = 0, sum_xx = 0;
    for (size_t i = 0; i < runs.size(); i++) {
        if (!runs[i] || !usual.has(*runs[i])) continue;
        const int rows = runs[i]->first + runs[i]->last;
        const double x = 8.0 * (bytes.first + static_cast<int>(i));
        const double y = bridge ? rows / 2.0 : rows / 2;
        n++;
        sum_x += x;
        sum_y += y;
        sum_xy += x * y;
        sum_xx += x * x;
    }
    const double divisor = sum_x * sum_x - n * sum_xx;
    if (divisor == 0) return kNoFrameSlant;
    const double slope = (sum_x * sum_y - n * sum_xy) / divisor;
    return slope == 0 ? level : run_of_slope(slope);
}

}  // namespace nuv
