// A small 1-bit page with an analysis record, and the masks in it painted again.
#pragma once

#include <map>
#include <utility>
#include <vector>

#include "common/daof.h"
#include "common/image.h"
#include "compact/items.h"

namespace nuv::test {

struct RecordPage {
    static constexpr int kWidth = 96, kHeight = 48, kRow = kWidth / 8;
    static constexpr uint32_t kCapacity = 8192;

    std::vector<uint8_t> pixels = std::vector<uint8_t>(kRow * kHeight);
    std::vector<uint8_t> record = std::vector<uint8_t>(kCapacity);
    RBM page{pixels.data(), kRow, kWidth, kHeight, 300, kKindBilevel};

    /// Every third pixel black, in a pattern that differs from row to row.
    void fill_with_ink() {
        for (int y = 0; y < kHeight; ++y)
            for (int x = 0; x < kWidth; ++x)
                if ((x * 7 + y * 5) % 3 == 0) set(x, y);
    }
    void set(int x, int y) { pixels[y * kRow + x / 8] |= static_cast<uint8_t>(0x80 >> x % 8); }
    bool black(int x, int y) const { return pixels[y * kRow + x / 8] >> (7 - x % 8) & 1; }

    struct Block {
        uint16_t kind;
        AreaRect rect;
        int children = 0;
    };
    /// Begins the record with these blocks, in preorder.
    void set_blocks(const std::vector<Block>& blocks);
    uint8_t* entry(uint32_t index) { return daof_entry(record.data(), index); }

    /// The colour that the masks of all blocks paint each pixel in.
    std::map<std::pair<int, int>, int> painted();
};

inline int packed(Rgb c) {
    return c.r << 16 | c.g << 8 | c.b;
}

}  // namespace nuv::test
