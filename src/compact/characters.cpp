// The tree lies over the character record and keeps no boxes of its own. A node that is taken out
// keeps its own links, so a walk that stands on it can go on.
#include "compact/characters.h"

#include <new>

#include "common/daof.h"
#include "compact/items.h"

namespace nuv {
namespace {

bool holds_text(const uint8_t* character) {
    return !(character[kCharacterFlags] & kCharacterIsNoText);
}

/// Appends a node to its parent's children, the last of which is `previous`.
OsegNode* chain(OsegNode* node, OsegNode* parent, OsegNode* previous, OsegNode::Type type,
                uint8_t* entry) {
    *node = {previous, nullptr, parent, nullptr, 0, entry, type};
    (previous ? previous->next : parent->first_child) = node;
    return node;
}

/// The line ends with the nearest character before this one that is still text.
void move_line_end(const OsegNode* last) {
    // When no text is left before it, no character gets the mark.
    for (const OsegNode* node = last->previous; node; node = node->previous) {
        if (!holds_text(node->entry)) continue;
        node->entry[kCharacterFlags] |= kCharacterEndsLine;
        return;
    }
}

}  // namespace

uint8_t* character_record(uint8_t* record, uint8_t* segments, const uint8_t* entry) {
    // Offset 0 means no segment record, as the buffer begins with its size word. The block then
    // falls back on its recognition item.
    if (segments && segment_offset(entry) != 0) return segments + segment_offset(entry);
    for (uint8_t* item = first_item(record, entry); item; item = next_item(record, item))
        if (item_kind(item) == kItemRecognition) return item_data(record, item);
    return nullptr;
}

std::unique_ptr<OsegObj> nuvosegMakeObj(uint8_t* record, uint8_t* segments, const uint8_t* entry,
                                        int* error) {
    *error = 0;
    uint8_t* text = record && entry ? character_record(record, segments, entry) : nullptr;
    const uint32_t characters = text ? recognition_character_count(text) : 0;
    // *error stays 0 here, which tells a block without characters from a lack of memory.
    if (characters == 0) return nullptr;

    const uint32_t lines = recognition_line_count(text);
    std::unique_ptr<OsegObj> tree(new (std::nothrow) OsegObj{});
    // Empty lines use no node: lines of 4, 0 and 6 characters get 1 + 3 + 10 = 14 nodes and fill
    // 13. The room suffices as long as the line lengths add up to no more than the character
    // count.
    if (tree) tree->nodes.reset(new (std::nothrow) OsegNode[1 + lines + characters]);
    if (!tree || !tree->nodes) {
        *error = kComposeNoMemory;
        return nullptr;
    }

    OsegNode* node = tree->root = tree->nodes.get();
    *node++ = {nullptr, nullptr, nullptr, nullptr, static_cast<int>(lines), text, OsegNode::kRoot};
    uint8_t* character = recognition_characters(text);
    const uint32_t size = recognition_character_size(text);
    OsegNode* line = nullptr;
    // The characters of all lines lie in one run, so `character` isn't set back between lines.
    for (uint32_t i = 0; i < lines; ++i) {
        uint8_t* line_entry = recognition_line(text, i);
        // An empty line gets no node, so each line node has a last character to carry the end
        // mark.
        if (line_length(line_entry) == 0) continue;
        line = chain(node++, tree->root, line, OsegNode::kLine, line_entry);
        line->children = line_length(line_entry);
        OsegNode* previous = nullptr;
        for (int n = line->children; n > 0; --n, character += size)
            previous = chain(node++, line, previous, OsegNode::kCharacter, character);
        previous->entry[kCharacterFlags] = kCharacterEndsLine;
    }
    return tree;
}

// Relies on nuvosegDeleteNode to lower a line's count; a line taken out is no longer linked and
// drops out with its characters.
int nuvosegCountChar(const OsegObj& tree) {
    int count = 0;
    for (const OsegNode* line = tree.root->first_child; line; line = line->next)
        count += line->children;
    return count;
}

// Expects a line or a character, not the root, whose children aren't characters. Take a node out
// only once, as each call lowers the parent's count.
void nuvosegDeleteNode(OsegNode* node) {
    if (node->type == OsegNode::kCharacter) {
        // Must come before the flags are overwritten, which drops the end mark. Taking out the
        // third of three text characters moves the mark to the second.
        if (node->entry[kCharacterFlags] & kCharacterEndsLine) move_line_end(node);
        node->entry[kCharacterFlags] = kCharacterIsNoText;
    } else {
        for (const OsegNode* child = node->first_child; child; child = child->next)
            child->entry[kCharacterFlags] = kCharacterIsNoText;
    }
    if (OsegNode* parent = node->parent) {
        --parent->children;
        if (parent->first_child == node) parent->first_child = node->next;
    }
    if (node->previous) node->previous->next = node->next;
    if (node->next) node->next->previous = node->previous;
}

}  // namespace nuv
