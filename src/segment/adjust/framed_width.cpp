// Width and pitch of horizontal text on forms, with one character to a printed frame. Here the
// frame tells the width better than the ink does: it is the cell size that explains where pieces
// end.
#include <algorithm>

#include "segment/adjust/adjust.h"
#include "segment/adjust/frame_rules.h"
#include "segment/adjust/histogram.h"

namespace nuv {
namespace {

// A single one of these marks under a normal-sized piece is enough to stop the width from being
// estimated anew.
constexpr int kFrameFlags = kFrameLow | kFrameBlunt | kFrameStroke;

int end_of(const CharArea& piece) {
    return piece.x + piece.width;
}
int store_width(LineArea* line, int width) {
    line->character_width = static_cast<int16_t>(width);
    return width;
}

/// How many of ten cells are missed when the first one reaches from `start` to `last`.
int missed_cells(const CharArea& start, const CharArea& last, bool second_cell) {
    const int span = end_of(last) - start.x;
    // A twentieth of the cell, rounded up. With a start at 100, an end at 140 and the next piece
    // at 150, the tolerance is 2 and the pitch 48, so the next cell should end from 188 to 192,
    // around the exact 190. The caller must make sure that `last.next` exists.
    const int tolerance = (span + 19) / 20;
    const int pitch = last.next->x - start.x - tolerance;
    int expected = end_of(last) + pitch;
    // Starting at the second piece leaves the first one outside the grid, which counts as a missed
    // cell.
    int cells = second_cell ? 2 : 1, misses = second_cell ? 1 : 0;
    bool open = false;
    for (const CharArea* piece = last.next; piece; piece = piece->next) {
        const int end = end_of(*piece);
        open = true;
        if (end < expected) continue;
        cells++;
        if (end > expected + 2 * tolerance) {
            misses++;
            // After a miss the grid steps on from where the end was expected, not from the piece
            // that overran it. Adding the tolerance back restores the whole distance, 50 in the
            // example above.
            expected += pitch + tolerance;
        } else {
            open = false;
            expected = end + pitch;
        }
    }
    // Pieces left over after the last cell end count together as one more missed cell.
    if (open) {
        cells++;
        misses++;
    }
    return misses * 10 / cells;
}

/// The cell width, which the line gets too; 0 and no change when there is none.
int hFindChWidFrame(LineArea* line) {
    if (line->piece_count < 2) return 0;
    // From 40 percent, rounded up, to 110 percent of the largest piece: 20 to 55 when that is 50.
    const int least = (4 * line->largest_piece + 9) / 10, most = 11 * line->largest_piece / 10;
    int best = INT16_MAX, width = 0;
    const CharArea* const first = line->first_piece;
    for (const CharArea* start : {first, static_cast<const CharArea*>(first->next)}) {
        for (const CharArea* last = start->next; last && last->next; last = last->next) {
            const int span = end_of(*last) - start->x;
            if (span > most) break;
            if (span < least) continue;
            const int missed = missed_cells(*start, *last, start != first);
            // On equal misses the earlier trial stays, which for one start is the narrower cell.
            if (missed >= best) continue;
            best = missed;
            width = span;
        }
    }
    return width ? store_width(line, width) : 0;
}

/// In how many places a gap between two pieces is bridged by ink.
int bridges(const OcrImage& image, const CharArea& a, const CharArea& b) {
    if (end_of(a) >= b.x) return 0;
    int runs = 0;
    bool inside = false;
    // Tests the rows that both pieces share. Adjoining black rows make one run, so a solid stroke
    // counts once, but the two sides of a frame count twice.
    for (int y = std::max(a.y, b.y); y < std::min(a.y + a.height, b.y + b.height); y++) {
        const bool black = ocrXExist(image, end_of(a), b.x - 1, y);
        if (black && !inside) runs++;
        inside = black;
    }
    return runs;
}

/// Whether the last gap within a cell is crossed by a frame's upper and lower side.
bool frame_crosses_cell(const LineArea& line, int width) {
    const OcrImage& image = ocrSetBlockInfo(line.first_piece)->image;
    const int cell = (11 * width + 9) / 10;
    // `last` becomes the latest piece that ends within a cell begun by an earlier one. It is
    // therefore not the line's first piece, and its `back` is a piece.
    const CharArea *group = line.first_piece, *last = nullptr;
    for (const CharArea* piece = group->next; piece; piece = piece->next) {
        if (end_of(*piece) - group->x <= cell) {
            last = piece;
        } else {
            group = piece;
        }
    }
    return last && bridges(image, *as_piece(last->back), *last) >= 2;
}

/// When most pieces are far wider than the usual width.
int width_of_wide_pieces(LineArea* line, int mean) {
    const int floor = size_floor(*line);
    bool any_size = false;
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next)
        any_size |= piece->size > floor;
    if (!any_size && hFindChWidFrame(line)) return 0;
    // The size limit rises with the mean: a mean of 60 and a largest piece of 40 give 10 tenths,
    // hence 100 percent. Up to 6 tenths it stays at 70.
    const int tenths = mean * 10 / line->largest_piece - 5;
    if (hFindChWid(line, tenths > 6 ? 10 * tenths : 70)) return 0;
    store_width(line, line->largest_piece * 100 / 90);
    return kSegWidthGuessed;
}

/// The mean size of pieces that can be characters, or 0.
int mean_character(const LineArea& line) {
    int sum = 0, count = 0;
    for (const CharArea* piece = line.first_piece; piece; piece = piece->next) {
        if (piece->size <= 6 * line.largest_piece / 10) continue;
        if (piece->size > 11 * line.largest_piece / 10) continue;
        sum += piece->size;
        count++;
    }
    return count ? sum / count : 0;
}

}  // namespace

// Estimates the width from the ink, then checks it against the pieces. A width above half the
// largest piece stands; a smaller one may come from parts of characters, so it is replaced by a
// mean or a cell width unless frame marks are found.
int OCRSeg_FindCharWidthFrame(LineArea* line, const uint8_t* column_flags, int origin) {
    if (!as_line(line)) return kSegNoWidth;
    if (!measure_largest_piece(line)) return 0;
    const int ink_width = hFindChWid(line, 30);
    int sum = 0, wider = 0;
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next)
        sum += piece->width;
    const int mean = sum / line->piece_count;
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next)
        wider += piece->width > mean;
    if (ink_width == 0 || (mean > 2 * ink_width && wider > line->piece_count / 2)) {
        return width_of_wide_pieces(line, mean);
    }
    if (ink_width > (line->largest_piece + 1) / 2) return 0;

    bool big_piece = false, at_frame = false;
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next) {
        if (piece->size > 12 * ink_width / 10) {
            big_piece = true;
            continue;
        }
        // `column_flags[0]` belongs to column `origin`, so no piece may begin to the left of it.
        for (int x = piece->x; x < end_of(*piece) && !at_frame; x++)
            at_frame = column_flags[x - origin] & kFrameFlags;
    }
    if (!at_frame) {
        const int width = big_piece ? mean_character(*line) : hFindChWidFrame(line);
        if (width) store_width(line, width);
    }
    const int width = line->character_width;
    // Ink that crosses the gap twice within a cell suggests that the wider estimate took in the
    // frame, so the ink width returns.
    if (ink_width < width && frame_crosses_cell(*line, width)) store_width(line, ink_width);
    return 0;
}

int OCRSeg_FindCharPitchIndividualFrame(LineArea* line) {
    if (!as_line(line)) return kSegNoPitch;
    if (!measure_largest_piece(line)) return 0;
    constexpr int offset = 60;
    Histogram distances;
    const int floor = size_floor(*line), largest = line->largest_piece;
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next) {
        if (piece->size > floor && piece->centre_distance > 0) {
            // The bins stand for 60 to 159 percent of the largest piece. With 40 as the largest, a
            // distance of 44 is 110 percent and goes to bin 50; a mean of 50 gives back 40 * 110 /
            // 100 + 1 = 45.
            distances.add(piece->centre_distance * 100 / largest - offset);
        }
    }
    int pitch = 0;
    const int mean = mean_around_fullest(distances, 2);
    if (mean >= 0) {
        pitch = largest * (mean + offset) / 100 + 1;
    } else if (const LineArea* before = known_line_before(*line)) {
        pitch = before->character_pitch;
    } else {
        pitch = line->character_width * 120 / 100;
    }
    // Keeps the pitch from falling below the width, so the blank between characters is not
    // negative.
    line->character_pitch = static_cast<int16_t>(std::max<int>(pitch, line->character_width));
    return 0;
}

}  // namespace nuv
