// The image hardly ever ends where an MCU does. What is left of an MCU is filled so that it costs
// few bits: a block that the image reaches is mirrored at the image's edge, which leaves no step in
// it, and a block wholly outside is flat, in the mean of the block before it, so that even its DC
// difference is next to nothing.
#include "jpeg/encode_samples.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstring>
#include <numeric>

namespace nuv {
namespace {

constexpr int kLevelShift = 128;

// Y, Cb and Cr are sums of one term for each colour, with 12 fraction bits. All three terms of a
// colour value sit in one word, 21 bits for each, so that two additions give all three sums. The
// rounding half and, for Cb and Cr, what keeps the sum from falling below 0 come in with the blue
// term.
constexpr int kFractionBits = 12;
constexpr int kFieldBits = 21;
constexpr uint64_t kFieldMask = (uint64_t{1} << kFieldBits) - 1;

constexpr std::array<uint64_t, 256> weight_table(int y, int cb, int cr, int y_start,
                                                 int chroma_start) {
    std::array<uint64_t, 256> table{};
    for (int i = 0; i < 256; ++i) {
        // Unsigned, so that a negative term borrows from its neighbour and the sum pays it back.
        table[i] = static_cast<uint64_t>(y * i + y_start) +
                   (static_cast<uint64_t>(cb * i + chroma_start) << kFieldBits) +
                   (static_cast<uint64_t>(cr * i + chroma_start) << (2 * kFieldBits));
    }
    return table;
}

constexpr int kHalf = 1 << (kFractionBits - 1);
constexpr auto kBlueTerms =
    weight_table(467, 2048, -333, kHalf, kHalf + (kLevelShift << kFractionBits));
constexpr auto kGreenTerms = weight_table(2404, -1357, -1715, 0, 0);
constexpr auto kRedTerms = weight_table(1225, -691, 2048, 0, 0);

int16_t field(uint64_t sums, int index) {
    return static_cast<int16_t>(
        static_cast<int>((sums >> (index * kFieldBits) & kFieldMask) >> kFractionBits) -
        kLevelShift);
}

/// Completes n samples to 8 by mirroring them, and again what that gives: a b c c b a a b.
void mirror(int16_t* samples, int n, int stride) {
    for (; n < 8; n *= 2) {
        const int end = std::min(2 * n, 8);
        for (int i = n; i < end; ++i)
            samples[i * stride] = samples[(2 * n - 1 - i) * stride];
    }
}

/// How many of the 8 samples that begin at `start` lie before `end`, `step` pixels for each.
int samples_before(int end, int start, int step) {
    return std::clamp((end - start + step - 1) / step, 0, 8);
}

}  // namespace

McuSampler::McuSampler(const JpegHandle& frame, const JpegRect& rect, int lines,
                       PixelConversion conversion, Subsampling subsampling)
    : rect_(rect),
      lines_(lines),
      conversion_(conversion),
      subsampling_(subsampling),
      mcu_width_(frame.mcu_width),
      mcu_height_(frame.mcu_height),
      samples_(static_cast<size_t>(frame.mcu_width * frame.mcu_height * frame.component_count)) {
    for (int i = 0; i < frame.component_count; ++i) {
        const JpegComponent& c = frame.components[i];
        planes_.push_back({&samples_[static_cast<size_t>(i * mcu_width_ * mcu_height_)], c.h(),
                           c.v(), frame.max_h / c.h(), frame.max_v / c.v()});
    }
}

void McuSampler::read(int x, int y, int16_t* blocks) {
    valid_width_ = std::min(mcu_width_, rect_.width - x);
    valid_height_ = std::min(mcu_height_, lines_ - y);
    convert(x, y);
    for (const Plane& plane : planes_) {
        for (int row = 0; row < plane.v; ++row) {
            for (int column = 0; column < plane.h; ++column, blocks += kBlockSize)
                read_block(plane, column, row, blocks);
        }
    }
}

void McuSampler::convert(int x, int y) {
    const int n = rect_.components;
    const int plane_size = mcu_width_ * mcu_height_;
    for (int row = 0; row < valid_height_; ++row) {
        const uint8_t* pixel =
            rect_.data + static_cast<ptrdiff_t>(y + row) * rect_.bytes_per_line + ptrdiff_t{x} * n;
        int16_t* out = &samples_[static_cast<size_t>(row * mcu_width_)];
        if (conversion_ == PixelConversion::to_luminance) {
            for (int i = 0; i < valid_width_; ++i, pixel += 3) {
                const uint64_t sums =
                    kBlueTerms[pixel[0]] + kGreenTerms[pixel[1]] + kRedTerms[pixel[2]];
                out[i] = field(sums, 0);
                out[i + plane_size] = field(sums, 1);
                out[i + 2 * plane_size] = field(sums, 2);
            }
            continue;
        }
        for (int k = 0; k < n; ++k, out += plane_size) {
            const uint8_t* byte =
                pixel + (conversion_ == PixelConversion::reversed ? n - 1 - k : k);
            for (int i = 0; i < valid_width_; ++i)
                out[i] = static_cast<int16_t>(byte[i * n] - kLevelShift);
        }
    }
}

/// The sample whose top-left pixel is (x, y).
int McuSampler::sample(const Plane& plane, int x, int y) const {
    const int16_t* group = plane.samples + y * mcu_width_ + x;
    if (subsampling_ == Subsampling::top_left) return *group;
    const int columns = std::min(plane.h_step, valid_width_ - x);
    const int rows = std::min(plane.v_step, valid_height_ - y);
    int sum = 0;
    for (int i = 0; i < rows; ++i, group += mcu_width_)
        sum += std::accumulate(group, group + columns, 0);
    return sum / (rows * columns);
}

void McuSampler::read_block(const Plane& plane, int column, int row, int16_t* block) const {
    const int x = 8 * plane.h_step * column, y = 8 * plane.v_step * row;
    const int columns = samples_before(valid_width_, x, plane.h_step);
    const int rows = samples_before(valid_height_, y, plane.v_step);
    if (columns == 0 || rows == 0) {
        // Never the component's first block: the image reaches that one.
        const int mean = std::accumulate(block - kBlockSize, block, 0) >> 6;
        std::fill_n(block, kBlockSize, static_cast<int16_t>(mean));
        return;
    }

    for (int i = 0; i < rows; ++i) {
        int16_t* out = block + 8 * i;
        const int16_t* in = plane.samples + (y + i * plane.v_step) * mcu_width_ + x;
        if (plane.h_step == 1 && plane.v_step == 1) {
            std::memcpy(out, in, 8 * sizeof *out);
        } else if (plane.h_step == 2 && plane.v_step == 1 && subsampling_ == Subsampling::mean &&
                   valid_width_ == mcu_width_) {
            for (int j = 0; j < 8; ++j)
                out[j] = static_cast<int16_t>((in[2 * j] + in[2 * j + 1]) / 2);
        } else {
            for (int j = 0; j < columns; ++j)
                out[j] =
                    static_cast<int16_t>(sample(plane, x + j * plane.h_step, y + i * plane.v_step));
        }
        mirror(out, columns, 1);
    }
    if (rows == 8) return;
    for (int j = 0; j < 8; ++j)
        mirror(block + j, rows, 8);
}

}  // namespace nuv
