/* A direction detector for pages whose text stands in their upper half: it looks where most of the
 * ink is. */
#include <stdlib.h>

#include "record.h"

extern TestEngine test_engine;
TestEngine test_engine;

static int detect(const NuvPageImage* page, int32_t* direction) {
    test_engine.image = (NuvEngineImage){page->data,   page->bytes_per_line, page->width,
                                         page->height, page->resolution,     1};
    if (test_engine.answer) return test_engine.answer;
    if (test_engine.direction) {
        *direction = test_engine.direction;
        return 0;
    }

    /* Sums of the distances to the middle, in thousandths of the page's half. */
    int64_t right = 0, down = 0, ink = 0;
    for (int y = 0; y < page->height; y++) {
        const uint8_t* row = (const uint8_t*)page->data + (int64_t)y * page->bytes_per_line;
        for (int x = 0; x < page->width; x++) {
            if (!(row[x / 8] >> (7 - x % 8) & 1)) continue;
            ink++;
            right += 1000 * (2 * x - page->width) / page->width;
            down += 1000 * (2 * y - page->height) / page->height;
        }
    }
    if (llabs(right) + llabs(down) <= 100 * ink)
        *direction = 999;
    else if (llabs(down) > llabs(right))
        *direction = down < 0 ? 0 : 180;
    else
        *direction = right > 0 ? 90 : 270;
    return 0;
}

#define DETECTOR(name)                                       \
    int name(const NuvPageImage* page, int32_t* direction);  \
    int name(const NuvPageImage* page, int32_t* direction) { \
        return detect(page, direction);                      \
    }

DETECTOR(OcrRecognizeDirection)
DETECTOR(OcrRecognizeDirection_J)
DETECTOR(OcrRecognizeDirection_E)
