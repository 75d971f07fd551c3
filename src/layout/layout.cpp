// The layout engine's door: checks the page, lends it memory, and turns the result into the block
// list.
#include "layout/layout.h"

#include <algorithm>

#include "common/daof.h"
#include "layout/block_list.h"
#include "layout/block_selection.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/settings.h"

namespace nuv {
namespace {

enum Result {
    kWritten = 0,
    kBadImage = 1,
    kListTooLong = layout::kBlockListTooLong,
    kBadWorkMemory = 3,
    kNoMemory = 4,
    kFailed = 5,
};

constexpr size_t kMemoryUnit = 0x10000;
constexpr size_t kLeastUnits = 16, kMostUnits = 1024;

bool usable(const TBM& image) {
    constexpr int kNarrowest = 9, kLongest = 10200;
    return image.data != nullptr && image.x_res >= layout::kLowestDpi &&
           image.x_res <= layout::kHighestDpi && image.width >= kNarrowest &&
           image.width <= kLongest && image.height <= kLongest &&
           image.bytes_per_line >= (image.width + 7) / 8;
}

bool inside(const AreaRect& area, const TBM& image) {
    return area.x >= 0 && area.y >= 0 && area.width > 0 && area.height > 0 &&
           area.width <= image.width - area.x && area.height <= image.height - area.y;
}

uint32_t spec_mode(uint32_t options) {
    if (options & kLayoutTableMode1) return layout::kTableMode1;
    return options & kLayoutTableMode2 ? layout::kTableMode2 : 0;
}

void complete_header(uint8_t* list, const TBM& image) {
    put_u16(list + 6, static_cast<uint32_t>(image.width));
    put_u16(list + 8, static_cast<uint32_t>(image.height));
    put_u16(list + 10, static_cast<uint32_t>(image.x_res));
    list[12] = 3;
    list[13] = 2;
}

Result analyse(const TBM& image, const AreaRect* area, uint8_t* output, uint32_t capacity,
               size_t units, uint32_t options) {
    if (units < kLeastUnits || units > kMostUnits) return kBadWorkMemory;
    if (!usable(image) || (area != nullptr && !inside(*area, image))) return kBadImage;

    // The engine's records hold pointers, which count double against the stated memory.
    const size_t size = 2 * units * kMemoryUnit;
    const ByteBlock memory = new_bytes(size);
    if (memory == nullptr) return kNoMemory;

    layout::PageTask task{};
    task.image = {pixels(image), image.bytes_per_line, image.width,
                  image.height,  image.x_res,          kKindBilevel};
    task.area = area != nullptr ? *area : AreaRect{0, 0, image.width, image.height};
    task.document_type = 2;
    task.column_style = 2;
    task.spec_mode = spec_mode(options);
    task.memory = memory.get();
    task.memory_size = size;
    task.map_limit = units * kMemoryUnit;

    int code;
    const layout::SectionBlock* root = layout::BlockSelection(task, &code);
    if (root == nullptr) return code == layout::kArenaFull ? kNoMemory : kFailed;
    const int written = layout::bp_LinearizeTree(root, output, capacity);
    layout::bm_free_allmem();
    if (written != 0) return kListTooLong;
    complete_header(output, image);
    return kWritten;
}

}  // namespace

uint32_t nuvBS_defaultmemsize() {
    return 128 * kMemoryUnit;
}
uint32_t nuvBS_supportoption() {
    return kLayoutTableMode1 | kLayoutTableMode2;
}

int nuvBS_exec(const TBM& image, const AreaRect* area, uint8_t* output, uint32_t capacity,
               size_t work_size, uint32_t options) {
    return analyse(image, area, output, capacity, work_size / kMemoryUnit, options) == kWritten
               ? 0
               : -1;
}

}  // namespace nuv
