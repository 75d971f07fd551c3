// Which undetermined blocks are frames, rules or black slabs.
//
// A frame's outline is a rectangle: nearly every row is covered from side to side. Solid pictures
// and tables pass that test too, so in the middle of its height a frame also needs thin borders
// whose edges do not wind.
#include <algorithm>

#include "layout/blocks/nontext.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/trace/block_ink.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

// A line may lean by 1.7 percent of its length.
int lean(int length) {
    return length * 17 / 1000;
}

/// How closely the outline must be a rectangle.
struct FrameLimits {
    int shortfall;  // columns that a full row may lack
    int full_rows;  // how many rows must be full
};
FrameLimits frame_limits(int height, bool large) {
    const Settings& s = settings;
    if (large) return {lean(height) + s.VSFONT2, (9 * height - 40) / 10};
    const int points = spec_mode(Stage::kSingleCells) ? 2 : 1;
    return {points * s.HSPOINTI, (9 * (height - points * s.VSPOINTI) + 5) / 10};
}

bool rectangular(const RectBlock* block, const FrameLimits& limits) {
    const int full =
        block->width > limits.shortfall ? block->width - limits.shortfall : block->width;
    int rows = 0;
    int64_t shortfall = 0;
    for (int y = block->y0 + 1; y < block->y1; y++) {
        const RowRecord* row = row_at(block, y);
        const int longest = row != nullptr ? longest_run(row) : 0;
        if (longest <= full) continue;
        rows++;
        shortfall += block->width - longest;
    }
    const int64_t mean = rows > 0 ? shortfall / rows : 0;
    return rows >= limits.full_rows && mean <= limits.shortfall + 2;
}

/// The middle rows of a block, seen from its left or from its right side.
class BorderBand {
  public:
    BorderBand(const RectBlock* block, int y0, int y1) : block_(block), y0_(y0), y1_(y1) {}

    int thick_rows_left(uint8_t** map) const {
        return thick_rows(
            map, [](int first, int) { return first; }, 1);
    }
    int thick_rows_right(uint8_t** map) const {
        return thick_rows(
            map, [](int, int last) { return last; }, -1);
    }

    bool steady_left() const {
        int inmost = block_->x0;
        each_row([&](int, int first, int) { inmost = std::max(inmost, first); });
        const int middle = std::min((block_->x0 + inmost) / 2, block_->x0 + settings.HSFONT2);
        return steady(middle, inmost - block_->x0 + 1, [](int first, int) { return first; });
    }
    bool steady_right() const {
        int inmost = block_->x1;
        each_row([&](int, int, int last) { inmost = std::min(inmost, last); });
        const int middle = std::max(block_->x1 - settings.HSFONT2, (block_->x1 + inmost) / 2);
        return steady(middle, block_->x1 - inmost + 1, [](int, int last) { return last; });
    }

  private:
    template <class Visit>
    void each_row(Visit visit) const {
        for (int y = y0_; y <= y1_; y++)
            if (const RowRecord* row = row_at(block_, y))
                visit(y, row->pairs()[0].start, row->pairs()[row->count - 1].end);
    }

    template <class Edge>
    int thick_rows(uint8_t** map, Edge edge, int inwards) const {
        const int limit = settings.HSFONT2;
        int rows = 0;
        each_row([&](int y, int first, int last) {
            int n = 1;
            for (int x = edge(first, last) + inwards;
                 x >= first && x <= last && n <= limit && black(map[y][x]); x += inwards)
                n++;
            rows += n > limit;
        });
        return rows;
    }

    /// Whether the edge crosses its middle line rarely. Small swings around it do not count.
    template <class Edge>
    bool steady(int middle, int span, Edge edge) const {
        constexpr int kMostCrossings = 4;
        const int tolerance = std::max(1, span / 6);
        int crossings = 0;
        bool begun = false, left = false;
        each_row([&](int, int first, int last) {
            const int x = edge(first, last);
            if (!begun) {
                begun = true;
                left = x < middle;
            } else if (left ? x > middle + tolerance : x < middle - tolerance) {
                crossings++;
                left = !left;
            }
        });
        return crossings <= kMostCrossings;
    }

    const RectBlock* block_;
    int y0_, y1_;
};

/// Whether the block is black all over. Sets its box_density when the outline is.
bool solid_slab(uint8_t** map, RectBlock* block) {
    constexpr int kSolidInside = 97, kSolidBox = 89;
    block_density(map, block);
    if (block->density <= kSolidInside) return false;
    const int64_t area = int64_t{block->width} * block->height;
    block->box_density = static_cast<uint8_t>(int64_t{block->pixels} * 100 / area);
    return block->box_density > kSolidBox;
}

}  // namespace

int frame_test(RectBlock* block, int mode, uint8_t** map) {
    const FrameLimits limits = frame_limits(block->height, mode == 1);
    if (limits.full_rows < 0 || !rectangular(block, limits)) return 0;
    if (map == nullptr) return 1;
    if (spec_mode(Stage::kSingleCells) && block->width > settings.HSFONT2 &&
        block->height > settings.VSFONT2)
        return 1;

    const int middle = (block->y0 + block->y1) / 2, reach = limits.full_rows / 2;
    const BorderBand band(block, std::max<int>(block->y0, middle - reach),
                          std::min<int>(block->y1, middle + reach));
    const int most_thick = std::max(settings.VSFONT2, block->height - limits.full_rows);
    return band.thick_rows_left(map) <= most_thick && band.thick_rows_right(map) <= most_thick &&
           band.steady_left() && band.steady_right();
}

void frame_discriminate(uint8_t** map, RectBlock* block, int text_size10) {
    const Settings& s = settings;
    const int width = block->width, height = block->height;
    const int size10 = text_size10 != 0 ? (text_size10 + 5) / 10 * 10 : s.HSFONT10;
    const bool large = height * 10 >= size10 && width > s.MAXFONT_HRI;
    const bool may_be_frame = large || (spec_mode(Stage::kSingleCells) &&
                                        height >= s.MAXFONT_VRI / 3 && width > s.MAXFONT_HRI / 3);
    if (may_be_frame && frame_test(block, large, map)) {
        block->kind = kFrame;
        return;
    }

    // An upright line must stay below its limit, a lying one may reach it.
    const bool upright = width < std::max(size10 / 10, s.HSFONT15) + lean(height) &&
                         (height > s.MAXFONT_VRI || (width < s.HSPOINTI && height > 5 * s.VSFONT) ||
                          (s.DOCUMENT_T == kHorizontal && width <= s.VSPOINTI));
    const bool lying = height <= std::max(size10 / 10, s.VSFONT15) + lean(width) &&
                       (width > s.MAXFONT_HRI || (height < s.VSPOINTI && width > 5 * s.HSFONT) ||
                        (s.DOCUMENT_T == kVertical && height <= s.VSPOINTI));
    if (upright)
        block->kind = static_cast<uint16_t>(if_vsolid(map, block));
    else if (lying)
        block->kind = static_cast<uint16_t>(if_hsolid(map, block));

    const bool thick_rule = ((block->kind & kHorizontalRule) && height >= s.HSFONT) ||
                            ((block->kind & kVerticalRule) && width >= s.VSFONT);
    if (thick_rule && solid_slab(map, block)) block->kind = kHalftone;
}

}  // namespace nuv::layout
