// The slope that most measurements agree on.
//
// Some of the accepted slopes may be wrong: a picture, a rule at another angle. Sorted, right ones
// lie close together. The typical gap between neighbours is the tolerance that cuts the list into
// groups; the largest group wins, joined with neighbours of nearly its size, and its mean is the
// slope.
#include <algorithm>
#include <cmath>

#include "imageprep/skew/run.h"

namespace nuv::skew {
namespace {

using Candidates = std::vector<SkewCandidate>;

struct Group {
    int first, size;
};
using Groups = std::vector<Group>;

double tg_get_avg(const Candidates& c, int first, int n) {
    double sum = 0;
    for (int i = first; i < first + n; i++)
        sum += c[i].slope;
    return sum / n;
}

/// Mean gap between neighbours; all gaps of zero count as one.
double tg_get_diff_avg(const Candidates& c, int first, int n) {
    double sum = 0;
    int count = 0;
    bool equal = false;
    for (int i = first + 1; i < first + n; i++) {
        const double gap = c[i].slope - c[i - 1].slope;
        if (gap == 0) {
            equal = true;
        } else {
            sum += gap;
            count++;
        }
    }
    count += equal;
    return count == 0 ? 0.0 : sum / count;
}

Groups tg_grouping(const Candidates& c, double tolerance) {
    Groups groups{{0, 1}};
    for (int i = 1; i < static_cast<int>(c.size()); i++) {
        if (c[i].slope - c[i - 1].slope > tolerance)
            groups.push_back({i, 1});
        else
            groups.back().size++;
    }
    return groups;
}

/// The group with the most candidates; among equals the one whose slopes lie closest.
int tg_get_id_largest(const Candidates& c, const Groups& groups) {
    int largest = 0;
    for (const Group& g : groups)
        largest = std::max(largest, g.size);
    int chosen = -1;
    double closest = 100.0;
    for (int i = 0; i < static_cast<int>(groups.size()); i++) {
        if (groups[i].size != largest) continue;
        const double gap = tg_get_diff_avg(c, groups[i].first, groups[i].size);
        if (chosen < 0 || gap < closest) {
            chosen = i;
            closest = std::min(closest, gap);
        }
    }
    return chosen;
}

/// Joins neighbouring groups of nearly the chosen one's size.
void tg_expand_group(const Candidates& c, Groups& groups, int chosen, double tolerance) {
    const int least = std::max(2, groups[chosen].size - 2);
    const int count = static_cast<int>(groups.size());
    for (int i = 0; i < count; i++) {
        Group& group = groups[i];
        if (group.size < least) continue;
        const double last = c[group.first + group.size - 1].slope;
        for (int j = i + 1; j < count && groups[j].size >= least; j++) {
            if (!(std::fabs(last - c[groups[j].first].slope) < tolerance)) break;
            group.size += groups[j].size;
            groups[j].size = 0;
        }
        const double first = c[group.first].slope;
        for (int j = i - 1; j >= 0 && groups[j].size >= least; j--) {
            const Group& before = groups[j];
            if (!(std::fabs(first - c[before.first + before.size - 1].slope) < tolerance)) break;
            group.first = before.first;
            group.size += before.size;
            groups[j].size = 0;
        }
    }
}

/// Candidates left out at each end when typical values are taken.
int trim_for(int count) {
    return count < 7 ? 0 : count < 10 ? 1 : count < 14 ? 2 : count < 18 ? 3 : 4;
}

}  // namespace

int get_most_stable_skew(Candidates& c, double* slope, double* spread) {
    const int count = static_cast<int>(c.size());
    if (count < 3 || count > kMaxCandidates) return 0;
    std::stable_sort(c.begin(), c.end(),
                     [](const auto& a, const auto& b) { return a.slope < b.slope; });
    const int trim = trim_for(count), middle = count - 2 * trim;
    double gap = tg_get_diff_avg(c, trim, middle);
    if (count <= 4 && gap > 0.1) return 0;
    if (gap > *spread)
        gap = *spread;
    else
        *spread = gap;

    Groups groups = tg_grouping(c, gap);
    int chosen = tg_get_id_largest(c, groups);
    if (groups[chosen].size > 1) {
        if (groups.size() > 1) {
            tg_expand_group(c, groups, chosen, 2 * gap);
            chosen = tg_get_id_largest(c, groups);
        }
        *slope = tg_get_avg(c, groups[chosen].first, groups[chosen].size);
        return groups[chosen].size;
    }

    // No two agree: the mean of those near the middle.
    const double mean = tg_get_avg(c, trim, middle), near = tg_get_diff_avg(c, 0, count);
    double sum = 0;
    int n = 0;
    for (const SkewCandidate& candidate : c) {
        if (std::fabs(candidate.slope - mean) < near) {
            sum += candidate.slope;
            n++;
        }
    }
    *slope = n == 0 ? mean : sum / n;
    return 1;
}

}  // namespace nuv::skew
