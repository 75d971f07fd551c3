// Making a line of a rectangle, instead of searching for it: in each strip of the block, the line
// is the band of the rectangle that holds black.
#include <algorithm>

#include "segment/adjust/adjust.h"
#include "segment/piece_edit.h"
#include "segment/strips.h"

namespace nuv {
namespace {

bool inside(const AreaRect& box, const AreaRect& block) {
    // Compares each size with the room left after the offset: in a block at 10 with width 100, a
    // box at 60 may be 50 wide.
    return box.width >= 1 && box.height >= 1 && box.x >= block.x && box.y >= block.y &&
           box.width <= block.width - (box.x - block.x) &&
           box.height <= block.height - (box.y - block.y);
}

class OneLine {
  public:
    OneLine(SegArea& area, const AreaRect& box)
        : area_(area),
          vertical_(area.vertical()),
          along_(along(box, vertical_)),
          across_(across(box, vertical_)) {}
    int run();

  private:
    // Where the strip and the rectangle don't meet, the size is zero or negative, which band()
    // takes as no line.
    Stretch part_in(const SegStrip& strip) const {
        return {std::max(along_.start, strip.start), std::min(along_.end, strip.end)};
    }
    Stretch band(const SegStrip& strip) const;
    bool is_small() const {
        return along_.size() < area_.sizes.block_length ||
               across_.size() < area_.sizes.block_thickness;
    }

    SegArea& area_;
    const bool vertical_;
    const Stretch along_, across_;
};

/// The strip's part of the line, across it; empty when there is none.
Stretch OneLine::band(const SegStrip& strip) const {
    const Stretch part = part_in(strip), none{0, 0};
    if (part.size() < 1) return none;
    AreaRect box = box_of(part, across_, vertical_);
    if (!tighten_across(area_.image, &box, vertical_)) return none;
    const Stretch found = across(box, vertical_);
    const SegSizes& sizes = area_.sizes;
    if (found.size() < sizes.smallest_character || found.size() > sizes.largest_character) {
        return none;
    }
    // So thin a band in a small rectangle could be a piece of a printed rule. The strip is
    // therefore examined over its full length, not just within the rectangle; with a single strip
    // the band is dropped at once.
    if (found.size() < 3 && is_small()) {
        if (area_.strip_count == 1) return none;
        const AreaRect whole = box_of({strip.start, strip.end}, found, vertical_);
        if (!ocrNotSeparator(area_.image, whole, sizes.rule_thickness)) return none;
    }
    return found;
}

int OneLine::run() {
    LineArea* line = nullptr;
    // Start values that the first band replaces on both sides.
    Stretch length{INT16_MAX, 0}, thickness{INT16_MAX, 0};
    for (int i = 0; i < area_.strip_count; i++) {
        const SegStrip& strip = area_.strips()[i];
        const Stretch found = band(strip);
        if (found.size() == 0) continue;
        // Created at the first band found, so a rectangle without any leaves no empty line in the
        // area.
        if (!line) {
            area_.projected_line = nullptr;  // the new line's pieces are found in the image
            line = ocrAddLastLine(&area_);
            if (!line) return kSegAreaFull;
            // Strips without a band keep -1 at both ends.
            std::fill_n(line->spans(), area_.strip_count, LineSpan{-1, -1});
        }
        const auto first = static_cast<int16_t>(found.start);
        const auto last = static_cast<int16_t>(found.end - 1);
        // Spans include their last pixel and begin at the line's leading side: a band from 20 to
        // 30 is stored as 20, 29 in horizontal text and as 29, 20 in vertical text.
        line->spans()[i] = vertical_ ? LineSpan{last, first} : LineSpan{first, last};
        const Stretch part = part_in(strip);
        length = {std::min(length.start, part.start), std::max(length.end, part.end)};
        thickness = {std::min(thickness.start, found.start), std::max(thickness.end, found.end)};
    }
    if (!line) return kSegNothingLeft;
    // The right edge in vertical text, which OCRSeg_JoinLine relies on when it adds up
    // thicknesses.
    line->position = static_cast<int16_t>(vertical_ ? thickness.end - 1 : thickness.start);
    line->thickness = static_cast<int16_t>(thickness.size());
    line->extent_start = static_cast<int16_t>(length.start);
    line->extent_end = static_cast<int16_t>(length.end - 1);
    return kSegOk;
}

}  // namespace

// Returns the new line, or null with the reason in `area->error`. An area that is null, not a
// block or not open gives null too, but leaves `error` untouched.
LineArea* OCRSetOneLine(SegArea* area, const AreaRect& box) {
    if (!area || area->kind != kSegBlock || area->state != kSegOpen) return nullptr;
    area->error = inside(box, area->block) ? OneLine(*area, box).run() : kSegOutsideBlock;
    return area->error ? nullptr : OCRSetLastLine(area);
}

}  // namespace nuv
