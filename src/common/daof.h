// The page analysis record and the one-page container image, byte by byte.
//
// Both live in buffers at any address, so every field is read and written through memcpy. Offsets
// count from the record's (or the page's) first byte; numbers are little-endian.
//
// Analysis record: a 16-byte header, 48-byte block entries in reading order, then the items that
// were appended for the blocks. Each block's items form a chain; an item's data follows it.
//
//   header  0 u32 used size     4 u16 entries        6 u16 width     8 u16 height
//          10 u16 resolution   12 u8 3              13 u8 2         14 u16 y resolution if another
//   entry   2 u16 x, y, width, height               10 u16 kind     24 u32 first item, 0 none
//          36 u8 language      37 u8 direction      38 u8 OCR state 39 u8 bit 0 reversed text
//   item    0 u32 kind          4 u32 data offset    8 u32 next item, 0 last
//
// Every record the library writes is sound. One that comes from a file or a plug-in is checked
// once, by daof_valid, nuvpage_valid or recognition_valid; from then on the accessors here need no
// limits.
#pragma once

#include <cstdint>
#include <cstring>

#include "common/image.h"

namespace nuv {

inline uint16_t get_u16(const uint8_t* p) {
    uint16_t v;
    std::memcpy(&v, p, sizeof v);
    return v;
}
inline uint32_t get_u32(const uint8_t* p) {
    uint32_t v;
    std::memcpy(&v, p, sizeof v);
    return v;
}
inline void put_u16(uint8_t* p, uint32_t v) {
    const uint16_t narrow = static_cast<uint16_t>(v);
    std::memcpy(p, &narrow, sizeof narrow);
}
inline void put_u32(uint8_t* p, uint32_t v) {
    std::memcpy(p, &v, sizeof v);
}

constexpr uint32_t round_up4(uint32_t n) {
    return (n + 3) & ~3u;
}

// ---- Container image: header, page record, object entries, objects.

inline constexpr uint32_t kNuvMagic = 0x4E555600;
inline constexpr uint32_t kNuvVersion = 1;
inline constexpr uint32_t kNuvHeaderSize = 32;
inline constexpr uint32_t kNuvPageRecordSize = 16;
inline constexpr uint32_t kNuvEntrySize = 16;
inline constexpr uint32_t kNuvMaxObjects = 3;
inline constexpr uint32_t kObjectDaof = 0;
inline constexpr uint32_t kObjectBitmap = 258;
inline constexpr uint32_t kObjectEmpty = 0xFFFFFFFF;
/// The shortest header of a page bitmap; 4 bytes more hold x and y resolutions that differ.
inline constexpr uint32_t kPageBitmapHeaderSize = 20;
/// How a page bitmap is compressed, and what its pixels are.
inline constexpr uint32_t kStoredRaw = 0, kStoredMmr = 1, kStoredFlate = 2, kStoredJpeg = 3;
inline constexpr uint32_t kPixelsDirect = 0, kPixelsBilevel = 1, kPixelsPalette = 2;
/// Whether there are page bitmaps with this combination.
bool bitmap_form_known(uint32_t bits, uint32_t compression, uint32_t pixels);

/// Total size of a one-page container image.
inline uint32_t nuvpage_size(const uint8_t* page) {
    return get_u32(page + 8);
}
/// Object entries of a one-page container image: kind at 0, type at 4, offset of the object at 12.
inline uint32_t nuvpage_object_count(const uint8_t* page) {
    return get_u32(page + kNuvHeaderSize);
}
template <typename Byte>
Byte* nuvpage_object_entry(Byte* page, uint32_t index) {
    return page + kNuvHeaderSize + kNuvPageRecordSize + kNuvEntrySize * index;
}

// ---- Analysis record. `Byte` is uint8_t or const uint8_t: what goes in comes out.

inline constexpr uint32_t kDaofHeaderSize = 16;
inline constexpr uint32_t kDaofEntrySize = 48;
inline constexpr uint32_t kDaofItemSize = 16;

// Block kinds. The first three and the last text kind hold text.
inline constexpr uint16_t kBlockText = 1;
inline constexpr uint16_t kBlockTitle = 2;
inline constexpr uint16_t kBlockCaption = 3;
inline constexpr uint16_t kBlockHalftone = 4;
inline constexpr uint16_t kBlockPicture = 5;
inline constexpr uint16_t kBlockOtherText = 11;  // recognised too, but not written as text
inline constexpr uint16_t kBlockTable = 13;      // or a frame
inline constexpr uint16_t kBlockGround = 14;     // the page itself, a region or a table cell
inline constexpr uint16_t kBlockGroup = 15;      // a table or picture with its captions

// Item kinds.
inline constexpr uint32_t kItemRecognition = 1;
inline constexpr uint32_t kItemGrid = 3;
inline constexpr uint32_t kItemPalette = 4;
inline constexpr uint32_t kItemMask = 18;    // image with a palette; 274 is read the same way
inline constexpr uint32_t kItemImage = 258;  // image without one; 2 is read the same way
inline constexpr uint32_t kItemMaskOld = 274;
inline constexpr uint32_t kItemImageOld = 2;

// Image items: how the pixels are compressed, where an image without a palette has them, and where
// the others have their palette.
inline constexpr uint32_t kImageRaw = 0, kImageMmr = 1, kImageFlate = 4, kImageJpeg = 40;
/// Kinds of images with a palette, by the bits of a pixel; the others have the kinds of an RBM.
inline constexpr uint32_t kImageMask1 = 129, kImageMask2 = 130, kImageMask4 = 132,
                          kImageMask8 = 133;
inline constexpr uint32_t kImageHeaderSize = 16;
inline constexpr uint32_t kImagePalette = 36;
inline constexpr uint32_t kPaletteCapacity = 256;
/// Order of the bytes of a palette's colours: blue or red first.
inline constexpr uint16_t kOrderBgr = 5, kOrderRgb = 6;

inline bool is_text_kind(uint16_t kind) {
    return kind >= kBlockText && kind <= kBlockCaption;
}

inline uint32_t daof_used(const uint8_t* record) {
    return get_u32(record);
}
inline uint16_t daof_entry_count(const uint8_t* record) {
    return get_u16(record + 4);
}
template <typename Byte>
Byte* daof_entry(Byte* record, uint32_t index) {
    return record + kDaofHeaderSize + kDaofEntrySize * index;
}
inline uint16_t entry_kind(const uint8_t* entry) {
    return get_u16(entry + 10);
}

inline AreaRect entry_rect(const uint8_t* entry) {
    return {get_u16(entry + 2), get_u16(entry + 4), get_u16(entry + 6), get_u16(entry + 8)};
}
inline void set_entry_rect(uint8_t* entry, const AreaRect& r) {
    put_u16(entry + 2, static_cast<uint32_t>(r.x));
    put_u16(entry + 4, static_cast<uint32_t>(r.y));
    put_u16(entry + 6, static_cast<uint32_t>(r.width));
    put_u16(entry + 8, static_cast<uint32_t>(r.height));
}

// Bytes of a text entry.

/// The language code of the engine that reads the block (ocr/languages.h).
inline uint8_t entry_language(const uint8_t* entry) {
    return entry[36];
}
inline void set_entry_language(uint8_t* entry, uint32_t code) {
    entry[36] = static_cast<uint8_t>(code);
}
inline constexpr uint8_t kTextHorizontal = 1, kTextVertical = 2;
inline uint8_t entry_direction(const uint8_t* entry) {
    return entry[37];
}
inline void set_entry_direction(uint8_t* entry, uint8_t direction) {
    entry[37] = direction;
}
inline constexpr uint8_t kOcrFailed = 1, kOcrDone = 2;
inline void set_entry_ocr_state(uint8_t* entry, uint8_t state) {
    entry[38] = state;
}
/// Light text on a dark ground.
inline bool entry_reversed(const uint8_t* entry) {
    return entry[39] & 1;
}
inline void set_entry_reversed(uint8_t* entry) {
    entry[39] |= 1;
}

/// A block's items in order:
///   for (auto* item = first_item(record, entry); item; item = next_item(record, item))
template <typename Byte>
Byte* first_item(Byte* record, const uint8_t* entry) {
    const uint32_t offset = get_u32(entry + 24);
    return offset ? record + offset : nullptr;
}
template <typename Byte>
Byte* next_item(Byte* record, const uint8_t* item) {
    const uint32_t offset = get_u32(item + 8);
    return offset ? record + offset : nullptr;
}
inline uint32_t item_kind(const uint8_t* item) {
    return get_u32(item);
}
template <typename Byte>
Byte* item_data(Byte* record, const uint8_t* item) {
    return record + get_u32(item + 4);
}

/// Begins a record of a page with this many empty entries.
void begin_daof(uint8_t* record, uint32_t entries, int width, int height, int resolution);

/// The link word at which the block's next item is to be chained: hand it to incDAOF as `offset`.
uint8_t* daof_chain_end(uint8_t* record, uint8_t* entry);

/// Where an entry of this kind keeps the number of its children; 0: it has none.
int child_count_offset(uint16_t kind);

/// Puts copies of a text entry behind it, as its next siblings. False, with nothing changed, when
/// they don't fit. The entry itself must have no items yet.
bool repeat_text_entry(uint8_t* record, uint32_t capacity, uint32_t index, uint32_t copies);

/// Reserves n bytes (rounded up to 4) at the record's end and stores their offset through
/// `offset`, at any address. Null when the record is full or n is below 1; *offset is then 0.
uint8_t* incDAOF(uint8_t* record, uint32_t capacity, int32_t n, uint8_t* offset, bool zero);

/// The record of a page without analysis: 64 bytes, one empty block. -104 when the x and y
/// resolutions differ, -101 when the capacity is below 64.
int KZ_spmakedummyDAOF(const TBM& image, uint8_t* record, uint32_t capacity);

// ---- Recognition record: the data of a recognition item, and in the same layout the character
// pieces of a block that was only segmented (those have no candidates).
//
//   0 u32 size, this word included     6 u16 lines     10 u16 x, y, width, height
//   18 u16 candidates n per character
//   28 lines, 16 bytes each: u16 characters, +4 i16 spacing
//   then the characters of all lines, 24 + 4n bytes each: u16 x, y, width, height, +12 u16 size in
//   half points, +21 and +23 the engine's own,
//   +24 the candidates, 4 bytes each, which begin with a u16 code (0 none)
//
// To walk it, count the characters off line by line:
//   auto* character = recognition_characters(text);
//   for (uint32_t line = 0; line < recognition_line_count(text); ++line)
//       for (uint32_t i = 0; i < line_length(recognition_line(text, line)); ++i, character += size)

inline constexpr uint32_t kRecognitionHeaderSize = 28;
inline constexpr uint32_t kRecognitionLineSize = 16;
inline constexpr uint32_t kRecognitionCharacterSize = 24;  // without candidates
inline constexpr uint32_t kRecognitionCandidateSize = 4;

inline uint16_t recognition_line_count(const uint8_t* text) {
    return get_u16(text + 6);
}
inline uint16_t recognition_candidate_count(const uint8_t* text) {
    return get_u16(text + 18);
}
template <typename Byte>
Byte* recognition_line(Byte* text, uint32_t index) {
    return text + kRecognitionHeaderSize + kRecognitionLineSize * index;
}
/// Characters of a line.
inline uint16_t line_length(const uint8_t* line) {
    return get_u16(line);
}
/// The first line's first character; the others follow without a gap.
template <typename Byte>
Byte* recognition_characters(Byte* text) {
    return recognition_line(text, recognition_line_count(text));
}
/// Bytes from one character to the next.
inline uint32_t recognition_character_size(const uint8_t* text) {
    return kRecognitionCharacterSize +
           kRecognitionCandidateSize * recognition_candidate_count(text);
}
/// Characters of all lines.
uint32_t recognition_character_count(const uint8_t* text);
inline AreaRect character_rect(const uint8_t* character) {
    return {get_u16(character), get_u16(character + 2), get_u16(character + 4),
            get_u16(character + 6)};
}
inline void set_character_rect(uint8_t* character, const AreaRect& r) {
    put_u16(character, static_cast<uint32_t>(r.x));
    put_u16(character + 2, static_cast<uint32_t>(r.y));
    put_u16(character + 4, static_cast<uint32_t>(r.width));
    put_u16(character + 6, static_cast<uint32_t>(r.height));
}
/// Bytes of a character while a compact page is made: colour number and flags. Number k is the
/// block's colour k, 0 none.
inline constexpr uint32_t kCharacterColour = 21, kCharacterFlags = 23;
inline constexpr uint8_t kCharacterIsNoText = 1, kCharacterEndsLine = 2;
/// The recognised character: its first candidate. Only where there are candidates.
inline uint16_t character_code(const uint8_t* character) {
    return get_u16(character + kRecognitionCharacterSize);
}

// ---- Checks of what comes from outside.

/// Whether `size` bytes hold a recognition record with all its lines and characters, each with at
/// least one candidate. The record's own size word is not read: an engine's result is checked
/// before that word is written.
bool recognition_valid(const uint8_t* text, uint32_t size);

/// What is asked of images beyond lying in their place. A page that is only copied may hold images
/// of any form; the PDF writer reads them, and knows those that the page makers write.
enum class ImageForms { kAny, kWritable };

/// Whether every offset and count in a stored record stays inside it, no two items overlap and each
/// image item has a form that is asked for. Items of unknown kinds pass. Throws when there is no
/// memory for the check.
bool daof_valid(const uint8_t* record, uint32_t size, ImageForms forms = ImageForms::kWritable);

/// The same for a one-page container image and the objects in it.
bool nuvpage_valid(const uint8_t* page, uint32_t size, ImageForms forms = ImageForms::kWritable);

}  // namespace nuv
