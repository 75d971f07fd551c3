// Window sizes of a skew measurement, scaled from their values at 400 dpi, and its random numbers.
#include "imageprep/skew/run.h"

#include <algorithm>

namespace nuv::skew {
namespace {

// A fixed sequence, so that the same page always gives the same angle.
constexpr uint16_t kRandom[] = {
    866, 914, 234, 316, 207, 252, 539, 378, 513, 430, 593, 447, 932, 240, 71,  574, 914, 162, 125,
    84,  775, 580, 51,  618, 718, 462, 798, 383, 35,  951, 408, 769, 890, 58,  597, 523, 56,  611,
    939, 586, 937, 425, 830, 247, 732, 127, 784, 689, 274, 765, 258, 931, 87,  780, 564, 53,  633,
    985, 206, 88,  443, 39,  879, 950, 938, 197, 474, 924, 656, 235, 747, 485, 462, 6,   86,  535,
    867, 847, 263, 881, 669, 802, 773, 675, 983, 739, 507, 618, 473, 110, 638, 647, 475, 215, 975,
    657, 341, 69,  805, 860, 416, 92,  867, 370, 1,   225, 30,  304, 804, 240, 735, 473, 338, 909,
    165, 428, 855, 915, 228, 605, 793, 150, 17,  687, 587, 488, 279, 222, 365, 930, 106, 236, 728,
    667, 227, 378, 374, 998, 417, 728, 835, 455, 543, 358, 298, 61,  202, 252, 983, 476, 123, 757,
    982, 694, 985, 655, 211, 167, 847, 577, 893, 82,  818, 300, 903, 939, 867, 426, 505, 865, 918,
    400, 523, 999, 744, 721, 765, 109, 117, 964, 832, 452, 796, 514, 457, 918, 486, 32,  244, 895,
    784, 105, 661, 717, 282, 315, 495, 443, 604, 213, 742, 289, 633, 368, 795, 336, 919, 158, 106,
    650, 229, 28,  448, 355, 43,  53,  489, 246, 329, 111, 572, 384, 487, 518, 837, 957, 29,  315,
    951, 804, 100, 517, 614, 41,  489, 479, 292, 471, 760, 342, 381, 285, 282, 292, 255, 699, 124,
    605, 833, 193, 905, 911, 499, 543, 576, 14};
constexpr int kRandomCount = 256;
static_assert(std::size(kRandom) == kRandomCount);

/// `value` pixels at 400 dpi, but at least `least`.
int at_resolution(int resolution, int value, int least) {
    // The product is formed in 64 bits so that a high resolution cannot overflow it. A value of 90
    // with a least of 45 gives 45 at 200 dpi, and still 45 at 100 dpi, where scaling alone would
    // give 22.
    return static_cast<int>(std::max<int64_t>(least, int64_t{resolution} * value / 400));
}

}  // namespace

// The order of the steps counts: half sizes come from the unrounded full sizes, then the distances
// are rounded, and the b_ copies are taken last, so that restoring them brings back rounded
// values.
Run::Run(const Page& page, bool vertical_writing) : vertical(vertical_writing) {
    const int along = vertical ? page.y_resolution : page.x_resolution;
    const int across = vertical ? page.x_resolution : page.y_resolution;
    short_side_len = at_resolution(along, 90, 45);
    long_side_len = at_resolution(across, 350, 175);
    delta_0 = at_resolution(along, 90, 45);
    delta_1 = at_resolution(along, 250, 125);
    // One inch along the lines, but at least 200 pixels.
    delta_2 = std::max(200, along);
    min_sum_val = range = at_resolution(across, 30, 15);
    wthresh = across / 24;
    hb_short_side_len = short_side_len / 2;
    hb_long_side_len = long_side_len / 2;
    hb_delta_0 = delta_0 / 2;
    hb_min_sum_val = min_sum_val / 2;
    // Remainders of 6 and 7 round up, smaller ones down: at 400 dpi 90 becomes 88 and 250 becomes
    // 248. Vertical writing steps along y, where bytes do not matter.
    if (!vertical) {
        // The second window begins on a whole byte.
        for (int* distance : {&delta_0, &delta_1, &delta_2, &hb_delta_0})
            *distance = (*distance + 2) / 8 * 8;
    }
    // Byte sizes round down, so a side of 90 pixels is read as 11 bytes, or 88 pixels.
    byte_short_side = short_side_len / 8;
    byte_long_side = long_side_len / 8;
    hb_byte_short_side = hb_short_side_len / 8;
    hb_byte_long_side = hb_long_side_len / 8;

    b_short_side_len = short_side_len;
    b_byte_short_side = byte_short_side;
    b_long_side_len = long_side_len;
    b_byte_long_side = byte_long_side;
    b_delta_0 = delta_0;
    b_min_sum_val = min_sum_val;

    // The pixels are borrowed, so the page data must outlive this object.
    im_addr = page.data;
    im_w = page.bytes_per_line;
    im_h = page.height;
    rim_byte = page.width / 8;
}

// The position belongs to the object, so a new run starts the sequence again. After 256 numbers it
// wraps to the first. The numbers stay below 1000, which callers rely on when they divide by 1000.
int Run::get_rand() {
    if (rand_no >= kRandomCount) rand_no %= kRandomCount;
    return kRandom[rand_no++];
}

}  // namespace nuv::skew
