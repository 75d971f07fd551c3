// Lists of nodes, and the sorted child lists of a container with their band index.
//
// A node stands in at most one list at a time. Functions that take a "class" put a node into the
// text list for 1 and into the non-text list for anything else.
#pragma once

#include "layout/nodes/arena.h"
#include "layout/nodes/nodes.h"

namespace nuv::layout {

// ---- any list

template <class T>
void append_node(List<T> list, T* node) {
    node->prev = list.tail;
    node->next = nullptr;
    (list.tail ? list.tail->next : list.head) = node;
    list.tail = node;
}

/// Puts `node` in front of `before`, which stands in the list.
template <class T>
void insert_node_before(List<T> list, T* node, T* before) {
    node->next = before;
    node->prev = before->prev;
    (before->prev ? before->prev->next : list.head) = node;
    before->prev = node;
}

/// Puts `node` behind `after`; null: at the head.
template <class T>
void insert_node_after(List<T> list, T* node, T* after) {
    node->prev = after;
    node->next = after ? after->next : list.head;
    (node->next ? node->next->prev : list.tail) = node;
    (after ? after->next : list.head) = node;
}

/// Takes a node out; its own links stay as they were.
template <class T>
void unlink_node(List<T> list, T* node) {
    (node->prev ? node->prev->next : list.head) = node->next;
    (node->next ? node->next->prev : list.tail) = node->prev;
}

/// Takes a node out and clears its links.
template <class T>
void remove_node(List<T> list, T* node) {
    unlink_node(list, node);
    node->prev = node->next = nullptr;
}

/// Moves all nodes of `from` to the end of `to`.
template <class T>
void append_list(List<T> to, List<T> from) {
    if (from.head == nullptr) return;
    from.head->prev = to.tail;
    (to.tail ? to.tail->next : to.head) = from.head;
    to.tail = from.tail;
    from.head = from.tail = nullptr;
}

template <class T>
int count_nodes(const T* head) {
    int n = 0;
    for (; head != nullptr; head = head->next)
        n++;
    return n;
}
inline int count_block(const RectBlock* head) {
    return count_nodes(head);
}
inline int count_white(const WhiteArea* head) {
    return count_nodes(head);
}
inline int count_section(const SectionBlock* head) {
    return count_nodes(head);
}

/// Links the nodes of an array to a list, in order. An empty array leaves the list alone.
template <class T>
void relink(List<T> list, T* const* array, int n) {
    if (n < 1) return;
    for (int i = 0; i < n; i++) {
        array[i]->prev = i > 0 ? array[i - 1] : nullptr;
        array[i]->next = i + 1 < n ? array[i + 1] : nullptr;
    }
    list.head = array[0];
    list.tail = array[n - 1];
}

// ---- a container's children

RectBlock* new_rectblock(RectBlock* container);
void add_rectblock(int list_class, RectBlock* block, RectBlock* container);
void remove_textblock(RectBlock* block, RectBlock* container);
void remove_nontextblock(RectBlock* block, RectBlock* container);
void transfer_block(int from_class, int to_class, RectBlock* block, RectBlock* from, RectBlock* to);

void make_blk_table(RectBlock* container);
void add_ntblk_to_table(RectBlock* block, RectBlock* container);
void remove_ntblk_from_table(RectBlock* block, RectBlock* container);
/// The first text child worth examining for a rectangle.
RectBlock* get_firstblk_from_table(RectBlock* container, const Rect& rect);

// ---- sections, lines and white areas

SectionBlock* new_section(SectionBlock* parent);
SectionBlock* new_ntsection(SectionBlock* parent);
inline void add_section(List<SectionBlock> list, SectionBlock* section) {
    append_node(list, section);
}
inline void remove_section(List<SectionBlock> list, SectionBlock* section) {
    remove_node(list, section);
}
/// The white area's own links and the block's white_count stay as they are.
void remove_white(RectBlock* block, WhiteArea* white);
void remove_block_from_sec(RectBlock* block, SectionBlock* section);
void remove_line_from_sec(TextLine* line, SectionBlock* section);
/// Also recomputes the line's rectangle. A line without members keeps its old one.
void remove_block_from_line(RectBlock* block, TextLine* line);

}  // namespace nuv::layout
