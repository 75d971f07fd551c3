// Where characters begin and end within their lines, and what script that shows.
#pragma once

#include "language/script.h"

namespace nuv {

/// Judges the regular lines of a block, whose character heights are known. `by_edges` looks at the
/// ink itself, for characters too square for their boxes to tell anything. Marks the Western lines.
ScriptVerdict judge_by_profiles(TextBlock& block, bool by_edges);

}  // namespace nuv
