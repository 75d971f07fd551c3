// Examines every horizontal text block of a page and labels it. Blocks that can't be decided follow
// the page: they are Western when some other block clearly is and none is East Asian. Vertical text
// is East Asian without a look.
#include "language/labels.h"

#include <algorithm>
#include <new>
#include <vector>

#include "common/daof.h"
#include "language/script.h"

namespace nuv {
namespace {

constexpr int kMaxCoordinate = 32767;  // of the segmenter's 16-bit records

bool image_fits(const OcrImage& image) {
    return image.data && image.bytes_per_line >= 1 && image.width >= 1 && image.height >= 1 &&
           image.width <= int64_t{8} * image.bytes_per_line && image.resolution >= 1 &&
           int64_t{8} * image.bytes_per_line <= kMaxCoordinate && image.height <= kMaxCoordinate;
}

std::vector<uint8_t*> text_entries(uint8_t* record) {
    std::vector<uint8_t*> entries;
    for (uint32_t i = 0; i < daof_entry_count(record); i++) {
        uint8_t* entry = daof_entry(record, i);
        if (is_text_kind(entry_kind(entry))) entries.push_back(entry);
    }
    return entries;
}

bool lies_in(const AreaRect& area, const OcrImage& image) {
    return area.width >= 1 && area.height >= 1 && area.x + area.width <= image.width &&
           area.y + area.height <= image.height;
}

/// Labels the blocks. False when one can't be examined.
bool label(const OcrImage& image, const std::vector<uint8_t*>& entries) {
    std::vector<uint8_t*> horizontal;
    for (uint8_t* entry : entries) {
        if (entry_direction(entry) != kTextHorizontal) continue;
        if (!lies_in(entry_rect(entry), image)) return false;
        horizontal.push_back(entry);
    }
    if (horizontal.empty()) return true;

    std::vector<ScriptVerdict> verdicts;
    BlockReader reader(image);
    for (const uint8_t* entry : horizontal) {
        std::optional<TextBlock> block = reader.read(entry_rect(entry));
        if (!block) return false;
        verdicts.push_back(script_of(*block));
    }

    // A single line is no evidence for other blocks.
    const bool east_asian_page =
        std::any_of(verdicts.begin(), verdicts.end(), [](const ScriptVerdict& verdict) {
            return verdict.script == Script::kEastAsian && !verdict.single_line;
        });
    const bool western_page =
        !east_asian_page &&
        std::any_of(verdicts.begin(), verdicts.end(), [](const ScriptVerdict& verdict) {
            return verdict.script == Script::kWestern && !verdict.single_line && !verdict.set_aside;
        });
    for (size_t i = 0; i < horizontal.size(); i++) {
        const ScriptVerdict& verdict = verdicts[i];
        const bool doubtful = verdict.single_line && verdict.set_aside;
        const bool western = verdict.script == Script::kWestern ||
                             (verdict.script == Script::kUndecided && western_page);
        if (western && !doubtful) set_entry_language(horizontal[i], kLabelWestern);
    }
    return true;
}

}  // namespace

int EJ_SetLangAll(const OcrImage& image, uint8_t* record) {
    if (!record || !image_fits(image)) return -1;
    try {
        const std::vector<uint8_t*> entries = text_entries(record);
        for (uint8_t* entry : entries)
            set_entry_language(entry, kLabelEastAsian);
        return label(image, entries) ? 1 : -1;
    } catch (const std::bad_alloc&) {
        return -1;
    }
}

}  // namespace nuv
