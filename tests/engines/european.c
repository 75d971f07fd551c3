/* A recognition engine that really reads, though only the letters of letters.h.
 *
 * Rows without ink part the lines of a block, columns without ink its words and letters. A word may
 * lack letters that reach to the top or below the base line, so it is read for each case in turn,
 * and the case whose dots fit best tells how large a dot is and where the letters begin. */
#include <math.h>

#include "letters.h"
#include "record.h"

extern TestEngine test_engine;
TestEngine test_engine;

/* ---- Reading --------------------------------------------------------------------------------- */

enum { kSmallestLine = 5, kWidestLetter = 5 };

/* Rows of the drawings that the ink of a word may fill. A comma is the one that reaches row 7. */
static const struct {
    int first, count;
} kCases[] = {{0, 7}, {0, 8}, {0, 9}, {2, 5}, {2, 6}, {2, 7}};
enum { kCaseCount = sizeof kCases / sizeof *kCases };

/* A rectangle of ink; right and bottom are behind it. */
typedef struct Ink {
    const NuvEngineImage* image;
    int left, right, top, bottom;
} Ink;

static int black(const NuvEngineImage* image, int x, int y) {
    const uint8_t* row = (const uint8_t*)image->data + (int64_t)y * image->bytes_per_line;
    return row[x / 8] >> (7 - x % 8) & 1;
}

static int row_has_ink(const Ink* ink, int y) {
    for (int x = ink->left; x < ink->right; x++)
        if (black(ink->image, x, y)) return 1;
    return 0;
}

static int column_has_ink(const Ink* ink, int x) {
    for (int y = ink->top; y < ink->bottom; y++)
        if (black(ink->image, x, y)) return 1;
    return 0;
}

static void fit_height(Ink* ink) {
    while (!row_has_ink(ink, ink->top))
        ink->top++;
    while (!row_has_ink(ink, ink->bottom - 1))
        ink->bottom--;
}

/* Whether most of five places around a point are black. */
static int has_dot(const Ink* ink, double x, double y, double around) {
    int count = 0;
    for (int i = 0; i < 5; i++) {
        const int px = (int)(x + (i == 1 ? -around : i == 2 ? around : 0));
        const int py = (int)floor(y + (i == 3 ? -around : i == 4 ? around : 0));
        count += py >= ink->top && py < ink->bottom && black(ink->image, px, py);
    }
    return count > 2;
}

/* Dots that differ between a letter and the ink, which begins in a given row of its drawing. */
static int difference(const Ink* ink, const Letter* letter, double dot, int first_row) {
    int wrong = 0;
    for (int row = 0; row < kLetterRows; row++) {
        for (int column = 0; column < letter->width; column++) {
            const double x = ink->left + (column + 0.5) * (ink->right - ink->left) / letter->width;
            const double y = ink->top + (row - first_row + 0.5) * dot;
            wrong += has_dot(ink, x, y, dot / 4) != letter_dot(letter, row, column);
        }
    }
    return wrong;
}

/* Adds the word's letters to the text and returns the dots that differ. */
static int read_case(const Ink* word, int first_row, int rows, Text* text) {
    const double dot = (double)(word->bottom - word->top) / rows;
    const double points = kCapitalRows * dot / 0.72 * 72 / word->image->resolution;
    int wrong = 0;
    for (int left = word->left; left < word->right; left++) {
        if (!column_has_ink(word, left)) continue;
        Ink ink = *word;
        ink.left = left;
        while (left < word->right && column_has_ink(word, left))
            left++;
        ink.right = left;

        int best = kLetterRows * kWidestLetter;
        unsigned code = '?';
        Letter letter;
        for (int i = 0; (letter = letter_at(i)).name; i++) {
            if (fabs(letter.width - (ink.right - ink.left) / dot) > 0.7) continue;
            const int differs = difference(&ink, &letter, dot, first_row);
            if (differs >= best) continue;
            best = differs;
            code = (unsigned char)letter.name;
        }
        wrong += best;
        fit_height(&ink);
        add_character(text, (Character){ink.left, ink.top, ink.right - ink.left,
                                        ink.bottom - ink.top, (unsigned)(2 * points + 0.5), code});
    }
    return wrong;
}

static void read_word(Ink word, Text* text) {
    const int characters = text->characters, length = text->length[text->lines - 1];
    int best = 0, least = -1;
    fit_height(&word);
    for (int i = 0; i <= kCaseCount; i++) { /* the last time to stay */
        const int chosen = i < kCaseCount ? i : best;
        text->characters = characters;
        text->length[text->lines - 1] = length;
        const int wrong = read_case(&word, kCases[chosen].first, kCases[chosen].count, text);
        if (least < 0 || wrong < least) {
            least = wrong;
            best = chosen;
        }
    }
}

/* A line is 5 to 9 dots high. Letters are one dot apart, words at least four. */
static void read_line(const Ink* line, Text* text) {
    const int height = line->bottom - line->top;
    Ink word = *line;
    int end = -1; /* of the ink so far; before the first word none */
    add_line(text);
    for (int x = line->left; x < line->right; x++) {
        if (!column_has_ink(line, x)) continue;
        if (end < 0) {
            word.left = x;
        } else if (x - end > height / 4) {
            word.right = end;
            read_word(word, text);
            add_character(text, (Character){end, line->top, x - end, height, 0, ' '});
            word.left = x;
        }
        end = x + 1;
    }
    word.right = end;
    read_word(word, text);
}

static void read_block(const NuvEngineImage* image, const NuvBlockEdges* block, Text* text) {
    Ink line = {image, block->left, block->right + 1, 0, 0};
    for (int y = block->top; y <= block->bottom; y++) {
        if (!row_has_ink(&line, y)) continue;
        line.top = y;
        while (y <= block->bottom && row_has_ink(&line, y))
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
