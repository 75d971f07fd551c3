// Prints the text lines and character pieces of a rectangle of a page, in page pixels.
//
//   segdump PAGE.pbm X Y WIDTH HEIGHT h|v [DPI [STRIPS]]
//
// h: horizontal lines; v: vertical ones. The page is a binary PBM file, 300 dpi unless told. STRIPS
// is 2 to 8, 255 for one, or 1 to choose by the slant (the default). A line is printed as
//   line X Y WIDTH HEIGHT
// and followed by its pieces, as " piece X Y WIDTH HEIGHT".
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

#include "segment/segment.h"

using namespace nuv;

namespace {

[[noreturn]] void fail(const std::string& reason) {
    std::fprintf(stderr, "segdump: %s\n", reason.c_str());
    std::exit(1);
}

/// The pixels go to `bits`.
OcrImage read_pbm(const std::string& path, int dpi, std::vector<uint8_t>& bits) {
    std::ifstream in(path, std::ios::binary);
    std::string magic, word;
    int size[2] = {};
    in >> magic;
    for (int& number : size) {
        while (in >> word && word[0] == '#')
            std::getline(in, word);
        number = std::atoi(word.c_str());
    }
    const auto [width, height] = size;
    if (magic != "P4" || std::min(width, height) < 1 || std::max(width, height) > 32767)
        fail(path + " is no binary PBM file, or too large");
    in.ignore(1);
    const int row_bytes = (width + 7) / 8;
    bits.resize(static_cast<size_t>(row_bytes) * static_cast<size_t>(height));
    if (!in.read(reinterpret_cast<char*>(bits.data()), static_cast<std::streamsize>(bits.size())))
        fail(path + " is cut off");
    return {bits.data(), row_bytes, width, height, dpi};
}

void print_line(LineArea* line, bool vertical) {
    const int length = line->extent_end - line->extent_start + 1;
    if (vertical) {
        std::printf("line %d %d %d %d\n", line->position - line->thickness + 1, line->extent_start,
                    line->thickness, length);
    } else {
        std::printf("line %d %d %d %d\n", line->extent_start, line->position, length,
                    line->thickness);
    }
    for (const CharArea* piece = OCRSetTopChar(line); piece; piece = piece->next)
        std::printf(" piece %d %d %d %d\n", piece->x, piece->y, piece->width, piece->height);
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 7 || argc > 9) fail("PAGE.pbm X Y WIDTH HEIGHT h|v [DPI [STRIPS]]");
    const auto number = [=](int i, int otherwise) {
        return i < argc ? std::atoi(argv[i]) : otherwise;
    };
    std::vector<uint8_t> bits;
    const OcrImage image = read_pbm(argv[1], number(7, 300), bits);
    const AreaRect block{number(2, 0), number(3, 0), number(4, 0), number(5, 0)};
    SegOptions options{};
    options.direction = argv[6][0] == 'v';
    options.strip_mode = static_cast<uint8_t>(number(8, 1));
    const SegSizes sizes{};

    const std::unique_ptr<SegArea, decltype(&OCRSeg_FreeArea)> area(
        OCRSeg_PrepareArea(OCRSeg_PrepareSize(-1, -1, -1, 0)), OCRSeg_FreeArea);
    std::vector<uint8_t> buffer(OCRSeg_OpenWorkSize(&image));
    const SegWork work{buffer.data(), 0, buffer.size()};
    int result = OCRSeg_InitArea(area.get(), &image, &block, &options, &sizes);
    if (result == kSegOk) result = OCRSeg_OpenBlock(area.get(), &work, 1);
    if (result != kSegOk) fail("the block can't be opened: " + std::to_string(result));

    std::fprintf(stderr, "%d strips, slant %d\n", area->strip_count, area->slant);
    for (;;) {
        LineArea* line = OCRGetLine(area.get());
        if (line) {
            OCRGetAllCharPiece(line, 0);
            print_line(line, options.direction != 0);
        } else if (OCRSeg_GetError(area.get()) != kSegLineDropped) {
            break;
        }
    }
    return 0;
}
