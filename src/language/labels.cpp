// Examines every horizontal text block of a page and labels it. Blocks that can't be decided follow
// the page: they are Western when some other block clearly is and none is East Asian. Vertical text
// is East Asian without a look.
#include "language/labels.h"

#include <algorithm>
#include <new>
#include <vector>

#include "common/daof.h"
#include "language/mixed_block.h"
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
    return area.x >= 0 && area.y >= 0 && area.width >= 1 && area.height >= 1 &&
           int64_t{area.x} + area.width <= image.width &&
           int64_t{area.y} + area.height <= image.height;
}

/// A block that holds paragraphs of both scripts.
struct MixedBlock {
    uint32_t index;  // of its entry
    std::vector<ScriptPart> parts;
};

void split(uint8_t* record, uint32_t capacity, const MixedBlock& block) {
    const auto count = static_cast<uint32_t>(block.parts.size());
    if (!repeat_text_entry(record, capacity, block.index, count - 1)) return;
    for (uint32_t i = 0; i < count; i++) {
        uint8_t* entry = daof_entry(record, block.index + i);
        set_entry_rect(entry, block.parts[i].area);
        set_entry_language(entry, block.parts[i].western ? kLabelWestern : kLabelEastAsian);
    }
}

/// Labels the blocks. False when one can't be examined.
bool label(const OcrImage& image, uint8_t* record, uint32_t capacity) {
    const std::vector<uint8_t*> entries = text_entries(record);
    std::vector<uint8_t*> horizontal;
    for (uint8_t* entry : entries) {
        if (entry_direction(entry) != kTextHorizontal) continue;
        if (!lies_in(entry_rect(entry), image)) return false;
        horizontal.push_back(entry);
    }
    if (horizontal.empty()) return true;

    std::vector<ScriptVerdict> verdicts;
    std::vector<MixedBlock> mixed;
    BlockReader reader(image);
    if (!reader.ready()) return true;  // without a look all text counts as East Asian
    for (const uint8_t* entry : horizontal) {
        std::optional<TextBlock> block = reader.read(entry_rect(entry));
        if (!block) return false;
        verdicts.push_back(script_of(*block));
        if (!verdicts.back().by_shape) continue;
        const auto index = static_cast<uint32_t>(entry - daof_entry(record, 0)) / kDaofEntrySize;
        std::vector<ScriptPart> parts = parts_by_script(*block, reader);
        if (parts.size() > 1) mixed.push_back({index, std::move(parts)});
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

    // From the last on, so that the others keep their places.
    std::for_each(mixed.rbegin(), mixed.rend(),
                  [&](const MixedBlock& block) { split(record, capacity, block); });
    return true;
}

/// Latin characters of the Latin lines, as rectangles of the page. Wide ones are letters that
/// touch.
int copy_characters(const TextBlock& block, AreaRect* boxes, int room) {
    int count = 0;
    for (const TextLine& line : block.lines) {
        if (!line.western) continue;
        for (const CharacterBox& box : line.boxes) {
            const int width = box.right - box.left + 1;
            if (box.shape != CharacterBox::kNormal || width >= 2 * line.x_height) continue;
            if (count >= room) return count;
            const AreaRect area{box.left, box.top - box.shift, width, box.bottom - box.top + 1};
            boxes[count++] = block.vertical ? exchanged(area) : area;
        }
    }
    return count;
}

/// Cuts off what stands before the first usual line, unless that is the last one.
void trim(const TextBlock& block, AreaRect* area) {
    const auto usual =
        std::find_if(block.lines.begin(), block.lines.end(),
                     [](const TextLine& line) { return line.regular && !line.narrow; });
    if (usual == block.lines.begin() || block.lines.end() - usual < 2) return;
    if (block.vertical) {
        area->width = usual->bottom - area->x + 1;
    } else {
        area->height -= usual->top - area->y;
        area->y = usual->top;
    }
}

/// Examines one block. Its lines are returned through `found` when it has any.
int EJ_detect_main(const OcrImage& image, const AreaRect& area, bool vertical, bool symmetric,
                   std::optional<TextBlock>& found) {
    if (!image_fits(image) || !lies_in(area, image)) return kNotExamined;
    try {
        BlockReader reader(image);
        if (!reader.ready()) return kNotExamined;
        found = reader.read(area, vertical);
        if (!found) return -1;
        found->symmetric = symmetric;
        return ej_rcode2val(script_of(*found));
    } catch (const std::bad_alloc&) {
        found.reset();
        return -1;
    }
}

}  // namespace

int EJ_SetLangInto(uint8_t* record, uint8_t label) {
    for (uint32_t i = 0; i < daof_entry_count(record); i++) {
        uint8_t* entry = daof_entry(record, i);
        if (is_text_kind(entry_kind(entry))) set_entry_language(entry, label);
    }
    return 1;
}

int EJ_Detect(const OcrImage& image, const AreaRect& area, int direction) {
    if (direction == 2) return kVerticalUntested;
    std::optional<TextBlock> block;
    const int value = EJ_detect_main(image, area, direction != 0, false, block);
    if (value == -1) return -1;
    if (value == 0 || value == kNotExamined) return kBlockWithoutText;
    return value % 2 == 0 ? kBlockWestern : kBlockEastAsian;
}

int EJ_Detect_dirfind(const OcrImage& image, AreaRect* area, int direction, AreaRect* boxes,
                      int* count) {
    const int room = boxes ? *count : 0;
    *count = 0;
    std::optional<TextBlock> block;
    const int value = EJ_detect_main(image, *area, direction != 0, true, block);
    if (block) {
        *count = copy_characters(*block, boxes, room);
        trim(*block, area);
    }
    return value;
}

int EJ_SetLangAll(const OcrImage& image, uint8_t* record, uint32_t capacity) {
    if (!record || !image_fits(image)) return -1;
    try {
        EJ_SetLangInto(record, kLabelEastAsian);
        return label(image, record, capacity) ? 1 : -1;
    } catch (const std::bad_alloc&) {
        return -1;
    }
}

}  // namespace nuv
