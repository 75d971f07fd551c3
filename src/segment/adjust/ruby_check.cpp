// Whether a line may have ruby: pieces with it are clearly thicker across the line than those
// without. So their thicknesses, in tenths of the character width, form two heaps with a gap
// between them.
#include <algorithm>
#include <iterator>

#include "segment/adjust/passes.h"
#include "segment/piece_edit.h"

namespace nuv {
namespace {

int check_ruby(LineArea* line, bool vertical, int (*pick)(LineArea*, int, int)) {
    constexpr int kBins = 15, kLeastPieces = 4, kFirstTenth = 5;
    const int width = line->character_width;
    int bins[kBins] = {}, pieces = 0;
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next) {
        if (along(*piece, vertical).size() <= width / 2) continue;
        const int tenths = (width + 20 * across(*piece, vertical).size()) / (2 * width);
        bins[std::clamp(tenths - kFirstTenth, 0, kBins - 1)]++;
        pieces++;
    }
    if (pieces < kLeastPieces) return 0;

    const auto with_neighbours = [&](int bin) { return bins[bin - 1] + bins[bin] + bins[bin + 1]; };
    int body = 1;
    for (int bin = 2; bin < kBins - 1; bin++) {
        if (bins[bin] > bins[body] ||
            (bins[bin] == bins[body] && with_neighbours(bin) >= with_neighbours(body))) {
            body = bin;
        }
    }
    const int* const end = std::end(bins);
    const int* const gap = std::find<const int*>(bins + body + 1, end - 1, 0);
    if (gap == end - 1) return 0;
    if (std::all_of(gap + 1, end, [](int count) { return count == 0; })) return 0;

    const int between = static_cast<int>(gap - bins);
    const int result = pick(line, width * (2 * between + 11) / 20, (body + 4) * width / 10);
    return result == kPassNoRuby || result == kPassRuby ? 0 : result;
}

}  // namespace

int hRubyCheck(LineArea* line) {
    return check_ruby(line, false, ocrhPickRuby);
}

int vRubyCheck(LineArea* line) {
    return check_ruby(line, true, ocrvPickRuby);
}

int vRubyCheck_DIRFIND(LineArea* line) {
    return check_ruby(line, true, ocrvPickRuby_DIRFIND);
}

}  // namespace nuv
