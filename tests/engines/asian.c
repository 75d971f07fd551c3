/* A recognition engine that finds the name of its language in every block, whatever stands there:
 * three characters across the block, or one below the other when it is asked for columns.
 *
 * Built once for each language, with its PREFIX of the entry points and the CODES of the three
 * characters. */
#include <stdio.h>

#include "record.h"

#define JOINED(prefix, name) prefix##name
#define WITH(prefix, name) JOINED(prefix, name)
#define ENTRY(name) WITH(PREFIX, name)

extern TestEngine test_engine;
TestEngine test_engine;

int ENTRY(dic_init_base)(void);
int ENTRY(dic_read_base)(const char* path);
int ENTRY(dic_term)(void);
int ENTRY(init)(const NuvPageImage* page);
int ENTRY(recognition)(const NuvBlockRect* block, NuvAsianOutput* output, int vertical, int flags,
                       int reserved);
int ENTRY(term)(void);

int ENTRY(dic_init_base)(void) {
    return 0;
}
int ENTRY(dic_read_base)(const char* path) {
    FILE* file = fopen(path, "rb");
    return file ? fclose(file) : -1;
}
int ENTRY(dic_term)(void) {
    return 0;
}
int ENTRY(init)(const NuvPageImage* page) {
    test_engine.image = (NuvEngineImage){page->data,   page->bytes_per_line, page->width,
                                         page->height, page->resolution,     1};
    return 0;
}
int ENTRY(term)(void) {
    return 0;
}

int ENTRY(recognition)(const NuvBlockRect* block, NuvAsianOutput* output, int vertical, int flags,
                       int reserved) {
    static const unsigned codes[] = {CODES};
    static Text text;
    (void)flags;
    (void)reserved;
    test_engine.blocks++;
    if (test_engine.answer) return test_engine.answer;
    begin_text(&text, *block);
    for (int i = 0; i < 3; i++) {
        const int width = vertical ? block->width : block->width / 3;
        const int height = vertical ? block->height / 3 : block->height;
        if (vertical || i == 0) add_line(&text);
        add_character(
            &text, (Character){block->x + (vertical ? 0 : i * width),
                               block->y + (vertical ? i * height : 0), width, height,
                               (unsigned)(2 * 72 * height / test_engine.image.resolution),
                               i == 0 && test_engine.code ? (unsigned)test_engine.code : codes[i]});
    }
    output->written =
        write_record(&text, output->position, output->capacity, test_engine.false_count);
    if (!output->written) return 31699;
    output->written += (uint32_t)test_engine.false_size;
    return 0;
}
