// Small text: what the joining of text has left over.
//
// A lone word, a single character, a speck or a streak may be text of its own, the rest of a line,
// a caption, a part of a picture, or dirt. Single lines first join their neighbours. Then each
// small section goes to the picture that it lies on or beside; far from pictures the slight ones
// are noise. Streaks along the edge of a page are noise as well.
#include <algorithm>
#include <cstdlib>

#include "layout/blocks/thin_digits.h"
#include "layout/nodes/runs.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/section_array.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

// ---- single lines

struct Neighbour {
    SectionBlock* section;
    int gap;
};
struct Neighbours {
    Neighbour beside, stacked;  // above or below
};

void keep_nearer(Neighbour& nearest, SectionBlock* line, SectionBlock* other, int gap,
                 const SectionBlock* container) {
    if (gap < nearest.gap && !cross_sec_secline(other, line, container)) nearest = {other, gap};
}

/// Those farther off don't matter, unless the container is no thicker than a line.
Neighbours get_closest_neighbor(SectionBlock* line, const TextFinder& texts,
                                const SectionBlock* container) {
    const Settings& s = settings;
    const bool thin =
        kRows.length(*container) <= s.VSFONT2 || kColumns.length(*container) <= s.HSFONT2;
    const Rect area = thin ? kAnywhere : widened(*line, s.HSFONT05, s.VSFONT05);
    Neighbours found{{nullptr, container->width}, {nullptr, container->height}};
    for (int i = 0; (i = texts.meeting(area, i)) < texts.count(); i++) {
        SectionBlock* t = texts[i];
        if (t == line) continue;
        if (kColumns.meet(*t, *line))
            keep_nearer(found.stacked, line, t, kRows.distance(*t, *line), container);
        else if (kRows.meet(*t, *line))
            keep_nearer(found.beside, line, t, kColumns.distance(*t, *line), container);
    }
    return found;
}

/// Whether the two are parts of one centred line in a container that is just a line high.
bool title_in_smallframe(const Rect& a, const Rect& b, int gap, const Rect& container,
                         Direction writing) {
    const Settings& s = settings;
    const bool row = writing == kHorizontal;
    const Axis &along = row ? kColumns : kRows, &across = row ? kRows : kColumns;
    const int thickest = row ? s.VSFONT2 : s.HSFONT2, margin = row ? s.VSPOINTI : s.HSPOINTI;
    const int length = along.length(container), border = length / 10;
    const auto centred = [&](const Rect& r) {
        return r.*along.first >= container.*along.first + border &&
               r.*along.last <= container.*along.last - border;
    };
    return across.length(container) <= thickest && gap < length / 2 &&
           std::abs(a.*across.first - b.*across.first) < margin &&
           std::abs(a.*across.last - b.*across.last) < margin && centred(a) && centred(b);
}

bool same_line(const SectionBlock* line, const Neighbour& other, Direction writing,
               const SectionBlock* container) {
    const int near = writing == kHorizontal ? settings.HSFONT05 : settings.VSFONT05;
    return other.section != nullptr && line->dir == writing &&
           agree_on(writing, line, other.section) && one_line(other.section) &&
           (other.gap < near ||
            title_in_smallframe(*line, *other.section, other.gap, *container, writing)) &&
           !touch_other_sec(line, other.section, container);
}

/// Joins single lines to the next part of the same line.
void join_single_lines(SectionBlock* container) {
    TextFinder texts(container->text_head);
    for (int i = 0; i < texts.count(); i++) {
        SectionBlock* line = texts[i];
        if (!one_line(line)) continue;
        const Neighbours found = get_closest_neighbor(line, texts, container);
        SectionBlock* other = nullptr;
        if (same_line(line, found.stacked, kVertical, container))
            other = found.stacked.section;
        else if (same_line(line, found.beside, kHorizontal, container))
            other = found.beside.section;
        if (other == nullptr) continue;
        combine_section(other, line, container);
        texts.merged(other, line);
    }
}

// ---- small sections

bool letter_high(const RectBlock* b) {
    const Settings& s = settings;
    return b->height > s.VSPOINTI && b->height >= s.C_SIZE / 2 && b->height <= s.C_SIZE15;
}
/// The same where most type is large, as on a slide: its page number is still of the usual size.
bool digit_high(const RectBlock* b) {
    const Settings& s = settings;
    return b->height >= (s.VSPOINTI + s.VSFONT05) / 2 && b->height <= s.C_SIZE15;
}

/// Whether a piece stands on a line of text, as a thin digit does.
bool on_line_of_text(const RectBlock* piece, const SectionBlock* container) {
    NearestLetter nearest(*piece);
    for (const SectionBlock* t = container->text_head; t != nullptr; t = t->next)
        if (kRows.meet(*t, *piece))
            for_each_piece(t, [&](const RectBlock* b) { nearest.look_at(b); });
    return nearest.is_level();
}

/// Whether the section holds digits below one another, such as the numbers of a list, maybe each
/// with a point. Their heights hardly differ; those of dirt do. Where all are as thin as dashes,
/// at least half stand on lines of text.
bool is_digit_column(const SectionBlock* section, const SectionBlock* container) {
    constexpr int kUneven = 2;
    const Settings& s = settings;
    int all = 0, digits = 0, lowest = s.C_SIZE15, highest = 0;
    for_each_piece(section, [&](const RectBlock* b) {
        all++;
        if (b->height <= s.VSPOINTI && b->width <= s.HSPOINTI) return;
        digits += letter_high(b);
        lowest = std::min<int>(lowest, b->height);
        highest = std::max<int>(highest, b->height);
    });
    if (2 * digits < all || highest > s.C_SIZE15 || highest - lowest > kUneven) return false;
    if (section->width > s.HSPOINTI) return true;
    int on_lines = 0;
    for_each_piece(section, [&](const RectBlock* b) { on_lines += on_line_of_text(b, container); });
    return 2 * on_lines >= all;
}

/// A small section of the text list, or a small title or candidate of the non-text list.
class SmallText {
  public:
    SmallText(SectionBlock* section, SectionBlock* container, bool in_texts)
        : section_(section), container_(container), in_texts_(in_texts) {}

    void settle() {
        const Settings& s = settings;
        const int height = section_->height, width = section_->width;
        good_textsec(section_);
        if (height <= s.C_SIZE && width <= s.C_SIZE && go_to_near_picture(false)) return;
        if (poor() && go_to_near_picture(true)) return;
        const bool slight = height < s.C_SIZE || width < s.C_SIZE;
        if (!slight && (height > s.C_SIZE15 || width > s.C_SIZE15)) return;
        if (go_to_picture_below() || !slight) return;
        if (in_texts_)
            judge_text();
        else
            judge_title();
    }

  private:
    bool poor() const { return (section_->tags & kPoorText) != 0; }

    /// A picture that stands for a group of background keeps its shape.
    static bool if_bg_cpicture(const SectionBlock* section) {
        const bool group = section->sflags & kDummyGroup;
        const SectionBlock* first = group ? section->nt_head : section;
        return first != nullptr && first_block_has(first, kGroupPicture);
    }
    static bool takes_text(const SectionBlock* section) {
        return is_picture(section) && !(spec_mode(Stage::kBackgrounds) && if_bg_cpicture(section));
    }
    /// Among large text a picture takes only what its ink reaches.
    bool reached_by(const SectionBlock* picture, int reach) const {
        return !contain_big_textblock(picture, container_) || inked_within(picture, reach);
    }
    bool inked_within(const SectionBlock* picture, int reach) const {
        return dist_pic_sec(picture, section_, reach) <= reach;
    }

    /// Where tables are sought, tiny text beside a picture may be an entry of one.
    bool table_entry(const SectionBlock* picture) const {
        const Settings& s = settings;
        const int width = section_->width, height = section_->height;
        if (!spec_mode(Stage::kTableText)) return false;
        if ((picture->tags & kNothingOnIt) && !if_bs_rect_overlap(*picture, *section_)) return true;
        if (width <= s.HSPOINTI / 2 && height <= s.VSPOINTI / 2) return true;
        return (width <= s.HSPOINTI || height <= s.VSPOINTI) &&
               !inked_within(picture, std::max(s.HSPOINTI, s.VSPOINTI));
    }

    /// Joins a picture that is at most a character away. A picture with large text on it takes
    /// `poor` text only when it is thin.
    bool go_to_near_picture(bool poor_text) {
        const Settings& s = settings;
        const Rect area = widened(*section_, s.C_SIZE15, s.C_SIZE15);
        const bool thin = section_->height <= s.HSFONT064 || section_->width <= s.VSFONT064;
        for (SectionBlock* p = container_->nt_head; p != nullptr; p = p->next) {
            if (p == section_ || !takes_text(p) || !if_bs_rect_overlap(*p, area)) continue;
            const bool taken = poor_text && !thin ? !contain_big_textblock(p, container_)
                                                  : reached_by(p, s.C_SIZE4);
            if (!taken || table_entry(p)) continue;
            const bool caption = !poor_text && section_->kind == kText && !poor();
            join(p, caption ? GroupRole::kCaptionText : GroupRole::kMember);
            return true;
        }
        return false;
    }

    bool go_to_picture_below() {
        for (SectionBlock* p = container_->nt_head; p != nullptr; p = p->next) {
            if (p == section_ || !takes_text(p) || !if_bs_rect_overlap(*p, *section_)) continue;
            if (!reached_by(p, settings.C_SIZE)) continue;
            join(p, GroupRole::kMember);
            return true;
        }
        return false;
    }

    void join(SectionBlock* picture, GroupRole role) {
        if (in_texts_) {
            remove_section(container_->texts(), section_);
        } else {
            remove_section(container_->nontexts(), section_);
            bundle_block_in_sec(section_);
        }
        join_group(container_, picture, section_, role);
    }

    // ---- far from pictures

    /// Whether the text has a letter, or a whole word whose letters touch: many strokes side by
    /// side. A page number or the mark of a list has no more than that. Beside large type a single
    /// small piece is dirt, unless it has strokes; so are flat smears.
    bool holds_letter() const {
        const Settings& s = settings;
        if (section_->height > s.C_SIZE15) return is_digit_column(section_, container_);
        bool found = false;
        int digits = 0;
        for_each_piece(section_, [&](const RectBlock* b) {
            const bool strokes = 4 * run_count(b) >= 5 * b->height;
            found |= letter_high(b) && (b->width <= s.C_SIZE15 || strokes || !poor());
            if (digit_high(b) && (strokes || b->width <= b->height)) digits += strokes ? 2 : 1;
        });
        return found || digits > 1;
    }

    void judge_text() {
        const Settings& s = settings;
        const int height = section_->height, width = section_->width;
        if (holds_letter()) return;
        int pieces = 0;
        for (const TextLine* line = section_->line_head; line != nullptr; line = line->next)
            pieces += count_block(line->first_block);

        const bool speck = height <= s.VSPOINTI || width <= s.HSPOINTI;
        if (pieces == 1 && (speck || !poor())) {
            remove_section(container_->texts(), section_);
            if (!speck) make_candidate();
        } else if (height < (s.VSPOINTI + s.VSFONT05) / 2 ||
                   width < (s.HSPOINTI + s.HSFONT05) / 2 ||
                   (poor() && (height <= s.VSFONT05 || width <= s.HSFONT05))) {
            make_noise_section(section_, container_);
        }
    }

    void make_candidate() {
        sec_to_ntsec(section_, container_);
        initial_section_on_block(section_->block_head, section_);
        section_->kind = kCandidate;
    }

    void judge_title() {
        remove_section(container_->nontexts(), section_);
        add_section(container_->nontexts(), section_);
        compare_erect(*section_, *container_);
        bundle_block_in_sec(section_);
        section_->kind = kNoise;
    }

    SectionBlock *section_, *container_;
    bool in_texts_;
};

/// A border of dirt, or the shadow of a fold.
bool is_streak(const SectionBlock* section) {
    const Settings& s = settings;
    return (section->width < 2 * s.C_SIZE / 3 && section->height > s.MAXFONT_VRI) ||
           (section->width < s.C_SIZE && section->height > s.IMAGE_HEIGHT / 2);
}

/// Calls for each text section, which may leave the list.
template <class Visit>
void for_each_text(SectionBlock* container, Visit visit) {
    for (SectionBlock *t = container->text_head, *next; t != nullptr; t = next) {
        next = t->next;
        visit(t);
    }
}

}  // namespace

void handle_small_text(SectionBlock* container) {
    const Settings& s = settings;
    const bool in_frame = container->kind == kGround && container->parent != nullptr &&
                          container->parent->kind == kFrame;
    if (in_frame && (container->width < s.MAXFONT_HRI || container->height < s.MAXFONT_VRI)) return;

    if (!spec_mode(Stage::kPlainSections)) join_single_lines(container);
    for_each_text(container, test_text_size);

    const auto small = [&](const SectionBlock* t) {
        return t->height < s.C_SIZE4 && t->width < s.C_SIZE4;
    };
    for_each_text(container, [&](SectionBlock* t) {
        if (t->height < s.VSPOINTI || t->width < s.HSPOINTI || small(t))
            SmallText(t, container, true).settle();
    });
    // An array, as pictures move from the list into groups meanwhile.
    constexpr int kCandidateBits = kText | kPicture;
    SectionArray titles(container->nt_head, [&](const SectionBlock* n) {
        const bool candidate = (n->kind & kCandidateBits) == kCandidateBits;
        return ((n->kind & kTitleBit) || candidate) && small(n);
    });
    for (SectionBlock* title : titles)
        SmallText(title, container, false).settle();

    for_each_text(container, [&](SectionBlock* t) {
        if (is_streak(t) && !is_digit_column(t, container)) make_noise_section(t, container);
    });
}

}  // namespace nuv::layout
