/* What the test engines share: the record of a read block, and what a test tells an engine. */
#ifndef NUV_TEST_RECORD_H
#define NUV_TEST_RECORD_H

#include <nuv_engine.h>
#include <string.h>

/* Every test engine exports one as "test_engine". */
typedef struct TestEngine {
    int32_t answer;      /* of its recognition, detection or correction: 0 when that works */
    int32_t false_count; /* added to the character count of each block's first line */
    int32_t false_size;  /* added to the bytes it says it wrote */
    int32_t code;      /* of the Asian engines\' first character, in place of their own; 0: none */
    int32_t direction; /* what the detector answers, unless 0 */
    int32_t blocks;    /* counts the blocks that it was asked for */
    NuvEngineImage image; /* what it was given last */
} TestEngine;

typedef struct Character {
    int x, y, width, height;
    unsigned half_points, code;
} Character;

enum { kMostLines = 200, kMostCharacters = 8000 };

typedef struct Text {
    NuvBlockRect block;
    int lines, characters;
    int length[kMostLines];
    Character character[kMostCharacters];
} Text;

static inline void begin_text(Text* text, NuvBlockRect block) {
    text->block = block;
    text->lines = text->characters = 0;
}
static inline void add_line(Text* text) {
    if (text->lines < kMostLines) text->length[text->lines++] = 0;
}
static inline void add_character(Text* text, Character character) {
    if (text->characters == kMostCharacters) return;
    text->character[text->characters++] = character;
    text->length[text->lines - 1]++;
}

static inline void put_number(uint8_t* at, unsigned number) {
    at[0] = (uint8_t)number;
    at[1] = (uint8_t)(number >> 8);
}
static inline void put_box(uint8_t* at, int x, int y, int width, int height) {
    put_number(at, (unsigned)x);
    put_number(at + 2, (unsigned)y);
    put_number(at + 4, (unsigned)width);
    put_number(at + 6, (unsigned)height);
}

/* Writes the record; its bytes, or 0 when there is no room. */
static inline uint32_t write_record(const Text* text, uint8_t* at, uint32_t capacity,
                                    int32_t false_count) {
    enum { kHeader = 24, kLine = 16, kCharacter = 28 };
    const uint32_t size = (uint32_t)(kHeader + kLine * text->lines + kCharacter * text->characters);
    if (size > capacity) return 0;
    memset(at, 0, size);
    put_number(at + 2, (unsigned)text->lines);
    put_box(at + 6, text->block.x, text->block.y, text->block.width, text->block.height);
    put_number(at + 14, 1);
    uint8_t* line = at + kHeader;
    for (int i = 0; i < text->lines; i++, line += kLine)
        put_number(line, (unsigned)(text->length[i] + (i == 0 ? false_count : 0)));
    for (const Character* c = text->character; c < text->character + text->characters; c++) {
        put_box(line, c->x, c->y, c->width, c->height);
        put_number(line + 12, c->half_points);
        put_number(line + 24, c->code);
        line += kCharacter;
    }
    return size;
}

#endif
