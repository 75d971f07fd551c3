/*
 * Merges and unlinks character pieces within their chain, and measures ink through a projection in
 * the block's work buffer. Boxes are split into stretches along and across the line and put
 * together again, so the same arithmetic serves both writing directions. Merging leans on the
 * record functions: they delete the absorbed piece and derive the distances to the neighbour anew.
 * A loan of the buffer runs from constructor to destructor and must be tested before anything is
 * projected.
 */
#include "segment/piece_edit.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>

namespace nuv {

// Storing the unchanged box again is enough, because set_piece_box derives the gap and centre
// distance from the piece before.
void refresh_next(CharArea* piece, bool vertical) {
    if (CharArea* next = piece->next) set_piece_box(next, piece_box(*next), vertical);
}

// There must be a next piece. Stretches 10 to 20 and 24 to 30 become 10 to 30, gap included, while
// across the line the union of both is taken.
void merge_with_next(CharArea* piece, bool vertical) {
    CharArea* next = piece->next;
    const Stretch a = across(*piece, vertical), b = across(*next, vertical);
    const Stretch length{along(*piece, vertical).start, along(*next, vertical).end};
    const Stretch thickness{std::min(a.start, b.start), std::max(a.end, b.end)};
    set_piece_box(piece, box_of(length, thickness, vertical), vertical);
    OCRSeg_DeleteData(next);
    // Only after the deletion is piece->next the follower whose distances are out of date.
    refresh_next(piece, vertical);
}

CharArea* take_out(CharArea* first, int count) {
    // The line is found by climbing the back links, so it has to be counted down before they are
    // cut. The chain must hold at least `count` pieces from `first` on.
    if (LineArea* line = ocrSetLineInfo(first)) line->piece_count -= static_cast<uint16_t>(count);
    CharArea* last = first;
    while (--count > 0)
        last = last->next;
    if (LineArea* line = as_line(first->back)) line->first_piece = last->next;
    if (CharArea* before = as_piece(first->back)) before->next = last->next;
    if (last->next) last->next->back = first->back;
    first->back = nullptr;
    last->next = nullptr;
    return last;
}

CharArea* ocrhJoinblock(const LineArea& line, CharArea* first, CharArea* last) {
    if (first == last) return first;
    const int limit = 2 * line.character_width;
    // Remembered now, since merging `last` wipes its record and its next link.
    const CharArea* const end = last->next;
    while (first->next && first->next != end) {
        const Stretch a = along(*first, false), b = along(*first->next, false);
        // With a character width of 40 the union may reach 80 pixels. Merges done before the limit
        // is hit stay, and `last` is still intact here because the loop ends once it is absorbed.
        if (std::max(a.end, b.end) - std::min(a.start, b.start) > limit) return last;
        merge_with_next(first, false);
    }
    return first;
}

void find_line_info(LineArea* line, bool vertical) {
    if (!line->first_piece) return;
    Stretch all{INT16_MAX, INT16_MIN};
    int largest = 0;
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next) {
        const Stretch span = across(*piece, vertical);
        all = {std::min(all.start, span.start), std::max(all.end, span.end)};
        largest = std::max(largest, span.size());
    }
    // A vertical line is placed by its rightmost column: pieces across 95 to 118 and 100 to 120
    // give position 119 and thickness 25, in a horizontal line position 95.
    line->position = static_cast<int16_t>(vertical ? all.end - 1 : all.start);
    line->thickness = static_cast<int16_t>(all.size());
    line->largest_piece = static_cast<int16_t>(largest);
}

bool is_noise(const SegArea& area, const AreaRect& box, bool vertical) {
    const SegSizes& sizes = area.sizes;
    const bool speck = box.width <= sizes.speck && box.height <= sizes.speck;
    // Ordinary sizes are kept without looking at the image; only specks and overlong boxes are
    // tested.
    if (!speck && along(box, vertical).size() <= sizes.largest_character) return false;
    return !ocrNotSeparator(area.image, box, sizes.rule_thickness);
}

bool tighten_across(const OcrImage& image, AreaRect* box, bool vertical) {
    const int right = box->x + box->width - 1, bottom = box->y + box->height - 1;
    const InkSpan ink = vertical ? ink_columns(image, box->y, bottom, box->x, right)
                                 : ink_rows(image, box->x, right, box->y, bottom);
    // The box is left as it was when no ink is found.
    if (ink.empty()) return false;
    *box = box_of(along(*box, vertical), {ink.first, ink.last + 1}, vertical);
    return true;
}

// ---- The work buffer ----------------------------------------------------------------------------

BorrowedWork::BorrowedWork(SegRecord* any, const AreaRect& piece, bool vertical)
    : area_(ocrSetBlockInfo(any)), piece_(piece), vertical_(vertical) {
    if (!area_ || area_->state != kSegOpen) return;
    // Columns share the image's byte grid: x 13 and width 10 touch bytes 1 and 2, so 2 bytes,
    // rounded up to 4 below. Rows start at bit 0 of their own.
    const int bytes =
        vertical ? (piece.height + 7) / 8 : (piece.x + piece.width - 1) / 8 - piece.x / 8 + 1;
    bytes_ = static_cast<size_t>(bytes + 3) / 4 * 4;
    // Rows are projected by turning eight columns at a time.
    const size_t turned_columns = vertical ? 8 * bytes_ : 0;

    const SegWork& work = area_->work;
    void* start = work.base + work.used;
    size_t available = work.size - work.used;
    // Moves `start` to a multiple of 4 only if everything fits; otherwise projection_ stays null
    // and the destructor has nothing to give back.
    if (!std::align(4, bytes_ + sizeof(SegColumnCache) + turned_columns, start, available)) return;

    OCRSeg_ResetBlockWork(area_);
    saved_line_projection_ = area_->line_projection;
    saved_strip_projections_ = area_->strip_projections;
    saved_column_cache_ = area_->column_cache;
    projection_ = static_cast<uint8_t*>(start);
    area_->line_projection = projection_;
    area_->strip_projections = nullptr;
    area_->column_cache = new (projection_ + bytes_) SegColumnCache{};
    clear();
}

BorrowedWork::~BorrowedWork() {
    if (!projection_) return;
    area_->line_projection = saved_line_projection_;
    area_->strip_projections = saved_strip_projections_;
    area_->column_cache = saved_column_cache_;
    // The projection may have run over the block's own cache record.
    OCRSeg_ResetBlockWork(area_);
}

void BorrowedWork::clear() {
    std::memset(projection_, 0, bytes_);
}

void BorrowedWork::project(const AreaRect& part) {
    clear();
    if (part.width < 1 || part.height < 1) return;
    if (vertical_) {
        ocrYAreaProject(area_->image, part.y, part.y + part.height - 1, part.x, part.width,
                        projection_, column_cache());
    } else {
        ocrXAreaProject(area_->image, part.x, part.x + part.width - 1, part.y, part.height,
                        projection_);
    }
}

int BorrowedWork::next_runs(int* start, PosList* runs) const {
    // The position that the projection's first bit stands for, which for x 13 is 8.
    const int origin = vertical_ ? piece_.y : piece_.x / 8 * 8;
    const int last = along(piece_, vertical_).end - 1;
    return ocrGetPosList(projection_, start, last, origin, runs, PosList::kMaxRuns);
}

}  // namespace nuv
