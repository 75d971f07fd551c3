// Borderless tables: the white areas of one large component, taken in groups that may be the cells
// of a table.
//
// `mextract_tables` (tables.h) groups the white areas, copies the component for each group and cuts
// out of the copy what surrounds the group: its rules, and bars that run on from them.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"
#include "layout/trace/trace.h"

namespace nuv::layout {

// ---- groups

/// A white area in play, and the cluster that it heads.
struct WhiteCluster {
    WhiteArea* white;
    WhiteCluster* next_cluster;  // of heads
    WhiteCluster *next_member, *last_member;
    Rect box;     // of a head: all its white areas
    Rect region;  // of a head: where its table may lie
    bool live;
};

using NearWhite = bool (*)(const Rect& cluster, const Rect& other);
bool cond_near_white(const Rect& cluster, const Rect& other);
bool cond_near_white2(const Rect& cluster, const Rect& other);

/// Merges clusters until no two are near each other; whether at least two are left.
bool cluster_white(const RectBlock* block, WhiteCluster* first, NearWhite near);
/// Merges clusters that stand exactly in a row or a column.
void reconnect_white(WhiteCluster* first);
/// Whether a table has room in the box.
bool valid_size(const Rect& box);
/// The part of the block around a cluster that no other cluster claims.
void set_expandable_region(WhiteCluster* head, const WhiteCluster* first, const RectBlock* block);
/// Keeps the regions of the clusters from this one on off a table that was found.
void update_expandable_region(const RectBlock* table, WhiteCluster* from);

/// Whether the block is a frame around one large white area, of nearly the page's size.
bool chk_big_frame(const RectBlock* block);

/// Divides large white areas at rules that don't quite close their cells.
void divide_large_whites(RectBlock* block, uint8_t** map, const TraceTables& tables);

// ---- the outline of a table

/// Cuts the table around the white areas of `copy` out of the source's outline; whether there is
/// one.
bool extract_white_neighbors(RectBlock* copy, const RectBlock* source, const TraceTables& tables,
                             const Rect& region);

}  // namespace nuv::layout
