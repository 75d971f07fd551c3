// How regular the lines of a text section look.
//
// Each line is judged by the sizes of its components: a real line holds several of about the same
// size. The section's grade follows from how many of its lines do.
#include "layout/lines/text_lines.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {
namespace {

// A grade is stored in the section's skew word. kRegular takes its number from the header's
// constant, so code that knows only kRegularLines can test for it.
enum Grade : int16_t {
    kNoGrade = 0,  // no lines, or a small section of undecided direction
    kRegular = kRegularLines,
    kOrdinary = 2,
    kSparse = 3,  // one line, mostly specks
    kIrregular = 4,
};

// Bits that line_height_proper combines for one line. The component bits count only what is larger
// than a speck, and three or four such components set none of them. Having one bit of kBad is
// enough to make a line bad.
enum LineLook {
    kSpecksOnly = 1,
    kOneComponent = 2,
    kTwoComponents = 4,
    kManyComponents = 8,
    kUneven = 32,
    kMostlySpecks = 64,
    kOneHuge = 128,
    kBad = kSpecksOnly | kUneven | kOneHuge,
};

/// The sizes that components of a section's lines are compared with, across the writing.
struct Measure {
    // Sizes are heights in horizontal writing and widths otherwise. Another direction would count
    // as vertical here, so check_text_proper sorts those sections out first.
    explicit Measure(const SectionBlock* section) : horizontal(section->dir == kHorizontal) {
        const Settings& s = settings;
        const bool title = section->kind & kTitleBit;
        speck = horizontal ? s.VSPOINTI : s.HSPOINTI;
        huge = 2 * (horizontal ? s.VSFONT15 : s.HSFONT15);
        // A title has larger type: the speck limit doubles, while the huge limit is derived anew
        // from the larger font setting.
        if (title) {
            speck *= 2;
            huge = 2 * (horizontal ? s.VSFONT2 : s.HSFONT2);
        }
    }
    int of(const ErectRect& rect) const { return horizontal ? rect.height : rect.width; }

    bool horizontal;
    int speck, huge;
};

/// Whether a small component goes with the main one of its line, like the dot of an i.
bool is_accom_dot(bool horizontal, const RectBlock* c, const RectBlock* main) {
    // Only the position along the writing is compared: the component may begin less than a speck
    // before the main one and end less than a font size behind it. The first test keeps out long
    // flat pieces such as dashes, which are at least twice as long as they are thick.
    const Settings& s = settings;
    if (horizontal)
        return c->width < 2 * c->height && c->x0 > main->x0 - s.HSPOINTI &&
               c->x1 < main->x1 + s.HSFONT;
    return c->height < 2 * c->width && c->y0 > main->y0 - s.VSPOINTI && c->y1 < main->y1 + s.VSFONT;
}

// Specks are tested too, not just the larger components. A line that holds nothing but `main`
// passes.
bool all_accompany(const TextLine* line, const RectBlock* main, bool horizontal) {
    for (const RectBlock* c = line->first_block; c != nullptr; c = c->next)
        if (c != main && !is_accom_dot(horizontal, c, main)) return false;
    return true;
}

// `count` and `mean` cover only the components above speck size, so the loop has to skip the same
// ones. One huge component settles the answer at once.
bool sizes_vary(const TextLine* line, const Measure& measure, int count, int mean) {
    // With a mean of 20 and a speck limit of 5, sizes from 8 to 30 are normal and a 32 is odd. The
    // speck limit takes over as the lower bound when the mean is small.
    const int lowest = std::max(2 * mean / 5, measure.speck), highest = 3 * mean / 2;
    int odd = 0;
    for (const RectBlock* c = line->first_block; c != nullptr; c = c->next) {
        const int size = measure.of(*c);
        if (size <= measure.speck) continue;
        if (size > measure.huge) return true;
        odd += size < lowest || size > highest;
    }
    constexpr int kMostOdd = 30;  // percent
    // Of five components one may be odd (100 against 150), but two are too many (200). The second
    // test catches a line more than about three times as large as its typical component, as when
    // pieces are scattered across it.
    return 100 * odd > kMostOdd * count || mean < measure.of(*line) / 3;
}

// Describes one line by LineLook bits. Specks count in `components` but stay out of `count` and
// `sum`, so they can't pull the mean down; they matter only through their share. The case is then
// chosen by the number of larger components, because a mean says little about one or two.
int line_height_proper(const TextLine* line, const Measure& measure) {
    int components = 0, count = 0, sum = 0;
    const RectBlock* first_two[2] = {};
    for (const RectBlock* c = line->first_block; c != nullptr; c = c->next) {
        components++;
        if (measure.of(*c) <= measure.speck) continue;
        if (count < 2) first_two[count] = c;
        count++;
        sum += measure.of(*c);
    }
    if (components == 0) return 0;
    if (count == 0) return kSpecksOnly;

    constexpr int kFew = 48;  // percent
    // Two larger components among five give 200 < 240, so the line is mostly specks; five among
    // ten give 500 against 480 and it isn't.
    int look = 100 * count < kFew * components ? kMostlySpecks : 0;
    // A single component has nothing to be compared with, so the small pieces around it decide:
    // one that lies too far off or is too flat makes the line uneven.
    if (count == 1) {
        const RectBlock* main = first_two[0];
        look |= kOneComponent;
        if (measure.of(*main) > measure.huge) look |= kOneHuge;
        return all_accompany(line, main, measure.horizontal) ? look : look | kUneven;
    }
    if (count == 2) {
        constexpr int kLeast = 80, kMost = 130;  // percent
        // Heights of 24 and 20 give 120 and pass; 30 and 20 give 150 and are uneven.
        const int ratio = 100 * first_two[0]->height / first_two[1]->height;
        return look | kTwoComponents | (ratio < kLeast || ratio > kMost ? kUneven : 0);
    }
    if (count > 4) look |= kManyComponents;
    return sizes_vary(line, measure, count, sum / count) ? look | kUneven : look;
}

// The order of the tests matters: a line that is both bad and mostly specks is irregular, not
// sparse. Without either flaw, it takes five larger components to be regular.
Grade grade_of_one_line(const SectionBlock* section) {
    const int look = line_height_proper(section->line_head, Measure(section));
    if (look & kBad) return kIrregular;
    if (look & kMostlySpecks) return kSparse;
    return look & kManyComponents ? kRegular : kOrdinary;
}

// Counts bad and good lines; the rest are neutral and merely dilute both shares. The caller has
// made sure that there is a line, otherwise zero bad of zero lines would count as irregular.
Grade grade_of_lines(const SectionBlock* section) {
    const Measure measure(section);
    int lines = 0, bad = 0, good = 0;
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next) {
        lines++;
        const int look = line_height_proper(line, measure);
        if (look & kBad) {
            bad++;
            continue;
        }
        const bool elongated =
            measure.horizontal ? line->width > 3 * line->height : line->height > 3 * line->width;
        // One or two components never prove a line good, however long it is. Three or four do if
        // the line is over three times as long as it is thick, and five or more do in any shape.
        good +=
            !(look & (kOneComponent | kTwoComponents)) && ((look & kManyComponents) || elongated);
    }
    constexpr int kMostBad = 58, kMostlyGood = 65;  // percent
    // Three bad lines of five (300 > 290) make the section irregular, two don't. A single bad line
    // is not enough unless there is no other, so one of two is tolerated.
    if (bad == lines || (bad > 1 && 100 * bad > kMostBad * lines)) return kIrregular;
    if (good == lines) return kRegular;
    // Two good lines of three suffice (200 > 195), three of five don't (300 against 325).
    return good >= 2 && 100 * good > kMostlyGood * lines ? kRegular : kOrdinary;
}

Grade check_text_proper(const SectionBlock* section) {
    if (section->line_head == nullptr) return kNoGrade;
    // Without a direction there is no telling which side of a component to measure, so only the
    // section's size counts. Being small on one side is enough to leave it ungraded.
    if (section->dir != kHorizontal && section->dir != kVertical) {
        const int size = settings.C_SIZE4;
        return section->width <= size || section->height <= size ? kNoGrade : kIrregular;
    }
    return section->line_head == section->line_tail ? grade_of_one_line(section)
                                                    : grade_of_lines(section);
}

}  // namespace

// Grades the text children and then descends through the non-text ones. The section passed in gets
// no grade itself, and the earlier skew value of a text child is overwritten.
void b6_set_text_property(SectionBlock* section) {
    for (SectionBlock* text = section->text_head; text != nullptr; text = text->next)
        text->skew = check_text_proper(text);
    for (SectionBlock* child = section->nt_head; child != nullptr; child = child->next)
        b6_set_text_property(child);
}

}  // namespace nuv::layout
