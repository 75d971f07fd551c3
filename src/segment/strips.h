// The strips into which a block is cut along its lines, so that a slanting line is found as a row
// of short level ones.
//
// Lines are searched downwards in horizontal writing and leftwards in vertical writing. To have one
// search for both, positions across the lines are kept as "scan positions" that always grow: y for
// horizontal lines and -x for vertical ones.
#pragma once

#include "segment/segment.h"

namespace nuv {

struct alignas(8) SegStrip {
    int32_t start, end;          // along the lines: first position, and just past the last one
    int32_t run_start, run_end;  // scan positions of the line candidate: first, and just past
    int32_t resume;              // scan position from which the next scan goes on
    int32_t projection;          // byte offset of the strip's part in the projections
    enum State : uint8_t {
        kHeld,     // its candidate is kept for a later line
        kJoined,   // it belongs to the line found last; to be scanned again, as in the beginning
        kDropped,  // its candidate was noise; to be scanned again
    } state;
    bool projected;  // strip_projections holds its candidate

    bool joined() const { return state == kJoined; }
};

inline SegStrip* SegArea::strips() {
    return reinterpret_cast<SegStrip*>(this + 1);
}

/// From a page position across the lines to a scan position and back.
inline int scan_position(const SegArea& area, int position) {
    return area.vertical() ? -position : position;
}
inline int block_scan_start(const SegArea& area) {
    return area.vertical() ? -(area.block.x + area.block.width - 1) : area.block.y;
}
inline int block_scan_end(const SegArea& area) {
    return area.vertical() ? 1 - area.block.x : area.block.y + area.block.height;
}

/// The page box of a stretch along the lines, `start` to `end`, and scan positions across them.
/// Both ends lie just past the stretch.
inline AreaRect page_box(const SegArea& area, int start, int end, int scan_start, int scan_end) {
    if (area.vertical()) return {1 - scan_end, start, scan_end - scan_start, end - start};
    return {start, scan_start, end - start, scan_end - scan_start};
}

}  // namespace nuv
