// Sizes derived from the page's resolution.
#include "layout/nodes/settings.h"

#include "layout/nodes/arena.h"

namespace nuv::layout {
namespace {

constexpr int kFinestDpi = 75;      // the map keeps 75 to 150 pixels an inch
constexpr int kLongestSide = 5400;  // of the map

int reduction_factor(int dpi) {
    const int ratio = dpi / kFinestDpi;
    // At 300 dpi the ratio is 4 and the map keeps 75 pixels an inch; at 299 it is 3, so factor 2
    // keeps about 149.
    int factor = ratio < 2 ? 1 : ratio < 4 ? 2 : 4;
    // A long side can push the map below kFinestDpi. At factor 4, 21604 pixels still give 5401,
    // which is too large.
    while (settings.trect.height / factor > kLongestSide ||
           settings.trect.width / factor > kLongestSide) {
        if (factor == 4) nrerror(kPageTooLarge);
        factor *= 2;
    }
    return factor;
}

}  // namespace

Settings settings;

// Needs settings.trect set beforehand, as its sides can raise the factor.
void reduction_analysis(int dpi) {
    const int factor = reduction_factor(dpi);
    const auto part_of_inch = [&](int parts) { return dpi / (factor * parts); };
    // Hundredths plus 5 round to the nearest tenth: 300 dpi, factor 4 and 24 parts give 312, then
    // 31.
    const auto tenths_of_part = [&](int parts) { return (dpi * 100 / (factor * parts) + 5) / 10; };

    Settings& s = settings;
    s.SCAN_DPI = s.MAXFONT = dpi;
    s.HSCALE_RATIO = s.VSCALE_RATIO = factor;
    s.MAXFONT_HRI = s.MAXFONT_VRI = part_of_inch(1);
    s.MAXFONT_HRI15 = s.MAXFONT_VRI15 = s.MAXFONT_HRI * 3 / 2;
    s.HSPOINT10 = s.VSPOINT10 = tenths_of_part(24);
    s.HSPOINTI = s.VSPOINTI = s.HSPOINT10 / 10;
    s.HSFONT10 = s.VSFONT10 = tenths_of_part(6);
    s.HSFONT = s.VSFONT = part_of_inch(6);
    s.HSFONT05 = s.VSFONT05 = part_of_inch(12);
    s.HSFONT15 = s.VSFONT15 = part_of_inch(4);
    s.HSFONT2 = s.VSFONT2 = part_of_inch(3);
    // Worked from dpi, this gives 8 at 300 dpi and factor 4; 64 percent of the truncated HSFONT,
    // 12, would give 7.
    s.HSFONT064 = s.VSFONT064 = dpi * 64 / (factor * 600);
    s.PAIRT = part_of_inch(2);
}

}  // namespace nuv::layout
