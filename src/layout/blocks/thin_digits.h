// Thin digits, such as 1, below one another look like the dashes of an upright rule. They stand on
// lines of text, though; dashes do so only by chance.
#pragma once

#include <vector>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// The letter nearest to a piece that may be a thin digit.
class NearestLetter {
  public:
    explicit NearestLetter(const Rect& piece) : piece_(piece) {}

    /// For each block that may be that letter.
    void look_at(const RectBlock* b);
    /// Whether the piece reaches as far up as the letter or further, and ends level with it.
    bool is_level() const;

  private:
    const Rect& piece_;
    const RectBlock* letter_ = nullptr;
    int distance_ = 0;
};

/// Whether pieces below one another are thin digits, such as 1, and no dashes.
bool are_thin_digits(const std::vector<RectBlock*>& pieces, RectBlock* container);

}  // namespace nuv::layout
