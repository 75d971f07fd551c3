// Counts the closed outlines of the black pixels in a rectangle.
#pragma once

#include "common/image.h"

namespace nuv {

/// Outer boundaries of 8-connected shapes and of their holes. -1 when they have too many corners:
/// about `corner_limit` of either class. -1010 when there is no memory.
int funcol_olcnt(const RBM& page, const AreaRect& piece, int corner_limit);

}  // namespace nuv
