// The work area: its size, its memory, and loading a block into it, which checks and completes the
// caller's settings and cuts the block into strips.
#include <algorithm>
#include <cstring>
#include <initializer_list>
#include <limits>
#include <new>

#include "segment/bits.h"
#include "segment/records.h"
#include "segment/segment.h"
#include "segment/slant.h"
#include "segment/strips.h"

namespace nuv {
namespace {

// Also the highest number that strip_mode can ask for. The assertion below makes sure that even
// the smallest area holds that many strips.
constexpr int kMaxStrips = 8;
constexpr int kMaxCoordinate = 32767;  // records hold 16-bit positions

// While a block is loaded the slant is measured in the memory that its records take later: room for
// that at 2400 dpi, which is also room for all strips.
constexpr size_t kLeastRecordBytes = ocrKeishaWorkSize(2400);
constexpr size_t kLeastAreaSize = sizeof(SegArea) + kLeastRecordBytes;
static_assert(kLeastRecordBytes >= kMaxStrips * sizeof(SegStrip));

uint8_t* bytes_of(SegArea* area) {
    return reinterpret_cast<uint8_t*>(area);
}

/// Makes an area of zeroed memory.
SegArea* new_area(uint8_t* memory, size_t size, bool allocated) {
    // Only the header is set to zero here. The memory behind it must be zero already, which the
    // callers see to by calloc, memset or clearing what was used.
    auto* area = new (memory) SegArea{};
    area->kind = kSegBlock;
    area->state = kSegPrepared;
    area->allocated = allocated;
    area->size = size;
    return area;
}

// ---- Settings -----------------------------------------------------------------------------------

int check_image(const OcrImage& image) {
    // The products are formed in 64 bits, because eight times the bytes per line may not fit into
    // 32.
    if (!image.data || image.bytes_per_line < 1 || image.width < 1 || image.height < 1 ||
        image.width > int64_t{8} * image.bytes_per_line || image.resolution < 1) {
        return kSegBadImage;
    }
    // The limit applies to whole rows with their padding and not to the width: 4095 bytes are
    // 32760 pixels and pass, 4096 are 32768 and don't.
    if (int64_t{8} * image.bytes_per_line > kMaxCoordinate || image.height > kMaxCoordinate) {
        return kSegImageTooLarge;
    }
    return kSegOk;
}

bool block_in_image(const AreaRect& block, const OcrImage& image) {
    // Subtracting from the image's size can't overflow as x + width could. This relies on the
    // tests before it, by which x and y are not negative, and on check_image having passed.
    return block.x >= 0 && block.y >= 0 && block.width >= 1 && block.height >= 1 &&
           block.width <= image.width - block.x && block.height <= image.height - block.y;
}

/// Puts the default for 0 and tells whether the value is one of those accepted.
bool settle(uint8_t& value, uint8_t default_value, std::initializer_list<uint8_t> accepted) {
    if (value == 0) value = default_value;
    return std::find(accepted.begin(), accepted.end(), value) != accepted.end();
}

/// In points: small type is found at higher resolutions only.
int default_base_font(int dpi) {
    // Between the two limits the size falls from 7 to 6 points: 2400 / 301 is 7, 2400 / 343 is 6.
    return dpi <= 300 ? 8 : dpi < 400 ? 2400 / dpi : 6;
}

// Fills in the defaults in place, and may have changed some of them when it returns false, so it
// is given a copy.
bool settle_options(SegOptions& options, int dpi) {
    if (options.direction > 2) return false;
    if (!settle(options.strip_mode, 1, {1, 2, 3, 4, 5, 6, 7, 8, 255})) return false;
    if (!settle(options.dividing, 1, {1, 255})) return false;
    if (!settle(options.ruby_check, 1, {1, 255})) return false;
    for (uint8_t& flag : options.flags)
        if (!settle(flag, 1, {1, 255})) return false;
    // Here 0 is a valid number of words, so -1 asks for the default instead.
    if (options.extra_words == -1) options.extra_words = 8;
    if (options.extra_words < 0) return false;
    if (!settle(options.pitch_mode, 255, {1, 2, 3, 255})) return false;
    if (!settle(options.mode, 2, {1, 2, 5, 6})) return false;
    if (options.base_font == 0) options.base_font = static_cast<int16_t>(default_base_font(dpi));
    if (options.largest_font == 0) options.largest_font = 48;
    // This comes after both defaults, so a base font above 48 with no largest font given is
    // refused.
    return options.base_font >= 1 && options.largest_font >= options.base_font;
}

// A size of 0 gets its default and a negative one is refused. The order matters, as the speck is
// derived from the smallest character: at 300 dpi that is 2199 / 400 = 5, and the speck (5 + 1) /
// 2 = 3. The largest character is then 48 * 300 / 72 = 200 for a 48 point font.
bool settle_sizes(SegSizes& sizes, int64_t dpi, int largest_font) {
    const auto settle_size = [](int32_t& size, int64_t default_size) {
        if (size == 0) {
            // At very high resolutions the default may exceed 32 bits and is cut to the largest
            // value that fits.
            size = static_cast<int32_t>(
                std::min<int64_t>(default_size, std::numeric_limits<int32_t>::max()));
        }
        return size >= 0;
    };
    return settle_size(sizes.smallest_character, (dpi * 6 + 399) / 400) &&
           settle_size(sizes.largest_character, largest_font * dpi / 72) &&
           sizes.largest_character >= sizes.smallest_character &&
           settle_size(sizes.block_length, dpi * 100 / 254) &&
           settle_size(sizes.block_thickness, dpi * 50 / 254) &&
           settle_size(sizes.rule_thickness, dpi * 5 / 72) &&
           settle_size(sizes.speck, (int64_t{sizes.smallest_character} + 1) / 2) &&
           settle_size(sizes.width_estimate, dpi / 24) &&
           settle_size(sizes.eighteenth_inch, dpi / 18) && settle_size(sizes.hundred, 100);
}

// ---- Strips -------------------------------------------------------------------------------------

/// Chooses the number of strips and the slant of the lines.
void measure_slant(SegArea* area) {
    // Only mode 1 measures a slant; it stays 0 when the number of strips is given.
    area->slant = 0;
    switch (area->options.strip_mode) {
        case 1: {
            // The scratch memory begins right behind the header, where the strips are laid next,
            // so this must be finished before lay_strips.
            const SegWork scratch{bytes_of(area) + sizeof(SegArea), 0,
                                  area->size - sizeof(SegArea)};
            const Slant found =
                ocrKeishaDivision(area->image, area->block, area->vertical(), scratch);
            area->strip_count = static_cast<int8_t>(found.strips);
            area->slant = found.slant;
            break;
        }
        case 255:
            area->strip_count = 1;
            break;
        default:
            area->strip_count = static_cast<int8_t>(area->options.strip_mode);
    }
}

/// Cuts the block into strips of whole bytes of a projection, the last one taking the rest. The
/// projection of horizontal lines begins with the byte that holds the block's first column.
void lay_strips(SegArea* area) {
    const AreaRect& block = area->block;
    const int start = area->vertical() ? block.y : block.x;
    const int length = area->vertical() ? block.height : block.width;
    const int origin = area->vertical() ? start : start / 8 * 8;

    // Horizontal lines with start 13 and length 100 have origin 8 and 112 / 8 = 14 bytes. Three
    // strips get 4 bytes each and reach from 13 to 40, 40 to 72 and 72 to 113; their projections
    // begin at bytes 0, 4 and 8.
    int bytes = (start + length - origin + 7) / 8 / area->strip_count;
    // With fewer bytes than strips, a single strip takes the whole block.
    if (bytes == 0) area->strip_count = 1;
    for (int i = 0; i < area->strip_count; i++) {
        auto* strip = new (area->strips() + i) SegStrip{};
        strip->start = i == 0 ? start : origin + 8 * bytes * i;
        strip->end = i == area->strip_count - 1 ? start + length : origin + 8 * bytes * (i + 1);
        strip->projection = bytes * i;
        strip->resume = block_scan_start(*area);
        strip->state = SegStrip::kJoined;
    }
}

}  // namespace

// ---- Memory -------------------------------------------------------------------------------------

size_t OCRSeg_PrepareSize(int32_t lines, int32_t pieces, int32_t strips, int32_t extra_words) {
    // Numbers below the least one stand for the usual amount. For lines, pieces and strips that
    // includes 0, while 0 extra words are taken as given.
    const auto number = [](int32_t n, int32_t least, int32_t usual) {
        return static_cast<size_t>(n < least ? usual : n);
    };
    const size_t strip_number = number(strips, 1, 2);
    const size_t records = strip_number * sizeof(SegStrip) +
                           number(lines, 1, 256) * line_record_size(strip_number) +
                           number(pieces, 1, 8192) * piece_record_size(number(extra_words, 0, 8));
    // Never less than the slant needs, so OCRSeg_PrepareArea doesn't refuse a size from here as
    // too small.
    return sizeof(SegArea) + std::max(records, kLeastRecordBytes);
}

SegArea* OCRSeg_PrepareArea(size_t size) {
    if (size < kLeastAreaSize) return nullptr;
    void* memory = std::calloc(size, 1);
    return memory ? new_area(static_cast<uint8_t*>(memory), size, true) : nullptr;
}

// Uses what is left of the caller's memory, which stays the caller's: the area is marked as not
// allocated, and `used` isn't moved on.
SegArea* OCRSeg_BuildArea(const SegWork* memory) {
    if (!memory || !memory->base || memory->used > memory->size) return nullptr;
    void* start = memory->base + memory->used;
    size_t size = memory->size - memory->used;
    // Moves the start up to the alignment and takes the bytes skipped off the size. Null is
    // returned if less than the least area is left after that.
    if (!std::align(alignof(SegArea), kLeastAreaSize, start, size)) return nullptr;
    std::memset(start, 0, size);
    return new_area(static_cast<uint8_t*>(start), size, false);
}

void OCRSeg_FreeArea(SegArea* area) {
    if (!area || area->kind != kSegBlock) return;
    // Has to be read before the memory is cleared, since the header is cleared with it.
    const bool allocated = area->allocated;
    std::memset(bytes_of(area), 0, area->size);
    if (allocated) std::free(area);
}

// ---- Loading ------------------------------------------------------------------------------------

int OCRSeg_InitArea(SegArea* area, const OcrImage* image, const AreaRect* block,
                    const SegOptions* given_options, const SegSizes* given_sizes) {
    // All arguments are checked, and the settings completed in copies, before the area is touched.
    // After an error a block loaded earlier is still as it was.
    if (!area || !image || !block || !given_options || !given_sizes) return kSegNullArgument;
    if (area->kind != kSegBlock) return kSegNotAnArea;
    if (const int result = check_image(*image)) return result;
    if (!block_in_image(*block, *image)) return kSegBadRectangle;
    SegOptions options = *given_options;
    if (!settle_options(options, image->resolution)) return kSegBadOption;
    SegSizes sizes = *given_sizes;
    if (!settle_sizes(sizes, image->resolution, options.largest_font)) return kSegBadSize;

    // Searches count on free memory being zero.
    if (area->state != kSegPrepared) {
        // Records fill the area from both ends: lines from line_start to the end, strips and
        // pieces from the header up to piece_end. Only these two ranges are cleared, and it must
        // happen before new_area resets the two limits.
        std::memset(bytes_of(area) + area->line_start, 0, area->size - area->line_start);
        std::memset(bytes_of(area) + sizeof(SegArea), 0, area->piece_end - sizeof(SegArea));
    }
    new_area(bytes_of(area), area->size, area->allocated);
    area->state = kSegLoaded;
    area->image = *image;
    area->block = *block;
    area->options = options;
    area->sizes = sizes;
    // Needs the image, block and options stored above, and sets the number of strips that
    // lay_strips and the start of the pieces depend on.
    measure_slant(area);
    lay_strips(area);
    area->piece_end = sizeof(SegArea) + static_cast<size_t>(area->strip_count) * sizeof(SegStrip);
    // Rounded down to a multiple of 8, so an area of 1003 bytes has its lines end at 1000.
    area->line_start = area->size / 8 * 8;
    return kSegOk;
}

// ---- The error word -----------------------------------------------------------------------------

namespace {

/// The open block of a record, or why there is none.
int open_block(SegRecord* record, SegArea** area) {
    *area = ocrSetBlockInfo(record);
    if (!*area) return kSegBadRecord;
    return (*area)->state == kSegOpen ? kSegOk : kSegNotOpen;
}

}  // namespace

// The result is either the reason why there is no open block or the error kept in the area; the
// number alone doesn't say which.
int OCRSeg_GetError(SegRecord* record) {
    SegArea* area;
    const int result = open_block(record, &area);
    return result ? result : area->error;
}

// Clears the error word only in an open block; otherwise nothing is changed and the reason is
// returned.
int ocrResetError(SegRecord* record) {
    SegArea* area;
    const int result = open_block(record, &area);
    if (!result) area->error = 0;
    return result;
}

// Drops what was remembered about projections, in the area and in each strip, while the records
// and the error word stay.
int OCRSeg_ResetBlockWork(SegRecord* record) {
    SegArea* area;
    if (const int result = open_block(record, &area)) return result;
    *area->column_cache = {};
    area->projected_line = nullptr;
    for (int i = 0; i < area->strip_count; i++)
        area->strips()[i].projected = false;
    return kSegOk;
}

}  // namespace nuv
