// The image hardly ever ends where an MCU does. What is left of an MCU is filled so that it costs
// few bits: a block that the image reaches is mirrored at the image's edge, which leaves no step in
// it, and a block wholly outside is flat, in the mean of the block before it, so that even its DC
// difference is next to nothing.
#include "jpeg/encode_samples.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstring>
#include <numeric>

#include "common/lanes.h"

namespace nuv {
namespace {

constexpr int kLevelShift = 128;

/// How far ahead pixels are asked for. A row of MCUs reads several rows of pixels side by side, and
/// each is left alone for a while in between, so that the processor doesn't see it coming.
constexpr int kBytesAhead = 1536;

/// Each of Y, Cb and Cr is a sum of one term for each colour, with 12 fraction bits. The constant
/// that rounds it, and for Y takes off the level shift, is a fourth term.
struct ColourWeights {
    int16_t blue, green, red, constant;
};
constexpr int kFractionBits = 12;
constexpr int kConstantFactor = 32;
constexpr int kHalf = (1 << (kFractionBits - 1)) / kConstantFactor;
constexpr int kShift = (kLevelShift << kFractionBits) / kConstantFactor;
constexpr ColourWeights kLuminance = {467, 2404, 1225, kHalf - kShift};
constexpr ColourWeights kCb = {2048, -1357, -691, kHalf};
constexpr ColourWeights kCr = {-333, -1715, 2048, kHalf};

uint32_t word_at(const uint8_t* bytes) {
    uint32_t word;
    std::memcpy(&word, bytes, sizeof word);
    return word;
}

/// Four pixels as pairs: blue and red, green and the constant's factor.
struct ColourPairs {
    I16x8 blue_red, green_constant;

    /// Reads 13 bytes.
    explicit ColourPairs(const uint8_t* pixels) {
        const U32x4 words = {word_at(pixels), word_at(pixels + 3), word_at(pixels + 6),
                             word_at(pixels + 9)};
        blue_red = std::bit_cast<I16x8>(words & 0xFF00FF);
        green_constant = std::bit_cast<I16x8>((words >> 8 & 0xFF) | kConstantFactor << 16);
    }
    I32x4 sample(const ColourWeights& w) const {
        return (weighted(blue_red, w.blue, w.red) +
                weighted(green_constant, w.green, w.constant)) >>
               kFractionBits;
    }
};

/// Converts a row of pixels. Writes whole eights of samples, `plane_size` apart for each component.
void convert_to_luminance(const uint8_t* pixels, int width, int16_t* out, size_t plane_size) {
    for (int x = 0; x < width; x += 8, pixels += 24, out += 8) {
        uint8_t last[8 * 3 + 1] = {};
        __builtin_prefetch(pixels + kBytesAhead);
        const uint8_t* eight = pixels;
        if (x + 8 >= width) {  // no byte of another pixel follows
            std::memcpy(last, pixels, static_cast<size_t>(3 * (width - x)));
            eight = last;
        }
        const ColourPairs low(eight), high(eight + 12);
        store_lanes(out, narrowed(low.sample(kLuminance), high.sample(kLuminance)));
        store_lanes(out + plane_size, narrowed(low.sample(kCb), high.sample(kCb)));
        store_lanes(out + 2 * plane_size, narrowed(low.sample(kCr), high.sample(kCr)));
    }
}

/// Means of `Rows` x 2 samples each, rounded toward 0.
template <int Rows>
void read_means(const int16_t* in, ptrdiff_t stride, int16_t* block) {
    constexpr int kBits = Rows;  // 2 or 4 samples
    const I16x8 ones = I16x8{} + 1;
    for (int i = 0; i < 8; ++i, in += Rows * stride) {
        I32x4 means[2];
        for (int half = 0; half < 2; ++half) {
            I32x4 sum = pair_products(load_lanes<I16x8>(in + 8 * half), ones);
            if constexpr (Rows == 2)
                sum += pair_products(load_lanes<I16x8>(in + stride + 8 * half), ones);
            means[half] = (sum + (sum >> 31 & ((1 << kBits) - 1))) >> kBits;
        }
        store_lanes(block + 8 * i, narrowed(means[0], means[1]));
    }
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
      row_width_(frame.mcu_width * frame.mcus_per_row),
      plane_size_(static_cast<size_t>(row_width_ * mcu_height_)),
      samples_(plane_size_ * static_cast<size_t>(frame.component_count)) {
    for (int i = 0; i < frame.component_count; ++i) {
        const JpegComponent& c = frame.components[i];
        planes_.push_back({&samples_[static_cast<size_t>(i) * plane_size_], c.h(), c.v(),
                           frame.max_h / c.h(), frame.max_v / c.v()});
    }
}

void McuSampler::read(int x, int y, int16_t* blocks) {
    valid_width_ = std::min(mcu_width_, rect_.width - x);
    valid_height_ = std::min(mcu_height_, lines_ - y);
    mcu_x_ = x;
    if (x == 0) convert_row(y);
    for (const Plane& plane : planes_) {
        for (int row = 0; row < plane.v; ++row) {
            for (int column = 0; column < plane.h; ++column, blocks += kBlockSize)
                if (!read_whole_block(plane, column, row, blocks))
                    read_block(plane, column, row, blocks);
        }
    }
}

void McuSampler::convert_row(int y) {
    const int n = rect_.components;
    for (int row = 0; row < valid_height_; ++row) {
        const uint8_t* pixels = rect_.data + static_cast<ptrdiff_t>(y + row) * rect_.bytes_per_line;
        int16_t* out = &samples_[static_cast<size_t>(row * row_width_)];
        if (conversion_ == PixelConversion::to_luminance) {
            convert_to_luminance(pixels, rect_.width, out, plane_size_);
            continue;
        }
        for (int k = 0; k < n; ++k, out += plane_size_) {
            const uint8_t* byte =
                pixels + (conversion_ == PixelConversion::reversed ? n - 1 - k : k);
            for (int i = 0; i < rect_.width; ++i)
                out[i] = static_cast<int16_t>(byte[i * n] - kLevelShift);
        }
    }
}

/// The sample whose top-left pixel is (x, y).
int McuSampler::sample(const Plane& plane, int x, int y) const {
    const int16_t* group = plane.samples + y * row_width_ + mcu_x_ + x;
    if (subsampling_ == Subsampling::top_left) return *group;
    const int columns = std::min(plane.h_step, valid_width_ - x);
    const int rows = std::min(plane.v_step, valid_height_ - y);
    int sum = 0;
    for (int i = 0; i < rows; ++i, group += row_width_)
        sum += std::accumulate(group, group + columns, 0);
    return sum / (rows * columns);
}

/// The usual case: a block inside the image, with all samples or means of 2 x 1 or 2 x 2. False
/// for any other.
bool McuSampler::read_whole_block(const Plane& plane, int column, int row, int16_t* block) const {
    if (valid_width_ != mcu_width_ || valid_height_ != mcu_height_) return false;
    const int16_t* in =
        plane.samples + 8 * plane.v_step * row * row_width_ + mcu_x_ + 8 * plane.h_step * column;
    if (plane.h_step == 1 && plane.v_step == 1) {
        for (int i = 0; i < 8; ++i, in += row_width_)
            store_lanes(block + 8 * i, load_lanes<I16x8>(in));
        return true;
    }
    if (plane.h_step != 2 || plane.v_step > 2 || subsampling_ != Subsampling::mean) return false;
    if (plane.v_step == 1)
        read_means<1>(in, row_width_, block);
    else
        read_means<2>(in, row_width_, block);
    return true;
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
        for (int j = 0; j < columns; ++j)
            out[j] =
                static_cast<int16_t>(sample(plane, x + j * plane.h_step, y + i * plane.v_step));
        mirror(out, columns, 1);
    }
    if (rows == 8) return;
    for (int j = 0; j < 8; ++j)
        mirror(block + j, rows, 8);
}

}  // namespace nuv
