/* What a plug-in for libnuv must offer.
 *
 * The library lays out pages; plug-ins read their characters, tell which way up they lie, and may
 * correct business cards. A plug-in is a shared object whose SONAME is the bundle identifier given
 * below. The host makes it known by having it loaded before it opens an output: by linking it, or
 * by dlopen() from wherever it likes. The library never searches the disk for one; the plug-in
 * directory (NUVC_changepath) holds dictionaries only.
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

/* ---- Direction: which way up a page lies
 *
 * Asked for when an output is opened with automatic rotation.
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

/* The page comes straightened, with its text blocks only. Answers 0 and the direction in degrees
 * that the page must be turned counterclockwise (0, 90, 180, 270), or 999 when it can't tell; 1 for
 * an image it refuses; 5 when it can't decide; anything else is a failure. */
typedef int (*NuvDirectionEntry)(const NuvPageImage* page, int32_t* direction);

/* ---- Recognition: the record an engine writes
 *
 * Little-endian, at any address. Boxes are in pixels of the image that the engine was given.
 *
 *   2   u16  lines
 *   6   u16  x, y, width, height of the block
 *   14  u16  candidates per character, n (at least 1)
 *   24       the lines, 16 bytes each: +0 u16 characters, +4 i16 spacing
 *   then     the characters of all lines, 24 + 4n bytes each: +0 u16 x, y, width, height,
 *            +12 u16 size in half points, +24 n candidates of 4 bytes, the best first, each
 *            beginning with a u16 character code (0: none)
 *
 * Codes are those of the language: JIS, GB 2312, Big5, KS C 5601, or the European code pages. Other
 * bytes are the engine's own. */

/* ---- Asian engines
 *
 *   language              bundle                    prefix      dictionary in the plug-in directory
 *   Japanese              Pelorix.Kestrin.ocrjpn    jocr_       basicj.ocr
 *   Simplified Chinese    Pelorix.Kestrin.ocrchs    cn_ocr_     basiccn.ocr
 *   Traditional Chinese   Pelorix.Kestrin.ocrcht    ct_ocr_     basicct.ocr
 *   Korean                Pelorix.Kestrin.ocrkor    VXkr_ocr_   basickr.ocr
 *
 * Called in this order, each name with its prefix:
 *   at open    int dic_init_base(void)                          0; 31602 out of memory
 *              int dic_read_base(const char *path)              0
 *   per page   int init(const NuvPageImage *page)               0; 31602; 31699 output full
 *              int recognition(...) for each text block, below
 *              int term(void)
 *   at close   int dic_term(void)                               0 */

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

/* ---- The European engine: Pelorix.Kestrin.xocr
 *
 *   per page   int XOCR_Init(int reserved)                      0
 *              int XOCR_SetLanguageGroup(int group)             0
 *              int XOCR_SetLanguage(uint32_t languages)         0
 *              int XOCR_SetControls(const NuvEuropeanControls *) 0
 *              int XOCR_SwitchForSpellCheck(int on)
 *              int XOCR_RecognizeAreaRawBitmap(...) for each text block, below
 *              int XOCR_End(void)
 *   at open    int XOCR_SetLocationForSpellCheck(const char *folder)
 *                                "xocrdic/" in the plug-in directory
 *
 * The two spell-check entry points are optional, together. So are these three, with which the page
 * is given once and the block calls come without it:
 *
 *              int XOCR_InitImagePage(const NuvEngineImage *page)   0
 *              int XOCR_NewRecognizeAreaRawBitmap(block, output, 1)
 *              int XOCR_EndImagePage(void)                          0
 *
 * An engine without them gets images of at most 2700 by 6000 pixels: larger pages come reduced. */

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
    uint32_t count;   /* out: results; 0 counts as not recognised */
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

/* ---- Business cards: Pelorix.Kestrin.cardfix
 *
 * Corrects the layout and then the text of a card, in the library's analysis record (nuv.h). Its
 * table "cardfix.tbl" lies in the plug-in directory. Called per card, in this order, each answering
 * 0:
 *
 *   int VXBco_MeishiCoreInit(const NuvCardInit *init, void **context)
 *   int VXBco_BSCorrect(void *context, void *record, uint32_t capacity)
 *   int VXBco_OCRCorrect(void *context, void *record, uint32_t capacity)
 *   int VXBco_MeishiCoreClose(void *context)
 *
 * A record that a failing correction has touched is put back as it was. */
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
