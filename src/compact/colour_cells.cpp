#include "compact/colour_cells.h"

#include <algorithm>
#include <cstdlib>

namespace nuv {
namespace {

constexpr int kLevel = 65536;                 // one level of y, cr and cb
constexpr int kCertainHue = 10 * kLevel - 1;  // chroma above it has a sign that counts
constexpr uint64_t kMostPixels = 0xFFFFFF;    // counts of larger pages are scaled down

// ---- Colours of a cell.

struct Mean {
    int r, g, b;
};

Mean mean_of(const ColourCell& c) {
    return {static_cast<int>(c.r / c.count), static_cast<int>(c.g / c.count),
            static_cast<int>(c.b / c.count)};
}

int chroma_red(Mean m) {
    return 32768 * m.r - 27439 * m.g - 5328 * m.b;
}
int chroma_blue(Mean m) {
    return -11058 * m.r - 21709 * m.g + 32768 * m.b;
}

/// Luminance and chroma only. The stored mean, in which the group is painted, stays that of the
/// colour the group began with.
void updateCol(ColourCell& c) {
    const Mean m = mean_of(c);
    c.y = 19595 * m.r + 38469 * m.g + 7471 * m.b;
    c.cr = chroma_red(m);
    c.cb = chroma_blue(m);
}

void updateColAll(ColourCell& c) {
    const Mean m = mean_of(c);
    c.mean_r = m.r, c.mean_g = m.g, c.mean_b = m.b;
    updateCol(c);
}

/// Brings the counts to 24 bits. The sums shrink with the counts, so that the means stay.
void scale_counts(ColInfo& info, uint64_t pixels) {
    uint64_t scale = 1;
    while (pixels / scale > kMostPixels)
        scale *= 2;
    if (scale == 1) return;
    for (ColourCell& c : info.cells) {
        if (c.count == 0) continue;
        const uint64_t count = c.count / scale;
        // At most 255 * 65535^2 * (2^24 - 1), which is below 2^64.
        for (uint64_t* sum : {&c.r, &c.g, &c.b})
            *sum = *sum * count / c.count;
        c.count = count;
    }
}

/// Each cell with pixels becomes a group.
void begin_groups(ColInfo& info) {
    info.groups.clear();
    for (int i = 0; i < kColourCells; ++i) {
        info.cells[i].group = info.cells[i].count ? i : -1;
        if (info.cells[i].count) info.groups.push_back(i);
    }
}

// ---- Merging.

/// Full and absent channels count more: those cells hold ink, paper and clear colours.
uint64_t weighted_size(const ColInfo& info, int cell) {
    int weight = 9;
    for (const int shift : {0, 2, 4}) {
        const int level = cell >> shift & 3;
        weight += level == 0 || level == 3;
    }
    return info.cells[cell].count * weight;
}

void combcol(ColInfo& info, int target, int absorbed) {
    ColourCell& t = info.cells[target];
    ColourCell& a = info.cells[absorbed];
    t.first_row = std::min(t.first_row, a.first_row);
    t.last_row = std::max(t.last_row, a.last_row);
    t.left = std::min(t.left, a.left);
    t.right = std::max(t.right, a.right);
    t.count += a.count;
    t.r += a.r, t.g += a.g, t.b += a.b;
    a.count = 0;
    for (ColourCell& c : info.cells)
        if (c.group == absorbed) c.group = target;
}

/// Each group in order takes in those behind it, from the last, that `joins` its colour so far.
template <typename Joins>
void absorb_later(ColInfo& info, Joins joins) {
    std::vector<int>& groups = info.groups;
    for (size_t i = 0; i < groups.size(); ++i) {
        ColourCell& taker = info.cells[groups[i]];
        bool grown = false;
        for (size_t k = groups.size() - 1; k > i; --k) {
            if (!joins(taker, info.cells[groups[k]])) continue;
            combcol(info, groups[i], groups[k]);
            groups.erase(groups.begin() + static_cast<std::ptrdiff_t>(k));
            grown = true;
        }
        if (grown) updateColAll(taker);
    }
}

/// Each group from the last joins the first one before it that `joins` allows.
template <typename Joins>
void join_earlier(ColInfo& info, Joins joins) {
    std::vector<int>& groups = info.groups;
    for (size_t i = groups.size(); i-- > 1;) {
        for (size_t k = 0; k < i; ++k) {
            if (!joins(info.cells[groups[i]], info.cells[groups[k]])) continue;
            combcol(info, groups[k], groups[i]);
            updateCol(info.cells[groups[k]]);
            groups.erase(groups.begin() + static_cast<std::ptrdiff_t>(i));
            break;
        }
    }
}

bool opposite(int a, int b, int least_a = kCertainHue) {
    return std::abs(a) > least_a && std::abs(b) > kCertainHue && (a < 0) != (b < 0);
}
bool opposite_hues(const ColourCell& a, const ColourCell& b) {
    return opposite(a.cr, b.cr) || opposite(a.cb, b.cb);
}

/// Limits of a merge step, in levels.
struct Near {
    int y, cr, cb;
    bool operator()(const ColourCell& a, const ColourCell& b) const {
        return std::abs(a.y - b.y) < y * kLevel && std::abs(a.cr - b.cr) < cr * kLevel &&
               std::abs(a.cb - b.cb) < cb * kLevel;
    }
};

/// Class of a mean colour: 1 to 3 red, blue, green; 4 to 6 two channels high: green and blue, red
/// and green, red and blue; 7 dark neutral, 8 light neutral, 0 none of these.
int colour_class(const ColourCell& c) {
    struct Hues {
        int one_high, two_high;
    } hues;
    const int r = c.mean_r, g = c.mean_g, b = c.mean_b;
    const int high = std::max({r, g, b}), low = std::min({r, g, b});
    const int middle = r + g + b - high - low;
    int near = 11, far = 27;
    if (r >= g && g >= b) {
        hues = {1, 5};
    } else if (r >= b && b >= g) {
        hues = {1, 6};
    } else if (g >= b && b >= r) {
        hues = {3, 4};
    } else if (g >= r && r >= b) {
        hues = {3, 5};
    } else if (b >= r && r >= g) {
        hues = {2, 6};
    } else {
        hues = {2, 4};
        near = 29, far = 9;  // of the second test
    }
    if (high - middle > 27 && middle - low < 11) return hues.one_high;
    if (high - middle < near && middle - low > far) return hues.two_high;
    if (high - low > 10) return 0;
    return high > 189 ? 8 : high <= 65 ? 7 : 0;
}

void an_col(ColInfo& info) {
    for (const int i : info.groups)
        info.cells[i].colour_class = colour_class(info.cells[i]);
}

/// Many groups, or few among them that hold ink, paper or a clear colour.
bool check_col(const ColInfo& info) {
    constexpr uint64_t kCorners = 1ULL << 0 | 1ULL << 3 | 1ULL << 12 | 1ULL << 15 | 1ULL << 48 |
                                  1ULL << 51 | 1ULL << 60 | 1ULL << 63;
    const auto corners = std::count_if(info.groups.begin(), info.groups.end(),
                                       [](int i) { return kCorners >> i & 1; });
    return info.groups.size() > 8 || 4 * static_cast<size_t>(corners) < info.groups.size();
}

/// Merges what is all but the same colour.
void combCol1(ColInfo& info) {
    constexpr double kLimit = 300.0 * kLevel;
    absorb_later(info, [](const ColourCell& a, const ColourCell& b) {
        const double y = a.y - b.y, cr = a.cr - b.cr, cb = a.cb - b.cb;
        return y * y + cr * cr + cb * cb < kLimit;
    });
    an_col(info);
    sort_colinfo(info);
}

void combCol(ColInfo& info, Near near) {
    absorb_later(info, [near](const ColourCell& a, const ColourCell& b) {
        return near(a, b) && !opposite_hues(a, b);
    });
    sort_colinfo(info);
}

/// Keeps the classes apart.
void combColY(ColInfo& info, Near near) {
    join_earlier(info, [near](const ColourCell& a, const ColourCell& into) {
        return (a.colour_class == 0 || a.colour_class == into.colour_class) && near(a, into) &&
               !opposite_hues(a, into);
    });
    sort_colinfo(info);
}

/// Here the slightest blue chroma of the group that joins has a sign that counts.
void combColZ(ColInfo& info, int y, int chroma) {
    constexpr int kAnyBlue = 9;  // of 65536 to a level
    join_earlier(info, [=](const ColourCell& a, const ColourCell& into) {
        return std::abs(a.y - into.y) < y * kLevel &&
               std::abs(a.cr - into.cr) + std::abs(a.cb - into.cb) < chroma * kLevel &&
               !opposite(a.cr, into.cr) && !opposite(a.cb, into.cb, kAnyBlue);
    });
    sort_colinfo(info);
}

void combForce(ColInfo& info) {
    join_earlier(info, [](const ColourCell& a, const ColourCell& into) {
        const int off[] = {std::abs(a.mean_r - into.mean_r), std::abs(a.mean_g - into.mean_g),
                           std::abs(a.mean_b - into.mean_b)};
        const auto within = [&](int limit) {
            return std::count_if(std::begin(off), std::end(off),
                                 [limit](int d) { return d <= limit; });
        };
        return within(95) == 3 && (within(32) >= 2 || within(63) == 3);
    });
}

// ---- Steps that a level has more than the one below it.

constexpr size_t kManyGroups = 11;

void to_second_level(ColInfo& info) {
    combCol(info, {32, 16, 16});
    combCol(info, {80, 8, 8});
    combCol(info, {28, 28, 28});
    if (check_col(info)) combColY(info, {48, 28, 4});
}

void to_third_level(ColInfo& info) {
    combColZ(info, 56, 32);
    if (info.groups.size() > kManyGroups) combForce(info);
}

void keep_classes(ColInfo& info) {
    combColY(info, {32, 16, 16});
    combColY(info, {80, 8, 8});
    combColY(info, {28, 28, 28});
}

}  // namespace

void calcRGB(ColInfo& info, uint64_t pixels) {
    scale_counts(info, pixels);
    begin_groups(info);
    for (const int i : info.groups)
        updateColAll(info.cells[i]);
}

void calcGray(ColInfo& info, uint64_t pixels) {
    scale_counts(info, pixels);
    begin_groups(info);
    for (const int i : info.groups) {
        ColourCell& c = info.cells[i];
        c.mean_r = c.mean_g = c.mean_b = static_cast<int>(c.r / c.count);
        c.y = c.mean_r * kLevel;
        c.cr = c.cb = 0;
    }
}

void sort_colinfo(ColInfo& info) {
    std::stable_sort(info.groups.begin(), info.groups.end(),
                     [&](int a, int b) { return weighted_size(info, a) > weighted_size(info, b); });
}

void rpexe(ColInfo& info, uint32_t level) {
    sort_colinfo(info);
    combCol1(info);
    if (level == 0) return;
    if (level == 1) {
        combCol(info, {28, 14, 14});
        combCol(info, {64, 8, 8});
        combCol(info, {24, 24, 24});
        if (check_col(info)) combCol(info, {44, 24, 4});
        return;
    }
    keep_classes(info);
    to_second_level(info);
    if (level > 2) to_third_level(info);
}

void rpexeGray(ColInfo& info, uint32_t level) {
    sort_colinfo(info);
    combCol1(info);
    if (level == 0) return;
    if (level == 1) {
        combCol(info, {20, 14, 14});
        combCol(info, {32, 8, 8});
        return;
    }
    combColY(info, {28, 16, 16});
    combCol(info, {32, 16, 16});
}

void rpretry(ColInfo& info, uint32_t level, uint32_t next_level) {
    if (level == 0) keep_classes(info);
    if (level == 1 || (level == 0 && next_level >= 2)) to_second_level(info);
    if (level == 2 || (level < 2 && next_level >= 3)) to_third_level(info);
}

void rpretryGray(ColInfo& info, uint32_t level, uint32_t next_level) {
    if (level == 0) {
        combCol(info, {20, 14, 14});
        combCol(info, {32, 8, 8});
    }
    if (level == 1 || (level == 0 && next_level >= 2)) {
        combColY(info, {28, 16, 16});
        combCol(info, {32, 16, 16});
    }
    if (level == 2 || (level < 2 && next_level >= 3)) combCol(info, {48, 16, 16});
}

void combColX(ColInfo& info, int y, int cr, int cb) {
    const Near near{y, cr, cb};
    const auto colourfulness = [](const ColourCell& c) {
        const Mean m{c.mean_r, c.mean_g, c.mean_b};
        const int64_t red = chroma_red(m) >> 8, blue = chroma_blue(m) >> 8;
        return red * red + blue * blue;
    };
    std::vector<int>& groups = info.groups;
    for (size_t i = groups.size(); i-- > 1;) {
        int best = -1;
        for (size_t k = 0; k < i; ++k) {
            const ColourCell& c = info.cells[groups[k]];
            if (near(info.cells[groups[i]], c) &&
                (best < 0 || colourfulness(c) < colourfulness(info.cells[best])))
                best = groups[k];
        }
        if (best < 0) continue;
        combcol(info, best, groups[i]);
        updateColAll(info.cells[best]);
        groups.erase(groups.begin() + static_cast<std::ptrdiff_t>(i));
    }
}

}  // namespace nuv
