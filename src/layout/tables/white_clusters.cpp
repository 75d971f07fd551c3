// Groups of white areas that may be the cells of one table.
//
// Each white area begins as a cluster of its own. Clusters that touch or line up merge until none
// are near each other. Each then gets the region in which its table may lie, clear of the others.
#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "layout/nodes/geometry.h"
#include "layout/nodes/settings.h"
#include "layout/tables/white_tables.h"

namespace nuv::layout {
namespace {

/// Merges the cluster behind `before` into the head.
void merge_next(WhiteCluster* head, WhiteCluster* before) {
    // The merged cluster leaves the cluster list but lives on as a member of the head, followed by
    // its own members. Each cluster's last_member must therefore be set beforehand, to the cluster
    // itself while it is alone. Only clusters behind the head are taken out, so the first one
    // stays valid for the callers.
    WhiteCluster* merged = before->next_cluster;
    compare_rect(merged->box, head->box);
    before->next_cluster = merged->next_cluster;
    head->last_member->next_member = merged;
    head->last_member = merged->last_member;
}

/// Whether what two boxes share on an axis covers most of both.
bool aligned(const Axis& axis, const Rect& a, const Rect& b) {
    constexpr int kMost = 80;
    const int shared =
        std::min(a.*axis.last, b.*axis.last) - std::max(a.*axis.first, b.*axis.first) + 1;
    // Both lengths are tested, so a short box beside a long one fails: sharing 100 of 100 and 100
    // of 130 pixels is 100 and 76 percent, which isn't enough.
    return 100 * shared > kMost * axis.length(a) && 100 * shared > kMost * axis.length(b);
}

/// Whether two clusters of cells stand next to each other, with the same edges along the axis.
bool in_line(const Axis& axis, const Axis& across, const Rect& a, const Rect& b, int gap,
             int tolerance) {
    // The length limit is MAXFONT_VRI on either axis. Both edges must agree, each by less than the
    // tolerance, so equal length alone doesn't suffice.
    return std::max(axis.length(a), axis.length(b)) < settings.MAXFONT_VRI &&
           across.distance(a, b) < gap && std::abs(a.*axis.first - b.*axis.first) < tolerance &&
           std::abs(a.*axis.last - b.*axis.last) < tolerance;
}

int16_t beside(int position, int distance) {
    return static_cast<int16_t>(position + distance);
}

/// Ends the region two pixels short of a neighbour on the axis.
void stop_before(const Axis& axis, const Rect& neighbour, const Rect& box, Rect& region) {
    constexpr int kDistance = 2;
    const int low = neighbour.*axis.first, high = neighbour.*axis.last;
    // A neighbour ending at 50 moves the region's start to 52 if the box starts at 53 or later; a
    // closer one leaves it alone. The second test only lets the region shrink, so the nearest
    // neighbour wins in whatever order they come.
    if (high + kDistance < box.*axis.first && region.*axis.first < high)
        region.*axis.first = beside(high, kDistance);
    if (box.*axis.last < low - kDistance && low < region.*axis.last)
        region.*axis.last = beside(low, -kDistance);
}

/// Ends the region at a table that lies before or behind the cluster on the axis.
void stop_at_table(const Axis& axis, const Rect& table, const Rect& box, Rect& region) {
    const int low = table.*axis.first, high = table.*axis.last;
    // Unlike stop_before(), this needs no gap and leaves no distance: a table ending at 50 puts
    // the region's start at 51, even when the cluster starts there too.
    if (region.*axis.first <= high && high < box.*axis.first) region.*axis.first = beside(high, 1);
    if (low <= region.*axis.last && box.*axis.last < low) region.*axis.last = beside(low, -1);
}

}  // namespace

bool cond_near_white(const Rect& cluster, const Rect& other) {
    constexpr int kNearest = 3;
    // The boxes may lie a line's thickness apart, but at least 3 pixels where lines are thinner.
    // With dx at 3, a box ending at 97 is near one that starts at 100.
    const int dx = std::max(kNearest, settings.HSPOINTI);
    const int dy = std::max(kNearest, settings.VSPOINTI);
    return other.x1 + dx >= cluster.x0 && cluster.x1 >= other.x0 - dx &&
           other.y1 + dy >= cluster.y0 && cluster.y1 >= other.y0 - dy;
}

bool cond_near_white2(const Rect& cluster, const Rect& other) {
    const bool columns = kColumns.meet(cluster, other), rows = kRows.meet(cluster, other);
    if (columns && rows) return true;
    // Boxes that overlap on one axis only must be close on the other and nearly equal in extent on
    // the shared one. Boxes that meet on neither axis, standing diagonally, are never near.
    if (columns)
        return kRows.distance(cluster, other) <= 2 * settings.VSPOINTI &&
               aligned(kColumns, cluster, other);
    return rows && kColumns.distance(cluster, other) <= 2 * settings.HSPOINTI &&
           aligned(kRows, cluster, other);
}

bool cluster_white(const RectBlock* block, WhiteCluster* first, NearWhite near) {
    const bool small =
        block->width < settings.MAXFONT_HRI / 2 && block->height < settings.MAXFONT_VRI / 2;
    if (spec_mode(Stage::kSingleCells) && small) return false;
    // A merge enlarges the head's box, which may bring it near clusters it has already passed, so
    // passes repeat until one changes nothing. Each merge removes a cluster, so this ends.
    for (bool merged = true; merged;) {
        merged = false;
        for (WhiteCluster* head = first; head != nullptr; head = head->next_cluster)
            for (WhiteCluster* before = head; before->next_cluster != nullptr;) {
                if (near(head->box, before->next_cluster->box)) {
                    // `before` stays where it is, because a cluster not yet tested now stands
                    // behind it.
                    merge_next(head, before);
                    merged = true;
                } else {
                    before = before->next_cluster;
                }
            }
    }
    // True while at least two clusters remain.
    return first->next_cluster != nullptr;
}

void reconnect_white(WhiteCluster* first) {
    const auto near = [](const Rect& a, const Rect& b) {
        return in_line(kRows, kColumns, a, b, settings.HSFONT2, settings.VSPOINTI) ||
               in_line(kColumns, kRows, a, b, settings.VSFONT2, settings.HSPOINTI);
    };
    const auto merge_one = [&] {
        for (WhiteCluster* head = first; head != nullptr; head = head->next_cluster)
            for (WhiteCluster* before = head; before->next_cluster != nullptr;
                 before = before->next_cluster)
                if (near(head->box, before->next_cluster->box)) {
                    // The search starts over after each merge: the head's edges have moved, so
                    // pairs that were in line may not be any more, and others may have become so.
                    merge_next(head, before);
                    return true;
                }
        return false;
    };
    while (merge_one()) {
    }
}

bool valid_size(const Rect& box) {
    const Settings& s = settings;
    const bool single = spec_mode(Stage::kSingleCells);
    // Both height and width must reach their limit; which limits apply depends on the stage.
    return kRows.length(box) >= (single ? s.VSFONT : s.VSFONT2) &&
           kColumns.length(box) >= (single ? s.HSFONT : s.HSFONT2);
}

void set_expandable_region(WhiteCluster* head, const WhiteCluster* first, const RectBlock* block) {
    // The region is reset to the whole block, so cuts made by update_expandable_region() are lost
    // if this runs after it.
    head->region = *block;
    for (const WhiteCluster* other = first; other != nullptr; other = other->next_cluster) {
        if (other == head || !other->live) continue;
        // A neighbour above or below limits the rows, one to the left or right the columns. One
        // that stands diagonally limits neither, so regions of different clusters can still
        // overlap.
        if (kColumns.meet(head->box, other->box))
            stop_before(kRows, other->box, head->box, head->region);
        else if (kRows.meet(head->box, other->box))
            stop_before(kColumns, other->box, head->box, head->region);
    }
}

void update_expandable_region(const RectBlock* table, WhiteCluster* from) {
    for (WhiteCluster* head = from; head != nullptr; head = head->next_cluster) {
        // The region is tested here, not the cells' box, so a table diagonal to the cells also
        // cuts it. The second test sees the region as the first left it: if the cut in rows
        // already cleared the table, the columns keep their full width.
        if (kColumns.meet(head->region, *table))
            stop_at_table(kRows, *table, head->box, head->region);
        if (kRows.meet(head->region, *table))
            stop_at_table(kColumns, *table, head->box, head->region);
    }
}

bool chk_big_frame(const RectBlock* block) {
    const Settings& s = settings;
    const ErectRect& page = *s.firstblock;
    const auto big = [&](const ErectRect& r) {
        // Three quarters of the page in one direction are enough, but both directions must reach
        // twice the largest font size.
        return (4 * r.width >= 3 * page.width || 4 * r.height >= 3 * page.height) &&
               r.width >= 2 * s.MAXFONT_HRI && r.height >= 2 * s.MAXFONT_VRI;
    };
    if (!big(*block)) return false;
    ErectRect box{};
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        compare_erect(*w, box);
    if (!big(box)) return false;

    // One area fills the box, and all others are small.
    const int wide = std::max(box.width / 10, s.HSFONT);
    // In a box 1000 pixels high, an area counts as sizeable above 100 pixels, or above VSFONT if
    // that is larger.
    const int high = std::max(box.height / 10, s.VSFONT);
    int filling = 0, sizeable = 0;
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next) {
        filling += 10 * w->width > 9 * box.width && 10 * w->height > 9 * box.height;
        sizeable += w->width > wide || w->height > high;
    }
    // The filling area is normally sizeable itself, so the second test leaves no room for another
    // sizeable one.
    return filling == 1 && sizeable <= 1;
}

}  // namespace nuv::layout
