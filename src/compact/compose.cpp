// Composes a compact page.
//
// The text blocks are cut into characters, their colours are found, their pixels become masks and
// are painted out of the colour page, which is then stored small. Recognition comes last, so that
// it sees the cleaned 1-bit page. When any of this fails, the record is begun anew with the page as
// its only block: the background alone, with its text still in it, is a whole page too.
#include <algorithm>

#include "common/daof.h"
#include "compact/background.h"
#include "compact/characters.h"
#include "compact/compact.h"
#include "compact/items.h"
#include "compact/paper_colour.h"
#include "compact/rulings.h"
#include "compact/text_colour.h"
#include "compact/text_masks.h"
#include "imageprep/specks.h"
#include "nuv.h"
#include "ocr/recognition.h"

namespace nuv {
namespace {

/// Room for the character pieces of a page; a full page of small print has some 28,000.
constexpr uint32_t kSegmentBufferSize = 4 << 20;

template <typename Visit>
void for_each_text_block(uint8_t* record, Visit visit) {
    for (uint32_t i = 0; i < daof_entry_count(record); ++i)
        if (uint8_t* entry = daof_entry(record, i); is_text_kind(entry_kind(entry))) visit(entry);
}

int dummyDAOF(const RBM& page, uint8_t* record, uint32_t capacity) {
    if (capacity <= kDaofHeaderSize + kDaofEntrySize) return NUV_ERR_BUFFER;
    begin_daof(record, 1, page.width, page.height, page.resolution);
    record[12] = 3;
    uint8_t* root = daof_entry(record, 0);
    put_u16(root, 1);
    set_entry_rect(root, {0, 0, page.width, page.height});
    put_u16(root + 10, kBlockGround);
    put_u16(root + 32, 1);
    return 0;
}

/// Makes recognition records fit to serve as character records: an engine keeps bytes of its own
/// where colours and flags go, and its boxes may leave the block.
void clean_recognised(uint8_t* record, const RBM& page) {
    for_each_text_block(record, [&](const uint8_t* entry) {
        const AreaRect block = entry_rect(entry);
        const int right = std::min(block.x + block.width, page.width);
        const int bottom = std::min(block.y + block.height, page.height);
        uint8_t* text = character_record(record, nullptr, entry);
        if (!text) return;
        uint8_t* character = recognition_characters(text);
        const uint32_t size = recognition_character_size(text);
        for (uint32_t n = recognition_character_count(text); n > 0; --n, character += size) {
            const AreaRect r = character_rect(character);
            const int x = std::clamp(r.x, block.x, right), y = std::clamp(r.y, block.y, bottom);
            set_character_rect(character, {x, y, std::clamp(r.x + r.width, x, right) - x,
                                           std::clamp(r.y + r.height, y, bottom) - y});
            character[kCharacterColour] = character[kCharacterFlags] = 0;
        }
    });
}

int text_masks(uint8_t* record, uint32_t capacity, const RBM& image, int scale, const NrObj* specks,
               uint8_t* segments, const CompMode& mode) {
    int result = 0;
    for_each_text_block(record, [&](uint8_t* entry) {
        if (result != 0) return;
        if (specks) {
            const AreaRect r = entry_rect(entry);
            kznrNRinBlock(specks, {r.x * scale, r.y * scale, r.width * scale, r.height * scale});
        }
        switch (colour_class(entry)) {
            case kClassMasked:  // with an earlier block of its colour
                break;
            case kClassOneColour:
            case kClassPalette: {
                const bool group = mode.group_text && colour_class(entry) == kClassOneColour;
                result = (group ? setGroupTextImage : setTextImage)(record, capacity, segments,
                                                                    image, entry, mode);
                break;
            }
            default:
                set_colour_class(entry, kClassNone);
        }
    });
    return result;
}

void paint_text_out(uint8_t* record, const RBM& colour, const RBM& page) {
    for_each_text_block(record, [&](uint8_t* entry) {
        if (colour_class(entry) != kClassMasked)
            set_colour_class(entry, kClassNone);
        else if (has_paper_colour(entry))
            KZ_smzmask_with(colour, page, entry);
    });
}

/// Masks of text and rulings, then their pixels painted out of the colour page.
int KZ_adaptiveComp(uint8_t* record, uint32_t capacity, const RBM& colour, const RBM& page,
                    const RBM* text_image, uint8_t* segments, const CompMode& mode) {
    const RBM& image = text_image ? *text_image : page;
    std::unique_ptr<NrObj> specks;
    int scale = 1;
    if (text_image) {
        specks = kznrInitObj(*text_image);
        if (!specks) return kComposeNoMemory;
        scale = page.resolution > 0 ? text_image->resolution / page.resolution : 1;
    }
    if (mode.text_type != kLayerNone)
        if (const int failed =
                text_masks(record, capacity, image, scale, specks.get(), segments, mode))
            return failed;
    if (mode.table_type != kLayerNone)
        if (const int failed =
                extractFTableImages(record, capacity, colour, page, text_image, specks.get(), mode))
            return failed;
    if (mode.background_type != kLayerNone) paint_text_out(record, colour, page);
    return 0;
}

/// Everything but the background.
int compose_text(const RBM& colour, const RBM& page, const RBM* text_image, uint8_t* record,
                 uint32_t capacity, uint32_t language, uint32_t flags, const CompMode& mode) {
    const bool recognise = !(language & kNoOcr);
    ByteBlock segments;
    int result;
    if (recognise && flags & kCompactOcrFirst) {
        result = KZ_makeOCROF(record, capacity, ocr_image(page), language);
        if (result == 0) clean_recognised(record, page);
    } else {
        segments = new_bytes(kSegmentBufferSize);
        if (!segments) return kComposeNoMemory;
        result = KZ_makeSegmentOF(record, capacity, page, segments.get(), kSegmentBufferSize);
    }
    if (result != 0) return result;

    result = KZ_colorizeDAOF(record, capacity, colour, page, segments.get());
    if (result < 0) return result;
    result = KZ_adaptiveComp(record, capacity, colour, page, text_image, segments.get(), mode);
    if (result < 0 || !segments) return result;

    if (recognise) KZ_makeOCROF(record, capacity, ocr_image(page), language);
    if (recognise && flags & kCompactColourOcr)
        KZ_setSegColorToOCR(record, segments.get());
    else
        KZ_clearSegOffset(record);
    return 0;
}

}  // namespace

int KZ_makeTYPE2core(const RBM& colour, const RBM& page, const RBM* text_image, uint8_t* record,
                     uint32_t capacity, uint32_t language, uint32_t flags, const CompMode& mode) {
    RBM canvas = colour;
    ByteBlock own_canvas;
    int result = NUV_ERR_UNSUPPORTED;
    if (page.data) {
        if (mode.halve_background && flags & kCompactHalveFirst &&
            colour.resolution == page.resolution) {
            RBM half{};
            if (KZ_linearzoom(colour, &half, &own_canvas, colour.resolution / 2, true) == 0)
                canvas = half;
        }
        result = compose_text(canvas, page, text_image, record, capacity, language, flags, mode);
    }
    if (result < 0) result = dummyDAOF(page, record, capacity);
    if (result < 0) return result;
    return setBackGroundImage(record, capacity, canvas, mode);
}

}  // namespace nuv
