// The writing direction of a text section, told from the sizes and the arrangement of its blocks.
//
// Joined letters make wide blocks in horizontal writing and tall ones in vertical writing. Without
// them, blocks that lie in one band tell the direction, then the question whether the nearest
// neighbours lie beside or below a block, and last the white gaps across the section. The answer
// comes with the length to build lines with: 1.5 times the mean block size across the lines.
#include <algorithm>

#include "layout/lines/text_lines.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/node_finder.h"
#include "layout/nodes/profile.h"
#include "layout/nodes/settings.h"
#include "layout/nodes/stages.h"

namespace nuv::layout {
namespace {

// ---- sizes

/// What the sizes of a list of blocks tell. Means in 1/100 pixel, variances times ten.
struct Sizes {
    /// A block is long from `elongated` times its thickness on, which stays below `thickest`.
    Sizes(const RectBlock* head, int elongated, int thickest);

    /// The direction that long blocks agree on.
    int long_blocks_say() const {
        if (wide_blocks > 0 && tall_blocks == 0) return kHorizontal;
        if (tall_blocks > 0 && wide_blocks == 0) return kVertical;
        return kUndecided;
    }

    int max_height = 0, max_width = 0;
    int tall_blocks = 0, wide_blocks = 0;
    const RectBlock* last_tall = nullptr;
    int count = 0;  // blocks that count for what follows: neither specks nor big
    int64_t height_variance = 0, width_variance = 0;
    int mean_height, mean_width;
};

Sizes::Sizes(const RectBlock* head, int elongated, int thickest) {
    const Settings& s = settings;
    int64_t heights = 0, widths = 0, height_squares = 0, width_squares = 0;
    for (const RectBlock* b = head; b != nullptr; b = b->next) {
        const int64_t h = b->height, w = b->width;
        max_height = std::max<int>(max_height, b->height);
        max_width = std::max<int>(max_width, b->width);
        if (h <= s.VSPOINTI || w <= s.HSPOINTI) continue;
        if (w >= s.C_SIZE && w < thickest && h > elongated * w) {
            tall_blocks++;
            last_tall = b;
        } else if (h >= s.C_SIZE && h < thickest && w > elongated * h) {
            wide_blocks++;
        }
        if ((h > s.C_SIZE2 && w > s.C_SIZE4) || (w > s.C_SIZE2 && h > s.C_SIZE4)) continue;
        count++;
        heights += h;
        widths += w;
        height_squares += h * h;
        width_squares += w * w;
    }
    if (count == 0) {  // a size that suits the resolution
        mean_height = (640 * s.SCAN_DPI + 30 * s.HSCALE_RATIO) / (60 * s.HSCALE_RATIO);
        mean_width = (640 * s.SCAN_DPI + 30 * s.VSCALE_RATIO) / (60 * s.VSCALE_RATIO);
        return;
    }
    const int64_t n = count;
    height_variance = 10 * height_squares / n - 10 * heights * heights / (n * n);
    width_variance = 10 * width_squares / n - 10 * widths * widths / (n * n);
    mean_height = static_cast<int>((1000 * heights + 5 * n) / (10 * n));
    mean_width = static_cast<int>((1000 * widths + 5 * n) / (10 * n));
}

/// Whether a section's only tall block is just one high piece among lines of text, an initial say.
bool tall_block_misleads(const SectionBlock* section, const RectBlock* tall) {
    if (section->height <= 3 * tall->height / 2) return false;
    for (const RectBlock* b = section->block_head; b != nullptr; b = b->next)
        if (b != tall && (b->y1 < tall->y0 || (b->x1 < tall->x0 && b->y1 <= tall->y1)))
            return false;
    return true;
}

// ---- bands

/// The largest block along an axis, the first of equals.
const RectBlock* longest(const RectBlock* head, Axis axis) {
    const RectBlock* longest = head;
    for (const RectBlock* b = head; b != nullptr; b = b->next)
        if (axis.length(*b) > axis.length(*longest)) longest = b;
    return longest;
}

/// Whether a section is two blocks that share only this axis.
bool pair_along(const SectionBlock* section, Axis axis, Axis other) {
    const RectBlock *a = section->block_head, *b = a->next;
    return b != nullptr && b->next == nullptr && axis.meet(*a, *b) && !other.meet(*a, *b);
}

bool on_horizontal_line(const SectionBlock* section) {
    if (pair_along(section, kColumns, kRows)) return false;
    const RectBlock* tallest = longest(section->block_head, kRows);
    for (const RectBlock* b = section->block_head; b != nullptr; b = b->next) {
        if (b == tallest) continue;
        const int joint = kRows.joint(*tallest, *b);
        const bool fits =
            kColumns.meet(*tallest, *b) ? joint < std::min(settings.C_SIZE3, 2 * tallest->height)
            : b->height >= tallest->height / 3
                ? joint < 2 * tallest->height
                : b->y1 >= tallest->y0 - b->height - 1 && b->y0 <= tallest->y1 + b->height + 1;
        if (!fits) return false;
    }
    return true;
}

enum Band { kNoBand = 0, kOneBand = 1, kSeveralRows = 2 };

/// Going down through the blocks: do the steps look like those from line to line of text?
Band band_by_steps(const SectionBlock* section) {
    const Settings& s = settings;
    int steps = 0, breaks = 0, gap_steps = 0, wide_spans = 0;
    const RectBlock* upper = section->block_head;
    Rect span = *upper;
    bool open = false;  // this row has spoken
    for (const RectBlock* b = upper->next; b != nullptr; b = b->next) {
        if (b->y0 > upper->y1) {
            span = *b;
            const bool near = b->y0 < upper->y1 + s.C_SIZE15;
            const bool flat = b->height > s.C_SIZE && b->height < s.C_SIZE2 && b->width > s.C_SIZE2;
            open = !near || flat;
            if (open)
                breaks++;
            else if (b->y0 > upper->y1 + (s.C_SIZE - s.VSPOINTI))
                gap_steps++;
            steps++;
            upper = b;
        } else if (!open) {
            compare_rect(*b, span);
            open = kColumns.length(span) > s.C_SIZE2;
            wide_spans += open;
        }
    }
    if (steps > 2 && wide_spans + breaks > steps - 2) return kSeveralRows;
    return steps > 0 && gap_steps == steps ? kNoBand : kOneBand;
}

/// Whether nearly every row of blocks holds several side by side.
bool rows_hold_several(const SectionBlock* section) {
    int rows = 1, shared = 0;
    bool counted = false;
    const RectBlock* upper = section->block_head;
    for (const RectBlock* b = upper->next; b != nullptr; b = b->next) {
        if (b->y0 > upper->y1) {
            rows++;
            counted = false;
            upper = b;
            continue;
        }
        shared += !counted;
        counted = true;
        if (b->y1 > upper->y1) upper = b;
    }
    return rows > 3 && shared >= rows - 1;
}

Band on_vertical_line(const SectionBlock* section) {
    if (pair_along(section, kRows, kColumns)) return kNoBand;
    const Band band = band_by_steps(section);
    if (band != kOneBand) return band;
    if (rows_hold_several(section)) return kSeveralRows;

    const RectBlock* widest = longest(section->block_head, kColumns);
    for (const RectBlock* b = section->block_head; b != nullptr; b = b->next) {
        if (b == widest) continue;
        const bool fits =
            kRows.meet(*widest, *b)
                ? kColumns.joint(*widest, *b) <= std::min(2 * widest->width, settings.C_SIZE3)
                : b->x1 >= widest->x0 - settings.HSPOINTI &&
                      b->x0 <= widest->x1 + settings.HSPOINTI;
        if (!fits) return kNoBand;
    }
    return kOneBand;
}

int bands_say(bool horizontal, Band vertical) {
    if (vertical == kSeveralRows || (horizontal && vertical == kNoBand)) return kHorizontal;
    return !horizontal && vertical == kOneBand ? kVertical : kUndecided;
}

// ---- profiles: how many blocks cover each column or row of the section

Profile profile_over(const SectionBlock* section, Axis axis) {
    return {(*section).*axis.first, (*section).*axis.last};
}
void add_all(const SectionBlock* section, Axis axis, Profile& profile) {
    for (const RectBlock* b = section->block_head; b != nullptr; b = b->next)
        profile.add((*b).*axis.first, (*b).*axis.last);
}

/// The white of a profile.
struct White {
    explicit White(const Profile& profile) {
        for (int i = profile.first(); i <= profile.last(); i++) {
            const bool white = profile[i] == 0;
            const bool begins = i == profile.first() || white != (profile[i - 1] == 0);
            runs += begins;
            white_runs += begins && white;
            ++(white ? length : ink);
        }
    }
    int mean10() const { return 10 * length / white_runs; }
    /// Whether what lies between the gaps is thinner than two characters.
    bool thin_between() const { return ink < (white_runs + 1) * settings.C_SIZE2; }
    bool thick_between() const { return ink > (white_runs + 1) * settings.C_SIZE2; }

    int runs = 0;  // of either colour
    int white_runs = 0, length = 0, ink = 0;
};

/// Entries with few blocks, between the first and the last one with many.
int thin_entries(const Profile& profile) {
    const int many = profile.largest() / 5;
    int first = profile.first(), last = profile.last();
    while (first <= last && profile[first] <= many)
        first++;
    while (last > first && profile[last] <= many)
        last--;
    int thin = 0;
    for (int i = first; i <= last; i++)
        thin += profile[i] <= many;
    return thin;
}

struct Gaps {
    int columns, rows;
};
/// Measures of the gaps between columns of text and between rows of text.
Gaps no_zero_gap(const SectionBlock* section) {
    Profile columns = profile_over(section, kColumns), rows = profile_over(section, kRows);
    add_all(section, kColumns, columns);
    add_all(section, kRows, rows);
    const White x(columns), y(rows);
    if (x.runs >= 3 && y.runs >= 3) {
        const Gaps gaps{x.mean10(), y.mean10()};
        if ((gaps.columns > gaps.rows && x.thin_between() && y.thick_between()) ||
            (gaps.rows > gaps.columns && y.thin_between() && x.thick_between()))
            return gaps;
    }
    return {thin_entries(columns), thin_entries(rows)};
}

/// The runs of a profile that are as thick as a line of text.
struct LineRuns {
    explicit LineRuns(const Profile& profile) {
        const int end = profile.last() + 1;
        int lines = 0;
        for (int i = profile.first(); i < end; i++) {
            if (profile[i] == 0) continue;
            const int first = i;
            int highest = 0;
            for (; i < end && profile[i] > 0; i++)
                highest = std::max(highest, profile[i]);
            const int thickness = i - first + 3;
            const int least = i < end ? settings.C_SIZE / 2 : settings.C_SIZE;
            if (thickness <= least || thickness >= settings.C_SIZE2) continue;
            peak = std::max(peak, highest);
            lines++;
        }
        product = peak * lines;
    }
    int peak = 0, product;
};

/// Overturns a direction when the other one shows far more line-like runs.
void check_fewline(SectionBlock* section) {
    Profile columns = profile_over(section, kColumns), rows = profile_over(section, kRows);
    for (const RectBlock* b = section->block_head; b != nullptr; b = b->next) {
        if (b->width < settings.HSPOINTI || b->height < settings.VSPOINTI) continue;
        columns.add(b->x0 + 1, b->x1 - 1);
        rows.add(b->y0 + 1, b->y1 - 1);
    }
    const LineRuns x(columns), y(rows);
    const auto outdoes = [](const LineRuns& a, const LineRuns& b) {
        return a.peak > 4 && 3 * b.peak < a.peak && 2 * b.product < a.product;
    };
    if (outdoes(y, x))
        section->dir = kHorizontal;
    else if (outdoes(x, y))
        section->dir = kVertical;
}

// ---- neighbours

constexpr int kNone = 65535;

/// A block's rectangle, copied as a crowded section has very many to compare.
struct Neighbour : Rect {
    int beside, below;  // distance of the nearest block that shares rows, and columns
};

/// Pairs each block with the first one behind it, in sorted order, that it meets on `shared`.
template <class Each>
void pair_neighbours(Neighbour** sorted, int count, Axis shared, Axis along,
                     int Neighbour::*distance, Each each) {
    NodeFinder<const Neighbour> blocks;
    for (int i = 0; i < count; i++)
        blocks.add(sorted[i]);
    for (int i = 0; i < count; i++) {
        Neighbour* a = sorted[i];
        Rect band = kAnywhere;
        band.*shared.first = (*a).*shared.first;
        band.*shared.last = (*a).*shared.last;
        const int next = blocks.meeting(band, i + 1);
        if (next < count) {
            Neighbour* b = sorted[next];
            const int apart = along.distance(*a, *b);
            a->*distance = std::min(a->*distance, apart);
            b->*distance = std::min(b->*distance, apart);
        }
        each(a);
    }
}

/// Decides by whether most blocks have their nearest neighbour beside or below them.
void dist_neighbor(SectionBlock* section) {
    if (settings.column_condition == 1) {
        Profile columns = profile_over(section, kColumns), rows = profile_over(section, kRows);
        add_all(section, kColumns, columns);
        add_all(section, kRows, rows);
        if (columns.largest() < 11 && rows.largest() > 2 * columns.largest()) {
            section->dir = kHorizontal;
            return;
        }
    }

    const int count = count_block(section->block_head);
    Scratch<Neighbour> neighbours(count);
    Scratch<Neighbour*> sorted(count);
    const auto list = [&] {
        for (int i = 0; i < count; i++)
            sorted[i] = &neighbours[i];
    };
    const RectBlock* block = section->block_head;
    for (int i = 0; i < count; i++, block = block->next)
        neighbours[i] = {*block, kNone, kNone};

    list();
    hpsort_wordoffset(sorted.get(), count, &Neighbour::x0);
    pair_neighbours(sorted, count, kRows, kColumns, &Neighbour::beside, [](const Neighbour*) {});

    int horizontal = 0, vertical = 0;
    list();
    hpsort_wordoffset2(sorted.get(), count, &Neighbour::y0);
    pair_neighbours(sorted, count, kColumns, kRows, &Neighbour::below, [&](const Neighbour* n) {
        if (n->beside == n->below) return;
        if (n->below == kNone || (n->beside != kNone && n->below > n->beside))
            horizontal++;
        else if (n->below <= settings.C_SIZE - settings.VSPOINTI)
            vertical++;
    });
    if (horizontal != vertical) section->dir = horizontal > vertical ? kHorizontal : kVertical;

    if (spec_mode(Stage::kPlainSections)) return;
    const bool doubtful = (section->dir == kHorizontal && section->height > settings.C_SIZE2 &&
                           horizontal < 3 * vertical) ||
                          (section->dir == kVertical && section->width > settings.C_SIZE2 &&
                           vertical < 3 * horizontal);
    if (doubtful) check_fewline(section);
}

// ---- the decision for several blocks

/// For sections too small for the other tests, or that passed them undecided.
void decide_by_arrangement(SectionBlock* section, int longest_line, const Sizes& sizes) {
    const Settings& s = settings;
    section->dir = static_cast<uint8_t>(sizes.long_blocks_say());
    if (section->dir != kUndecided) return;
    if (section->height <= s.VSPOINTI || section->width <= s.HSPOINTI) return;
    if (sizes.count <= 2 && section->height <= s.C_SIZE15 && section->width <= s.C_SIZE2) return;

    const bool horizontal = section->height <= longest_line && on_horizontal_line(section);
    const Band vertical = section->width <= longest_line ? on_vertical_line(section) : kNoBand;
    section->dir = static_cast<uint8_t>(bands_say(horizontal, vertical));
    if (section->dir == kUndecided) dist_neighbor(section);
    if (section->dir != kUndecided) return;

    const Gaps gaps = no_zero_gap(section);
    if (gaps.columns > gaps.rows && section->height > s.C_SIZE2)
        section->dir = kVertical;
    else if (gaps.rows > gaps.columns && section->width > s.C_SIZE2)
        section->dir = kHorizontal;
}

void decide_by_bands(SectionBlock* section, int longest_line, const Sizes& sizes) {
    const Settings& s = settings;
    const auto is_line = [&](int thickness, int mean) {
        if (sizes.count > 10) return 100 * thickness <= 2 * mean;
        return thickness < longest_line || (thickness < s.C_SIZE2 + s.C_SIZE && sizes.count <= 5);
    };
    const bool horizontal =
        is_line(section->height, sizes.mean_height) && on_horizontal_line(section);
    const Band vertical =
        is_line(section->width, sizes.mean_width) ? on_vertical_line(section) : kNoBand;
    section->dir = static_cast<uint8_t>(bands_say(horizontal, vertical));

    constexpr int kManyBlocks = 50;
    const int largest_mean = std::max(sizes.mean_height, sizes.mean_width);
    if (largest_mean <= 100 * s.C_SIZE15 && section->block_count >= kManyBlocks)
        dist_neighbor(section);
}

/// For sections with blocks of many sizes: those stretch along the writing.
void decide_by_variance(SectionBlock* section, const Sizes& sizes) {
    const Settings& s = settings;
    const int w = sizes.max_width, h = sizes.max_height;
    if (sizes.height_variance <= sizes.width_variance && w >= 3 * h / 2 && w > s.C_SIZE2 &&
        w >= s.HSFONT)
        section->dir = kHorizontal;
    else if (sizes.height_variance >= sizes.width_variance && h >= 3 * w / 2 && h > s.C_SIZE2 &&
             h >= s.VSFONT)
        section->dir = kVertical;
}

void decide(SectionBlock* section, int longest_line, const Sizes& sizes) {
    const Settings& s = settings;
    const bool few_small =
        sizes.count <= 4 && sizes.mean_height < 200 * s.C_SIZE15 &&
        sizes.mean_width < 200 * s.C_SIZE15 &&
        (sizes.count <= 3 || size_diff_long(sizes.mean_width, sizes.mean_height) <= 19);
    if (!few_small) {
        section->dir = static_cast<uint8_t>(sizes.long_blocks_say());
        if (section->dir != kUndecided) return;
        const bool many_lines =
            sizes.count > 10 && section->height > s.C_SIZE2 && section->width > s.C_SIZE2;
        if (!many_lines) decide_by_bands(section, longest_line, sizes);
        if (section->dir == kUndecided) decide_by_variance(section, sizes);
    }
    if (section->dir == kUndecided) decide_by_arrangement(section, longest_line, sizes);
}

/// Takes a lone large picture out of the text when it spoils the statistics.
bool took_picture_out(SectionBlock* section, const Sizes& sizes, SectionBlock* parent) {
    if (parent == nullptr || sizes.count == 0) return false;
    int by_width;
    if (3 * sizes.width_variance / 2 >= sizes.height_variance &&
        section->height / 2 < sizes.max_height)
        by_width = 0;
    else if (3 * sizes.height_variance / 2 >= sizes.width_variance &&
             section->width / 2 < sizes.max_width)
        by_width = 1;
    else
        return false;
    return rm_bbox_from_bulk_textsec(by_width, section, sizes.mean_width, sizes.mean_height,
                                     parent) != 0;
}

}  // namespace

TextLine* make_only_line(SectionBlock* section) {
    TextLine* line = bm_new<TextLine>();
    static_cast<Rect&>(*line) = *section->block_head;
    append_list(line->blocks(), section->blocks());
    section->line_head = section->line_tail = line;
    return line;
}

int direction_of_shape(const ErectRect& shape) {
    const bool wide = shape.width > 3 * shape.height, tall = shape.height > 3 * shape.width;
    if (settings.DOCUMENT_T == kHorizontal && wide) return kHorizontal;
    if (settings.DOCUMENT_T == kVertical && tall) return kVertical;
    if (wide && shape.width > settings.MAXFONT_HRI / 2) return kHorizontal;
    if (tall && shape.height > settings.MAXFONT_VRI / 2) return kVertical;
    return kUndecided;
}

void detect_direction2(SectionBlock* section, uint16_t* len, SectionBlock* parent) {
    const Settings& s = settings;
    const int longest_line = *len != 0 ? 3 * *len / 2 : s.C_SIZE2;
    *len = 0;
    section->dir = kUndecided;
    if (section->block_head == nullptr) return;
    if (section->block_head->next == nullptr) {
        make_only_line(section);
        section->dir = static_cast<uint8_t>(direction_of_shape(*section));
        return;
    }
    if (s.DOCUMENT_T < kDecidedPerSection) {
        section->dir = static_cast<uint8_t>(s.DOCUMENT_T);
        *len = static_cast<uint16_t>(get_len_for_make_line(section));
        return;
    }

    Sizes sizes(section->block_head, 3, s.C_SIZE4);
    if (sizes.tall_blocks == 1 && tall_block_misleads(section, sizes.last_tall))
        sizes.tall_blocks = 0;
    if (took_picture_out(section, sizes, parent)) {
        detect_direction2(section, len, nullptr);
        return;
    }
    decide(section, longest_line, sizes);

    const auto line_length = [](int mean, int largest) {
        return static_cast<uint16_t>(std::min((3 * mean / 2 + 50) / 100, largest));
    };
    *len = section->dir == kHorizontal ? line_length(sizes.mean_height, sizes.max_height)
                                       : line_length(sizes.mean_width, sizes.max_width);
}

// ---- a whole page

namespace {

int degree_test(const RectBlock* block) {
    const Sizes sizes(block->text_head, 4, settings.C_SIZE2);
    const int by_length = sizes.long_blocks_say();
    if (by_length != kUndecided) return by_length;
    const int w = sizes.max_width, h = sizes.max_height;
    if (3 * sizes.height_variance / 2 <= sizes.width_variance && 2 * h <= w &&
        w > settings.C_SIZE15)
        return kHorizontal;
    if (3 * sizes.width_variance / 2 <= sizes.height_variance && 2 * w <= h &&
        h > settings.C_SIZE15)
        return kVertical;

    SectionBlock section{};
    copy_rect_erect(*block, section);
    section.block_head = block->text_head;
    section.block_tail = block->text_tail;
    section.dir = kUndecided;
    dist_neighbor(&section);
    return section.dir;
}

constexpr int kNotTold = 360;

}  // namespace

int direction_test(RectBlock* root, int total) {
    const int texts = count_block(root->text_head);
    if (10 * texts > 3 * total || texts >= 300) {
        settings.DOCUMENT_T = degree_test(root);
        return settings.DOCUMENT_T == kUndecided ? kNotTold : 0;
    }
    for (RectBlock* b = root->nt_head; b != nullptr; b = b->next)
        if (direction_test(b, total) != kNotTold) return 0;
    return kNotTold;
}

}  // namespace nuv::layout
