/* Turns scanned pages into one document: a small host of libnuv.
 *
 * A host's whole work stands in main: set a mode, open the output, hand in pages, close. The rest
 * reads the page files: binary PBM, PGM and PPM, and JPEG. */
#include <ctype.h>
#include <dlfcn.h>
#include <getopt.h>
#include <nuv.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

/* Turns the command line into a page type, two language words and option bits, and passes them to
   libnuv, whose one setup serves the whole process, so the order of the calls in main matters.
   Each page file becomes a TBM in the library's pixel layout, gets a resolution if it has none,
   goes to the open output and is freed before the next one is read. Library codes are put into
   words by check, which lets warnings pass and reports errors as failure. The first page that
   fails ends the loop, but the output is still closed. Exit status 2 means a wrong command line, 1
   that loading or the work itself failed. */
static const char kUsage[] =
    "usage: scan2pdf [options] OUTPUT PAGE...\n"
    "  OUTPUT  .pdf, .txt, or .nuv for a page container\n"
    "  PAGE    binary PBM, PGM or PPM, or JPEG\n"
    "  -t TYPE image (default), text (needs -l), compact or layers: what is stored of a page\n"
    "  -l LANG recognise text; needs the recognition plug-in. One or more, as in en,de,fr:\n"
    "          en ja ko zh zh-tw, fr de it es pt nl da sv no fi is ca gl eu, pl cs hu sk hr,\n"
    "          et lv lt, ru, el, tr\n"
    "  -b      also find tables without rules\n"
    "  -s      straighten the pages\n"
    "  -u      turn the pages upright; needs -l and the direction plug-in\n"
    "  -r DPI  resolution of pages that don't tell their own (default 300)\n"
    "  -p FILE, --plugin FILE\n"
    "          load a recognition or direction plug-in; may be given several times\n";

/* The long form returns 'p' as well, so both spellings reach the same case in main. The row of
   zeros ends the table for getopt_long. */
static const struct option kLongOptions[] = {{"plugin", required_argument, NULL, 'p'},
                                             {NULL, 0, NULL, 0}};

/* ---- Names for numbers ----------------------------------------------------------------------- */

struct name {
    /* Null in the last row of a table; find stops there. */
    const char* text;
    /* For a language, these are the first and second language words of NUVC_exmodeset; page types
       use value alone. */
    uint32_t value, value2;
};

/* The first row is also the default that main starts with, so image has to stay on top. */
static const struct name kTypes[] = {{"image", NUV_PAGE_IMAGE, 0},
                                     {"text", NUV_PAGE_TEXT, 0},
                                     {"compact", NUV_PAGE_COMPACT, 0},
                                     {"layers", NUV_PAGE_LAYERS, 0},
                                     {NULL, 0, 0}};

/* The first word alone does not identify a language: fr, pl, et, ru and el all have bit 3, and
   only the region in the second word tells them apart. The two must therefore be kept and passed
   on together. */
static const struct name kLanguages[] = {{"en", NUV_LANG_ENGLISH, 0},
                                         {"ja", NUV_LANG_JAPANESE, 0},
                                         {"ko", NUV_LANG_KOREAN, 0},
                                         {"zh", NUV_LANG_CHINESE, 0},
                                         {"zh-tw", NUV_LANG_CHINESE, NUV_TRADITIONAL_CHINESE},
                                         {"fr", NUV_LANG_FRENCH, NUV_REGION_WESTERN},
                                         {"de", NUV_LANG_GERMAN, NUV_REGION_WESTERN},
                                         {"it", NUV_LANG_ITALIAN, NUV_REGION_WESTERN},
                                         {"es", NUV_LANG_SPANISH, NUV_REGION_WESTERN},
                                         {"pt", NUV_LANG_PORTUGUESE, NUV_REGION_WESTERN},
                                         {"nl", NUV_LANG_DUTCH, NUV_REGION_WESTERN},
                                         {"da", NUV_LANG_DANISH, NUV_REGION_WESTERN},
                                         {"sv", NUV_LANG_SWEDISH, NUV_REGION_WESTERN},
                                         {"no", NUV_LANG_NORWEGIAN, NUV_REGION_WESTERN},
                                         {"fi", NUV_LANG_FINNISH, NUV_REGION_WESTERN},
                                         {"is", NUV_LANG_ICELANDIC, NUV_REGION_WESTERN},
                                         {"ca", NUV_LANG_CATALAN, NUV_REGION_WESTERN},
                                         {"gl", NUV_LANG_GALICIAN, NUV_REGION_WESTERN},
                                         {"eu", NUV_LANG_BASQUE, NUV_REGION_WESTERN},
                                         {"pl", NUV_LANG_POLISH, NUV_REGION_CENTRAL},
                                         {"cs", NUV_LANG_CZECH, NUV_REGION_CENTRAL},
                                         {"hu", NUV_LANG_HUNGARIAN, NUV_REGION_CENTRAL},
                                         {"sk", NUV_LANG_SLOVAK, NUV_REGION_CENTRAL},
                                         {"hr", NUV_LANG_CROATIAN, NUV_REGION_CENTRAL},
                                         {"et", NUV_LANG_ESTONIAN, NUV_REGION_BALTIC},
                                         {"lv", NUV_LANG_LATVIAN, NUV_REGION_BALTIC},
                                         {"lt", NUV_LANG_LITHUANIAN, NUV_REGION_BALTIC},
                                         {"ru", NUV_LANG_RUSSIAN, NUV_REGION_CYRILLIC},
                                         {"el", NUV_LANG_GREEK, NUV_REGION_GREEK},
                                         {"tr", NUV_LANG_TURKISH, NUV_REGION_TURKISH},
                                         {NULL, 0, 0}};

/* Never returns null: an unknown name ends the program with status 2, so callers use the result
   unchecked. */
static const struct name* find(const struct name* names, const char* text) {
    for (; names->text; names++)
        if (strcmp(names->text, text) == 0) return names;
    fprintf(stderr, "scan2pdf: unknown name '%s'\n%s", text, kUsage);
    exit(2);
}

/* Adds up a list of languages. All but English must be of one region, as the bits mean others in
 * another. */
static struct name find_languages(char* list) {
    /* strtok cuts the caller's string in place, here the argument in argv. A list without any name
       leaves both words 0, which means no recognition. */
    struct name all = {list, 0, 0};
    for (char* text = strtok(list, ","); text; text = strtok(NULL, ",")) {
        const struct name* next = find(kLanguages, text);
        /* Refuses a language whose second word differs from what was gathered, once something
           besides English is there. With en,de,fr the first word grows from 2 to 18 to 26 and the
           second stays 0. With de,pl the regions are 0 and 1, so pl is refused; zh,zh-tw fails
           likewise on the script bit. */
        if (all.value & ~(uint32_t)NUV_LANG_ENGLISH && next->value != NUV_LANG_ENGLISH &&
            next->value2 != all.value2) {
            fprintf(stderr, "scan2pdf: '%s' does not go with the languages before it\n", text);
            exit(2);
        }
        all.value |= next->value;
        /* English adds 0 here, so it may stand anywhere in the list: ru,en and en,ru both end with
           the Cyrillic region. */
        all.value2 |= next->value2;
    }
    return all;
}

static const char* result_text(int code) {
    switch (code) {
        case NUV_SKEW_UNDECIDED:
        case NUV_SKEW_NO_TEXT:
            return "no skew could be measured, the page stays as it lies";
        case NUV_WARN_LANGUAGE:
            return "no text recognition for these languages";
        case NUV_WARN_SUBOPTION:
            return "setting refused";
        case NUV_WARN_NO_TEXT:
            return "text is missing";
        case NUV_ERR_MEMORY:
        case NUV_ERR_PAGE_MEMORY:
        case NUV_ERR_W_MEMORY:
            return "not enough memory";
        case NUV_ERR_JPEG_READ:
            return "not a JPEG file that can be read";
        case NUV_ERR_ARGUMENT:
            return "not supported, or unknown kind of output file";
        case NUV_ERR_DICTIONARY:
            return "a recognition dictionary cannot be read";
        case NUV_ERR_UNSUPPORTED:
            return "this cannot be done with such a page";
        case NUV_ERR_PLUGIN:
            return "a recognition or direction plug-in is missing";
        case NUV_ERR_CONTAINER:
            return "the page container cannot be written";
        case NUV_ERR_PDF:
            return "the PDF cannot be written";
        case NUV_ERR_TEXT:
            return "the text cannot be written";
        /* As main leaves NUV_OPT_WRITER_CODES off, this mainly comes from opening; a write failure
           on a page or at closing arrives as the code of the output kind. */
        case NUV_ERR_W_FILE:
            return "the file cannot be written";
        case NUV_ERR_W_2GB:
            return "the file would pass 2 GB";
        case NUV_ERR_W_EMPTY:
            return "the document has no page";
        default:
            /* Codes without words of their own are told apart by sign: errors are negative,
               warnings positive. */
            return code < 0 ? "failed" : "done with a warning";
    }
}

/* Says in words what a call answered; returns whether it succeeded. */
static int check(int code, const char* what) {
    /* Warnings are printed too, yet count as success: 1001 prints and returns 1, -1004 prints and
       returns 0. */
    if (code != NUV_OK) fprintf(stderr, "scan2pdf: %s: %s (%d)\n", what, result_text(code), code);
    return code >= 0;
}

/* Makes a plug-in known to the library, which looks only at what its host has loaded. */
static int load_plugin(const char* path) {
    /* RTLD_NOW makes unresolved symbols fail here instead of in the middle of a page. The handle
       is dropped and never closed, so the plug-in stays loaded until the program ends. This has to
       happen before the output is opened. */
    if (dlopen(path, RTLD_NOW | RTLD_LOCAL)) return 1;
    fprintf(stderr, "scan2pdf: %s\n", dlerror());
    return 0;
}

/* Names the plug-ins that an output needs. The library finds them by these names, which are their
 * SONAMEs. */
static void name_plugins(const struct name* language, uint32_t options) {
    /* No European language uses these three bits, whatever its region, so the mask picks out the
       East Asian part reliably. */
    const uint32_t asian =
        language->value & (NUV_LANG_JAPANESE | NUV_LANG_CHINESE | NUV_LANG_KOREAN);
    const int traditional = (language->value2 & NUV_TRADITIONAL_CHINESE) != 0;
    const char *reads = "", *turns = "";
    switch (asian) {
        case NUV_LANG_JAPANESE:
            reads = " Pelorix.Kestrin.ocrjpn";
            break;
        case NUV_LANG_CHINESE:
            reads = traditional ? " Pelorix.Kestrin.ocrcht" : " Pelorix.Kestrin.ocrchs";
            turns = traditional ? "ct" : "cn";
            break;
        case NUV_LANG_KOREAN:
            reads = " Pelorix.Kestrin.ocrkor";
            turns = "kr";
            break;
    }
    /* Any language left outside the mask adds the second plug-in: en,ja has value 3 and asian 1,
       so both are named, while ja alone has 1 and 1 and names just its own. */
    fprintf(stderr, "scan2pdf: these are needed, each by -p:%s%s", reads,
            language->value != asian ? " Pelorix.Kestrin.xocr" : "");
    /* turns completes the plug-in's name, so no blank stands between them; it stays empty for
       Japanese and European languages. */
    if (options & NUV_OPT_ROTATE) fprintf(stderr, " Pelorix.Kestrin.dirfind20%s", turns);
    fputc('\n', stderr);
}

/* ---- Page files ------------------------------------------------------------------------------ */

/* The next number of a PNM header, behind white space and comments; -1 when there is none. */
static int header_number(FILE* file) {
    /* Kept as int, so that EOF stays distinct from every byte and can be passed to isspace and
       isdigit. */
    int c = getc(file);
    while (isspace(c) || c == '#') {
        if (c == '#')
            while (c != '\n' && c != EOF)
                c = getc(file);
        else
            c = getc(file);
    }
    /* Stays -1 until a digit is seen, which tells a missing number from a 0. */
    int value = -1;
    for (; isdigit(c); c = getc(file)) {
        value = (value < 0 ? 0 : value) * 10 + (c - '0');
        /* Tested after each digit, so value never exceeds 655359 before it is refused and cannot
           overflow, however long the number is. */
        if (value > 65535) return -1; /* the largest page the library stores */
    }
    /* Pixels start right behind the single blank after the last number. Skipping more white space
       here would swallow pixel bytes that happen to look like blanks. */
    return value; /* the one blank behind the number is taken, too */
}

/* Reads the pixels behind a PNM's two magic bytes. The image is to be freed with free(image->data).
 */
static int read_pnm(FILE* file, char format, TBM* image) {
    /* Clears the resolution too, which tells add_page to fill in the one from the command line. */
    memset(image, 0, sizeof *image);
    image->width = header_number(file);
    image->height = header_number(file);
    if (image->width < 1 || image->height < 1) return 0;
    /* A PBM has no maximum value in its header, so the format must be tested first: reading a
       number there would eat pixels. The others need exactly 255, one byte a sample. */
    if (format != '4' && header_number(file) != 255) return 0;

    switch (format) {
        case '4':
            image->type = NUV_IMAGE_BILEVEL;
            /* Rows are padded to whole bytes: a width of 17 gives 24 / 8 = 3 bytes. Bit order and
               black as 1 already agree with the library, so bilevel pixels need no conversion. */
            image->bytes_per_line = (image->width + 7) / 8;
            break;
        case '5':
            image->type = NUV_IMAGE_GRAY;
            image->bytes_per_line = image->width;
            break;
        default:
            image->type = NUV_IMAGE_COLOUR;
            image->bytes_per_line = image->width * 3;
    }
    /* Multiplied as size_t because the largest colour page, 65535 x 3 x 65535, is about 12.9
       billion bytes, more than an int holds. */
    size_t size = (size_t)image->bytes_per_line * (size_t)image->height;
    unsigned char* pixels = malloc(size);
    /* A file that ends early counts as unreadable; bytes behind the first image are ignored. On
       failure nothing is left for the caller to free. */
    if (!pixels || fread(pixels, 1, size, file) != size) {
        free(pixels);
        return 0;
    }
    if (image->type == NUV_IMAGE_COLOUR) { /* a file has red first, the library blue */
        for (size_t i = 0; i < size; i += 3) {
            unsigned char red = pixels[i];
            pixels[i] = pixels[i + 2];
            pixels[i + 2] = red;
        }
    }
    image->data = pixels;
    return 1;
}

/* Reads one page file and hands the page to the open output. */
static int add_page(const char* path, int resolution, int straighten) {
    FILE* file = fopen(path, "rb");
    if (!file) {
        perror(path);
        return 0;
    }
    TBM image;
    /* The two initialisers run in order, so first really is the first byte. An empty file gives
       EOF for both and matches neither format. */
    int first = getc(file), second = getc(file);
    int is_jpeg = first == 0xFF && second == 0xD8;
    int is_pnm = first == 'P' && second >= '4' && second <= '6';
    /* image is filled only if this or the JPEG decoder succeeds; the return below keeps it from
       being used otherwise. */
    int read = is_pnm && read_pnm(file, (char)second, &image);
    fclose(file);
    if (is_jpeg)
        read = check(NUVF_spJPEGdecode(path, 0, &image), path);
    else if (!read)
        fprintf(stderr, "scan2pdf: %s: not a whole binary PBM, 8-bit PGM or PPM, nor a JPEG\n",
                path);
    if (!read) return 0;

    /* The library neither recognises nor corrects a page without resolution, so this must precede
       both calls below. */
    if (image.x_res == 0 && image.y_res == 0) image.x_res = image.y_res = resolution;
    if (straighten) { /* the page call does not tell when it can't */
        double skew;
        /* Measures only to report a warning: the skew is discarded, and NUVC_spmake straightens by
           itself under NUV_OPT_DESKEW. It comes first because the page call may overwrite the
           pixels. */
        int measured = NUVD_spdetect(&image, NULL, &skew);
        if (measured > 0) check(measured, path);
    }
    int done = check(NUVC_spmake(&image, NULL), path);
    /* Pixels go back to whoever allocated them: the library for a JPEG, malloc in read_pnm for the
       rest. This also runs when the page was refused. */
    if (is_jpeg)
        NUVF_spfreeimage(&image);
    else
        free(image.data);
    return done;
}

/* ---- Recognised text ------------------------------------------------------------------------- */

/* A page whose recognition fails is stored without text, and its call succeeds. The library also
 * writes all text to a file of ours: it grows with each page that has some. */
static FILE* watch_text(void) {
    /* mkstemp replaces the six X's in place, so path holds the real name when it is handed to the
       library. */
    char path[] = "/tmp/scan2pdf-XXXXXX";
    int file = mkstemp(path);
    if (file < 0) return NULL;
    NuvSubPath extra = {1, sizeof extra, 0, path};
    int set = NUVC_submodeset(NUV_SUB_EXTRA_TEXT_FILE, &extra);
    unlink(path); /* it lives on until both have closed it */
    /* The library writes through its own opening of the file, and this stream only watches its
       size. A null result merely costs the notices about pages without text. */
    if (set == NUV_OK) return fdopen(file, "rb");
    close(file);
    return NULL;
}

static long text_size(FILE* text) {
    /* Seeks to the end anew on each call, to see what the library has added since. Without a file
       the answer is 0, so main may call it unconditionally. */
    return text && fseek(text, 0, SEEK_END) == 0 ? ftell(text) : 0;
}

/* ---- The host -------------------------------------------------------------------------------- */

int main(int argc, char** argv) {
    struct name type = kTypes[0], language = {"", 0, 0};
    uint32_t options = 0;
    int resolution = 300, all_tables = 0;
    for (int option; (option = getopt_long(argc, argv, "t:l:bsur:p:", kLongOptions, NULL)) != -1;) {
        switch (option) {
            case 't':
                type = *find(kTypes, optarg);
                break;
            case 'l':
                language = find_languages(optarg);
                options |= NUV_OPT_OCR;
                break;
            case 'b':
                all_tables = 1;
                break;
            case 's':
                options |= NUV_OPT_DESKEW;
                break;
            case 'u':
                options |= NUV_OPT_ROTATE;
                break;
            case 'r':
                resolution = atoi(optarg);
                break;
            case 'p':
                if (!load_plugin(optarg)) return 1;
                break;
            default:
                fputs(kUsage, stderr);
                return 2;
        }
    }
    /* Two arguments are the least: the output and one page. atoi gives 0 for text that is no
       number, which the range refuses as well. */
    if (argc - optind < 2 || resolution < 1 || resolution > 65535) {
        fputs(kUsage, stderr);
        return 2;
    }
    if (type.value == NUV_PAGE_TEXT && !(options & NUV_OPT_OCR)) {
        fputs("scan2pdf: -t text stores nothing but recognised text: it needs -l\n", stderr);
        return 2;
    }
    const char* output = argv[optind++];

    /* Setting the mode resets the sub-options and closes an open output, so it comes before both
       the table setting and the opening. */
    if (!check(NUVC_exmodeset(type.value, language.value, language.value2), "mode")) return 1;
    /* Version 1; size 12 because the second value is used; work memory 0 for what a page needs; 1
       to look for tables without rules. */
    const NuvSubValues layout = {1, 12, {0, 1}};
    if (all_tables) check(NUVC_submodeset(NUV_SUB_LAYOUT, &layout), "tables");
    /* The second pass finds light text on dark grounds, too, which a compact page keeps sharp. */
    int opened = NUVC_exopen(output, options | NUV_OPT_TEXT_UTF8, NUV_FOCUS_SECOND_PASS);
    /* After a failed opening nothing is open, so returning without NUVC_close is correct. */
    if (!check(opened, output)) {
        if (opened == NUV_ERR_PLUGIN) name_plugins(&language, options);
        return 1;
    }

    /* NUV_WARN_LANGUAGE means opened without recognition; watching then would report every page as
       having no text. */
    FILE* text = options & NUV_OPT_OCR && opened == NUV_OK ? watch_text() : NULL;
    int done = 1;
    for (; done && optind < argc; optind++) {
        /* Compared with the size after the page: an unchanged size means that the page added no
           text. */
        long before = text_size(text);
        done = add_page(argv[optind], resolution, options & NUV_OPT_DESKEW);
        if (done && text && text_size(text) == before)
            fprintf(stderr, "scan2pdf: %s: no text was found\n", argv[optind]);
    }
    if (text) fclose(text);
    /* A page that the output could not take has closed it already. */
    int closed = NUVC_close();
    /* After a failed page the closing code is not reported, as the cause has been printed already
       and done must stay 0. */
    if (done) done = check(closed, output);
    return done ? 0 : 1;
}
