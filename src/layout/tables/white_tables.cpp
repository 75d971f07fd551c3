// The search for borderless tables in one block.
//
// The cells of a partly ruled table, or of a frame around text, are holes of one large component.
// Each group of neighbouring holes may be a table: a copy of the component takes the group's white
// areas, and is cut down to what surrounds them. The component itself is then done with.
#include "layout/tables/white_tables.h"

#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"
#include "layout/nodes/stages.h"
#include "layout/tables/tables.h"
#include "layout/tables/whites.h"

namespace nuv::layout {
namespace {

using Whites = List<WhiteArea>;

RectBlock* copy_of(const RectBlock* source) {
    RectBlock* copy = bm_block_rect();
    *copy = *source;
    copy->prev = copy->next = nullptr;
    copy->table = nullptr;
    return copy;
}

void link_white(Whites list, WhiteArea* white) {
    save_rectangle(white, *white);
    append_node(list, white);
}
void link_cluster(Whites list, const WhiteCluster* head) {
    for (const WhiteCluster* member = head; member != nullptr; member = member->next_member)
        link_white(list, member->white);
}

/// Makes the copy a table block of the parent, if its white areas are cells.
bool cut_table(RectBlock* copy, const RectBlock* source, RectBlock* parent, uint8_t** map,
               const TraceTables& tables, const Rect& region) {
    if (spec_mode(Stage::kDividedWhites) &&
        !(spec_mode(Stage::kSingleCells) && chk_big_frame(copy)))
        divide_large_whites(copy, map, tables);
    if (!extract_white_neighbors(copy, source, tables, region)) return false;
    if (copy->flags & kOwnCopy)
        copy->flags = static_cast<uint16_t>((copy->flags & ~kOwnCopy) | kMovedInside);
    copy->flags |= kStreamTableMade;
    forget_extents(copy);
    add_rectblock(0, copy, parent);
    return true;
}

/// The source's part is over: its copies stand for it.
void retire(RectBlock* source) {
    source->white_head = source->white_tail = nullptr;
    source->white_count = 0;
    source->kind = kPicture;
    source->flags |= kStreamTableSource;
}

void give_whites_back(RectBlock* source, Whites whites) {
    source->white_head = whites.head;
    source->white_tail = whites.tail;
    bbsort_blocklink(source->whites(), [](const WhiteArea& w) { return w.y0 * 0x10000 + w.x0; });
    source->white_count = count_white(source->white_head);
}

/// Text in white areas that belong to no table goes to the parent.
void recover_contents(const RectBlock* source, Whites whites, RectBlock* parent, uint8_t** map,
                      const TraceTables& tables) {
    if (whites.head == nullptr) return;
    RectBlock* holder = bm_block_rect();
    static_cast<ErectRect&>(*holder) = *source;
    holder->flags = kContainer;
    holder->ground_no = source->ground_no;
    append_list(holder->whites(), whites);
    search_block_in_block(holder, map, tables);
    for (RectBlock* b = holder->text_head; b != nullptr; b = b->next)
        b->white_tail = nullptr;
    if (holder->text_head != nullptr) text_recover(parent, holder, map);
}

/// Finds the clusters that are worth a try; how many there are.
int choose_clusters(WhiteCluster* first, const RectBlock* source) {
    const bool single = spec_mode(Stage::kSingleCells);
    if (single) reconnect_white(first);
    for (WhiteCluster* head = first; head != nullptr; head = head->next_cluster)
        head->live = valid_size(head->box);
    int count = 0;
    for (WhiteCluster* head = first; head != nullptr; head = head->next_cluster) {
        if (!head->live) continue;
        head->live = head->next_member != nullptr || single;
        if (!head->live) continue;
        set_expandable_region(head, first, source);
        count++;
    }
    return count;
}

/// The cluster's region, at least one pixel larger than the cluster.
Rect region_around(const WhiteCluster* head) {
    const auto around = [](int position, int distance) {
        return static_cast<int16_t>(position + distance);
    };
    const Rect& box = head->box;
    return {std::min(head->region.x0, around(box.x0, -1)),
            std::max(head->region.x1, around(box.x1, 1)),
            std::min(head->region.y0, around(box.y0, -1)),
            std::max(head->region.y1, around(box.y1, 1))};
}

/// A table for each cluster. 0 when none is worth a try: the block is as it was.
int extract_clusters(WhiteCluster* first, RectBlock* source, RectBlock* parent, uint8_t** map,
                     const TraceTables& tables) {
    if (choose_clusters(first, source) == 0) return 0;
    WhiteArea *left_head = nullptr, *left_tail = nullptr;
    const Whites left_over{left_head, left_tail};
    bool any_table = false;
    for (WhiteCluster* head = first; head != nullptr; head = head->next_cluster) {
        if (!head->live) {
            link_cluster(left_over, head);
            continue;
        }
        RectBlock* copy = copy_of(source);
        copy->white_head = copy->white_tail = nullptr;
        link_cluster(copy->whites(), head);
        copy->white_count = count_white(copy->white_head);
        if (cut_table(copy, source, parent, map, tables, region_around(head))) {
            any_table = true;
            update_expandable_region(copy, head->next_cluster);
        } else {
            append_list(left_over, copy->whites());
        }
    }
    if (any_table) {
        retire(source);
        recover_contents(source, left_over, parent, map, tables);
    } else {
        give_whites_back(source, left_over);
    }
    return 1;
}

/// One table of all white areas.
void extract_whole(RectBlock* source, RectBlock* parent, uint8_t** map, const TraceTables& tables) {
    RectBlock* copy = copy_of(source);
    if (cut_table(copy, source, parent, map, tables, *source)) {
        retire(source);
        return;
    }
    source->white_head = copy->white_head;
    source->white_tail = copy->white_tail;
    source->white_count = copy->white_count;
}

}  // namespace

int mextract_tables(RectBlock* block, RectBlock* parent, uint8_t** map, const TraceTables& tables) {
    if (block->flags & kStreamTableMade) {
        if (!spec_mode(Stage::kCircles)) block->flags &= static_cast<uint16_t>(~kStreamTableMade);
        return 0;
    }
    constexpr int kFewest = 4;
    const bool few = spec_mode(Stage::kSmallTables) || spec_mode(Stage::kSingleCells);
    if (block->white_head == nullptr || block->white_count < (few ? 1 : kFewest)) return 0;

    OrderedWhites whites(block, &WhiteArea::saved_y0);
    Scratch<WhiteCluster> clusters(whites.count());
    for (int i = 0; i < whites.count(); i++) {
        const WhiteArea* w = whites[i];
        clusters[i].white = whites[i];
        clusters[i].box = {w->saved_x0, w->saved_x1, w->saved_y0, w->saved_y1};
        clusters[i].last_member = clusters + i;
        clusters[i].next_cluster = i + 1 < whites.count() ? clusters + i + 1 : nullptr;
    }
    const bool grouped = !spec_mode(Stage::kUngroupedWhites) &&
                         cluster_white(block, clusters, cond_near_white) &&
                         cluster_white(block, clusters, cond_near_white2);
    if (grouped) return extract_clusters(clusters, block, parent, map, tables);
    extract_whole(block, parent, map, tables);
    return 1;
}

}  // namespace nuv::layout
