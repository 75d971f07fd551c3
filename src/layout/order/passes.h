// The passes of the reading order, in the order they run on the current run's tree.
#pragma once

#include <span>

#include "layout/order/leaf.h"

namespace nuv::layout {

/// Fills the run's tables of rules and of non-text leaves, and joins broken rules.
void makeSolidNonTextTable();

/// Builds the logical tree below the root. Mode 1: every frame reads as part of the text.
void ocrAnalyzeStructure(int order_mode);

/// Sorts the children of the node and of all below it. False when a node's children can't be
/// sorted: they are of no known level, or a sorter left one out.
bool ocrPutInOrder(Leaf& node);

/// The sorters of the levels. Each gives the leaves of one node's children, of which it gets whole
/// copies, the local orders 0, 1, 2 and on.
void ocrSortNews(std::span<Leaf> articles);
void ocrSortDangumi(std::span<Leaf> columns);
void ocrSortSameDangumiGRP(std::span<Leaf> column_groups);
void ocrSortDanraku(std::span<Leaf> paragraphs);
void ocrSortSentence(std::span<Leaf> sentences);

/// Gives every record its place in the reading order.
void number_records();

}  // namespace nuv::layout
