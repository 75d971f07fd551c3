// Whether a small picture stands at the corner where a text begins, as an initial or a bullet does.
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

constexpr int kBeside = 2999;  // the largest share of a line that the picture may take part in

}  // namespace

int left_upper_corner(const SectionBlock* picture, const SectionBlock* section) {
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next) {
        if (line->y0 > picture->y1) return 1;
        if (line->y1 < picture->y0 || line->x0 <= picture->x0 ||
            kColumns.overlap(*line, *picture) > kBeside)
            return 0;
    }
    return 1;
}

int right_upper_corner(const SectionBlock* picture, const SectionBlock* section) {
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next) {
        if (line->x1 < picture->x0) return 1;
        if (line->x0 > picture->x1 || line->y0 <= picture->y0 ||
            kRows.overlap(*line, *picture) > kBeside)
            return 0;
    }
    return 1;
}

}  // namespace nuv::layout
