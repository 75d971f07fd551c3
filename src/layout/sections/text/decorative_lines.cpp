// Lines that are no writing: dotted and dashed borders, ornamental strokes, columns of specks.
//
// Such marks pass for the letters of one long, thin line. Left among the text they would spoil the
// measure of its slant and join what stands beside them, so they become noise. What was grown along
// its short side gets its lines anew first.
#include <algorithm>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

/// From this thickness on a long section may be writing.
struct Thickness {
    int vertical, horizontal;
};
Thickness thickest_stroke() {
    const Settings& s = settings;
    return {s.C_SIZE > s.VSFONT05 ? s.VSFONT05 : (s.C_SIZE + s.VSPOINTI) / 2,
            s.C_SIZE > s.HSFONT05 ? s.HSFONT05 : (s.C_SIZE + s.HSPOINTI) / 2};
}

/// Gives a long section of several lines a line along its long side.
void line_up(SectionBlock* section, const Thickness& thin) {
    constexpr int kTwentyfold = 200;
    if (section->line_head == section->line_tail ||
        size_diff_long(section->height, section->width) <= kTwentyfold)
        return;
    const bool vertical = section->width < thin.horizontal;
    if (!vertical && section->height >= thin.vertical) return;
    gather_blocks(section);
    section->dir = vertical ? kVertical : kHorizontal;
    rebuild_lines(section, section->dir, get_len_for_make_line(section));
}

// ---- a single line

/// Whether the blocks of a thin line are marks rather than letters. More gaps than `most_gaps`
/// speak for words. Several pieces that are higher than a point and not drawn out are letters.
bool made_of_marks(const SectionBlock* section, Axis along, Axis across, int most_gaps, int point) {
    constexpr int kWideGap = 2, kDrawnOut = 8;
    const int thickness = across.length(*section);
    int pieces = 0, gaps = 0;
    bool drawn_out = false;
    for (const RectBlock* b = section->line_head->first_block; b != nullptr; b = b->next) {
        if (b->flags & kTinyParts) return false;
        pieces++;
        gaps += b->next != nullptr && along.distance(*b, *b->next) > kWideGap;
        drawn_out |= b->text_head == nullptr && along.length(*b) > kDrawnOut * thickness;
    }
    if (gaps > most_gaps) return false;
    return thickness <= point || pieces < 2 || drawn_out || spec_mode(Stage::kPlainSections);
}

/// Whether a thick line reaches over less than half its thickness almost everywhere.
template <class Span>
bool mostly_slight(int first, int last, int thickness, Span span) {
    int slight = 0;
    for (int i = first; i <= last; i++) {
        const RunPair reach = span(i);
        slight += reach.end - reach.start < thickness / 2;
    }
    return slight > (last - first + 1) / 2;
}

bool is_decoration(const SectionBlock* section, const Thickness& thin) {
    const Settings& s = settings;
    const int height = section->height, width = section->width;
    const int tall = 2 * s.MAXFONT_VRI / 3, wide = 2 * s.MAXFONT_HRI / 3;
    if ((height > s.IMAGE_HEIGHT / 2 && width < s.VSFONT05) ||
        (height > tall && width < thin.vertical))
        return made_of_marks(section, kRows, kColumns, 1, s.HSPOINTI);
    if ((width > s.IMAGE_WIDTH / 2 && height < s.HSFONT05) ||
        (width > wide && height < thin.horizontal))
        return made_of_marks(section, kColumns, kRows, 2, s.VSPOINTI);

    if (height > tall && section->dir == kVertical && width > 3 * s.C_SIZE2)
        return s.DOCUMENT_T != kVertical &&
               mostly_slight(section->y0, section->y1, width,
                             [&](int y) { return row_span(section, y); });
    if (width > wide && section->dir == kHorizontal && height > 3 * s.C_SIZE2)
        return s.DOCUMENT_T != kHorizontal &&
               mostly_slight(section->x0, section->x1, height,
                             [&](int x) { return col_span(section, x); });
    return false;
}

}  // namespace

void check_decorative_line(SectionBlock* container) {
    const Thickness thin = thickest_stroke();
    for (SectionBlock *s = container->text_head, *next; s != nullptr; s = next) {
        next = s->next;
        line_up(s, thin);
        if (s->line_head != nullptr && s->line_head == s->line_tail && is_decoration(s, thin))
            make_noise_section(s, container);
    }
}

}  // namespace nuv::layout
