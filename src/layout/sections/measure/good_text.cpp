// Whether a section taken for text reads as text, or is a scatter of specks or small strokes.
//
// Lines that are thick, or that follow one another at the same thickness, speak for text; a large
// share of small pieces speaks against it. Without such evidence a large section is judged by how
// evenly its pieces are sized, a small one by its shape and by the text it is aligned with.
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

// ---- lines

/// One line as seen across the writing direction: where it lies, how thick and how long it is.
struct LineShape {
    int first, last, thickness, length;

    LineShape(const TextLine& line, int direction)
        : first(direction == kHorizontal ? line.y0 : line.x0),
          last(direction == kHorizontal ? line.y1 : line.x1),
          thickness(direction == kHorizontal ? line.height : line.width),
          length(direction == kHorizontal ? line.width : line.height) {}
};

/// Whether the second line goes on where the first one ends, at much the same thickness. Vertical
/// lines run from right to left, so their gap is always small enough.
bool like_pair(const LineShape& line, const LineShape& next) {
    return line.thickness > settings.VSPOINTI + 1 && 2 * line.thickness < line.length &&
           next.first - line.last < line.thickness && 2 * line.thickness / 3 < next.thickness &&
           next.thickness < 3 * line.thickness / 2;
}

/// Whether the section has several lines that look like writing.
bool has_text_lines(const SectionBlock* section) {
    if (section->dir != kHorizontal && section->dir != kVertical) return false;
    const int thin = std::min(5 * settings.VSFONT / 6, settings.C_SIZE) - 1;
    int big = 0, pairs = 0;
    for (const TextLine* l = section->line_head; l != nullptr; l = l->next) {
        const LineShape line(*l, section->dir);
        if (l->next == nullptr) {
            big += line.thickness > thin;
            break;
        }
        const LineShape next(*l->next, section->dir);
        if (line.last >= next.first && next.last >= line.first) continue;
        if (line.thickness > thin)
            big++;
        else
            pairs += like_pair(line, next);
    }
    return big > 1 || big + pairs > 2;
}

// ---- pieces

struct PieceCounts {
    int all = 0, small = 0, specks = 0;
};

PieceCounts count_pieces(const SectionBlock* section) {
    const Settings& s = settings;
    const int low = std::max(s.C_SIZE / 2, s.VSPOINTI), narrow = std::max(s.C_SIZE / 2, s.HSPOINTI);
    const int thin_width = (s.HSPOINTI + s.HSFONT05) / 2;
    const int thin_height = (s.VSPOINTI + s.VSFONT05) / 2;

    PieceCounts counts;
    const auto count = [&](const RectBlock* b, bool in_line) {
        const int w = b->width, h = b->height;
        const bool stroke =
            in_line && ((w < thin_width && h > s.C_SIZE2) || (h < thin_height && w > s.C_SIZE2));
        counts.all++;
        if (!(h <= low && w <= narrow) && h >= 3 && w >= 3 && !stroke) return;
        counts.small++;
        counts.specks += h < 3 && w < 3;
    };
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next)
        for_each_piece(line->first_block, [&](const RectBlock* b) { count(b, true); });
    for_each_piece(section->block_head, [&](const RectBlock* b) { count(b, false); });
    return counts;
}

/// Whether the pieces differ in size by half their mean or more, measured across the lines.
bool uneven_sizes(const SectionBlock* section) {
    const bool vertical = section->dir == kVertical;
    const int speck = vertical ? settings.HSPOINTI : settings.VSPOINTI;
    int64_t count = 0, sum = 0, squares = 0;
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next)
        for (const RectBlock* b = line->first_block; b != nullptr; b = b->next) {
            const int64_t size = vertical ? b->width : b->height;
            if (size <= speck) continue;
            count++;
            sum += size;
            squares += size * size;
        }
    if (count == 0) return false;
    const int64_t mean10 = 10 * sum / count;
    const int64_t variance10 = 10 * squares / count - 10 * sum * sum / (count * count);
    return mean10 * mean10 / 4 <= 10 * variance10;
}

// ---- small sections

/// Whether a section or line is as thick as a line of text and longer than `length`.
bool like_line(const ErectRect* section, int length) {
    const auto thick = [](int size) {
        return settings.C_SIZE / 2 < size && size < settings.C_SIZE2;
    };
    return (thick(section->height) && section->width > length) ||
           (thick(section->width) && section->height > length);
}

/// Whether one of several lines does by itself what a single line does.
bool has_long_line(const SectionBlock* section) {
    for (const TextLine* l = section->line_head; l != nullptr; l = l->next)
        if (like_line(l, settings.C_SIZE4)) return true;
    return false;
}

/// Whether another section of the list stands near, in the same row or column.
bool aligned_with_neighbour(const SectionBlock* section, const TextFinder* texts) {
    const int reach = 3 * settings.C_SIZE;
    const Rect area = widened(*section, reach, reach);
    const auto aligned = [&](const SectionBlock* s) {
        return if_bs_rect_overlap(*s, area) &&
               (kRows.overlap(*s, *section) > kHalf || kColumns.overlap(*s, *section) > kHalf);
    };
    if (texts != nullptr) {
        for (int i = 0; (i = texts->meeting(area, i)) < texts->count(); i++)
            if ((*texts)[i] != section && aligned((*texts)[i])) return true;
        return false;
    }
    for (const SectionBlock* s = section->prev; s != nullptr; s = s->prev)
        if (aligned(s)) return true;
    for (const SectionBlock* s = section->next; s != nullptr; s = s->next)
        if (aligned(s)) return true;
    return false;
}

bool small_section_reads(const SectionBlock* section, const PieceCounts& n,
                         const TextFinder* texts) {
    if (n.all > 2 && (n.specks > n.all / 2 || n.small >= 2 * n.all / 3)) return false;
    if (n.all > 5 && n.small > n.all / 2) return false;
    if (section->height <= settings.VSPOINTI && section->width <= settings.HSPOINTI) return false;
    return (n.all > 2 && like_line(section, settings.C_SIZE2)) ||
           like_line(section, settings.C_SIZE4) || has_long_line(section) ||
           aligned_with_neighbour(section, texts);
}

// ---- the judgement

/// Whether the section is too much made of small pieces to be looked at any further.
bool mostly_small(const SectionBlock* section, const PieceCounts& n, bool lines) {
    if (n.all <= 9) return false;
    if (n.specks >= n.all / 2 || n.small >= 2 * n.all / 3) return true;
    return !lines && n.small > 10 && n.small > n.all / 2 &&
           section->height < settings.MAXFONT_VRI15 && section->width < settings.MAXFONT_HRI15;
}

/// `texts` may be the list that the section stands in; null: the list is walked.
TextAnswer judge(SectionBlock* section, const TextFinder* texts) {
    const Settings& s = settings;
    const bool lines = has_text_lines(section);
    const PieceCounts n = count_pieces(section);
    const bool noise_like = section->sflags & kNoiseLike;
    section->tags |= kPoorText;  // until it proves otherwise

    if (!lines && n.all > 9 && n.specks > n.all / 2) return noise_like ? kReadsAsText : kNoText;
    if (lines) {
        if (n.small < n.all / 2) return kReadsAsText;
        if (section->height > s.C_SIZE2 && section->width > s.C_SIZE2 && good_dotted_line(section))
            return kDottedRow;
        if (noise_like || (section->dir == kHorizontal && section->width >= s.MAXFONT_HRI15) ||
            (section->dir == kVertical && section->height >= s.MAXFONT_VRI15))
            return kReadsAsText;
    }
    if ((section->kind != kText && n.all == 1) || mostly_small(section, n, lines)) return kNoText;
    if (section->kind != kText) return kReadsAsText;
    if (n.all <= 10) return small_section_reads(section, n, texts) ? kReadsAsText : kNoText;
    if (!uneven_sizes(section)) return kReadsAsText;
    section->tags &= static_cast<uint8_t>(~kPoorText);  // no text, but not made of specks either
    return kNoText;
}

int judge_and_mark(SectionBlock* section, const TextFinder* texts) {
    const TextAnswer answer = judge(section, texts);
    if (answer != kNoText) section->tags &= static_cast<uint8_t>(~kPoorText);
    return answer;
}

}  // namespace

int good_textsec(SectionBlock* section) {
    return judge_and_mark(section, nullptr);
}

void good_textsecs(SectionBlock* container) {
    const TextFinder texts(container->text_head);
    for (int i = 0; i < texts.count(); i++)
        judge_and_mark(texts[i], &texts);
}

}  // namespace nuv::layout
