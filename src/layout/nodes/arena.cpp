// The layout arena. See arena.h for its rules.
#include "layout/nodes/arena.h"

#include <cassert>
#include <exception>

namespace nuv::layout {
namespace {

// Must be a power of two, since sizes are rounded by masking. The buffer's start, its usable size
// and the scratch and node blocks are multiples of it, which keeps both stack ends aligned.
constexpr size_t kAlign = 8;
constexpr size_t kSmallest = 24;  // a buffer below this can't hold anything

// 13 becomes 16, while 16 and 0 stay as they are. Releasing rounds in the same way, so callers
// pass the size they asked for.
size_t rounded(size_t size) {
    return (size + kAlign - 1) & ~(kAlign - 1);
}

/// Positions in the current buffer. Always base <= stack_top <= lock (when locked) <= heap_bottom.
struct Arena {
    uint8_t *base = nullptr, *end = nullptr;
    uint8_t *stack_top = nullptr, *heap_bottom = nullptr;
    uint8_t* lock = nullptr;  // next free byte of the outline region; null when unlocked

    uint8_t* red_image = nullptr;  // scratch block of the reduced page map
    size_t red_image_size = 0;
    size_t red_image_limit = 0;

    // Lines to use again. They still occupy their place among the long-lived nodes, so dropping
    // them doesn't move heap_bottom.
    TextLine* dropped_lines = nullptr;  // linked through next

    // The lower end of the free space. Outline nodes lie above stack_top while the arena is
    // locked, so node blocks have to be checked against the lock instead.
    uint8_t* floor() const { return lock ? lock : stack_top; }
    size_t room() const { return static_cast<size_t>(heap_bottom - floor()); }
};
// The functions below share this one state, so a second bm_init replaces the arena before it.
// Until one is laid the pointers are null and there is no room, which turns a request for memory
// into kArenaFull.
Arena arena;

// Release recomputes the size from this, so it needs the same rows and columns as the allocation.
// With 8-byte pointers, 3 rows of 10 bytes take 3 * 18 = 54, rounded to 56.
size_t table_bytes(int rows, int columns, size_t cell) {
    return static_cast<size_t>(rows) * (sizeof(void*) + static_cast<size_t>(columns) * cell);
}

/// Points the row pointers at the start of a block to the rows behind them.
template <class Cell>
Cell** lay_rows(void* block, int rows, int columns) {
    // The cells begin right behind the last pointer and the rows follow each other without
    // padding. Table and cells are therefore one block, released through the table's address.
    Cell** table = static_cast<Cell**>(block);
    Cell* row = reinterpret_cast<Cell*>(table + rows);
    for (int i = 0; i < rows; i++, row += columns)
        table[i] = row;
    return table;
}

// Takes back only the topmost block, recognised by its end meeting stack_top; a wrong size fails
// as well. Under a lock it refuses, because the outline nodes begin at stack_top. Nothing changes
// on failure.
bool pop(void* block, size_t size) {
    uint8_t* start = static_cast<uint8_t*>(block);
    if (arena.lock || start < arena.base || start + rounded(size) != arena.stack_top) return false;
    arena.stack_top = start;
    return true;
}

}  // namespace

void nrerror(int code) {
    throw LayoutAbort{code};
}

void bm_init(void* buffer, size_t size, size_t map_limit) {
    // A size of 31 is cut to 24 and just passes; 23 is cut to 16 and fails. The test comes before
    // the arena is touched, so a refused buffer leaves the current one in place.
    size &= ~(kAlign - 1);
    if (buffer == nullptr || reinterpret_cast<uintptr_t>(buffer) % kAlign != 0 || size < kSmallest)
        nrerror(kArenaUnusable);
    arena = {};
    arena.base = arena.stack_top = static_cast<uint8_t*>(buffer);
    arena.end = arena.heap_bottom = arena.base + size;
    arena.red_image_limit = map_limit;
}

// Only the buffer's bounds and the map limit survive. The lock, the map and the dropped lines must
// go too, since they point into memory that is about to be handed out again.
void bm_reset() {
    Arena fresh;
    fresh.base = fresh.stack_top = arena.base;
    fresh.end = fresh.heap_bottom = arena.end;
    fresh.red_image_limit = arena.red_image_limit;
    arena = fresh;
}

// The buffer itself is not released; the arena merely forgets it.
void bm_free_allmem() {
    arena = {};
}

void* bm_tmpmem_man(size_t size) {
    size = rounded(size);
    // The lock is part of the test because a scratch block would be laid over the outline nodes.
    if (arena.lock || size > arena.room()) nrerror(kArenaFull);
    void* block = arena.stack_top;
    arena.stack_top += size;
    return block;
}

void* bm_ztmpmem_man(size_t size) {
    return std::memset(bm_tmpmem_man(size), 0, size);
}

void bm_free_tmpmem(void* block, size_t size) {
    if (!pop(block, size)) nrerror(kScratchOrder);
}

// Scratch calls this from its destructor, also during an abort, where a second exception would end
// the program. A block that can't be popped is simply left on the stack.
void release_scratch(void* block, size_t size) noexcept {
    [[maybe_unused]] const bool in_order = pop(block, size);
    // Only an abort leaves the stack out of order: other scratch above this block, or a locked
    // arena.
    assert(in_order || std::uncaught_exceptions() > 0);
}

// Works under a lock as well, since room() then measures from the outline nodes. The newest block
// always starts at heap_bottom, which is how bm_free_pmem recognises it.
void* bm_mem_man(size_t size) {
    size = rounded(size);
    if (size > arena.room()) nrerror(kArenaFull);
    return arena.heap_bottom -= size;
}

void* bm_zmem_man(size_t size) {
    return std::memset(bm_mem_man(size), 0, size);
}

void bm_free_pmem(void* block, size_t size) {
    if (block != arena.heap_bottom ||
        rounded(size) > static_cast<size_t>(arena.end - arena.heap_bottom))
        nrerror(kHeapOrder);
    arena.heap_bottom += rounded(size);
}

uint16_t* bm_svector(int count, bool zero) {
    const size_t size = static_cast<size_t>(count) * sizeof(uint16_t);
    return static_cast<uint16_t*>(zero ? bm_zmem_man(size) : bm_mem_man(size));
}

uint8_t** bm_cmatrix(int rows, int columns) {
    // Zeroing has to come first, as it covers the row pointers too.
    return lay_rows<uint8_t>(bm_zmem_man(table_bytes(rows, columns, 1)), rows, columns);
}
void bm_free_cmatrix(uint8_t** matrix, int rows, int columns) {
    bm_free_pmem(matrix, table_bytes(rows, columns, 1));
}

// A line used again is cleared, so callers can't tell it from a new one. Its link has to be read
// before that.
TextLine* bm_text_line() {
    TextLine* line = arena.dropped_lines;
    if (line == nullptr) return bm_new<TextLine>();
    arena.dropped_lines = line->next;
    *line = {};
    return line;
}
void bm_drop_lines(List<TextLine> lines) {
    if (lines.head == nullptr) return;
    // The whole list goes in front of the older dropped lines in one step, so its tail must really
    // be the last node.
    lines.tail->next = arena.dropped_lines;
    arena.dropped_lines = lines.head;
    lines.head = lines.tail = nullptr;
}

BlockTable* bm_block_table() {
    return bm_new<BlockTable>();
}

WhiteStream* bm_whitefortable(WhiteArea* white) {
    WhiteStream* stream = bm_new<WhiteStream>();
    stream->white = white;
    stream->state = 1;
    return stream;
}

// From here to bm_quit_houtline, scratch memory can be neither taken nor given back.
void bm_ini_houtline() {
    arena.lock = arena.stack_top;
}
void bm_quit_houtline() {
    // stack_top hasn't moved under the lock, so this alone drops the outline nodes. Pointers to
    // them are stale from now on.
    arena.lock = nullptr;
}

// Nodes are packed without rounding, and only `next` is set: x holds old bytes until the caller
// writes it.
OutlineNode* bm_h_outline() {
    if (!arena.lock || sizeof(OutlineNode) > arena.room()) nrerror(kArenaFull);
    OutlineNode* node = reinterpret_cast<OutlineNode*>(arena.lock);
    arena.lock += sizeof(OutlineNode);
    node->next = nullptr;
    return node;
}

int16_t** bm_row_table(int rows, int columns) {
    return lay_rows<int16_t>(bm_tmpmem_man(table_bytes(rows, columns, 2)), rows, columns);
}
void bm_free_row_table(int16_t** table, int rows, int columns) {
    bm_free_tmpmem(table, table_bytes(rows, columns, 2));
}

uint8_t** bm_red_image(int rows, int columns) {
    constexpr int kStatedPointer = 4;  // what a row adds to the stated limit
    // The limit counts 4 bytes a row whatever the real pointer size: 100 rows of 200 columns are
    // tested as 20400 bytes, but take 20800 with 8-byte pointers.
    if (static_cast<size_t>(rows) * static_cast<size_t>(columns + kStatedPointer) >
        arena.red_image_limit)
        nrerror(kArenaFull);
    arena.red_image_size = table_bytes(rows, columns, 1);
    arena.red_image = static_cast<uint8_t*>(bm_ztmpmem_man(arena.red_image_size));
    return lay_rows<uint8_t>(arena.red_image, rows, columns);
}
// Does nothing when no map is remembered, so it may be called twice. Otherwise the map must be the
// topmost scratch block, or the analysis is aborted.
void bm_free_rimg() {
    if (arena.red_image == nullptr) return;
    bm_free_tmpmem(arena.red_image, arena.red_image_size);
    arena.red_image = nullptr;
}

}  // namespace nuv::layout
