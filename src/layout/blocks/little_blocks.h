// Groups of little blocks: dotted and dashed rules, leaders, pictures made of joined lines.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

void make_little_group(RectBlock* container, uint8_t** map);
/// Rebuilds a block's size and outline from its children's rectangles, one run a row. Its own
/// rectangle must be their union.
void reconfigure_block(RectBlock* block);

/// Tells thin digits, such as 1, from dashes: they are as high as the nearest letter on their line,
/// and end level with it. Dashes do so by chance.
class NearestLetter {
  public:
    explicit NearestLetter(const Rect& piece) : piece_(piece) {}

    /// For each block that may be that letter.
    void look_at(const RectBlock* b);
    bool is_level() const;

  private:
    const Rect& piece_;
    const RectBlock* letter_ = nullptr;
    int distance_ = 0;
};

}  // namespace nuv::layout
