// The writing-direction test.
//
// Across text lines, the count of black pixels swings between inked lines and empty gaps; along
// them it is even. So the test takes two profiles of the area, one over its columns and one over
// its rows, from every second pixel of every second row, and the profile with the larger spread
// lies across the lines. The verdict is doubted where the area is not even two lines long in the
// found direction; the number of separate inked runs each way then decides.
#include "imageprep/writing_direction.h"

#include <algorithm>
#include <bit>
#include <functional>

namespace nuv {
namespace {

constexpr int kMaxSide = 1024;     // only the middle of a larger area is read
constexpr int kMaxSamples = 1024;  // counters in a profile
constexpr int kMinSamples = 5;
constexpr int kMinRun = 10;  // shorter inked runs are noise

// Weights of the two spreads: rows count a little more, so that even areas lean to horizontal.
constexpr int64_t kColumnWeight = 100;
constexpr int64_t kRowWeight = 110;
constexpr int64_t kTileRowWeight = 115;

/// Lengths of the inked runs of a profile.
struct Runs {
    uint16_t length[kMaxSamples];
    int count = 0;

    Runs(const uint16_t* profile, int n) {
        int run = 0;
        for (int i = 0; i <= n; i++) {
            if (i < n && profile[i] != 0) {
                run++;
                continue;
            }
            if (run > kMinRun) length[count++] = static_cast<uint16_t>(run);
            run = 0;
        }
    }

    /// The run that a quarter of all runs exceed; `otherwise` when there are none.
    int typical(int otherwise) {
        if (count == 0) return otherwise;
        std::nth_element(length, length + count / 4, length + count, std::greater<>());
        return length[count / 4];
    }
};

struct Sums {
    int64_t sum = 0, squares = 0;

    Sums(const uint16_t* profile, int n) {
        for (int i = 0; i < n; i++) {
            sum += profile[i];
            squares += int64_t{profile[i]} * profile[i];
        }
    }
    int64_t spread(int64_t n, int64_t weight) const {
        const int64_t mean = sum / n;
        return (squares / n - mean * mean) * weight / mean;
    }
};

/// Spread of a profile between its first and last inked counters; -1 when there is too little.
int64_t trimmed_spread(const uint16_t* profile, int n, int64_t weight) {
    while (n > 0 && profile[n - 1] == 0)
        n--;
    while (n > 0 && *profile == 0) {
        profile++;
        n--;
    }
    if (n <= 4) return -1;
    const Sums sums(profile, n);
    if (sums.sum / n <= 1) return -1;
    return sums.spread(n, weight);
}

}  // namespace

int ocrImgdirLocal(const OcrImage& image, const AreaRect& area, int* direction, int* size) {
    int first_byte = area.x / 8 + 1, last_byte = (area.x + area.width - 1) / 8;
    if (area.width > kMaxSide) {
        const int margin = (area.width - kMaxSide) / 2;
        first_byte = (area.x + margin) / 8 + 1;
        last_byte = (area.x + area.width - margin - 1) / 8;
    }
    int first_row = area.y, last_row = area.y + area.height - 1;
    if (area.height > kMaxSide) {
        const int margin = (area.height - kMaxSide) / 2 + 1;
        first_row = area.y + margin;
        last_row = area.y + area.height - margin - 1;
    }
    const int columns = 4 * (last_byte - first_byte + 1);
    const int half = (last_row - first_row + 1) / 2;
    if (columns < kMinSamples || columns >= kMaxSamples || half < kMinSamples ||
        half >= kMaxSamples)
        return 1;

    uint16_t x_hist[kMaxSamples] = {}, y_hist[kMaxSamples] = {};
    int rows = 0;
    for (int y = first_row; y <= last_row; y += 2, rows++) {
        const uint8_t* row = image.data + int64_t{y} * image.bytes_per_line;
        uint16_t* column = x_hist;
        for (int b = first_byte; b <= last_byte; b++, column += 4) {
            const unsigned sampled = row[b] & 0xAA;
            if (sampled == 0) continue;
            column[0] += sampled >> 7;
            column[1] += sampled >> 5 & 1;
            column[2] += sampled >> 3 & 1;
            column[3] += sampled >> 1 & 1;
            y_hist[rows] += static_cast<uint16_t>(std::popcount(sampled));
        }
    }

    const Sums row_sums(y_hist, rows), column_sums(x_hist, columns);
    if (row_sums.sum / rows < 2) return 3;
    if (column_sums.sum / columns < 2) return 4;

    Runs column_runs(x_hist, columns), row_runs(y_hist, rows);
    const int column_size = 2 * column_runs.typical(rows);
    const int row_size = 2 * row_runs.typical(rows);
    const bool few_runs = column_runs.count * row_runs.count < 3;
    const int by_runs = column_runs.count <= row_runs.count ? 1 : 0;

    if (column_sums.spread(columns, kColumnWeight) < row_sums.spread(rows, kRowWeight)) {
        *direction = 0;
        if (area.width < 2 * row_size) *direction = few_runs ? by_runs : 1;
        *size = *direction == 1 ? area.width : row_size;
    } else {
        *direction = 1;
        if (area.height < 2 * column_size) *direction = few_runs ? by_runs : 0;
        *size = *direction == 1 ? column_size : area.height;
    }
    return 0;
}

int ocrImgdirPage(const OcrImage& image, const AreaRect& area, int* direction) {
    constexpr int kTile = 400, kPitch = 800, kMostTiles = 10;
    constexpr int kTileBytes = 51, kTileRows = 101;  // every fourth of rows 0 to 400
    const int nx = std::clamp(area.width / kPitch, 1, kMostTiles);
    const int ny = std::clamp(area.height / kPitch, 1, kMostTiles);
    const int gap_x = (area.width - kTile * nx) / (nx + 1);
    const int gap_y = (area.height - kTile * ny) / (ny + 1);

    int horizontal = 0, vertical = 0;
    for (int i = 0; i < ny; i++) {
        for (int j = 0; j < nx; j++) {
            const int first_byte = (area.x + gap_x + (gap_x + kTile) * j) / 8 + 1;
            const int first_row = area.y + gap_y + (gap_y + kTile) * i;
            uint16_t x_hist[2 * kTileBytes] = {}, y_hist[kTileRows] = {};
            for (int r = 0; r < kTileRows; r++) {
                const uint8_t* row =
                    image.data + int64_t{first_row + 4 * r} * image.bytes_per_line + first_byte;
                for (int b = 0; b < kTileBytes; b++) {
                    const unsigned sampled = row[b] & 0x88;
                    x_hist[2 * b] += sampled >> 7;
                    x_hist[2 * b + 1] += sampled >> 3 & 1;
                    y_hist[r] += static_cast<uint16_t>(std::popcount(sampled));
                }
            }
            const int64_t row_spread = trimmed_spread(y_hist, kTileRows, kTileRowWeight);
            if (row_spread < 0) continue;
            const int64_t column_spread = trimmed_spread(x_hist, 2 * kTileBytes, kColumnWeight);
            if (column_spread < 0) continue;
            (column_spread < row_spread ? horizontal : vertical)++;
        }
    }
    *direction = vertical > horizontal ? 1 : 0;
    return 0;
}

int ocrImgdirAuto(const OcrImage& image, const AreaRect& area, int* direction) {
    constexpr int kTiledFrom = 901;
    if (area.width >= kTiledFrom && area.height >= kTiledFrom)
        return ocrImgdirPage(image, area, direction);
    int size;
    return ocrImgdirLocal(image, area, direction, &size);
}

}  // namespace nuv
