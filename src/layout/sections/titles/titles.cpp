// Titles and other things made of large components.
//
// Some components are too large for the page's text, yet no clear picture: characters of titles,
// pieces of drawings, noise. Each one seeds a section, which grows along a writing direction over
// others of its kind and over text. What came of it is then judged: a title, text, a picture, a
// halftone, or a lone candidate for a later pass. Blocks that the judgement does not keep go back
// to the container.
#include "layout/sections/titles/titles.h"
#include "layout/blocks/nontext.h"
#include "layout/lines/text_lines.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/runs.h"
#include "layout/sections/edit/edit.h"

namespace nuv::layout {
namespace {

bool undetermined(const RectBlock* block) {
    return block->kind == kUndetermined;
}
bool only_seed_left(const SectionBlock* section) {
    return section->block_head == section->block_tail;
}
void make_candidate(SectionBlock* section) {
    section->kind = kCandidate;
    section->dir = kUndecided;
}
bool overlap_mostly(const Rect& a, const Rect& b) {
    return kColumns.overlap(a, b) > kHalf && kRows.overlap(a, b) > kHalf;
}

// ---- what a grown section is made of

/// Whether many blocks stand on one column (row): they were stacked, not written in a line.
bool stacked(const SectionBlock* section, Axis axis, int16_t* histogram, int most) {
    const int first = (*section).*axis.first, last = (*section).*axis.last;
    std::fill(histogram + first, histogram + last + 1, int16_t{0});
    for (const RectBlock* b = section->block_head; b != nullptr; b = b->next)
        for (int i = (*b).*axis.first; i <= (*b).*axis.last; i++)
            histogram[i]++;
    return max_of_array(first, last, histogram) > most;
}
bool big_histogram_in_title(const SectionBlock* section) {
    constexpr int kMostOnColumn = 3, kMostOnRow = 4;
    if (section->dir == kVertical) return stacked(section, kRows, settings.pub_list2, kMostOnRow);
    const bool on_column = stacked(section, kColumns, settings.pub_list1, kMostOnColumn);
    if (section->dir == kHorizontal || !on_column) return on_column;
    return stacked(section, kRows, settings.pub_list2, kMostOnColumn);
}

/// Whether the seed has gathered little but specks.
bool noise_title(const SectionBlock* section) {
    constexpr int kManySpecks = 4;
    int specks = 0, total = 1;
    for (const RectBlock* b = section->block_head->next; b != nullptr; b = b->next, total++) {
        if (undetermined(b)) return false;
        specks += b->height <= settings.HSPOINTI && b->width <= settings.VSPOINTI;
    }
    return specks >= kManySpecks && specks >= total / 2;
}

int ratio_of_thick_seg(const RectBlock* block) {
    const int total = run_count(block);
    if (total == 0) return 0;
    int thick = 0;
    for (int y = block->y0; y <= block->y1; y++)
        if (const RowRecord* row = row_at(block, y))
            for (int i = 0; i < row->count; i++)
                thick += row->pairs()[i].end - row->pairs()[i].start > 3 * settings.HSPOINTI / 2;
    return 100 * thick / total;
}

/// Whether no other member stands above or below the block (beside it in vertical writing).
bool no_text_overlap(const RectBlock* block, const SectionBlock* section) {
    const Axis axis = section->dir == kHorizontal ? kColumns : kRows;
    for (const RectBlock* m = section->block_head; m != nullptr; m = m->next)
        if (m != block && (*m).*axis.first <= (*block).*axis.last + 1 &&
            (*block).*axis.first - 1 <= (*m).*axis.last)
            return false;
    return true;
}

// ---- the judgement

class TitleTest {
  public:
    TitleTest(SectionBlock* section, RectBlock* block, SectionBlock* container, RectBlock** ylist,
              RectBlock** xlist)
        : section_(section),
          block_(block),
          container_(container),
          ylist_(ylist),
          xlist_(xlist),
          seed_(section->block_head) {}

    int run() {
        if (big_histogram_in_title(section_) || noise_title(section_)) return keep_seed_only();

        measure_members();
        if (outline_->block_count + texts_ == 2 && overlap_mostly(*seed_, *section_->block_tail)) {
            give_back(section_->block_tail);
            section_->kind = kHalftone;
            return 0;
        }
        int title = 1;
        if (texts_ > 0) title = text_on_one_side() ? test_line() : !is_halftone();

        constexpr int kMostTexts = 99;
        if (texts_ <= kMostTexts) return title;
        if (only_seed_left(section_)) {
            section_->kind = kPicture;
            section_->tags = kLoneBlock;
        }
        return 0;
    }

  private:
    bool horizontal() const { return section_->dir == kHorizontal; }
    int thickness(const ErectRect& rect) const { return horizontal() ? rect.height : rect.width; }

    void give_text_back(RectBlock* member) {
        add_rectblock(kText, member, block_);
        ylist_[member->y_order] = member;
        xlist_[member->nt_state] = member;
    }
    void give_back(RectBlock* member) {
        remove_block_from_sec(member, section_);
        if (undetermined(member))
            add_rectblock(kUndetermined, member, block_);
        else
            give_text_back(member);
    }
    void give_all_back() {
        while (seed_->next != nullptr)
            give_back(seed_->next);
    }

    /// For a heap of blocks, or a seed among specks.
    int keep_seed_only() {
        int seeds = 0;
        for (const RectBlock* b = section_->block_head; b != nullptr; b = b->next)
            seeds += undetermined(b);
        const bool fills_half = horizontal() ? seed_->y1 - seed_->y0 > section_->height / 2
                                             : section_->dir != kVertical ||
                                                   seed_->x1 - seed_->x0 > section_->width / 2;
        give_all_back();
        if (seeds > 1 || !fills_half) {
            initial_sectionblock(seed_, section_);
            make_candidate(section_);
            return 0;
        }
        if (seed_->height < settings.C_SIZE3 && seed_->width < settings.C_SIZE3) return 1;
        constexpr int kMostlyThick = 60;
        section_->kind = ratio_of_thick_seg(seed_) > kMostlyThick ? kHalftone : kPicture;
        return 0;
    }

    void measure_members() {
        outline_ = bm_sectionblock();
        outside_ = {block_->x1, block_->x0, block_->y1, block_->y0};  // inside out: still empty
        for (RectBlock* b = section_->block_head; b != nullptr; b = b->next) {
            if (undetermined(b)) {
                if (outline_->block_count++ == 0)
                    initial_sectionblock(b, outline_);
                else
                    reset_sectionblock(b, outline_);
                continue;
            }
            texts_++;
            if (!if_bs_rect_overlap(*b, *outline_)) {
                compare_rect(*b, outside_);
                texts_outside_++;
            }
            thickest_text_ = std::max(thickest_text_, thickness(*b));
        }
    }

    /// Whether text stands only before or only behind the large blocks: a title may go on there.
    bool text_on_one_side() const {
        if (section_->dir == kUndecided) return false;
        const Axis along = horizontal() ? kColumns : kRows,
                   across = horizontal() ? kRows : kColumns;
        bool before = false, behind = false;
        for (const RectBlock* b = section_->block_head; b != nullptr; b = b->next) {
            const bool speck = b->height <= settings.VSPOINTI && b->width <= settings.HSPOINTI;
            if (undetermined(b) || speck || !across.meet(*b, *outline_)) continue;
            const int at = std::max((*b).*across.first, (*outline_).*across.first);
            const RunPair span = horizontal() ? row_span(outline_, at) : col_span(outline_, at);
            before = before || (*b).*along.last <= span.end;
            behind = behind || span.start <= (*b).*along.first;
        }
        return before != behind;
    }

    /// Whether there is a single large block, and the text beyond it keeps within the length of a
    /// character along the writing.
    bool narrow_text_outside() const {
        const int extent = horizontal() ? outside_.x1 - outside_.x0 : outside_.y1 - outside_.y0;
        return outline_->block_count == 1 && texts_outside_ > 0 && extent <= settings.C_SIZE;
    }

    /// Whether the large blocks are a halftone and its text its parts. All but the seed goes back
    /// then.
    bool is_halftone() {
        const Settings& s = settings;
        if (section_->dir == kUndecided || outline_->block_count >= texts_) return false;
        const int thick = thickness(*outline_);
        const int length = horizontal() ? outline_->width : outline_->height;
        const int long_side = (horizontal() ? s.MAXFONT_HRI15 : s.MAXFONT_VRI15) / 2;
        if (thick < 2 * thickest_text_ && !(narrow_text_outside() && length > long_side))
            return false;

        bool halftone = true;
        for (RectBlock* b = section_->block_head; b != nullptr && halftone; b = b->next)
            halftone = !undetermined(b) || (b->height > s.VSFONT2 && b->width > s.HSFONT2 &&
                                            no_text_overlap(b, section_) &&
                                            frame_test(b, 0, nullptr) && size_square(b));
        if (!halftone && outline_->block_count == 1) {
            const bool long_enough = horizontal() ? length > long_side : length >= long_side;
            halftone = thick > 4 * thickest_text_ || (narrow_text_outside() && long_enough);
        }
        if (!halftone) return false;
        give_all_back();
        section_->kind = kHalftone;
        return true;
    }

    /// The text on one side must form a line that the large blocks can begin or end, or a few
    /// stacked blocks. Other text goes back. 0 when a framed seed beside it turns out a halftone.
    int test_line() {
        SectionBlock* text = new_section(container_);
        text->dir = section_->dir;
        for (RectBlock *b = section_->block_head, *next; b != nullptr; b = next) {
            next = b->next;
            if (undetermined(b)) continue;
            remove_block_from_sec(b, section_);
            fadd_block_into_section(b, text);
        }
        rebuild_lines(text, text->dir, get_len_for_make_line(text));
        remove_section(container_->texts(), text);

        const bool accepted = !bad_lines(text);
        for (TextLine* line = text->line_head; line != nullptr; line = line->next)
            while (RectBlock* b = line->first_block) {
                remove_node(line->blocks(), b);
                if (accepted)
                    block_into_section(b, section_);
                else
                    give_text_back(b);
            }
        if (accepted || !only_seed_left(section_)) return 1;

        const Axis along = horizontal() ? kColumns : kRows;
        if (along.distance(*seed_, *text) > 1 && frame_test(seed_, 0, nullptr) &&
            size_square(seed_)) {
            section_->kind = kHalftone;
            return 0;
        }
        return 1;
    }

    bool bad_lines(const SectionBlock* text) const {
        constexpr int kMostLines = 3;
        const TextLine* last = text->line_tail;
        const int length = horizontal() ? text->width : text->height;
        if (last->number == 1)
            return 2 * thickness(*last) < thickness(*outline_) && length >= settings.C_SIZE2;
        return last->number > kMostLines || text->block_count != last->number;
    }

    SectionBlock* section_;
    RectBlock* block_;
    SectionBlock* container_;
    RectBlock **ylist_, **xlist_;
    RectBlock* seed_;

    SectionBlock* outline_ = nullptr;  // around the undetermined members; it does not hold them
    Rect outside_{};                   // around the text beyond them
    int texts_ = 0, texts_outside_ = 0, thickest_text_ = 0;
};

// ---- the scan

bool stands_in(const RectBlock* head, const RectBlock* block) {
    while (head != nullptr && head != block)
        head = head->next;
    return head != nullptr;
}

void judge(SectionBlock* section, RectBlock* block, SectionBlock* container, RectBlock** ylist,
           RectBlock** xlist) {
    if (only_seed_left(section)) {
        make_candidate(section);
        return;
    }
    if (TitleTest(section, block, container, ylist, xlist).run()) {
        if (only_seed_left(section))
            make_candidate(section);
        else
            section->kind = kTitle;
    } else if (!(section->kind & (kPicture | kHalftone))) {
        section->kind = kText;
        remove_section(container->nontexts(), section);
        add_section(container->texts(), section);
    }
    if (section->kind == kPicture || section->kind == kHalftone)
        copy_rect_erect(*section->block_head, *section);
    else
        reconfigure_section_of_block(section);
}

}  // namespace

void title_scan(RectBlock* block, SectionBlock* container, RectBlock** ylist, RectBlock** xlist,
                int count) {
    RectBlock* seed = block->nt_head;
    while (seed != nullptr) {
        if (!undetermined(seed)) {
            seed = seed->next;
            continue;
        }
        RectBlock* before = seed->prev;
        SectionBlock* section = new_ntsection(container);
        initial_sectionblock(seed, section);
        block_from_ntblk_to_sec(seed, block, section);
        make_title(block, container, section, ylist, xlist, count);
        judge(section, block, container, ylist, xlist);
        // The block before may have been gathered: then the rest is looked through again.
        seed =
            before != nullptr && stands_in(block->nt_head, before) ? before->next : block->nt_head;
    }
}

}  // namespace nuv::layout
