// What callers can ask and tell about a character piece. A null pointer or a deleted record is
// answered like a piece without the attribute; setting it then gives 1.
#pragma once

#include "segment/segment.h"

namespace nuv {

enum PieceClass : uint8_t {
    kClassNormal = 0,  // as long as a character
    kClassWide = 1,
    kClassNarrow = 2,
    kClassSmall = 3,
    kClassMark = 4,  // small, and set against the piece before it
    kClassVeryWide = 5,
    kClassJoined = 6,      // or final
    kClassFragment = 7,    // fits no character
    kClassHalfWidth = 11,  // in vertical writing
    kClassItalic = 12,
    kClassAlphabet = 13,
    kClassRubyCut = 101,  // its ruby has been cut off
    kClassRuby = 102,     // all ruby, and copied to the line of ruby
};

// CharArea::spacing, CharArea::pitch and LineArea::spacing_kind
enum PieceSpacing : uint8_t { kCloseToPrevious = 1, kFarFromPrevious = 2 };
enum PiecePitch : uint8_t { kBehindWideBlank = 2 };
enum LineSpacing : uint16_t { kSpaced = 1, kSolid = 2 };

inline bool is_piece(const CharArea* piece) {
    return piece && piece->kind == kSegPiece;
}
inline bool has_class(const CharArea* piece, PieceClass value) {
    return is_piece(piece) && piece->character_class == value;
}
inline int set_class(CharArea* piece, PieceClass value) {
    if (!is_piece(piece)) return 1;
    piece->character_class = value;
    return 0;
}

inline bool OCRSeg_IsMARK(const CharArea* piece) {
    return has_class(piece, kClassMark);
}
inline bool OCRSeg_IsSMALL(const CharArea* piece) {
    return has_class(piece, kClassSmall);
}
inline bool OCRSeg_IsALPHABET(const CharArea* piece) {
    return has_class(piece, kClassAlphabet);
}
inline bool OCRSeg_IsITALIC(const CharArea* piece) {
    return has_class(piece, kClassItalic);
}
inline bool OCRSeg_IsHinV(const CharArea* piece) {
    return has_class(piece, kClassHalfWidth);
}
inline int OCRSeg_SetALPHABET(CharArea* piece) {
    return set_class(piece, kClassAlphabet);
}
inline int OCRSeg_SetITALIC(CharArea* piece) {
    return set_class(piece, kClassItalic);
}
inline int OCRSeg_SetHinV(CharArea* piece) {
    return set_class(piece, kClassHalfWidth);
}

inline bool OCRSeg_IsBlank(const CharArea* piece) {
    return is_piece(piece) && piece->flag == 2;
}
inline int OCRSeg_GetCharSpace(const CharArea* piece) {
    return is_piece(piece) ? piece->gap : -32767;
}
inline int OCRSeg_GetNumFrom(const CharArea* piece) {
    return is_piece(piece) ? piece->num_from : -1;
}
inline int OCRSeg_GetNumTo(const CharArea* piece) {
    return is_piece(piece) ? piece->num_to : -1;
}
inline CharArea* OCRSeg_GetVoidChar(const CharArea* piece) {
    return is_piece(piece) ? piece->void_chain : nullptr;
}
inline int OCRSeg_GetItalicShift(const CharArea* piece) {
    return is_piece(piece) ? piece->italic_shift : 0;
}
inline int OCRSeg_SetItalicShift(CharArea* piece, int16_t value) {
    if (!is_piece(piece)) return 1;
    piece->italic_shift = value;
    return 0;
}

}  // namespace nuv
