// Tracing the outline of a component or of a hole.
//
// The trace goes once around, leaves codes on the pixels it passes and collects where the rows'
// runs start and end. Back at its first pixel it stops, unless a branch that begins there has not
// been followed.
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

constexpr int kDown = 4;  // a trace begins as if it had come from above

void set_to_pixel(Rect& rect, int x, int y) {
    rect.x0 = rect.x1 = static_cast<int16_t>(x);
    rect.y0 = rect.y1 = static_cast<int16_t>(y);
}

void include_pixel(Rect& rect, int x, int y) {
    if (y > rect.y1)
        rect.y1 = static_cast<int16_t>(y);
    else if (y < rect.y0)
        rect.y0 = static_cast<int16_t>(y);  // the trace of a divided hole may begin anywhere on it
    if (x > rect.x1)
        rect.x1 = static_cast<int16_t>(x);
    else if (x < rect.x0)
        rect.x0 = static_cast<int16_t>(x);
}

/// Codes a pixel that the trace leaves. Where a run starts and ends in one pixel, passed twice, the
/// end stays: scans look for it.
void code_pixel(uint8_t& pixel, int code) {
    const uint8_t colour = pixel & 1;
    if (code == 0) {
        if (pixel == colour) pixel = kRunBoth | colour;
    } else if (code != kRunStart || pixel != (kRunEnd | colour)) {
        pixel = static_cast<uint8_t>(code | colour);
    }
}

void cross(uint8_t** map, int x, int y, int code, CrossingRow* crossings) {
    if (code != 0 && crossings != nullptr) add_y_list(x, y, code, crossings);
    code_pixel(map[y][x], code);
}

/// Position of the first black candidate. The last one is the way back.
int next_black(uint8_t** map, int d, int x, int y) {
    int k = 1;
    for (; k < search_map[d][0]; k++) {
        const Step step = around_center[search_map[d][k]];
        if (black(map[y + step.dy][x + step.dx])) break;
    }
    return k;
}

/// Goes around a component from its first pixel. Answers how many pixels the outline has.
uint32_t trace_component(uint8_t** map, int x, int y, Rect& box, CrossingRow* crossings) {
    set_to_pixel(box, x, y);
    cross(map, x, y, black(map[y][x + 1]) ? kRunStart : kRunBoth, crossings);

    uint32_t pixels = 1;
    int d = search_map[kDown][next_black(map, kDown, x, y)];
    int at_x = x + around_center[d].dx, at_y = y + around_center[d].dy;
    include_pixel(box, at_x, at_y);
    while (at_x != x || at_y != y || test_one_branch(map, x, y, d)) {
        const int k = next_black(map, d, at_x, at_y);
        cross(map, at_x, at_y, map_inf[d][k], crossings);
        d = search_map[d][k];
        at_x += around_center[d].dx;
        at_y += around_center[d].dy;
        include_pixel(box, at_x, at_y);
        pixels += map[at_y][at_x] == kBlack;
    }
    return pixels;
}

}  // namespace

TraceMemory::TraceMemory()
    : starts(2 * settings.IMAGE_WIDTH + 3, false), ends(2 * settings.IMAGE_WIDTH + 3, false) {
    bm_ini_houtline();
}

void search_one(uint8_t** map, int x, int y, RectBlock* block, const TraceTables& tables) {
    {
        TraceMemory memory;
        block->trace_x = static_cast<int16_t>(x);
        block->trace_y = static_cast<int16_t>(y);
        block->pixels += trace_component(map, x, y, *block, tables.crossings);
        block->set_size();
        put_outline_into_element(block, tables.crossings, memory.starts, memory.ends);
    }
    if (tables.long_runs != nullptr && block->width >= settings.PAIRT)
        pick_long_pair(block, tables.long_runs, map);
}

Rect search_cc_size(uint8_t** image, int x, int y) {
    Rect box;
    trace_component(image, x, y, box, nullptr);
    return box;
}

int search_zero(uint8_t** map, int x, int y, RectBlock* block, const TraceTables& tables) {
    constexpr int kFromLeft = 6;
    if (!test_zero_branch(map, x, y, kFromLeft)) {
        map[y][x] = kRunBoth;
        return 0;
    }
    TraceMemory memory;
    ErectRect box;
    set_to_pixel(box, x, y);
    cross(map, x, y, black(map[y][x + 1]) ? kRunBoth : kRunStart, tables.crossings);

    HoleStep at = right_most_zero(map, kDown, x, y);
    include_pixel(box, at.x, at.y);
    while (at.x != x || at.y != y || test_zero_branch(map, x, y, at.direction)) {
        const HoleStep next = right_most_zero(map, at.direction, at.x, at.y);
        cross(map, at.x, at.y, next.code, tables.crossings);
        at = next;
        include_pixel(box, at.x, at.y);
    }
    box.set_size();
    if (box.height <= settings.VSPOINTI || box.width <= settings.HSPOINTI) {
        clear_crossings(tables.crossings, box.y0, box.y1);
        return 0;
    }

    WhiteArea* white = bm_new<WhiteArea>();
    static_cast<ErectRect&>(*white) = box;
    save_rectangle(white, box);
    put_outline_into_element(white, tables.crossings, memory.starts, memory.ends);
    append_node(block->whites(), white);
    if (tables.long_runs != nullptr && white->width >= settings.PAIRT)
        pick_wlong_pair(white, tables.long_runs, map);
    return 1;
}

}  // namespace nuv::layout
