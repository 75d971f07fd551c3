// The passes of sectioning in their order.
#pragma once

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// All passes over one container, whose text has been grown and whose other blocks still stand in
/// `block`.
void run_passes(SectionBlock* container, RectBlock* block);
/// The passes over the finished tree of a page.
void run_tree_passes(SectionBlock* root);

/// A pass as it stands in its table.
struct PassNote {
    int place;  // from 1; 0: before all passes
    const char* name;
    const char* what;  // it does
};
/// Called after each pass, for developers who ask what a pass did. Null: nobody watches.
using PassObserver = void (*)(const PassNote& pass, const SectionBlock* container);
extern PassObserver pass_observer;
inline void note_pass(const PassNote& pass, const SectionBlock* container) {
    if (pass_observer != nullptr) pass_observer(pass, container);
}

}  // namespace nuv::layout
