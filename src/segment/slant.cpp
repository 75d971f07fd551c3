// Two narrow windows are laid on the block, left and right of its middle (in vertical writing above
// and below), and sampled line by line for black: each gives a string of bits in which the text
// lines are runs of ones. Where the lines slant, one string is the other displaced. The number of
// bits that differ, shared out over the edges of the runs, is the displacement; comparing the
// strings shifted against each other tells its direction.
//
// Only every other pixel line is sampled, in up to three bands of about 15 mm.
#include "segment/slant.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace nuv {
namespace {

constexpr int kMaxBands = 3;
constexpr int kLeastBlack = 20;  // samples, for a band to be measured
constexpr int kLeastGap = 20;    // mean white samples between lines, below which they are close
constexpr int kLeastShift = 19;  // a displacement up to this is not worth windows further in
constexpr int kMostClose = 96;   // displacement within a strip when lines are close
constexpr int kUnevenEdges = 8;  // taken when a band shows no edges to count

enum class Verdict { kMeasured, kTooLittleBlack, kLinesClose, kNoScratch };

struct Displacement {
    int size = 0;                 // in eighths of a sample
    int gap = 0;                  // between the lines, in samples
    bool second_earlier = false;  // lines stand higher (further right) in the second window
};

int differing_bits(const uint8_t* a, const uint8_t* b, int bytes) {
    int count = 0;
    for (int i = 0; i < bytes; i++)
        count += std::popcount(static_cast<uint8_t>(a[i] ^ b[i]));
    return count;
}

bool sample(const uint8_t* band, int i) {
    return band[i / 8] >> (7 - i % 8) & 1;
}

class Measurement {
  public:
    Measurement(const OcrImage& image, const AreaRect& block, bool vertical, const SegWork& scratch)
        : image_(image),
          block_(block),
          vertical_(vertical),
          unit_(image.resolution / 5),
          band_bytes_(static_cast<int>(int64_t{unit_} * 3 / 16)),
          scratch_(scratch.base + scratch.used),
          scratch_fits_(ocrKeishaWorkSize(image.resolution) <= scratch.size - scratch.used) {}

    Slant run();

  private:
    bool place_bands();
    Verdict measure(int64_t first_window, int64_t second_window, Displacement* found);
    void sample_rows(int64_t window, uint8_t* samples) const;
    void sample_columns(int64_t window, uint8_t* samples) const;
    Verdict decide(const uint8_t* first, const uint8_t* second, Displacement* found) const;

    const OcrImage& image_;
    const AreaRect& block_;
    const bool vertical_;
    const int64_t unit_;  // about 5 mm
    const int band_bytes_;
    uint8_t* const scratch_;
    const bool scratch_fits_;
    int bands_ = 0;
    int64_t first_sample_ = 0;  // the first row; or just right of the first column
};

/// Where to sample, by the block's size across the lines. False when there is no room.
bool Measurement::place_bands() {
    const int64_t size = vertical_ ? block_.width : block_.height;
    int64_t margin;
    if (size > 14 * unit_) {
        margin = (size - 9 * unit_) / 3;
        bands_ = 3;
    } else if (size > 9 * unit_) {
        margin = 2 * unit_;
        bands_ = 2;
    } else {
        margin = size > 4 * unit_ ? unit_ : 0;
        bands_ = 1;
    }
    if (!vertical_) {
        first_sample_ = block_.y + margin;
        return true;
    }
    // Columns are sampled in whole bytes, which may lose a band at the left.
    first_sample_ = (block_.x + block_.width - margin) / 8 * 8;
    while (bands_ > 0 && first_sample_ - int64_t{bands_} * 16 * band_bytes_ < block_.x)
        bands_--;
    return bands_ > 0;
}

/// One sample for every other row: is any byte of the window black there?
void Measurement::sample_rows(int64_t window, uint8_t* samples) const {
    for (int i = 0; i < bands_ * band_bytes_ * 8; i++) {
        const uint8_t* p =
            image_.data + (first_sample_ + 2 * i) * image_.bytes_per_line + window / 8;
        if (std::any_of(p, p + unit_ / 4, [](uint8_t byte) { return byte != 0; }))
            samples[i / 8] |= static_cast<uint8_t>(0x80 >> i % 8);
    }
}

/// One sample for every other column, leftwards: 16 columns give a byte of samples.
void Measurement::sample_columns(int64_t window, uint8_t* samples) const {
    for (int i = 0; i < bands_ * band_bytes_; i++) {
        const uint8_t* p =
            image_.data + window * image_.bytes_per_line + first_sample_ / 8 - 2 * (i + 1);
        unsigned columns = 0;
        for (int64_t row = 0; row < 2 * unit_; row++, p += image_.bytes_per_line)
            columns |= static_cast<unsigned>(p[0] << 8 | p[1]);
        for (int bit = 0; bit < 8; bit++)
            if (columns >> 2 * bit & 1) samples[i] |= static_cast<uint8_t>(0x80 >> bit);
    }
}

Verdict Measurement::measure(int64_t first_window, int64_t second_window, Displacement* found) {
    if (!scratch_fits_) return Verdict::kNoScratch;
    uint8_t* first = scratch_;
    uint8_t* second = scratch_ + kMaxBands * band_bytes_;
    for (const auto& [window, samples] : {std::pair(first_window, first), {second_window, second}})
        vertical_ ? sample_columns(window, samples) : sample_rows(window, samples);
    const Verdict verdict = decide(first, second, found);
    std::memset(scratch_, 0, static_cast<size_t>(2 * kMaxBands * band_bytes_));
    return verdict;
}

/// Compares the two strings in the band that has most black in both.
Verdict Measurement::decide(const uint8_t* first, const uint8_t* second,
                            Displacement* found) const {
    const int n = band_bytes_, samples = 8 * n;
    const auto count_black = [n](const uint8_t* band) {
        int count = 0;
        for (int i = 0; i < n; i++)
            count += std::popcount(band[i]);
        return count;
    };
    int best = -1, best_band = 0;
    for (int band = 0; band < bands_; band++) {
        const int least = std::min(count_black(first + band * n), count_black(second + band * n));
        if (least > best) {
            best = least;
            best_band = band;
        }
    }
    if (best < kLeastBlack) return Verdict::kTooLittleBlack;
    first += best_band * n;
    second += best_band * n;

    const int first_black = count_black(first), second_black = count_black(second);
    const bool first_denser = first_black > second_black;
    const uint8_t* denser = first_denser ? first : second;
    const uint8_t* sparser = first_denser ? second : first;

    // The mean white gap between the lines of the denser window.
    int start = samples, end = 0, runs = 0;
    for (int i = 0; i < samples; i++) {
        if (!sample(denser, i)) continue;
        start = std::min(start, i);
        end = i;
        if (i == 0 || !sample(denser, i - 1)) runs++;
    }
    const int gap =
        runs > 1 ? (end + 1 - start - std::max(first_black, second_black)) / (runs - 1) : kLeastGap;

    // The edges between black and white in the sparser one, less one when it begins with black.
    int edges = sample(sparser, 0) ? -1 : 0;
    for (int i = 1; i < samples; i++)
        edges += sample(sparser, i) != sample(sparser, i - 1);
    if (edges < 1) edges = kUnevenEdges;

    found->gap = gap;
    found->size =
        (differing_bits(first, second, n) - std::abs(first_black - second_black)) * 8 / edges;
    const auto least_difference = [n](const uint8_t* fixed, const uint8_t* moved) {
        return std::min(differing_bits(fixed, moved + 1, n - 2),
                        differing_bits(fixed, moved + 2, n - 2));
    };
    found->second_earlier = least_difference(first, second) > least_difference(second, first);
    return gap < kLeastGap ? Verdict::kLinesClose : Verdict::kMeasured;
}

Slant Measurement::run() {
    if (unit_ == 0) return {1, 0};  // below 5 dpi nothing can be measured
    const int64_t start = vertical_ ? block_.y : block_.x;
    const int64_t length = vertical_ ? block_.height : block_.width;
    const int64_t across = vertical_ ? block_.width : block_.height;
    const auto limited = [](int64_t strips) {
        return static_cast<int>(std::clamp<int64_t>(strips, 1, 8));
    };
    if (across < 3 * unit_ || length < 8 * unit_ || !place_bands()) {
        return {limited(length / (8 * unit_)), 0};
    }

    int64_t first = start + 2 * length / 5 - 2 * unit_;
    int64_t second = start + length - 2 * length / 5;
    Displacement shift;
    Verdict verdict = measure(first, second, &shift);

    int64_t strip_length = int64_t{image_.resolution} * 1896 / 400;  // about 120 mm
    if (verdict == Verdict::kMeasured) {
        shift.size = std::max(shift.size, 1);
        strip_length = (second - first) * 2176 / shift.size / 20;
    } else if (verdict == Verdict::kLinesClose) {
        // A large displacement can be one line taken for its neighbour: look nearer the middle.
        const int64_t inner_first = start + 4 * length / 9 - 2 * unit_;
        const int64_t inner_second = start + length - 4 * length / 9;
        Displacement inner;
        verdict = measure(inner_first, inner_second, &inner);
        const bool use_inner = verdict != Verdict::kTooLittleBlack && inner.size > kLeastShift;
        if (use_inner) shift = inner;
        if (use_inner || verdict == Verdict::kTooLittleBlack) {
            first = inner_first;
            second = inner_second;
        }
        if (verdict != Verdict::kTooLittleBlack) {
            shift.size = std::max(shift.size, 1);
            // Within a strip the lines must stay apart.
            const int most = std::clamp(4 * shift.gap, 8, kMostClose);
            strip_length = (second - first) * most / shift.size;
        }
    }

    int64_t strips = (length - 1) / std::max<int64_t>(strip_length, 1) + 1;
    if (strips < 2) strips = length / (25 * unit_) + 1;
    int slant = 0;
    if (first < second) slant = static_cast<int>(shift.size * 256 / (second - first));
    if (!shift.second_earlier) slant = -slant;
    if (strips == 2) slant = std::clamp(slant, -1, 1);
    return {limited(strips), slant};
}

}  // namespace

Slant ocrKeishaDivision(const OcrImage& image, const AreaRect& block, bool vertical,
                        const SegWork& scratch) {
    return Measurement(image, block, vertical, scratch).run();
}

}  // namespace nuv
