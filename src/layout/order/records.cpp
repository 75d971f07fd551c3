// Makes the records of a section tree.
#include "layout/order/records.h"

#include <algorithm>
#include <initializer_list>

#include "common/daof.h"
#include "layout/lines/text_lines.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/geometry.h"
#include "layout/order/predicates.h"

namespace nuv::layout {
namespace {

/// What becomes of a non-text section.
enum class Part { kTable, kFrame, kHalftone, kPicture, kRule, kGround, kNone };

// A section can carry several kind bits, and the first test that matches wins: a table that is
// also a frame is a table. What matches none gets no record, and neither does anything it holds.
Part part_of(const SectionBlock& section) {
    if (section.kind & kTable) return Part::kTable;
    if (section.kind & kFrame) return Part::kFrame;
    if (section.kind & kHalftone) return Part::kHalftone;
    if (section.kind & kPicture) return Part::kPicture;
    if (section.kind & (kHorizontalRule | kVerticalRule)) return Part::kRule;
    if (section.kind & kGround) return Part::kGround;
    return Part::kNone;
}

/// Records for what the section holds: at least as many as there will be.
int count_members(const SectionBlock& section) {
    // Has to follow the same cases as RecordMaker::add_nontext. Counting too many only leaves room
    // unused, counting too few ends in nrerror.
    int count = count_section(section.text_head);
    for (const SectionBlock* s = section.nt_head; s != nullptr; s = s->next) {
        switch (part_of(*s)) {
            case Part::kTable:
                // Only the text of a table is taken over; non-text sections within it get no
                // records.
                count += 1 + count_section(s->text_head);
                break;
            case Part::kFrame:
            case Part::kHalftone:
            case Part::kPicture:
                count += 1 + count_members(*s);
                break;
            case Part::kRule:
                count++;
                break;
            case Part::kGround:
                // A ground gets no record of its own, but what it holds moves up to the parent and
                // needs room there.
                count += count_members(*s);
                break;
            case Part::kNone:
                break;
        }
    }
    return count;
}

// Widened to 64 bits because callers multiply on: 30000 by 30000 times 3 no longer fits in 32.
int64_t area_of(const ErectRect& r) {
    return int64_t{r.width} * r.height;
}

// The title bit outranks both caption flags.
RecordKind text_kind(const SectionBlock& text) {
    if (text.kind & kTitleBit) return RecordKind::kTitle;
    if (text.sflags & kCaption) return RecordKind::kCaption;
    if (text.sflags & kCaptionBefore) return RecordKind::kCaptionBefore;
    return RecordKind::kText;
}

RecordKind picture_kind(const SectionBlock& picture, const OrderRecord& parent) {
    // Tested first, so a stroke section stays a stroke picture even with the noise bit or within
    // another picture.
    if (picture.sflags & kStrokeSection) return RecordKind::kStrokePicture;
    if (picture.kind & kNoiseBit) return RecordKind::kNoise;
    return is_picture(parent.kind) ? RecordKind::kInnerPicture : RecordKind::kPicture;
}

class RecordMaker {
  public:
    RecordMaker(const AreaRect& page, std::span<OrderRecord> room) : page_(page), room_(room) {}

    // Records are handed out in the order of the calls, so a parent always stands before what it
    // holds. They point at each other within the room, which therefore must not move while they
    // are in use.
    OrderRecord* make(SectionBlock* section, RecordKind kind, OrderRecord* parent) {
        if (made_ == room_.size()) nrerror(kArenaFull);  // can't be: they were counted
        OrderRecord* record = &room_[made_++];
        *record = {};
        // The record has its own copy of the box, so changing it leaves the section as it was.
        static_cast<ErectRect&>(*record) = *section;
        record->section = section;
        record->parent = parent;
        record->kind = kind;
        record->order = static_cast<uint16_t>(section->order);
        record->direction = section->dir;
        record->line_count = section->line_count;
        return record;
    }

    /// What `section` holds joins what `parent` has already.
    void add_members(const SectionBlock& section, OrderRecord* parent) {
        // `section` and the section of `parent` differ when a ground is being dissolved: its
        // members are then appended behind those the parent has so far.
        add_texts(section, parent);
        for (SectionBlock* s = section.nt_head; s != nullptr; s = s->next)
            add_nontext(s, parent);
    }

    std::span<OrderRecord> made() const { return room_.first(made_); }

  private:
    void add_texts(const SectionBlock& section, OrderRecord* parent) {
        for (SectionBlock* text = section.text_head; text != nullptr; text = text->next) {
            // The parent's record and the holding section are both passed, since text on a ground
            // is measured against that ground as well. Text found too small still gets a record;
            // its kind marks it for the later passes.
            const RecordKind kind =
                is_too_small(*text, *parent, section) ? RecordKind::kSmallText : text_kind(*text);
            append_node(parent->texts(), make(text, kind, parent));
        }
    }

    void add_nontext(SectionBlock* s, OrderRecord* parent) {
        const auto add = [&](RecordKind kind) {
            OrderRecord* record = make(s, kind, parent);
            append_node(parent->nontexts(), record);
            return record;
        };
        switch (part_of(*s)) {
            case Part::kTable:
                add_texts(*s, add(RecordKind::kTable));
                break;
            case Part::kFrame:
                add_members(*s, add(RecordKind::kFrame));
                break;
            case Part::kHalftone:
                add_members(*s, add(is_picture(parent->kind) ? RecordKind::kInnerHalftone
                                                             : RecordKind::kHalftone));
                break;
            case Part::kPicture: {
                const RecordKind kind = picture_kind(*s, *parent);
                // room_[made_ - 1] is the record made last, which is the parent as long as nothing
                // else has been added below it. There is always one, as the page's record is made
                // first. The repeated picture then gets no second record and its members join the
                // parent.
                if (kind == RecordKind::kStrokePicture && parent->kind == kind &&
                    ocrIsSameRO(*s, room_[made_ - 1]))
                    add_members(*s, parent);  // the same picture once more
                else
                    add_members(*s, add(kind));
                break;
            }
            case Part::kRule:
                add(s->kind & kVerticalRule ? RecordKind::kVerticalRule
                                            : RecordKind::kHorizontalRule);
                break;
            case Part::kGround:
                // No record for the ground: its members become members of the parent, and
                // is_too_small() still sees the ground as their holder.
                add_members(*s, parent);
                break;
            case Part::kNone:
                break;
        }
    }

    /// Text in a picture, unless its lines are regular, is read only when it fills a good part of
    /// the picture or the picture a good part of the page.
    bool is_too_small(const SectionBlock& text, const OrderRecord& picture,
                      const SectionBlock& holder) {
        // Outside pictures, no text is ever too small.
        if (text.skew == kRegularLines || !is_picture(picture.kind)) return false;
        const int64_t area = area_of(text);
        // Text with one of these flags is measured against the picture: in one of area 100000 that
        // isn't large, it is dropped below 30000.
        if (text.sflags & (kFrameTable | kWithinPicture))
            return !is_large(picture) && area < area_of(picture) * 3 / 10;
        // Other text is dropped only from a ground that isn't large itself; directly in the
        // picture it is kept.
        if (!(holder.kind & kGround) || is_large(holder)) return false;
        if (is_cell(holder, picture)) return false;

        const int64_t ground = area_of(holder);
        // Grounds below a hundredth of the page must be filled to 70 percent. On a page of 1000 by
        // 1000, a ground of 90 by 100 drops text with an area below 6300.
        if (ground < int64_t{page_.width} * page_.height / 100) return area < ground * 7 / 10;
        // On larger grounds all three limits must be undercut: for one 200 wide and 100 high, an
        // area below 2000, a height below 50 and a width below 100. A long thin line is thus kept.
        return area < ground / 10 && text.height < holder.height / 2 &&
               text.width < holder.width / 2;
    }
    /// Whether a ground of a picture stands wall to wall with another. Then the picture is, or
    /// hangs together with, the rules of a table.
    static bool is_cell(const SectionBlock& ground, const OrderRecord& picture) {
        // Only grounds listed directly in the picture's own section are compared, the ground
        // itself being skipped by its address.
        for (const SectionBlock* s = picture.section->nt_head; s != nullptr; s = s->next) {
            if (!(s->kind & kGround) || s == &ground) continue;
            const int dx = kColumns.distance(*s, ground), dy = kRows.distance(*s, ground);
            const int smallest = std::min({s->height, s->width, ground.height, ground.width});
            // One distance must be 0, so grounds that lie diagonally apart don't count. The other
            // may be a quarter of the shortest side of the two: up to 10 when that side is 40.
            if ((dx == 0 || dy == 0) && 4 * (dx + dy) <= smallest) return true;
        }
        return false;
    }
    // The area must reach three tenths of the page: on one of 1000 by 1000, a box of 500 by 600 is
    // large and one of 900 by 300, with 270000, is not.
    bool is_large(const ErectRect& r) const {
        return (r.width >= page_.width * 3 / 10 || r.height >= page_.height * 3 / 10) &&
               area_of(r) >= int64_t{page_.width} * page_.height * 3 / 10;
    }

    AreaRect page_;
    std::span<OrderRecord> room_;
    // Both the number of records made and the index of the next one.
    size_t made_ = 0;
};

// The record of a rectangle.
constexpr size_t kRecordBytes = 64, kRecordBody = 32;

// Writes two bytes per word without checking the end of `out`; the callers test its size before.
void put_words(std::span<uint8_t> out, size_t at, std::initializer_list<int> words) {
    for (const int word : words) {
        put_u16(&out[at], static_cast<uint32_t>(word));
        at += 2;
    }
}

}  // namespace

// An upper bound that includes the page itself, so a result of 1 means that there is nothing to
// order.
int ocrCountBLK(const SectionBlock* root) {
    return 1 + count_members(*root);
}

std::span<OrderRecord> ocrConvertBLK(SectionBlock* root, const AreaRect& area,
                                     std::span<OrderRecord> room) {
    RecordMaker maker(area, room);
    // Must be the first record made: the caller builds the root of the logical tree from
    // records[0].
    OrderRecord* page = maker.make(root, RecordKind::kPage, nullptr);
    // The page takes the box of the area in place of its section's. Last columns and rows are
    // inclusive: x 0 and width 100 give 0 to 99.
    copy_rect_erect({static_cast<int16_t>(area.x), static_cast<int16_t>(area.x + area.width - 1),
                     static_cast<int16_t>(area.y), static_cast<int16_t>(area.y + area.height - 1)},
                    *page);
    maker.add_members(*root, page);
    // Can be shorter than the room, so callers should go by this span and not by the count.
    return maker.made();
}

// Each call raises exactly one counter, picked by the record's kind; the caller clears them
// beforehand if it wants fresh totals. Index 1 is never used.
void o_countR(const OrderRecord& record, std::span<int, 11> counters) {
    const auto counter = [&record] {
        switch (record.kind) {
            case RecordKind::kPage:
                return 2;
            case RecordKind::kVerticalRule:
            case RecordKind::kHorizontalRule:
            case RecordKind::kFrame:
            case RecordKind::kStrokePicture:
                return 4;
            case RecordKind::kTable:
                return 5;
            case RecordKind::kPicture:
                return 6;
            case RecordKind::kHalftone:
                return 7;
            case RecordKind::kTitle:
            case RecordKind::kCaption:
                return 8;
            case RecordKind::kNoise:
            case RecordKind::kInnerPicture:
            case RecordKind::kInnerHalftone:
                return 10;
            default:
                break;
        }
        // Kinds not listed above are told apart by their number, and whatever matches none of the
        // four goes to counter 3.
        const int kind = static_cast<int>(record.kind);  // those that no section gets
        return kind == 13 || kind == 21 || kind == 23 ? 0 : kind == 42 ? 9 : 3;
    };
    counters[static_cast<size_t>(counter())]++;
}

// A buffer that is too short is left untouched. Otherwise only bytes 0 to 3 and 32 to 49 are
// written, and the others keep what they held.
int ocrInitRecX(std::span<uint8_t> out) {
    if (out.size() < kRecordBytes) return kNoRoomToInit;
    put_words(out, 0, {0, 0});
    put_words(out, kRecordBody, {0, 23, 0, 0, 0, 0, kUndecided, 0, 0});
    return 0;
}

int ocrKumiRecX(const AreaRect& area, std::span<uint8_t> out, int direction) {
    if (out.size() < kRecordBytes) return kNoRoomForDirection;
    put_words(out, 0, {1, 0});
    // The same layout as in ocrInitRecX, with the direction as the seventh word, at byte 44, where
    // that function puts kUndecided.
    put_words(out, kRecordBody, {0, 1, area.x, area.y, area.width, area.height, direction, 0, 0});
    // Clears bytes 54 to 56, which ocrInitRecX doesn't touch; bytes 50 to 53 stay as they are.
    put_words(out, 54, {0});
    out[56] = 0;
    return 0;
}

}  // namespace nuv::layout
