// Text that lies on or against a picture: a part of the picture, or text in its own right?
//
// What belongs to the picture moves into its dummy group, several good lines as text that the group
// holds, anything else as a part of the picture. A group that has grown may reach further text, so
// the sweeps go on until nothing moves.
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"

namespace nuv::layout {
namespace {

int64_t area(const ErectRect& rect) {
    return int64_t{rect.width} * rect.height;
}

bool takes_title(const SectionBlock* picture, const SectionBlock* title,
                 const SectionBlock* container) {
    const int reach = settings.HSPOINTI;
    if (picture->height < title->height && picture->width < title->width)
        return dist_pic_sec(picture, title, 0) == 0;
    return area(*picture) > area(*title) && !touch_other_sec(picture, title, container) &&
           dist_pic_sec(picture, title, reach) <= reach;
}

/// A picture of moderate size, and not within the text's own size.
bool figure_beside(const SectionBlock* picture, const SectionBlock* text) {
    return picture->height < settings.IMAGE_HEIGHT / 2 &&
           picture->width < settings.IMAGE_WIDTH / 2 &&
           (picture->height > text->height || picture->width > text->width);
}

bool small(const SectionBlock* text) {
    const Settings& s = settings;
    return (text->height <= s.C_SIZE4 && text->width < s.MAXFONT_HRI15) ||
           (text->width <= s.C_SIZE4 && text->height < s.MAXFONT_VRI15) ||
           (text->width <= s.MAXFONT_HRI / 2 && text->height <= s.MAXFONT_VRI / 2);
}

bool takes_near_text(const SectionBlock* picture, SectionBlock* text) {
    const Settings& s = settings;
    const int distance = dist_pic_sec(picture, text, s.HSPOINTI);
    if (distance > s.HSPOINTI && !(distance < s.C_SIZE2 && small(text))) return false;
    return text->height < s.VSPOINTI || text->width < s.HSPOINTI || !good_textsec(text);
}

/// Whether the text goes to the picture. Lines clear of it may split off into a section behind.
bool takes_text(SectionBlock* picture, SectionBlock* text, SectionBlock* container) {
    if ((text->kind & kTitleBit) && takes_title(picture, text, container)) return true;
    if (figure_beside(picture, text))
        return !good_textsec(text) || !split_secline_by_pic(picture, text, container);
    return takes_near_text(picture, text);
}

SectionBlock* picture_taking(SectionBlock* text, SectionBlock* container) {
    const Rect near = widened(*text, settings.HSPOINTI, settings.VSPOINTI);
    for (SectionBlock* p = container->nt_head; p != nullptr; p = p->next)
        if ((p->kind & (kPicture | kHalftone)) && if_bs_rect_overlap(*p, near) &&
            takes_text(p, text, container))
            return p;
    return nullptr;
}

/// One walk over the text; whether anything moved.
bool sweep(SectionBlock* container) {
    bool moved = false;
    for (SectionBlock *text = container->text_head, *next; text != nullptr; text = next) {
        SectionBlock* picture = picture_taking(text, container);
        next = text->next;  // only now: lines may have split off
        if (picture == nullptr) continue;
        remove_section(container->texts(), text);
        const bool stays_text =
            text->kind == kText && line_of(text) >= 2 && !(text->tags & kPoorText);
        join_group(container, picture, text,
                   stays_text ? GroupRole::kCaptionText : GroupRole::kMember);
        moved = true;
    }
    return moved;
}

}  // namespace

void detect_overlap(SectionBlock* container) {
    while (sweep(container)) {
    }
}

}  // namespace nuv::layout
