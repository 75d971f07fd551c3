// Paragraphs that follow one another closely are one block of the layout, in whatever scripts they
// are written. Their lines tell: where several Latin ones stand together among East Asian ones,
// they become a part of their own. A Latin line or two within a paragraph stay, and so does all
// that is in doubt: an East Asian engine can read Latin words, while the others can't read Chinese
// characters.
#include "language/mixed_block.h"

#include <algorithm>

namespace nuv {
namespace {

constexpr int kFewestEastAsian = 2;                  // clear lines of a mixed block
constexpr int kFewestWestern = 2, kFewestLines = 3;  // clear lines of a Latin part, and all

bool is_clear(LineLook look) {
    return look != LineLook::kUnclear && look != LineLook::kShort;
}

/// Specks and broken descenders may stand as lines of their own.
void drop_specks(std::vector<TextLine>& lines) {
    int heights = 0;
    for (const TextLine& line : lines)
        heights += line.height();
    const int mean = heights / std::max(static_cast<int>(lines.size()), 1);
    std::erase_if(lines,
                  [mean](const TextLine& line) { return !line.regular && line.height() < mean; });
}

/// Whether the lines from `first` to before `end`, which show nothing clear, continue the Latin
/// paragraph above them. They may also be a heading of few strokes.
bool continue_latin(const std::vector<TextLine>& lines, const std::vector<LineLook>& looks,
                    size_t first, size_t end) {
    constexpr size_t kMost = 2;
    if (end - first > kMost || first < 2 || looks[first - 1] != LineLook::kWestern) return false;
    const int slack = lines[first].height() / 4;
    const int pitch = lines[first - 1].top - lines[first - 2].top;
    if (lines[first].top - lines[first - 1].top > pitch + slack) return false;
    if (looks[first] == LineLook::kShort || end == lines.size()) return true;
    return looks[end] == LineLook::kWestern || lines[end].top - lines[end - 1].top > pitch + slack;
}

std::vector<bool> find_latin_lines(const std::vector<TextLine>& lines,
                                   const std::vector<LineLook>& looks) {
    std::vector<bool> latin(lines.size());
    for (size_t i = 0, end; i < lines.size(); i = end) {
        end = i + 1;
        if (is_clear(looks[i])) {
            latin[i] = looks[i] == LineLook::kWestern;
            continue;
        }
        while (end < lines.size() && !is_clear(looks[end]))
            end++;
        std::fill(latin.begin() + static_cast<ptrdiff_t>(i),
                  latin.begin() + static_cast<ptrdiff_t>(end),
                  continue_latin(lines, looks, i, end));
    }
    return latin;
}

bool row_has_ink(const OcrImage& image, const AreaRect& area, int y) {
    const uint8_t* row = image.data + ptrdiff_t{y} * image.bytes_per_line;
    const int end = area.x + area.width;
    for (int x = area.x; x < end; x++)
        if (row[x / 8] >> (7 - x % 8) & 1) return true;
    return false;
}

/// A row between a line and those before it; -1 when none is free.
int find_cut(const TextBlock& block, size_t line) {
    const auto next = block.lines.begin() + static_cast<ptrdiff_t>(line);
    int above = 0, below = block.area.y + block.area.height;
    for (auto l = block.lines.begin(); l != next; ++l)
        above = std::max(above, l->bottom);
    for (auto l = next; l != block.lines.end(); ++l)
        below = std::min(below, l->top);
    return above < below ? (above + below + 1) / 2 : -1;
}

/// The rows from `top` to before `end`, without blank ones at either side.
AreaRect rows_of(const TextBlock& block, int top, int end) {
    const AreaRect& area = block.area;
    while (top + 1 < end && !row_has_ink(block.image, area, top))
        top++;
    while (top + 1 < end && !row_has_ink(block.image, area, end - 1))
        end--;
    return {area.x, top, area.width, end - top};
}

}  // namespace

std::vector<ScriptPart> parts_by_script(TextBlock& block, BlockReader& reader) {
    drop_specks(block.lines);
    const std::vector<LineLook> looks = looks_of_lines(block);
    if (std::count(looks.begin(), looks.end(), LineLook::kEastAsian) < kFewestEastAsian) return {};
    const std::vector<bool> latin = find_latin_lines(block.lines, looks);

    std::vector<ScriptPart> parts;
    const size_t count = looks.size();
    const int block_end = block.area.y + block.area.height;
    int rest = block.area.y;  // where that begins which is in no part yet
    for (size_t i = 0, end; i < count; i = end) {
        for (end = i + 1; end < count && latin[end] == latin[i];)
            end++;
        const auto clear =
            std::count(looks.begin() + static_cast<ptrdiff_t>(i),
                       looks.begin() + static_cast<ptrdiff_t>(end), LineLook::kWestern);
        if (!latin[i] || clear < kFewestWestern || end - i < kFewestLines) continue;

        const int top = i == 0 ? block.area.y : find_cut(block, i);
        const int bottom = end == count ? block_end : find_cut(block, end);
        if (top < rest || bottom <= top) continue;
        const AreaRect area = rows_of(block, top, bottom);
        std::optional<TextBlock> part = reader.read(area);
        if (!part || script_of(*part).script != Script::kWestern) continue;
        if (top > rest) parts.push_back({rows_of(block, rest, top), false});
        parts.push_back({area, true});
        rest = bottom;
    }
    if (!parts.empty() && rest < block_end)
        parts.push_back({rows_of(block, rest, block_end), false});
    return parts;
}

}  // namespace nuv
