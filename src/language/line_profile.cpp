// A line has two profiles: how far below its top the characters begin, and how far above its bottom
// they end. In Latin text most begin inside the line, at the height of the small letters, and most
// end at the baseline, above the descenders. Then the profile's main peak lies inside, maybe with a
// second one at the edge. East Asian characters have their main peaks at the edges.
//
// Lines that are hard to judge are compared with the clearly Latin ones: the same distance between
// baseline and small letters makes them Latin, too.
#include "language/line_profile.h"

#include <algorithm>
#include <cmath>

#include "language/histogram.h"

namespace nuv {
namespace {

constexpr int kUnits = 40;         // offsets are in parts of the height of the line's characters
constexpr int kEdge = 4;           // the largest offset at the edge
constexpr int kDeep = 7;           // the largest one that may still be an uneven edge
constexpr double kStrong = 2.0;    // the height of a peak that counts beside the main one
constexpr size_t kFewOffsets = 4;  // fewer tell nothing
constexpr size_t kMaxPeaks = 3;

struct Profile {
    int offset = 0;       // of the peak that the profile is judged by
    bool inside = false;  // the main peak is not at the edge
    bool both = false;    // there is a peak at the edge and one inside
    bool deep = false;    // `offset` is too large for an uneven edge
    bool beyond = false;  // a strong peak lies still further in: no Latin line
    int share = 100;      // percent of the characters at `offset`

    bool edge_only() const { return !inside && !both; }
};

struct LineProfile {
    TextLine* line;
    Profile top, bottom;
    int x_height;  // between the peaks, in pixels
    Script looks;
};

/// The offsets of the line's characters from its top and its bottom, in units.
struct Offsets {
    std::vector<int> top, bottom;
};

// ---- Offsets ------------------------------------------------------------------------------------

/// By the boxes. Nothing when there are too few characters.
std::optional<Offsets> box_offsets(const TextLine& line) {
    const int height = line.character_height();
    Offsets out;
    for (const CharacterBox& box : line.boxes) {
        const int above = box.top - line.character_top, below = line.character_bottom - box.bottom;
        if (box.shape != CharacterBox::kNormal || above * 2 > height || below * 2 > height) {
            continue;
        }
        out.top.push_back(above * kUnits / height);
        out.bottom.push_back(below * kUnits / height);
    }
    if (out.top.size() < kFewOffsets) return std::nullopt;
    return out;
}

/// A strip of a line: whole bytes of the page, or as many pixels in a vertical line.
struct Strip {
    const TextBlock& block;
    int start, bytes;

    /// Whether there is ink at y, which is no place of the page maybe.
    bool ink_at(int y) const {
        const OcrImage& image = block.image;
        const auto row = [&image](int n) {
            return image.data + ptrdiff_t{n} * image.bytes_per_line;
        };
        if (!block.vertical) {
            if (y < 0 || y >= image.height) return false;
            const uint8_t* pixels = row(y) + start / 8;
            return std::any_of(pixels, pixels + bytes, [](uint8_t eight) { return eight != 0; });
        }
        if (y < 0 || y >= image.width) return false;
        const int end = std::min(start + 8 * bytes, image.height);
        for (int x = start; x < end; x++)
            if ((row(x)[y / 8] >> (7 - y % 8) & 1) != 0) return true;
        return false;
    }

    /// Walks across the line from y until there is ink. Returns the distance from the line's edge,
    /// of which `distance` is covered at y; nothing beyond `most`.
    std::optional<int> find_ink(int y, int step, int distance, int most) const {
        for (; distance <= most; distance++, y += step)
            if (ink_at(y)) return distance;
        return std::nullopt;
    }
};

/// By the first ink in narrow strips of the line. Nothing when it is too short.
std::optional<Offsets> edge_offsets(const TextBlock& block, const TextLine& line) {
    const int height = line.character_height();
    const int strip_bytes = height / 24 + 1, strip = 8 * strip_bytes;
    const int most = height * 100 / 250;
    if (((line.right - line.left) / 8 + 1) / strip_bytes + 1 < static_cast<int>(kFewOffsets)) {
        return std::nullopt;
    }

    Offsets out;
    bool any = false;
    int start = line.left / 8 * 8;
    for (size_t i = 0; i < line.boxes.size(); i++) {
        const CharacterBox& box = line.boxes[i];
        if (box.shape != CharacterBox::kNormal) continue;
        any = true;
        while (start + strip <= box.left)
            start += strip;

        // A strip may reach into the next character.
        int top = box.top, bottom = box.bottom;
        if (i + 1 < line.boxes.size() && line.boxes[i + 1].shape == CharacterBox::kNormal) {
            const CharacterBox& next = line.boxes[i + 1];
            const int block_bottom = block.area.y + block.area.height - 1;
            top = std::max(std::min(top, next.top), block.area.y + box.shift);
            bottom = std::min(std::max(bottom, next.bottom), block_bottom + box.shift);
        }
        for (; start <= box.right; start += strip) {
            const int bytes = std::min(strip_bytes, (line.right - start + 8) / 8);
            const Strip part{block, start, bytes};
            if (const auto found =
                    part.find_ink(top - box.shift, 1, top - line.character_top, most)) {
                out.top.push_back(*found * kUnits / height);
            }
            if (const auto found =
                    part.find_ink(bottom - box.shift, -1, line.character_bottom - bottom, most)) {
                out.bottom.push_back(*found * kUnits / height);
            }
        }
    }
    if (!any) return std::nullopt;
    return out;
}

// ---- Profiles -----------------------------------------------------------------------------------

Profile profile_of(const std::vector<int>& offsets) {
    Profile out;
    if (offsets.size() < kFewOffsets) return out;
    const Histogram histogram(offsets, kUnits, 2.0);
    if (histogram.empty()) return out;
    std::vector<Peak> peaks = histogram.peaks();
    if (peaks.size() > kMaxPeaks) peaks.resize(kMaxPeaks);

    const auto at_edge = [](const Peak& peak) { return peak.position <= kEdge; };
    const auto strong = [](const Peak& peak) { return peak.height >= kStrong; };
    const auto main =
        std::max_element(peaks.begin(), peaks.end(),
                         [](const Peak& a, const Peak& b) { return a.height < b.height; });
    out.offset = main->position;
    out.inside = !at_edge(*main);
    if (out.inside) {
        out.both = std::any_of(peaks.begin(), main,
                               [&](const Peak& peak) { return strong(peak) && at_edge(peak); });
    } else {
        // The furthest strong peak inside is what the line is judged by.
        for (auto peak = main + 1; peak != peaks.end(); ++peak) {
            if (!strong(*peak) || at_edge(*peak)) continue;
            out.both = true;
            out.offset = peak->position;
        }
    }
    out.deep = out.offset > kDeep;
    out.beyond = !out.edge_only() && peaks.back().position > out.offset && strong(peaks.back());

    const auto near = std::count_if(offsets.begin(), offsets.end(),
                                    [&](int offset) { return std::abs(offset - out.offset) <= 1; });
    out.share = static_cast<int>(100 * near / static_cast<ptrdiff_t>(offsets.size()));
    return out;
}

/// For text that may stand upside down.
Script symmetric_look_of(const Profile& top, const Profile& bottom) {
    if (top.beyond || bottom.beyond) return Script::kEastAsian;
    if (top.inside && bottom.inside) return Script::kWestern;
    const bool full = (!top.inside && bottom.edge_only()) || (!bottom.inside && top.edge_only());
    return full ? Script::kEastAsian : Script::kUndecided;
}

Script look_of(const Profile& top, const Profile& bottom) {
    if (top.beyond || bottom.beyond) return Script::kEastAsian;
    if (top.inside && bottom.inside) return Script::kWestern;
    if (!bottom.edge_only()) return Script::kUndecided;
    if (!top.inside) return Script::kEastAsian;
    return top.deep ? Script::kWestern : Script::kUndecided;  // a line without descenders
}

std::optional<LineProfile> profile_of(const TextBlock& block, TextLine& line, bool by_edges) {
    const std::optional<Offsets> offsets = by_edges ? edge_offsets(block, line) : box_offsets(line);
    if (!offsets) return std::nullopt;
    const Profile top = profile_of(offsets->top), bottom = profile_of(offsets->bottom);
    const int height = line.character_height();
    const int x_line = line.character_top + height * top.offset / kUnits;
    const int baseline = line.character_bottom - height * bottom.offset / kUnits;
    return LineProfile{&line, top, bottom, baseline - x_line,
                       block.symmetric ? symmetric_look_of(top, bottom) : look_of(top, bottom)};
}

// ---- The block ----------------------------------------------------------------------------------

/// With nothing to compare it with, a line in doubt is judged by less.
Script judge_single(const LineProfile& line, bool symmetric) {
    if (line.looks == Script::kEastAsian || (!line.top.inside && !line.bottom.inside)) {
        return Script::kEastAsian;
    }
    const bool small_letters = line.top.both && line.top.deep && !line.top.inside;
    if (small_letters && line.bottom.inside && line.bottom.deep && !symmetric)
        return Script::kWestern;
    return line.looks;
}

/// The heights of small letters that pass for that of the Latin lines.
struct Range {
    int centre, tolerance;
    bool holds(int height) const { return std::abs(height - centre) <= tolerance; }
};

Range x_height_range(const std::vector<int>& heights) {
    if (heights.size() == 1) return {heights[0], heights[0] >= 20 ? heights[0] / 10 : 1};
    const double middle = mean(heights);
    double squares = 0;
    for (const int height : heights)
        squares += height * height;
    const double deviation =
        std::sqrt(squares / static_cast<double>(heights.size()) - middle * middle);
    const int tenth = static_cast<int>(middle / 10.0);
    const int spread = static_cast<int>(1.0 + 3.0 * deviation);
    return {static_cast<int>(std::floor(middle + 0.5)), std::clamp(spread, tenth, 2 * tenth)};
}

/// Lets the Latin lines speak for those like them, which become Latin, too. `total` is the number
/// of lines that count.
Script compare_lines(std::vector<LineProfile>& lines, int total) {
    constexpr int kLeastShare = 16;
    std::vector<int> heights;
    const LineProfile* latin_line = nullptr;
    for (const LineProfile& line : lines) {
        if (line.looks != Script::kWestern) continue;
        heights.push_back(line.x_height);
        latin_line = &line;
    }
    if (heights.empty()) return Script::kEastAsian;
    // One line may look Latin by chance, unless its small letters are unmistakable.
    if (heights.size() == 1 && !(latin_line->top.inside && latin_line->top.deep)) {
        return Script::kEastAsian;
    }

    const Range range = x_height_range(heights);
    int latin = static_cast<int>(heights.size()), others = 0;
    for (LineProfile& line : lines) {
        if (line.looks == Script::kWestern) continue;
        if (range.holds(line.x_height) && line.top.share >= kLeastShare &&
            line.bottom.share >= kLeastShare) {
            latin++;
            line.looks = Script::kWestern;
        } else if (line.line->narrow && !line.top.beyond && !line.bottom.beyond) {
            total--;
        } else {
            others++;
        }
    }
    if (latin * 100 >= total * 80) return Script::kWestern;
    return others * 100 > total * 50 ? Script::kEastAsian : Script::kUndecided;
}

ScriptVerdict judge_lines(std::vector<LineProfile>& lines, bool all_profiled, bool symmetric,
                          bool by_edges) {
    if (lines.empty()) return {Script::kUndecided};
    if (lines.size() == 1 && all_profiled) {
        lines[0].looks = judge_single(lines[0], symmetric);
        return {lines[0].looks, true};
    }

    const auto number = [&lines](Script script) {
        return static_cast<int>(
            std::count_if(lines.begin(), lines.end(),
                          [script](const LineProfile& line) { return line.looks == script; }));
    };
    const int western = number(Script::kWestern), east_asian = number(Script::kEastAsian);
    if (western == 0) return {east_asian > 0 ? Script::kEastAsian : Script::kUndecided};
    // Edges leave many lines undecided; these don't count against the others.
    return {compare_lines(lines, by_edges ? western + east_asian : static_cast<int>(lines.size()))};
}

}  // namespace

ScriptVerdict judge_by_profiles(TextBlock& block, bool by_edges) {
    std::vector<LineProfile> lines;
    bool all_profiled = true;
    for (TextLine& line : block.lines) {
        if (!line.regular) continue;
        if (const auto profile = profile_of(block, line, by_edges)) {
            lines.push_back(*profile);
        } else {
            all_profiled = false;
        }
    }
    const ScriptVerdict verdict = judge_lines(lines, all_profiled, block.symmetric, by_edges);
    for (const LineProfile& profile : lines) {
        profile.line->western = profile.looks == Script::kWestern;
        profile.line->x_height = profile.x_height;
    }
    return verdict;
}

}  // namespace nuv
