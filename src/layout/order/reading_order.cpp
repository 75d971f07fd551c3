// The reading order of a page.
//
// The sections become records, the records a logical tree of articles, columns and paragraphs. The
// tree is sorted level by level, and reading it from top to bottom gives each section its place.
#include "layout/order/reading_order.h"
#include "layout/order/passes.h"

namespace nuv::layout {
namespace {

enum OrderCode {
    kOrdered = 0,
    kAreaOutside = 11201,
    kNothingToSort = 11204,  // no section but the page itself
    kUnsortable = 20110,
};

bool is_inside(const AreaRect& area, const OcrImage& image) {
    const int64_t right = int64_t{area.x} + area.width - 1;
    const int64_t bottom = int64_t{area.y} + area.height - 1;
    return image.bytes_per_line >= 0 && image.height >= 0 && area.x >= 0 && area.y >= 0 &&
           right >= 0 && bottom >= 0 && area.x <= image.width && area.y <= image.height &&
           right <= image.width && bottom <= image.height && image.resolution > 0;
}

OrderCode order_records(const OcrImage& image, const AreaRect& area, std::span<OrderRecord> records,
                        int order_mode) {
    OrderRun run(image, area, records);
    run.root = run.new_leaf();
    ocrSai2RoCopy(records[0], *run.root);
    run.root->kind = RecordKind::kNone;
    run.root->leaf_class = LeafClass::kPage;

    makeSolidNonTextTable();
    ocrAnalyzeStructure(order_mode);
    const bool sorted = ocrPutInOrder(*run.root);
    if (sorted) number_records();
    run.free_leaves();
    return sorted ? kOrdered : kUnsortable;
}

}  // namespace

int ocrRorder(OcrImage* image, const AreaRect& area, SectionBlock* root, int document_type,
              int order_mode) {
    image->width = image->bytes_per_line * 8;
    if (!is_inside(area, *image)) return kAreaOutside;
    const int count = ocrCountBLK(root);
    if (count <= 1) return kNothingToSort;

    OrderRecord* memory = bm_new<OrderRecord>(count);
    const std::span<OrderRecord> records =
        ocrConvertBLK(root, area, {memory, static_cast<size_t>(count)});
    ocrKumiA(*image, records, document_type);
    const OrderCode code = order_records(*image, area, records, order_mode);
    if (code == kOrdered)
        for (const OrderRecord& record : records) {
            record.section->order = static_cast<int16_t>(record.order);
            record.section->number = record.order;
        }
    bm_free_pmem(memory, sizeof(OrderRecord) * static_cast<size_t>(count));
    return code;
}

}  // namespace nuv::layout
