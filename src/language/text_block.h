// The lines and character boxes of one text block, as the script test looks at them.
//
// x runs along the lines and y across them. In a vertical block x is the row of the page, then, and
// y the column.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "common/image.h"
#include "segment/segment.h"

namespace nuv {

/// One piece of a line: mostly a character, or a part of one that stands apart. All edges are
/// inclusive.
struct CharacterBox {
    enum Shape { kNormal, kFlat /* a dash */, kSmall /* a dot or comma */ };

    int left, top, right, bottom;
    int shift = 0;  // top and bottom were moved down by so much, to straighten the line
    Shape shape = kNormal;
};

struct TextLine {
    int left = 0, top = 0, right = 0, bottom = 0;  // without boxes there is no left and right
    std::vector<CharacterBox> boxes;               // from left to right

    // Found by the script test
    bool regular = false;  // has text of the block's usual size; the others are set aside
    bool narrow = false;   // much shorter than the others, as the last one of a paragraph
    int character_top = 0, character_bottom = 0;  // over all boxes, once they are straight
    bool western = false;  // by its profile, or for its likeness to such a line
    int x_height = 0;      // from the baseline to the top of the small letters

    int width() const { return right - left + 1; }
    int height() const { return bottom - top + 1; }
    int character_height() const { return character_bottom - character_top + 1; }
};

struct TextBlock {
    OcrImage image{};
    AreaRect area{};
    std::vector<TextLine> lines;
    int piece_count = 0;  // before specks were left out
    bool vertical = false;
    bool symmetric = false;  // the text may stand upside down: tops and bottoms are judged alike
};

/// The same rectangle with x and y exchanged.
inline AreaRect exchanged(const AreaRect& area) {
    return {area.y, area.x, area.height, area.width};
}

/// Cuts blocks of one page into lines and boxes.
class BlockReader {
  public:
    explicit BlockReader(const OcrImage& image);
    ~BlockReader() { OCRSeg_FreeArea(area_); }
    BlockReader(const BlockReader&) = delete;

    /// Nothing when the block can't be cut; no lines when it holds no text.
    std::optional<TextBlock> read(const AreaRect& block, bool vertical = false);
    /// False without memory: then no block can be cut.
    bool ready() const { return area_ && buffer_; }

  private:
    OcrImage image_;
    size_t buffer_size_;
    ByteBlock buffer_;
    SegArea* area_;
};

}  // namespace nuv
