// The script test in steps, each of which may settle the block: lines of the usual size, the widths
// of their characters, the number of strokes, and last where the characters begin and end within
// their lines (line_profile.h).
#include "language/script.h"

#include <algorithm>
#include <cmath>

#include "language/histogram.h"
#include "language/line_profile.h"

namespace nuv {
namespace {

// Characters of fewer pixels tell nothing; higher ones are no text.
constexpr int kLeastHeight = 12, kMostLineHeight = 640, kMostCharacterHeight = 480;

// ---- Lines of the usual size --------------------------------------------------------------------

bool holds_text(const TextLine& line) {
    return !line.boxes.empty() && line.height() >= kLeastHeight &&
           line.height() <= kMostLineHeight && line.width() >= kLeastHeight &&
           line.width() * 100 >= line.height() * 6;
}

/// The height that most lines have, or else the mean.
int usual_height(const std::vector<int>& heights) {
    constexpr double kTwoAlike = 1.5;  // more than one line supports the peak
    const Peak top = Histogram(heights, kMostLineHeight, 2.5).highest();
    return top.height >= kTwoAlike ? top.position : static_cast<int>(mean(heights));
}

/// Marks the regular and the narrow lines and returns the number of regular ones.
size_t find_regular_lines(TextBlock& block) {
    std::vector<TextLine*> text;
    std::vector<int> heights;
    int widths = 0;
    for (TextLine& line : block.lines) {
        if (!holds_text(line)) continue;
        text.push_back(&line);
        heights.push_back(line.height());
        widths += line.width();
    }
    if (text.size() < 2) {
        for (TextLine* line : text)
            line->regular = true;
        return text.size();
    }

    const int height = usual_height(heights);
    const int width = widths / static_cast<int>(text.size());
    if (height < kLeastHeight || height > kMostLineHeight || width < kLeastHeight) return 0;
    size_t count = 0;
    for (TextLine* line : text) {
        const int percent = line->height() * 100;
        line->regular = percent >= 40 * height && percent <= 160 * height;
        line->narrow = line->width() * 100 < 25 * width;
        count += line->regular;
    }
    return count;
}

// ---- Straightening ------------------------------------------------------------------------------

/// How fast the offsets drift along the lines; 0 when too few are known.
double drift(const std::vector<int>& positions, const std::vector<int>& offsets) {
    constexpr size_t kFewest = 16;
    return positions.size() < kFewest ? 0 : fitted_slope(positions, offsets);
}

/// How much the text sinks per pixel to the right. Tops and bottoms must agree in the direction.
double measure_skew(const TextBlock& block) {
    std::vector<int> top_x, tops, bottom_x, bottoms;
    for (const TextLine& line : block.lines) {
        if (!line.regular) continue;
        const int half = line.height() / 2;
        for (const CharacterBox& box : line.boxes) {
            if (box.shape == CharacterBox::kNormal && box.top - line.top < half) {
                top_x.push_back(box.left);
                tops.push_back(box.top - line.top);
            }
            if (line.bottom - box.bottom < half) {
                bottom_x.push_back(box.left);
                bottoms.push_back(line.bottom - box.bottom);
            }
        }
    }
    const double at_top = drift(top_x, tops), at_bottom = -drift(bottom_x, bottoms);
    // Boxes that all begin in one column give no number, for which this is false as well.
    if (!(at_top * at_bottom > 0)) return 0;
    return std::fabs(at_top) < std::fabs(at_bottom) ? at_top : at_bottom;
}

/// Moves the boxes so that the lines run level. The lines' own edges stay.
void straighten(TextBlock& block) {
    constexpr int kFewPieces = 15;
    constexpr double kTooSteep = 0.05;  // no skew but a mistake
    if (block.piece_count <= kFewPieces) return;
    const double skew = measure_skew(block);
    const double rise = skew * block.area.width;
    if (std::fabs(skew) >= kTooSteep || std::fabs(rise) <= 1.0) return;

    const int base = skew > 0 ? static_cast<int>(rise) : 0;
    for (TextLine& line : block.lines) {
        for (CharacterBox& box : line.boxes) {
            box.shift = base - static_cast<int>((box.left - block.area.x) * skew);
            box.top += box.shift;
            box.bottom += box.shift;
        }
    }
}

// ---- Widths -------------------------------------------------------------------------------------

/// Finds the height of a line's characters. False when it is not that of text.
bool measure_height(TextLine& line) {
    line.character_top = line.boxes.front().top;
    line.character_bottom = line.boxes.front().bottom;
    for (const CharacterBox& box : line.boxes) {
        line.character_top = std::min(line.character_top, box.top);
        line.character_bottom = std::max(line.character_bottom, box.bottom);
    }
    return line.character_height() >= kLeastHeight &&
           line.character_height() <= kMostCharacterHeight;
}

/// Character widths of a line, in heights of its characters.
struct Widths {
    double mean = 0;              // 0 when no two characters stand side by side
    std::optional<double> usual;  // what the usual distance leaves beside the usual gap
};

Widths measure_widths(const TextLine& line) {
    constexpr int kUnits = 50;  // of one height
    constexpr int kMostUnits = 150;
    constexpr size_t kFewestPairs = 4;

    std::vector<int> widths, pitches, gaps;
    const auto add = [&line](std::vector<int>& list, int pixels) {
        list.push_back((pixels * kUnits + kUnits) / line.character_height());
    };
    for (size_t i = 0; i + 1 < line.boxes.size(); i++) {
        const CharacterBox &box = line.boxes[i], &next = line.boxes[i + 1];
        if (box.shape != CharacterBox::kNormal) continue;
        add(widths, box.right - box.left);
        if (next.shape != CharacterBox::kNormal) continue;
        add(pitches, next.left - box.left);
        add(gaps, next.left - box.right);
    }

    Widths out;
    if (pitches.empty()) return out;
    out.mean = mean(widths) / kUnits;
    if (pitches.size() < kFewestPairs) return out;
    const Histogram gap(gaps, kMostUnits, 2.0), pitch(pitches, kMostUnits, 2.0);
    if (gap.empty() || pitch.empty()) return out;
    out.usual = static_cast<double>(pitch.highest().position - gap.highest().position) / kUnits;
    return out;
}

enum class Proportions { kOrdinary, kSquare, kWide };

/// Wide characters, set at a wide pitch, are East Asian. Square ones may also be Latin capitals or
/// letters that touch. Lines whose characters are too low or too high for text are set aside.
Proportions measure_proportions(TextBlock& block) {
    constexpr double kWideCharacter = 0.65, kSquareCharacter = 0.9;
    constexpr int kFewLines = 4;
    int lines = 0, with_height = 0, square = 0, measured = 0, wide = 0;
    for (TextLine& line : block.lines) {
        if (!line.regular) continue;
        lines++;
        line.regular = measure_height(line);
        if (!line.regular) continue;
        with_height++;
        const Widths widths = measure_widths(line);
        square += widths.mean > kSquareCharacter;
        measured += widths.usual.has_value();
        wide += widths.usual > kWideCharacter;
    }
    if (measured == 0) return Proportions::kOrdinary;
    if (square * 100 > 30 * with_height) return Proportions::kSquare;
    if (wide * 100 > 50 * lines && measured >= kFewLines) return Proportions::kWide;
    return Proportions::kOrdinary;
}

// ---- Strokes ------------------------------------------------------------------------------------

constexpr int kMostLatin = 4;

/// Whether a way down through the character crosses more strokes than any Latin letter has. Two
/// columns are taken together: a stroke begins where both are black and ends where both are white.
bool has_many_strokes_horizontal(const OcrImage& image, const CharacterBox& box) {
    const int top = box.top - box.shift, bottom = box.bottom - box.shift;
    for (int byte = box.left / 8; byte <= box.right / 8; byte++) {
        int inside = 0xFF;
        if (byte == box.left / 8) inside &= 0xFF >> box.left % 8;
        if (byte == box.right / 8) inside &= 0xFF << (7 - box.right % 8);
        int strokes[4] = {};
        bool in_stroke[4] = {};
        const uint8_t* pixels = image.data + ptrdiff_t{top} * image.bytes_per_line + byte;
        for (int y = top; y <= bottom; y++, pixels += image.bytes_per_line) {
            for (int pair = 0; pair < 4; pair++) {
                const int black = (*pixels & inside) >> (6 - 2 * pair) & 3;
                if (black == 3 && !in_stroke[pair]) {
                    in_stroke[pair] = true;
                    if (++strokes[pair] > kMostLatin) return true;
                } else if (black == 0) {
                    in_stroke[pair] = false;
                }
            }
        }
    }
    return false;
}

/// The same across the lines of a vertical block: a way from left to right through two rows.
bool has_many_strokes_vertical(const OcrImage& image, const CharacterBox& box) {
    const int left = box.top - box.shift, right = box.bottom - box.shift;
    for (int y = box.left; y < box.right; y += 2) {
        const uint8_t* upper = image.data + ptrdiff_t{y} * image.bytes_per_line;
        const uint8_t* lower = upper + image.bytes_per_line;
        int strokes = 0;
        bool in_stroke = false;
        for (int x = left; x <= right; x++) {
            const int black = (upper[x / 8] >> (7 - x % 8) & 1) + (lower[x / 8] >> (7 - x % 8) & 1);
            if (black == 2 && !in_stroke) {
                in_stroke = true;
                if (++strokes > kMostLatin) return true;
            } else if (black == 0) {
                in_stroke = false;
            }
        }
    }
    return false;
}

/// Whether so many characters of a line have many strokes.
bool has_many_strokes(const TextBlock& block, const TextLine& line, int characters = 1) {
    const auto many = block.vertical ? has_many_strokes_vertical : has_many_strokes_horizontal;
    for (const CharacterBox& box : line.boxes) {
        if (box.shape != CharacterBox::kSmall && many(block.image, box) && --characters == 0)
            return true;
    }
    return false;
}

bool has_many_strokes(const TextBlock& block) {
    return std::any_of(block.lines.begin(), block.lines.end(), [&](const TextLine& line) {
        return line.regular && has_many_strokes(block, line);
    });
}

// ---- Single lines -------------------------------------------------------------------------------

LineLook look_of(const TextBlock& block, const TextLine& line) {
    constexpr double kWideOnAverage = 0.55, kTouching = 1.0;  // in underlined words, say
    constexpr size_t kFewBoxes = 8;
    if (!line.regular) return LineLook::kShort;
    const double width = measure_widths(line).mean;
    const bool wide = width > kWideOnAverage;
    if (wide && width < kTouching && has_many_strokes(block, line)) return LineLook::kEastAsian;
    if (line.boxes.size() < kFewBoxes) return LineLook::kShort;
    // A single one may be two Latin characters that touch.
    if (has_many_strokes(block, line, 2)) return LineLook::kMixed;
    return line.western && !wide ? LineLook::kWestern : LineLook::kUnclear;
}

}  // namespace

int ej_rcode2val(const ScriptVerdict& verdict) {
    if (verdict.script == Script::kNoText) return 0;
    if (verdict.by_shape) return 5;
    const int script = verdict.script == Script::kEastAsian ? 1
                       : verdict.script == Script::kWestern ? 2
                                                            : 3;
    return script + (verdict.single_line ? 8 : 0) + (verdict.set_aside ? 16 : 0);
}

ScriptVerdict script_of(TextBlock& block) {
    const size_t regular = find_regular_lines(block);
    if (regular == 0) return {Script::kNoText};
    straighten(block);
    const Proportions proportions = measure_proportions(block);
    if (proportions == Proportions::kWide || has_many_strokes(block)) {
        return {.script = Script::kEastAsian, .by_shape = true};
    }
    ScriptVerdict verdict = judge_by_profiles(block, proportions == Proportions::kSquare);
    verdict.set_aside = regular != block.lines.size();
    return verdict;
}

std::vector<LineLook> looks_of_lines(TextBlock& block) {
    judge_by_profiles(block, false);
    std::vector<LineLook> looks;
    for (const TextLine& line : block.lines)
        looks.push_back(look_of(block, line));
    return looks;
}

}  // namespace nuv
