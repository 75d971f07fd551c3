// Recognition block by block: first the blocks of the European languages, then those of the Asian
// one.
//
// Each result is written by the engine straight into the free space of the analysis record and
// linked behind the block's other items. What an engine wrote is checked before anything walks it;
// a block whose result is unsound counts as not recognised, and its space is given back.
#include "ocr/recognition.h"

#include <algorithm>

#include "common/bitrect.h"
#include "common/daof.h"
#include "nuv.h"
#include "ocr/engines.h"
#include "ocr/languages.h"

namespace nuv {
namespace {

constexpr uint32_t kSizeWord = 4;  // before the engine's own record

/// A recognition item under way at the end of a record: either finished or given back.
class NewItem {
  public:
    // The used size and the end of the block's chain are noted before incDAOF grows the record, so
    // that give_back() can undo it. Afterwards either the item is null or the size word fits
    // behind it, which keeps room() from wrapping below zero; callers ask fits() first.
    NewItem(uint8_t* record, uint32_t capacity, uint8_t* entry)
        : record_(record),
          capacity_(capacity),
          entry_(entry),
          saved_(daof_used(record)),
          link_(daof_chain_end(record, entry)) {
        item_ = incDAOF(record, capacity, kDaofItemSize, link_, true);
        if (!item_) return;
        if (daof_used(record) + kSizeWord > capacity) {
            give_back();
            return;
        }
        put_u32(item_, kItemRecognition);
        put_u32(text(), 0);
    }

    /// Whether there is room for a result at all.
    bool fits() const { return item_ != nullptr; }
    // Follows the used size, so it names the result's place only until finish() moves that size
    // on.
    uint8_t* text() const { return record_ + daof_used(record_); }
    uint32_t room() const { return capacity_ - daof_used(record_) - kSizeWord; }

    /// Whether the engine's bytes are a sound record.
    bool sound(uint32_t written) const {
        // The length is compared first: a larger claim would take the check past the record's end.
        return written <= room() && recognition_valid(text(), written + kSizeWord);
    }

    /// Keeps a sound result.
    void finish(uint32_t written) {
        // The text takes a multiple of 4 bytes with its tail zeroed: 10 written bytes and the size
        // word make 14, so the size is 16 and bytes 14 and 15 are cleared.
        const uint32_t size = round_up4(written + kSizeWord);
        uint8_t* data = text();
        std::fill(data + kSizeWord + written, data + size, uint8_t{0});
        put_u32(data, size);
        // The text begins at the old used size, so this must be stored before that size grows.
        put_u32(item_ + 4, daof_used(record_));
        put_u32(record_, daof_used(record_) + size);
        set_state(kOcrDone);
    }
    void fail() {
        give_back();
        set_state(kOcrFailed);
    }

  private:
    void give_back() {
        // A link left in place would point into free space. The saved size then frees the item and
        // its text together.
        put_u32(link_, 0);
        put_u32(record_, saved_);
        item_ = nullptr;
    }
    void set_state(uint8_t state) {
        if (entry_kind(entry_) != kBlockOtherText) set_entry_ocr_state(entry_, state);
    }

    uint8_t* record_;
    uint32_t capacity_;
    uint8_t* entry_;
    uint32_t saved_;
    uint8_t* link_;
    uint8_t* item_ = nullptr;
};

bool for_engine(const uint8_t* entry, uint16_t language) {
    const uint16_t kind = entry_kind(entry);
    return (is_text_kind(kind) || kind == kBlockOtherText) && entry_language(entry) == language;
}

NuvBlockRect block_rect(const uint8_t* entry) {
    const AreaRect r = entry_rect(entry);
    return {r.x, r.y, r.width, r.height};
}

// ---- Asian languages

/// Whether columns that hold hardly a character each are lines after all.
bool chkHorizontal(const uint8_t* text) {
    const uint32_t lines = recognition_line_count(text);
    int longest = 0;
    uint32_t single = 0;
    for (uint32_t i = 0; i < lines; i++) {
        const int length = line_length(recognition_line(text, i));
        longest = std::max(longest, length);
        single += length < 2;
    }
    if (lines == 1 && longest == 1) return true;
    // Five lines, three of them with at most one character, pass because 6 >= 5, if none is longer
    // than two. A text without lines passes too, so an empty vertical reading is tried again
    // horizontally.
    return longest <= 2 && 2 * single >= lines;
}

/// Some Japanese marks have two codes: the one that every converter knows is kept.
void special_codeconv(uint8_t* character, uint32_t candidates) {
    uint8_t* candidate = character + kRecognitionCharacterSize;
    for (uint32_t i = 0; i < candidates; i++, candidate += kRecognitionCandidateSize) {
        // The two ranges move to 0x2D21-0x2D2F and 0x2D35-0x2D3E, outside both, so a converted
        // code would not be changed again.
        const uint32_t code = get_u16(candidate);
        if (code >= 0x2742 && code <= 0x2750)
            put_u16(candidate, code + 0x5DF);
        else if (code >= 0x2321 && code <= 0x232A)
            put_u16(candidate, code + 0xA14);
    }
}

/// Whether anything was read; folds Japanese codes.
bool CheckCconv_OCRREC(uint8_t* text, uint16_t language) {
    // A sound result without lines makes the caller give the item back, but the block is not
    // counted as lost.
    if (recognition_line_count(text) == 0) return false;
    if (language != kCodeJapanese) return true;
    uint8_t* character = recognition_characters(text);
    for (uint32_t n = recognition_character_count(text); n > 0; n--) {
        special_codeconv(character, recognition_candidate_count(text));
        character += recognition_character_size(text);
    }
    return true;
}

int addOCROF_ASIAN(uint8_t* record, uint32_t capacity, const OcrImage& image, uint16_t language,
                   int* lost) {
    if (language == 0) return 0;
    const AsianEngine& engine = asian_engine();
    const NuvPageImage page{image.data, image.bytes_per_line, image.width, image.height,
                            image.resolution};
    if (const int failed = convJOCRerr(engine.init(&page))) return failed;

    for (uint32_t i = 0; i < daof_entry_count(record); i++) {
        uint8_t* entry = daof_entry(record, i);
        if (!for_engine(entry, language)) continue;
        if (entry_kind(entry) == kBlockOtherText) set_entry_direction(entry, kTextHorizontal);
        NewItem item(record, capacity, entry);
        if (!item.fits()) {
            ++*lost;
            break;
        }

        const NuvBlockRect block = block_rect(entry);
        NuvAsianOutput output;
        // Runs up to twice for a block. Each run sets the output up afresh and reads the direction
        // from the entry, so changing the entry is what changes the second run. Both write to the
        // same place, as the used size has not moved yet.
        const auto recognise = [&] {
            output = {item.text() + kSizeWord, 0, item.room()};
            return engine.recognition(&block, &output, entry_direction(entry) == kTextVertical,
                                      language == kCodeKorean ? 271 : 263, 0) == 0 &&
                   item.sound(output.written);
        };
        bool done = recognise();
        // `done` is asked first because chkHorizontal walks the text and needs it sound. The
        // second run overwrites the first; if it fails, the block is lost and stays marked
        // horizontal.
        if (done && entry_direction(entry) == kTextVertical && chkHorizontal(item.text())) {
            set_entry_direction(entry, kTextHorizontal);
            done = recognise();
        }
        *lost += !done;
        if (done && CheckCconv_OCRREC(item.text(), language))
            item.finish(output.written);
        else
            item.fail();
    }
    engine.term();
    return 0;
}

// ---- European languages

constexpr int kWidest = 2700, kTallest = 6000;  // of an image for an engine without page interface

// `image.data` points into `pixels`, so the struct must outlive every View made from it.
struct ReducedImage {
    ByteBlock pixels;
    NuvEngineImage image{};
};

/// Half the size: a pixel is black when any of its four was. Empty without memory.
ReducedImage halved(const NuvEngineImage& full) {
    ReducedImage half;
    // An odd last column or row is dropped. A row keeps as many bytes as the full row's pixels
    // take: 2701 pixels become 1350 in rows of 338 bytes, although 169 would hold them.
    half.image = {nullptr,         (full.width + 7) / 8, full.width / 2,
                  full.height / 2, full.resolution / 2,  1};
    half.pixels = new_bytes(static_cast<size_t>(half.image.height) *
                            static_cast<size_t>(half.image.bytes_per_line));
    if (!half.pixels) return half;
    half.image.data = half.pixels.get();
    const uint8_t* in = static_cast<const uint8_t*>(full.data);
    uint8_t* out = half.pixels.get();
    for (int y = 0; y < half.image.height; y++) {
        or_column_pairs(in, in + full.bytes_per_line, (full.width + 7) / 8, out);
        in += int64_t{2} * full.bytes_per_line;
        out += half.image.bytes_per_line;
    }
    return half;
}

/// Where a block is recognised: an image, the block's place on it, and the way back to the page.
struct View {
    NuvEngineImage image;
    NuvBlockEdges block;
    uint32_t scale = 1;
    bool window = false;  // the image begins at the block's first row
};

// The right and bottom edges are inclusive: a 4000 by 3000 block at (400, 800) gives 200, 400,
// 2199, 1899 at scale 2.
NuvBlockEdges edges(const NuvBlockRect& b, int scale) {
    const int x = b.x / scale, y = b.y / scale;
    return {x, y, x + b.width / scale - 1, y + b.height / scale - 1};
}

/// Brings a result back to the page's pixels.
void to_page(uint8_t* text, const View& view, uint32_t block_y) {
    // The fields are changed in place, so the text must have passed sound(). A windowed view has
    // scale 1: in a window from row 6500 a character's 40 becomes 6540, while at scale 4 a 300
    // becomes 1200.
    if (view.scale == 1 && !view.window) return;
    const auto scale = [&](uint8_t* field) { put_u16(field, get_u16(field) * view.scale); };
    for (int i = 0; i < 4; i++)
        scale(text + 10 + 2 * i);
    for (uint32_t i = 0; i < recognition_line_count(text); i++)
        scale(recognition_line(text, i) + 4);
    uint8_t* character = recognition_characters(text);
    for (uint32_t n = recognition_character_count(text); n > 0; n--) {
        for (int i = 0; i < 4; i++)
            scale(character + 2 * i);
        if (view.window) put_u16(character + 2, get_u16(character + 2) + block_y);
        character += recognition_character_size(text);
    }
    if (view.window) put_u16(text + 12, block_y);
}

int addOCROF_EURO(uint8_t* record, uint32_t capacity, const OcrImage& page, uint16_t language,
                  int* lost) {
    if (language == 0) return 0;
    const EuropeanEngine& engine = european_engine();
    if (const int failed = init_xocr()) return failed;
    const NuvEngineImage image{page.data,   page.bytes_per_line, page.width,
                               page.height, page.resolution,     1};
    // Lacking the page interface is no failure: each block is then read from the image passed
    // along with it. Any other failure has to end the engine that init_xocr() started.
    const int started = engine.init_image_page(&image);
    if (started != 0 && started != kNoPageInterface) {
        engine.end();
        return -1;
    }
    const bool whole_page = started == 0;

    ReducedImage half, quarter;
    // Reduced images are made once for all blocks. The second halving depends on width alone: a
    // page 5402 pixels wide halves to 2701, still over the limit.
    if (!whole_page && (page.width > kWidest || page.height > kTallest)) {
        half = halved(image);
        if (half.pixels && half.image.width > kWidest) quarter = halved(half.image);
    }
    const auto view_of = [&](const NuvBlockRect& b) -> View {
        // Blocks within the limits keep the full resolution, and so do all blocks when there is no
        // half image, be it for want of memory or because the engine has the page interface.
        if ((b.width <= kWidest && b.height <= kTallest) || !half.pixels) {
            if (whole_page || page.height <= kTallest) return {image, edges(b, 1)};
            // On a page that is too tall the image is narrowed to the block's rows without
            // copying. Columns keep their page positions, and to_page() adds the first row back.
            NuvEngineImage window = image;
            window.data = page.data + int64_t{b.y} * page.bytes_per_line;
            window.height = b.height;
            return {window, {b.x, 0, b.x + b.width - 1, b.height - 1}, 1, true};
        }
        if (b.width <= 2 * kWidest || !quarter.pixels) return {half.image, edges(b, 2), 2};
        return {quarter.image, edges(b, 4), 4};
    };

    int result = 0;
    for (uint32_t i = 0; i < daof_entry_count(record); i++) {
        uint8_t* entry = daof_entry(record, i);
        if (!for_engine(entry, language)) continue;
        NewItem item(record, capacity, entry);
        if (!item.fits()) {
            result = NUV_ERR_BUFFER;
            break;
        }
        const NuvBlockRect block = block_rect(entry);
        const View view = view_of(block);
        const uint32_t room = item.room();
        NuvEuropeanOutput output{0, item.text() + kSizeWord, room, 0, 0};
        const int answer = engine.recognise_area(&view.image, &view.block, &output, 1);
        // An answer of 0 with a count of 0 is a block without text: its item is given back, but it
        // is not counted as lost. A refusal or an unsound result is.
        const bool read = answer == 0 && output.count > 0;
        // sound() drops this block, but the loop goes on, since a later one may need less room.
        // The error remains and keeps recognise() from going on to the Asian languages.
        if (read && output.written > room) result = NUV_ERR_BUFFER;
        if (read && item.sound(output.written)) {
            // Must come before finish(), after which text() points behind this result.
            to_page(item.text(), view, static_cast<uint32_t>(block.y));
            item.finish(output.written);
        } else {
            *lost += answer != 0 || read;
            item.fail();
        }
    }
    if (engine.end_image_page() != 0) result = -1;
    engine.end();
    return result;
}

int recognise(uint8_t* record, uint32_t capacity, const OcrImage& image, int* lost) {
    // Rounding down, as from 1003 to 1000, lets finish() pad a result to 4 bytes without passing
    // the end.
    capacity &= ~3u;  // all that a record holds begins and ends on 4 bytes
    const OcrLangSettings& languages = KZ_OCRgetinfo();
    int result = addOCROF_EURO(record, capacity, image, languages.euro_group, lost);
    if (result < 0) return result;
    result = addOCROF_ASIAN(record, capacity, image, languages.asian_code, lost);
    if (result >= 0 && recognised_record) recognised_record(record);
    return result;
}

}  // namespace

void (*recognised_record)(const uint8_t* record) = nullptr;

int KZ_makeOCROF(uint8_t* record, uint32_t capacity, const OcrImage& image, uint32_t language) {
    if (language & kNoOcr) return 0;
    if (daof_used(record) >= capacity) return NUV_ERR_BUFFER;
    if (daof_entry_count(record) == 0) return -1;
    int lost = 0;
    return recognise(record, capacity, image, &lost);
}

int KZ_spmakeOCROF(uint8_t* record, uint32_t capacity, const TBM& work, uint32_t language,
                   int* lost_blocks) {
    int lost = 0;
    // A local count stands in when the caller wants none, so the code below adds to it without
    // asking.
    if (!lost_blocks) lost_blocks = &lost;
    *lost_blocks = 0;
    if (language & kNoOcr) return 0;
    // An OcrImage carries a single resolution, so two different ones could not be passed on.
    if (work.type != kTypeBilevel || work.x_res != work.y_res) return NUV_ERR_NOT_BILEVEL;
    if (daof_used(record) >= capacity) return NUV_ERR_BUFFER;
    if (daof_entry_count(record) == 0) return NUV_ERR_NO_BLOCKS;
    return recognise(record, capacity, ocr_image(work), lost_blocks);
}

}  // namespace nuv
