// The driver of sectioning.
//
// The page is a container of blocks, and so are frames, tables, and the grounds inside frames and
// pictures. Each container is sectioned on its own, from the outside in: text sections are grown
// from its text blocks, every other block becomes a section, and the passes follow in a fixed order
// that they depend on.
#include "layout/lines/text_lines.h"
#include "layout/nodes/blocks.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"
#include "layout/sections/sections.h"
#include "layout/sections/text/text.h"
#include "layout/sections/titles/titles.h"
#include "layout/tables/tables.h"

namespace nuv::layout {

SectioningState sectioning;

namespace {

/// Puts a setting back at the end of the scope.
class Restore {
  public:
    explicit Restore(int& setting) : setting_(setting), saved_(setting) {}
    ~Restore() { setting_ = saved_; }
    Restore(const Restore&) = delete;
    Restore& operator=(const Restore&) = delete;

  private:
    int &setting_, saved_;
};

// ---- growing

/// Drops the null entries and numbers the rest.
int compact_list(RectBlock** list, int count, uint16_t RectBlock::*position) {
    int kept = 0;
    for (int i = 0; i < count; i++) {
        if (list[i] == nullptr) continue;
        list[i]->*position = static_cast<uint16_t>(kept);
        list[kept++] = list[i];
    }
    return kept;
}

struct JoiningGaps {
    int vertical = 0, horizontal = 0;
};

JoiningGaps joining_gaps(RectBlock** ylist, RectBlock** xlist, int count, const RectBlock* block) {
    Settings& s = settings;
    const int size = s.C_SIZE;
    JoiningGaps gap;
    if (count > 0) {
        gap_finding(ylist, xlist, count, &gap.vertical, &gap.horizontal);
        if (one_column_type(ylist, count, block)) {
            s.column_condition = 1;
            s.loose_gap = std::min(block->width / 4, 4 * s.C_SIZE2);
        }
    }
    if (s.column_condition == 1)
        gap.horizontal = s.loose_gap;
    else if (gap.horizontal > 3 * size)
        gap.horizontal = 3 * size;
    else if (gap.horizontal < size / 2)
        gap.horizontal = gap.vertical > 2 * size ? (size + 1) / 2 : size / 2;
    gap.vertical = std::clamp(gap.vertical, size / 2, 3 * size);
    if (s.column_condition != 1 && gap.horizontal > 2 * size) {  // loosely set text
        gap.vertical += s.VSPOINTI;
        gap.horizontal -= s.HSPOINTI;
    }
    return gap;
}

/// Moves all text blocks of the container into titles and text sections.
void grow_text(SectionBlock* section, RectBlock* block) {
    int count = count_block(block->text_head);
    Scratch<RectBlock*> xlist(count), ylist(count);
    int n = 0;
    for (RectBlock* b = block->text_head; b != nullptr; b = b->next)
        xlist[n] = ylist[n] = b, n++;
    hpsort_wordoffset(xlist.get(), count, &RectBlock::x0);
    compact_list(ylist, count, &RectBlock::y_order);
    compact_list(xlist, count, &RectBlock::nt_state);

    title_scan(block, section, ylist, xlist, count);
    compact_list(xlist, count, &RectBlock::nt_state);
    count = compact_list(ylist, count, &RectBlock::y_order);

    const JoiningGaps gap = joining_gaps(ylist, xlist, count, block);
    uint16_t remaining = block->text_count;
    while (block->text_head != nullptr) {
        remaining = block->text_count;
        const SectionBlock* before = section->text_tail;
        SectionBlock* text = new_section(section);
        // Later passes tell grown text by its number from what was split off, which has none.
        text->number = static_cast<uint16_t>(before ? before->number + 1 : 1);
        put_block_into_section(block, text, ylist, count, gap.vertical, gap.horizontal);
        text->kind = kText;
    }
    if (section->kind == kGround) block->text_count = remaining;
}

// ---- lines

/// Splits the sections that came from one, up to `end`, at the rules across their lines.
void split_at_solid_lines(SectionBlock* first, const SectionBlock* end, SectionBlock* container) {
    if (first->dir == kUndecided || first->next == end) return;
    for (SectionBlock* s = first; s != end && s != nullptr; s = s->next) {
        if (s->dir == kUndecided) continue;
        const int rule = s->dir == kHorizontal ? kVerticalRule : kHorizontalRule;
        if (solidline_between(rule, s, container)) s = s->next;  // the piece behind the rule
    }
}

void build_lines(SectionBlock* container) {
    for (SectionBlock *s = container->text_head, *next; s != nullptr; s = next) {
        next = s->next;
        SectionBlock* before = s->prev;
        angle_and_split(s, container);
        SectionBlock* first = before ? before->next : container->text_head;
        split_at_solid_lines(first, next, container);
    }
}

void rearrange_lines(SectionBlock* container) {
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next) {
        if (s->dir == kVertical)
            vline_rearrange(s);
        else if (s->dir == kHorizontal)
            hline_rearrange(s);
        else
            count_set_line(s);
    }
}

// ---- the page's skew: a mean over the containers, weighted by their lines

class SkewEstimate {
  public:
    /// Adds the container's text to the page's estimate.
    void measure(const SectionBlock* container) {
        before_ = sectioning;
        if (container->text_head != nullptr) skew_ = doc_skew(container, &lines_);
        if (skew_ != kNoSkew && lines_ >= kEnoughLines) add_to(before_);
    }
    /// A steep value may come from sections that the passes have put right since: a better one
    /// takes its place.
    void measure_again(const SectionBlock* container) {
        if (!steep() || lines_ < kEnoughLines) return;
        if (container->text_head != nullptr) skew_ = doc_skew(container, &lines_);
        if (!steep() && lines_ != 0) add_to(before_);
    }

  private:
    static constexpr int kEnoughLines = 20;
    static constexpr int kSteep = 150;  // 1/100 degree

    bool steep() const { return skew_ >= kSteep || skew_ <= -kSteep; }
    void add_to(const SectioningState& state) {
        const int64_t sum = int64_t{lines_} * skew_ + int64_t{state.page_skew} * state.total_line;
        sectioning.total_line = state.total_line + lines_;
        sectioning.page_skew = static_cast<int>(sum / sectioning.total_line);
    }

    SectioningState before_{};
    int skew_ = kNoSkew, lines_ = 0;
};

// ---- containers

void run_passes(SectionBlock* section, RectBlock* block) {
    const Settings& s = settings;
    if (section->text_head != nullptr) split_textsec_by_line(section, block);
    move_nontext_to_sec(block, section);
    detect_noise_text(section, 50, 0);
    build_lines(section);
    check_decorative_line(section);
    SkewEstimate skew;
    skew.measure(section);

    combine_text_title(section);
    square_picture_test(section);
    handle_overlap_textblock(section);
    combine_littleskew(section);
    combine_littleline(section);
    combine_same_text(section, s.HSFONT15, s.VSFONT15);
    if (section->text_head != nullptr) combine_textsection(section, block);
    combine_nontextsection(section);
    transform_title_to_text(section);
    combine_regtest_and_text(section);
    combine_regtest_and_pic(section);
    transform_tpic_to_pic(section);
    final_combine(section, 2 * s.HSFONT15, 2 * s.VSFONT15);
    move_title_to_text(section);
    sort_tntsec_of(section->texts());

    detect_noise_text(section, 15, 1);
    check_thin_textline(section);
    handle_small_text(section);
    detect_textoverlap(section);
    split_secline_by_line(section);
    transfer_overlap_text_to_pic(section);
    handle_smallpic_overlap(section);
    check_text_direction(section);
    combine_broken_sec(section);
    combine_littleline(section);
    check_pic_from_unknown(section);
    while (final_combine_ltitle(section)) {
    }
    while (final_combine(section, s.C_SIZE2, s.C_SIZE2)) {
    }

    detect_noise_text(section, 30, 1);
    final_piccombine(section);
    text_split_by_smallpic(section);
    detect_text_in_dummy(section);
    detect_overlap(section);
    split_text_nonrect(section);
    rearrange_lines(section);
    single_pixel_to_text(section);
    smalliso_to_text(section);
    skew.measure_again(section);
}

/// Sections the grounds inside a picture, or inside a part of a dummy group.
void section_picture(SectionBlock* picture) {
    RectBlock* block = picture->block_head;
    if (!has_ground(block)) return;
    const Restore document_type(settings.DOCUMENT_T);
    if (block->flags & kBrokenTable) settings.DOCUMENT_T = kHorizontal;
    ini_section_block(picture, block, 0);
}

void section_child(SectionBlock* child, SectionBlock* parent) {
    if (child->kind == kPicture || child->kind == kHalftone) {
        if (child->sflags & kDummyGroup) {
            for (SectionBlock* member = child->nt_head; member != nullptr; member = member->next)
                section_picture(member);
        } else {
            section_picture(child);
            detect_pic_inside_pic(child);
        }
        return;
    }
    if (child->kind == kGround && parent->kind == kFrame) child->parent = parent;
    if ((child->kind & (kTable | kFrame | kGround)) && child->block_head != nullptr)
        ini_section_block(child, child->block_head, 0);
}

}  // namespace

void sectionblock_form(SectionBlock* section, RectBlock* block) {
    Settings& s = settings;
    s.column_condition = s.loose_gap = 0;
    sectioning.first_del = sectioning.current_del = nullptr;
    if (section->kind == kFrame) {  // its text lies in its grounds
        move_nontext_to_sec(block, section);
        if (section->sflags == kFrameTable) v4_indexing_xframe(section);
        return;
    }

    const Restore column_style(s.COLUMN_STYLE);
    if (section->kind == kGround && section->height < s.IMAGE_HEIGHT / 4 &&
        section->width < s.IMAGE_WIDTH / 2)
        s.COLUMN_STYLE = 1;
    grow_text(section, block);
    run_passes(section, block);
}

void ini_section_block(SectionBlock* section, RectBlock* block, int top) {
    if (top) sectioning = {kNoSkew, 0, nullptr, nullptr};
    section->block_head = section->block_tail = block;
    copy_rect_erect(*block, *section);
    if (block->text_head != nullptr || block->nt_head != nullptr) {
        if (block->kind & kTable) v4_t2f_conversion(section, block);
        sectionblock_form(section, block);
        block->text_head = block->text_tail = block->nt_head = block->nt_tail = nullptr;
    }

    for (SectionBlock* child = section->nt_head; child != nullptr; child = child->next)
        if (section->kind != kTable || child->kind != kGround) section_child(child, section);
    if (section->kind != kTable) section->skew = static_cast<int16_t>(sectioning.page_skew);

    if (!top) return;
    check_nt_of_hpic(section);
    clean_dummy_node(section, 0);
    check_nt_of_pic(section);
    detect_overlap2(section);
}

}  // namespace nuv::layout
