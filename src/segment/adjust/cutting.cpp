/*
 * Splits a character record along the line, and builds division into equal parts out of repeated
 * single cuts. The equal-part functions differ in direction, margins, whether the dividing option
 * counts and how parts are labelled, which Division takes as data. Its loop cuts whatever lies
 * behind the last cut, so the borders have to come in ascending order. Afterwards the last part is
 * fitted and the parts are labelled from back to front.
 */
#include "segment/adjust/cutting.h"

#include <algorithm>

#include "segment/piece_edit.h"

namespace nuv {

// ---- One cut ------------------------------------------------------------------------------------

namespace {

// Tightening comes before a record is asked for, so both failures leave the piece's box as it was
// and add no record behind it.
int cut(CharArea* piece, int position, bool vertical) {
    const Stretch length = along(*piece, vertical), thickness = across(*piece, vertical);
    AreaRect near_part = box_of({length.start, position}, thickness, vertical);
    if (!tighten_across(ocrSetBlockInfo(piece)->image, &near_part, vertical)) return kCutRefused;
    CharArea* rest = ocrAddChar(piece);
    if (!rest) return kCutNoRecord;
    set_piece_box(piece, near_part, vertical);
    set_piece_box(rest, box_of({position, length.end}, thickness, vertical), vertical);
    return 0;
}

}  // namespace

int hCutBlock(CharArea* piece, int position) {
    return cut(piece, position, false);
}

int vCutBlock(CharArea* piece, int position) {
    return cut(piece, position, true);
}

bool fit_piece(CharArea* piece, bool vertical) {
    AreaRect box = piece_box(*piece);
    if (!tighten_across(ocrSetBlockInfo(piece)->image, &box, vertical)) return false;
    set_piece_box(piece, box, vertical);
    return true;
}

bool dividing_allowed(CharArea* piece) {
    return ocrSetBlockInfo(piece)->options.dividing == 1;
}

// ---- Equal parts --------------------------------------------------------------------------------

namespace {

struct Division {
    bool vertical;
    bool allowed;
    // A cut lies at least so far from the piece's near end, and farther than that from its far end.
    int near_margin, far_margin;

    /// Cuts, and `*piece` becomes the last part. Returns the result of a cut that ended the work.
    int cut_parts(int start, int span, int count, CharArea** piece, int* cuts) const {
        // Multiplying before dividing keeps rounding errors from adding up: start 10, span 100 and
        // count 3 give borders at 43 and 76. A count below 2 makes no cut.
        for (int i = 1; i < count; i++) {
            const int position = i * span / count + start;
            const Stretch rest = along(**piece, vertical);
            if (position >= rest.end) break;
            // A border too near an end is passed over without ending the work; the uncut stretch
            // stays in hand and goes into the next part.
            if (!allowed || position - rest.start < near_margin ||
                rest.end - position <= far_margin) {
                continue;
            }
            const int result = cut(*piece, position, vertical);
            // The stretch before this border is white. It stays with the piece until a later
            // border takes in some ink.
            if (result == kCutRefused) continue;
            if (result) return result;
            *piece = (*piece)->next;
            ++*cuts;
        }
        return 0;
    }

    template <class Label>
    int run(int start, int span, CharArea* piece, int* count, Label label) const {
        int cuts = 0;
        const int result = cut_parts(start, span, *count, &piece, &cuts);
        *count = 1;
        if (cuts == 0) return result;

        // A cut tightens the near part only, so the last part still has the full thickness here.
        // If it is white it goes, and the part before it must be fetched before the deletion.
        if (!fit_piece(piece, vertical)) {
            CharArea* white = piece;
            piece = OCRSetPrevChar(piece);
            OCRSeg_DeleteData(white);
            cuts--;
        }
        *count = cuts + 1;
        for (int i = 0; i < *count; i++, piece = OCRSetPrevChar(piece))
            label(*piece);
        return result;
    }
};

/// Cuts keep this distance from the ends of a piece.
int least_part(int width) {
    // Width 120 gives 12, while widths below 90 give 8.
    return std::max(width / 10, 8);
}

auto label_by_size(int width) {
    // The width is captured by value because the lambda outlives this call.
    return [width](CharArea& part) {
        part.character_class = part.size > width ? kClassWide : kClassNarrow;
    };
}

}  // namespace

int ocrhDivEqual(int start, int span, CharArea* piece, int* count, int width) {
    const int least = least_part(width);
    return Division{false, dividing_allowed(piece), least, least}.run(start, span, piece, count,
                                                                      label_by_size(width));
}

int ocrvDivEqual_DIRFIND(int start, int span, CharArea* piece, int* count, int width) {
    const int least = least_part(width);
    return Division{true, true, least, least}.run(start, span, piece, count, label_by_size(width));
}

int ocrvDivEqual(int start, int span, CharArea* piece, int* count) {
    return Division{true, dividing_allowed(piece), 1, 0}.run(
        start, span, piece, count, [](CharArea& part) {
            part.character_class = kClassNarrow;
            part.num_from = part.num_to = 1;
        });
}

}  // namespace nuv
