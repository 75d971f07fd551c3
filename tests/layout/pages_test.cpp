// Whole pages. pages/ holds 1-bit PNG files of 100 dpi, and beside each the list of its blocks:
// NAME.txt, or NAME.tables.txt for the first table mode. A page may have both.
//
// The pages are chosen so that leaving out nearly any step of the analysis changes a list; the
// collages, whose things overlap as no good page does, are there for steps that nothing else needs.
// After a wanted change NUV_WRITE_LISTS=1 writes the lists anew: read the difference before you
// commit it.
#include <gtest/gtest.h>
#include <zlib.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "common/daof.h"
#include "layout/block_words.h"
#include "layout/drawn_page.h"
#include "layout/layout.h"
#include "support/folders.h"

namespace nuv::layout {
namespace {

namespace fs = std::filesystem;

std::string read_file(const fs::path& path) {
    std::ifstream in(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

uint32_t big_endian(const std::string& data, size_t at) {
    uint32_t n = 0;
    for (size_t i = 0; i < 4; i++)
        n = n << 8 | static_cast<uint8_t>(data[at + i]);
    return n;
}

/// What a PNG row's filter expects of a byte, from its neighbours.
int predicted(int filter, int left, int above, int before) {
    const int to_left = std::abs(above - before), to_above = std::abs(left - before);
    const int to_before = std::abs(left + above - 2 * before);
    switch (filter) {
        case 1:
            return left;
        case 2:
            return above;
        case 3:
            return (left + above) / 2;
        case 4:
            return to_left <= to_above && to_left <= to_before ? left
                   : to_above <= to_before                     ? above
                                                               : before;
    }
    return 0;
}

/// A PNG file of one bit a pixel, not interlaced.
test::DrawnPage read_png(const fs::path& path) {
    constexpr size_t kSignature = 8, kAround = 12;  // bytes of a chunk beside its data
    const std::string file = read_file(path);
    std::string packed;
    for (size_t at = kSignature; at + kAround <= file.size();) {
        const size_t length = big_endian(file, at);
        if (file.compare(at + 4, 4, "IDAT") == 0) packed += file.substr(at + 8, length);
        at += length + kAround;
    }
    const int width = static_cast<int>(big_endian(file, 16));
    const int height = static_cast<int>(big_endian(file, 20));
    test::DrawnPage page(width, height, 100);
    const size_t row_bytes = static_cast<size_t>(width + 7) / 8;
    std::vector<uint8_t> rows((row_bytes + 1) * static_cast<size_t>(height));
    uLongf size = rows.size();
    const int result = uncompress(rows.data(), &size, reinterpret_cast<const Bytef*>(packed.data()),
                                  packed.size());
    EXPECT_TRUE(result == Z_OK && size == rows.size()) << path << " is no 1-bit PNG file";
    std::vector<uint8_t> above(row_bytes + 1);
    for (int y = 0; y < height; y++) {
        uint8_t* row = &rows[(row_bytes + 1) * static_cast<size_t>(y)];
        const int filter = std::exchange(row[0], 0);
        for (size_t i = 1; i <= row_bytes; i++)
            row[i] += static_cast<uint8_t>(predicted(filter, row[i - 1], above[i], above[i - 1]));
        for (int x = 0; x < width; x++)
            if (!(row[1 + x / 8] >> (7 - x % 8) & 1)) page.set(x, y);
        above.assign(row, row + row_bytes + 1);
    }
    return page;
}

std::string blocks_in_words(test::DrawnPage& page, TableMode mode) {
    std::vector<uint8_t> list(1 << 20);
    EXPECT_EQ(nuvBS_exec(page.image(), nullptr, list.data(), static_cast<uint32_t>(list.size()),
                         nuvBS_defaultmemsize(), mode),
              0);
    std::string words;
    for (uint32_t i = 0; i < daof_entry_count(list.data()); i++)
        words += entry_in_words(daof_entry(list.data(), i)) + "\n";
    return words;
}

TEST(WholePages, HaveTheBlocksOfTheirLists) {
    const fs::path pages = fs::path(nuv::test::kTestFolder) / "layout/pages";
    int lists = 0;
    for (const fs::directory_entry& file : fs::directory_iterator(pages)) {
        if (file.path().extension() != ".txt") continue;
        lists++;
        fs::path name = file.path().stem();
        const bool tables = name.extension() == ".tables";
        test::DrawnPage page = read_png(pages / name.replace_extension(".png"));
        const std::string blocks = blocks_in_words(page, tables ? kTableMode1 : kNoTableMode);
        if (std::getenv("NUV_WRITE_LISTS") != nullptr)
            std::ofstream(file.path()) << blocks;
        else
            EXPECT_EQ(blocks, read_file(file.path()))
                << file.path().filename() << " tells other blocks. If the change is wanted, run\n"
                << "  NUV_WRITE_LISTS=1 build/release/tests/test_layout "
                   "--gtest_filter='WholePages.*'\nand look at `git diff`.";
    }
    EXPECT_GT(lists, 0);
}

}  // namespace
}  // namespace nuv::layout
