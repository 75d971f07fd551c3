// Code lengths by Huffman's method: the two rarest nodes are joined until one is left.
//
// Many trees are equally good, and which one comes out decides every byte after it. So the choice
// is settled: of equally frequent nodes the shallower goes first, and what is still equal is
// settled by the order of a plain binary heap. This is also zlib's way, and its output can be held
// against ours.
#include "compress/flate_tree.h"

#include <algorithm>

namespace nuv {
namespace {

constexpr int kMaxSymbols = 286;
constexpr int kMaxNodes = 2 * kMaxSymbols;

struct Node {
    uint32_t frequency;
    uint16_t parent;
    uint8_t depth;
};

class TreeBuilder {
  public:
    /// Returns the last symbol in use.
    int add_leaves(std::span<const uint32_t> frequencies) {
        int last = -1;
        for (int i = 0; i < static_cast<int>(frequencies.size()); ++i) {
            if (frequencies[i] == 0) continue;
            nodes_[i] = {frequencies[i], 0, 0};
            heap_[++heap_size_] = static_cast<uint16_t>(i);
            last = i;
        }
        while (heap_size_ < 2) {
            const int symbol = last < 2 ? ++last : 0;
            nodes_[symbol] = {1, 0, 0};
            heap_[++heap_size_] = static_cast<uint16_t>(symbol);
        }
        return last;
    }

    void join(int first_inner_node) {
        for (int i = heap_size_ / 2; i >= 1; --i)
            sift_down(i);
        int node = first_inner_node;
        do {
            const uint16_t rarest = heap_[1];
            heap_[1] = heap_[heap_size_--];
            sift_down(1);
            const uint16_t second = heap_[1];
            order_[joined_++] = rarest;
            order_[joined_++] = second;
            const Node &a = nodes_[rarest], &b = nodes_[second];
            nodes_[node] = {a.frequency + b.frequency, 0,
                            static_cast<uint8_t>(std::max(a.depth, b.depth) + 1)};
            nodes_[rarest].parent = nodes_[second].parent = static_cast<uint16_t>(node);
            heap_[1] = static_cast<uint16_t>(node++);
            sift_down(1);
        } while (heap_size_ >= 2);
        root_ = heap_[1];
    }

    /// Lengths of the leaves, the nodes up to `last_symbol`.
    void measure(int last_symbol, int max_length, std::span<uint8_t> lengths) {
        uint8_t level[kMaxNodes];
        int count[kMaxCodeLength + 2] = {};
        int too_long = 0;
        level[root_] = 0;
        for (int i = joined_ - 1; i >= 0; --i) {  // parents come before their children
            const int node = order_[i];
            int bits = level[nodes_[node].parent] + 1;
            if (bits > max_length) {
                bits = max_length;
                ++too_long;
            }
            level[node] = static_cast<uint8_t>(bits);
            if (node > last_symbol) continue;
            lengths[node] = static_cast<uint8_t>(bits);
            ++count[bits];
        }
        if (too_long > 0) shorten(last_symbol, max_length, too_long, count, lengths);
    }

  private:
    bool goes_first(uint16_t a, uint16_t b) const {
        const Node &x = nodes_[a], &y = nodes_[b];
        return x.frequency < y.frequency || (x.frequency == y.frequency && x.depth <= y.depth);
    }

    void sift_down(int at) {
        const uint16_t node = heap_[at];
        for (int child = 2 * at; child <= heap_size_; child = 2 * at) {
            if (child < heap_size_ && goes_first(heap_[child + 1], heap_[child])) ++child;
            if (goes_first(node, heap_[child])) break;
            heap_[at] = heap_[child];
            at = child;
        }
        heap_[at] = node;
    }

    /// Cutting codes to the greatest length made too many of them. A leaf from a level above takes
    /// one of the surplus beside it, one level down, until all fit; then the lengths are dealt out
    /// again, the longest to the rarest symbols.
    void shorten(int last_symbol, int max_length, int too_long, int* count,
                 std::span<uint8_t> lengths) const {
        do {
            int bits = max_length - 1;
            while (count[bits] == 0)
                --bits;
            --count[bits];
            count[bits + 1] += 2;
            --count[max_length];
            too_long -= 2;
        } while (too_long > 0);

        int next = 0;
        for (int bits = max_length; bits > 0; --bits) {
            for (int left = count[bits]; left > 0;) {
                const int node = order_[next++];
                if (node > last_symbol) continue;
                lengths[node] = static_cast<uint8_t>(bits);
                --left;
            }
        }
    }

    Node nodes_[kMaxNodes];
    uint16_t heap_[kMaxSymbols + 1];
    uint16_t order_[kMaxNodes];  // nodes as they were joined, the rarest first
    int heap_size_ = 0, joined_ = 0, root_ = 0;
};

}  // namespace

int assign_lengths(std::span<const uint32_t> frequencies, int max_length,
                   std::span<uint8_t> lengths) {
    std::ranges::fill(lengths, uint8_t{0});
    TreeBuilder tree;
    const int last = tree.add_leaves(frequencies);
    tree.join(static_cast<int>(frequencies.size()));
    tree.measure(last, max_length, lengths);
    return last;
}

}  // namespace nuv
