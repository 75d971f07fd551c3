// The sections of a list as an array, for passes that merge some of them away.
#pragma once

#include "layout/nodes/arena.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// The sections of a list, in order. Whoever merges one away clears its entry.
class SectionArray {
  public:
    template <class Wanted>
    SectionArray(SectionBlock* head, Wanted wanted)
        : count_(count_section(head)), sections_(count_) {
        count_ = 0;
        for (SectionBlock* s = head; s != nullptr; s = s->next)
            if (wanted(s)) sections_[count_++] = s;
    }
    explicit SectionArray(SectionBlock* head)
        : SectionArray(head, [](const SectionBlock*) { return true; }) {}

    SectionBlock** begin() { return sections_.get(); }
    SectionBlock** end() { return sections_.get() + count_; }

    int count() const { return count_; }
    SectionBlock*& operator[](int i) { return sections_[i]; }

  private:
    int count_;
    Scratch<SectionBlock*> sections_;
};

}  // namespace nuv::layout
