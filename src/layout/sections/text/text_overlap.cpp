// Text that overlaps text, crosses it, or stands in a picture's group.
//
// Two overlapping sections are taken to lines and grouped anew, so that none reaches over lines of
// the other. A thin line across text of the other direction is merged with it. And the text that
// came into picture groups on the way is looked at once more: small pieces are parts of the picture
// after all.
#include <algorithm>
#include <span>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"
#include "layout/sections/section_array.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

// ---- text on text

using Lines =
    std::span<SectionBlock*>;  // sections of a line each; those that gave theirs are empty

bool meets_lines(const Rect& rect, Lines others) {
    return std::any_of(others.begin(), others.end(), [&](const SectionBlock* s) {
        return s->line_head != nullptr && if_bs_rect_overlap(*s, rect);
    });
}

void move_line(SectionBlock* from, SectionBlock* to) {
    TextLine* line = from->line_head;
    remove_line_from_sec(line, from);
    if (to->dir == kHorizontal)
        add_hline_to_section(to, line);
    else
        add_vline_to_section(to, line);
}

/// Joins consecutive lines as long as they stay clear of the other section's.
void group_seclist_no_overlap(Lines sections, Lines others) {
    for (size_t i = 0; i < sections.size(); i++) {
        SectionBlock* section = sections[i];
        if (section->line_head == nullptr) continue;
        Rect whole = *section;
        for (SectionBlock* next : sections.subspan(i + 1)) {
            if (next->line_head == nullptr) continue;
            compare_rect(*next, whole);
            if (meets_lines(whole, others)) break;
            move_line(next, section);
        }
        if (section->line_head != section->line_tail) reconfigure_sec_of_line(section);
    }
}

void put_seclist_to_head(SectionBlock* container, Lines sections) {
    for (SectionBlock* s : sections)
        if (s->line_head != nullptr) add_section(container->texts(), s);
}

void separate(SectionBlock* a, SectionBlock* b, SectionBlock* container) {
    const auto lines_of = [](SectionBlock* section) {
        int count;
        SectionBlock** array = put_line_into_section(section, &count);
        return Lines(array, static_cast<size_t>(count));
    };
    const Lines of_a = lines_of(a), of_b = lines_of(b);
    group_seclist_no_overlap(of_a, of_b);
    group_seclist_no_overlap(of_b, of_a);
    put_seclist_to_head(container, of_a);
    put_seclist_to_head(container, of_b);
}

/// The first text that overlaps, where one of the two has several lines.
SectionBlock* overlapping_text(const SectionBlock* a, const TextFinder& texts) {
    for (int i = 0; (i = texts.meeting(*a, i)) < texts.count(); i++)
        if (texts[i] != a && !(one_line(a) && one_line(texts[i]))) return texts[i];
    return nullptr;
}

// ---- thin lines across text

SectionBlock* crossing_text(SectionBlock* thin, const SectionBlock* container, int dir, Axis axis,
                            int (*belongs)(const SectionBlock*, const SectionBlock*)) {
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if (s->dir == dir && axis.meet(*s, *thin) &&
            touch_other_sec(s, thin, container) == nullptr && belongs(thin, s))
            return s;
    return nullptr;
}

SectionBlock* text_crossed_by(SectionBlock* section, const SectionBlock* container) {
    if (section->dir == kHorizontal && section->height < settings.C_SIZE2)
        return crossing_text(section, container, kVertical, kColumns, hline_belong_vsec);
    if (section->dir == kVertical && section->width < settings.C_SIZE2)
        return crossing_text(section, container, kHorizontal, kRows, vline_belong_hsec);
    return nullptr;
}

// ---- text in picture groups

/// The text of a group, and where each stands: what has moved on still counts as a neighbour.
class GroupText {
  public:
    explicit GroupText(SectionBlock* group) : group_(group), texts_(group->text_head) {
        group->text_head = group->text_tail = nullptr;
        for (const SectionBlock* m = group->nt_head; m != nullptr; m = m->next)
            compare_rect_erect(*m, *group);
    }

    void settle() {
        for (SectionBlock* text : texts_) {
            if (part_of_picture(text)) {
                text->tags = 0;
                text->kind = group_->kind;
                add_section(group_->nontexts(), text);
            } else {
                add_section(group_->texts(), text);
            }
        }
    }

  private:
    bool part_of_picture(const SectionBlock* text) {
        constexpr int kTouching = 2;
        const Settings& s = settings;
        const int distance = dist_pic_sec(group_, text, 1);
        compare_erect(*text, *group_);
        if (distance < kTouching && text->height < s.MAXFONT_VRI && text->width < s.MAXFONT_HRI)
            return true;
        const bool small = text->height < s.VSFONT05 || text->width < s.HSFONT05 ||
                           (text->height <= s.C_SIZE2 && text->width <= s.C_SIZE2);
        return small && !near_other_text(text) && !caption_line(text);
    }
    bool near_other_text(const SectionBlock* text) {
        return std::any_of(texts_.begin(), texts_.end(), [&](const SectionBlock* other) {
            int columns, rows;
            return other != text && dist_sec_sec(text, other, &columns, &rows) <= settings.VSFONT05;
        });
    }
    /// A line of letters. In small type they run together on the map, and a word may be one piece.
    static bool caption_line(const SectionBlock* text) {
        constexpr int kLetters = 5, kWords = 2;
        if (!(text->sflags & kCaption) || text->dir != kHorizontal ||
            text->line_head != text->line_tail || text->height <= settings.VSFONT064 / 2 ||
            text->width <= 8 * text->height)
            return false;
        const int pieces = count_cc_in_tsec(text);
        return (pieces > kLetters && text->width > 5 * settings.HSFONT) ||
               (pieces > kWords && !(text->tags & kPoorText));
    }

    SectionBlock* group_;
    SectionArray texts_;
};

}  // namespace

void detect_textoverlap(SectionBlock* container) {
    TextFinder texts(container->text_head);
    for (SectionBlock* a = container->text_head; a != nullptr;) {
        SectionBlock* b = overlapping_text(a, texts);
        if (b == nullptr) {
            a = a->next;
            continue;
        }
        remove_section(container->texts(), b);
        const SectionBlock* before = a->prev;
        remove_section(container->texts(), a);
        separate(a, b, container);
        texts.load(container->text_head);
        a = before != nullptr ? before->next : container->text_head;
    }
}

void check_text_direction(SectionBlock* container) {
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if (SectionBlock* crossed = text_crossed_by(s, container))
            combine_section(s, crossed, container);
}

void detect_text_in_dummy(SectionBlock* container) {
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if ((s->sflags & kDummyGroup) && s->text_head != nullptr) GroupText(s).settle();
}

}  // namespace nuv::layout
