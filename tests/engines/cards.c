/* A card corrector: it makes the first text block a title, and the first letter of each recognised
 * text a star. When it is to fail it writes into the record first. */
#include "record.h"

extern TestEngine test_engine;
TestEngine test_engine;

/* The record has a 16-byte header with the number of entries at byte 4, then 48 bytes for each
   entry, with its kind at byte 10 and the offset of its recognised item at byte 24. */
enum { kHeader = 16, kEntry = 48, kText = 1, kTitle = 2 };

int VXBco_MeishiCoreInit(const NuvCardInit* init, void** context);
int VXBco_BSCorrect(void* context, void* record, uint32_t capacity);
int VXBco_OCRCorrect(void* context, void* record, uint32_t capacity);
int VXBco_MeishiCoreClose(void* context);

static unsigned number(const uint8_t* at) {
    return at[0] | (unsigned)at[1] << 8;
}
/* Puts the low half first: the bytes 34 12 01 00 give 0x1234 | 1 << 16, which is 0x11234. */
static unsigned offset(const uint8_t* at) {
    return number(at) | number(at + 2) << 16;
}

int VXBco_MeishiCoreInit(const NuvCardInit* init, void** context) {
    /* The context is the static test_engine itself, so closing has nothing to release. */
    test_engine.image = *init->page;
    *context = &test_engine;
    return 0;
}

int VXBco_BSCorrect(void* context, void* record, uint32_t capacity) {
    uint8_t* const bytes = record;
    (void)context;
    (void)capacity;
    for (unsigned i = 0; i < number(bytes + 4); i++) {
        uint8_t* const entry = bytes + kHeader + kEntry * i;
        if (number(entry + 10) != kText) continue;
        put_number(entry + 10, kTitle);
        break;
    }
    return test_engine.answer;
}

int VXBco_OCRCorrect(void* context, void* record, uint32_t capacity) {
    uint8_t* const bytes = record;
    (void)context;
    (void)capacity;
    for (unsigned i = 0; i < number(bytes + 4); i++) {
        const unsigned item = offset(bytes + kHeader + kEntry * i + 24);
        /* An offset of 0 means that the block has no item. */
        if (!item || offset(bytes + item) != 1) continue;
        uint8_t* const text = bytes + offset(bytes + item + 4);
        /* The first character follows 28 bytes and 16 for each line, and its code is at byte 24.
           With two lines that is byte 28 + 32 + 24 = 84. */
        put_number(text + 28 + 16 * number(text + 6) + 24, '*');
    }
    return test_engine.answer;
}

int VXBco_MeishiCoreClose(void* context) {
    (void)context;
    return 0;
}
