// Patterns: two ways to cut the same ink, side by side in the line, of which one is selected.
#include <algorithm>

#include "segment/adjust/adjust.h"
#include "segment/piece_edit.h"

namespace nuv {
namespace {

struct Pattern {
    int first, second;
    bool valid() const { return first > 0 && second > 0; }
};

Pattern pattern_of(const CharArea& piece) {
    return {static_cast<int>(piece.join_pattern >> 16),
            static_cast<int>(piece.join_pattern & 0xFFFF)};
}

/// Whether all of the pattern's pieces are still there: callers may have deleted some.
bool is_whole(CharArea* piece, const Pattern& pattern) {
    return pattern.valid() && nth_after(piece, pattern.first + pattern.second - 1);
}

/// Takes an alternative out of the line. When one piece is all that the other one has, the pieces
/// are kept as its parts.
void drop_alternative(CharArea* first, int count, CharArea* kept, int kept_count) {
    take_out(first, count);
    CharArea* deleted = first;
    if (kept_count == 1) {
        deleted = kept->void_chain;
        kept->void_chain = first;
    }
    while (deleted) {
        CharArea* next = deleted->next;
        OCRSeg_DeleteData(deleted);
        deleted = next;
    }
}

/// The other pieces of a selected alternative make no character of their own.
void mark_followers(CharArea* first, int count) {
    for (; count > 1; count--) {
        first = first->next;
        first->num_to = 0;
    }
}

/// One piece less in an alternative whose pieces all say that they make its characters together.
void correct_numbers(CharArea* first, int count, int characters) {
    CharArea* piece = first;
    for (int i = 0; i < count; i++, piece = piece->next)
        if (piece->num_from != count || piece->num_to != characters) return;
    for (piece = first; count > 0; count--, piece = piece->next)
        piece->num_from--;
}

}  // namespace

uint32_t setJoinPattern_withCheck(int first, int second) {
    if (std::min(first, second) < 1 || std::max(first, second) > 32767) return 0;
    return static_cast<uint32_t>(first) << 16 | static_cast<uint32_t>(second);
}

int OCRSeg_GetJoinPattern(const CharArea* piece, int* first, int* second) {
    if (!is_piece(piece) || !first || !second) return 1;
    const Pattern pattern = pattern_of(*piece);
    *first = pattern.first;
    *second = pattern.second;
    return 0;
}

int OCRSeg_CreateJoinPattern(CharArea* piece, int first, int second) {
    const uint32_t word = setJoinPattern_withCheck(first, second);
    if (!is_piece(piece) || word == 0 || !is_whole(piece, {first, second})) return 1;
    piece->join_pattern = word;
    return 0;
}

int OCRSeg_SelectPrimaryPattern(CharArea* piece) {
    if (!is_piece(piece)) return 1;
    const Pattern pattern = pattern_of(*piece);
    if (!is_whole(piece, pattern)) return 1;
    mark_followers(piece, pattern.first);
    drop_alternative(nth_after(piece, pattern.first), pattern.second, piece, pattern.first);
    piece->join_pattern = 0;
    return 0;
}

int OCRSeg_SelectSecondaryPattern(CharArea* piece) {
    if (!is_piece(piece)) return 1;
    const Pattern pattern = pattern_of(*piece);
    if (!is_whole(piece, pattern)) return 1;
    CharArea* second = nth_after(piece, pattern.first);
    mark_followers(second, pattern.second);
    drop_alternative(piece, pattern.first, second, pattern.second);
    return 0;
}

int OCRSeg_RemoveCharData(CharArea* piece) {
    if (!is_piece(piece)) return 1;
    // The piece that holds the nearest pattern, which may reach to this one.
    CharArea* holder = piece;
    int place = 0;
    while (holder && !pattern_of(*holder).valid()) {
        holder = as_piece(holder->back);
        place++;
    }
    const Pattern pattern = holder ? pattern_of(*holder) : Pattern{0, 0};
    if (!holder || place >= pattern.first + pattern.second) return OCRSeg_DeleteData(piece);
    if (!is_whole(holder, pattern)) return 1;

    const bool in_first = place < pattern.first;
    if ((in_first ? pattern.first : pattern.second) == 1) return 0;
    if (in_first) {
        correct_numbers(holder, pattern.first, pattern.second);
        CharArea* next_holder = holder == piece ? piece->next : holder;
        next_holder->join_pattern = setJoinPattern_withCheck(pattern.first - 1, pattern.second);
    } else {
        correct_numbers(nth_after(holder, pattern.first), pattern.second, pattern.first);
        holder->join_pattern = setJoinPattern_withCheck(pattern.first, pattern.second - 1);
    }
    return OCRSeg_DeleteData(piece);
}

}  // namespace nuv
