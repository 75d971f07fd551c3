// Pictures with text at them.
//
// Text and other pieces that lie on a picture are mostly parts of it: labels, strokes of a drawing,
// specks of a photograph. They join the picture's group. A single line right above or below it is
// its caption. But real text may just as well run over a picture's rectangle, so first everything
// around the picture is gathered and judged: is it large, does it read as text, does it go on
// beyond the picture?
#include <algorithm>
#include <span>

#include "layout/nodes/arena.h"
#include "layout/nodes/blocks.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"

namespace nuv::layout {
namespace {

bool is_text(const SectionBlock* section) {
    return section->kind == kText;
}
bool under_an_inch(const SectionBlock* section) {
    return section->height < settings.MAXFONT_VRI && section->width < settings.MAXFONT_HRI;
}

// ---- gathering

void set_relation(SectionBlock* section, uint8_t relation) {
    section->sflags = static_cast<uint8_t>((section->sflags & ~kPictureRelation) | relation);
}
void set_relation(SectionBlock* section, const SectionBlock* picture) {
    set_relation(section, !if_bs_rect_overlap(*section, *picture) ? kBesidePicture
                          : if_bs_rect_within(*section, *picture) ? kInsidePicture
                                                                  : kAcrossPicture);
}

Rect surroundings(const SectionBlock* picture) {
    const int dx = 3 * settings.HSPOINTI / 2, dy = 3 * settings.VSPOINTI / 2;
    return widened(*picture, dx, dy);
}

/// What was cut off a page's border is no picture to have anything around it.
bool border_stripe(const SectionBlock* section) {
    return spec_mode(Stage::kSolidPictures) && first_block_has(section, kBorderStripe);
}
/// Pictures that stand for groups of background are no parts of each other.
bool groups_apart(const SectionBlock* a, const SectionBlock* b) {
    return spec_mode(Stage::kBackgrounds) && first_block_has(a, kGroupPicture) &&
           first_block_has(b, kGroupPicture);
}

void get_close_ntext(const SectionBlock* container, const SectionBlock* picture, int* count,
                     SectionBlock** array) {
    const Rect reach = surroundings(picture);
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next) {
        if (s == picture || (s->sflags & kDummyGroup) || (s->tags & kLoneBlock) ||
            (s->kind & (kTable | kFrame)) || border_stripe(s) || groups_apart(s, picture))
            continue;
        s->overlap = !if_bs_rect_within(*picture, *s) && if_bs_rect_overlap(*s, reach);
        if (!s->overlap) continue;
        set_relation(s, picture);
        array[(*count)++] = s;
    }
}

void get_close_text(const SectionBlock* container, const SectionBlock* picture, int* count,
                    SectionBlock** array) {
    const Rect reach = surroundings(picture);
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next) {
        s->overlap = if_bs_rect_overlap(*s, reach);
        s->tags &= static_cast<uint8_t>(~kUnderTest);
        if (!s->overlap) continue;
        set_relation(s, picture);
        s->tags |= kUnderTest;
        array[(*count)++] = s;
    }
}

/// Marks what has text of an inch or more over it. The texts stand from top to bottom.
void mark_under_large_text(SectionBlock* container) {
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        for (const SectionBlock* text = container->text_head; text != nullptr && text->y0 <= s->y1;
             text = text->next)
            if (!under_an_inch(text) && if_bs_rect_overlap(*text, *s)) {
                s->tags |= kLarge;
                break;
            }
}

// ---- judging

struct Surroundings {
    int real_on = 0;      // reads as text, on the picture
    int poor_on = 0;      // poor or isolated text on it
    int poor_beside = 0;  // poor or small text beside it
    int beyond_on = 0;    // large text on it that goes on: several lines, or a neighbour
};

Surroundings info_overlap(SectionBlock* const* array, int count) {
    Surroundings found;
    for (int i = 0; i < count; i++) {
        const SectionBlock* s = array[i];
        if (!is_text(s) || !(s->tags & (kLarge | kSmall))) continue;
        const bool large = s->tags & kLarge, poor = s->tags & kPoorText;
        const bool neighbour = s->tags & kLargeNearby;
        if (!(s->sflags & kOnPicture)) {
            found.poor_beside += poor || !large;
            continue;
        }
        if (large) found.beyond_on += neighbour || s->line_count > 2;
        const bool real = !poor && (large || neighbour);
        (real ? found.real_on : found.poor_on)++;
    }
    return found;
}

// ---- captions

/// Whether a text is within reach of a caption, to be a further line or word of it.
bool is_near(const SectionBlock* caption, const SectionBlock* text) {
    const int dx = std::min(2 * caption->height, settings.HSFONT2);
    const int dy = std::min(2 * caption->height / 3, settings.VSFONT);
    return text->x1 >= caption->x0 - dx && text->x0 <= caption->x1 + dx &&
           text->y1 >= caption->y0 - dy && text->y0 <= caption->y1 + dy;
}

/// A lone line above or below the picture, and no wider.
bool may_be_caption(const SectionBlock* text, const SectionBlock* picture,
                    const SectionBlock* container) {
    return is_text(text) && (text->sflags & kBesidePicture) && !kRows.meet(*text, *picture) &&
           picture->x0 <= text->x0 && text->x1 <= picture->x1 && text->dir != kVertical &&
           !touch_other_text(text, container) && text->line_count == 1;
}

bool starts_caption(const SectionBlock* text, const SectionBlock* picture) {
    const Settings& s = settings;
    const bool doubtful = (text->tags & kPoorText) && !(text->tags & kLarge) &&
                          text->width < picture->width * 3 / 4 && text->width < 8 * s.HSFONT;
    return text->dir == kHorizontal && text->width >= s.HSFONT2 && text->height > s.VSPOINTI &&
           !doubtful;
}

/// Takes captions into the picture's group, where pieces near the first one are merged with it. A
/// picture that has been a group before gets each caption as a text of its own.
SectionBlock* captions_with_square_pic(SectionBlock* picture, SectionBlock** array, int count,
                                       SectionBlock* container) {
    SectionBlock *group = picture, *first = nullptr;
    bool taken;
    do {
        taken = false;
        for (SectionBlock** entry = array; entry != array + count; entry++) {
            SectionBlock* text = *entry;
            if (text == nullptr || !may_be_caption(text, picture, container)) continue;
            const bool further = group != picture;
            if (further ? !is_near(first, text) : !starts_caption(text, picture)) continue;

            remove_section(container->texts(), text);
            group = join_group(container, group, text, GroupRole::kCaptionText);
            if (further) {
                combine_section(first, text, group);
            } else {
                first = text;
                text->sflags |= kCaption;
            }
            *entry = nullptr;
            taken = true;
        }
    } while (taken);
    return group;
}

// ---- what lies on the picture

/// Whether picture and text together would cover text that was not gathered.
bool square_overlap_other_text(const SectionBlock* container, const SectionBlock* picture,
                               const SectionBlock* text) {
    Rect whole;
    combine_rect(*picture, *text, &whole);
    const auto covered = [&](const SectionBlock* s) {
        return s->overlap != 1 && if_bs_rect_overlap(*s, whole);
    };
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if (covered(s)) return true;
    for (const SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if ((s->kind & kTitleBit) && covered(s)) return true;
    return false;
}

/// Whether at least half of the text, along its lines, lies over the picture.
bool mostly_over(const SectionBlock* text, const Rect& picture) {
    if (text->dir == kHorizontal)
        return cover_range(text->x0, text->x1, picture.x0, picture.x1) >= kHalf;
    if (text->dir == kVertical)
        return cover_range(text->y0, text->y1, picture.y0, picture.y1) >= kHalf;
    return true;
}

bool stays_text(const SectionBlock* text) {
    const int size = settings.C_SIZE;
    return !(text->tags & kPoorText) &&
           ((text->height > size && text->width > size) || (text->tags & kLarge));
}

/// Whether the text stands above or below all ink of the picture.
bool clear_of_ink(const SectionBlock* text, const SectionBlock* picture) {
    RectBlock* ink = picture->block_head != nullptr ? ink_block(picture->block_head) : nullptr;
    if (ink == nullptr) return false;
    max_vertical(ink);  // makes the column profile
    bool above = true, below = true;
    const int last = std::min(text->x1, ink->x1);
    for (int x = std::max(text->x0, ink->x0); x <= last; x++) {
        const RunPair p = ink->col_runs->pairs()[x - ink->x0], t = col_span(text, x);
        above = above && t.end < p.start;
        below = below && t.start > p.end;
    }
    return above || below;
}

/// Whether text in the rectangle of a photograph is a line beside it: when the page is crooked, the
/// rectangle reaches over the caption.
bool beside_photograph(const SectionBlock* text, const SectionBlock* picture) {
    const SectionBlock* photograph = picture->sflags & kDummyGroup ? picture->nt_head : picture;
    return photograph != nullptr && photograph->kind == kHalftone && stays_text(text) &&
           text->dir == kHorizontal && text->width > 2 * text->height &&
           clear_of_ink(text, photograph);
}

/// A rule of over an inch that just passes the picture.
bool passing_rule(const SectionBlock* rule, const SectionBlock* picture) {
    const Settings& s = settings;
    const bool has_text = rule->block_head != nullptr && rule->block_head->text_head != nullptr;
    const bool long_one = ((rule->kind & kHorizontalRule) && rule->width > s.MAXFONT_HRI) ||
                          ((rule->kind & kVerticalRule) && rule->height > s.MAXFONT_VRI);
    return long_one && !has_text && dist_pic_pic(rule, picture, s.C_SIZE) > s.C_SIZE;
}

bool under_text_beside(const SectionBlock* part, const Rect& picture,
                       const SectionBlock* container) {
    for (const SectionBlock* s = container->text_head; s != nullptr && s->y0 <= part->y1;
         s = s->next)
        if (if_bs_rect_overlap(*s, *part) && !if_bs_rect_overlap(*s, picture)) return true;
    return false;
}

/// Whether a non-text section on the picture can become a part of its group.
bool may_be_part(const SectionBlock* section, const SectionBlock* picture,
                 const SectionBlock* group) {
    if ((section->sflags & (kBesidePicture | kStrokeSection)) ||
        (section->kind == kHalftone && group->kind == kPicture) ||
        (section->kind == kPicture && group->kind == kHalftone && has_ground(section->block_head)))
        return false;
    return !passing_rule(section, picture);
}

/// Takes all that lies on the picture into its group.
SectionBlock* overlap_of_square(SectionBlock* container, SectionBlock* picture, int count,
                                SectionBlock** array) {
    SectionBlock* group = get_dummy_level(container, picture);
    const Rect area = *picture;  // which grows with the group when it is one
    for (SectionBlock* s : std::span(array, static_cast<size_t>(count))) {
        if (s == nullptr) continue;
        if (is_text(s)) {
            if (!(s->sflags & kOnPicture) || square_overlap_other_text(container, picture, s) ||
                !mostly_over(s, area))
                continue;
            if (beside_photograph(s, picture)) set_relation(s, kBesidePicture);
            remove_section(container->texts(), s);
            join_group(container, group, s,
                       stays_text(s) ? GroupRole::kCaptionText : GroupRole::kMember);
            continue;
        }
        if (!may_be_part(s, picture, group)) continue;
        if (s->kind & kTitleBit) {
            if (s->sflags & kInsidePicture) transfer_ntsec_to_sec(s, container, group);
            continue;
        }
        if (under_text_beside(s, area, container)) continue;
        remove_section(container->nontexts(), s);
        join_group(container, group, s, GroupRole::kMember);
    }
    return group;
}

// ---- poor text at the picture

/// The distance from an entry to the nearest other picture that lies on the one under test.
int closer_to_pic_in_array(SectionBlock* const* array, int index, int count) {
    constexpr uint8_t kOtherFlags = 3;  // from here on a section is more than a plain one
    const SectionBlock* section = array[index];
    int nearest = settings.IMAGE_HEIGHT;
    for (const SectionBlock* s : std::span(array, static_cast<size_t>(count))) {
        if (s == nullptr || !is_picture(s) || s->sflags >= kOtherFlags ||
            kColumns.distance(*section, *s) > nearest || kRows.distance(*section, *s) > nearest)
            continue;
        nearest = std::min(nearest, dist_pic_sec(s, section, 0));
    }
    return nearest;
}

bool overlap_text_in_array(SectionBlock* const* array, int index, int count) {
    for (int i = 0; i < count; i++)
        if (i != index && array[i] != nullptr && is_text(array[i]) &&
            if_bs_rect_overlap(*array[i], *array[index]))
            return true;
    return false;
}

/// Small text that doesn't read as such becomes a part of the picture when it is near to its ink,
/// else noise.
SectionBlock* overlap_of_nonsquare(SectionBlock* container, SectionBlock* picture, int count,
                                   SectionBlock** array) {
    const Settings& s = settings;
    const bool big = picture->height > s.IMAGE_HEIGHT / 2 && picture->width > s.IMAGE_WIDTH / 2;
    SectionBlock* group = picture;
    for (int i = 0; i < count; i++) {
        SectionBlock* text = array[i];
        if (text == nullptr || !is_text(text) || (text->sflags & kBesidePicture) ||
            !(text->tags & kPoorText) ||
            !((text->tags & kSmall) || ((text->tags & kLarge) && under_an_inch(text))))
            continue;
        const int distance = dist_pic_sec(picture, text, s.C_SIZE15);
        if (big && distance > s.C_SIZE15) continue;
        const int to_others = closer_to_pic_in_array(array, i, count);
        if (big && distance > to_others) continue;
        if (overlap_text_in_array(array, i, count) ||
            (distance > to_others && to_others < 3 * s.HSPOINTI / 2))
            continue;
        if (distance > s.C_SIZE4) {
            make_noise_section(text, container);
        } else {
            remove_section(container->texts(), text);
            group = join_group(container, group, text, GroupRole::kMember);
        }
    }
    return group;
}

// ---- one picture

/// Answers what stands for the picture in the container from now on.
SectionBlock* test_picture(SectionBlock* container, SectionBlock* picture, SectionBlock** array) {
    int count = 0;
    get_close_ntext(container, picture, &count, array);
    get_close_text(container, picture, &count, array);
    get_text_nearneighbor(container, &count, array);
    if (std::none_of(array, array + count,
                     [](const SectionBlock* s) { return (s->sflags & kOnPicture) != 0; })) {
        picture->tags |= kNothingOnIt;
        return picture;
    }

    sort_y_sec(array, count);
    for (int i = 0; i < count; i++)
        if (is_text(array[i])) {
            good_textsec(array[i]);
            test_text_size(array[i]);
        }
    for (int i = 0; i < count; i++)
        if (is_text(array[i])) test_neighbor_around(array, i, count);

    constexpr int kMuchText = 4;
    const Surroundings found = info_overlap(array, count);
    if (found.real_on == 0) picture = captions_with_square_pic(picture, array, count, container);
    if (found.beyond_on == 0 && found.real_on < kMuchText)
        return overlap_of_square(container, picture, count, array);
    if (found.poor_on != 0 || found.poor_beside != 0)
        return overlap_of_nonsquare(container, picture, count, array);
    return picture;
}

}  // namespace

void square_picture_test(SectionBlock* container) {
    sort_tntsec_of(container->texts());
    mark_under_large_text(container);
    Scratch<SectionBlock*> array(count_section(container->nt_head) +
                                 count_section(container->text_head));
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if (is_picture(s) && !border_stripe(s)) s = test_picture(container, s, array);
}

}  // namespace nuv::layout
