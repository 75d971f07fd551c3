// Prints the blocks of a page as the layout engine sees them, and draws them over the page.
//
//   layoutdump PAGE.pbm [--dpi N] [--table 1|2 | --mode HEX] [--stage components|blocks|final]
//              [--draw OUT.ppm] [--trace X,Y]
//
// components: the connected components, as traced. blocks: the classified tree before it is
// grouped to sections. final: the block list that the page road gets (the default). All in page
// pixels. In the picture a block's colour is its kind, its number its place in the reading order
// (in the earlier stages: its serial number). --trace tells which passes of sectioning changed the
// section at a point of the page, what it was after each, and what the block list has there. For a
// table at that point it also draws the grid after each step of its analysis.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iostream>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "common/daof.h"
#include "layout/block_selection.h"
#include "layout/block_words.h"
#include "layout/blocks/first_level.h"
#include "layout/layout.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"
#include "layout/sections/passes.h"
#include "layout/tables/grid/grid.h"
#include "layout/trace/map.h"
#include "layout/trace/trace.h"

using namespace nuv;

namespace {

// Picture::fill copies this struct straight into the pixels, so it must stay exactly three bytes
// in the order of a PPM file.
struct Colour {
    uint8_t r, g, b;
};
struct KindStyle {
    const char* name;
    Colour colour;
};

constexpr Colour kGreen{0, 150, 0}, kRed{220, 0, 0}, kBlue{0, 60, 230}, kOrange{240, 130, 0},
    kPurple{160, 0, 180}, kTeal{0, 160, 170}, kGray{130, 130, 130}, kPink{240, 80, 160};

// A kind here is a set of bits and the first test that matches wins, so the order of the tests is
// their rank: a block with both kUndetermined and kTable shows as undetermined. With none of these
// bits it is text.
KindStyle block_style(int kind) {
    using namespace layout;
    if (kind & kUndetermined) return {"undetermined", kPink};
    if (kind & kGround) return {"ground", kGray};
    if (kind & kFrame) return {"frame", kTeal};
    if (kind & kTable) return {"table", kTeal};
    if (kind & kHorizontalRule) return {"rule -", kPurple};
    if (kind & kVerticalRule) return {"rule |", kPurple};
    if (kind & kHalftone) return {"halftone", kOrange};
    if (kind & kPicture) return {"picture", kBlue};
    return {"text", kGreen};
}

// Unlike the kinds of the layout tree, the kind of a list entry is one value and not a set of
// bits, so a switch will do.
Colour entry_colour(int kind) {
    switch (kind) {
        case kBlockText:
            return kGreen;
        case kBlockTitle:
            return kRed;
        case kBlockCaption:
            return {120, 170, 0};
        case kBlockHalftone:
            return kOrange;
        case kBlockPicture:
            return kBlue;
        case kBlockTable:
            return kTeal;
        case kBlockGround:
            return kGray;
        case kBlockGroup:
            return {90, 90, 60};
        default:
            return kPurple;  // rules
    }
}

// ---- the page

struct Page {
    // One bit a pixel, 1 for black, with the leftmost pixel in the highest bit; rows are padded to
    // whole bytes. Pixel x = 10 is in byte 1 of its row, at bit 7 - 2 = 5.
    int width = 0, height = 0, row_bytes = 0;
    std::vector<uint8_t> bits;

    bool black(int x, int y) const { return bits[y * row_bytes + x / 8] >> (7 - x % 8) & 1; }
};

// Ends the program, so callers go on as if the condition they tested can't hold.
[[noreturn]] void fail(const std::string& message) {
    std::cerr << "layoutdump: " << message << "\n";
    std::exit(1);
}

// Comment lines may stand before any number. Where no number can be read the result is 0, which
// the range checks in read_page refuse.
int header_number(std::istream& in) {
    while (in >> std::ws && in.peek() == '#')
        in.ignore(1 << 20, '\n');
    int n = 0;
    in >> n;
    return n;
}

/// Reads a PBM, PGM or PPM file; darker than half is black.
Page read_page(const std::string& path) {
    std::ifstream in(path, std::ios::binary);
    std::string magic(2, ' ');
    in.read(magic.data(), 2);
    if (magic != "P4" && magic != "P5" && magic != "P6") fail(path + ": no binary PNM file");
    Page page;
    page.width = header_number(in);
    page.height = header_number(in);
    // With sides up to 65536 a row has at most 8192 bytes, so the int product y * row_bytes in
    // Page::black stays below 2^30.
    constexpr int kLongest = 1 << 16;
    if (page.width < 1 || page.height < 1 || page.width > kLongest || page.height > kLongest)
        fail(path + ": odd size");
    // A PBM header has no highest value; reading one would eat into the pixels.
    const int highest = magic == "P4" ? 1 : header_number(in);
    if (highest < 1 || highest > 255) fail(path + ": more than 8 bits a sample");
    // Exactly one white space ends the header. Skipping more would swallow pixel bytes that happen
    // to look like white space.
    in.ignore(1);

    page.row_bytes = (page.width + 7) / 8;
    page.bits.resize(static_cast<size_t>(page.row_bytes) * page.height);
    if (magic == "P4") {
        // The file's rows are laid out just as `bits` is, so they are read without conversion.
        in.read(reinterpret_cast<char*>(page.bits.data()),
                static_cast<std::streamsize>(page.bits.size()));
    } else {
        const int samples = magic == "P5" ? 1 : 3;
        std::vector<uint8_t> row(static_cast<size_t>(page.width) * samples);
        for (int y = 0; y < page.height; y++) {
            in.read(reinterpret_cast<char*>(row.data()), static_cast<std::streamsize>(row.size()));
            for (int x = 0; x < page.width; x++) {
                int sum = 0;
                for (int i = 0; i < samples; i++)
                    sum += row[x * samples + i];
                // Compares the mean of the samples with half of the highest value, without
                // dividing. For a PPM with highest value 255 the limit is 765: a sum of 382 gives
                // 764 and is black, 383 gives 766 and is white. The bits start as 0, so only black
                // ones need setting.
                if (2 * sum < highest * samples)
                    page.bits[y * page.row_bytes + x / 8] |= 0x80 >> x % 8;
            }
        }
    }
    // One test serves all reads above, since a stream that failed once stays failed.
    if (!in) fail(path + ": ends early");
    return page;
}

// ---- the picture

class Picture {
  public:
    explicit Picture(const Page& page)
        : width_(page.width), height_(page.height), pixels_(size_t{3} * page.width * page.height) {
        constexpr uint8_t kInk = 150;
        // Ink becomes a middle gray, so that coloured frames stay visible where they cross it. The
        // three samples are equal, so one memset sets a pixel.
        for (int y = 0; y < height_; y++)
            for (int x = 0; x < width_; x++)
                std::memset(&pixels_[index(x, y)], page.black(x, y) ? kInk : 255, 3);
        // Lines grow with the page: 1 pixel thick below a width of 1800, 2 pixels for a page 2550
        // wide.
        pen_ = std::max(1, width_ / 900);
    }

    // The corners are inclusive, and the frame lies wholly outside them, so it never covers the
    // block's own edge pixels. The top and bottom bars also take in the four corners.
    void frame(int x0, int y0, int x1, int y1, Colour c) {
        fill(x0 - pen_, y0 - pen_, x1 + pen_, y0 - 1, c);
        fill(x0 - pen_, y1 + 1, x1 + pen_, y1 + pen_, c);
        fill(x0 - pen_, y0, x0 - 1, y1, c);
        fill(x1 + 1, y0, x1 + pen_, y1, c);
    }

    /// White digits on a patch of the block's colour.
    void number(int x, int y, int n, Colour c) {
        // Rows of 3 pixels, from the top, for 0 to 9.
        static constexpr uint8_t kRows[10][5] = {
            {7, 5, 5, 5, 7}, {2, 6, 2, 2, 7}, {7, 1, 7, 4, 7}, {7, 1, 7, 1, 7}, {5, 5, 7, 1, 1},
            {7, 4, 7, 1, 7}, {7, 4, 7, 5, 7}, {7, 1, 2, 2, 2}, {7, 5, 7, 5, 7}, {7, 5, 7, 1, 7}};
        // A digit is 3 by 5 dots and takes 4 dots of width with its gap; one dot of margin goes
        // around all. With a pen of 2 a dot is 4 pixels, so "12" gets a patch of (4 * 2 + 1) * 4 =
        // 36 by 28 pixels. `n` must not be negative, as a minus sign has no entry in kRows.
        const int dot = 2 * pen_;
        const std::string digits = std::to_string(n);
        fill(x, y, x + (4 * static_cast<int>(digits.size()) + 1) * dot - 1, y + 7 * dot - 1, c);
        for (char digit : digits) {
            // `i` runs over the 15 dots row by row: i / 3 is the row, i % 3 the column, and bit 2
            // of a row is its left dot.
            for (int i = 0; i < 15; i++)
                if (kRows[digit - '0'][i / 3] >> (2 - i % 3) & 1) {
                    const int left = x + (i % 3 + 1) * dot, top = y + (i / 3 + 1) * dot;
                    fill(left, top, left + dot - 1, top + dot - 1, {255, 255, 255});
                }
            x += 4 * dot;
        }
    }

    void write(const std::string& path) const {
        std::ofstream out(path, std::ios::binary);
        out << "P6\n" << width_ << " " << height_ << "\n255\n";
        out.write(reinterpret_cast<const char*>(pixels_.data()),
                  static_cast<std::streamsize>(pixels_.size()));
        if (!out) fail(path + ": can't be written");
    }

  private:
    size_t index(int x, int y) const { return 3 * (static_cast<size_t>(y) * width_ + x); }
    // Both corners are inclusive and are clipped to the picture, so frames and numbers may reach
    // over the edge of the page.
    void fill(int x0, int y0, int x1, int y1, Colour c) {
        for (int y = std::max(y0, 0); y <= std::min(y1, height_ - 1); y++)
            for (int x = std::max(x0, 0); x <= std::min(x1, width_ - 1); x++)
                std::memcpy(&pixels_[index(x, y)], &c, 3);
    }

    int width_, height_, pen_;
    std::vector<uint8_t> pixels_;
};

/// Prints the blocks and draws them, if a picture is wanted.
class Report {
  public:
    // Without a picture draw_block does nothing, so the stages can report in the same way whether
    // or not --draw was given.
    Report(const Page& page, bool draws) {
        if (draws) picture_.emplace(page);
    }

    void add(int depth, KindStyle style, int x, int y, int width, int height, int number,
             const std::string& more) {
        std::printf("%*s%-12s %5d %5d  %5d x %-5d %4d %s\n", 2 * depth, "", style.name, x, y, width,
                    height, number, more.c_str());
        draw_block(style.colour, x, y, width, height, number);
    }
    void draw_block(Colour colour, int x, int y, int width, int height, int number) {
        if (!picture_) return;
        // The frame wants inclusive corners, hence the - 1: a block at 10 of width 5 ends at 14.
        picture_->frame(x, y, x + width - 1, y + height - 1, colour);
        // Labels are only collected here, because a frame drawn later could cover them. A number
        // of 0 or less gets none.
        if (number > 0) labels_.push_back({x, y, number, colour});
    }
    /// Numbers go on top of all frames, so they are drawn last.
    void draw(const std::string& path) {
        // There must be a picture. main calls this only when --draw was given, the same condition
        // that made the constructor create one.
        for (const Label& label : labels_)
            picture_->number(label.x, label.y, label.number, label.colour);
        picture_->write(path);
    }

  private:
    struct Label {
        int x, y, number;
        Colour colour;
    };
    std::optional<Picture> picture_;
    std::vector<Label> labels_;
};

// ---- the stages

void report_blocks(const layout::RectBlock* head, int depth, Report& report) {
    // Goes through the siblings by `next` and prints each block before its children, which are
    // indented one step further: first those in the text list, then the others.
    for (const layout::RectBlock* b = head; b != nullptr; b = b->next) {
        // bs_erect_conversion changes its argument from map units to page pixels in place, so it
        // gets a copy and the tree keeps its own coordinates.
        layout::ErectRect rect = *b;
        layout::bs_erect_conversion(rect);
        char more[120];
        std::snprintf(more, sizeof more, "kind %04x flags %04x ground %d whites %d density %d/%d",
                      b->kind, b->flags, b->ground_no, b->white_count, b->density, b->box_density);
        report.add(depth, block_style(b->kind), rect.x0, rect.y0, rect.width, rect.height,
                   b->serial, more);
        report_blocks(b->text_head, depth + 1, report);
        report_blocks(b->nt_head, depth + 1, report);
    }
}

// Traces the whole reduced image under one root block and leaves the components in the root's
// lists. It reads layout::settings, so open_page must have run. The trace tables are needed only
// during the search and are freed at once.
const layout::RectBlock* find_components() {
    layout::RectBlock* root = layout::bm_block_rect();
    root->width = static_cast<int16_t>(layout::settings.IMAGE_WIDTH);
    root->height = static_cast<int16_t>(layout::settings.IMAGE_HEIGHT);
    const layout::TraceTables tables = layout::new_trace_tables();
    layout::block_in_range(layout::settings.reduce_image.rows, root, tables);
    layout::free_trace_tables(tables);
    return root;
}

void dump_early_stage(const TBM& image, bool components, uint32_t spec_mode, Report& report) {
    const size_t size = size_t{2} * nuvBS_defaultmemsize();
    // Twice the default size is handed over as work memory, while map_limit stays at the default
    // size.
    const ByteBlock memory = new_bytes(size);
    layout::PageTask task{};
    task.image = {pixels(image), image.bytes_per_line, image.width,
                  image.height,  image.x_res,          kKindBilevel};
    task.area = {0, 0, image.width, image.height};
    task.document_type = 2;
    task.column_style = 2;
    task.spec_mode = spec_mode;
    // The task gets a bare pointer. `memory` stays the owner and lives until the function returns,
    // which is after the tree is printed and bm_free_allmem is done.
    task.memory = memory.get();
    task.memory_size = size;
    task.map_limit = nuvBS_defaultmemsize();
    try {
        layout::open_page(task);
        const layout::ReducedMap& map = layout::settings.reduce_image;
        // Either way the result is a root whose two lists hold the blocks, so the printing below
        // is shared. The tree has to be printed before bm_free_allmem releases the nodes.
        const layout::RectBlock* root =
            components ? find_components()
                       : layout::block_circulate(map.rows, map.width, map.height);
        report_blocks(root->text_head, 0, report);
        report_blocks(root->nt_head, 0, report);
    } catch (const layout::LayoutAbort& abort) {
        fail("given up with code " + std::to_string(abort.code));
    }
    layout::bm_free_allmem();
}

// The observers that main installs are plain functions with no argument for our own data, so the
// point and the last description are kept in a global.
struct Trace {
    int x = -1, y = -1;  // page pixels
    std::string last;    // what the point's section was

    bool on() const { return x >= 0; }
    // The left and top edges belong to the rectangle, the far ones don't: from 5 with a width of
    // 10 it covers 5 to 14.
    bool within(int left, int top, int width, int height) const {
        return x >= left && x < left + width && y >= top && y < top + height;
    }
} trace;

/// With a point to trace, tells what became of it, and no other block.
void dump_block_list(const TBM& image, uint32_t spec_mode, Report& report) {
    std::vector<uint8_t> list(1 << 22);
    // The work memory is set as a number of 64 KB units, rounded down.
    constexpr int kUnit = 0x10000;
    NBS4b_setParameter(kWorkUnits, static_cast<int>(nuvBS_defaultmemsize() / kUnit));
    NBS4b_setParameter(kExplicitMode, static_cast<int32_t>(spec_mode));
    const RBM page = {pixels(image), image.bytes_per_line, image.width,
                      image.height,  image.x_res,          kKindBilevel};
    if (NBS4b_doBlockSelection(page, nullptr, list.data(), static_cast<uint32_t>(list.size())) !=
        kLayoutWritten)
        fail("no block list");
    // The observers print while the block selection runs, so the history of the point is already
    // out when this heading comes.
    if (trace.on()) std::puts("in the block list:");
    for (uint32_t i = 0; i < daof_entry_count(list.data()); i++) {
        // The entry holds 16-bit fields: x and y at bytes 2 and 4, width and height at 6 and 8,
        // and at 12 the number that is drawn.
        const uint8_t* e = daof_entry(list.data(), i);
        const int x = get_u16(e + 2), y = get_u16(e + 4);
        const int width = get_u16(e + 6), height = get_u16(e + 8);
        // The trace point limits only what is printed; every entry is still drawn.
        if (!trace.on() || trace.within(x, y, width, height))
            std::puts(layout::entry_in_words(e).c_str());
        report.draw_block(entry_colour(entry_kind(e)), x, y, width, height, get_u16(e + 12));
    }
}

// ---- tracing

struct BitName {
    int bit;
    const char* name;
};
// Each name brings its own leading comma, so the result can be put after any text, and is empty
// when no bit matches.
std::string words(int bits, std::span<const BitName> names) {
    std::string text;
    for (const BitName& n : names)
        if (bits & n.bit) text += std::string(", ") + n.name;
    return text;
}

// `page` is the section's rectangle in page pixels, worked out by the caller; the coordinates in
// `s` itself are still those of the map.
std::string describe(const layout::SectionBlock* s, const layout::ErectRect& page) {
    using namespace layout;
    static constexpr BitName kFlags[] = {{kWithinPicture, "within a picture"},
                                         {kNearPicture, "near a picture"},
                                         {kCaption, "caption"},
                                         {kCaptionBefore, "caption before its picture"},
                                         {kStrokeSection, "a few strokes"},
                                         {kNoiseLike, "like noise"},
                                         {kDummyGroup, "group of pictures"}};
    static constexpr BitName kTags[] = {{kLarge, "large"},
                                        {kSmall, "small"},
                                        {kPoorText, "poor text"},
                                        {kLargeNearby, "large text nearby"},
                                        {kLoneBlock, "one undetermined block"},
                                        {kNothingOnIt, "nothing on it"},
                                        {kUnderTest, "under test"}};
    // These three are compared as whole values before the rest goes to block_style, which tests
    // single bits and has no name for them.
    const char* kind = s->kind == kTitle       ? "title"
                       : s->kind == kNoise     ? "noise"
                       : s->kind == kCandidate ? "candidate"
                                               : block_style(s->kind).name;
    char text[200];
    std::snprintf(text, sizeof text, "%s %d %d  %d x %d, %s, %d lines", kind, page.x0, page.y0,
                  page.width, page.height,
                  s->dir == kHorizontal ? "horizontal"
                  : s->dir == kVertical ? "vertical"
                                        : "undecided",
                  count_nodes(s->line_head));
    // In tables made of frames the whole byte says so.
    return text + (s->sflags == kFrameTable ? ", table of frames" : words(s->sflags, kFlags)) +
           words(s->tags, kTags);
}

// The traced point is in page pixels, so the rectangle is converted before the test. `page` is
// filled in even when the result is false, and `map` is left as it was.
bool covers_point(const layout::ErectRect& map, layout::ErectRect& page) {
    page = map;
    layout::bs_erect_conversion(page);
    return trace.within(page.x0, page.y0, page.width, page.height);
}

/// All sections at the point, from the outside in.
void describe_at_point(const layout::SectionBlock* head, const std::string& indent,
                       std::string& out) {
    for (const layout::SectionBlock* s = head; s != nullptr; s = s->next) {
        layout::ErectRect page;
        // A section away from the point is skipped with everything in it, so the output is the
        // nest of sections around the point, two spaces deeper at each level.
        if (!covers_point(*s, page)) continue;
        out += indent + describe(s, page) + "\n";
        describe_at_point(s->text_head, indent + "  ", out);
        describe_at_point(s->nt_head, indent + "  ", out);
    }
}

// Called with the container a pass worked on. It describes what the container has at the point and
// prints only if that text differs from the last one. So a pass is also silent when it changed
// something that describe() doesn't show.
void report_change(const layout::PassNote& pass, const layout::SectionBlock* container) {
    layout::ErectRect page;
    if (!covers_point(*container, page)) return;
    std::string now;
    describe_at_point(container->text_head, "    ", now);
    describe_at_point(container->nt_head, "    ", now);
    if (now == trace.last) return;
    // An empty text gets here only after one that wasn't, so "nothing" means that the section at
    // the point has gone.
    std::printf("%d %s: %s\n%s", pass.place, pass.name, pass.what,
                now.empty() ? "    nothing\n" : now.c_str());
    trace.last = now;
}

// ---- tracing a table

/// Where the boundaries lie, in page pixels.
void print_boundaries(const char* name, const layout::BoundaryList& list) {
    std::printf("    %s at", name);
    for (int i = 0; i < list.count; i++) {
        // A boundary is a single coordinate, but the conversion takes rectangles. The position
        // therefore goes into all four edges, and the one that fits the direction is read back: x
        // for columns, y for rows.
        layout::ErectRect at{};
        at.x0 = at.x1 = at.y0 = at.y1 = list.pos[i];
        layout::bs_erect_conversion(at);
        std::printf(" %d", list.columns ? at.x0 : at.y0);
    }
    std::printf("\n");
}

/// Draws the grid, unless it looks as it did last time. `side` tells whether there is something at
/// the right side or at the bottom of a rectangle.
template <class Side>
void draw_grid(const char* name, std::string& last, const layout::CellMatrix& matrix, Side side) {
    // Cells count from 1. Row 0 and column 0 stand for the outside, so their bottom and right
    // sides are the table's top and left borders. One cell with all borders gives "+--+", "|  |"
    // and "+--+" under each other.
    std::string drawing;
    for (int row = 0; row <= matrix.nrows; row++) {
        std::string beside = "    ", below = "    ";
        for (int col = 0; col <= matrix.ncols; col++) {
            if (col > 0) beside += "  ", below += side(row, col, false) ? "--" : "  ";
            beside += side(row, col, true) ? '|' : ' ';
            below += '+';
        }
        // The line beside row 0 would lie above the table, so it is dropped. `side` has been asked
        // for it all the same and must accept row 0.
        if (row > 0) drawing += beside + "\n";
        drawing += below + "\n";
    }
    if (drawing != last) std::printf("  %s\n%s", name, drawing.c_str());
    last = drawing;
}

void report_grid(const char* step, const layout::TableFormContext& form) {
    layout::ErectRect page;
    if (!covers_point(*form.table, page)) return;
    std::printf("table %d %d  %d x %d, %s\n", page.x0, page.y0, page.width, page.height, step);
    const layout::CellMatrix& matrix = form.matrix;
    // Kept between calls, so that a step which leaves a drawing as it was prints only its heading.
    static std::string borders, parts;
    // Before the cell matrix exists there are only boundaries to show. Clearing both drawings here
    // makes the next grids print even if they look like those of an earlier table.
    if (matrix.elems == nullptr) {
        print_boundaries("columns", form.cols);
        print_boundaries("rows", form.rows);
        std::printf("    slant %d in 10000\n", form.rows.slant.slope);
        borders = parts = "";
        return;
    }
    draw_grid("ruled borders", borders, matrix, [&](int row, int col, bool right) {
        return layout::is_ruled(right ? matrix.vbd(row, col) : matrix.hbd(row, col));
    });
    // Gives nullptr outside the matrix, so an outer border appears wherever the cell inside it has
    // a part. Note that cblk_match takes the column before the row.
    const auto part_at = [&](int row, int col) -> const layout::RectBlock* {
        if (row < 1 || col < 1 || row > matrix.nrows || col > matrix.ncols) return nullptr;
        return layout::cblk_match(matrix.at(row, col).parts, col, row);
    };
    draw_grid("parts", parts, matrix, [&](int row, int col, bool right) {
        // The bool picks the neighbour: (row, col + 1) for the right side, (row + 1, col) for the
        // bottom. A line is drawn where the two parts differ, so cells that share a part, or both
        // have none, run together.
        return part_at(row, col) != part_at(row + !right, col + right);
    });
}

}  // namespace

int main(int argc, char** argv) {
    std::string path, stage = "final", picture;
    int dpi = 300;
    uint32_t spec_mode = 0;
    for (int i = 1; i < argc; i++) {
        const std::string word = argv[i];
        // Moves `i` on to the value, so that the loop doesn't take it for the page's path. Call it
        // once for each option.
        const auto value = [&] {
            if (i + 1 == argc) fail(word + " needs a value");
            return argv[++i];
        };
        if (word == "--dpi")
            dpi = std::atoi(value());
        else if (word == "--table") {
            // Words that aren't numbers count as 0, which leaves the mode at 0, and numbers above
            // 2 count as 2. --mode sets the same variable, so the later option wins.
            const uint32_t modes[] = {0, layout::kTableStages1, layout::kTableStages2};
            spec_mode = modes[std::clamp(std::atoi(value()), 0, 2)];
        } else if (word == "--mode")
            spec_mode = static_cast<uint32_t>(std::strtoul(value(), nullptr, 16));
        else if (word == "--stage")
            stage = value();
        else if (word == "--draw")
            picture = value();
        else if (word == "--trace") {
            // The observers are installed only together with a point, so runs without --trace
            // print no history.
            if (std::sscanf(value(), "%d,%d", &trace.x, &trace.y) != 2) fail("--trace X,Y");
            layout::pass_observer = report_change;
            layout::grid_observer = report_grid;
        } else
            path = word;
    }
    if (path.empty() || (stage != "components" && stage != "blocks" && stage != "final"))
        fail(
            "PAGE.pbm [--dpi N] [--table 1|2 | --mode HEX] [--stage components|blocks|final] "
            "[--draw OUT.ppm] "
            "[--trace X,Y]");

    // `image` points into these bits, so the page has to live as long as the layout runs.
    Page page = read_page(path);
    const TBM image{
        page.bits.data(), page.row_bytes, page.width, page.height, dpi, dpi, kTypeBilevel, 0,
        nullptr};
    // The picture copies the page here, before any stage runs, so it shows the pixels as they were
    // read.
    Report report(page, !picture.empty());
    if (stage == "final")
        dump_block_list(image, spec_mode, report);
    else
        dump_early_stage(image, stage == "components", spec_mode, report);
    if (!picture.empty()) report.draw(picture);
    return 0;
}
