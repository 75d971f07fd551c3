// Contour tracing against plain flood fills.
#include "layout/trace/trace.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <random>

#include "layout/drawn_page.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"

namespace nuv::layout {
namespace {

using test::DrawnPage;
using test::OpenedPage;

/// A set of map pixels: a bit a column, a word a row.
using Region = std::vector<uint64_t>;

bool has(const Region& region, int x, int y) {
    return region[y] >> x & 1;
}
int count(const Region& region) {
    int n = 0;
    for (const uint64_t row : region)
        n += std::popcount(row);
    return n;
}
Region common(Region a, const Region& b) {
    for (size_t y = 0; y < a.size(); y++)
        a[y] &= b[y];
    return a;
}
Region without(Region a, const Region& b) {
    for (size_t y = 0; y < a.size(); y++)
        a[y] &= ~b[y];
    return a;
}

/// What of `allowed` can be reached from a part of it, over edges alone or corners too.
Region flood(const Region& allowed, Region reached, bool corners) {
    for (Region before; before != reached;) {
        before = reached;
        for (size_t y = 0; y < reached.size(); y++) {
            const auto beside = [&](size_t i) {
                return reached[i] | reached[i] << 1 | reached[i] >> 1;
            };
            const auto from = [&](size_t i) { return corners ? beside(i) : reached[i]; };
            uint64_t row = beside(y);
            if (y > 0) row |= from(y - 1);
            if (y + 1 < reached.size()) row |= from(y + 1);
            reached[y] |= row & allowed[y];
        }
    }
    return reached;
}

/// The regions that `area` falls into, in the order of their first pixels.
std::vector<Region> split(Region area, bool corners) {
    std::vector<Region> out;
    for (size_t y = 0; y < area.size(); y++)
        while (area[y] != 0) {
            Region first(area.size());
            first[y] = area[y] & -area[y];
            out.push_back(flood(area, first, corners));
            area = without(area, out.back());
        }
    return out;
}

/// A component with its holes and all they contain.
Region filled(const Region& component) {
    const Region all(component.size(), ~uint64_t{0});
    Region corner(component.size());
    corner[0] = 1;
    return without(all, flood(without(all, component), corner, false));
}

/// The components of an area that lie in no other one.
std::vector<Region> outer_components(const Region& area) {
    std::vector<Region> out;
    Region seen(area.size());
    for (const Region& component : split(area, true)) {
        if (count(common(component, seen)) != 0) continue;
        out.push_back(component);
        const Region inside = filled(component);
        for (size_t y = 0; y < seen.size(); y++)
            seen[y] |= inside[y];
    }
    return out;
}

template <class Outlined>
Region covered(const Outlined* element, size_t rows, int shortest_run = 1) {
    Region out(rows);
    for (int y = element->y0; y <= element->y1; y++) {
        const RowRecord* row = element->runs[y - element->y0];
        int last = -2;
        for (int i = 0; i < row->count; i++) {
            const RunPair run = row->pairs()[i];
            EXPECT_GT(run.start, last + 1) << "runs must keep a column between them";
            last = run.end;
            if (run_length(run) >= shortest_run)
                out[y] |= ((uint64_t{1} << run_length(run)) - 1) << run.start;
        }
    }
    return out;
}

ErectRect box_of(const Region& region) {
    ErectRect box{};
    box.x0 = box.y0 = INT16_MAX;
    for (int y = 0; y < static_cast<int>(region.size()); y++)
        for (int x = 0; x < 64; x++)
            if (has(region, x, y)) {
                box.x0 = std::min<int16_t>(box.x0, x), box.x1 = std::max<int16_t>(box.x1, x);
                box.y0 = std::min<int16_t>(box.y0, y), box.y1 = std::max<int16_t>(box.y1, y);
            }
    box.set_size();
    return box;
}

template <class Outlined>
void expect_outline(const Outlined* element, const Region& region) {
    const ErectRect box = box_of(region);
    ASSERT_EQ(std::vector<int>({element->x0, element->x1, element->y0, element->y1}),
              std::vector<int>({box.x0, box.x1, box.y0, box.y1}));
    ASSERT_EQ(covered(element, region.size()), region);
}

/// Measures a block twice, searches it, and goes on with what lies inside.
void expect_block(RectBlock* block, const Region& ink, const Region& component,
                  const TraceTables& tables) {
    uint8_t** map = settings.reduce_image.rows;
    const Region inside = filled(component);
    expect_outline(block, inside);

    std::vector<Region> holes = split(without(inside, component), false);
    std::erase_if(holes, [](const Region& hole) {
        const ErectRect box = box_of(hole);
        return box.width <= settings.HSPOINTI || box.height <= settings.VSPOINTI || count(hole) < 2;
    });
    for (int pass = 0; pass < 2; pass++) {
        density_of_object(block, map, tables);
        ASSERT_EQ(block->white_count, static_cast<int>(holes.size()));
        // The first time, long white runs are jumped over with all they hold.
        int black = count(common(inside, ink));
        if (pass == 0)
            for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next)
                black -= count(common(covered(w, ink.size(), settings.PAIRT), ink));
        ASSERT_EQ(block->density, std::max(1, 100 * black / count(inside)));
    }
    const WhiteArea* white = block->white_head;
    for (const Region& hole : holes) {
        expect_outline(white, hole);
        white = white->next;
    }

    search_block_in_block(block, map, tables);
    white = block->white_head;
    RectBlock* child = block->text_head;
    for (const Region& hole : holes) {
        const std::vector<Region> contents = outer_components(common(hole, ink));
        const ErectRect box = box_of(hole);
        if (contents.empty() && box.width < settings.HSFONT && box.height < settings.VSFONT)
            continue;
        ASSERT_NE(white, nullptr);
        for (const Region& component : contents) {
            ASSERT_NE(child, nullptr);
            ASSERT_EQ(child->ground_no, white->serial);
            ASSERT_EQ(child->white_tail, white);
            child->white_tail = nullptr;
            expect_block(child, ink, component, tables);
            if (testing::Test::HasFatalFailure()) return;
            child = child->next;
        }
        white = white->next;
    }
    ASSERT_EQ(white, nullptr);
    ASSERT_EQ(child, nullptr);
}

void expect_page(DrawnPage& page) {
    const OpenedPage opened(page);
    settings.HSPOINTI = settings.VSPOINTI = 0;  // so small pages show everything
    settings.PAIRT = 7;
    const ReducedMap& map = settings.reduce_image;
    Region ink(map.height);
    for (int y = 0; y < map.height; y++)
        for (int x = 0; x < map.width; x++)
            ink[y] |= uint64_t{map.rows[y][x]} << x;

    const TraceTables tables = new_trace_tables();
    RectBlock* root = bm_block_rect();
    root->width = static_cast<int16_t>(map.width);
    root->height = static_cast<int16_t>(map.height);
    const int found = block_in_range(map.rows, root, tables);

    const RectBlock* block = root->text_head;
    const SingleDot* dot = settings.first_single;
    int blocks = 0;
    for (const Region& component : outer_components(ink)) {
        if (count(component) == 1) {
            ASSERT_NE(dot, nullptr);
            ASSERT_TRUE(has(component, dot->x, dot->y));
            ASSERT_EQ(map.rows[dot->y][dot->x], kWhite);
            dot = dot->next;
            continue;
        }
        ASSERT_NE(block, nullptr);
        ASSERT_EQ(block->serial, ++blocks);
        expect_block(const_cast<RectBlock*>(block), ink, component, tables);
        if (testing::Test::HasFatalFailure()) return;
        block = block->next;
    }
    ASSERT_EQ(dot, nullptr);
    ASSERT_EQ(found, blocks);
    free_trace_tables(tables);
}

TEST(Tracing, EqualsFloodFillOnNoise) {
    std::mt19937 random(7);
    for (int i = 0; i < 200; i++) {
        SCOPED_TRACE(i);
        DrawnPage page(1 + random() % 30, 1 + random() % 30, 100);
        const unsigned percent = 10 + random() % 85;
        for (int y = 0; y < page.height; y++)
            for (int x = 0; x < page.width; x++)
                if (random() % 100 < percent) page.set(x, y);
        expect_page(page);
        if (HasFatalFailure()) return;
    }
}

// Frames within frames, with holes large enough for contents.
TEST(Tracing, EqualsFloodFillOnNestedFrames) {
    std::mt19937 random(8);
    for (int i = 0; i < 100; i++) {
        SCOPED_TRACE(i);
        DrawnPage page(40, 40, 100);
        for (int n = 2 + random() % 9; n > 0; n--) {
            const int x0 = random() % 34, y0 = random() % 34;
            const int x1 = x0 + random() % (40 - x0), y1 = y0 + random() % (40 - y0);
            page.fill(x0, y0, x1, y0);
            page.fill(x0, y1, x1, y1);
            page.fill(x0, y0, x0, y1);
            page.fill(x1, y0, x1, y1);
        }
        for (int n = random() % 40; n > 0; n--)
            page.set(random() % 40, random() % 40);
        expect_page(page);
        if (HasFatalFailure()) return;
    }
}

}  // namespace
}  // namespace nuv::layout
