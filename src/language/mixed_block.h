// Latin paragraphs within an East Asian text block.
#pragma once

#include <vector>

#include "language/script.h"

namespace nuv {

struct ScriptPart {
    AreaRect area;
    bool western;
};

/// Cuts a horizontal block that was found to be East Asian by its characters' shape. The parts lie
/// one below the other. Nothing when the block is of one script. The reader reads other blocks.
std::vector<ScriptPart> parts_by_script(TextBlock& block, BlockReader& reader);

}  // namespace nuv
