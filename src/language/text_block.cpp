// Takes the segmenter's lines and pieces, leaves out specks, and tells dashes and dots from
// characters. What is small or flat is measured against the height of the line.
#include "language/text_block.h"

#include <algorithm>

namespace nuv {
namespace {

constexpr int kMaxBoxes = 256;    // a line; what follows is not looked at
constexpr int kStripWidth = 250;  // of the pieces into which a slanting block is cut, in pixels
constexpr int kMostStrips = 6;

/// The thresholds for the boxes of one line.
class BoxSorter {
  public:
    explicit BoxSorter(int line_height)
        : line_height_(line_height),
          speck_(line_height < 30 ? line_height / 10 : 3),
          flat_(line_height < 16 ? 2 : line_height / 8),
          big_(line_height < 12 ? 4 : line_height / 3) {}

    bool is_speck(int width, int height) const {
        if (width < speck_ && height < speck_) return true;
        return width <= 3 && height <= 3 && (width == 1 || height == 1);
    }

    CharacterBox::Shape shape(int width, int height) const {
        if (width <= big_ && height <= big_) {
            // A little dash is a character of its own, like a big one.
            const int flatness = width * 100 > line_height_ * 15 ? 3 : 4;
            if (flatness * height >= 2 * width) return CharacterBox::kSmall;
        }
        return height <= flat_ ? CharacterBox::kFlat : CharacterBox::kNormal;
    }

  private:
    int line_height_, speck_, flat_, big_;
};

void add_boxes(TextLine& line, LineArea* found, bool vertical) {
    const BoxSorter sorter(line.height());
    for (CharArea* piece = OCRSetTopChar(found); piece && line.boxes.size() < kMaxBoxes;
         piece = OCRSetNextChar(piece)) {
        AreaRect area{piece->x, piece->y, piece->width, piece->height};
        if (vertical) area = exchanged(area);
        if (sorter.is_speck(area.width, area.height)) continue;
        CharacterBox box{area.x, area.y, area.x + area.width - 1, area.y + area.height - 1};
        box.shape = sorter.shape(area.width, area.height);
        line.boxes.push_back(box);
    }
    if (!line.boxes.empty()) {
        line.left = line.boxes.front().left;
        line.right = line.boxes.back().right;
    }
}

}  // namespace

BlockReader::BlockReader(const OcrImage& image)
    : image_(image),
      buffer_size_(OCRSeg_OpenWorkSize(&image)),
      buffer_(new_bytes(buffer_size_)),
      area_(OCRSeg_PrepareArea(OCRSeg_PrepareSize(-1, -1, -1, 0))) {}

std::optional<TextBlock> BlockReader::read(const AreaRect& block, bool vertical) {
    SegOptions options{};
    options.direction = vertical;
    options.strip_mode =
        static_cast<uint8_t>(std::clamp(block.width / kStripWidth, 1, kMostStrips));
    const SegSizes sizes{};
    const SegWork work{buffer_.get(), 0, buffer_size_};
    if (OCRSeg_InitArea(area_, &image_, &block, &options, &sizes) != kSegOk ||
        OCRSeg_OpenBlock(area_, &work, 1) != kSegOk) {
        return std::nullopt;
    }

    TextBlock out{image_, vertical ? exchanged(block) : block, {}, 0, vertical};
    while (LineArea* found = OCRGetLine(area_)) {
        TextLine line;
        line.top = vertical ? found->position - found->thickness + 1 : found->position;
        line.bottom = line.top + found->thickness - 1;
        if (line.top < out.area.y || line.bottom >= out.area.y + out.area.height) {
            return std::nullopt;
        }
        if (!OCRGetAllCharPiece(found, 0)) {
            const int error = OCRSeg_GetError(found);
            if (error == kSegAllDropped || error == kSegLineDropped) continue;
            return std::nullopt;
        }
        out.piece_count += std::min<int>(found->piece_count, kMaxBoxes);
        add_boxes(line, found, vertical);
        out.lines.push_back(std::move(line));
    }
    return out;
}

}  // namespace nuv
