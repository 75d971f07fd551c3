// Text around pictures: the empty band between two sections, and the spreading of a picture's
// neighbourhood along the lines of text that lies at it.
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

/// The free pixels between two ranges; false when there are none.
bool free_between(int a0, int a1, int b0, int b1, int16_t* first, int16_t* last) {
    *first = static_cast<int16_t>((a1 < b0 ? a1 : b1) + 1);
    *last = static_cast<int16_t>((a1 < b0 ? b0 : a0) - 1);
    return *first <= *last;
}

/// The band over which two sections face each other.
bool get_gaprect_of(const Rect& a, const Rect& b, Rect* band) {
    Rect common;
    const int meet = interact_rect(a, b, &common);
    *band = common;
    if (meet & kShareRows) return free_between(a.x0, a.x1, b.x0, b.x1, &band->x0, &band->x1);
    if (meet & kShareColumns) return free_between(a.y0, a.y1, b.y0, b.y1, &band->y0, &band->y1);
    return false;
}

bool exist_ntsec_in_gap(const SectionBlock* a, const SectionBlock* b,
                        const SectionBlock* container) {
    Rect band;
    if (!get_gaprect_of(*a, *b, &band)) return false;
    for (const SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if (if_bs_rect_overlap(*s, band) && cc_overlap_allsec(s, band)) return true;
    return false;
}

/// The section's rectangle and what its lines would reach next.
Rect along_lines(const SectionBlock* section) {
    const int16_t reach = static_cast<int16_t>(3 * settings.C_SIZE / 2);
    Rect box = *section;
    if (section->dir == kHorizontal)
        box.x0 -= reach, box.x1 += reach;
    else
        box.y0 -= reach, box.y1 += reach;
    return box;
}

}  // namespace

void get_text_nearneighbor(const SectionBlock* container, int* count, SectionBlock** array) {
    for (int i = 0; i < *count; i++) {
        const SectionBlock* from = array[i];
        if (from->kind != kText || !(from->sflags & kOnPicture) || from->dir == kUndecided)
            continue;
        const Rect box = along_lines(from);
        for (SectionBlock* s = container->text_head; s != nullptr; s = s->next) {
            if ((s->tags & kUnderTest) || s->dir != from->dir || !if_bs_rect_overlap(*s, box) ||
                exist_ntsec_in_gap(s, from, container))
                continue;
            s->sflags = static_cast<uint8_t>((s->sflags & ~kPictureRelation) | kBesidePicture);
            s->tags |= kUnderTest;
            array[(*count)++] = s;
        }
    }
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        s->tags &= static_cast<uint8_t>(~kUnderTest);
}

int count_cc_in_tsec(const SectionBlock* section) {
    if (section->line_head == nullptr) return 0;
    int count = 0;
    for (const RectBlock* b = section->line_head->first_block; b != nullptr; b = b->next)
        count += b->width > settings.HSPOINTI || b->height > settings.VSPOINTI;
    return count;
}

}  // namespace nuv::layout
