// Which circles the arcs of an outline lie on.
//
// Arcs of one circle agree on its centre, so they are grouped by theirs. A group gives a centre and
// a radius, and the map must then show ink running around them: edges of black are followed in each
// quarter of the ring, and together must be at least as long as the radius.
#include "layout/blocks/circles.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

double square_distance(const Point& a, const Point& b) {
    return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}

// ---- groups of points

constexpr int kNoGroup = -1;
constexpr int kMostPoints = kMostArcs * (kMostArcs - 1) / 2;  // crossings of all pairs

/// Points that lie close together, each group around the mean of its members.
class Clusters {
  public:
    /// `reach` is the square of the distance from which on a point begins a group of its own.
    Clusters(const Point* points, int count, double reach) : points_(points), points_count_(count) {
        for (int i = 0; i < count; i++) {
            int g = nearest(points[i], reach);
            if (g == kNoGroup) {
                g = count_++;
                size[g] = 0;
                centre[g] = {0, 0};
            }
            group_of[i] = g;
            const int n = ++size[g];
            centre[g].x += (points[i].x - centre[g].x) / n;
            centre[g].y += (points[i].y - centre[g].y) / n;
        }
    }

    int count() const { return count_; }
    /// The first of the largest groups, and the last one if there are several.
    int largest(int* tie) const {
        const int first = static_cast<int>(std::max_element(size, size + count_) - size);
        *tie = kNoGroup;
        for (int g = first + 1; g < count_; g++)
            if (size[g] == size[first]) *tie = g;
        return first;
    }
    /// The mean square of its members' distances from the centre.
    double spread(int g) const {
        double sum = 0;
        for (int i = 0; i < points_count_; i++)
            if (group_of[i] == g) sum += square_distance(points_[i], centre[g]);
        return sum / size[g];
    }

    Point centre[kMostPoints];
    int size[kMostPoints], group_of[kMostPoints];

  private:
    int nearest(const Point& point, double reach) const {
        int group = kNoGroup, least = 9999;
        for (int g = 0; g < count_; g++) {
            const double distance = square_distance(point, centre[g]);
            if (distance >= least) continue;  // it may be too large for an integer
            const int whole = static_cast<int>(distance);
            if (whole >= reach || whole >= least) continue;
            least = whole;
            group = g;
        }
        return group;
    }

    const Point* points_;
    int points_count_;
    int count_ = 0;
};

// ---- centre and radius

struct Circle {
    Point centre;
    double radius;
};

template <class Include>
Circle mean_circle(const Arc* arcs, int count, Include include) {
    Circle mean = {};
    int n = 0;
    for (int i = 0; i < count; i++) {
        if (!include(i)) continue;
        mean.centre.x += arcs[i].centre.x;
        mean.centre.y += arcs[i].centre.y;
        mean.radius += arcs[i].radius;
        n++;
    }
    return {{mean.centre.x / n, mean.centre.y / n}, mean.radius / n};
}

/// The circle on which most of the arcs agree, if some do.
bool get_cpclust(const Arc* arcs, int count, Circle& circle) {
    if (count < 2) return false;
    Point centres[kMostArcs];
    for (int i = 0; i < count; i++)
        centres[i] = arcs[i].centre;
    const double reach = 1 + circle.radius / 10;
    const Clusters clusters(centres, count, std::max(10.0, reach * reach));
    int tie;
    const int g = clusters.largest(&tie);
    if (clusters.size[g] < 2 || tie != kNoGroup) return false;
    circle = mean_circle(arcs, count, [&](int i) { return clusters.group_of[i] == g; });
    return true;
}

/// Where the bisectors of two arcs cross; false when they are parallel.
bool cross_rline(const Arc& a, const Arc& b, Point* point) {
    const bool a_rows = along_rows(a.side), b_rows = along_rows(b.side);
    const double ka = a.slope, ca = a.offset, kb = b.slope, cb = b.offset;
    const double d = a_rows == b_rows ? ka - kb : 1 - ka * kb;
    if (d == 0) return false;
    if (a_rows == b_rows) {
        const double along = (cb - ca) / d, across = (ka * cb - ca * kb) / d;
        *point = a_rows ? Point{along, across} : Point{across, along};
    } else {
        const double first = (cb + kb * ca) / d, second = (ca + ka * cb) / d;
        *point = a_rows ? Point{first, second} : Point{second, first};
    }
    return true;
}

/// The circle around the place where most of the bisectors cross.
bool get_crspoint(const Arc* arcs, int count, Circle& circle) {
    Point crossings[kMostPoints];
    int n = 0;
    for (int i = 0; i < count; i++)
        for (int j = i + 1; j < count; j++)
            n += cross_rline(arcs[i], arcs[j], &crossings[n]);
    if (n == 0) return false;

    constexpr double kReach = 121.0;
    const Clusters clusters(crossings, n, kReach);
    int tie;
    int g = clusters.largest(&tie);
    if (tie != kNoGroup && clusters.spread(tie) < clusters.spread(g)) g = tie;
    circle = {clusters.centre[g], 0};
    for (int i = 0; i < count; i++)
        circle.radius += std::sqrt(square_distance(arcs[i].mid, circle.centre)) / count;
    return true;
}

// ---- the ring

struct Ring {
    double inner, outer;
};

/// The ring that the arcs run in. Those far from the circle don't count.
Ring rminmax(const Arc* arcs, int count, const Circle& circle) {
    const double r = circle.radius;
    constexpr double kSmall = 18;
    const double nearest = r < kSmall ? 0.5 * r : 0.66 * r, farthest = r < kSmall ? 2 * r : 1.5 * r;
    Ring ring = {r, r};
    for (int i = 0; i < count; i++) {
        const double distance = std::sqrt(square_distance(arcs[i].mid, circle.centre));
        if (distance < nearest || distance > farthest) continue;
        ring.inner = std::min(ring.inner, distance);
        ring.outer = std::max(ring.outer, distance);
    }
    constexpr double kWidest = 10;
    return {std::max(ring.inner * 0.9, r - kWidest), std::min(ring.outer * 1.15, r + kWidest)};
}

// Codes that tracing left on the map. Black begins (left edge) or ends (right edge) at the pixel,
// or at the white one beside it.
bool is_both(uint8_t code) {
    return code == kRunBoth || code == (kRunBoth | kBlack);
}
bool is_leftedge(uint8_t code) {
    return code == kRunEnd || code == (kRunStart | kBlack) || code == (kLongRun | kBlack) ||
           is_both(code);
}
bool is_rightedge(uint8_t code) {
    return code == (kRunEnd | kBlack) || code == kRunStart || code == kLongRun || is_both(code);
}
bool vertical_edge(uint8_t code) {
    return code == kRunEnd || code == (kRunEnd | kBlack) || code == kRunStart ||
           code == (kRunStart | kBlack) || code == kLongRun || is_both(code);
}

/// Half the width of a circle at a height.
int half_width(double radius, double dy) {
    const double square = radius * radius - dy * dy;
    return square > 0 ? static_cast<int>(std::sqrt(square)) : 0;
}

/// Follows the ink around a centre.
class RingTest {
  public:
    RingTest(const Point& centre, const Ring& ring)
        : x_(static_cast<int>(centre.x)),
          y_(static_cast<int>(centre.y)),
          centre_(centre),
          ring_(ring),
          shortest_(std::min(8, static_cast<int>(ring.outer / 3))),
          top_(std::max(0, static_cast<int>(centre.y - ring.outer))),
          bottom_(std::min(map_.height - 1, static_cast<int>(centre.y + ring.outer))) {}

    /// The length of all edges in the ring.
    int doughnut() {
        int length = 0;
        for (const int inwards : {1, -1}) {
            inwards_ = inwards;
            lay_bounds();
            length += quarter(-1) + quarter(1);
        }
        return length;
    }

  private:
    struct Pixel {
        int x, y;
    };

    /// The columns between which each row of the half is searched.
    void lay_bounds() {
        const auto column = [this](int distance) {
            return static_cast<int16_t>(std::clamp(x_ - inwards_ * distance, 0, map_.width - 1));
        };
        for (int y = top_; y <= bottom_; y++) {
            outer_[y] = column(half_width(ring_.outer, centre_.y - y));
            inner_[y] = column(half_width(ring_.inner, centre_.y - y));
        }
    }

    bool is_edge(int x, int y) const {
        return inwards_ > 0 ? is_leftedge(map_.rows[y][x]) : is_rightedge(map_.rows[y][x]);
    }
    bool outside_inner(int x, int y) const { return (inner_[y] - x) * inwards_ > 0; }

    /// A quarter is searched from the height of the centre up (-1) or down (1). Near the centre's
    /// height the ring runs upright, at its end level, and between them slanted.
    int quarter(int away) {
        const auto height = [&](double share) {
            return std::clamp(y_ + away * static_cast<int>(share * ring_.outer), 0,
                              map_.height - 1);
        };
        away_ = away;
        limit_ = height(1.0);
        // Measured from the upper end, as rows begin at their upper edges.
        upright_end_ = height(away < 0 ? 1.0 - 0.6 : 0.25);
        level_begin_ = height(away < 0 ? 1.0 - 0.25 : 0.6);

        int length = 0;
        for (int y = away < 0 ? height(0) - 1 : height(0); (limit_ - y) * away >= 0; y += away) {
            int x = outer_[y];
            while ((inner_[y] - x) * inwards_ >= 0 && !is_edge(x, y))
                x += inwards_;
            if ((inner_[y] - x) * inwards_ >= 0) length += trace({x, y}, &y);
        }
        return length;
    }

    /// Follows an edge inwards and away from the centre's height. Answers its length if it counts.
    int trace(const Pixel& start, int* last_row) const {
        int length = 1;
        Pixel at = start;
        for (bool more = true; more;) {
            const Pixel from = at;
            const int moves = search_smallvec(&at);
            if (!runs_along(from, at)) break;
            length += moves;
            more = moves == kStep;
        }
        *last_row = at.y;
        const bool counts =
            length > shortest_ && (at.x - start.x) * inwards_ > 0 && (at.y - start.y) * away_ > 0;
        return counts ? length : 0;
    }

    bool runs_along(const Pixel& from, const Pixel& to) const {
        const int dx = std::abs(to.x - from.x), dy = std::abs(to.y - from.y);
        const bool upright = away_ < 0 ? from.y >= upright_end_ : from.y < upright_end_;
        const bool level = away_ < 0 ? from.y < level_begin_ : from.y >= level_begin_;
        if (level) return dx >= dy;
        if (upright) return dy >= dx;
        return dx > 0 && dy > 0;
    }

    /// Moves up to three pixels along an edge; how many.
    int search_smallvec(Pixel* at) const {
        int moves = 0;
        for (; moves < kStep; moves++) {
            auto& [x, y] = *at;
            const int next_row = y + away_, next_column = x + inwards_;
            if ((limit_ - y) * away_ < 0) break;
            const bool has_row = next_row >= top_ && next_row <= bottom_;
            const bool has_column = next_column >= 0 && next_column < map_.width;
            if ((limit_ - y) * away_ > 0 && has_row && is_edge(x, next_row)) {
                y = next_row;
            } else if (has_row && has_column && outside_inner(x, next_row) &&
                       is_edge(next_column, next_row)) {
                x = next_column;
                y = next_row;
            } else if (has_column && outside_inner(x, y) &&
                       vertical_edge(map_.rows[y][next_column])) {
                x = next_column;
            } else {
                break;
            }
        }
        return moves;
    }

    static constexpr int kStep = 3;

    const ReducedMap& map_ = settings.reduce_image;
    int16_t* const outer_ = settings.pub_list1;
    int16_t* const inner_ = settings.pub_list2;
    int x_, y_;
    Point centre_;
    Ring ring_;
    int shortest_;
    int top_, bottom_;
    int inwards_ = 1, away_ = 1;
    int limit_ = 0, upright_end_ = 0, level_begin_ = 0;
};

// ---- circles

void record_circle(RectBlock* block, const Circle& circle, int score) {
    const Settings& s = settings;
    const int x = static_cast<int>(circle.centre.x), y = static_cast<int>(circle.centre.y);
    RectBlock* record = new_rectblock(block);
    record->flags |= kCircle;
    record->circle_x = static_cast<int16_t>((s.h1_table[x] + s.h2_table[x]) / 2);
    record->circle_y = static_cast<int16_t>((s.v1_table[y] + s.v2_table[y]) / 2);
    record->circle_r =
        static_cast<int16_t>(s.HSCALE_RATIO * static_cast<int>(circle.radius) + s.HSCALE_RATIO / 2);
    record->circle_score = static_cast<int16_t>(score);
}

/// The score of the circle that a group of arcs lies on, if there is one.
int eval_qcircle(RectBlock* block, const Arc* arcs, int count, double mean_radius) {
    Circle circle = {{}, mean_radius};
    if (!get_cpclust(arcs, count, circle) && !get_crspoint(arcs, count, circle))
        circle = mean_circle(arcs, count, [](int) { return true; });

    constexpr double kSmallest = 7.5, kLargest = 75.0;
    const ReducedMap& map = settings.reduce_image;
    const auto [x, y] = circle.centre;
    if (!(x > -1 && x < map.width && y > -1 && y < map.height)) return 0;
    if (!(circle.radius > kSmallest && circle.radius < kLargest)) return 0;

    const int length = RingTest(circle.centre, rminmax(arcs, count, circle)).doughnut();
    const int score = 100 * length / static_cast<int>(circle.radius);
    if (score < 100) return 0;
    record_circle(block, circle, score);
    return score;
}

/// From places in the profile to coordinates of the map.
void qfix_offset(const RectBlock* block, Arc* arc) {
    const bool rows = along_rows(arc->side);
    const int origin = rows ? block->y0 : block->x0;
    for (Point* p : {&arc->centre, &arc->mid, &arc->end_a, &arc->end_b}) {
        p->y += origin;
        if (!rows) std::swap(p->x, p->y);
    }
    // The bisector runs through the centre.
    arc->offset += origin;
}

/// Drops arcs that are short beside others on the same small circle; the number left.
int drop_short_arcs(Arc* arcs, int count, double mean_radius) {
    const auto span = [](const Arc& a) { return static_cast<int>(a.end_b.y - a.end_a.y); };
    int longest = 0;
    for (int i = 0; i < count; i++)
        longest = std::max(longest, span(arcs[i]));
    if (count <= 2 || static_cast<int>(mean_radius) >= longest) return count;
    return static_cast<int>(
        std::remove_if(arcs, arcs + count, [&](const Arc& a) { return span(a) < longest / 4; }) -
        arcs);
}

}  // namespace

int take_circles(RectBlock* block, Arc* arcs, int count, int* best_score) {
    *best_score = 0;
    double mean_radius = 0;
    for (int i = 0; i < count; i++)
        mean_radius += arcs[i].radius / count;
    count = drop_short_arcs(arcs, count, mean_radius);
    if (count == 0) return 0;

    Point centres[kMostArcs];
    for (int i = 0; i < count; i++) {
        qfix_offset(block, &arcs[i]);
        centres[i] = arcs[i].centre;
    }
    constexpr double kReach = 360.0;
    Clusters clusters(centres, count, kReach);
    const int least = clusters.count() == count ? 1 : 2;
    for (int circles = 0;;) {
        int tie;
        const int g = clusters.largest(&tie);
        if (clusters.size[g] < least) return circles;
        Arc members[kMostArcs];
        int n = 0;
        for (int i = 0; i < count; i++)
            if (clusters.group_of[i] == g) members[n++] = arcs[i];
        clusters.size[g] = 0;
        const int score = eval_qcircle(block, members, n, mean_radius);
        circles += score > 0;
        *best_score = std::max(*best_score, score);
    }
}

}  // namespace nuv::layout
