// The passes of sectioning in their order.
//
// Each pass rests on what those before it left, so the order is part of the method. To see what
// each one does to a place on a page, run `layoutdump PAGE --trace X,Y`.
#include "layout/sections/passes.h"

#include <iterator>

#include "layout/lines/text_lines.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"
#include "layout/sections/sections.h"
#include "layout/sections/text/text.h"
#include "layout/sections/titles/titles.h"

namespace nuv::layout {

PassObserver pass_observer = nullptr;

namespace {

// ---- lines

/// Splits the sections that came from one, up to `end`, at the rules across their lines.
void split_at_solid_lines(SectionBlock* first, const SectionBlock* end, SectionBlock* container) {
    // If first is directly followed by end, the section came through angle_and_split in one piece
    // and is left alone here.
    if (first->dir == kUndecided || first->next == end) return;
    for (SectionBlock* s = first; s != end && s != nullptr; s = s->next) {
        if (s->dir == kUndecided) continue;
        // Horizontal lines run along x, so only a vertical rule can cut them, and the reverse
        // holds for vertical text.
        const int rule = s->dir == kHorizontal ? kVerticalRule : kHorizontalRule;
        // Stepping here and again in the loop header passes over the new piece, so it is not
        // tested against the rules a second time. A true result must therefore leave a section
        // after s.
        if (solidline_between(rule, s, container)) s = s->next;  // the piece behind the rule
    }
}

void build_lines(SectionBlock* container) {
    for (SectionBlock *s = container->text_head, *next; s != nullptr; s = next) {
        // Both neighbours are taken before the split, because s may not be the first piece
        // afterwards. If B in the list A, B, C becomes B1 and B2, then A->next up to C covers just
        // the new pieces, and the walk goes on at C without splitting them again.
        next = s->next;
        SectionBlock* before = s->prev;
        angle_and_split(s, container);
        SectionBlock* first = before ? before->next : container->text_head;
        split_at_solid_lines(first, next, container);
    }
}

void rearrange_lines(SectionBlock* container) {
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next) {
        // Merging needs a known direction, so undecided text only has its lines counted.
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
        // The state is saved before this container adds anything, so that measure_again can start
        // from it and replace the first value instead of counting the container twice.
        before_ = sectioning;
        if (container->text_head != nullptr) skew_ = doc_skew(container, &lines_);
        // A container without text keeps kNoSkew and zero lines and adds nothing. Neither does one
        // with fewer than 20 lines, whose slant is too weak a sample for the page.
        if (skew_ != kNoSkew && lines_ >= kEnoughLines) add_to(before_);
    }
    /// A steep value may come from sections that the passes have put right since: a better one
    /// takes its place.
    void measure_again(const SectionBlock* container) {
        // Only a steep value from enough lines is worth replacing. A container with too few lines
        // added nothing in measure and adds nothing now.
        if (!steep() || lines_ < kEnoughLines) return;
        if (container->text_head != nullptr) skew_ = doc_skew(container, &lines_);
        // If the new value is steep as well, the first contribution stays. Here a single line is
        // enough, and the test for zero also keeps the divisor in add_to above zero.
        if (!steep() && lines_ != 0) add_to(before_);
    }

  private:
    static constexpr int kEnoughLines = 20;
    // The limit is 1.5 degrees to either side, and a slant of exactly that much already counts as
    // steep.
    static constexpr int kSteep = 150;  // 1/100 degree

    bool steep() const { return skew_ >= kSteep || skew_ <= -kSteep; }
    void add_to(const SectioningState& state) {
        // With 60 lines at 30 so far and 20 new ones at 90, the sum is 1800 + 1800 and the mean
        // 3600 / 80 = 45. The products are taken in 64 bits so that they cannot overflow an int.
        const int64_t sum = int64_t{lines_} * skew_ + int64_t{state.page_skew} * state.total_line;
        // Both fields are computed from the state passed in, not from their current values, which
        // is what lets a second call undo the first. The total must be set before the next line
        // divides by it.
        sectioning.total_line = state.total_line + lines_;
        sectioning.page_skew = static_cast<int>(sum / sectioning.total_line);
    }

    SectioningState before_{};
    int skew_ = kNoSkew, lines_ = 0;
};

// ---- the order

/// What the passes work on.
struct Work {
    SectionBlock* section;  // the container
    RectBlock* block;       // its block
    // Lives as long as one run over the container, which is how measure_skew hands its result to
    // measure_skew_again at the end of the table.
    SkewEstimate skew;
};

// The function is a plain pointer, so the lambdas in the table cannot capture and get everything
// through Work. Names may repeat, as detect_noise_text does with other limits, so only the place
// in the order identifies an entry.
struct Pass {
    const char* name;
    void (*run)(Work&);
    const char* what;  // it does
};

/// A pass that needs nothing but the container.
template <auto pass>
void over(Work& w) {
    // The pass is a template argument, which gives each one its own function of the type that
    // Pass::run expects. A result, if there is one, is dropped.
    pass(w.section);
}

/// The same, left out of plain sectioning.
template <auto pass>
void refine(Work& w) {
    // A pass left out here is still noted by run_passes, so the places stay the same in both
    // modes.
    if (!spec_mode(Stage::kPlainSections)) pass(w.section);
}

// Some neighbours depend on each other: titles are filed among the text before the text is sorted,
// and the slant is measured once build_lines has run. Adding or moving an entry shifts the places
// of all that follow, those of the tree passes included.
constexpr Pass kPasses[] = {
    {"split_textsec_by_line",
     [](Work& w) {
         if (w.section->text_head != nullptr) split_textsec_by_line(w.section, w.block);
     },
     "cuts text at the gaps beside rules and pictures"},
    {"move_nontext_to_sec", [](Work& w) { move_nontext_to_sec(w.block, w.section); },
     "makes a section of every other block"},
    {"detect_noise_text", [](Work& w) { detect_noise_text(w.section, 50, 0); },
     "sets large fields of specks aside"},
    {"build_lines", over<build_lines>, "builds lines, and cuts text at paragraphs and rules"},
    {"check_decorative_line", over<check_decorative_line>, "gives text the rules that adorn it"},
    {"measure_skew", [](Work& w) { w.skew.measure(w.section); }, "measures the slant of the lines"},

    {"part_bylines", over<part_bylines>, "keeps bylines out of the columns below them"},
    {"combine_text_title", over<combine_text_title>, "joins the parts of titles"},
    {"square_picture_test", over<square_picture_test>, "gives pictures their captions and parts"},
    {"handle_overlap_textblock", over<handle_overlap_textblock>, "makes scattered marks noise"},
    {"combine_littleskew", over<combine_littleskew>, "puts overlapping and slanted text right"},
    {"combine_littleline", over<combine_littleline>, "gives underlines to their text"},
    {"combine_same_text",
     [](Work& w) { combine_same_text(w.section, settings.HSFONT15, settings.VSFONT15); },
     "joins text that continues"},
    {"combine_textsection",
     [](Work& w) {
         if (w.section->text_head != nullptr) combine_textsection(w.section, w.block);
     },
     "joins the pieces of columns"},
    {"combine_nontextsection", over<combine_nontextsection>, "joins the pieces of pictures"},
    {"transform_title_to_text", over<transform_title_to_text>, "makes titles that are none text"},
    {"combine_regtest_and_text", refine<combine_regtest_and_text>, "joins candidates with text"},
    {"combine_regtest_and_pic", refine<combine_regtest_and_pic>, "joins candidates with pictures"},
    {"transform_tpic_to_pic", over<transform_tpic_to_pic>, "makes the other candidates pictures"},
    {"final_combine",
     [](Work& w) { final_combine(w.section, 2 * settings.HSFONT15, 2 * settings.VSFONT15); },
     "joins text across wider gaps"},
    {"move_title_to_text", over<move_title_to_text>, "files the titles among the text"},
    {"sort_tntsec_of", [](Work& w) { sort_tntsec_of(w.section->texts()); }, "sorts the text"},

    {"detect_noise_text", [](Work& w) { detect_noise_text(w.section, 15, 1); },
     "sets specks aside"},
    {"check_thin_textline", over<check_thin_textline>, "judges text of one thin line"},
    {"handle_small_text", over<handle_small_text>, "finds a place for small text"},
    {"detect_textoverlap", over<detect_textoverlap>, "groups text that still overlaps"},
    {"split_secline_by_line", over<split_secline_by_line>, "cuts lines at rules"},
    {"transfer_overlap_text_to_pic", over<transfer_overlap_text_to_pic>,
     "settles text that lies across other text"},
    {"handle_smallpic_overlap", over<handle_smallpic_overlap>, "settles small pictures on text"},
    {"check_text_direction", over<check_text_direction>,
     "joins thin lines with the text they cross"},
    {"combine_broken_sec", over<combine_broken_sec>, "joins broken columns"},
    {"combine_littleline", over<combine_littleline>, "gives underlines to their text"},
    {"check_pic_from_unknown", over<check_pic_from_unknown>, "finds captions of pictures"},
    {"final_combine_ltitle",
     [](Work& w) {
         // Repeats until a round reports no join, so final_combine_ltitle must return zero once
         // nothing changes, or the loop would not end.
         while (!spec_mode(Stage::kPlainSections) && final_combine_ltitle(w.section)) {
         }
     },
     "joins the last large titles"},
    {"final_combine",
     [](Work& w) {
         // One join can bring others within reach, hence the repetition. The earlier final_combine
         // entry makes a single round with other gaps.
         while (final_combine(w.section, settings.C_SIZE2, settings.C_SIZE2)) {
         }
     },
     "joins text that continues closely"},
    {"part_level_headings", refine<part_level_headings>,
     "parts the headings of neighbouring columns"},

    {"detect_noise_text", [](Work& w) { detect_noise_text(w.section, 30, 1); },
     "sets specks aside"},
    {"final_piccombine", over<final_piccombine>, "joins pictures that overlap"},
    {"text_split_by_smallpic", over<text_split_by_smallpic>, "cuts text at small pictures"},
    {"detect_text_in_dummy", over<detect_text_in_dummy>,
     "makes small text of picture groups part of them"},
    {"detect_overlap", over<detect_overlap>, "marks text that overlaps pictures"},
    {"split_text_nonrect", over<split_text_nonrect>, "cuts text that bends around something"},
    {"join_table_columns", over<join_table_columns>, "makes rows of the number columns of tables"},
    {"rearrange_lines", over<rearrange_lines>, "merges and numbers the lines"},
    {"single_pixel_to_text", over<single_pixel_to_text>, "gives isolated pixels to their text"},
    {"smalliso_to_text", over<smalliso_to_text>, "gives specks to their text"},
    {"measure_skew_again", [](Work& w) { w.skew.measure_again(w.section); },
     "replaces a steep slant by a better one"},
};

// These work from the root of the tree and get neither a block nor a slant, so they take no Work.
struct TreePass {
    const char* name;
    void (*run)(SectionBlock* root);
    const char* what;
};

constexpr TreePass kTreePasses[] = {
    {"check_nt_of_hpic", check_nt_of_hpic, "drops what lies inside halftones"},
    {"clean_dummy_node", [](SectionBlock* root) { clean_dummy_node(root, 0); },
     "melts groups of pictures into one"},
    {"check_nt_of_pic", check_nt_of_pic, "drops grounds without text"},
    {"detect_overlap2", detect_overlap2, "marks text that overlaps pictures"},
};

}  // namespace

void run_passes(SectionBlock* container, RectBlock* block) {
    Work work{container, block, {}};
    int place = 0;
    for (const Pass& pass : kPasses) {
        pass.run(work);
        // Noted after the pass has run, so the container is seen as the pass left it. Places count
        // from 1.
        note_pass({++place, pass.name, pass.what}, container);
    }
}

void run_tree_passes(SectionBlock* root) {
    // Places go on where the container passes end: with 47 entries in kPasses the first tree pass
    // is number 48.
    int place = static_cast<int>(std::size(kPasses));
    for (const TreePass& pass : kTreePasses) {
        pass.run(root);
        note_pass({++place, pass.name, pass.what}, root);
    }
}

}  // namespace nuv::layout
