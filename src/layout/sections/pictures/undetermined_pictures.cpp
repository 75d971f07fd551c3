// Blocks that never showed what they are, lying on text.
//
// They stand among the pictures until here. On text they are most likely letters or marks of it,
// unless they are large or stand at its upper corner, like an initial.
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"

namespace nuv::layout {
namespace {

bool is_undetermined(const SectionBlock* section) {
    return (section->kind & (kPicture | kHalftone)) && section->block_head != nullptr &&
           section->block_head->kind == kUndetermined;
}

bool stands_by_itself(const SectionBlock* picture, const SectionBlock* text) {
    const int large = 3 * settings.C_SIZE2;
    if (text->dir == kHorizontal)
        return picture->height > large || left_upper_corner(picture, text);
    return text->dir == kVertical && (picture->width > large || right_upper_corner(picture, text));
}

/// Whether other text or a picture lies among the two.
bool others_among(const SectionBlock* picture, const SectionBlock* text,
                  const SectionBlock* container) {
    int real;
    return touch_other_sec(picture, text, container) != nullptr ||
           (touch_other_ntsec(picture, text, container, &real) != nullptr && real == 1);
}

}  // namespace

void check_pic_from_unknown(SectionBlock* container) {
    for (SectionBlock *s = container->nt_head, *next; s != nullptr; s = next) {
        next = s->next;
        if (!is_undetermined(s)) continue;
        SectionBlock* text = container->text_head;
        while (text != nullptr && !if_bs_rect_overlap(*text, *s))
            text = text->next;
        if (text != nullptr && !stands_by_itself(s, text) && !others_among(s, text, container))
            put_sec_into_secline(s, text, container);
    }
}

}  // namespace nuv::layout
