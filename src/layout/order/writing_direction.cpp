// Writing directions from the page's pixels, for the records of the reading order and afterwards
// for the sections themselves.
#include "imageprep/writing_direction.h"

#include <algorithm>
#include <functional>

#include "layout/nodes/arena.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/order/reading_order.h"
#include "layout/order/records.h"

namespace nuv::layout {
namespace {

AreaRect area_of(const ErectRect& r) {
    return {r.x0, r.y0, r.width, r.height};
}

/// Whether the document's type settles the direction of all its text.
bool decides(int document_type) {
    return document_type == kHorizontal || document_type == kVertical;
}

/// Whether a text is looked at again although its direction is known: in a table, cells lead the
/// earlier verdict astray.
bool is_doubtful(const OcrImage& image, bool in_table, int height) {
    return in_table && height >= image.resolution * 15 / 72;  // 15 points
}

/// The measured size of a text's characters. Where its lines slant or dirt joins them, the pixels
/// show one thick run in place of many: then it is the thickness that a quarter of the lines
/// exceed.
int without_joined_lines(int measured, const OrderRecord& text) {
    const auto thickness = text.direction == kVertical ? &ErectRect::width : &ErectRect::height;
    const SectionBlock& section = *text.section;
    const int count = count_nodes(section.line_head);
    if (count < 2) return measured;
    Scratch<int16_t> lengths(count, false);
    int16_t* end = lengths.get();
    for (const TextLine* line = section.line_head; line != nullptr; line = line->next)
        *end++ = line->*thickness;
    int16_t* typical = lengths.get() + count / 4;
    std::nth_element(lengths.get(), typical, end, std::greater<>());
    return 2 * measured > 3 * *typical ? *typical : measured;
}

/// The pixels of a few digits can look like columns, but no vertical line is as wide as high.
bool is_flat_line(const SectionBlock& text) {
    return text.line_head == text.line_tail && text.width >= text.height;
}

}  // namespace

void ocrKumiA(const OcrImage& image, std::span<OrderRecord> records, int document_type) {
    constexpr int16_t kUnknownSize = 55;
    for (OrderRecord& record : records) {
        record.size_value = kUnknownSize;
        if (!ocrIsSentence(record.kind)) {
            record.direction = kUndecided;
            continue;
        }
        int direction = kUndecided, size = kUnknownSize;
        if (ocrImgdirLocal(image, area_of(record), &direction, &size) == 0)
            record.size_value = static_cast<int16_t>(size);
        if (record.section->line_head != nullptr && is_flat_line(*record.section))
            direction = kHorizontal;
        if (record.direction == kUndecided)
            record.direction =
                static_cast<int16_t>(decides(document_type) ? document_type : direction);
        record.size_value = static_cast<int16_t>(without_joined_lines(record.size_value, record));
    }
}

int ocrKumiB(const OcrImage& image, std::span<OrderRecord> records, int document_type) {
    if (records.empty()) return kNoRecords;
    for (OrderRecord& record : records) {
        const bool open = record.direction == kUndecided;
        if (!ocrIsSentence(record.kind)) {
            record.direction = kUndecided;
        } else if (open && decides(document_type)) {
            record.direction = static_cast<int16_t>(document_type);
        } else if (const bool in_table =
                       record.parent != nullptr && record.parent->kind == RecordKind::kTable;
                   open || is_doubtful(image, in_table, record.height)) {
            int direction = open ? kUndecided : kHorizontal, size;
            ocrImgdirLocal(image, area_of(record), &direction, &size);
            record.direction = static_cast<int16_t>(direction);
        }
    }
    return 0;
}

void kumi_test(const OcrImage& image, SectionBlock* section, int document_type) {
    for (SectionBlock* text = section->text_head; text != nullptr; text = text->next) {
        const bool open = text->dir == kUndecided;
        if (open && decides(document_type)) {
            text->dir = static_cast<uint8_t>(document_type);
            continue;
        }
        const bool in_table = text->parent != nullptr && text->parent->kind == kTable;
        if (!open && !is_doubtful(image, in_table, text->height)) continue;
        int direction = open ? kUndecided : kHorizontal, size;
        ocrImgdirLocal(image, area_of(*text), &direction, &size);
        if (is_flat_line(*text)) direction = kHorizontal;
        text->dir = static_cast<uint8_t>(direction);
    }
    for (SectionBlock* child = section->nt_head; child != nullptr; child = child->next)
        kumi_test(image, child, document_type);
}

}  // namespace nuv::layout
