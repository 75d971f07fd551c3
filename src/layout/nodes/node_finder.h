// Finding the nodes that meet an area, among very many.
//
// On a page full of specks thousands of nodes are compared with one another, and their records lie
// far apart in memory. Here copies of their rectangles lie side by side, and eight are compared at
// once. Whoever moves a node or takes it away says so.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <vector>

#include "common/lanes.h"
#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// An area that every node meets.
inline constexpr Rect kAnywhere{INT16_MIN + 1, INT16_MAX - 1, INT16_MIN + 1, INT16_MAX - 1};

template <class T>
class NodeFinder {
  public:
    NodeFinder() = default;
    /// The nodes of a list, in its order.
    explicit NodeFinder(T* head) { load(head); }

    void load(T* head) {
        nodes_.clear();
        groups_.clear();
        for (T* node = head; node != nullptr; node = node->next)
            add(node);
    }
    void add(T* node) {
        if (nodes_.size() % kLanes == 0) {
            groups_.emplace_back();
            for (int i = 0; i < kLanes; i++)
                place(count() + i, kNowhere);
        }
        nodes_.push_back(node);
        moved(count() - 1);
    }

    int count() const { return static_cast<int>(nodes_.size()); }
    /// Null where one was dropped.
    T* operator[](int i) const { return nodes_[static_cast<size_t>(i)]; }

    int place_of(const T* node) const {
        return static_cast<int>(std::find(nodes_.begin(), nodes_.end(), node) - nodes_.begin());
    }

    /// After a merge within the list.
    void merged(const T* into, const T* from) {
        drop(place_of(from));
        moved(place_of(into));
    }

    void moved(int i) { place(i, *(*this)[i]); }
    void drop(int i) {
        place(i, kNowhere);
        nodes_[static_cast<size_t>(i)] = nullptr;
    }

    /// The first node from `i` on that meets the area; count() when there is none.
    int meeting(const Rect& area, int i) const {
        return first(i, [&](const Group& g) { return meets(g, area); });
    }
    /// The same, but stops at a node that begins below the area, wherever its columns lie.
    int meeting_or_below(const Rect& area, int i) const {
        return first(i, [&](const Group& g) { return meets(g, area) | (g.y0 > area.y1); });
    }

  private:
    static constexpr int kLanes = 8;
    struct Group {
        I16x8 x0, x1, y0, y1;
    };
    /// Meets no area, and lies below none.
    static constexpr Rect kNowhere{INT16_MAX, INT16_MIN, INT16_MIN, INT16_MIN};

    static I16x8 meets(const Group& g, const Rect& area) {
        return (g.x0 <= area.x1) & (g.x1 >= area.x0) & (g.y0 <= area.y1) & (g.y1 >= area.y0);
    }

    void place(int i, const Rect& r) {
        Group& group = groups_[static_cast<size_t>(i / kLanes)];
        const int lane = i % kLanes;
        group.x0[lane] = r.x0;
        group.x1[lane] = r.x1;
        group.y0[lane] = r.y0;
        group.y1[lane] = r.y1;
    }

    template <class Test>
    int first(int i, Test test) const {
        uint32_t wanted = ~0U << i % kLanes;  // in the first group only those from i on
        for (size_t g = static_cast<size_t>(i / kLanes); g < groups_.size(); g++, wanted = ~0U) {
            const uint32_t found = nonzero_lanes(test(groups_[g]), I16x8{}) & wanted;
            if (found != 0) return static_cast<int>(g) * kLanes + std::countr_zero(found);
        }
        return count();
    }

    std::vector<T*> nodes_;
    std::vector<Group> groups_;
};

}  // namespace nuv::layout
