// New blocks and sections: undetermined until a stage decides.
#include "layout/nodes/arena.h"

namespace nuv::layout {

RectBlock* bm_block_rect(int count) {
    RectBlock* blocks = bm_new<RectBlock>(count);
    for (int i = 0; i < count; i++)
        blocks[i].kind = kUndetermined;
    return blocks;
}

SectionBlock* bm_sectionblock(int count) {
    SectionBlock* sections = bm_new<SectionBlock>(count);
    for (int i = 0; i < count; i++) {
        sections[i].kind = kUndetermined;
        sections[i].dir = kUndecided;
    }
    return sections;
}

}  // namespace nuv::layout
