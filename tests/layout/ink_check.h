// Watches the passes of sectioning: none may break a list, hold a block twice or lose ink.
//
// Some passes drop dirt and lone strokes by design, and dotted rows melt to one block. So a missing
// piece counts only when it is larger than that both ways.
#pragma once

#include <algorithm>
#include <array>
#include <set>
#include <string>
#include <vector>

#include "layout/nodes/nodes.h"
#include "layout/sections/passes.h"
#include "layout/sections/sections.h"

namespace nuv::layout::test {

// Hooks itself into the global pass_observer and compares the ink after a pass with the ink after
// the pass before. The state is static, because the observer is a plain function, so one instance
// at a time can watch. The faults outlive the object and are cleared by the next one.
class InkCheck {
  public:
    explicit InkCheck(int largest_dirt) {
        faults.clear();
        dirt = largest_dirt;
        pass_observer = check;
    }
    ~InkCheck() { pass_observer = nullptr; }

    /// What went wrong, a line for each.
    static inline std::vector<std::string> faults;

  private:
    using Box = std::array<int, 4>;

    static void check(const PassNote& pass, const SectionBlock* container) {
        const std::string name = pass.name;
        if (name == "split_textsec_by_line") return;  // the other blocks are not sections yet
        // Watching starts with this pass and ends after measure_skew_again. In between, notes
        // about other containers are ignored, as their blocks would look like losses.
        if (name == "move_nontext_to_sec") watched = container;
        if (watched != container) return;
        current = name;
        seen.clear();
        ink.clear();
        lists(container);
        // Deleted sections are visited too: ink that a pass put there on purpose isn't lost.
        for (const SectionBlock* s = sectioning.first_del; s != nullptr; s = s->next)
            section(s);
        if (name != "move_nontext_to_sec")
            for (const Box& box : before)
                if (std::min(box[1] - box[0], box[3] - box[2]) >= dirt && !ink.contains(box))
                    fault("lost", box);
        // The next pass is measured against this one, so a loss is reported once, under the pass
        // that caused it.
        before = ink;
        if (name == "measure_skew_again") watched = nullptr;
    }

    static void fault(const char* what, const Box& box) {
        std::string text = current + ": " + what;
        for (const int side : box)
            text += " " + std::to_string(side);
        faults.push_back(text);
    }
    template <class T>
    static Box box_of(const T* node) {
        return {node->x0, node->x1, node->y0, node->y1};
    }
    template <class T>
    static bool first_visit(const T* node) {
        // Sections and blocks share one set of addresses. Stopping at a repeat also ends the walk
        // on a list that runs in a circle.
        const bool first = seen.insert(node).second;
        if (!first) fault("twice", box_of(node));
        return first;
    }

    static void lists(const SectionBlock* s) {
        list(s->text_head, s->text_tail);
        list(s->nt_head, s->nt_tail);
    }
    static void list(const SectionBlock* head, const SectionBlock* tail) {
        const SectionBlock* last = nullptr;
        for (const SectionBlock* s = head; s != nullptr; last = s, s = s->next) {
            if (s->prev != last) fault("broken list", box_of(s));
            if (!section(s)) return;
        }
        // If the tail is null, last can't be, as the two differ; so there is a node to report
        // either way.
        if (last != tail) fault("wrong tail", box_of(tail != nullptr ? tail : last));
    }
    static bool section(const SectionBlock* s) {
        if (!first_visit(s)) return false;
        for (const TextLine* line = s->line_head; line != nullptr; line = line->next)
            blocks(line->first_block);
        blocks(s->block_head);
        lists(s);
        return true;
    }
    static void blocks(const RectBlock* head) {
        for (const RectBlock* b = head; b != nullptr && first_visit(b); b = b->next) {
            // Only blocks without children count as ink. A merged block keeps its pieces below it,
            // so melting loses nothing.
            if (b->text_head == nullptr && b->nt_head == nullptr) ink.insert(box_of(b));
            blocks(b->text_head);
            blocks(b->nt_head);
        }
    }

    static inline int dirt;
    static inline const SectionBlock* watched;
    static inline std::string current;
    static inline std::set<const void*> seen;
    static inline std::set<Box> ink, before;
};

}  // namespace nuv::layout::test
