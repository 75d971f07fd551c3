/*
 * Tests what the layout stages build on: the arena, the ordered lists of a container's children,
 * the sorts and some integer geometry. Allocators work on the arena alive at the moment, so each
 * test that makes nodes sets one up first. Failures inside the arena arrive as a LayoutAbort,
 * which a small helper turns into a code to compare. The child lists are checked against a simple
 * vector that goes through the same insertions and removals.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>
#include <string>

#include "layout/drawn_page.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"

namespace nuv::layout {
namespace {

using test::Arena;

// Lets a test go on after an abort: it returns the code carried by the exception, or 0 if the step
// ran to its end. Other exceptions pass through.
int code_of(const std::function<void()>& step) {
    try {
        step();
    } catch (const LayoutAbort& abort) {
        return abort.code;
    }
    return 0;
}

TEST(LayoutArena, AcceptsOnlyTheLatestBlockBack) {
    Arena arena(1 << 12);
    void* first = bm_tmpmem_man(1);
    void* second = bm_tmpmem_man(9);
    // Blocks go back in reverse order and with their size. The older block is refused while the
    // newer is held, and so is a wrong size; neither refusal may change anything, as the proper
    // returns that follow must still succeed.
    EXPECT_EQ(code_of([&] { bm_free_tmpmem(first, 1); }), kScratchOrder);
    EXPECT_EQ(code_of([&] { bm_free_tmpmem(second, 17); }), kScratchOrder);
    bm_free_tmpmem(second, 9);
    bm_free_tmpmem(first, 1);

    void* older = bm_mem_man(10);
    void* newer = bm_mem_man(10);
    EXPECT_EQ(code_of([&] { bm_free_pmem(older, 10); }), kHeapOrder);
    bm_free_pmem(newer, 10);
    bm_free_pmem(older, 10);
    // One byte more than the arena holds is refused, while the exact size fits if nothing else is
    // held.
    EXPECT_EQ(code_of([] { bm_mem_man((1 << 12) + 1); }), kArenaFull);
    EXPECT_EQ(bm_mem_man(1 << 12), first) << "everything was given back";
    bm_reset();
    // A block as large as the arena can start only at its beginning. Getting `first` again shows
    // that the reset dropped the full-size block above, which was never returned.
    EXPECT_EQ(bm_tmpmem_man(1 << 12), first);
}

TEST(LayoutArena, DropsOutlineNodesTogether) {
    Arena arena(1 << 12);
    // Outline nodes can be had only between `bm_ini_houtline` and `bm_quit_houtline`. In that
    // stretch scratch memory is refused, even 8 bytes with nearly everything free.
    EXPECT_EQ(code_of([] { bm_h_outline(); }), kArenaFull);
    bm_ini_houtline();
    void* node = bm_h_outline();
    EXPECT_EQ(code_of([] { bm_tmpmem_man(8); }), kArenaFull);
    const int left = (1 << 12) - static_cast<int>(sizeof(OutlineNode));
    EXPECT_EQ(code_of([&] { bm_mem_man(left + 1); }), kArenaFull) << "the node must survive";
    bm_mem_man(left - 64);
    bm_quit_houtline();
    // New scratch memory starts where the node was, so quitting released it without a call for the
    // node itself.
    EXPECT_EQ(bm_tmpmem_man(8), node);
}

// An abort meets scratch blocks that nobody will give back, above and below guarded ones.
TEST(LayoutArena, AbortPassesGuardsInAnyState) {
    Arena arena(1 << 12);
    const auto work = [](bool locked) {
        // The guard's destructor runs while the abort unwinds, with the 8 bytes still lying above
        // its block and, in the locked case, an outline open. An exception leaving it then would
        // end the program, so it has to cope with both.
        Scratch<int> guarded(10);
        bm_tmpmem_man(8);
        if (locked) bm_ini_houtline();
        bm_mem_man(1 << 12);
    };
    EXPECT_EQ(code_of([&] { work(false); }), kArenaFull);
    // Runs in the same arena, on top of whatever the first abort left behind.
    EXPECT_EQ(code_of([&] { work(true); }), kArenaFull);
}

// ---- a container's children

RectBlock* block_at(int x0, int x1, int y0) {
    RectBlock* block = bm_block_rect();
    copy_rect_erect({static_cast<int16_t>(x0), static_cast<int16_t>(x1), static_cast<int16_t>(y0),
                     static_cast<int16_t>(y0 + 4)},
                    *block);
    return block;
}

// Copies a list into a vector and checks its links on the way: each `prev` must name the node just
// passed, and the tail the last one, or null for an empty list.
std::vector<RectBlock*> nodes(List<RectBlock> list) {
    std::vector<RectBlock*> out;
    const RectBlock* before = nullptr;
    for (RectBlock* b = list.head; b != nullptr; before = b, b = b->next) {
        EXPECT_EQ(b->prev, before);
        out.push_back(b);
    }
    EXPECT_EQ(list.tail, before);
    return out;
}

/// Where a plain list, searched from its end, takes a new child.
void insert(std::vector<RectBlock*>& list, RectBlock* block, bool text) {
    auto at = list.end();
    while (at != list.begin()) {
        const RectBlock* n = *(at - 1);
        // A block moves ahead of those with a lower top. A text also moves ahead of one with the
        // same top whose right edge lies beyond its left: at equal tops, one starting at 10 goes
        // before one spanning 10 to 18. Nontexts with equal tops keep their order of arrival.
        if (!(block->y0 < n->y0 || (text && block->y0 == n->y0 && block->x0 < n->x1))) break;
        --at;
    }
    list.insert(at, block);
}

// The container's top rises during the run, so bands and rows part ways.
TEST(LayoutChildren, StandWhereAPlainSearchPutsThem) {
    std::mt19937 random(7);
    for (const bool text : {true, false}) {
        Arena arena;
        RectBlock* container = bm_block_rect();
        copy_rect_erect({0, 999, 400, 700}, *container);
        // The list refers to the container's own head and tail, so taking it once is enough to see
        // every later change.
        const List<RectBlock> children = text ? container->texts() : container->nontexts();
        std::vector<RectBlock*> model;
        for (int step = 0; step < 6000; step++) {
            if (model.empty() || random() % 5 < 3) {
                const int x = static_cast<int>(random() % 100) * 10;
                // Tops lie between 400 and 1399 at first, then between 0 and 999, so the second
                // half brings children above the container's first top of 400.
                const int lowest = step < 3000 ? 400 : 0;
                const int y = lowest + static_cast<int>(random() % 1000);
                RectBlock* block = block_at(x, x + 8, y);
                add_rectblock(text ? 1 : 2, block, container);
                insert(model, block, text);
            } else {
                const auto gone = model.begin() + random() % model.size();
                text ? remove_textblock(*gone, container) : remove_nontextblock(*gone, container);
                model.erase(gone);
            }
            if (step % 50 == 0) {
                ASSERT_EQ(nodes(children), model) << "step " << step;
            }
        }
        if (!text) continue;
        EXPECT_EQ(container->text_count, model.size());

        // A search for what touches a rectangle may begin at the child the index names.
        for (int y = 0; y < 1400; y += 7) {
            const Rect rect{0, 0, static_cast<int16_t>(y), static_cast<int16_t>(y + 3)};
            const RectBlock* from = get_firstblk_from_table(container, rect);
            // Children ahead of the named one would be skipped by a search, so each must end above
            // the rectangle. If none is named, this checks them all.
            for (const RectBlock* b : model) {
                if (b == from) break;
                EXPECT_LT(b->y1, y);
            }
        }
    }
}

// ---- sorts and sums

struct Letter {
    char name;
    int16_t key;
};

// Sorts pointers to the letters and spells out their names in the resulting order, so letters with
// equal keys can still be told apart.
template <class Sort>
std::string sorted(std::vector<Letter> letters, Sort sort) {
    std::vector<Letter*> array;
    for (Letter& letter : letters)
        array.push_back(&letter);
    sort(array.data(), static_cast<int>(array.size()));
    std::string names;
    for (const Letter* letter : array)
        names += letter->name;
    return names;
}

// The order of equal keys decides which of two neighbours a later stage meets first.
TEST(LayoutSorts, OrderEqualKeysTheirOwnWay) {
    const auto first = [](Letter** a, int n) { hpsort_wordoffset(a, n, &Letter::key); };
    const auto second = [](Letter** a, int n) { hpsort_wordoffset2(a, n, &Letter::key); };
    const auto stable = [](Letter** a, int n) { bbsort_wordoffset(a, n, &Letter::key); };
    // With equal keys throughout, the result shows nothing but the habits of each sort. Both heap
    // sorts shuffle ties, and differently, so one can't stand in for the other.
    const std::vector<Letter> three = {{'a', 5}, {'b', 5}, {'c', 5}};
    const std::vector<Letter> four = {{'a', 5}, {'b', 5}, {'c', 5}, {'d', 5}};
    // By key b (-1) and d (2) come first; a and c tie at 3. The stable sort keeps a before c, the
    // heap sort turns them round.
    const std::vector<Letter> mixed = {{'a', 3}, {'b', -1}, {'c', 3}, {'d', 2}};
    EXPECT_EQ(sorted(three, first), "bca");
    EXPECT_EQ(sorted(three, second), "abc");
    EXPECT_EQ(sorted(four, first), "bcda");
    EXPECT_EQ(sorted(four, second), "bdac");
    EXPECT_EQ(sorted(mixed, stable), "bdac");
    EXPECT_EQ(sorted(mixed, first), "bdca");
}

TEST(LayoutSorts, OfLists) {
    Arena arena;
    RectBlock* container = bm_block_rect();
    for (const int x : {50, 10, 30})
        add_rectblock(1, block_at(x, x + 5, 100 - x), container);
    int count;
    // The two array sorts leave the list as it is and return pointers in order; `hpsort_blocklink`
    // relinks the list itself. Tops fall as x grows, so the leftmost block is last by y.
    RectBlock** by_x = hpsort_blocklist(container->text_head, &count, &RectBlock::x0);
    RectBlock** by_y = hpsort_blocklist2(container->text_head, &count, &RectBlock::y0);
    ASSERT_EQ(count, 3);
    hpsort_blocklink(container->texts(), &RectBlock::x0);
    EXPECT_EQ(nodes(container->texts()), std::vector(by_x, by_x + 3));
    EXPECT_EQ(by_x[0], by_y[2]);
    EXPECT_EQ(by_x[0]->x0, 10);
}

TEST(LayoutGeometry, SharesRoundAndNeverVanish) {
    // Shares are in ten-thousandths of the first range, ends included: 5 to 9 is half of 0 to 9,
    // hence 5000.
    EXPECT_EQ(cover_range(0, 9, 5, 20), 5000);
    EXPECT_EQ(cover_range(0, 9, 9, 20), 1000);
    EXPECT_EQ(cover_range(0, 9, 10, 20), 0);
    // Two of three columns give 6666.7, rounded up.
    EXPECT_EQ(cover_range(0, 2, 1, 2), 6667);
    // One column of 30000 is a third of a unit and would round to 0, yet a real overlap must stay
    // distinct from none, so it counts as 1.
    EXPECT_EQ(cover_range(0, 29999, 0, 0), 1);

    // Areas of a page, far beyond what 10000 times as much may be in 32 bits.
    ErectRect page{}, half{};
    copy_rect_erect({0, 5399, 0, 5399}, page);
    copy_rect_erect({0, 5399, 0, 2699}, half);
    int in_page, in_half;
    // The page has 29,160,000 pixels and the half 14,580,000. The overlap is given as a share of
    // each.
    EXPECT_EQ(touch_bs_rect(page, half, &in_page, &in_half), 1);
    EXPECT_EQ(in_page, 5000);
    EXPECT_EQ(in_half, 10000);

    // Half the marks at 2000, half at 4000: the deviation is 1000.
    std::vector<int16_t> histogram(4001);
    histogram[2000] = histogram[4000] = 300;
    // The result is the deviation times 10000; the mean here is 3000.
    EXPECT_EQ(std_array(histogram.data(), 0, 4000), 10000000);
}

}  // namespace
}  // namespace nuv::layout
