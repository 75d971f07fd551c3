#include "layout/blocks/thin_digits.h"

#include <cstdlib>

#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {

void NearestLetter::look_at(const RectBlock* b) {
    if (b->width <= settings.HSPOINTI || b->height <= settings.VSPOINTI || !kRows.meet(*b, piece_))
        return;
    const int distance = kColumns.distance(*b, piece_);
    if (letter_ != nullptr && distance >= distance_) return;
    letter_ = b;
    distance_ = distance;
}

bool NearestLetter::is_level() const {
    return letter_ != nullptr && std::abs(letter_->y1 - piece_.y1) <= 1 &&
           piece_.y0 <= letter_->y0 + 1;
}

bool are_thin_digits(const std::vector<RectBlock*>& pieces, RectBlock* container) {
    constexpr size_t kFewest = 3;
    if (pieces.size() < kFewest) return false;
    size_t level = 0;
    for (const RectBlock* piece : pieces) {
        NearestLetter nearest(*piece);
        for (const RectBlock* b = get_firstblk_from_table(container, *piece);
             b != nullptr && b->y0 <= piece->y1; b = b->next)
            nearest.look_at(b);
        level += nearest.is_level();
    }
    return 4 * level >= 3 * pieces.size();
}

}  // namespace nuv::layout
