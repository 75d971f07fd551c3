// A drawn page through the layout engine and what stands on it: block list, languages, and compact
// and colour-layer pages.
//
// The first bytes give size, resolution, road, settings and turn. The rest are drawing steps, so
// that few bytes make text, tables, rules and pictures; one kind of step takes runs of pixels, as a
// scrap of a scan would have them. The drawing may then be turned a little, and the page cuts off
// what lies outside. The mutator adds, drops, copies and moves whole steps.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <random>
#include <vector>

#include "common/daof.h"
#include "front/analysis.h"
#include "front/page_makers.h"
#include "front/setup.h"
#include "language/labels.h"
#include "layout/page_layout.h"
#include "ocr/recognition.h"
#include "segment/adjust/adjust.h"
#include "segment/segment.h"
#include "support/stored_pages.h"

using namespace nuv;

namespace {

// Hands out the input byte by byte and gives zeros once it has ended, so a step cut short still
// gets all its values. Loops that read from it need an end of their own or must stop at 0.
class Input {
  public:
    Input(const uint8_t* data, size_t size) : next_(data), end_(data + size) {}
    bool ended() const { return next_ == end_; }
    int byte() { return ended() ? 0 : *next_++; }

  private:
    const uint8_t *next_, *end_;
};

/// A page with one ink number to a pixel; 0 is paper.
class Canvas {
  public:
    Canvas(int width, int height)
        : width(width), height(height), inks_(static_cast<size_t>(width) * height) {}

    // There is no range check here: x and y must lie on the page, as scanned makes sure before it
    // asks.
    uint8_t ink(int x, int y) const { return inks_[static_cast<size_t>(y) * width + x]; }
    // Cuts off what passes the right or lower edge: on a page 100 wide, x 90 and w 30 fill 10
    // columns. The left and upper edges are not checked, so x and y must not be negative. Ink 0
    // paints paper over what was there.
    void fill(int x, int y, int w, int h, int ink) {
        const int columns = std::min(w, width - x);
        if (columns <= 0) return;
        for (int row = y; row < std::min(y + h, height); row++)
            std::fill_n(&inks_[static_cast<size_t>(row) * width + x], columns,
                        static_cast<uint8_t>(ink));
    }
    void draw(Input& input);
    /// The page that a scanner makes of the drawing when it lies askew and shifted on the glass.
    Canvas scanned(double degrees, int dx, int dy) const;

    // Being constant, these let a Canvas be copied or moved into a new one but not assigned to.
    const int width, height;

  private:
    std::vector<uint8_t> inks_;
};

void Canvas::draw(Input& input) {
    // The upper four bits are the ink, 0 to 15, and the lower three the kind of step: 0xF1 is a
    // rule in ink 15. Bit 3 has no effect.
    const int step = input.byte(), ink = step >> 4;
    // Scaling by 256 keeps the corner on the page: byte 128 on a width of 200 gives x = 100. Width
    // and height come out between 1 and the page's own, so the divisions by h below are never by
    // zero.
    const int x = input.byte() * width / 256, y = input.byte() * height / 256;
    const int w = input.byte() * width / 256 + 1, h = input.byte() * height / 256 + 1;
    // This is the sixth byte read. A step takes exactly kStepBytes, except for kind 7, which reads
    // on.
    const int value = input.byte(), low = value % 16, high = value / 16;
    switch (step % 8) {
        case 0:
            fill(x, y, w, h, ink);
            break;
        case 1:  // a rule
            // The longer side of the box gives the direction, and low + 1 the thickness of 1 to 16
            // pixels.
            w > h ? fill(x, y, w, low + 1, ink) : fill(x, y, low + 1, h, ink);
            break;
        case 2:  // a table
            // With low = 3 and w = 200 the upright lines stand at 0, 50, 100 and 150; the right
            // and lower sides of the table stay open.
            for (int i = 0; i <= low; i++)
                fill(x + i * w / (low + 1), y, 2, h, ink);
            for (int i = 0; i <= high; i++)
                fill(x, y + i * h / (high + 1), w, 2, ink);
            break;
        case 3: {  // letters in words
            // Letters are 5 to 68 pixels high, and lines are one and a half letters apart. Only
            // letters that fit wholly into the box are begun.
            const int size = 5 + value / 4;
            for (int row = 0; row + size <= h; row += size * 3 / 2)
                for (int column = 0, n = row; column + size <= w; column += size, n++) {
                    // A gap after six letters makes words. Since n starts at the row's offset, the
                    // gaps move from line to line: at size 20 the first line has its gap at cell 6
                    // and the second, starting at n = 30, at cell 4.
                    if (n % 7 == 6) continue;
                    // At size 20 the stem is 4 and the letter 16 wide, which leaves 4 pixels of
                    // paper before the next one.
                    const int stem = size / 6 + 1, length = size * 4 / 5;
                    fill(x + column, y + row, stem, size, ink);
                    // The bar's height changes with n, and every third letter lacks its right
                    // stem, so that neighbouring letters differ in shape.
                    fill(x + column, y + row + n * 5 % size, length, stem, ink);
                    if (n % 3) fill(x + column + length - stem, y + row, stem, size, ink);
                }
            break;
        }
        case 4:  // dots
            // The distance is at least 2, so the loops always advance. Dots are 1 to 6 pixels wide
            // and run together when they are wider than their distance.
            for (int row = 0; row < h; row += low + 2)
                for (int column = 0; column < w; column += low + 2)
                    fill(x + column, y + row, high / 3 + 1, high / 3 + 1, ink);
            break;
        case 5:  // a slanted bar
            for (int row = 0; row < h; row++)
                fill(x + row * w / h, y + row, value + 1, 1, ink);
            break;
        case 6:  // a frame
            fill(x, y, w, low + 1, ink);
            // The lower and right sides start just outside the box, so fill cuts them away when
            // the box reaches the page's edge.
            fill(x, y + h, w, low + 1, ink);
            fill(x, y, low + 1, h, ink);
            fill(x + w, y, low + 1, h, ink);
            break;
        case 7:  // runs of white and ink to each row's end; 0 ends a row early
            // These bytes come after the step's own six, so the steps that follow may no longer
            // lie on the mutator's grid. Once the input has ended, the zeros end each remaining
            // row at once.
            for (int row = 0; row < h; row++)
                for (int column = 0, colour = 0; column < w; colour = ink - colour) {
                    const int run = input.byte();
                    if (run == 0) break;
                    // With ink 15 and w = 50, the bytes 20, 10 and 40 give 20 pixels of white, 10
                    // of ink and 20 of white. White runs wipe out earlier drawing.
                    fill(x + column, y + row, std::min(run, w - column), 1, colour);
                    column += run;
                }
            break;
    }
}

// Goes through the pixels of the new page and looks up where each came from, so turning leaves no
// holes. The centre of the turn is the upper left corner, and what has no source on the drawing
// stays paper.
Canvas Canvas::scanned(double degrees, int dx, int dy) const {
    Canvas page(width, height);
    const double angle = degrees * 3.14159265 / 180, s = std::sin(angle), c = std::cos(angle);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            // At 4 degrees with no shift, the pixel at (100, 0) looks to (100, -7), which is
            // outside, and stays white.
            const int from_x = static_cast<int>(std::lround(x * c + y * s)) + dx;
            const int from_y = static_cast<int>(std::lround(y * c - x * s)) + dy;
            if (from_x >= 0 && from_y >= 0 && from_x < width && from_y < height)
                page.fill(x, y, 1, 1, ink(from_x, from_y));
        }
    return page;
}

// The result points into bytes, so the vector must outlive it, and another call with the same
// vector ends its use.
TBM image_of(const Canvas& canvas, uint32_t type, int dpi, std::vector<uint8_t>& bytes) {
    const int row = static_cast<int>(aligned_row_bytes(canvas.width, bits_per_pixel(type)));
    bytes.assign(static_cast<size_t>(row) * canvas.height, 0);
    for (int y = 0; y < canvas.height; y++)
        for (int x = 0; x < canvas.width; x++) {
            uint8_t* line = &bytes[static_cast<size_t>(y) * row];
            // In bilevel, any ink but 0 is black, with the leftmost pixel in the top bit. In gray,
            // ink 15 gives 0 and paper 255. In colour, the three channels take different multiples
            // of the ink: ink 5 gives 170, 85, 0, and ink 8 gives 119, 255, 119.
            const int ink = canvas.ink(x, y);
            if (type == kTypeBilevel)
                line[x / 8] |= (ink != 0) << (7 - x % 8);
            else if (type == kTypeGray)
                line[x] = static_cast<uint8_t>(255 - 17 * ink);
            else
                for (int i = 0; i < 3; i++)
                    line[3 * x + i] = static_cast<uint8_t>(255 - 17 * (ink * (i + 1) % 16));
        }
    return {bytes.data(), row, canvas.width, canvas.height, dpi, dpi, type, 0, nullptr};
}

/// Cuts a text block to lines and characters, in a direction and pitch mode of the input's choice.
void segment(SegArea* area, const OcrImage& page, const AreaRect& block, int settings) {
    SegOptions options{};
    options.direction = static_cast<uint8_t>(settings % 3);
    options.pitch_mode = static_cast<uint8_t>(settings / 4 % 4);
    const SegSizes sizes{};
    // The segmenter works in memory of the caller's, so this buffer has to stay until the block is
    // closed.
    std::vector<uint8_t> buffer(OCRSeg_OpenWorkSize(&page));
    const SegWork work{buffer.data(), 0, buffer.size()};
    if (OCRSeg_InitArea(area, &page, &block, &options, &sizes) != kSegOk ||
        OCRSeg_OpenBlock(area, &work, 1) != kSegOk)
        return;
    // A null line is not always the end: after a dropped line the next one may still come. Any
    // other null ends the block.
    for (;;) {
        LineArea* line = OCRGetLine(area);
        if (line == nullptr && OCRSeg_GetError(area) != kSegLineDropped) break;
        // Adjusting needs the line's character pieces, so it is left out when there are none.
        if (line != nullptr && OCRGetAllCharPiece(line, 0) != nullptr) OCRSeg_Adjust(line);
    }
    OCRSeg_CloseBlock(area);
}

// Runs layout, then languages, then segmentation of the text blocks, each on what the one before
// left in the record. The record and the segmenter's area are static, so they are set up once and
// used again in later runs.
void analyse(const TBM& page, const AreaRect* area, uint32_t processing, int settings) {
    static std::vector<uint8_t> record(1 << 18);
    PageImage work;
    int32_t direction;
    double skew;
    // Only the call itself matters here; neither direction nor skew is used afterwards.
    if (settings & 64) KZ_spDocDetect(page, &direction, &skew, processing);
    if (KZ_spbinaDAOF(page, &work, area, record.data(), static_cast<uint32_t>(record.size()),
                      processing, nullptr) != 0)
        return;
    // A refused page is a normal result, but a record that was reported as good and is not valid
    // must stop the fuzzer, hence the abort.
    if (!daof_valid(record.data(), daof_used(record.data()))) std::abort();
    const OcrImage image = ocr_image(work.record);
    // The languages are written into the same record, which is why it is checked a second time.
    EJ_SetLangAll(image, record.data(), static_cast<uint32_t>(record.size()));
    if (!daof_valid(record.data(), daof_used(record.data()))) std::abort();

    static const std::unique_ptr<SegArea, decltype(&OCRSeg_FreeArea)> lines(
        OCRSeg_PrepareArea(OCRSeg_PrepareSize(0, 0, 0, 0)), OCRSeg_FreeArea);
    for (uint32_t i = 0; i < daof_entry_count(record.data()); i++) {
        const uint8_t* entry = daof_entry(record.data(), i);
        // The block's rectangle is read from four 16-bit values, at bytes 2, 4, 6 and 8 of the
        // entry.
        if (is_text_kind(entry_kind(entry)))
            segment(
                lines.get(), image,
                {get_u16(entry + 2), get_u16(entry + 4), get_u16(entry + 6), get_u16(entry + 8)},
                settings);
    }
}

void make_page(int type, const TBM& page) {
    static std::vector<uint8_t> buffer(1 << 20);
    // A non-zero result means that no page was made, so there is nothing to check.
    if (build_page(type, page, nullptr, buffer.data(), static_cast<uint32_t>(buffer.size()), kNoOcr,
                   nuvcv2_mode) != 0)
        return;
    if (!nuvpage_valid(buffer.data(), nuvpage_size(buffer.data()))) std::abort();
    test::walk_page(buffer.data());
}

// These must agree with the six bytes read at the start of LLVMFuzzerTestOneInput and the six at
// the start of Canvas::draw; otherwise the mutator cuts steps in the middle.
constexpr size_t kSettingBytes = 6, kStepBytes = 6;
constexpr size_t kMostSteps = 100;  // more only take longer

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    constexpr std::array kResolutions{75, 96, 100, 150, 200, 300, 400, 600};
    Input input(data, size);
    // Widths run from 9 to 519 and are odd, so a bilevel row always ends within a byte. Heights
    // run from 1 to 766.
    const int width = 9 + 2 * input.byte(), height = 1 + 3 * input.byte();
    const int dpi = kResolutions[input.byte() % kResolutions.size()];
    // If road is a multiple of 4 the page maker runs, otherwise the layout engine. The bits of
    // settings serve several choices at once. An odd turn holds angle and shifts: 51 means 1
    // degree and a sixteenth of the width, 255 means 4 degrees, three sixteenths of the width and
    // an eighth of the height.
    const int road = input.byte(), settings = input.byte(), turn = input.byte();
    Canvas drawing(width, height);
    for (size_t i = 0; i < kMostSteps && !input.ended(); i++)
        drawing.draw(input);
    // Half of the pages lie straight; the others are turned by up to 4 degrees.
    const Canvas canvas =
        turn % 2 == 0 ? std::move(drawing)
                      : drawing.scanned(turn / 2 % 16 / 2.0 - 3.5, turn / 32 % 4 * width / 16,
                                        turn / 128 * height / 8);

    constexpr std::array kPageTypes{NUV_PAGE_COMPACT, NUV_PAGE_LAYERS,
                                    NUV_PAGE_COMPACT_FULL_BACKGROUND, NUV_PAGE_COMPACT_UNGROUPED};
    const int page_type = kPageTypes[settings / 4 % kPageTypes.size()];
    // This has to come before make_page, which is given the type from setup and not page_type
    // itself.
    NUVC_modeset(static_cast<uint32_t>(page_type), 0);
    constexpr int kLeastMemory = 16, kUsualMemory = 40;  // enough for pages of this size
    constexpr std::array kTableModes{kNoTableMode, kTableMode1, kTableMode2, kNoTableMode};
    KZ_BSinit(settings & 128 ? kLeastMemory : kUsualMemory, kTableModes[settings % 4]);

    std::vector<uint8_t> bytes;
    if (road % 4 != 0) {
        // The part lies inside the page at every size possible here: a page of 101 by 100 gives 51
        // by 67 pixels from (20, 14).
        const AreaRect part{width / 5, height / 7, width / 2 + 1, height * 2 / 3 + 1};
        analyse(image_of(canvas, kTypeBilevel, dpi, bytes), road & 64 ? &part : nullptr,
                static_cast<uint32_t>(road / 4 % 16), settings);
    } else {
        const uint32_t type = road & 4 ? kTypeGray : kTypeColour;
        make_page(static_cast<int>(setup.nuv_type), image_of(canvas, type, dpi, bytes));
    }
    return 0;
}

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t max_size);
// Changes data in place and returns the new size, which must not pass max_size. The seed alone
// decides the change for a given input, apart from what LLVMFuzzerMutate does.
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t max_size,
                                          unsigned seed) {
    std::minstd_rand random(seed);
    // The limit must not be 0.
    const auto below = [&](size_t limit) { return random() / 7 % limit; };
    // Bytes after the last whole step don't count: 20 bytes hold 2 steps.
    const size_t steps = size < kSettingBytes ? 0 : (size - kSettingBytes) / kStepBytes;
    const size_t change = below(6);
    // Without a whole step there is nothing to move or copy, so the input is replaced by settings
    // and 1 to 20 random steps, as far as max_size allows.
    if (steps == 0) {
        size = std::min(max_size, kSettingBytes + kStepBytes * (1 + below(20)));
        std::generate_n(data, size, [&] { return static_cast<uint8_t>(below(256)); });
        return size;
    }
    // One change in six is left to the fuzzer's own mutations, which pay no heed to steps.
    if (change == 0) return LLVMFuzzerMutate(data, size, max_size);

    uint8_t* const step = data + kSettingBytes + below(steps) * kStepBytes;
    uint8_t* const end = data + size;
    const bool has_room = size + kStepBytes <= max_size && steps < kMostSteps;
    if (change == 1) {  // dropped
        std::copy(step + kStepBytes, end, step);
        return size - kStepBytes;
    }
    if (change <= 3 && has_room) {  // a new one, or a copy elsewhere
        // Shifting the tail by one step leaves the old bytes at step, so a copy is already there.
        // Change 2 overwrites it with random bytes; change 3 alters only its x or y.
        std::copy_backward(step, end, end + kStepBytes);
        if (change == 2)
            std::generate_n(step, kStepBytes, [&] { return static_cast<uint8_t>(below(256)); });
        else
            step[1 + below(2)] = static_cast<uint8_t>(below(256));
        return size + kStepBytes;
    }
    // Changes 2 and 3 also come here when there was no room, and then take the second branch. That
    // one adds -4 to 4 to a byte after the first, wrapping at 256, so kind and ink remain.
    if (change == 4)  // a setting of the page
        data[below(kSettingBytes)] = static_cast<uint8_t>(below(256));
    else  // moved or resized a little
        step[1 + below(kStepBytes - 1)] += static_cast<uint8_t>(below(9) - 4);
    return size;
}

/// Most of a run's time went to weighing thousands of features and to stack traces of small pieces.
extern "C" const char* __asan_default_options() {
    // A small quarantine saves memory, but a use after free is noticed only while the freed block
    // is still held there.
    return "malloc_context_size=2:quarantine_size_mb=16";
}
extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments) {
    // Static, because the caller goes on using these pointers after the return.
    static std::vector<char*> all(*arguments, *arguments + *count);
    static char unweighted[] = "-entropic=0";
    // The option goes behind the program's name, which must stay first.
    all.insert(all.begin() + 1, unweighted);
    *count = static_cast<int>(all.size());
    // The list must end in null, which does not belong to the count and so is added after it is
    // taken.
    all.push_back(nullptr);
    *arguments = all.data();
    return 0;
}
