// Which script a text block is written in.
//
// Latin text is told from East Asian text without reading it. Latin characters are narrower than
// the line is high, take few strokes, and come in several heights: capitals and ascenders reach up
// to one line, the small letters to another, and some hang below the baseline. East Asian
// characters are square, take many strokes, and fill the line from top to bottom.
#pragma once

#include "language/text_block.h"

namespace nuv {

enum class Script {
    kNoText,
    kEastAsian,
    kWestern,
    kUndecided,
};

struct ScriptVerdict {
    Script script;
    bool single_line = false;  // it rests on one line
    bool set_aside = false;    // the block has other lines, which look different in size
    bool by_shape = false;     // East Asian characters by their width or number of strokes
};

/// The verdict as one number: 0 no text, 1 East Asian, 2 Western, 3 undecided, 5 by shape; 8 more
/// for a single line, and 16 more with lines set aside.
int ej_rcode2val(const ScriptVerdict& verdict);

/// Straightens the block's boxes, too.
ScriptVerdict script_of(TextBlock& block);

/// What a line shows by itself.
enum class LineLook {
    kEastAsian,  // wide characters, some of many strokes
    kWestern,
    kMixed,    // narrow characters, but some of many strokes
    kUnclear,  // capitals or kana, say
    kShort,    // too few characters, as at the end of a paragraph
};

/// The lines of a block that was examined.
std::vector<LineLook> looks_of_lines(TextBlock& block);

}  // namespace nuv
