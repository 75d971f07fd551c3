// The sorters of the five levels.
//
// Each gathers children that belong together, such as a row of articles or a row of columns, sorts
// the groups by where they begin and the members of a group the other way, and numbers one group
// after the other. An entry's leaf is free until a group takes it.
#include <algorithm>
#include <climits>
#include <cstdlib>
#include <functional>

#include "layout/nodes/geometry.h"
#include "layout/order/passes.h"
#include "layout/order/picking.h"
#include "layout/order/predicates.h"
#include "layout/order/sorting.h"

namespace nuv::layout {
namespace {

using Group = WorkTable<Leaf>;

int room(std::span<const Leaf> table) {
    return static_cast<int>(table.size());
}
const Leaf& parent_of(std::span<const Leaf> table) {
    return *table[0].parent;
}

void set_free(std::span<Leaf> table) {
    for (const Leaf& entry : table)
        set_free(entry);
}
void take(const Leaf& entry, Group& group) {
    take(entry);
    group.add(entry);
}

/// Adds the free entries behind the first `from` that `joins` accepts into the group.
template <class Joins>
void gather(std::span<Leaf> table, size_t from, Group& group, Joins joins) {
    for (const Leaf& entry : table.subspan(from))
        if (is_free(entry) && joins(entry)) take(entry, group);
}

/// Whether two that share rows don't stand side by side all the same.
bool in_one_lane(const Leaf& a, const Leaf& b) {
    return ocrIsSameXY(a, b, kStacked, 30, Base::kSmaller);
}

/// The last row of the uppermost title below a node; the largest number without one.
int end_of_headline(const Leaf& node) {
    int end = node.kind == RecordKind::kTitle ? node.y1 : INT_MAX;
    for (const Leaf* child = node.head; child != nullptr; child = child->next)
        end = std::min(end, end_of_headline(*child));
    return end;
}

/// Whether a headline stands above the other column, though what follows it stands beside.
bool heads(const Leaf& column, const Leaf& other) {
    return column.leaf_class == LeafClass::kTitleColumn && column.parent->direction != kVertical &&
           end_of_headline(column) < other.y0;
}

/// A group of entry i and all behind it that share their rows with every member.
template <class Joins>
void gather_row(std::span<Leaf> table, size_t i, Group& group, Joins joins) {
    group.cut(0);
    take(table[i], group);
    gather(table, i + 1, group, [&](const Leaf& entry) {
        return std::all_of(group.begin(), group.end(), [&](const Leaf& member) {
            return ocrIsSameXY(member, entry, kSideBySide, 50, Base::kSmaller) &&
                   joins(member, entry);
        });
    });
}

/// Sorts a row across the page: in vertical writing from the right.
void sort_row(std::span<Leaf> group, bool vertical, bool exact) {
    if (vertical)
        ocrQuickSort(group, SortKey::kRight, kVertical, exact);
    else
        ocrQuickSort(group, SortKey::kLeft, kHorizontal, exact);
}

// ---- articles

bool isNearTop(const Leaf& a, const Leaf& b) {
    const int larger = std::max({a.height, b.height, int16_t{1}});
    return std::abs(a.y0 - b.y0) * 100 / larger < 11;
}

/// Sorts a row of articles across the page. Articles that stand in one column of it exchange their
/// places to be read downwards.
void sortSameTableNews(std::span<Leaf> row, int direction) {
    ocrQuickSort(row, direction == kVertical ? SortKey::kCentreFromRight : SortKey::kCentreFromLeft,
                 direction, true);
    Group stack(room(row));
    Scratch<size_t> places(room(row));
    Scratch<bool> placed(room(row));
    for (size_t i = 0; i < row.size(); i++) {
        if (placed[i]) continue;
        const Leaf first = row[i];
        stack.cut(0);
        for (size_t j = i; j < row.size(); j++) {
            if (placed[j]) continue;
            if (j != i && (!in_one_lane(first, row[j]) || isNearTop(first, row[j]))) continue;
            places[stack.size()] = j;
            placed[j] = true;
            stack.add(row[j]);
        }
        ocrQuickSort(stack, SortKey::kTop, direction, false);
        for (int k = 0; k < stack.size(); k++)
            row[places[k]] = stack[k];
    }
}

// ---- columns

/// Moves a title that another column reaches around, near the top of it, in front of that one.
void put_headlines_first(std::span<Leaf> row) {
    for (size_t i = 1; i < row.size(); i++) {
        if (!ocrIsTitle(row[i])) continue;
        const auto title = row.begin() + static_cast<std::ptrdiff_t>(i);
        const auto around = std::find_if(row.begin(), title, [&](const Leaf& column) {
            return if_bs_rect_overlap(*title, column) && title->y1 <= column.y1 &&
                   isNearTop(*title, column);
        });
        std::rotate(around, title, title + 1);
    }
}

// ---- column groups

/// Whether two column groups are read one after the other although they may not overlap much.
bool belong_to_one_row(std::span<const Leaf> table, const Leaf& member, const Leaf& entry,
                       int direction) {
    const auto overlap = [&](int percent) {
        return ocrIsSameXY(member, entry, direction, percent, Base::kSmaller);
    };
    if (overlap(50)) return true;
    if (!overlap(10)) return false;
    if (overlap(30) && ocrIsSameCwidth(member.size_value, entry.size_value, 150)) return true;
    const Leaf* next = next_in_lane(table, member, member.parent->direction);
    if (next == nullptr) return false;
    const int first_direction = table[0].direction;
    const int across = first_direction == kVertical ? kSideBySide : kStacked;
    return ocrIsThereSolid(member, *next, first_direction, 200, Across::kAll, Along::kAll) ||
           ocrIsSameXY(*next, entry, across, 1, Base::kSmaller);
}

/// Cuts a group that begins with a title back to that member.
bool titleChk(Group& group) {
    if (!starts_with_title(group)) return false;
    set_free(std::span<Leaf>(group).subspan(1));
    group.cut(1);
    return true;
}

void sortSDangInTitleDang(std::span<Leaf> table, int direction) {
    ocrQuickSort(table, SortKey::kTop, direction, true);
    Group group(room(table));
    int next = 0;
    for (size_t i = 0; i < table.size(); i++) {
        if (!is_free(table[i])) continue;
        group.cut(0);
        take(table[i], group);
        gather(table, i + 1, group, [&](const Leaf& entry) {
            return ocrIsSameXY(table[i], entry, kSideBySide, 10, Base::kSmaller);
        });
        sort_row(group, direction == kVertical, false);
        next = ocrSetLOrder(group, next);
    }
}

// ---- paragraphs

/// Keeps, behind each member, only those that stand beside it and not also before or behind it.
void prune(Group& group, int beside, int behind) {
    for (int a = 0; a < group.size(); a++) {
        int kept = a + 1;
        for (int b = a + 1; b < group.size(); b++) {
            if (!ocrIsSameXY(group[a], group[b], behind, 10, Base::kSmaller) &&
                ocrIsSameXY(group[a], group[b], beside, 1, Base::kSmaller))
                group[kept++] = group[b];
            else
                set_free(group[b]);
        }
        group.cut(kept);
    }
}

}  // namespace

void ocrSortNews(std::span<Leaf> articles) {
    const int direction = parent_of(articles).direction;
    set_free(articles);
    ocrQuickSort(articles, SortKey::kTop, direction, true);
    Group row(room(articles));
    int next = 0;
    for (size_t i = 0; i < articles.size(); i++) {
        if (!is_free(articles[i])) continue;
        gather_row(articles, i, row, [](const Leaf&, const Leaf&) { return true; });
        sortSameTableNews(row, direction);
        next = ocrSetLOrder(row, next);
    }
}

void ocrSortDangumi(std::span<Leaf> columns) {
    const Leaf& parent = parent_of(columns);
    if (parent.leaf_class == LeafClass::kTitleArticle) return;  // sorted when it was built
    set_free(columns);
    ocrQuickSort(columns, SortKey::kTop, parent.direction, true);

    Group row(room(columns));
    if (parent.leaf_class == LeafClass::kInTextTitleArticle)
        gather(columns, 0, row, [](const Leaf& column) {
            return column.leaf_class == LeafClass::kInTextTitleColumn;
        });
    int next = ocrSetLOrder(row);

    for (size_t i = 0; i < columns.size(); i++) {
        if (!is_free(columns[i])) continue;
        // Text may flow around a headline: that is read before the columns that begin below it.
        gather_row(columns, i, row, std::not_fn(heads));
        sort_row(row, parent.direction == kVertical, false);
        if (parent.direction != kVertical) put_headlines_first(row);
        next = ocrSetLOrder(row, next);
    }
}

void ocrSortSameDangumiGRP(std::span<Leaf> column_groups) {
    const Leaf& parent = parent_of(column_groups);
    const int direction = parent.direction;
    if (parent.leaf_class == LeafClass::kBodyColumn) return;  // sorted when it was built
    set_free(column_groups);
    if (parent.leaf_class == LeafClass::kTitleColumn)
        return sortSDangInTitleDang(column_groups, direction);

    sort_flow(column_groups, direction != kHorizontal, true);
    Group row(room(column_groups));
    int next = 0;
    for (size_t i = 0; i < column_groups.size();) {
        if (!is_free(column_groups[i])) {
            i++;
            continue;
        }
        row.cut(0);
        take(column_groups[i], row);
        // Twice: the later members may let in what the earlier ones could not.
        for (int pass = 0; pass < 2; pass++)
            gather(column_groups, i + 1, row, [&](const Leaf& entry) {
                return std::all_of(row.begin(), row.end(), [&](const Leaf& member) {
                    return belong_to_one_row(column_groups, member, entry, direction);
                });
            });
        sort_along_lines(row, direction != kHorizontal, false);
        i = titleChk(row) ? 0 : i + 1;  // those it let go may stand further up
        next = ocrSetLOrder(row, next);
    }
}

void ocrSortDanraku(std::span<Leaf> paragraphs) {
    const int direction = parent_of(paragraphs).direction;
    const LeafClass first_class = paragraphs[0].leaf_class;
    const bool in_table = first_class == LeafClass::kTableText;
    set_free(paragraphs);
    if (first_class == LeafClass::kFrameText)
        sort_flow(paragraphs, order_run->root->direction == kVertical, true);
    else
        sort_flow(paragraphs, !in_table && direction == kVertical, true);

    const int beside = in_table ? kHorizontal : direction;
    const int behind = in_table || direction != kVertical ? kStacked : kSideBySide;
    Group row(room(paragraphs));
    int next = 0;
    for (size_t i = 0; i < paragraphs.size(); i++) {
        if (!is_free(paragraphs[i])) continue;
        row.cut(0);
        take(paragraphs[i], row);
        gather(paragraphs, i + 1, row, [&](const Leaf& entry) {
            return ocrIsSameXY(paragraphs[i], entry, beside, 10, Base::kSmaller);
        });
        prune(row, beside, behind);
        sort_along_lines(row, beside != kSideBySide, true);
        next = ocrSetLOrder(row, next);
    }
}

void ocrSortSentence(std::span<Leaf> sentences) {
    if (sentences[0].leaf_class == LeafClass::kPageNumber)
        sort_row(sentences, order_run->root->direction == kVertical, true);
    else
        sort_along_lines(sentences, parent_of(sentences).direction == kVertical, true);
    ocrSetLOrder(sentences);
}

}  // namespace nuv::layout
