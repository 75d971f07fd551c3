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

constexpr int kLeastUnits = 16, kMostUnits = 1024;
constexpr int kPointerFactor = 2;  // the engine's records hold pointers, which count double

struct {
    int32_t work_units = 0;
    int32_t document_type = 3, column_style = 2, table_mode = 1;
    int32_t unused_choice = 1, fixed_choice = 2;
    uint32_t explicit_mode = 0;
} const kDefaults;
auto parameters = kDefaults;

bool checkParameter() {
    const auto& p = parameters;
    const auto within = [](int32_t value, int32_t last) { return value >= 1 && value <= last; };
    return p.work_units >= 0 && within(p.document_type, 4) && within(p.column_style, 2) &&
           (within(p.table_mode, 2) || p.table_mode == kTableMode2) && within(p.unused_choice, 3) &&
           p.fixed_choice == 2;
}

uint32_t spec_mode() {
    if (parameters.explicit_mode != 0) return parameters.explicit_mode;
    switch (parameters.table_mode) {
        case kTableMode1:
            return layout::kTableStages1;
        case kTableMode2:
            return layout::kTableStages2;
        default:
            return 0;
    }
}

bool bp_is_valid_image(const RBM& image) {
    constexpr int kNarrowest = 9, kLongest = 10200;
    return image.data != nullptr && image.kind == kKindBilevel &&
           image.resolution >= layout::kLowestDpi && image.resolution <= layout::kHighestDpi &&
           image.width >= kNarrowest && image.width <= kLongest && image.height <= kLongest &&
           image.bytes_per_line >= (image.width + 7) / 8;
}
bool bp_is_valid_area(const RBM& image, const PageArea& area) {
    return area.left >= 0 && area.top >= 0 && area.right < image.width &&
           area.bottom < image.height && area.left <= area.right && area.top <= area.bottom;
}

void complete_header(uint8_t* list, const RBM& image) {
    put_u16(list + 6, static_cast<uint32_t>(image.width));
    put_u16(list + 8, static_cast<uint32_t>(image.height));
    put_u16(list + 10, static_cast<uint32_t>(image.resolution));
    list[12] = 3;
    list[13] = 2;
}

LayoutResult bp_RBMtoBlocks(const RBM& image, const PageArea* area, uint8_t* output,
                            uint32_t capacity, void* work, size_t work_units) {
    if (!bp_is_valid_image(image) || (area != nullptr && !bp_is_valid_area(image, *area)))
        return kLayoutBadImage;
    const size_t size = kPointerFactor * work_units * kWorkUnit;
    const ByteBlock own = work == nullptr ? new_bytes(size) : nullptr;
    if (work == nullptr) work = own.get();
    if (work == nullptr) return kLayoutNoMemory;

    layout::PageTask task{};
    task.image = image;
    task.area = area != nullptr ? AreaRect{area->left, area->top, area->right - area->left + 1,
                                           area->bottom - area->top + 1}
                                : AreaRect{0, 0, image.width, image.height};
    task.document_type = parameters.document_type - 1;
    task.column_style = parameters.column_style;
    task.order_mode = parameters.column_style == 1;
    task.spec_mode = spec_mode();
    task.memory = work;
    task.memory_size = size;
    task.map_limit = work_units * kWorkUnit;

    int code;
    const layout::SectionBlock* root = layout::BlockSelection(task, &code);
    if (root == nullptr) return code == layout::kArenaFull ? kLayoutNoMemory : kLayoutFailed;
    const int written = layout::bp_LinearizeTree(root, output, capacity);
    layout::bm_free_allmem();
    if (written != 0) return kLayoutListTooLong;
    complete_header(output, image);
    return kLayoutWritten;
}

}  // namespace

void NBS4b_setParameter(uint32_t id, int32_t value) {
    switch (id) {
        case kAllDefaults:
            parameters = kDefaults;
            break;
        case kDocumentType:
            parameters.document_type = value;
            break;
        case kColumnStyle:
            parameters.column_style = value;
            break;
        case kTables:
            parameters.table_mode = value;
            break;
        case kFixedChoice:
            parameters.fixed_choice = value;
            break;
        case kWorkUnits:
            parameters.work_units = value;
            break;
        case kUnusedChoice:
            parameters.unused_choice = value;
            break;
        case kExplicitMode:
            parameters.explicit_mode = static_cast<uint32_t>(value);
            break;
    }
}

LayoutResult NBS4b_doBlockSelection(const RBM& image, const PageArea* area, uint8_t* output,
                                    uint32_t capacity) {
    if (!checkParameter()) return kLayoutBadParameter;
    constexpr size_t kUsualUnits = 64;
    const size_t units =
        parameters.work_units == 0 ? kUsualUnits : static_cast<size_t>(parameters.work_units);
    return bp_RBMtoBlocks(image, area, output, capacity, nullptr, units);
}

LayoutResult NBS4b_doBlockSelection_ExtMem(const RBM& image, const PageArea* area, uint8_t* output,
                                           uint32_t capacity, void* work, int32_t work_units) {
    if (work == nullptr || work_units < kLeastUnits || work_units > kMostUnits || !checkParameter())
        return kLayoutBadParameter;
    return bp_RBMtoBlocks(image, area, output, capacity, work, static_cast<size_t>(work_units));
}

uint32_t nuvBS_defaultmemsize() {
    return 128 * kWorkUnit;
}
uint32_t nuvBS_supportoption() {
    return kTableMode1 | kTableMode2;
}

int nuvBS_exec(const TBM& image, const AreaRect* area, uint8_t* output, uint32_t capacity,
               size_t work_size, uint32_t options) {
    const int64_t units = static_cast<int64_t>(work_size / kWorkUnit);
    if (units < kLeastUnits || units > kMostUnits) return -1;
    NBS4b_setParameter(kAllDefaults, 0);
    NBS4b_setParameter(kWorkUnits, static_cast<int32_t>(units));
    if (options & kTableMode1)
        NBS4b_setParameter(kTables, kTableMode1);
    else if (options & kTableMode2)
        NBS4b_setParameter(kTables, kTableMode2);

    const RBM page = {pixels(image), image.bytes_per_line, image.width,
                      image.height,  image.x_res,          kKindBilevel};
    PageArea edges{};
    if (area != nullptr) {
        const int64_t right = int64_t{area->x} + area->width - 1;
        const int64_t bottom = int64_t{area->y} + area->height - 1;
        if (right < 0 || right >= page.width || bottom < 0 || bottom >= page.height) return -1;
        edges = {area->x, area->y, static_cast<int32_t>(right), static_cast<int32_t>(bottom)};
    }
    return NBS4b_doBlockSelection(page, area != nullptr ? &edges : nullptr, output, capacity) ==
                   kLayoutWritten
               ? 0
               : -1;
}

}  // namespace nuv
