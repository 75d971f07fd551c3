// Cuts the text blocks into character pieces before anything is recognised, and carries the colours
// found for the pieces over to the characters that recognition finds later.
#include <algorithm>
#include <cstring>
#include <vector>

#include "common/bitrect.h"
#include "common/daof.h"
#include "compact/characters.h"
#include "compact/items.h"
#include "nuv.h"
#include "segment/segment.h"

namespace nuv {
namespace {

// Returned by addSegment when its buffer has no room beyond the used bytes for even the four-byte
// size of a record.
constexpr int kNoRoomForSize = -10;
constexpr int kBlockNotLoaded = -308;

// Room for a full page of small print as one block.
constexpr int kMostLines = 2048, kMostPieces = 65536, kMostStrips = 8;

// Visits the text kinds and kBlockOtherText in entry order. The visitor gets a pointer into the
// record itself, so what it writes lands in the entry. It has no way to end the loop; a visitor
// that is done has to return early on each later call.
template <typename Visit>
void for_each_cut_block(uint8_t* record, Visit visit) {
    for (uint32_t i = 0; i < daof_entry_count(record); ++i) {
        uint8_t* entry = daof_entry(record, i);
        if (is_text_kind(entry_kind(entry)) || entry_kind(entry) == kBlockOtherText) visit(entry);
    }
}

// The leftmost pixel is the highest bit of a byte: x = 10 is in byte 1, shifted right by 5. There
// is no range check, so callers must stay inside the page.
bool black(const RBM& page, int x, int y) {
    return page.data[static_cast<ptrdiff_t>(y) * page.bytes_per_line + x / 8] >> (7 - x % 8) & 1;
}

/// Whether ink runs from the column before this one into it, beside or in the piece.
bool xboundary(const RBM& page, const CharArea& piece, int column) {
    // Reads column - 1 as well, so the column must not be the page's first. The callers only ask
    // about columns strictly inside the block.
    for (int y = piece.y; y < piece.y + piece.height; ++y)
        if (black(page, column - 1, y) && black(page, column, y)) return true;
    return false;
}
bool yboundary(const RBM& page, const CharArea& piece, int row) {
    for (int x = piece.x; x < piece.x + piece.width; ++x)
        if (black(page, x, row - 1) && black(page, x, row)) return true;
    return false;
}

/// Drops a line's first and last piece when ink goes on beyond it inside the block: it is half of a
/// character that was cut where the block was divided into strips.
void check_boundary(const RBM& page, const AreaRect& block, LineArea* line, bool horizontal) {
    // Across, only a piece that begins at a whole byte counts as cut. With a block from x = 10, a
    // piece at 16 is tested by comparing columns 15 and 16, while one at 17 is kept whatever
    // touches it. Down, any row inside the block is tested.
    const auto cut_at_start = [&](const CharArea& piece) {
        if (horizontal)
            return piece.x > block.x && piece.x % 8 == 0 && xboundary(page, piece, piece.x);
        return piece.y > block.y && yboundary(page, piece, piece.y);
    };
    // `right` and `bottom` are the first column and row after the piece. A piece at x = 8 that is
    // 8 wide is tested between columns 15 and 16.
    const auto cut_at_end = [&](const CharArea& piece) {
        const int right = piece.x + piece.width, bottom = piece.y + piece.height;
        if (horizontal)
            return right < block.x + block.width && right % 8 == 0 && xboundary(page, piece, right);
        return bottom < block.y + block.height && yboundary(page, piece, bottom);
    };
    CharArea* first = OCRSetTopChar(line);
    if (first && cut_at_start(*first)) OCRSeg_DeleteData(first);
    // Looked up only after the first piece may have been deleted, so that a line of one piece
    // doesn't have it deleted twice.
    CharArea* last = OCRSetLastChar(line);
    if (last && cut_at_end(*last)) OCRSeg_DeleteData(last);
}

struct AreaDeleter {
    void operator()(SegArea* area) const { OCRSeg_FreeArea(area); }
};

/// The segmenter with the memory that serves all blocks of a page.
class BlockCutter {
  public:
    // The members are initialised in the order of their declaration: the work size needs the
    // image, and the work memory needs the size. The page is held by reference and must outlive
    // the cutter.
    explicit BlockCutter(const RBM& page)
        : page_(page),
          image_(ocr_image(page)),
          area_(OCRSeg_PrepareArea(OCRSeg_PrepareSize(kMostLines, kMostPieces, kMostStrips, -1))),
          work_size_(OCRSeg_OpenWorkSize(&image_)),
          work_(new_bytes(work_size_)) {}

    bool ready() const { return area_ && work_; }
    /// Writes the block's segment record at the end of `buffer`. Its number of pieces (0: no
    /// record) or an error.
    int addSegment(uint8_t* buffer, uint32_t size, const uint8_t* entry);

  private:
    bool load(const AreaRect& block, bool horizontal);
    void find_pieces();

    const RBM& page_;
    const OcrImage image_;
    std::unique_ptr<SegArea, AreaDeleter> area_;
    size_t work_size_;
    ByteBlock work_;
};

bool BlockCutter::load(const AreaRect& block, bool horizontal) {
    SegOptions options{};
    options.direction = horizontal ? 0 : 1;
    options.extra_words = -1;
    options.pitch_mode = 255;
    options.mode = 1;
    const SegSizes sizes{};
    // The same work memory serves each block, so a block's lines must be written out before the
    // next block is loaded.
    const SegWork work{work_.get(), 0, work_size_};
    return OCRSeg_InitArea(area_.get(), &image_, &block, &options, &sizes) == kSegOk &&
           OCRSeg_OpenBlock(area_.get(), &work, 1) == kSegOk;
}

// Takes lines until the segmenter gives no more. A dropped line is passed over. A line without
// pieces is deleted, and the search goes on unless the error is another than "nothing left" or
// "all dropped"; then it ends with the lines found so far.
void BlockCutter::find_pieces() {
    for (;;) {
        LineArea* line = OCRGetLine(area_.get());
        if (!line) {
            if (OCRSeg_GetError(area_.get()) == kSegLineDropped) continue;
            return;
        }
        if (OCRGetAllCharPiece(line, 0)) continue;
        // Read before the line is deleted, because the error is kept with the line.
        const int error = OCRSeg_GetError(line);
        OCRSeg_DeleteData(line);
        if (error != kSegNothingLeft && error != kSegAllDropped) return;
    }
}

/// The segment record of the open block's lines. `text` has room for it.
void write_segments(SegArea* area, uint8_t* text, uint32_t size, uint32_t lines) {
    std::memset(text, 0, size);
    put_u32(text, size);
    // Must be stored before the characters are located below: recognition_characters gets nothing
    // but this record to find where the line entries end.
    put_u16(text + 6, lines);
    uint8_t* line_entry = recognition_line(text, 0);
    uint8_t* character = recognition_characters(text);
    // The box starts inside out and closes around the pieces. For a block from x = 100 that is 200
    // wide, left starts at 300; pieces at 120 (10 wide) and 150 (20 wide) give left 120, right 170
    // and width 50. It takes at least one piece to make sense, which addSegment ensures.
    int left = area->block.x + area->block.width, top = area->block.y + area->block.height;
    int right = 0, bottom = 0;
    for (LineArea* line = OCRSetTopLine(area); line; line = OCRSetNextLine(line)) {
        put_u16(line_entry, line->piece_count);
        line_entry += kRecognitionLineSize;
        for (const CharArea* piece = line->first_piece; piece; piece = piece->next) {
            set_character_rect(character, {piece->x, piece->y, piece->width, piece->height});
            character += kRecognitionCharacterSize;
            left = std::min<int>(left, piece->x);
            top = std::min<int>(top, piece->y);
            right = std::max(right, piece->x + piece->width);
            bottom = std::max(bottom, piece->y + piece->height);
        }
    }
    put_u16(text + 10, static_cast<uint32_t>(left));
    put_u16(text + 12, static_cast<uint32_t>(top));
    put_u16(text + 14, static_cast<uint32_t>(right - left));
    put_u16(text + 16, static_cast<uint32_t>(bottom - top));
}

// The first four bytes of `buffer` hold its used length, in a segment buffer as in an analysis
// record, so both callers can share this method.
int BlockCutter::addSegment(uint8_t* buffer, uint32_t size, const uint8_t* entry) {
    const uint32_t used = get_u32(buffer);
    if (uint64_t{used} + 4 >= size) return kNoRoomForSize;
    const AreaRect block = entry_rect(entry);
    const bool horizontal = entry_direction(entry) == kTextHorizontal;
    if (!load(block, horizontal)) return kBlockNotLoaded;
    find_pieces();

    uint32_t lines = 0, pieces = 0;
    for (LineArea* line = OCRSetTopLine(area_.get()); line;) {
        // Fetched first, since the line may be deleted below.
        LineArea* next = OCRSetNextLine(line);
        check_boundary(page_, block, line, horizontal);
        if (line->piece_count == 0) {
            OCRSeg_DeleteData(line);
        } else {
            ++lines;
            pieces += line->piece_count;
        }
        line = next;
    }

    const uint32_t record_size =
        kRecognitionHeaderSize + kRecognitionLineSize * lines + kRecognitionCharacterSize * pieces;
    // Added in 64 bits so that the sum can't wrap. One byte must stay free: with 100 bytes used, a
    // record of 50 needs a size of 151.
    const bool fits = uint64_t{used} + record_size < size;
    if (pieces > 0 && fits) {
        write_segments(area_.get(), buffer + used, record_size, lines);
        // The used length grows only once the record is written; on failure the buffer keeps its
        // old length.
        put_u32(buffer, used + record_size);
    }
    OCRSeg_CloseBlock(area_.get());
    return pieces > 0 && !fits ? NUV_ERR_BUFFER : static_cast<int>(pieces);
}

/// Cuts a block into a buffer of segment records.
int cut_into_buffer(BlockCutter& cutter, uint8_t* segments, uint32_t size, uint8_t* entry) {
    // Read before the call, which moves the used length past the new record.
    const uint32_t offset = get_u32(segments);
    const int pieces = cutter.addSegment(segments, size, entry);
    if (pieces > 0) set_segment_offset(entry, offset);
    return pieces;
}

/// Cuts a block into an item of its own in the analysis record.
int cut_into_record(BlockCutter& cutter, uint8_t* record, uint32_t capacity, uint8_t* entry) {
    ChainedItem item(record, capacity, entry);
    if (!item.header()) return NUV_ERR_BUFFER;
    // Taken after the item's header was made, and stored in that header as the place of the
    // segment record.
    const uint32_t offset = daof_used(record);
    const int pieces = cutter.addSegment(record, capacity, entry);
    if (pieces > 0) {
        put_u32(item.header(), kItemRecognition);
        put_u32(item.header() + 4, offset);
        item.keep();
    }
    return pieces;
}

struct ColouredPiece {
    AreaRect box;
    uint8_t colour;
};

/// Every character gets the colour of the first piece under it that isn't of the block's first.
void setColor(uint8_t* recognised, const uint8_t* segment) {
    std::vector<ColouredPiece> coloured;
    const uint8_t* piece = recognition_characters(segment);
    for (uint32_t n = recognition_character_count(segment); n > 0; --n) {
        // Colours 0 and 1 are left out here, so they can't hide a later piece of another colour. A
        // character over pieces coloured 1, 3 and 2 gets 3.
        if (piece[kCharacterColour] > 1)
            coloured.push_back({character_rect(piece), piece[kCharacterColour]});
        piece += kRecognitionCharacterSize;
    }
    uint8_t* character = recognition_characters(recognised);
    for (uint32_t n = recognition_character_count(recognised); n > 0; --n) {
        const AreaRect box = character_rect(character);
        const auto under = std::find_if(coloured.begin(), coloured.end(),
                                        [&](const auto& c) { return overlap(c.box, box); });
        character[kCharacterColour] = under == coloured.end() ? 1 : under->colour;
        // The step depends on the recognised record, unlike the fixed one for pieces above.
        character += recognition_character_size(recognised);
    }
}

}  // namespace

int KZ_makeSegmentOF(uint8_t* record, uint32_t capacity, const RBM& page, uint8_t* segments,
                     uint32_t segments_size) {
    if (daof_used(record) >= capacity || daof_entry_count(record) == 0) return -1;
    // Blocks that yield no pieces must not keep an offset from an earlier run.
    KZ_clearSegOffset(record);
    if (segments) {
        std::memset(segments, 0, kDaofHeaderSize);
        // Records begin after a header, so no real offset is 0, and 0 can mean that a block has no
        // segment record.
        put_u32(segments, kDaofHeaderSize);
    }
    BlockCutter cutter(page);
    if (!cutter.ready()) return kComposeNoMemory;
    int result = 0;
    for_each_cut_block(record, [&](uint8_t* entry) {
        // After an error the remaining blocks are skipped; those cut before it keep their offsets.
        if (result < 0) return;
        result = segments ? cut_into_buffer(cutter, segments, segments_size, entry)
                          : cut_into_record(cutter, record, capacity, entry);
    });
    // A good result is the last block's number of pieces, which becomes 0 here; errors are
    // negative and pass through.
    return std::min(result, 0);
}

void KZ_clearSegOffset(uint8_t* record) {
    for_each_cut_block(record, [](uint8_t* entry) { set_segment_offset(entry, 0); });
}

// Works on offsets into `segments`, so the blocks must have been cut into that buffer. The offsets
// are cleared at the end, and a second call changes nothing.
void KZ_setSegColorToOCR(uint8_t* record, uint8_t* segments) {
    if (!record || !segments) return;
    for_each_cut_block(record, [&](uint8_t* entry) {
        if (segment_offset(entry) == 0) return;
        if (uint8_t* recognised = character_record(record, nullptr, entry))
            setColor(recognised, segments + segment_offset(entry));
    });
    KZ_clearSegOffset(record);
}

}  // namespace nuv
