/* libnuv: scanned pages to searchable PDF, plain text and page container files.
 *
 * A host sets a mode, opens one output, hands in pages and closes the output:
 *
 *     NUVC_modeset(NUV_PAGE_IMAGE, NUV_LANG_ENGLISH);
 *     NUVC_open("letter.pdf");
 *     NUVC_make(&page, NULL);            once a page
 *     NUVC_close();
 *
 * The library has one setup for the whole process and no handles: make one call at a time, from one
 * thread at a time. Calls that return an int answer 0 for success, a negative error, or a positive
 * warning (enum NuvResult): a part of what was asked is missing, and the host can go on. A call
 * made at the wrong time answers NUV_ERR_STATE and changes nothing.
 *
 * The caller owns every record and buffer it passes in. Some pages are worked on in the caller's
 * own pixels: see "Pages" below before using an image again after a page call.
 *
 * Pixels: rows run top to bottom. 1-bit pixels start at the most significant bit, a set bit is
 * black. 4-bit pixels start at the high half. 24-bit pixels are three bytes: blue, green, red.
 */
#ifndef NUV_H
#define NUV_H

#include <stdint.h>

#if defined(__GNUC__)
#define NUV_API __attribute__((visibility("default")))
#else
#define NUV_API
#endif

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Result codes ---------------------------------------------------------------------------- */

enum NuvResult {
    NUV_OK = 0,

    /* Warnings. */
    NUV_SKEW_UNDECIDED = 101,  /* no skew could be measured */
    NUV_SKEW_NO_TEXT = 102,    /* too little text to measure a skew on, or a skew over 10 degrees;
                                  the direction was not looked for. *skew isn't 0 where an earlier
                                  measurement fits the little text: it can be corrected */
    NUV_DIR_UNDECIDED = 103,   /* no page direction could be found */
    NUV_WARN_LANGUAGE = 1001,  /* languages refused in part, or none for recognition */
    NUV_WARN_SUBOPTION = 1002, /* sub-option refused, nothing changed */
    NUV_WARN_NO_TEXT = 1003,   /* text output closed without a page; also: of a page stored as text
                                  alone, some blocks could not be read */

    NUV_ERR_FAILED = -1, /* also: no direction plug-in is loaded */
    NUV_ERR_DESKEW = -3,
    NUV_ERR_MEMORY = -100,
    NUV_ERR_BUFFER = -101,    /* the caller's buffer is too small */
    NUV_ERR_JPEG_READ = -102, /* JPEG file missing, damaged or of a kind that is not read; also:
                                 NUVF_spJPEGencode cannot write its file */
    NUV_ERR_JPEG_WRITE = -103,
    NUV_ERR_ARGUMENT = -104,    /* bad argument, or an image type that this call does not take */
    NUV_ERR_OCR = -105,         /* an East Asian recognition engine failed */
    NUV_ERR_OCR_WESTERN = -106, /* the European recognition engine did not start */
    NUV_ERR_FLATE = -107,
    NUV_ERR_MMR = -108,
    NUV_ERR_RESOLUTION = -109, /* x and y resolution differ */
    NUV_ERR_DIRECTION = -110,  /* the direction plug-in failed */
    NUV_ERR_READ = -111,       /* file cannot be read */
    NUV_ERR_OBJECTS = -112,    /* a container page with too many objects */
    NUV_ERR_NOT_BILEVEL = -113,
    NUV_ERR_NO_BLOCKS = -114,
    NUV_ERR_NOT_CONTAINER = -115, /* not a page container file, or a damaged one */

    NUV_ERR_CONTAINER = -1001, /* writing the page container failed */
    NUV_ERR_PAGE_MEMORY = -1002,
    NUV_ERR_PDF = -1003,         /* writing the PDF failed */
    NUV_ERR_DICTIONARY = -1004,  /* plug-in directory too long, or dictionary unreadable */
    NUV_ERR_UNSUPPORTED = -1005, /* this operation cannot take this image */
    NUV_ERR_STATE = -1006,       /* call not allowed now */
    NUV_ERR_TEXT = -1007,        /* writing the text failed */
    NUV_ERR_PLUGIN = -1008,      /* plug-in or one of its entry points missing */
    NUV_ERR_RESERVED = -1009,

    /* A writer's own codes. Page calls and closing put the output's code (-1001, -1003, -1007) in
     * their place unless NUV_OPT_WRITER_CODES is on. */
    NUV_ERR_W_ARGUMENT = -1901, /* bad argument, or no output attached */
    NUV_ERR_W_MEMORY = -1902,
    NUV_ERR_W_FILE = -1903, /* file cannot be created or written, disk full */
    NUV_ERR_W_FULL = -1904, /* the memory buffer is full */
    NUV_ERR_W_TOO_LONG = -1905,
    NUV_ERR_W_DATE = -1906,
    NUV_ERR_W_ORDER = -1907, /* call out of order */
    NUV_ERR_W_OBJECT = -1908,
    NUV_ERR_W_BYTE_ORDER = -1909, /* container written on a machine of the other byte order */
    NUV_ERR_W_PAGE = -1910,       /* bad page data */
    NUV_ERR_W_2GB = -1911,        /* the output would pass 2 GB */
    NUV_ERR_W_PDF_VERSION = -1913,
    NUV_ERR_W_PAGE_OBJECTS = -1914, /* too many objects on one page */
    NUV_ERR_W_EMPTY = -1915         /* closed without a page */
};

/* ---- Images and areas ------------------------------------------------------------------------ */

/* TBM.type */
enum NuvImageType {
    NUV_IMAGE_BILEVEL = 33,
    NUV_IMAGE_GRAY = 8,
    NUV_IMAGE_COLOUR = 136,
    NUV_IMAGE_PALETTE4 = 452,
    NUV_IMAGE_PALETTE8 = 456,
    NUV_IMAGE_RGB = 0x10088 /* 24 bits as red, green, blue: NUVF_spJPEGencode only */
};

/* An image of any type. */
typedef struct TBM {
    void* data; /* first byte of the top row */
    int32_t bytes_per_line, width, height;
    int32_t x_res, y_res;   /* dots per inch, 0 when unknown */
    uint32_t type;          /* enum NuvImageType */
    uint32_t palette_count; /* palette entries, 0 for the full 16 or 256 */
    void* palette;          /* 4 bytes an entry: blue, green, red, 0; null without a palette */
} TBM;

/* MakeImage.kind */
enum NuvKind { NUV_KIND_BILEVEL = 1, NUV_KIND_GRAY = 2, NUV_KIND_COLOUR = 3 };

/* An image with one resolution and no palette. */
typedef struct MakeImage {
    void* data;
    int32_t bytes_per_line, width, height;
    int32_t resolution; /* dots per inch, both axes */
    uint32_t kind;      /* enum NuvKind */
} MakeImage;

/* An image told by its bit count:
 *   1 bit    bilevel set, palette null
 *   4 bits   palette given, colour_count 0 to 16
 *   8 bits   palette given, colour_count 0 to 256; or gray: palette null, bilevel 0
 *   24 bits  colour */
typedef struct ExMakeImage {
    void* data;
    int32_t bytes_per_line, width, height;
    int32_t resolution; /* dots per inch, both axes */
    int32_t bit_count, colour_count;
    uint32_t bilevel;
    void* palette; /* as in TBM */
} ExMakeImage;

/* The part of a page to analyse; all four edges belong to it. */
typedef struct MakeArea {
    int32_t left, top, right, bottom;
} MakeArea;

typedef struct AreaRect {
    int32_t x, y, width, height;
} AreaRect;

/* ---- Mode: page type and languages ----------------------------------------------------------- */

/* What is stored of a page. Text output takes the text alone, whatever the type. */
enum NuvPageType {
    NUV_PAGE_IMAGE = 0,   /* the page image under invisible text */
    NUV_PAGE_TEXT = 1,    /* the text, no image */
    NUV_PAGE_COMPACT = 2, /* gray, colour: coloured text masks over a JPEG background */
    NUV_PAGE_LAYERS = 3,  /* gray, colour: a few page colours, each with its 1-bit mask */

    /* Compact pages of other proportions. NUV_PAGE_COMPACT halves the background's resolution and
     * groups text of one colour. */
    NUV_PAGE_COMPACT_FULL_BACKGROUND = 20, /* background at full resolution */
    NUV_PAGE_COMPACT_UNGROUPED = 21,       /* text of one colour not grouped */
    NUV_PAGE_COMPACT_HALVED = 22,          /* text colours taken at half resolution, too */

    /* NUV_PAGE_IMAGE, to be chosen before an output is opened. With Japanese, English or both and
     * no other language it then cannot be changed while the output is open, and allows no extra
     * text file. */
    NUV_PAGE_IMAGE_FIXED = 23
};

/* First language word. One of Japanese, Chinese and Korean, which English may join; or English and
 * further European languages of one region. 0: no recognition. English beside an East Asian
 * language needs the plug-ins of both. */
enum NuvLanguage {
    NUV_LANG_JAPANESE = 1 << 0,
    NUV_LANG_ENGLISH = 1 << 1,
    NUV_LANG_CHINESE = 1 << 2, /* Simplified, or Traditional with NUV_TRADITIONAL_CHINESE */
    NUV_LANG_KOREAN = 1 << 20,

    /* With NUV_REGION_WESTERN. */
    NUV_LANG_FRENCH = 1 << 3,
    NUV_LANG_GERMAN = 1 << 4,
    NUV_LANG_ITALIAN = 1 << 5,
    NUV_LANG_SPANISH = 1 << 6,
    NUV_LANG_PORTUGUESE = 1 << 7,
    NUV_LANG_DUTCH = 1 << 8,
    NUV_LANG_DANISH = 1 << 9,
    NUV_LANG_SWEDISH = 1 << 10,
    NUV_LANG_NORWEGIAN = 1 << 11,
    NUV_LANG_FINNISH = 1 << 12,
    NUV_LANG_ICELANDIC = 1 << 13,
    NUV_LANG_CATALAN = 1 << 14,
    NUV_LANG_GALICIAN = 1 << 15,
    NUV_LANG_BASQUE = 1 << 16,

    /* With NUV_REGION_CENTRAL. */
    NUV_LANG_POLISH = 1 << 3,
    NUV_LANG_CZECH = 1 << 4,
    NUV_LANG_HUNGARIAN = 1 << 5,
    NUV_LANG_SLOVAK = 1 << 6,
    NUV_LANG_CROATIAN = 1 << 7,

    /* With the region named beside them. */
    NUV_LANG_ESTONIAN = 1 << 3, /* NUV_REGION_BALTIC */
    NUV_LANG_LATVIAN = 1 << 4,
    NUV_LANG_LITHUANIAN = 1 << 5,
    NUV_LANG_RUSSIAN = 1 << 3, /* NUV_REGION_CYRILLIC */
    NUV_LANG_GREEK = 1 << 3,   /* NUV_REGION_GREEK */
    NUV_LANG_TURKISH = 1 << 13 /* NUV_REGION_TURKISH */
};

/* Second language word: the region of the European languages, and the Chinese script. */
enum NuvRegion {
    NUV_REGION_WESTERN = 0,
    NUV_REGION_CENTRAL = 1,
    NUV_REGION_BALTIC = 2,
    NUV_REGION_CYRILLIC = 3,
    NUV_REGION_GREEK = 4,
    NUV_REGION_TURKISH = 5,
    NUV_REGION_ALL = 128, /* added to one of the first four: all its languages at once */
    NUV_TRADITIONAL_CHINESE = 0x100
};

/* Sets page type and languages, and everything else but the plug-in directory to its default. The
 * first call a host makes; allowed at any time. An open output is closed first.
 * NUV_WARN_LANGUAGE: the languages do not go together; what can be used of them is set.
 * NUV_ERR_ARGUMENT: unknown page type; the mode is set with NUV_PAGE_IMAGE. */
NUV_API int NUVC_modeset(uint32_t type, uint32_t language);
NUV_API int NUVC_exmodeset(uint32_t type, uint32_t language, uint32_t language2);

/* Changes the page type for the pages that follow. */
NUV_API int NUVC_setNUVTYPE(uint32_t type);

/* id of NUVE_getinfo */
enum NuvInfo { NUV_INFO_PAGE_TYPE = 0, NUV_INFO_LANGUAGE = 1, NUV_INFO_LANGUAGE2 = 2 };

/* Writes the page type (0 to 3) or a language word, as the library keeps it, to *value. Bit 31 of
 * the first language word: no languages, or refused ones. */
NUV_API int NUVE_getinfo(int32_t id, uint32_t* value);

/* The directory of the plug-ins' dictionaries, at most 1023 characters, ending in '/'. The default
 * is "Frameworks/" beside the host program. */
NUV_API int NUVC_changepath(const char* directory);

/* ---- Sub-options ----------------------------------------------------------------------------- */

/* id of NUVC_submodeset, with its record. Where none is named it is a NuvSubValues: v0 and v1 are
 * value[0] and value[1], and size is 8 where v0 is used alone, 12 with v1. */
enum NuvSubOption {
    NUV_SUB_COMPRESSION = 0,      /* v0: enum NuvCompression bits for page images */
    NUV_SUB_FULL_BACKGROUND = 2,  /* v1: not 0: compact pages keep a full-size background */
    NUV_SUB_LAYER_LEVEL = 3,      /* v0: level of colour-layer pages, 1 to 11; 0 for the default */
    NUV_SUB_LAYOUT = 30,          /* v0: work memory of the analysis, 16 to 512 x 64 KB, 0 for
                                     what a page needs;
                                     v1: 1 or 2 also looks for tables without rules,
                                     in two ways */
    NUV_SUB_JPEG_QUALITY = 50,    /* v0: 1 to 100, for the current page type */
    NUV_SUB_SMOOTHING = 98,       /* v0: smooth corrected pages: bit 0 1-bit, 1 gray, 2 colour. All
                                     three by default. Text looks better for it, but dithered
                                     pictures on 1-bit pages are spoilt when they are straightened:
                                     leave bit 0 out for those */
    NUV_SUB_CLEANING = 99,        /* v0: before the analysis, bit 0 removes specks from 1-bit
                                     pages, bit 1 binarises a second time, block by block. Also
                                     sets bit 0 of NUV_SUB_SMOOTHING, to the opposite of bit 0
                                     here: set the smoothing afterwards */
    NUV_SUB_DIRECTORY_OF = 100,   /* NuvSubPath: the directory of this file, as NUVC_changepath */
    NUV_SUB_PDF = 150,            /* NuvSubPdf; PDF output only */
    NUV_SUB_EXTRA_TEXT_FILE = 151 /* NuvSubPath: the recognised text goes there as well,
                                     until the output is closed or a null path is set. A
                                     record of the wrong version or size also ends the open
                                     file. Whether it is whole is told there: closing answers
                                     NUV_ERR_TEXT, a null path NUV_WARN_SUBOPTION. No file
                                     can be this one and the output */
};

enum NuvCompression {
    NUV_COMPRESS_MMR = 1,   /* 1-bit pages */
    NUV_COMPRESS_FLATE = 2, /* what the other two do not take */
    NUV_COMPRESS_JPEG = 4   /* gray and colour pages */
};

typedef struct NuvSubValues {
    uint16_t version; /* 1 */
    uint16_t size;    /* 8 or 12, as the id asks */
    uint32_t value[3];
} NuvSubValues;

typedef struct NuvSubPath {
    uint16_t version; /* 1 */
    uint16_t size;    /* sizeof(NuvSubPath) */
    uint32_t unused;
    const char* path;
} NuvSubPath;

/* NuvSubPdf.control */
enum NuvPdfControl {
    NUV_PDF_PLAIN_TEXT = 0x01, /* each page also carries its text as a plain stream */
    NUV_PDF_HIDE_TOOLBAR = 0x02,
    NUV_PDF_HIDE_MENUBAR = 0x04,
    NUV_PDF_HIDE_WINDOW_UI = 0x08,
    NUV_PDF_RAW_TEXT = 0x10,    /* text streams not compressed */
    NUV_PDF_INCREMENTAL = 0x20, /* the file is complete after every page */
    NUV_PDF_NAME_IMAGES = 0x40, /* image objects carry a name */
    NUV_PDF_RAW_DRAWING = 0x80, /* drawing streams not compressed */
    NUV_PDF_PLAIN_JPEG = 0x100  /* JPEG data as they are, without Flate around them */
};

typedef struct NuvSubPdf {
    uint16_t version;               /* 1 */
    uint16_t size;                  /* sizeof(NuvSubPdf) */
    uint32_t control;               /* enum NuvPdfControl bits; 0 leaves them as they are */
    const char *creator, *producer; /* as in NUVC_PDFcreator */
} NuvSubPdf;

/* Sets one sub-option. It holds until the next mode set; NUV_SUB_PDF until the output is closed,
 * NUV_SUB_DIRECTORY_OF for good. Compact page types choose the size of their background anew, so
 * NUV_SUB_FULL_BACKGROUND comes after the page type.
 * NUV_WARN_SUBOPTION: unknown id, wrong version or size, or not allowed now. */
NUV_API int NUVC_submodeset(int32_t id, const void* record);

/* ---- Opening and closing an output ----------------------------------------------------------- */

enum NuvOption {
    NUV_OPT_OCR = 0x01,          /* recognise the text; needs a language and its plug-in */
    NUV_OPT_DESKEW = 0x02,       /* straighten each page */
    NUV_OPT_ROTATE = 0x04,       /* turn each page upright; needs the direction plug-in */
    NUV_OPT_WRITER_CODES = 0x08, /* pages and closing answer the writer's own codes; opening
                                    does so without this bit */
    NUV_OPT_TEXT_UTF8 = 0x20,    /* text files in UTF-8, else in the languages' native code page */
    NUV_OPT_TEXT_NO_BOM = 0x80   /* UTF-8 text without a byte-order mark */
};

enum NuvFocus {
    NUV_FOCUS_BINARISE = 1,   /* gray and colour pages become 1-bit before they are analysed */
    NUV_FOCUS_SECOND_PASS = 4 /* binarise a second time, unless NUV_SUB_CLEANING was given: only
                                 so is light text on a dark ground read */
};

/* Opens the output that the name's extension asks for, in any letter case: .pdf, .txt, or .nuv for
 * a page container. A null name opens memory mode, where NUVC_makemem delivers pages. ".pdf" and
 * ".txt" alone open an output whose place is given next, by NUVC_setoutputfile or _setoutputmem.
 * Text output always recognises text. NUVC_open turns recognition on when the mode has languages.
 * NUV_WARN_LANGUAGE: opened, without recognition and turning, as the mode has no language. Text in
 * a native code page then stays empty, even of a container's pages that hold text: it takes the
 * languages of the mode alone.
 * After an error nothing is open. */
NUV_API int NUVC_open(const char* name);
NUV_API int NUVC_exopen(const char* name, uint32_t options, uint32_t focus);

/* Options for the pages that follow: any of those given at open. NUV_OPT_TEXT_UTF8 stays. */
NUV_API int NUVC_changeoption(uint32_t options);

/* Writes the size of the current output so far to *size; 0 in memory mode or with none open. */
NUV_API int NUVC_getFileSize(uint32_t* size);

/* Writes the end of the document and closes the output. NUVC_exclose also writes the size of the
 * last output to *size, which may be null. An open output is closed whatever the answer. Without a
 * page: NUV_ERR_CONTAINER, NUV_ERR_W_EMPTY for PDF, NUV_WARN_NO_TEXT for text. */
NUV_API int NUVC_close(void);
NUV_API int NUVC_exclose(uint32_t* size);

/* ---- PDF and text outputs in several pieces -------------------------------------------------- */

/* Where the next piece of the document goes. A buffer stays in use until NUVC_termoutput or
 * closing. */
NUV_API int NUVC_setoutputfile(const char* path);
NUV_API int NUVC_setoutputmem(void* buffer, uint32_t size);

/* Ends the current piece and writes its size to *size. With flags bit 0 the document ends too, and
 * the next piece begins a new one; without it the document goes on in the next piece. Closing a PDF
 * output while it has no piece answers NUV_ERR_PDF, even when all documents were ended. */
NUV_API int NUVC_termoutput(uint32_t* size, uint32_t flags);

/* ---- PDF settings, while a PDF output is open ------------------------------------------------ */

/* The document's Creator and Producer, at most 127 characters each; null leaves one as it is. To be
 * set before the first page. */
NUV_API int NUVC_PDFcreator(const char* creator, const char* producer);

/* A thumbnail for the next page, at most 106 x 106 pixels. colour: 0 gray, 1 red, green, blue.
 * jpeg: 1 when the data are a JPEG stream, 0 for plain rows. A page must follow before the document
 * ends. */
NUV_API int NUVC_PDFthumbnail(const void* data, uint32_t length, int32_t width, int32_t height,
                              int32_t colour, int32_t jpeg);

/* No encryption is ever written: a password is refused, null is accepted. The other words are not
 * read. */
NUV_API int NUVC_PDFpassword(const char* password, uintptr_t w2, uintptr_t w3, uintptr_t w4);

/* ---- Pages -----------------------------------------------------------------------------------
 *
 * A page without resolution counts as 96 dpi, and is neither recognised nor corrected. So is one
 * over 200 inches. Where recognition or the analysis fails, a page image is stored without text,
 * and the call answers 0 all the same. The analysis fails on a page of more than 15,000 separate
 * marks, such as text on a dithered ground. To know, read the blocks' state (byte 38) in the
 * analysis record of NUVD_spcreateDAOF, or set NUV_SUB_EXTRA_TEXT_FILE and see whether that file
 * grows. Where nothing but the text is stored (text output, NUV_PAGE_TEXT), the call fails, or
 * answers NUV_WARN_NO_TEXT when the engine failed on some blocks: the others are stored. No call
 * tells that a skew was not decided (warnings 101 and 102): such a page is stored as it lies. A
 * writer's failure also closes the output.
 *
 * These calls write into the caller's pixels (never into its record):
 *   - text output with NUV_FOCUS_BINARISE alone: gray and colour pages become 1-bit rows;
 *   - a corrected page that is not 1-bit and fits: it replaces the original;
 *   - a 24-bit page image stored without JPEG: it is left as red, green, blue, except after
 *     an error;
 *   - compact and colour-layer pages: the pixels are used up.
 * Pass a copy when the image is still needed.
 */

/* One page into the open output. The area, when given, is the part to analyse and recognise; the
 * image is stored whole. Page images that are stored as JPEG are recognised whole, too. */
NUV_API int NUVC_make(const MakeImage* image, const MakeArea* area);
NUV_API int NUVC_exmake(const ExMakeImage* image);
NUV_API int NUVC_spmake(const TBM* image, const AreaRect* area);

/* All pages of a container file (name ending in .nuv), copied as they are; or one page from a JPEG
 * file, whose bytes are stored unchanged in a page image that needs no correction. A JPEG that
 * doesn't tell its resolution is stored without text: for its text, read it with NUVF_spJPEGdecode,
 * set the resolution and give it to NUVC_spmake. Memory mode reads no container files and answers
 * 0. */
NUV_API int NUVC_addimage(const char* path);

/* The same from JPEG data in memory. */
NUV_API int NUVC_addJPEGstream(const void* data, uint32_t size);

/* Memory mode: writes one page into the buffer, in the form of a container file with one page. Its
 * size is the third 32-bit word. The page is neither corrected nor checked for its size. The buffer
 * must begin at an even address: at an odd one 1-bit pages are refused (NUV_ERR_ARGUMENT). */
NUV_API int NUVC_makemem(const MakeImage* image, const MakeArea* area, void* buffer,
                         uint32_t capacity);

/* ---- Detection and the analysis record, while an output is open ------------------------------ */

/* Measures how a page lies, without changing it. *direction: 0, 90, 180 or 270 degrees, *skew:
 * radians, positive for lines that fall to the right. Both are what NUVF_spcorrect takes to set it
 * right. Either may be null, and is then not measured. The direction needs an output opened with
 * NUV_OPT_ROTATE. */
NUV_API int NUVD_spdetect(const TBM* image, int32_t* direction, double* skew);

/* Writes the analysis record of a page into the buffer: its blocks in reading order, with the
 * recognised text when recognition is on. "The analysis record" below gives its layout. */
NUV_API int NUVD_spcreateDAOF(const TBM* image, const AreaRect* area, void* buffer,
                              uint32_t capacity);

/* Detects, corrects, then writes the analysis record; its coordinates are those of the corrected
 * page. *direction is found with NUV_OPT_ROTATE, *skew with NUV_OPT_DESKEW, else the pointer is not
 * used; either may be null. flags bit 0: specks stay. Without recognition, or when the direction
 * stays unknown, the record is one empty block. A page that is corrected may be overwritten by its
 * corrected form, as 1-bit rows or as it was. */
NUV_API int NUVE_spcreateDAOF(const TBM* image, void* buffer, uint32_t capacity, int32_t* direction,
                              double* skew, uint32_t flags);

/* clang-format off */
/* The analysis record. Numbers are little-endian, offsets count bytes from the record's start.
 *
 *   Header      0 u32  bytes used
 *   16 bytes    4 u16  number of blocks
 *               6 u16  page width     8 u16  page height
 *              10 u16  resolution    14 u16  y resolution when it differs, else 0
 *
 *   Blocks      2 u16  x      4 u16  y      6 u16  width      8 u16  height
 *   48 bytes   10 u16  kind: 1 text, 2 title, 3 caption, 4 halftone, 5 picture, 6 horizontal rule,
 *                      7 vertical rule, 8 slanted rule, 13 table or frame, 14 region or table cell,
 *                      15 group
 *              24 u32  offset of the block's first item, 0 for none
 *              37 u8   text: 1 horizontal, 2 vertical
 *              38 u8   text: 1 recognition failed, 2 recognised
 *
 *   Items       0 u32  kind: 1 recognised text, 3 table grid
 *   16 bytes    4 u32  offset of the item's data
 *               8 u32  offset of the block's next item, 0 for none
 *
 *   Recognised  0 u32  size of this data
 *   text        6 u16  number of lines
 *              18 u16  candidates for each character, n
 *              28      the lines, 16 bytes each: 0 u16 number of characters; then the characters of
 *                      all lines, 24 + 4n bytes each, with the candidates from byte 24 on, the best
 *                      first: 0 u16 character code in the language's own set, 0 for none
 */
/* clang-format on */

/* ---- Image tools, at any time ---------------------------------------------------------------- */

/* Makes a corrected copy of an image: turned counterclockwise by direction (0, 90, 180 or 270), and
 * straightened by skew, both as NUVD_spdetect gives them. NF: without smoothing. *destination gets
 * new pixels, to be freed with NUVF_spfreeimage; after an error its data is null. 4-bit images are
 * only turned. */
NUV_API int NUVF_spcorrect(const TBM* source, TBM* destination, int32_t direction, double skew);
NUV_API int NUVF_spcorrectNF(const TBM* source, TBM* destination, int32_t direction, double skew);

/* Writes a gray or colour image as a JPEG file. quality: 1 to 100. comment may be null. */
NUV_API int NUVF_spJPEGencode(const TBM* image, const char* path, int32_t quality,
                              const char* comment);

/* Reads the JPEG that starts at a byte offset of a file into *image: gray or colour, with the
 * resolution the file gives or 0. The pixels are new, to be freed with NUVF_spfreeimage. */
NUV_API int NUVF_spJPEGdecode(const char* path, uint32_t offset, TBM* image);

/* Frees the pixels of an image that the library made and clears its data and palette. */
NUV_API void NUVF_spfreeimage(TBM* image);

/* Writes a new file identifier to out: 32 hexadecimal digits and a terminating zero, 33 bytes.
 * time: seconds since 1970, 0 for now. */
NUV_API int NUVE_createFileID(uint32_t time, char* out);

#ifdef __cplusplus
}
#endif

#endif
