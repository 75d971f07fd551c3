// Specks that were taken for text.
//
// Scans carry dirt, crumbs of halftones and rows of dots. A section in which tiny pieces prevail is
// noise, unless they stand in thin dense bands as a leader does, or in lines as high as type, or
// the section reads as text all the same. A lone speck is set aside until the text that it may
// belong to is whole.
#include "layout/nodes/profile.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/sections.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

bool tiny(const RectBlock* b) {
    return b->height <= settings.VSPOINTI && b->width <= settings.HSPOINTI;
}

/// As high as the page's letters and digits mostly are.
bool letter_high(const RectBlock* b) {
    return 3 * b->height >= 2 * settings.C_SIZE && b->height <= settings.C_SIZE15;
}

struct PieceCount {
    int all = 0, tiny = 0, letters = 0;

    explicit PieceCount(const SectionBlock* section) {
        for_each_piece(section, [&](const RectBlock* b) {
            all++;
            tiny += layout::tiny(b);
            letters += letter_high(b) && !layout::tiny(b);
        });
    }
    /// Whether the pieces that aren't tiny are letters or digits, and the tiny ones their points:
    /// dates, numbered clauses, sums. Crumbs of a picture come in all sizes.
    bool punctuated() const { return 2 * letters >= all && 10 * letters >= 9 * (all - tiny); }
    /// From this number of tiny pieces on nothing else is asked.
    int prevailing() const { return 3 * all / 4; }
};

/// How the tiny pieces of a section lie along one axis.
class TinyProfile {
  public:
    TinyProfile(const SectionBlock* section, Axis axis)
        : first_((*section).*axis.first),
          last_((*section).*axis.last),
          covering_(last_ + 1),
          beginning_(last_ + 1) {
        for_each_piece(section, [&](const RectBlock* b) {
            if (!tiny(b)) return;
            const int first = std::max<int>(first_, (*b).*axis.first);
            const int last = std::min<int>(last_, (*b).*axis.last);
            if (first <= last) beginning_[first]++;
            for (int at = first; at <= last; at++)
                covering_[at]++;
        });
    }

    /// The pieces that begin in dense bands no thicker than a leader, or directly before them.
    int in_thin_bands(int thickest) {
        constexpr int kFewest = 12;
        const int dense = std::max(kFewest, max_of_array(first_, last_, covering_)) / 2;
        int found = 0;
        for (int at = first_; at <= last_; at++) {
            if (covering_[at] <= dense) continue;
            const int start = at;
            int pieces = at > first_ ? beginning_[at - 1] : 0;
            for (; at <= last_ && covering_[at] > dense; at++)
                pieces += beginning_[at];
            if (at - start <= thickest) found += pieces;
        }
        return found;
    }
    /// Ten times the variance of the places they cover.
    int spread() { return std_array(covering_, first_, last_); }

  private:
    int first_, last_;
    Scratch<int16_t> covering_, beginning_;
};

/// Whether the tiny pieces of a large section stand in rows, or close together.
bool in_order(const SectionBlock* section, int tiny_pieces) {
    const Settings& s = settings;
    TinyProfile rows(section, kRows), columns(section, kColumns);
    const int in_bands = rows.in_thin_bands(s.VSPOINTI + 2) + columns.in_thin_bands(s.HSPOINTI + 2);
    return 100 * in_bands >= 80 * tiny_pieces || rows.spread() < 10 * s.HSPOINTI * s.HSPOINTI ||
           columns.spread() < 10 * s.VSPOINTI * s.VSPOINTI;
}

bool large(const SectionBlock* section) {
    const Settings& s = settings;
    return (section->height > s.C_SIZE15 && section->width > s.MAXFONT_HRI / 2) ||
           (section->width > s.C_SIZE15 && section->height > s.MAXFONT_VRI / 2);
}

/// Whether the section is one line in the end: the pieces built as its lines lie side by side.
bool single_line(const SectionBlock* section) {
    constexpr int kSideBySide = 3000;
    if (section->line_head == nullptr) return true;
    if (line_of(section) > 2) return false;
    if (section->line_head == section->line_tail || section->dir == kUndecided) return true;
    const Axis across = section->dir == kHorizontal ? kRows : kColumns;
    return across.overlap(*section->line_head, *section->line_tail) > kSideBySide;
}

/// Whether a section has the lines of a column of text: bands of pieces as high as type, with white
/// between them, none far from the usual height. Thin type that a coarse scan breaks into strokes
/// still stands in them, and each may have a dotted one below it to write on. Dirt fills the rows,
/// and a dotted ground makes more of the low ones.
bool has_lines(const SectionBlock* section) {
    constexpr int kFewest = 4, kFewestDots = 8;
    Profile rows(section->y0, section->y1);
    for_each_piece(section, [&](const RectBlock* b) { rows.add(b->y0, b->y1); });
    int lines = 0, like_type = 0, dotted = 0;
    for (int y = rows.first(); y <= rows.last(); y++) {
        if (rows[y] == 0) continue;
        const int first = y;
        while (y < rows.last() && rows[y + 1] != 0)
            y++;
        const int height = y - first + 1;
        if (height <= settings.VSPOINTI && rows.largest(first, y) >= kFewestDots) {
            dotted++;
            continue;
        }
        lines++;
        like_type += height > settings.VSPOINTI && height <= settings.C_SIZE2;
    }
    return lines >= kFewest && 10 * like_type >= 9 * lines && dotted <= lines;
}

/// The last word on a section in which tiny pieces are many.
bool is_noise(const SectionBlock* section, const PieceCount& n, const SectionBlock* container) {
    const Settings& s = settings;
    if (large(section) && has_lines(section)) return false;
    if (n.tiny >= n.prevailing()) return true;
    if (n.punctuated()) return false;
    // A line that fills a low or narrow container stays.
    const bool fills =
        (section->dir == kHorizontal && section->width > s.C_SIZE2 &&
         container->height < s.VSFONT15) ||
        (section->dir == kVertical && section->height > s.C_SIZE2 && container->width < s.HSFONT15);
    if (fills && !spec_mode(Stage::kPlainSections)) return false;
    return section->height <= s.C_SIZE2 || section->width <= s.C_SIZE2 ||
           (good_dotted_line(section) && single_line(section));
}

bool suspicious(const SectionBlock* section, const PieceCount& n, int min_count,
                const SectionBlock* container) {
    return (n.all >= min_count && n.tiny > n.all / 3) ||
           (n.all >= 10 && n.tiny >= 4 * n.all / 5 &&
            touch_other_sec(section, section, container) == nullptr);
}

/// Whether no taller text stands right beside the speck. The texts come from top to bottom.
bool stands_apart(const SectionBlock* speck, const TextFinder& texts) {
    const int reach = settings.VSFONT;
    Rect beside = widened(*speck, reach, 0);  // met by what begins above and ends below
    beside.y0 = static_cast<int16_t>(speck->y1 + reach);
    beside.y1 = static_cast<int16_t>(speck->y0 - reach);
    const int found = texts.meeting_or_below(beside, 0);
    return found == texts.count() || texts[found]->y0 > beside.y1;
}

bool lone_speck(const SectionBlock* section, const PieceCount& n, const TextFinder& texts) {
    return n.all == 1 && section->height < settings.VSPOINTI &&
           section->width <= settings.HSPOINTI && stands_apart(section, texts);
}

}  // namespace

void detect_noise_text(SectionBlock* container, int min_count, int sandwich) {
    TextFinder texts(container->text_head);
    for (int i = 0; i < texts.count(); i++) {
        SectionBlock* s = texts[i];
        const PieceCount n(s);
        if (!suspicious(s, n, min_count, container)) {
            if (!lone_speck(s, n, texts)) continue;
            texts.drop(i);
            remove_section(container->texts(), s);
            append_node(List<SectionBlock>{sectioning.first_del, sectioning.current_del}, s);
        } else if (sandwich && sandwiched_by_tsec(s, container)) {
            continue;
        } else if (large(s) && in_order(s, n.tiny)) {
            s->sflags |= kNoiseLike;
        } else if (is_noise(s, n, container)) {
            texts.drop(i);
            make_noise_section(s, container);
        }
    }
}

}  // namespace nuv::layout
