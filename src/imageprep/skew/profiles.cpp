// Profiles of measuring windows, and the shift that brings two of them together.
//
// Where a page is skewed, the profile of a window a little further along the text is the first
// window's profile, shifted. The shift with the most equal entries wins; it is trusted only when it
// stands out from the worst one, when the ink of the first window finds ink in the second, and when
// it does not lie at the very edge of what was tried.
#include <algorithm>
#include <bit>
#include <cstdlib>

#include "imageprep/skew/run.h"

namespace nuv::skew {
namespace {

bool outside(const Run& s, int x, int y) {
    const int bytes = s.vertical ? s.byte_long_side : s.byte_short_side;
    const int rows = s.vertical ? s.short_side_len : s.long_side_len;
    return x < 0 || x / 8 + bytes > s.rim_byte || y < 0 || y + rows > s.im_h;
}

void get_plist(const Profile* profile, int n, RunList* out) {
    out->count = 0;
    for (int i = 0; i < n && out->count < kMaxRuns; i++) {
        if (profile[i] == 0) continue;
        const int start = i;
        while (i + 1 < n && profile[i + 1] != 0)
            i++;
        out->run[out->count++] = {start, i};
    }
}

/// Joins runs of the first window that touch the same run of the second: a line with a gap in it.
void merge_touching(RunList* first, const RunList& second) {
    bool merged[kMaxRuns] = {};
    const auto next_run = [&](int i) {
        do
            i++;
        while (i < first->count && merged[i]);
        return i;
    };
    int k = 0;
    for (int r = 0; r < second.count; r++) {
        const InkRun& other = second.run[r];
        int last_touching = -1;
        for (int i = k; i < first->count; i = next_run(i)) {
            if (first->run[i].end < other.start - 1)
                k = next_run(i);
            else if (first->run[i].start > other.end + 1)
                break;
            else
                last_touching = i;
        }
        if (last_touching > k) {
            first->run[k].end = first->run[last_touching].end;
            for (int i = k + 1; i <= last_touching; i++)
                merged[i] = true;
        }
    }
    int kept = 0;
    for (int i = 0; i < first->count; i++)
        if (!merged[i]) first->run[kept++] = first->run[i];
    first->count = kept;
}

/// How far the second profile can move before lines of one window meet other lines of the other.
void get_range(Run& s, const Profile* first, const Profile* second, int n, int* up, int* down) {
    get_plist(first, n, &s.left_plist);
    get_plist(second, n, &s.right_plist);
    merge_touching(&s.left_plist, s.right_plist);

    *up = *down = s.range;
    int k = 0;
    for (int r = 0; r < s.right_plist.count; r++) {
        const InkRun& other = s.right_plist.run[r];
        for (int i = k; i < s.left_plist.count; i++) {
            const InkRun& run = s.left_plist.run[i];
            if (run.end < other.start) {
                *up = std::min(*up, other.start - run.end - 1);
                k = i + 1;
            } else if (run.start > other.end) {
                *down = std::min(*down, run.start - other.end - 1);
                break;
            } else {
                *up = std::min(*up, other.end - run.start);
                *down = std::min(*down, run.end - other.start);
            }
        }
    }
}

struct Match {
    int shift = 0;  // of the second profile against the first
    int equal = 0;  // equal entries at that shift
    int ink = 0;    // of them, ink facing ink
    int least = 0;  // equal entries at the worst shift
};

Match correlation(const Profile* first, const Profile* second, int n, int range, int negative_limit,
                  int positive_limit) {
    negative_limit = std::min(negative_limit, range);
    positive_limit = std::min(positive_limit, range);
    Match best;
    best.least = INT32_MAX;
    for (int shift = -range; shift <= range; shift++) {
        int equal = 0, ink = 0;
        for (int i = range; i < n - range; i++) {
            const bool same = first[i] == second[i + shift];
            equal += same;
            ink += same && first[i] != 0;
        }
        best.least = std::min(best.least, equal);
        if (shift >= -negative_limit && shift <= positive_limit && equal > best.equal) {
            best.shift = shift;
            best.equal = equal;
            best.ink = ink;
        }
    }
    return best;
}

int judge(const Match& match, const Profile* first, const Profile* second, int n, int range,
          int ratio) {
    if (match.least < 1 || match.equal * 100 / match.least < ratio) return kRejected;

    // Runs of which less than half finds ink opposite are set aside; the others must fit well.
    int ink = 0, aside = 0, aside_matched = 0;
    for (int i = n - range - 1; i >= range; i--) {
        int length = 0, matched = 0;
        for (; i >= range && first[i] != 0; i--) {
            length++;
            matched += second[i + match.shift] != 0;
        }
        ink += length;
        if (length / 2 > matched) {
            aside += length;
            aside_matched += matched;
        }
    }
    if (ink == aside) return kRejected;
    if ((match.ink - aside_matched) * 100 / (ink - aside) < 90) return kRejected;
    if ((match.equal - match.ink + ink) * 100 / (n - 2 * range) < 60) return kRejected;
    return std::abs(match.shift) == range ? kAtEdge : kAccepted;
}

constexpr int kSmallShift = 4;

}  // namespace

int hset_proj(const Run& s, int x, int y, Profile* out) {
    if (outside(s, x, y)) return kOutsidePage;
    int inked = 0;
    for (int r = 0; r < s.long_side_len; r++) {
        const uint8_t* byte = s.row(y + r) + x / 8;
        out[r] = std::any_of(byte, byte + s.byte_short_side, [](uint8_t b) { return b != 0; });
        inked += out[r];
    }
    return inked < s.min_sum_val ? kTooLittleInk : 0;
}

int vset_proj(const Run& s, int x, int y, Profile* out) {
    if (outside(s, x, y)) return kOutsidePage;
    int inked = 0;
    for (int b = 0; b < s.byte_long_side; b++) {
        unsigned any = 0;
        for (int r = 0; r < s.short_side_len; r++)
            any |= s.row(y + r)[x / 8 + b];
        for (int k = 0; k < 8; k++)
            out[8 * b + k] = any >> (7 - k) & 1;
        inked += std::popcount(any);
    }
    return inked < s.min_sum_val ? kTooLittleInk : 0;
}

int hset_histogram(const Run& s, int x, int y, Profile* out) {
    if (outside(s, x, y)) return kOutsidePage;
    for (int r = 0; r < s.long_side_len; r++) {
        const uint8_t* byte = s.row(y + r) + x / 8;
        int black = 0;
        for (int b = 0; b < s.byte_short_side; b++)
            black += std::popcount(byte[b]);
        out[r] = static_cast<Profile>(black);
    }
    return 0;
}

int vset_histogram(const Run& s, int x, int y, Profile* out) {
    if (outside(s, x, y)) return kOutsidePage;
    std::fill(out, out + 8 * s.byte_long_side, 0);
    for (int r = 0; r < s.short_side_len; r++) {
        const uint8_t* byte = s.row(y + r) + x / 8;
        for (int b = 0; b < s.byte_long_side; b++)
            for (int k = 0; k < 8; k++)
                out[8 * b + k] += byte[b] >> (7 - k) & 1;
    }
    return 0;
}

int hist_to_proj(Profile* profile, int n, int width, bool convert) {
    const Profile limit = static_cast<Profile>(width * 9 / 10);
    bool rule = false;
    for (int i = 0; i < n; i++) {
        const bool solid = profile[i] >= limit;
        rule |= solid;
        if (convert) profile[i] = solid;
    }
    return rule ? 0 : kTooLittleInk;
}

int get_skew_param(Run& s, int x, const Profile* first, const Profile* second, double* slope,
                   ShiftLimits* limits, int ratio) {
    const int n = s.entries();
    int up, down;
    get_range(s, first, second, n, &up, &down);
    // Both ways as far as the wider side allows: a thin rule leaves much room on one side only, and
    // a shift that takes it there is as true as one back.
    const int reach = std::max(up, down) + 1;
    const Match match = correlation(first, second, n, s.range, reach, reach);
    const int verdict = judge(match, first, second, n, s.range, ratio);
    if (verdict != kAccepted) return verdict;

    const int distance = s.vertical ? s.delta_0 : ((x + s.delta_0) / 8 - x / 8) * 8;
    *slope = static_cast<double>(-match.shift) / distance;
    const int middle = (up + down + 1) / 2;
    const int toward = s.vertical ? -match.shift : match.shift;
    *limits = {std::max(up + toward, middle), std::max(down - toward, middle)};
    return std::abs(match.shift) <= kSmallShift ? kAcceptedSmall : kAccepted;
}

int measure_skew(const Run& s, int x, int distance, int pre_shift, const ShiftLimits& limits,
                 const Profile* first, const Profile* second, double* slope, int ratio) {
    const int n = s.entries();
    const Match match = correlation(first, second, n, s.range, limits.low, limits.high);
    const int verdict = judge(match, first, second, n, s.range, ratio);
    if (verdict != kAccepted) return verdict;

    const int apart = s.vertical ? distance : ((x + distance) / 8 - x / 8) * 8;
    *slope = static_cast<double>(-(match.shift + pre_shift)) / apart;
    const bool near = distance == s.delta_1 || distance == s.delta_0;
    return std::abs(match.shift) <= kSmallShift && near ? kAcceptedSmall : kAccepted;
}

}  // namespace nuv::skew
