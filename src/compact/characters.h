// The characters of a text block while its colours are found: records of pieces that were cut
// without recognition, and the tree of lines and characters over a record.
//
// Segment records lie in a buffer of their own, whose first word is the used size; they have the
// layout of a recognition record (common/daof.h) without candidates. When a page is recognised
// first there is no such buffer, and the recognition records in the analysis record serve.
#pragma once

#include <cstdint>
#include <memory>

#include "common/image.h"

namespace nuv {

/// The block's character record: its segment record when there is a buffer and it has one, else its
/// first recognition item in the analysis record; null without either.
uint8_t* character_record(uint8_t* record, uint8_t* segments, const uint8_t* entry);

struct OsegNode {
    OsegNode *previous, *next, *parent, *first_child;
    int children;
    uint8_t* entry;  // line or character in the character record
    enum Type { kRoot, kCharacter, kLine } type;
};

struct OsegObj {
    std::unique_ptr<OsegNode[]> nodes;  // the root, then each line followed by its characters
    OsegNode* root;
};

/// Null when the block has no character, with *error 0, or no memory: -1010.
std::unique_ptr<OsegObj> nuvosegMakeObj(uint8_t* record, uint8_t* segments, const uint8_t* entry,
                                        int* error);
/// Characters still in the tree.
int nuvosegCountChar(const OsegObj& tree);
/// Takes a line or character out of the tree and marks what it held as no text in the record.
void nuvosegDeleteNode(OsegNode* node);

/// Cuts every text block of the page into pieces. Their records go into `segments`, or without such
/// a buffer into the analysis record. 0 or an error; records made before it stay.
int KZ_makeSegmentOF(uint8_t* record, uint32_t capacity, const RBM& page, uint8_t* segments,
                     uint32_t segments_size);
/// Forgets where the text blocks' segment records are.
void KZ_clearSegOffset(uint8_t* record);
/// Gives recognised characters the colour numbers of the pieces under them, then does the same.
void KZ_setSegColorToOCR(uint8_t* record, uint8_t* segments);

}  // namespace nuv
