// The sections of a page as the reading order sees them.
//
// The order takes part of the section tree only: text, and the pictures, frames, tables and rules
// around it. Each of these sections gets a record; ground regions get none, and what they hold
// joins the records beside them. The records of a page lie in one array, the page itself first and
// each parent before what it holds.
#pragma once

#include <cstdint>
#include <span>

#include "common/image.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/nodes.h"

namespace nuv::layout {

enum class RecordKind : uint16_t {
    kPage = 0,
    kText = 1,
    kNoise = 22,
    kSmallText = 24,  // too small beside its picture to be read: it gets a number, but no place
    kVerticalRule = 31,
    kHorizontalRule = 32,
    kFrame = 34,
    kStrokePicture = 35,
    kTable = 41,
    kCaptionBefore = 43,  // stands before its table
    kHalftone = 51,
    kPicture = 52,
    kInnerPicture = 53,  // in another picture or halftone
    kInnerHalftone = 54,
    kTitle = 81,
    kCaption = 82,
    kNone = 65534,  // of a leaf that stands for no record
};

/// Whether it is text that takes part in the order as such.
constexpr bool ocrIsSentence(RecordKind kind) {
    return kind == RecordKind::kText || kind == RecordKind::kSmallText ||
           kind == RecordKind::kTitle || kind == RecordKind::kCaption;
}
constexpr bool is_picture(RecordKind kind) {
    return kind >= RecordKind::kHalftone && kind <= RecordKind::kInnerHalftone;
}
/// Whether it is a frame, table or picture: something that can hold other records.
constexpr bool is_container(RecordKind kind) {
    return kind == RecordKind::kFrame || kind == RecordKind::kStrokePicture ||
           kind == RecordKind::kTable || is_picture(kind);
}

struct OrderRecord : Node<OrderRecord> {
    SectionBlock* section;
    OrderRecord* parent;
    OrderRecord *text_head, *text_tail;
    OrderRecord *nt_head, *nt_tail;
    RecordKind kind;
    uint16_t order;       // at first the section's own, then its place in the reading order
    int16_t direction;    // see Direction
    int16_t size_value;   // character size in pixels
    uint16_t line_count;  // rows of a table

    List<OrderRecord> texts() { return {text_head, text_tail}; }
    List<OrderRecord> nontexts() { return {nt_head, nt_tail}; }
};

/// How many records the tree needs, the page's own among them.
int ocrCountBLK(const SectionBlock* root);
/// Makes them in `room`; the ones made.
std::span<OrderRecord> ocrConvertBLK(SectionBlock* root, const AreaRect& area,
                                     std::span<OrderRecord> room);

/// Measures the character size of every text record, and the writing direction where it is open.
void ocrKumiA(const OcrImage& image, std::span<OrderRecord> records, int document_type);
inline constexpr int kNoRecords = 11001;
/// Measures the writing direction alone, and again for larger texts in tables. 0, or kNoRecords.
int ocrKumiB(const OcrImage& image, std::span<OrderRecord> records, int document_type);

/// Adds one to the counter of the record's class: 0 kinds 13, 21 and 23, 2 the page, 4 rules,
/// frames and stroke pictures, 5 tables, 6 pictures, 7 halftones, 8 titles and captions, 9 kind 42,
/// 10 noise and inner pictures, 3 all others.
void o_countR(const OrderRecord& record, std::span<int, 11> counters);

// A rectangle and its writing direction as bytes, for hosts. 0, or a code for less than 64 bytes.
inline constexpr int kNoRoomToInit = 10201, kNoRoomForDirection = 10801;
int ocrInitRecX(std::span<uint8_t> out);
int ocrKumiRecX(const AreaRect& area, std::span<uint8_t> out, int direction);

}  // namespace nuv::layout
