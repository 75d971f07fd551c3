// Opening a block and finding its text lines, one by one in reading order.
//
// In every strip of the block the next run of black rows (columns) that can be a line of characters
// is looked for. The strip whose run comes first begins the line; runs of the strips beside it join
// when they stand at the same height, the slant allowed for. A run that caught only part of the
// line is extended, a lone thin one dropped as noise. Strips that did not join keep their runs for
// the lines to come.
//
// While rows are tested they are also ORed together: the projection from which the pieces of the
// line are cut. All positions across the lines are scan positions (strips.h).
#include <algorithm>
#include <cstring>

#include "segment/bits.h"
#include "segment/records.h"
#include "segment/strips.h"

namespace nuv {
namespace {

constexpr int kFarAway = 32767;       // beyond every position
constexpr int kSlantUnit = 1138;      // see SegArea::slant
constexpr int kLeastOverlap = 70;     // percent of the thinner run, to be on one line for sure
constexpr int kMaxRestarts = 4;       // when an earlier run turns up beside the first one
constexpr int kColumnCacheRoom = 32;  // bytes
static_assert(sizeof(SegColumnCache) <= kColumnCacheRoom);

class LineSearch {
  public:
    explicit LineSearch(SegArea& area)
        : area_(area),
          strips_(area.strips()),
          count_(area.strip_count),
          scan_end_(block_scan_end(area)),
          // Where a strip without a run seems to have one. In vertical writing it lies before all
          // others, not behind them.
          no_run_(scan_position(area, kFarAway)) {}

    int run();

  private:
    // Scanning
    void scan_strip(SegStrip& strip);
    bool can_be_line(const SegStrip& strip, int thickness) const;
    bool black_at(const SegStrip& strip, int position);
    bool has_run(const SegStrip& strip) const { return strip.run_start != no_run_; }

    // Joining
    int first_strip() const;
    void form_line(int base);
    int join_neighbours(int base, int step, int* restarts);
    void join(SegStrip& strip);
    int compare(const SegStrip& a, const SegStrip& b) const;
    bool same_line(int a, int b) const { return compare(strips_[a], strips_[b]) == 0; }
    bool ink_meets(int border, int start, int end) const;
    int shift(const SegStrip& from, const SegStrip& to) const {
        return (to.start - from.start) * area_.slant / kSlantUnit;
    }

    // Correcting the joined runs
    bool extend_and_drop();
    void extend(SegStrip& strip, int target);

    int append_line();

    // Projections: of the strips while they are scanned, and of the line
    size_t projection_bytes(const SegStrip& strip) const;
    uint8_t* scan_projection(const SegStrip& strip) const;
    void clear_scan_projection(const SegStrip& strip) const;
    void copy_projection(SegStrip& strip);

    SegArea& area_;
    SegStrip* const strips_;
    const int count_;
    const int scan_end_;
    const int no_run_;
};

// ---- Projections --------------------------------------------------------------------------------

size_t LineSearch::projection_bytes(const SegStrip& strip) const {
    const int bytes = area_.vertical() ? (strip.end - strip.start + 7) / 8
                                       : (strip.end - 1) / 8 - strip.start / 8 + 1;
    return static_cast<size_t>(bytes);
}

/// Where the rows of a strip are ORed while it is scanned; null without projections.
uint8_t* LineSearch::scan_projection(const SegStrip& strip) const {
    uint8_t* base = area_.strip_projections ? area_.strip_projections : area_.line_projection;
    return base ? base + strip.projection : nullptr;
}

void LineSearch::clear_scan_projection(const SegStrip& strip) const {
    if (uint8_t* out = scan_projection(strip)) std::memset(out, 0, projection_bytes(strip));
}

/// Puts the run's projection into that of the line.
void LineSearch::copy_projection(SegStrip& strip) {
    if (!area_.strip_projections) return;
    uint8_t* out = scan_projection(strip);
    if (!strip.projected) {
        clear_scan_projection(strip);
        for (int i = strip.run_start; i < strip.run_end; i++)
            black_at(strip, i);
        strip.projected = true;
    }
    std::memcpy(area_.line_projection + strip.projection, out, projection_bytes(strip));
}

// ---- Scanning -----------------------------------------------------------------------------------

/// Tests one row or column of a strip and adds it to the strip's projection.
bool LineSearch::black_at(const SegStrip& strip, int position) {
    const OcrImage& image = area_.image;
    const int first = strip.start, last = strip.end - 1;
    uint8_t* out = scan_projection(strip);
    if (area_.vertical()) {
        return out ? ocrYProject(image, first, last, -position, out, *area_.column_cache)
                   : ocrYExist(image, first, last, -position, *area_.column_cache);
    }
    return out ? ocrXProject(image, first, last, position, out)
               : ocrXExist(image, first, last, position);
}

/// Whether the strip's run of this thickness is a line. In small blocks a run of one or two pixels
/// has to be no ruled line either, which takes strips to tell.
bool LineSearch::can_be_line(const SegStrip& strip, int thickness) const {
    const SegSizes& sizes = area_.sizes;
    if (thickness < sizes.smallest_character || thickness > sizes.largest_character) return false;
    const int length = area_.vertical() ? area_.block.height : area_.block.width;
    const int across = area_.vertical() ? area_.block.width : area_.block.height;
    if (length >= sizes.block_length && across >= sizes.block_thickness) return true;
    if (thickness > 2) return true;
    return count_ > 1 && ocrNotSeparator(area_.image,
                                         page_box(area_, strip.start, strip.end, strip.run_start,
                                                  strip.run_start + thickness),
                                         sizes.rule_thickness);
}

/// Finds the strip's next run.
void LineSearch::scan_strip(SegStrip& strip) {
    strip.run_start = no_run_;
    strip.state = SegStrip::kHeld;  // pieces are cut from joined strips, which have a run
    if (strip.resume >= scan_end_) return;
    clear_scan_projection(strip);
    strip.projected = area_.strip_projections != nullptr;

    int position = strip.resume, thickness = 0;
    for (;; position++) {
        if (position < scan_end_ && black_at(strip, position)) {
            if (thickness++ == 0) strip.run_start = position;
            continue;
        }
        if (thickness > 0) {
            if (can_be_line(strip, thickness)) break;
            strip.run_start = no_run_;
            thickness = 0;
            clear_scan_projection(strip);
        }
        if (position >= scan_end_) break;
    }
    strip.resume = position;
    // An empty strip keeps its last run's end in vertical writing. Both ways decide, through
    // compare(), whether a line goes on behind such a gap.
    if (has_run(strip) || !area_.vertical()) strip.run_end = position;
}

// ---- Joining ------------------------------------------------------------------------------------

/// The strip whose run comes first, or -1.
int LineSearch::first_strip() const {
    int first = -1;
    for (int i = 0; i < count_; i++) {
        if (!has_run(strips_[i])) continue;
        if (first < 0 || strips_[i].run_start < strips_[first].run_start) first = i;
    }
    return first;
}

void LineSearch::join(SegStrip& strip) {
    strip.state = SegStrip::kJoined;
    copy_projection(strip);
}

void LineSearch::form_line(int base) {
    for (int restarts = 0; base >= 0;) {
        for (int i = 0; i < count_; i++) {
            strips_[i].state = SegStrip::kHeld;
            if (area_.line_projection) {
                std::memset(area_.line_projection + strips_[i].projection, 0,
                            projection_bytes(strips_[i]));
            }
        }
        join(strips_[base]);
        const int earlier = join_neighbours(base, -1, &restarts);
        base = earlier >= 0 ? earlier : join_neighbours(base, 1, &restarts);
    }
}

/// Walks from the base strip to one side and joins what is on its line. Returns a strip whose run
/// comes before it, with which to begin anew, or -1.
int LineSearch::join_neighbours(int base, int step, int* restarts) {
    int last_joined = base;
    for (int i = base + step; i >= 0 && i < count_; i += step) {
        if (!has_run(strips_[i])) continue;
        const int order = compare(strips_[last_joined], strips_[i]);
        if (order == 0) {
            // Across strips left out, the run may belong to the line of the one before it.
            if (i != last_joined + step && same_line(i, i - step)) continue;
            join(strips_[i]);
            last_joined = i;
        } else if (order > 0 && *restarts < kMaxRestarts) {
            ++*restarts;
            return i;
        }
    }
    return -1;
}

/// 0 when the runs of two strips are on one line, 1 when b's comes first, -1 when a's does.
int LineSearch::compare(const SegStrip& a, const SegStrip& b) const {
    const bool in_order = a.start < b.start;
    const SegStrip& first = in_order ? a : b;
    const SegStrip& second = in_order ? b : a;
    const int moved = shift(first, second);
    const int second_start = second.run_start + moved, second_end = second.run_end + moved;

    const int thinner = std::min(second_end - second_start, first.run_end - first.run_start);
    if (thinner == 0) return 0;
    const int start = std::max(first.run_start, second_start);
    const int end = std::min(first.run_end, second_end);
    if ((end - start) * 100 / thinner > kLeastOverlap) return 0;
    if (&second == &first + 1 && end > start && ink_meets(second.start, start, end)) return 0;
    return (first.run_start < second_start) == in_order ? -1 : 1;
}

/// Whether black left and right of the border between two strips (above and below it) touches or
/// stands at the same height, within the rows (columns) that both runs share.
bool LineSearch::ink_meets(int border, int start, int end) const {
    const OcrImage& image = area_.image;
    const int reach = end - start;
    if (area_.vertical()) {
        const int left = -end, right = -start;
        const int top = std::max(border - reach - 1, 0);
        const int bottom = std::min(border + reach, image.height - 1);
        const int above = ocr_findbottom(image, left, right, border - 1, top);
        const int below = ocr_findtop(image, left, right, border, bottom);
        if (above < 0 || below < 0) return false;
        return below == above + 1 || ink_columns(image, top, above, left, right)
                                         .overlaps(ink_columns(image, below, bottom, left, right));
    }
    const int left = std::max(border - reach, 0);
    const int right = std::min(border + reach - 1, image.width - 1);
    const int before = ocr_findright(image, start, end - 1, border - 1, left);
    const int behind = ocr_findleft(image, start, end - 1, border, right);
    if (before < 0 || behind < 0) return false;
    return behind == before + 1 || ink_rows(image, left, before, start, end - 1)
                                       .overlaps(ink_rows(image, behind, right, start, end - 1));
}

// ---- Correcting the joined runs -----------------------------------------------------------------

/// A run less than half as thick as its neighbour's caught only part of the line; one that is thin
/// and alone is noise. False when no strip is left.
bool LineSearch::extend_and_drop() {
    const auto thickness = [](const SegStrip& strip) { return strip.run_end - strip.run_start; };
    bool left = false;
    for (int i = 0; i < count_; i++) {
        SegStrip& strip = strips_[i];
        if (!strip.joined()) continue;
        const SegStrip* before = i > 0 && strips_[i - 1].joined() ? &strip - 1 : nullptr;
        const SegStrip* behind = i + 1 < count_ && strips_[i + 1].joined() ? &strip + 1 : nullptr;
        if (const SegStrip* neighbour = before ? before : behind) {
            if (thickness(strip) < thickness(*neighbour) / 2) {
                const int target = before && behind ? (before->run_end + behind->run_end) / 2
                                   : before         ? before->run_end - shift(*before, strip)
                                                    : behind->run_end + shift(strip, *behind);
                if (strip.run_end < target) extend(strip, target);
            }
        } else if (thickness(strip) < area_.sizes.smallest_character) {
            strip.state = SegStrip::kDropped;
            if (area_.line_projection) {
                std::memset(area_.line_projection + strip.projection, 0, projection_bytes(strip));
            }
            continue;
        }
        left = true;
    }
    return left;
}

/// Takes everything up to the target, black or white, and further on while it is black.
void LineSearch::extend(SegStrip& strip, int target) {
    if (strip.resume >= target) return;
    int position = strip.resume;
    bool black = false;
    for (; position < std::min(target, scan_end_); position++)
        black = black_at(strip, position);
    while (black && position < scan_end_ && black_at(strip, position))
        position++;
    copy_projection(strip);
    strip.run_end = strip.resume = position;
}

// ---- The line -----------------------------------------------------------------------------------

/// Makes the record of the joined strips.
int LineSearch::append_line() {
    LineArea* line = ocrAddLastLine(&area_);
    if (!line) return kSegAreaFull;
    int start = kFarAway, end = -kFarAway, extent_start = kFarAway, extent_end = 0;
    for (int i = 0; i < count_; i++) {
        const SegStrip& strip = strips_[i];
        if (!strip.joined()) {
            line->spans()[i] = {-1, -1};
            continue;
        }
        start = std::min(start, strip.run_start);
        end = std::max(end, strip.run_end);
        extent_start = std::min(extent_start, strip.start);
        extent_end = std::max(extent_end, strip.end - 1);
        line->spans()[i] = {static_cast<int16_t>(scan_position(area_, strip.run_start)),
                            static_cast<int16_t>(scan_position(area_, strip.run_end - 1))};
    }
    line->position = static_cast<int16_t>(scan_position(area_, start));
    line->thickness = static_cast<int16_t>(end - start);
    line->extent_start = static_cast<int16_t>(extent_start);
    line->extent_end = static_cast<int16_t>(extent_end);
    if (area_.line_projection) area_.projected_line = line;
    return kSegOk;
}

int LineSearch::run() {
    area_.projected_line = nullptr;
    for (int i = count_ - 1; i >= 0; i--)
        if (strips_[i].state != SegStrip::kHeld) scan_strip(strips_[i]);
    const int base = first_strip();
    if (base < 0) return kSegNothingLeft;
    if (count_ == 1) {
        strips_[0].state = SegStrip::kJoined;
    } else {
        form_line(base);
        if (!extend_and_drop()) return kSegLineDropped;
    }
    return append_line();
}

}  // namespace

// ---- Opening and closing ------------------------------------------------------------------------

size_t OCRSeg_OpenWorkSize(const OcrImage* image) {
    if (!image) return 0;
    // Two projections of horizontal lines; or two of vertical ones and eight turned columns.
    const auto words = [](int32_t pixels) { return (static_cast<size_t>(pixels) + 31) / 32; };
    return std::max(words(image->width) * 2 * 4, words(image->height) * 10 * 4) + kColumnCacheRoom;
}

int OCRSeg_OpenBlock(SegArea* area, const SegWork* work, int projections) {
    if (!area || area->kind != kSegBlock) return kSegBadRecord;
    if (area->state == kSegOpen) return kSegAlreadyOpen;
    if (area->state != kSegLoaded) return kSegNotLoaded;
    if (!work || !work->base || work->used >= work->size) return kSegNoWorkBuffer;
    void* start = work->base + work->used;
    size_t available = work->size - work->used;
    if (!std::align(4, 1, start, available)) return kSegNoWorkBuffer;

    const AreaRect& block = area->block;
    const int bytes = area->vertical() ? (block.height + 7) / 8
                                       : (block.x + block.width - 1) / 8 - block.x / 8 + 1;
    const size_t projection = static_cast<size_t>(bytes + 3) / 4 * 4;
    const bool projected = projections == 1, several = area->strip_count > 1;
    const size_t before_cache = projected ? projection * (several ? 2 : 1) : 0;
    const size_t turned_columns = projected && area->vertical() ? 8 * projection : 0;
    if (available < before_cache + kColumnCacheRoom + turned_columns) {
        return kSegWorkBufferTooSmall;
    }

    auto* buffer = static_cast<uint8_t*>(start);
    area->line_projection = projected ? buffer : nullptr;
    area->strip_projections = projected && several ? buffer + projection : nullptr;
    area->column_cache = new (buffer + before_cache) SegColumnCache{};
    area->projected_line = nullptr;
    area->work = *work;
    area->error = 0;
    area->state = kSegOpen;
    return kSegOk;
}

int OCRSeg_CloseBlock(SegArea* area) {
    if (!area || area->kind != kSegBlock || area->state != kSegOpen) return kSegNotOpen;
    area->work = {};
    area->line_projection = area->strip_projections = nullptr;
    area->projected_line = nullptr;
    area->column_cache = nullptr;
    for (int i = 0; i < area->strip_count; i++)
        area->strips()[i].projected = false;
    area->error = 0;
    area->state = kSegLoaded;
    return kSegOk;
}

LineArea* OCRGetLine(SegArea* area) {
    if (!area || area->kind != kSegBlock || area->state != kSegOpen) return nullptr;
    area->error = LineSearch(*area).run();
    return area->error ? nullptr : OCRSetLastLine(area);
}

}  // namespace nuv
