// Lists whose rows end in numbers: tables of contents, menus, price lists.
//
// A line or a row of dots leads from each title to its number. Taken for a rule it would cut the
// list up, and taken for specks it would leave columns of titles and of numbers, whose order nobody
// could tell afterwards. So the leader and its number become one piece of text, which joins its
// title as a word does.
//
// Three numbers that end in one column give such a list away. Only their size is known here, so the
// short words that end the rows of some forms, such as units, count as well. Forms where more to
// fill in follows, and dashed frames, keep their lines.
#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>
#include <vector>

#include "layout/blocks/little_blocks.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/members.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {
namespace {

/// A rule, or a row of dots.
struct Leader {
    Rect rect;
    std::vector<RectBlock*> blocks;
    Rect number{};  // at its right end
};

/// Letters of small type on a coarse scan are hardly larger.
bool is_dot(const RectBlock* b) {
    return b->height <= settings.VSPOINTI / 2 + 1 && b->width <= settings.HSPOINTI / 2 + 1;
}

/// Appends the rows of dots among the container's text. A letter ends the row that it stands on.
void find_rows_of_dots(const RectBlock* container, std::vector<Leader>& leaders) {
    constexpr size_t kFewestDots = 4;
    std::vector<RectBlock*> pieces;
    for (RectBlock* b = container->text_head; b != nullptr; b = b->next)
        pieces.push_back(b);
    std::stable_sort(pieces.begin(), pieces.end(),
                     [](const RectBlock* a, const RectBlock* b) { return a->x0 < b->x0; });

    std::vector<Leader> rows;
    std::map<int, size_t> open;  // rows by the line of pixels on which their last dot ends
    for (RectBlock* b : pieces) {
        if (!is_dot(b)) {
            open.erase(open.lower_bound(b->y0), open.upper_bound(b->y1));
            continue;
        }
        auto found = open.lower_bound(b->y1 - 1);
        const auto ended = [&] { return b->x0 - rows[found->second].rect.x1 > settings.HSFONT2; };
        while (found != open.end() && found->first <= b->y1 + 1 && ended())
            found = open.erase(found);
        size_t row = rows.size();
        if (found != open.end() && found->first <= b->y1 + 1) {
            row = found->second;
            open.erase(found);
        } else {
            rows.push_back({*b, {}});
        }
        compare_rect(*b, rows[row].rect);
        rows[row].blocks.push_back(b);
        open[b->y1] = row;
    }
    std::copy_if(rows.begin(), rows.end(), std::back_inserter(leaders),
                 [](const Leader& row) { return row.blocks.size() >= kFewestDots; });
}

/// Whether there is text in front, and behind the leader nothing but a number or price, which is
/// noted.
bool leads_to_number(Leader& leader, RectBlock* container) {
    constexpr int kLongest = 7, kThinnest = 4;  // length to height, height to length
    const Rect& line = leader.rect;
    if (kColumns.length(line) < settings.HSFONT2) return false;
    const Rect rows = widened(line, 0, settings.VSFONT064);  // a rule may run below the text
    bool title = false;
    std::vector<Rect> behind;
    for (const RectBlock* b = get_firstblk_from_table(container, rows);
         b != nullptr && b->y0 <= line.y1; b = b->next) {
        if (b->y1 < rows.y0) continue;
        if (b->x0 > line.x1)
            behind.push_back(*b);
        else
            title |= b->height > settings.VSPOINTI && b->x0 < line.x0;
    }
    if (!title || behind.empty()) return false;

    std::sort(behind.begin(), behind.end(),
              [](const Rect& a, const Rect& b) { return a.x0 < b.x0; });
    if (behind.front().x0 > line.x1 + settings.HSFONT) return false;
    Rect& number = leader.number;
    number = behind.front();
    for (const Rect& piece : behind)
        if (piece.x0 <= number.x1 + settings.HSFONT) compare_rect(piece, number);
    const int height = kRows.length(number), length = kColumns.length(number);
    if (height <= settings.VSPOINTI || height > settings.VSFONT || length > kLongest * height ||
        height > kThinnest * length)
        return false;
    // A form goes on with another line to write on.
    const Rect next = widened(number, settings.HSFONT, settings.VSFONT064);
    for (const RectBlock* b = container->nt_head; b != nullptr; b = b->next)
        if (b->x0 > line.x1 && if_bs_rect_overlap(*b, next)) return false;
    return true;
}

/// Leader and number become one piece of text, as high as the number.
void make_text(const Leader& leader, RectBlock* container) {
    RectBlock* whole = bm_block_rect();
    for (RectBlock* b : leader.blocks) {
        if (b->kind & kHorizontalRule) transfer_block(0, 1, b, container, container);
        b->kind = kText;
        block_from_blk_to_blk(b, container, whole);
    }
    for (RectBlock *b = container->text_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (if_bs_rect_within(*b, leader.number)) block_from_blk_to_blk(b, container, whole);
    }
    reconfigure_block(whole);
    whole->kind = kText;
    add_rectblock(1, whole, container);
}

}  // namespace

void join_list_rows(RectBlock* container) {
    constexpr int kFewestRows = 3;
    std::vector<Leader> leaders;
    for (RectBlock* b = container->nt_head; b != nullptr; b = b->next)
        if ((b->kind & kHorizontalRule) && !(b->flags & kContainer) &&
            b->height <= settings.VSFONT05)
            leaders.push_back({*b, {b}});
    find_rows_of_dots(container, leaders);
    std::erase_if(leaders, [&](Leader& l) { return !leads_to_number(l, container); });

    for (const Leader& leader : leaders) {
        const auto ends_level = [&](const Leader& other) {
            return std::abs(other.number.x1 - leader.number.x1) <= settings.HSPOINTI;
        };
        // The number of one may hold the dots of another.
        const auto stands_in_number = [&](const Leader& other) {
            return if_bs_rect_overlap(leader.rect, other.number);
        };
        if (std::count_if(leaders.begin(), leaders.end(), ends_level) >= kFewestRows &&
            std::none_of(leaders.begin(), leaders.end(), stands_in_number))
            make_text(leader, container);
    }
}

}  // namespace nuv::layout
