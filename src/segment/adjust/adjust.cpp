// Adjusting one line: the order of the passes, which differ by direction and pitch.
//
// Trimmed frames change the pieces so much that everything is done once more, without ruby and
// frames.
#include "segment/adjust/adjust.h"

#include "segment/adjust/passes.h"
#include "segment/piece_edit.h"

namespace nuv {
namespace {

using Pass = int (*)(LineArea*);

struct Passes {
    Pass average, take_ruby, group, trim_frames, settle;
};

Passes passes_for(const SegOptions& options) {
    switch (options.direction) {
        case 0:
            return {ocrSetAverage, hRubyCheck,
                    options.pitch_mode == 1 ? hGroupingBlockFixedPitch : hGroupingBlock,
                    ocrhReduceFrame, ocrhTryAdjust};
        case 1:
            return {ocrSetAverage, vRubyCheck, vGroupingBlock, ocrvReduceFrame, ocrvTryAdjust};
        default:
            return {ocrSetAverage_DIRFIND, vRubyCheck_DIRFIND, ocrvGroupingBlock_DIRFIND,
                    ocrvReduceFrame_DIRFIND, ocrvTryAdjust_DIRFIND};
    }
}

/// The lines from the first on, for as long as the passes succeed.
int each_line(LineArea* line, Pass pass) {
    int result = 0;
    for (; line && !result; line = line->next)
        result = pass(line);
    return result;
}

int trim_all_frames(LineArea* first, Pass trim) {
    bool trimmed = false;
    for (LineArea* line = first; line; line = line->next) {
        const int result = trim(line);
        if (result && result != kPassTrimmed) return result;
        trimmed |= result == kPassTrimmed;
    }
    if (!trimmed) return 0;
    for (LineArea* line = first; line; line = line->next) {
        for (CharArea* piece = line->first_piece; piece; piece = piece->next) {
            piece->pitch = piece->spacing = 0;
            piece->num_from = piece->num_to = 0;
        }
    }
    return kPassTrimmed;
}

/// `full`: with ruby and frames. Ruby adds a line behind this one.
int adjust_line(LineArea* line, const Passes& passes, bool full) {
    if (const int result = passes.average(line)) return result;
    if (full && ocrSetBlockInfo(line)->options.ruby_check == 1) {
        if (const int result = passes.take_ruby(line)) return result;
        if (line->next)
            if (const int result = each_line(line, passes.average)) return result;
    }
    if (const int result = each_line(line, passes.group)) return result;
    if (full)
        if (const int result = trim_all_frames(line, passes.trim_frames)) return result;
    return each_line(line, passes.settle);
}

/// Cuts the block's list behind a line while it is adjusted, so that the passes see it alone.
class LineAlone {
  public:
    explicit LineAlone(LineArea* line) : line_(line), rest_(line->next) { line->next = nullptr; }
    ~LineAlone() {
        LineArea* last = line_;
        while (last->next)
            last = last->next;
        last->next = rest_;
        if (rest_) rest_->back = last;
    }
    LineAlone(const LineAlone&) = delete;
    LineAlone& operator=(const LineAlone&) = delete;

  private:
    LineArea* const line_;
    LineArea* const rest_;
};

int adjust_alone(LineArea* line, const Passes& passes) {
    const LineAlone alone(line);
    int result = adjust_line(line, passes, ocrSetBlockInfo(line)->options.pitch_mode != 1);
    if (result != kPassTrimmed) return result;
    result = 0;
    for (LineArea* each = line; each && !result; each = each->next) {
        const LineAlone each_alone(each);
        result = adjust_line(each, passes, false);
    }
    return result;
}

}  // namespace

int OCRSeg_Adjust(LineArea* line) {
    if (!as_line(line)) return kSegNotALine;
    SegArea* area = ocrSetBlockInfo(line);
    if (!area || area->state != kSegOpen) return kSegClosed;
    area->error = line->first_piece ? adjust_alone(line, passes_for(area->options)) : kSegNoPieces;
    return area->error;
}

}  // namespace nuv
