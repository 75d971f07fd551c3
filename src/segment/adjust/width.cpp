// The usual size of a character along a line. All pieces are counted by their size in percent of
// the line's largest piece; the fullest class of sizes tells the width.
#include <algorithm>

#include "segment/adjust/adjust.h"
#include "segment/adjust/histogram.h"
#include "segment/adjust/passes.h"

namespace nuv {

// A class wins only with strictly more pieces than the best so far, so ties go to the middle class
// 2 first, then to 1, 0, 3 and 4. With counts 4, 4, 1, 0, 0 the answer is 1. An empty histogram
// gives 2.
int central_class(const std::array<int, Histogram::kClasses>& classes) {
    size_t best = 2;
    for (const size_t i : {1, 0, 3, 4})
        if (classes[i] > classes[best]) best = i;
    return static_cast<int>(best);
}

// Measures the line only if that hasn't been done yet. False means that there are no pieces or no
// size to divide by, so callers must stop: Scale divides by the largest piece.
bool measure_largest_piece(LineArea* line) {
    if (line->largest_piece < 1) find_line_info(line, ocrSetBlockInfo(line)->vertical());
    return line->first_piece && line->largest_piece >= 1;
}

namespace {

// With this offset a piece of half the largest size gets percentage 0. Smaller ones become
// negative and are counted apart from the histogram.
constexpr int kOffset = 50;

struct Sizes {
    Histogram histogram;
    int counted = 0;                     // pieces above the floor
    int small_count = 0, small_sum = 0;  // those below the histogram, and their percentages

    void add(int percentage) {
        counted++;
        if (percentage < 0) {
            small_count++;
            small_sum += percentage;
        } else {
            histogram.add(percentage);
        }
    }
};

/// An estimate in hand: percentages are taken of `largest`, less `offset`.
struct Scale {
    // With a largest piece of 40 and offset 50, a size of 30 becomes 75 - 50 = 25, and 25 becomes
    // 30 again. Both ways round down, so 29 comes back as 28. Percentages must be turned back by
    // the same scale that they were counted with.
    int largest, offset;
    int percentage(int size) const { return size * 100 / largest - offset; }
    int size(int percentage) const { return (percentage + offset) * largest / 100; }
};

Sizes count_sizes(const LineArea& line, const Scale& scale) {
    Sizes sizes;
    const int floor = size_floor(line);
    for (const CharArea* piece = line.first_piece; piece; piece = piece->next)
        if (piece->size > floor) sizes.add(scale.percentage(piece->size));
    return sizes;
}

// The width is kept on the line even when it is 0, so a caller that wants to keep the former value
// has to save it first, as average_again does.
int store_width(LineArea* line, int width) {
    line->character_width = static_cast<int16_t>(width);
    return width;
}

/// Where in a class of small sizes the width lies. There most pieces are parts of characters, so
/// one of the largest is taken, and the classes above count too.
int percentage_of_parts(const Histogram& histogram, int chosen) {
    // The run of classes goes up from the chosen one to class 2 at most and ends at the first
    // empty class. Counts of 5, 3, 0 with class 0 chosen give a total of 8.
    int total = histogram.classes[static_cast<size_t>(chosen)], last = chosen;
    while (last < 2 && histogram.classes[static_cast<size_t>(last) + 1] != 0)
        total += histogram.classes[static_cast<size_t>(++last)];
    int bin = last == 2 ? 50 : (last + 1) * Histogram::kClassBins - 1;
    // A fifth of the pieces, rounded, but at least one. Of 7 pieces the largest is taken, 18 / 10
    // = 1, and of 8 the second largest, 20 / 10 = 2. A single long piece thus doesn't decide the
    // width of a longer line.
    int target = std::max((2 * total + 4) / 10, 1);
    // Counts down from the large sizes until the target is used up. Bin 0 is the answer if no
    // higher bin gets that far.
    for (; bin > 0; bin--) {
        target -= histogram.bins[static_cast<size_t>(bin)];
        if (target <= 0) break;
    }
    return bin;
}

// From class 2 on the width is the mean of the pieces in the chosen class alone. An empty
// histogram leads here with class 2 and no pieces, and the 0 returned then tells the callers that
// there is no estimate.
int width_from_class(const Histogram& histogram, int chosen, const Scale& scale) {
    if (chosen < 2) return scale.size(percentage_of_parts(histogram, chosen));
    int sum = 0, count = 0;
    for (int i = chosen * Histogram::kClassBins; i < (chosen + 1) * Histogram::kClassBins; i++) {
        sum += i * histogram.bins[static_cast<size_t>(i)];
        count += histogram.bins[static_cast<size_t>(i)];
    }
    return count ? scale.size(sum / count) : 0;
}

/// The width when nearly all pieces are small.
int small_width(const Sizes& sizes, int least, const Scale& scale) {
    // The first test is needed besides the second because `least` can be 0: a line with one piece
    // gives 1 * 8 / 10 = 0, and the division below would have no pieces to divide by.
    if (sizes.small_count < 1 || sizes.small_count < least) return 0;
    return scale.size(sizes.small_sum / sizes.small_count);
}

// Small pieces decide only if there are at least `least_small` of them; otherwise they are ignored
// and the histogram alone decides.
int width_of(const Sizes& sizes, int least_small, const Scale& scale) {
    if (const int width = small_width(sizes, least_small, scale)) return width;
    return width_from_class(sizes.histogram, central_class(sizes.histogram.classes), scale);
}

}  // namespace

// Small pieces must make up about 80 percent of all pieces of the line, and those that count_sizes
// leaves out as too small still belong to that total. For 10 pieces 8 must be small.
int hFindChWid(LineArea* line, int offset) {
    if (!measure_largest_piece(line)) return store_width(line, 0);
    const Scale scale{line->largest_piece, offset};
    return store_width(line,
                       width_of(count_sizes(*line, scale), line->piece_count * 8 / 10, scale));
}

/// Sizes below half the largest piece are told apart too.
int hFindChWidFixedPitch(LineArea* line, int offset) {
    if (!measure_largest_piece(line)) return store_width(line, 0);
    // An offset below 1 is replaced, since without one no percentage would be negative and the
    // test for small pieces below could find nothing.
    Scale scale{line->largest_piece, offset < 1 ? kOffset : offset};
    Sizes sizes = count_sizes(*line, scale);
    if (const int width = small_width(sizes, line->piece_count * 8 / 10, scale)) {
        return store_width(line, width);
    }
    // The fullest class is the one just above half the largest piece, so the pieces may well go on
    // below it. With offset 0 those come into the histogram too. The offset is changed before the
    // recount and stays for the conversion at the end, so that both use one scale.
    if (central_class(sizes.histogram.classes) == 0) {
        scale.offset = 0;
        sizes = count_sizes(*line, scale);
    }
    return store_width(
        line, width_from_class(sizes.histogram, central_class(sizes.histogram.classes), scale));
}

namespace {

/// For square characters with a fixed pitch: neighbours within the size of a character are measured
/// together. What is tiny or thin is left out.
class SquareUnits {
  public:
    // For a largest piece of 40, thin_ is 49 / 10 = 4 and longest_ is 44. The line must have
    // passed measure_largest_piece, because scale_ divides by that size.
    explicit SquareUnits(const LineArea& line)
        : line_(line),
          scale_{line.largest_piece, kOffset},
          thin_((line.largest_piece + 9) / 10),
          longest_(11 * line.largest_piece / 10),
          floor_(size_floor(line)) {}

    int width() {
        measure();
        // In tenths of a unit, the number of small units needed. The share falls as the line gets
        // longer: 4 of 5 units, 7 of 11, 10 of 18. The steps are chosen so that the number doesn't
        // drop from one range to the next.
        const int least = units_ > 17   ? 6 * units_
                          : units_ > 11 ? 4 * units_ + 36
                          : units_ > 5  ? 6 * units_ + 12
                                        : 8 * units_;
        return width_of(sizes_, least / 10, scale_);
    }

  private:
    void measure();
    // Units at or below the floor count towards the number of units, and so raise the number of
    // small ones needed, but give no size.
    void add_unit(int extent) {
        units_++;
        if (extent > floor_) sizes_.add(scale_.percentage(extent));
    }
    // Skips pieces that are thin in both directions; a long thin stroke stays. The result is null
    // at the end of the line.
    const CharArea* solid(const CharArea* piece) const {
        while (piece && piece->width <= thin_ && piece->height <= thin_)
            piece = piece->next;
        return piece;
    }
    // Measured from the positions and not from the gaps stored in the pieces, because skipped
    // pieces may lie between the two.
    static int gap(const CharArea& a, const CharArea& b) { return b.x - a.x - a.size; }
    static int distance(const CharArea& a, const CharArea& b) {
        return b.x + b.size / 2 - a.x - a.size / 2;
    }

    const LineArea& line_;
    const Scale scale_;
    const int thin_, longest_, floor_;
    int units_ = 0;
    Sizes sizes_;
};

// Each round either measures `current` alone, drops the smaller of a pair, or gathers a group from
// `current` on. No piece is changed or joined in the list; only sizes are noted.
void SquareUnits::measure() {
    const CharArea* current = solid(line_.first_piece);
    const CharArea* next = current ? solid(current->next) : nullptr;
    while (current) {
        if (!next || distance(*current, *next) >= longest_) {
            add_unit(current->size);
            current = next;
        } else if (std::min(current->size, next->size) <= thin_) {
            // One of the two is thin, and the smaller is dropped without becoming a unit. If that
            // is `next`, `current` is compared with the one after it, and the `continue` keeps the
            // new `next` from being overwritten at the end of the loop. At equal sizes `current`
            // goes.
            if (next->size < current->size) {
                next = solid(next->next);
                continue;
            }
            current = next;
        } else {
            const CharArea* last = next;
            // The distance from the centre of the group to the centre of its last piece. Pieces of
            // 10 and 10 with a gap of 2 give 6. A third piece of 10 behind another gap of 2 lies
            // 12 further, so its centre is 18 from that of the group.
            int half = (current->size + gap(*current, *next)) / 2;
            int extent = current->size + gap(*current, *next) + next->size;
            for (next = solid(last->next); next && half + distance(*last, *next) < longest_;
                 next = solid(next->next)) {
                // Takes the extent without the new piece, so it has to come before the extent
                // grows.
                half = (extent + gap(*last, *next)) / 2;
                extent += gap(*last, *next) + next->size;
                last = next;
            }
            add_unit(extent);
            current = next;
        }
        next = current ? solid(current->next) : nullptr;
    }
}

// A line that can't be measured gets width 0 and no SquareUnits is made for it.
int hFindChWidFixedPitchSquare(LineArea* line) {
    return store_width(line, measure_largest_piece(line) ? SquareUnits(*line).width() : 0);
}

/// When the sizes scatter: a larger size than that of the largest piece, seen across the line, by
/// which to take percentages; 0 when it is good enough.
int stretched_largest(const LineArea& line, const Scale& scale) {
    std::array<int, Histogram::kClasses> windows{};
    const int floor = size_floor(line);
    for (const CharArea* piece = line.first_piece; piece; piece = piece->next) {
        if (piece->size <= floor) continue;
        // The windows are wider than their steps, so sizes on both sides of a border still meet in
        // one. Percentage 50 gives 700 / 100 = 7, which counts in windows 2 and 3; 25 gives 4, in
        // windows 0 and 1.
        const int tenths = (10 * scale.percentage(piece->size) + 200) / 100;
        for (int i = 0; i < Histogram::kClasses; i++)
            if (tenths >= 2 * i + 1 && tenths <= 2 * i + 4) windows[static_cast<size_t>(i)]++;
    }
    const int best = central_class(windows);
    // The pieces gather in the middle or below it, so the present scale is kept.
    if (best < 3) return 0;
    const int middle = best * Histogram::kClassBins + Histogram::kClassBins / 2;
    return scale.largest * (middle + scale.offset) / 100;
}

}  // namespace

// Sizes are counted once, and a second time only if the scale was changed; `stretched` keeps it
// from being changed again. Unlike hFindChWid, this takes the share of small pieces, nine tenths,
// from the pieces above the floor, and wants at least two of them.
int vFindChWid(LineArea* line, int offset) {
    if (!measure_largest_piece(line)) return store_width(line, 0);
    Scale scale{line->largest_piece, offset};
    for (bool stretched = false;; stretched = true) {
        const Sizes sizes = count_sizes(*line, scale);
        if (sizes.small_count > 1) {
            const int width = small_width(sizes, sizes.counted * 9 / 10, scale);
            if (width) return store_width(line, width);
        }
        const int chosen = central_class(sizes.histogram.classes);
        // The fullest class holds a single piece, so no two pieces agree in any class. An empty
        // histogram has 0 here and goes on to width 0.
        if (!stretched && sizes.histogram.classes[static_cast<size_t>(chosen)] == 1) {
            if (const int largest = stretched_largest(*line, scale)) {
                scale.largest = largest;
                continue;
            }
        }
        return store_width(line, width_from_class(sizes.histogram, chosen, scale));
    }
}

// ---- The width with regard to the line before ---------------------------------------------------

namespace {

/// Joins the pieces of square characters with a fixed pitch.
void join_square_characters(LineArea* line) {
    const int largest = line->largest_piece;
    // For a size of 40, centres less than 22 apart are joined, a gap of up to 4 is close, and a
    // joined pair must at first stay below 60.
    const int reach = 11 * std::max<int>(largest, line->character_width) / 20;
    const int closest = (largest + 9) / 10;
    int limit = 3 * largest / 2;  // to the length of a character
    const auto span = [](const CharArea& a, const CharArea& b) { return a.size + b.gap + b.size; };

    CharArea* current = line->first_piece;
    while (current && current->next) {
        CharArea *next = current->next, *third = next->next;
        bool join = next->centre_distance < reach;
        if (!join && next->gap <= closest && span(*current, *next) < limit) {
            // A close pair is joined only if `next` doesn't fit more tightly with the piece behind
            // it. At equal lengths it goes with `current`.
            join = !third || span(*next, *third) >= span(*current, *next);
        } else if (!join && third) {
            // The space between the neighbours of `next` bounds the length of a character. A piece
            // of 36 with gaps of 6 on both sides lowers the limit from 60 to 48, and it stays
            // lowered for the rest of the line.
            limit = std::min(limit, next->size + next->gap + third->gap);
        }
        if (!join) {
            current = next;
            continue;
        }
        CharArea* last = next;
        // As in SquareUnits::measure, `half` leads from the centre of the group to that of its
        // last piece. The group is only gathered here and joined in one call afterwards.
        int half = (current->size + next->gap) / 2, extent = span(*current, *next);
        for (CharArea* more = third; more && half + more->centre_distance < reach;
             more = more->next) {
            half = (extent + more->gap) / 2;
            extent += more->gap + more->size;
            last = more;
        }
        current = ocrhJoinblock(*line, current, last)->next;
    }
}

// Takes the width of the line before if the largest pieces of both are about equal. Otherwise the
// largest piece is taken as 90 percent of a character: 36 gives 40.
void replace_missing_width(LineArea* line) {
    const LineArea* before = line_before(*line);
    const bool alike = before && before->character_width != 0 &&
                       is_near(line->largest_piece, before->largest_piece);
    store_width(line, alike ? before->character_width : line->largest_piece * 100 / 90);
}

/// Whether a line with narrow characters has at least three pitches of text of its own.
bool is_long_enough(const LineArea& line, const LineArea& before) {
    // Adds up sizes and gaps only until three pitches are reached. The line must have a first
    // piece, which measure_largest_piece has made sure of for the callers.
    const int least = 3 * before.character_pitch;
    int extent = line.first_piece->size;
    for (const CharArea* piece = line.first_piece->next; piece && extent < least;
         piece = piece->next) {
        extent += piece->gap + piece->size;
    }
    return extent >= least && (line.piece_count > 3 || before.piece_count <= 6);
}

/// A line with characters not half as wide as those of the line before mostly has the same ones,
/// torn. False when the line is none of these.
bool correct_narrow_width(LineArea* line) {
    const LineArea* before = line_before(*line);
    // If the line before has width 40, this line must be below 20. A width of 0 there ends here as
    // well.
    if (!before || line->character_width >= before->character_width / 2) return false;
    if (is_long_enough(*line, *before)) return true;
    bool wide_piece = false;
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next)
        wide_piece |= piece->size > 2 * line->character_width;
    // The former width is taken over only if some piece is more than twice as long as the width
    // found and the lines are about equally thick: 33 to 43 for a former thickness of 40.
    // Otherwise the narrow width stays, but the result is true all the same.
    if (wide_piece && line->thickness > before->thickness * 8 / 10 &&
        line->thickness < before->thickness * 11 / 10) {
        store_width(line, before->character_width);
    }
    return true;
}

/// Vertical characters that touch in pairs look twice as long as those of the line before.
void correct_doubled_width(LineArea* line) {
    const LineArea* before = line_before(*line);
    const int width = line->character_width;
    if (!before || before->character_width < 1 || width < 1) return;
    // The ratio to the former width in tenths, rounded: 37 against 20 gives 760 / 40 = 19.
    const int ratio = (20 * width + before->character_width) / (2 * before->character_width);
    const int largest = line->largest_piece;
    if (ratio >= 19 && ratio <= 21 && width * 100 / largest > largest * 200 / width) {
        store_width(line, width / 2);
    }
}

}  // namespace

int OCRSeg_FindCharWidth(LineArea* line) {
    if (!as_line(line)) return kSegNoWidth;
    if (!measure_largest_piece(line)) return 0;
    const SegOptions& options = ocrSetBlockInfo(line)->options;
    const bool square = options.direction == 0 && options.pitch_mode == 3;
    const int width = options.direction != 0    ? vFindChWid(line, kOffset)
                      : options.pitch_mode == 1 ? hFindChWidFixedPitch(line, kOffset)
                      : square                  ? hFindChWidFixedPitchSquare(line)
                                                : hFindChWid(line, kOffset);
    // This must come before the joining, which takes its reach from the stored width as well as
    // from the largest piece.
    if (width == 0) replace_missing_width(line);
    if (square) join_square_characters(line);
    // The doubled width is looked at only if the line isn't a narrow one, and only for direction
    // 1, although vFindChWid serves every direction but 0.
    if (!correct_narrow_width(line) && options.direction == 1) correct_doubled_width(line);
    return 0;
}

// Measures as for horizontal text whatever the options say, and neither joins pieces nor halves a
// width.
int OCRSeg_FindCharWidth_DIRFIND(LineArea* line) {
    if (!as_line(line)) return kSegNoWidth;
    if (!measure_largest_piece(line)) return 0;
    if (hFindChWid(line, kOffset) == 0) replace_missing_width(line);
    correct_narrow_width(line);
    return 0;
}

// ---- Averaging, with division of long pieces ----------------------------------------------------

namespace {

using Divide = int (*)(LineArea*, CharArea*);

/// Divides the pieces that are much longer than a character.
int divide_long_pieces(LineArea* line, Divide divide) {
    // Pieces longer than 1.3 characters: for width 40 those from 53 on. The limit stays the same
    // for the whole pass, even as pieces are divided.
    const int limit = line->character_width * 13 / 10;
    int result = 0;
    CharArea* before = nullptr;
    CharArea* piece = line->first_piece;
    while (piece) {
        const int divided = piece->size > limit ? divide(line, piece) : 0;
        if (divided == 0) {
            before = piece;
            piece = piece->next;
            continue;
        }
        // Any result but 0 and kPassDivided ends the pass at once, with the rest of the line
        // untested; the caller decides whether to start another.
        if (divided != kPassDivided) return divided;
        result = divided;
        // The first part is tested again. Its record is another one when the side of a box is gone.
        piece = before ? before->next : line->first_piece;
    }
    return result;
}

/// Estimates again after pieces were divided. What can't be told any more stays.
void average_again(LineArea* line, int (*find_width)(LineArea*, int), bool fixed_pitch,
                   bool vertical) {
    // The search for the width stores 0 when it fails, so both values are saved beforehand and put
    // back. FindPitch2 gets its turn only on lines of more than 7 pieces. At the end the pitch is
    // raised to the width if it is smaller.
    const int16_t width = line->character_width, pitch = line->character_pitch;
    if (find_width(line, kOffset) == 0) line->character_width = width;
    int found = FindPitch1(line, fixed_pitch);
    if (found == 0 && line->piece_count > 7) found = FindPitch2(line);
    if (found == 0) line->character_pitch = pitch;
    line->character_pitch = std::max(line->character_pitch, line->character_width);
    find_line_info(line, vertical);
}

}  // namespace

// Only the result of the pitch is passed on; that of the width is dropped.
int ocrEvalAverage(LineArea* line) {
    OCRSeg_FindCharWidth(line);
    return OCRSeg_FindCharPitch(line);
}

int ocrEvalAverage_DIRFIND(LineArea* line) {
    OCRSeg_FindCharWidth_DIRFIND(line);
    return OCRSeg_FindCharPitch_DIRFIND(line);
}

// Estimates, then divides by that estimate. After kPassDivided the line is estimated once more and
// done. After kPassDividedMany the pieces are also tested again by the new width. Any other
// result, 0 included, is returned with the estimates as they are.
int ocrSetAverage(LineArea* line) {
    const SegOptions& options = ocrSetBlockInfo(line)->options;
    const bool vertical = options.direction != 0;
    const bool fixed_pitch = !vertical && options.pitch_mode == 1;
    ocrEvalAverage(line);
    for (;;) {
        const int result = divide_long_pieces(line, vertical ? ocrvSegDivide : ocrhSegDivide);
        if (result != kPassDivided && result != kPassDividedMany) return result;
        // Pitch mode 3 is estimated by hFindChWid here, as its pieces were already joined by the
        // first estimate.
        average_again(line,
                      vertical      ? vFindChWid
                      : fixed_pitch ? hFindChWidFixedPitch
                                    : hFindChWid,
                      fixed_pitch, vertical);
        if (result == kPassDivided) return 0;
    }
}

// The same loop as in ocrSetAverage, but the functions are fixed and the options are not read.
int ocrSetAverage_DIRFIND(LineArea* line) {
    ocrEvalAverage_DIRFIND(line);
    for (;;) {
        const int result = divide_long_pieces(line, ocrvSegDivide_DIRFIND);
        if (result != kPassDivided && result != kPassDividedMany) return result;
        average_again(line, hFindChWid, false, true);
        if (result == kPassDivided) return 0;
    }
}

}  // namespace nuv
