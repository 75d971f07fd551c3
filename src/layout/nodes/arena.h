// The layout engine's memory: two stacks in one buffer, and the way out when it runs full.
//
// Scratch memory grows up from the bottom, long-lived nodes grow down from the top; each is given
// back strictly in reverse order. While the arena is locked, small outline nodes grow above the
// scratch stack and are dropped all at once. Nothing of a run outlives its arena, so a failure at
// any depth just leaves: nrerror throws LayoutAbort, which only the engine's entry catches. No
// other code of the engine may catch everything, or be noexcept around calls that allocate.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// Codes of a given-up analysis.
enum AbortCode {
    kArenaUnusable = 2,
    kArenaFull = 3,
    kHeapOrder = 5,     // a node block released out of order
    kScratchOrder = 6,  // a scratch block released out of order
    kPageTooLarge = 9,
    kTooManyComponents = 12,
};
struct LayoutAbort {
    int code;
};
[[noreturn]] void nrerror(int code);

/// Lays the arena over a buffer (aligned to 8) and makes it current. A page map above `map_limit`
/// bytes counts as a full arena.
void bm_init(void* buffer, size_t size, size_t map_limit = SIZE_MAX);
/// Drops all blocks of the current arena, which stays laid. Harmless without one.
void bm_reset();
/// Drops everything. Harmless when there is no arena.
void bm_free_allmem();

void* bm_tmpmem_man(size_t size);
void* bm_ztmpmem_man(size_t size);
void bm_free_tmpmem(void* block, size_t size);
void* bm_mem_man(size_t size);
void* bm_zmem_man(size_t size);
void bm_free_pmem(void* block, size_t size);

uint16_t* bm_svector(int count, bool zero);
/// `rows` row pointers followed by the zeroed rows.
uint8_t** bm_cmatrix(int rows, int columns);
void bm_free_cmatrix(uint8_t** matrix, int rows, int columns);
RectBlock* bm_block_rect(int count = 1);
SectionBlock* bm_sectionblock(int count = 1);
/// Lines are built anew with each merge on a dense page: those of a dropped list are used again.
TextLine* bm_text_line();
void bm_drop_lines(List<TextLine> lines);
BlockTable* bm_block_table();
WhiteStream* bm_whitefortable(WhiteArea* white);

/// An outline node: a column and the next node of its list.
struct OutlineNode {
    OutlineNode* next;
    int16_t x;
};
void bm_ini_houtline();
OutlineNode* bm_h_outline();
void bm_quit_houtline();

/// Scratch table of 16-bit cells, not cleared.
int16_t** bm_row_table(int rows, int columns);
void bm_free_row_table(int16_t** table, int rows, int columns);

/// The reduced page map's rows, zeroed; remembered so that bm_free_rimg can release them.
uint8_t** bm_red_image(int rows, int columns);
void bm_free_rimg();

/// Zeroed nodes of any other kind, from the long-lived side.
template <class T>
T* bm_new(int count = 1) {
    return static_cast<T*>(bm_zmem_man(sizeof(T) * static_cast<size_t>(count)));
}

/// Scratch memory for `count` values, given back at the end of the scope. Scopes nest, so the order
/// is always right; while an abort unwinds, the arena is about to be dropped anyway.
template <class T>
class Scratch {
  public:
    explicit Scratch(int count, bool zero = true) : size_(sizeof(T) * static_cast<size_t>(count)) {
        data_ = static_cast<T*>(zero ? bm_ztmpmem_man(size_) : bm_tmpmem_man(size_));
    }
    ~Scratch();
    Scratch(const Scratch&) = delete;
    Scratch& operator=(const Scratch&) = delete;

    T* get() { return data_; }
    const T* get() const { return data_; }
    T& operator[](ptrdiff_t i) { return data_[i]; }
    operator T*() { return data_; }

  private:
    size_t size_;
    T* data_;
};

/// Gives the latest scratch block back without ever raising an error.
void release_scratch(void* block, size_t size) noexcept;

template <class T>
Scratch<T>::~Scratch() {
    release_scratch(data_, size_);
}

}  // namespace nuv::layout
