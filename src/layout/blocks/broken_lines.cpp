// Tables whose inner rules are dotted or dashed both ways.
//
// Where broken lines cross or pass close to text, their pieces and those of letters would end up in
// one group, which has no role as a whole. Left among the text, so many pieces make all of it look
// like noise. Such a line is many small pieces that follow one another closely, over half an inch
// or more. Lines of one direction alone are left to the judgement of groups, which knows leaders
// and lines to write on, and so is a dotted ground.
#include <algorithm>
#include <cstdlib>
#include <unordered_set>
#include <vector>

#include "layout/blocks/little_blocks.h"
#include "layout/blocks/little_groups.h"
#include "layout/blocks/thin_digits.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/members.h"

namespace nuv::layout {
namespace {

struct Direction {
    Axis along, across;
    Kind rule;
};
constexpr Direction kLying = {kColumns, kRows, kHorizontalRule};
constexpr Direction kUpright = {kRows, kColumns, kVerticalRule};

using Pieces = std::vector<RectBlock*>;

/// What may be a piece of a broken line, in the order along it.
Pieces line_pieces(const Direction& d, const Pieces& all) {
    Pieces pieces;
    for (RectBlock* b : all)
        if (d.across.length(*b) <= settings.HSPOINTI && d.along.length(*b) <= settings.HSFONT05)
            pieces.push_back(b);
    std::stable_sort(pieces.begin(), pieces.end(), [&](const RectBlock* a, const RectBlock* b) {
        return (*a).*d.along.first < (*b).*d.along.first;
    });
    return pieces;
}

/// Takes the pieces that follow one another from the given one on; their places become null. A
/// piece or two may be missing, where lines cross.
Pieces follow(const Direction& d, Pieces& pieces, size_t from) {
    Pieces line = {pieces[from]};
    pieces[from] = nullptr;
    for (size_t i = from + 1; i < pieces.size(); i++) {
        const RectBlock* last = line.back();
        RectBlock* b = pieces[i];
        if (b == nullptr || (*b).*d.along.first <= (*last).*d.along.last) continue;
        if (d.along.distance(*last, *b) > settings.HSFONT) break;
        if (d.across.distance(*last, *b) > 1) continue;
        line.push_back(b);
        pieces[i] = nullptr;
    }
    return line;
}

bool is_line(const Direction& d, const Pieces& pieces) {
    constexpr size_t kFewest = 8;
    if (pieces.size() < kFewest ||
        d.along.joint(*pieces.front(), *pieces.back()) < settings.MAXFONT_HRI / 2)
        return false;
    size_t close = 1;
    for (size_t i = 1; i < pieces.size(); i++)
        close += d.along.distance(*pieces[i - 1], *pieces[i]) <= settings.HSFONT05;
    return 4 * close >= 3 * pieces.size();
}

Rect around(const Pieces& line) {
    Rect r = *line.front();
    for (const RectBlock* piece : line)
        compare_rect(*piece, r);
    return r;
}

int usual_length(const Direction& d, const Pieces& line) {
    std::vector<int> lengths;
    for (const RectBlock* b : line)
        lengths.push_back(d.along.length(*b));
    const auto middle = lengths.begin() + static_cast<std::ptrdiff_t>(lengths.size() / 2);
    std::nth_element(lengths.begin(), middle, lengths.end());
    return *middle;
}

/// Whether half as many like pieces lie within a text line's height beside the line. Then it is a
/// row of a dotted ground, whose neighbours may be hidden by text.
bool in_ground(const Direction& d, const Pieces& line, const Pieces& pieces) {
    const Rect area = around(line);
    const int usual = usual_length(d, line);
    size_t beside = 0, at = 0;
    for (const RectBlock* b : pieces) {
        if (!d.along.meet(area, *b)) continue;
        while (at + 1 < line.size() && (*line[at + 1]).*d.along.first <= (*b).*d.along.first)
            at++;
        const int distance = d.across.distance(*line[at], *b);
        beside += distance > 1 && distance <= settings.HSFONT &&
                  std::abs(d.along.length(*b) - usual) <= 1;
    }
    return 2 * beside > line.size();
}

/// The broken lines of one direction; none on a dotted ground.
std::vector<Pieces> find_lines(const Direction& d, const Pieces& all) {
    const Pieces pieces = line_pieces(d, all);
    Pieces left = pieces;
    std::vector<Pieces> lines;
    for (size_t i = 0; i < left.size(); i++) {
        if (left[i] == nullptr) continue;
        Pieces line = follow(d, left, i);
        if (!is_line(d, line)) continue;
        if (in_ground(d, line, pieces)) return {};
        lines.push_back(std::move(line));
    }
    return lines;
}

void make_rules(const Direction& d, const std::vector<Pieces>& lines, RectBlock* container) {
    for (const Pieces& line : lines) {
        RectBlock* rule = bm_block_rect();
        for (RectBlock* b : line)
            block_from_blk_to_blk(b, container, rule);
        reconfigure_block(rule);
        rule->kind = d.rule;
        rule->flags |= kTinyParts;
        add_rectblock(0, rule, container);
    }
}

}  // namespace

void take_broken_lines(RectBlock* container) {
    Pieces pieces;
    bool any_text = false;
    for (RectBlock* b = container->text_head; b != nullptr; b = b->next) {
        if (b->height <= settings.VSPOINTI || b->width <= settings.HSPOINTI)
            pieces.push_back(b);
        else
            any_text = true;
    }
    if (!any_text) return;

    const std::vector<Pieces> lying = find_lines(kLying, pieces);
    if (lying.empty()) return;
    std::unordered_set<const RectBlock*> taken;
    for (const Pieces& line : lying)
        taken.insert(line.begin(), line.end());
    std::erase_if(pieces, [&](const RectBlock* b) { return taken.contains(b); });
    std::vector<Pieces> upright = find_lines(kUpright, pieces);
    std::erase_if(upright, [&](const Pieces& line) { return are_thin_digits(line, container); });
    if (upright.empty()) return;
    make_rules(kLying, lying, container);
    make_rules(kUpright, upright, container);
}

}  // namespace nuv::layout
