// The histogram by which sizes and gaps of a line's pieces are estimated: percentages from 0 to 99
// in single bins and in five classes of twenty.
#pragma once

#include <array>

#include "segment/piece_edit.h"

namespace nuv {

struct Histogram {
    static constexpr int kBins = 100, kClasses = 5, kClassBins = kBins / kClasses;
    std::array<int, kBins> bins{};
    std::array<int, kClasses> classes{};

    /// Values outside the histogram are not counted.
    void add(int percentage) {
        if (percentage < 0 || percentage >= kBins) return;
        bins[static_cast<size_t>(percentage)]++;
        classes[static_cast<size_t>(percentage / kClassBins)]++;
    }
};

/// The fullest class; of equal ones the middle one, then those below it, then those above.
int central_class(const std::array<int, Histogram::kClasses>& classes);

/// The mean, rounded up, of the values in the first fullest class and half of those beside it. -1
/// with fewer than `least` values.
int mean_around_fullest(const Histogram& histogram, int least);

/// Pieces no longer than this say nothing about the size of characters.
inline int size_floor(const LineArea& line) {
    return ocrSetBlockInfo(const_cast<LineArea*>(&line))->sizes.width_estimate;
}

/// The line before this one, if it has pieces.
inline const LineArea* line_before(const LineArea& line) {
    const LineArea* before = as_line(line.back);
    return before && before->piece_count >= 1 ? before : nullptr;
}

/// Whether a value is 8 to 12 tenths of another.
inline bool is_near(int value, int other) {
    return value >= other * 8 / 10 && value <= other * 12 / 10;
}

/// The line before this one, if it has the same kind of text and is long enough to know its pitch.
const LineArea* known_line_before(const LineArea& line);

/// Sees to it that the line's largest piece is known, by which percentages are taken. False when
/// the line has no pieces, or only empty ones.
bool measure_largest_piece(LineArea* line);

/// Estimates the character width from piece sizes above `offset` percent of the largest piece, and
/// stores it; 0 when there is none.
int hFindChWid(LineArea* line, int offset);
int vFindChWid(LineArea* line, int offset);
int hFindChWidFixedPitch(LineArea* line, int offset);

/// Estimates the pitch from characters of the usual width that stand side by side.
int FindPitch1(LineArea* line, bool fixed_pitch);
/// The same from gaps beside characters of the usual width.
int FindPitch2(LineArea* line);

}  // namespace nuv
