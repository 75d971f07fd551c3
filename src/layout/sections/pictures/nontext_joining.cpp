// Putting a container's pictures in order once its text has been joined.

#include "layout/sections/edit/edit.h"
#include "layout/sections/pictures/pictures.h"

namespace nuv::layout {

void transform_tpic_to_pic(SectionBlock* container) {
    constexpr int kCandidateBit = 0x4000;
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next) {
        if (!(s->kind & kCandidateBit)) continue;
        if (s->block_head != s->block_tail) bundle_block_in_sec(s);
        s->kind = kPicture;
    }
}

}  // namespace nuv::layout
