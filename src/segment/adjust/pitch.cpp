// The usual distance from one character of a line to the next. Characters of the usual width that
// stand side by side tell it best; failing them, the gaps between pieces, or the line before.
#include <algorithm>
#include <cstdlib>

#include "segment/adjust/adjust.h"
#include "segment/adjust/histogram.h"
#include "segment/adjust/passes.h"

namespace nuv {

// Averages the bins of the fullest class, the first one on a tie, widened by half a class on both
// sides so that a peak on a class border isn't cut in two. The mean is rounded up. `least` must be
// at least 1: it turns an empty histogram into -1 before the division.
int mean_around_fullest(const Histogram& histogram, int least) {
    size_t best = 0;
    for (size_t i = 1; i < histogram.classes.size(); i++)
        if (histogram.classes[i] > histogram.classes[best]) best = i;
    constexpr size_t half = Histogram::kClassBins / 2;
    // Class 0 has nothing below it, and subtracting from an unsigned 0 would wrap round.
    const size_t start = best == 0 ? 0 : best * Histogram::kClassBins - half;
    const size_t end =
        std::min<size_t>((best + 1) * Histogram::kClassBins + half, Histogram::kBins);
    int count = 0, sum = 0;
    for (size_t i = start; i < end; i++) {
        count += histogram.bins[i];
        sum += histogram.bins[i] * static_cast<int>(i);
    }
    return count < least ? -1 : (sum + count - 1) / count;
}

// The line before lends its pitch only when it has at least 8 pieces, a pitch of its own, and a
// similar largest piece and character width.
const LineArea* known_line_before(const LineArea& line) {
    const LineArea* before = line_before(line);
    const bool alike = before && before->piece_count > 7 && before->character_pitch != 0 &&
                       is_near(line.largest_piece, before->largest_piece) &&
                       is_near(line.character_width, before->character_width);
    return alike ? before : nullptr;
}

namespace {

/// Whether a piece is as long as a character.
bool is_normal(const LineArea& line, const CharArea& piece) {
    if (line.character_width < 1) return false;
    // The percentage is cut off, not rounded: at a width of 20, sizes 17 (85) to 23 (115) pass,
    // while 16 (80) and 24 (120) don't.
    const int percentage = piece.size * 100 / line.character_width;
    return percentage >= 85 && percentage <= 119;
}

// Returns what it stores, so that a finder can end with it; 0 tells find_pitch to try the next
// way.
int store_pitch(LineArea* line, int pitch) {
    line->character_pitch = static_cast<int16_t>(pitch);
    return pitch;
}

/// With a fixed pitch a gap may be wider: by as much as the usual distance of characters says.
int widest_gap_fixed(const LineArea& line) {
    const int width = line.character_width;
    std::array<int, Histogram::kClasses> distances{};
    bool normal_before = is_normal(line, *line.first_piece);
    for (const CharArea* piece = line.first_piece->next; piece; piece = piece->next) {
        const bool normal = is_normal(line, *piece);
        if (normal && normal_before) {
            // Despite the name these are steps of half a width. At a width of 20, a distance of 20
            // gives class 0, 25 to 34 class 1, and 35 class 2. The width can't be 0 here, since
            // is_normal() would have said no.
            const int tenths = (piece->centre_distance * 20 / width - 15) / 10;
            distances[static_cast<size_t>(std::clamp(tenths, 0, 4))]++;
        }
        normal_before = normal;
    }
    // Class 0 allows gaps below 1.75 widths, and each further class half a width more: at a width
    // of 20, 35 and then 45.
    return (10 * central_class(distances) + 35) * width / 20;
}

}  // namespace

// Averages the centre distances of neighbours that are both of normal length and not too far
// apart. One such pair is enough; without any the pitch is 0.
int FindPitch1(LineArea* line, bool fixed_pitch) {
    if (!line->first_piece) return store_pitch(line, 0);
    const int widest = fixed_pitch ? widest_gap_fixed(*line) : line->character_width / 2;
    int sum = 0, count = 0;
    bool normal_before = is_normal(*line, *line->first_piece);
    for (const CharArea* piece = line->first_piece->next; piece; piece = piece->next) {
        const bool normal = is_normal(*line, *piece);
        if (normal && normal_before && piece->gap < widest) {
            sum += piece->centre_distance;
            count++;
        }
        normal_before = normal;
    }
    return store_pitch(line, count ? sum / count : 0);
}

namespace {

/// How far the pieces up to this one fill a character from its end.
int filled_back(const CharArea& piece, int width) {
    int extent = piece.size;
    for (const CharArea* last = &piece; const CharArea* before = as_piece(last->back);
         last = before) {
        if (extent + last->gap + before->size > width) break;
        extent += last->gap + before->size;
    }
    return extent;
}

/// The pitch from gaps so wide that they may hold a blank.
int pitch_of_wide_gaps(const LineArea& line, int sum, int count) {
    const int width = line.character_width;
    if (count < 2) return 0;
    const int mean = sum / count;
    if (mean < 15 * width / 10) return width + mean;
    int fitting = 0;
    for (const CharArea* piece = line.first_piece->next; piece; piece = piece->next) {
        const int distance = piece->centre_distance;
        // A distance fits when it is within half a width of the pitch to be returned: at width 20
        // and mean 40, from 50 to 70 around 60. At least half as many must fit as there were wide
        // gaps.
        if (distance >= mean + width / 2 && distance <= mean + 3 * width / 2) fitting++;
    }
    return fitting < count / 2 ? 0 : width + mean;
}

}  // namespace

int FindPitch2(LineArea* line) {
    if (!line->first_piece) return store_pitch(line, 0);
    const int width = line->character_width;
    int close_sum = 0, close_count = 0, wide_sum = 0, wide_count = 0;
    for (const CharArea *before = line->first_piece, *piece = before->next; piece;
         before = piece, piece = piece->next) {
        // Behind a sliver of at most a quarter width the gap says little about the spacing of
        // characters.
        if (before->size * 4 <= width || !is_normal(*line, *piece)) continue;
        const int gap = piece->gap;
        if (gap < width / 2) {
            // A thin character leaves part of its cell blank, and half of that is taken off the
            // gap. At a width of 20, a character filled to 12 with a gap of 8 behind it counts as
            // 4.
            close_sum +=
                before->size > width ? gap : gap - (width - filled_back(*before, width)) / 2;
            // A wide gap counts only when the next one is about as wide, so a single blank between
            // words doesn't pass for the spacing.
            close_count++;
        } else if (piece->next && std::abs(gap - piece->next->gap) <= width / 2) {
            wide_sum += gap;
            wide_count++;
        }
    }
    if (close_count < 2) return store_pitch(line, pitch_of_wide_gaps(*line, wide_sum, wide_count));
    if (wide_count > 2 * close_count && wide_sum / wide_count < 15 * width / 10) {
        return store_pitch(line, width + wide_sum / wide_count);
    }
    return store_pitch(line, width + close_sum / close_count);
}

namespace {

/// The pitch from how far apart the ends of characters lie, in both directions.
int FindPitch4(LineArea* line) {
    // The usual size is the greatest one below 1.1 times the line's largest piece, which keeps
    // overlong pieces out.
    const bool vertical = ocrSetBlockInfo(line)->vertical();
    const int largest = line->largest_piece;
    int usual = 0;
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next)
        if (piece->size < 11 * largest / 10) usual = std::max<int>(usual, piece->size);
    if (usual == 0) return 0;
    const int reach = 11 * std::max(usual, largest) / 10;

    Histogram blanks;
    const auto add = [&](int blank) { blanks.add(blank * 100 / largest); };
    Stretch from = along(*line->first_piece, vertical);
    const CharArea* last = line->first_piece;
    for (const CharArea* piece = last->next; piece; piece = piece->next) {
        // Set before the pieces that are passed over, because the walk back has to begin at the
        // line's final piece.
        last = piece;
        const Stretch to = along(*piece, vertical);
        // What still ends within reach of the start belongs to the same character. Otherwise the
        // distance from start to start, less the usual size, is the blank: 26 apart at a size of
        // 20 gives 6, or 30 percent of a largest piece of 20.
        if (to.end - from.start <= reach) continue;
        add(to.start - from.start - usual);
        from = to;
    }
    from = along(*last, vertical);
    for (const CharArea* piece = as_piece(last->back); piece; piece = as_piece(piece->back)) {
        const Stretch to = along(*piece, vertical);
        if (from.end - to.start <= reach) continue;
        add(from.end - to.end - usual);
        from = to;
    }
    const int mean = mean_around_fullest(blanks, 1);
    if (mean < 0) return store_pitch(line, 0);
    // Replaces the width as well, and find_pitch later uses it as the lower limit of the pitch.
    line->character_width = static_cast<int16_t>(usual);
    return store_pitch(line, largest * mean / 100 + usual);
}

/// The pitch from the usual gap.
int FindPitch3(LineArea* line) {
    Histogram gaps;
    const int floor = size_floor(*line);
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next) {
        if (piece->size > floor && piece->gap != kNoGap && piece->gap >= 1) {
            gaps.add(piece->gap * 100 / line->largest_piece);
        }
    }
    // A single gap is no evidence; with fewer than two around the peak, the ends of the characters
    // decide.
    const int mean = mean_around_fullest(gaps, 2);
    if (mean < 0) return FindPitch4(line);
    return store_pitch(line, line->largest_piece * mean / 100 + line->character_width + 1);
}

// Tries the finders from the most to the least reliable, each storing its result, until one isn't
// 0. A line that can't be measured keeps its old pitch and still answers 0.
int find_pitch(LineArea* line, bool fixed_pitch) {
    if (!as_line(line)) return kSegNoPitch;
    if (!measure_largest_piece(line)) return 0;
    if (FindPitch1(line, fixed_pitch) == 0) {
        const LineArea* before = known_line_before(*line);
        const bool is_short = before && line->piece_count <= 7;
        // A short line with a known line before it skips FindPitch2, but FindPitch3 still goes
        // ahead of the borrowed pitch. Without such a line the last resort is 1.2 widths.
        if ((is_short || FindPitch2(line) == 0) && FindPitch3(line) == 0) {
            store_pitch(line, before ? before->character_pitch : line->character_width * 120 / 100);
        }
    }
    // Corrected gaps can be negative and pull the pitch below the width, so the width is its lower
    // limit.
    line->character_pitch = std::max(line->character_pitch, line->character_width);
    return 0;
}

}  // namespace

// Only a horizontal area with pitch mode 1 gets the wider gap limit of fixed pitch.
int OCRSeg_FindCharPitch(LineArea* line) {
    const SegArea* area = ocrSetBlockInfo(line);
    return find_pitch(line, area && !area->vertical() && area->options.pitch_mode == 1);
}

int OCRSeg_FindCharPitch_DIRFIND(LineArea* line) {
    return find_pitch(line, false);
}

}  // namespace nuv
