/* What a plug-in for libnuv must offer.
 *
 * The library lays out pages; plug-ins read their characters, tell which way up they lie, and may
 * correct business cards. A plug-in is a shared object whose SONAME is the bundle identifier given
 * below. The host makes it known by having it loaded before it opens an output: by linking it, or
 * by dlopen() from wherever it likes. The library never searches the disk for one; the plug-in
 * directory (NUVC_changepath) holds dictionaries only. To build one:
 *
 *     cc -shared -fPIC -Wl,-soname,Pelorix.Kestrin.xocr -o my_engine.so my_engine.c
 *
 * Entry points are looked up by name when an output is opened. All run on the thread of the host's
 * call, one at a time. Images are lent for the length of a call, or as said; an engine only reads
 * them.
 */
#ifndef NUV_ENGINE_H
#define NUV_ENGINE_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* A 1-bit page: eight pixels a byte, the first in the most significant bit, a set bit black. */
typedef struct NuvPageImage {
    void* data;
    int32_t bytes_per_line, width, height, resolution;
} NuvPageImage;

/* ---- Direction: which way up a page lies ----------------------------------------------------- */

/* clang-format off */
/* Asked for when an output is opened with automatic rotation.
 *
 *   bundle                          entry point                  languages of the mode
 *   Pelorix.Kestrin.dirfind20       OcrRecognizeDirection_J      Japanese
 *                                   OcrRecognizeDirection        Japanese with English
 *                                   OcrRecognizeDirection_E      English, other European languages
 *   Pelorix.Kestrin.dirfind20cn     OcrRecognizeDirection_CN     Simplified Chinese
 *   Pelorix.Kestrin.dirfind20ct     OcrRecognizeDirection_CT     Traditional Chinese
 *   Pelorix.Kestrin.dirfind20kr     OcrRecognizeDirection_KR     Korean
 *
 * While a table mode is on, the first three are looked up with "F_" before their name. */
/* clang-format on */

/* The page comes straightened, with its text blocks only. Answers 0 and the direction in degrees
 * that the page must be turned counterclockwise (0, 90, 180, 270), or 999 when it can't tell; 1 for
 * an image it refuses; 5 when it can't decide; anything else is a failure. */
typedef int (*NuvDirectionEntry)(const NuvPageImage* page, int32_t* direction);

/* ---- Recognition: the record an engine writes ------------------------------------------------ */

/* clang-format off */
/* Little-endian, at any address. Boxes are in pixels of the image that the engine was given.
 *
 *   Header       2 u16  number of lines
 *   24 bytes     6 u16  x, y, width, height of the block
 *               14 u16  candidates for each character, n, at least 1
 *
 *   Lines        0 u16  number of characters
 *   16 bytes     4 i16  East Asian text: white between its characters, in pixels; else 0
 *
 *   Characters   0 u16  x, y, width, height of the ink
 *   of all      12 u16  size of the type in half points
 *   lines       24      the candidates, 4 bytes each, the best first: 0 u16 character code in the
 *   24 + 4n             language's own set, 0 for none
 *
 * Codes, the first byte of two in the high half:
 *   Japanese               JIS X 0208 in its 7-bit form (0x2121 on)
 *   Simplified Chinese     GB 2312 in its 8-bit form (0xA1A1 on)
 *   Traditional Chinese    Big5 (0xA140 on)
 *   Korean                 KS C 5601 in its 8-bit form (0xA1A1 on)
 *   all four               ASCII, as single bytes or in full width
 *   European, by region    ISO 8859-1 (Western), -2 (Central), -4 (Baltic), -5 (Cyrillic), -7
 *                          (Greek), -9 (Turkish). They have no typographic quotes: give straight
 *                          ones. A code without a character is left out of texts.
 *
 * A space between words is a character, too, and its box fills the gap. Each East Asian character is
 * placed by its own box: an engine that knows only the box of a line must share it out among them.
 *
 * Always give the size: text is placed by it, and with 0 only half of the words are found where they
 * stand. It is the size of the type, as a typesetter names it, not the height of the ink. Other
 * bytes are the engine's own. A record that claims more than the bytes written counts as not
 * recognised.
 *
 * Blocks end where their ink ends. An engine that wants white around its text must add it: 16
 * pixels on each side make the difference for the cells of a table.
 *
 * Blocks may hold leaders and other rows of dots: an engine must tell them from text. */

/* ---- Asian engines --------------------------------------------------------------------------- */

/* Language              Bundle                    Prefix      Dictionary, in the plug-in directory
 * Japanese              Pelorix.Kestrin.ocrjpn    jocr_       basicj.ocr
 * Simplified Chinese    Pelorix.Kestrin.ocrchs    cn_ocr_     basiccn.ocr
 * Traditional Chinese   Pelorix.Kestrin.ocrcht    ct_ocr_     basicct.ocr
 * Korean                Pelorix.Kestrin.ocrkor    VXkr_ocr_   basickr.ocr
 *
 * Called in this order, each name with its prefix; 0 means done:
 *   at open    int dic_init_base(void)                 31602: out of memory
 *              int dic_read_base(const char *path)
 *   per page   int init(const NuvPageImage *page)      31602; 31699: output full. The image is
 *                                                      lent until term
 *              int recognition(...)                    for each text block, see below
 *              int term(void)
 *   at close   int dic_term(void) */
/* clang-format on */

typedef struct NuvBlockRect {
    int32_t x, y, width, height;
} NuvBlockRect;

typedef struct NuvAsianOutput {
    uint8_t* position; /* where the record goes */
    uint32_t written;  /* the engine counts its bytes here; 0 at the call */
    uint32_t capacity;
} NuvAsianOutput;

/* vertical: 1 for columns, 0 for lines. flags: 271 for Korean, 263 otherwise. Answers 0 when done.
 * A block of columns that turn out to hold single characters is asked for again as lines. */
typedef int (*NuvAsianRecognition)(const NuvBlockRect* block, NuvAsianOutput* output, int vertical,
                                   int flags, int reserved);

/* ---- The European engine: Pelorix.Kestrin.xocr ----------------------------------------------- */

/* clang-format off */
/* Called in this order; 0 means done:
 *   at open    int XOCR_SetLocationForSpellCheck(const char *folder)      "xocrdic/" in the plug-in
 *                                                                         directory
 *   per page   int XOCR_Init(int reserved)
 *              int XOCR_SetLanguageGroup(int group)
 *              int XOCR_SetLanguage(uint32_t languages)
 *              int XOCR_SetControls(const NuvEuropeanControls *controls)
 *              int XOCR_SwitchForSpellCheck(int on)
 *              int XOCR_InitImagePage(const NuvEngineImage *page)
 *              int XOCR_RecognizeAreaRawBitmap(...)                       for each text block, see
 *              or  XOCR_NewRecognizeAreaRawBitmap(...)                    below
 *              int XOCR_EndImagePage(void)
 *              int XOCR_End(void)
 *
 * The two for the spell check may be missing. So may the three of the page interface
 * (InitImagePage, NewRecognizeAreaRawBitmap, EndImagePage), which give the page once and then only
 * its blocks. An engine without them gets blocks over 2700 by 6000 pixels on an image of half or a
 * quarter of the size, and other blocks of a page over 6000 pixels high on an image that is just as
 * high as they are.
 *
 * The group is the region of nuv.h: 1 Western, 2 Central, 4 Baltic, 5 Cyrillic, 7 Greek, 9 Turkish.
 * In `languages` bits 0 and 1 (letters and digits that all share) are always set. Bit 31 is clear
 * when the text file being written also takes an East Asian language. All bits mean every language
 * of the group. The others:
 *
 *   bit   Western       Central      Baltic        Cyrillic   Greek   Turkish
 *     2   Italian       Polish       Estonian      Russian    Greek   Turkish
 *     3   Spanish       Czech        Latvian
 *     4   French        Hungarian    Lithuanian
 *     5   German        Slovak
 *     6   Danish        Croatian
 *     7   Swedish
 *     8   Norwegian
 *     9   Portuguese
 *    10   Finnish
 *    11   Icelandic
 *    12   Catalan
 *    13   Dutch
 *    14   Galician
 *    15   Basque; only asked of an engine with the page interface */
/* clang-format on */

typedef struct NuvEngineImage {
    void* data;
    int32_t bytes_per_line, width, height, resolution;
    uint32_t kind; /* 1 */
} NuvEngineImage;

typedef struct NuvBlockEdges {
    int32_t left, top, right, bottom; /* inclusive */
} NuvBlockEdges;

typedef struct NuvEuropeanOutput {
    uintptr_t engine; /* the engine's own */
    uint8_t* position;
    uint32_t capacity;
    uint32_t count;   /* out: records written: 1, or 0 when nothing was read */
    uint32_t written; /* out: bytes */
} NuvEuropeanOutput;

typedef struct NuvEuropeanControls {
    double value1, value2; /* 99.0, 90.0 */
    const char* text;      /* empty */
    uint32_t word[10];     /* 0, 4, 0, 0, 1, 9005, 0, 0, 0, 0 */
} NuvEuropeanControls;

typedef int (*NuvEuropeanRecognition)(const NuvEngineImage* image, const NuvBlockEdges* block,
                                      NuvEuropeanOutput* output, int reserved);

/* The same without the image, for an engine that was given the page. */
typedef int (*NuvEuropeanPageRecognition)(const NuvBlockEdges* block, NuvEuropeanOutput* output,
                                          int reserved);

/* ---- Business cards: Pelorix.Kestrin.cardfix ------------------------------------------------- */

/* clang-format off */
/* Corrects the layout and then the text of a card, in the library's analysis record (nuv.h). Its
 * table "cardfix.tbl" lies in the plug-in directory. Called for each card in this order; 0 means
 * done:
 *   int VXBco_MeishiCoreInit(const NuvCardInit *init, void **context)
 *   int VXBco_BSCorrect(void *context, void *record, uint32_t capacity)
 *   int VXBco_OCRCorrect(void *context, void *record, uint32_t capacity)
 *   int VXBco_MeishiCoreClose(void *context)
 * A record that a failing correction has touched is put back as it was. */
/* clang-format on */
typedef struct NuvCardInit {
    uint32_t reserved;
    const NuvEngineImage* page; /* lent until VXBco_MeishiCoreClose */
    uint32_t language;          /* 2 or 1 */
    const char* table;          /* path of the table file */
    const char* text;           /* empty */
    uint32_t word[9];           /* 0 */
} NuvCardInit;

#ifdef __cplusplus
}
#endif

#endif
