// Lines between a headline and its columns, such as a byline.
//
// Centred over three columns or more, such a line stands right above the middle one, and every
// later pass would take it for that column's first. It belongs to all of them: as a title it stays
// out.
#include <cstdlib>

#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

bool under_title(const SectionBlock* line, const SectionBlock* container) {
    for (const SectionBlock* n = container->nt_head; n != nullptr; n = n->next)
        if ((n->kind & kTitleBit) && n->y1 < line->y0 && kColumns.meet(*n, *line) &&
            kRows.distance(*n, *line) <= settings.C_SIZE4)
            return true;
    return false;
}
/// Whether a line stands over the middle one of three columns that begin level, and over no other.
bool heads_columns(const SectionBlock* line, const SectionBlock* container) {
    const SectionBlock* below = nullptr;
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next) {
        if (s == line || s->kind == kTitle) continue;
        if (kRows.meet(*s, *line)) {
            if (!one_line(s)) return false;
            continue;  // another word of it
        }
        if (s->y0 > line->y1 && kColumns.meet(*s, *line) && (below == nullptr || s->y0 < below->y0))
            below = s;
    }
    if (below == nullptr) return false;
    bool left = false, right = false;
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next) {
        if (s == below || std::abs(s->y0 - below->y0) > settings.VSPOINTI) continue;
        if (kColumns.meet(*s, *line)) return false;
        left = left || s->x1 < below->x0;
        right = right || s->x0 > below->x1;
    }
    return left && right;
}

}  // namespace

void part_bylines(SectionBlock* container) {
    for (SectionBlock* s = container->text_tail; s != nullptr; s = s->prev)
        if (s->dir == kHorizontal && one_line(s) && under_title(s, container) &&
            heads_columns(s, container))
            s->kind = kTitle;
}

}  // namespace nuv::layout
