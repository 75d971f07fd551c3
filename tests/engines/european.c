/* A recognition engine that really reads, though only the letters of letters.h.
 *
 * Rows without ink part the lines of a block, columns without ink its letters. A line may lack
 * letters that reach to the top or below the base line, so it is read for each case in turn, and
 * the case whose dots fit best tells how large a dot is and where the letters begin. */
#include <math.h>

#include "letters.h"
#include "record.h"

extern TestEngine test_engine;
TestEngine test_engine;

/* ---- Reading --------------------------------------------------------------------------------- */

enum { kSmallestLine = 5, kWidestLetter = 5 };

/* Rows of the drawings that the ink of a line fills. */
static const struct { int first, count; } kCases[] = {{0, 7}, {0, 9}, {2, 5}, {2, 7}};

typedef struct Line {
    const NuvEngineImage* image;
    int left, right, top, bottom; /* of its ink; right and bottom are behind it */
} Line;

static int black(const NuvEngineImage* image, int x, int y) {
    const uint8_t* row = (const uint8_t*)image->data + (int64_t)y * image->bytes_per_line;
    return row[x / 8] >> (7 - x % 8) & 1;
}

static int row_has_ink(const NuvEngineImage* image, int left, int right, int y) {
    for (int x = left; x < right; x++)
        if (black(image, x, y)) return 1;
    return 0;
}

static int column_has_ink(const Line* line, int x) {
    for (int y = line->top; y < line->bottom; y++)
        if (black(line->image, x, y)) return 1;
    return 0;
}

/* Top and height of the ink in the character's columns. */
static void find_height(const Line* line, Character* character) {
    int top = line->top, bottom = line->bottom;
    while (!row_has_ink(line->image, character->x, character->x + character->width, top))
        top++;
    while (!row_has_ink(line->image, character->x, character->x + character->width, bottom - 1))
        bottom--;
    character->y = top;
    character->height = bottom - top;
}

/* Dots that differ between a letter and the ink from left to right. */
static int difference(const Line* line, const Letter* letter, int left, int right, double dot,
                      int first_row) {
    int wrong = 0;
    for (int row = 0; row < kLetterRows; row++) {
        for (int column = 0; column < letter->width; column++) {
            const int x = left + (int)((column + 0.5) * (right - left) / letter->width);
            const int y = line->top + (int)floor((row - first_row + 0.5) * dot);
            const int ink = y >= line->top && y < line->bottom && black(line->image, x, y);
            wrong += ink != letter_dot(letter, row, column);
        }
    }
    return wrong;
}

/* Adds the line's letters to the text and returns the dots that differ. */
static int read_case(const Line* line, int first_row, int rows, Text* text) {
    const double dot = (double)(line->bottom - line->top) / rows;
    const int top = line->top - (int)(first_row * dot);
    const int capital = (int)(kCapitalRows * dot);
    const double points = capital / 0.72 * 72 / line->image->resolution;
    Character character = {.half_points = (unsigned)(2 * points + 0.5)};
    int wrong = 0, end = line->left;
    add_line(text);
    for (int left = line->left; left < line->right; left++) {
        if (!column_has_ink(line, left)) continue;
        int right = left;
        while (right < line->right && column_has_ink(line, right))
            right++;
        if (left - end > 2.5 * dot) {
            character.x = end;
            character.y = top;
            character.width = left - end;
            character.height = capital;
            character.code = ' ';
            add_character(text, character);
        }
        int best = kLetterRows * kWidestLetter;
        character.code = '?';
        Letter letter;
        for (int i = 0; (letter = letter_at(i)).name; i++) {
            if (fabs(letter.width - (right - left) / dot) > 0.7) continue;
            const int differs = difference(line, &letter, left, right, dot, first_row);
            if (differs >= best) continue;
            best = differs;
            character.code = (unsigned char)letter.name;
        }
        wrong += best;
        character.x = left;
        character.width = right - left;
        find_height(line, &character);
        add_character(text, character);
        left = end = right;
    }
    return wrong;
}

static void read_line(const Line* line, Text* text) {
    const int lines = text->lines, characters = text->characters;
    int best = 0, least = -1;
    for (int i = 0; i <= 4; i++) { /* the last time to stay */
        const int chosen = i < 4 ? i : best;
        text->lines = lines;
        text->characters = characters;
        const int wrong = read_case(line, kCases[chosen].first, kCases[chosen].count, text);
        if (least < 0 || wrong < least) {
            least = wrong;
            best = chosen;
        }
    }
}

static void read_block(const NuvEngineImage* image, const NuvBlockEdges* block, Text* text) {
    Line line = {image, block->left, block->right + 1, 0, 0};
    for (int y = block->top; y <= block->bottom; y++) {
        if (!row_has_ink(image, line.left, line.right, y)) continue;
        line.top = y;
        while (y <= block->bottom && row_has_ink(image, line.left, line.right, y))
            y++;
        line.bottom = y;
        if (line.bottom - line.top >= kSmallestLine) read_line(&line, text);
    }
}

/* ---- Entry points ---------------------------------------------------------------------------- */

int XOCR_Init(int reserved);
int XOCR_End(void);
int XOCR_SetControls(const NuvEuropeanControls* controls);
int XOCR_SetLanguage(uint32_t languages);
int XOCR_SetLanguageGroup(int group);
int XOCR_RecognizeAreaRawBitmap(const NuvEngineImage* image, const NuvBlockEdges* block,
                                NuvEuropeanOutput* output, int reserved);

int XOCR_Init(int reserved) {
    return reserved;
}
int XOCR_End(void) {
    return 0;
}
int XOCR_SetControls(const NuvEuropeanControls* controls) {
    return controls->value1 != 99.0 || controls->word[5] != 9005;
}
int XOCR_SetLanguage(uint32_t languages) {
    return languages == 0;
}
int XOCR_SetLanguageGroup(int group) {
    return group < 1;
}

int XOCR_RecognizeAreaRawBitmap(const NuvEngineImage* image, const NuvBlockEdges* block,
                                NuvEuropeanOutput* output, int reserved) {
    static Text text;
    (void)reserved;
    test_engine.blocks++;
    test_engine.image = *image;
    if (test_engine.answer) return test_engine.answer;
    begin_text(&text, (NuvBlockRect){block->left, block->top, block->right - block->left + 1,
                                     block->bottom - block->top + 1});
    read_block(image, block, &text);
    output->written =
        write_record(&text, output->position, output->capacity, test_engine.false_count);
    output->count = output->written > 0;
    output->written += (uint32_t)test_engine.false_size;
    return 0;
}

#ifdef PAGE_INTERFACE
int XOCR_InitImagePage(const NuvEngineImage* image);
int XOCR_NewRecognizeAreaRawBitmap(const NuvBlockEdges* block, NuvEuropeanOutput* output,
                                   int reserved);
int XOCR_EndImagePage(void);

static const NuvEngineImage* page;

int XOCR_InitImagePage(const NuvEngineImage* image) {
    page = image;
    return 0;
}
int XOCR_NewRecognizeAreaRawBitmap(const NuvBlockEdges* block, NuvEuropeanOutput* output,
                                   int reserved) {
    return XOCR_RecognizeAreaRawBitmap(page, block, output, reserved);
}
int XOCR_EndImagePage(void) {
    page = NULL;
    return 0;
}
#endif
