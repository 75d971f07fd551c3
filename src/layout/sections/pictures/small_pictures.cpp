// Small pictures and the text they overlap.
//
// A small picture among letters may be a letter itself, one that was too large or too black: it
// joins the text whose lines run through it. Text that fits into the picture is a label and joins
// its group. And where a paragraph reaches into a picture, the blocks that do are parted from those
// that stay clear.
#include <algorithm>
#include <span>

#include "layout/nodes/arena.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"

namespace nuv::layout {
namespace {

/// The text of a container, that which overlaps a picture from the front on, the rest from the
/// back.
class TextAround {
  public:
    explicit TextAround(int count) : count_(count), texts_(count) {}

    void sort_out(const SectionBlock* container, const Rect& picture) {
        front_ = 0;
        back_ = count_;
        for (SectionBlock* s = container->text_head; s != nullptr; s = s->next)
            texts_[if_bs_rect_overlap(*s, picture) ? front_++ : --back_] = s;
    }
    std::span<SectionBlock*> over() { return {texts_.get(), static_cast<size_t>(front_)}; }
    std::span<SectionBlock*> beside() {
        return {texts_ + back_, static_cast<size_t>(count_ - back_)};
    }

  private:
    int count_, front_ = 0, back_ = 0;
    Scratch<SectionBlock*> texts_;
};

class SmallPicture {
  public:
    SmallPicture(SectionBlock* picture, SectionBlock* container, TextAround& texts)
        : picture_(picture), container_(container), texts_(texts) {
        const bool group = (picture->sflags & kDummyGroup) && picture->nt_head != nullptr;
        static_cast<Rect&>(area_) = group ? *picture->nt_head : *picture;
        area_.set_size();
        texts.sort_out(container, area_);
        whole_ = area_;
        for (const SectionBlock* text : texts.over())
            compare_rect_erect(*text, whole_);
        tallest_ = std::min(picture->height / 2, 3 * settings.C_SIZE2);
        widest_ = std::min(picture->width / 2, 3 * settings.C_SIZE2);
    }

    void settle() {
        if (texts_.over().empty()) return;
        if (!text_fits()) {
            if (size_of_text() && on_a_line()) become_text();
        } else if (std::none_of(texts_.beside().begin(), texts_.beside().end(),
                                [&](const SectionBlock* s) { return in_the_way(s); })) {
            take_text();
        }
    }

  private:
    // ---- does the text fit into the picture?

    bool text_fits() {
        const bool big_halftone = picture_->kind == kHalftone &&
                                  area_.width > 2 * settings.HSFONT15 &&
                                  area_.height > 2 * settings.VSFONT15;
        bool all = true;
        for (SectionBlock* text : texts_.over()) {
            const int good = good_textsec(text);
            if (good != kNoText && !(big_halftone && good == kDottedRow)) all = fits(text) && all;
        }
        return all;
    }
    bool fits(SectionBlock* text) const {
        constexpr int kLine = 5000, kLines = 8000;
        if (text->dir == kUndecided) return true;
        const bool horizontal = text->dir == kHorizontal;
        if (horizontal ? text->width > picture_->width || text->height > tallest_
                       : text->height > picture_->height || text->width > widest_)
            return false;
        text->line_count = static_cast<uint16_t>(line_of(text));
        const int inside = horizontal ? cover_range(text->x0, text->x1, area_.x0, area_.x1)
                                      : cover_range(text->y0, text->y1, area_.y0, area_.y1);
        return inside >= (text->line_count == 1 ? kLine : kLines);
    }

    // ---- is the picture a part of the text?

    bool size_of_text() const {
        const Settings& s = settings;
        const int width = picture_->width, height = picture_->height;
        return (width <= whole_.width || height <= whole_.height) &&
               ((height < 3 * s.C_SIZE2 && width < s.MAXFONT_HRI) ||
                (width < 3 * s.C_SIZE2 && height < s.MAXFONT_VRI));
    }
    /// Whether the text reaches to the picture on a row they share. An initial doesn't count.
    bool on_a_line() const {
        constexpr int kNearSquare = 16;
        const bool square = size_diff_long(picture_->height, picture_->width) < kNearSquare;
        for (const SectionBlock* text : texts_.over()) {
            if (square && text->dir == kHorizontal && left_upper_corner(picture_, text)) continue;
            if (square && text->dir == kVertical && right_upper_corner(picture_, text)) continue;
            for (int y = std::max(text->y0, picture_->y0); y <= std::min(text->y1, picture_->y1);
                 y++) {
                const RunPair span = row_span(text, y);
                if (span.start <= picture_->x1 && picture_->x0 <= span.end) return true;
            }
        }
        return false;
    }

    /// Unpacks the blocks of a picture, or of a group's parts and captions, into the picture.
    void collect_blocks(SectionBlock* from) {
        if (from->sflags & kDummyGroup) {
            for (SectionBlock* m = from->nt_head; m != nullptr; m = m->next)
                collect_blocks(m);
            for (SectionBlock* text = from->text_head; text != nullptr; text = text->next)
                block_of_line_to_sec(text, picture_);
        } else if (from->block_head == nullptr) {
            block_of_line_to_sec(from, picture_);
        } else {
            break_block_from_sec(from);
            if (from == picture_) return;
            picture_->block_count += static_cast<uint16_t>(count_block(from->block_head));
            append_list(picture_->blocks(), from->blocks());
        }
    }

    /// The picture and all that overlaps it become one text.
    void become_text() {
        collect_blocks(picture_);
        picture_->text_head = picture_->text_tail = nullptr;
        picture_->nt_head = picture_->nt_tail = nullptr;
        reconfigure_section_of_block(picture_);
        transfer_ntsec_to_sec(picture_, container_, container_);
        SectionBlock* text = texts_.over()[0];
        combine_section(text, picture_, container_);
        for (SectionBlock* s : texts_.over().subspan(1))
            combine_section(text, s, container_);
        bool merged;
        do {
            merged = false;
            for (SectionBlock*& s : texts_.beside()) {
                if (s == nullptr || !if_bs_rect_overlap(*s, *text)) continue;
                combine_section(text, s, container_);
                s = nullptr;
                merged = true;
            }
        } while (merged);
    }

    // ---- is the text a part of the picture?

    /// Text beside the picture that the two together would cover, unless it is small and inside.
    bool in_the_way(const SectionBlock* text) const {
        if (!if_bs_rect_overlap(*text, whole_)) return false;
        if (!if_bs_rect_within(*text, whole_) || text->dir == kUndecided) return true;
        const int length = 2 * settings.C_SIZE15;
        return text->dir == kHorizontal ? text->height >= tallest_ && text->width >= length
                                        : text->width >= widest_ && text->height >= length;
    }
    void take_text() {
        constexpr uint8_t kReachingOut = 1;
        SectionBlock* group = get_dummy_level(container_, picture_);
        for (SectionBlock* text : texts_.over()) {
            remove_section(container_->texts(), text);
            const GroupRole role =
                good_textsec(text) ? GroupRole::kCaptionText : GroupRole::kMember;
            join_group(container_, group, text, role);
            text->sflags |=
                if_bs_rect_within(*text, area_) ? uint8_t{kWithinPicture} : kReachingOut;
        }
    }

    SectionBlock *picture_, *container_;
    TextAround& texts_;
    ErectRect area_{};   // of the picture: in a group, of its first part
    ErectRect whole_{};  // with the text over it
    int tallest_, widest_;
};

// ---- text that reaches into a picture

/// The extent of some blocks.
class Extent {
  public:
    bool empty() const { return empty_; }
    const Rect& rect() const { return rect_; }
    void add(const Rect& rect) {
        if (empty_) rect_ = rect;
        empty_ = false;
        compare_rect(rect, rect_);
    }
    /// Takes the rectangle unless the extent would then meet the picture.
    bool add_clear_of(const Rect& picture, const Rect& rect) {
        Extent grown = *this;
        grown.add(rect);
        if (if_bs_rect_overlap(grown.rect_, picture)) return false;
        *this = grown;
        return true;
    }

  private:
    bool empty_ = true;
    Rect rect_{};
};

/// Whether what reaches into the picture stands apart from the rest of the text.
bool parts_at(const SectionBlock* text, const Rect& picture) {
    Extent clear, hit;
    const auto take = [&](const Rect& block) {
        if (!clear.add_clear_of(picture, block)) hit.add(block);
    };
    for (const TextLine* line = text->line_head; line != nullptr; line = line->next) {
        if (clear.add_clear_of(picture, *line)) continue;
        for (const RectBlock* b = line->first_block; b != nullptr; b = b->next) {
            const RectBlock* member = b->flags & kMerged ? b->text_head : nullptr;
            if (member == nullptr) take(*b);
            for (; member != nullptr; member = member->next)
                take(*member);
        }
    }
    return !clear.empty() && !hit.empty() &&
           std::max(kColumns.distance(clear.rect(), hit.rect()),
                    kRows.distance(clear.rect(), hit.rect())) >= settings.HSPOINTI;
}

/// Text whose direction stays undecided gets horizontal lines.
void new_lines(SectionBlock* section) {
    uint16_t len = 0;
    if (section->dir == kUndecided)
        detect_direction(section, &len);
    else
        len = static_cast<uint16_t>(get_len_for_make_line(section));
    rebuild_lines(section, section->dir == kVertical ? kVertical : kHorizontal, len);
}

/// Moves the blocks that reach into the picture to a section of their own, at the end of the list.
void part_text(SectionBlock* text, const Rect& picture, SectionBlock* container) {
    gather_blocks(text);
    Extent clear;
    SectionBlock* hit = bm_sectionblock();
    for (RectBlock *b = text->block_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (clear.add_clear_of(picture, *b)) continue;
        remove_block_from_sec(b, text);
        block_into_section(b, hit);
    }
    text->tags = 0;
    if (text->block_head == nullptr) {  // none stays clear by itself: all are back
        append_list(text->blocks(), hit->blocks());
        text->block_count = hit->block_count;
    } else if (hit->block_head != nullptr) {
        hit->kind = kText;
        hit->dir = text->dir;
        reconfigure_section_of_block(hit);
        new_lines(hit);
        add_section(container->texts(), hit);
    }
    reconfigure_section_of_block(text);
    new_lines(text);
}

bool may_part_text(const SectionBlock* section) {
    const Settings& s = settings;
    if (section->kind == kFrame) return true;
    return (is_picture(section) || section->kind == kNoise) &&
           section->height < std::min(s.IMAGE_HEIGHT / 2, 2 * s.MAXFONT_VRI) &&
           section->width < std::min(s.IMAGE_WIDTH / 2, 2 * s.MAXFONT_HRI);
}

}  // namespace

void handle_smallpic_overlap(SectionBlock* container) {
    if (container->text_head == nullptr) return;
    TextAround texts(count_section(container->text_head));
    for (SectionBlock *s = container->nt_head, *next; s != nullptr; s = next) {
        next = s->next;
        if (is_picture(s) && !(s->sflags & kStrokeSection) &&
            s->height <= settings.IMAGE_HEIGHT / 2 && s->width <= settings.IMAGE_WIDTH / 2)
            SmallPicture(s, container, texts).settle();
    }
}

void text_split_by_smallpic(SectionBlock* container) {
    constexpr int kFewLines = 2;
    sort_tntsec_of(container->texts());
    for (const SectionBlock* s = container->nt_head; s != nullptr; s = s->next) {
        if (!may_part_text(s)) continue;
        for (SectionBlock *text = container->text_head, *next; text != nullptr && text->y0 <= s->y1;
             text = next) {
            next = text->next;
            if (if_bs_rect_overlap(*text, *s) && line_of(text) > kFewLines && parts_at(text, *s))
                part_text(text, *s, container);
        }
    }
}

}  // namespace nuv::layout
