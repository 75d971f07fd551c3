// The layout engine's memory with a heap block for every piece, and one for every row of a table.
// The sanitizer then sees what stays inside the one buffer of the real arena, whose place this
// takes: an overrun into the next node, a node used after it was given back.
//
// The room is counted as in the real arena, so that memory runs out at the same point.
#include <cstdlib>
#include <vector>

#include "layout/nodes/arena.h"

namespace nuv::layout {
namespace {

constexpr int kUncleared = 0xA5;  // memory that isn't asked for cleared holds old data

// For scratch and nodes, `size` is the rounded figure charged to the arena, while the block has
// exactly the length asked for, so that the sanitizer also sees a step into the padding. For a
// table, `block` holds the row pointers and `size` covers pointers and rows together.
struct Piece {
    void* block;
    size_t size;               // as counted
    std::vector<void*> parts;  // the rows of a table
};

void release(Piece& piece) {
    for (void* part : piece.parts)
        std::free(part);
    std::free(piece.block);
}
void release(std::vector<Piece>& pieces) {
    for (Piece& piece : pieces)
        release(piece);
    pieces.clear();
}

// Each list grows at its end. Scratch and nodes share `used`, the outline has its own count, and
// both counts together may not pass `size`. Clearing keeps `size` and `map_limit`, so the arena
// can be filled again; `bm_free_allmem` also sets the size to 0.
struct Arena {
    std::vector<Piece> scratch, nodes, outline;
    size_t size = 0, used = 0, outline_used = 0, map_limit = 0;
    bool locked = false;
    void* map = nullptr;
    size_t map_size = 0;

    void clear() {
        release(scratch);
        release(nodes);
        release(outline);
        used = outline_used = map_size = 0;
        locked = false;
        map = nullptr;
    }
};
Arena arena;

size_t rounded(size_t size) {
    return (size + 7) & ~size_t{7};
}

void* filled(size_t size, int value) {
    void* block = std::malloc(size);
    if (block == nullptr) std::abort();
    return std::memset(block, value, size);
}

void count(size_t size) {
    // The two counts never exceed the size, so this subtraction can't wrap, whereas adding a huge
    // request to them could.
    if (size > arena.size - arena.used - arena.outline_used) nrerror(kArenaFull);
    arena.used += size;
}

void* take(std::vector<Piece>& pieces, size_t size, int value) {
    if (&pieces == &arena.scratch && arena.locked) nrerror(kArenaFull);
    count(rounded(size));
    pieces.push_back({filled(size, value), rounded(size), {}});
    return pieces.back().block;
}

/// Gives back the latest pieces down to a block, which have this size together.
bool give_back(std::vector<Piece>& pieces, const void* block, size_t size) {
    // Adds up pieces from the latest until the size is reached. If it is overshot or the list runs
    // out, nothing is freed.
    size_t sum = 0, i = pieces.size();
    while (i > 0 && sum < rounded(size))
        sum += pieces[--i].size;
    if (sum != rounded(size)) return false;
    // No piece was counted, so the index below could point past the list.
    if (size == 0) return true;
    // Scratch is named by the earliest piece of the run, nodes by the latest. With scratch pieces
    // of 16 and 8 bytes, giving back 24 needs the block of the 16; for nodes it would be that of
    // the 8.
    const size_t start = &pieces == &arena.scratch ? i : pieces.size() - 1;
    if (pieces[start].block != block) return false;
    for (; pieces.size() > i; pieces.pop_back())
        release(pieces.back());
    arena.used -= sum;
    return true;
}

// With pointers of 8 bytes, 3 rows of 10 two-byte cells are 3 * (8 + 20) = 84, charged as 88. A
// table must be given back with the rows and columns it was taken with, as its size is worked out
// again from them.
size_t table_bytes(int rows, int columns, size_t cell) {
    return static_cast<size_t>(rows) * (sizeof(void*) + static_cast<size_t>(columns) * cell);
}

template <class Cell>
Cell** take_table(std::vector<Piece>& pieces, int rows, int columns, int value) {
    const size_t size = table_bytes(rows, columns, sizeof(Cell));
    if (&pieces == &arena.scratch && arena.locked) nrerror(kArenaFull);
    count(rounded(size));
    Piece piece{filled(static_cast<size_t>(rows) * sizeof(void*), 0), rounded(size), {}};
    Cell** table = static_cast<Cell**>(piece.block);
    for (int i = 0; i < rows; i++) {
        table[i] = static_cast<Cell*>(filled(static_cast<size_t>(columns) * sizeof(Cell), value));
        piece.parts.push_back(table[i]);
    }
    pieces.push_back(std::move(piece));
    return table;
}

}  // namespace

void nrerror(int code) {
    throw LayoutAbort{code};
}

void bm_init(void* buffer, size_t size, size_t map_limit) {
    if (buffer == nullptr || size < 24) nrerror(kArenaUnusable);
    arena.clear();
    arena.size = size & ~size_t{7};
    arena.map_limit = map_limit;
}
void bm_reset() {
    arena.clear();
}
void bm_free_allmem() {
    arena.clear();
    arena.size = 0;
}

void* bm_tmpmem_man(size_t size) {
    return take(arena.scratch, size, kUncleared);
}
void* bm_ztmpmem_man(size_t size) {
    return take(arena.scratch, size, 0);
}
void bm_free_tmpmem(void* block, size_t size) {
    if (arena.locked || !give_back(arena.scratch, block, size)) nrerror(kScratchOrder);
}
// Must not throw, so pieces that don't match are left where they are, as is everything while the
// arena is locked.
void release_scratch(void* block, size_t size) noexcept {
    if (!arena.locked) give_back(arena.scratch, block, size);
}
void* bm_mem_man(size_t size) {
    return take(arena.nodes, size, kUncleared);
}
void* bm_zmem_man(size_t size) {
    return take(arena.nodes, size, 0);
}
void bm_free_pmem(void* block, size_t size) {
    if (!give_back(arena.nodes, block, size)) nrerror(kHeapOrder);
}

uint16_t* bm_svector(int count, bool zero) {
    const size_t size = static_cast<size_t>(count) * sizeof(uint16_t);
    return static_cast<uint16_t*>(zero ? bm_zmem_man(size) : bm_mem_man(size));
}
uint8_t** bm_cmatrix(int rows, int columns) {
    return take_table<uint8_t>(arena.nodes, rows, columns, 0);
}
void bm_free_cmatrix(uint8_t** matrix, int rows, int columns) {
    bm_free_pmem(matrix, table_bytes(rows, columns, 1));
}

TextLine* bm_text_line() {
    return bm_new<TextLine>();
}
void bm_drop_lines(List<TextLine> lines) {
    // Nobody may read a dropped line any more.
    for (TextLine* line = lines.head; line != nullptr;) {
        TextLine* next = line->next;
        std::memset(static_cast<void*>(line), kUncleared, sizeof *line);
        line = next;
    }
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

void bm_ini_houtline() {
    // While the lock holds, scratch can be neither taken nor given back; nodes still can.
    arena.locked = true;
}
void bm_quit_houtline() {
    release(arena.outline);
    arena.outline_used = 0;
    arena.locked = false;
}
/// These are too many, and too small, for a heap block each.
OutlineNode* bm_h_outline() {
    constexpr size_t kSize = sizeof(OutlineNode), kTogether = 256;
    if (!arena.locked || kSize > arena.size - arena.used - arena.outline_used) nrerror(kArenaFull);
    // Nodes come from cleared blocks of 256. Counted from 0, node 255 is the last in its block;
    // for node 256 the place is 0 and a new block starts. The room is still charged one node at a
    // time.
    const size_t place = arena.outline_used / kSize % kTogether;
    if (place == 0) arena.outline.push_back({filled(kTogether * kSize, 0), kTogether * kSize, {}});
    arena.outline_used += kSize;
    return static_cast<OutlineNode*>(arena.outline.back().block) + place;
}

int16_t** bm_row_table(int rows, int columns) {
    return take_table<int16_t>(arena.scratch, rows, columns, kUncleared);
}
void bm_free_row_table(int16_t** table, int rows, int columns) {
    bm_free_tmpmem(table, table_bytes(rows, columns, 2));
}

uint8_t** bm_red_image(int rows, int columns) {
    // The limit counts 4 bytes for a row pointer whatever its real size: 100 rows of 50 columns
    // are 5400 here, but 5800 in `table_bytes` with pointers of 8 bytes.
    constexpr int kStatedPointer = 4;
    if (static_cast<size_t>(rows) * static_cast<size_t>(columns + kStatedPointer) > arena.map_limit)
        nrerror(kArenaFull);
    uint8_t** map = take_table<uint8_t>(arena.scratch, rows, columns, 0);
    arena.map_size = table_bytes(rows, columns, 1);
    arena.map = map;
    return map;
}
void bm_free_rimg() {
    if (arena.map == nullptr) return;
    // Works only if the scratch taken after the map has gone back already.
    bm_free_tmpmem(arena.map, arena.map_size);
    arena.map = nullptr;
}

}  // namespace nuv::layout
