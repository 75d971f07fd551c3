// What the passes that adjust a line's pieces share: boxes seen along and across the line, merging
// neighbours, the test for noise, and the loan of the block's work buffer for projections.
//
// "Along" is x in a horizontal line and y in a vertical one, "across" the other. A Stretch ends
// just past its last position.
#pragma once

#include "segment/bits.h"
#include "segment/piece_attributes.h"
#include "segment/records.h"

namespace nuv {

struct Stretch {
    int start, end;
    int size() const { return end - start; }
};

inline AreaRect piece_box(const CharArea& piece) {
    return {piece.x, piece.y, piece.width, piece.height};
}
inline Stretch along(const AreaRect& box, bool vertical) {
    return vertical ? Stretch{box.y, box.y + box.height} : Stretch{box.x, box.x + box.width};
}
inline Stretch across(const AreaRect& box, bool vertical) {
    return along(box, !vertical);
}
inline Stretch along(const CharArea& piece, bool vertical) {
    return along(piece_box(piece), vertical);
}
inline Stretch across(const CharArea& piece, bool vertical) {
    return across(piece_box(piece), vertical);
}
inline AreaRect box_of(Stretch along, Stretch across, bool vertical) {
    return vertical ? AreaRect{across.start, along.start, across.size(), along.size()}
                    : AreaRect{along.start, across.start, along.size(), across.size()};
}

/// The piece so many places behind this one; null when the line ends before.
inline CharArea* nth_after(CharArea* piece, int n) {
    for (; piece && n > 0; n--)
        piece = piece->next;
    return piece;
}

/// Computes the distances of the next piece to this one again, after this one's box changed.
void refresh_next(CharArea* piece, bool vertical);

/// Merges the next piece into this one. The new piece ends where the next one did.
void merge_with_next(CharArea* piece, bool vertical);

/// Takes `count` pieces out of their line and leaves them linked with each other. Returns the last.
CharArea* take_out(CharArea* first, int count);

/// Merges the pieces from `first` to `last` of a horizontal line, as long as they are no longer
/// than two characters. Returns the record behind which a walk goes on: `first`, or `last` when
/// pieces were left over.
CharArea* ocrhJoinblock(const LineArea& line, CharArea* first, CharArea* last);

/// Position, thickness and largest piece of a line from its pieces.
void find_line_info(LineArea* line, bool vertical);

/// Whether ink is a speck, or something longer than a character, that is a bit of a ruled line.
bool is_noise(const SegArea& area, const AreaRect& box, bool vertical);

/// The box without the white around it, across the line; its length stays. False when it is white.
bool tighten_across(const OcrImage& image, AreaRect* box, bool vertical);

/// Lends the block's work buffer for projections onto the length of a piece, which takes it from
/// the line search: that forgets its projections, at the beginning and at the end of the loan.
class BorrowedWork {
  public:
    BorrowedWork(SegRecord* any, const AreaRect& piece, bool vertical);
    ~BorrowedWork();
    BorrowedWork(const BorrowedWork&) = delete;
    BorrowedWork& operator=(const BorrowedWork&) = delete;

    /// False when the block is not open or its buffer too small: nothing has changed then.
    explicit operator bool() const { return projection_ != nullptr; }

    /// Replaces the projection by that of a part of the piece, which has the piece's whole length.
    void project(const AreaRect& part);
    void clear();
    /// Columns: the byte with the piece's first one. Rows: bit by bit from its first one.
    uint8_t* projection() { return projection_; }
    SegColumnCache& column_cache() { return *area_->column_cache; }

    /// Lists the next runs of the projection between *start and the piece's end, as many as the
    /// list holds, and moves *start on.
    int next_runs(int* start, PosList* runs) const;

  private:
    SegArea* area_;
    AreaRect piece_;
    bool vertical_;
    size_t bytes_ = 0;
    uint8_t* projection_ = nullptr;
    uint8_t* saved_line_projection_ = nullptr;
    uint8_t* saved_strip_projections_ = nullptr;
    SegColumnCache* saved_column_cache_ = nullptr;
};

}  // namespace nuv
