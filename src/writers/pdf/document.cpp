// The fixed objects of a document: header, Info and Catalog at its start, a Page object behind each
// page, the page tree and the cross-reference sections at its end.
#include <algorithm>
#include <string>

#include "platform/platform.h"
#include "writers/file_id.h"
#include "writers/pdf/writer_state.h"

namespace nuv {

namespace {

// Writes the objects that frame the pages of a PDF and the index that finds them. Write_PDFHeader
// comes first and settles the file identifier and the numbers of the Info, Catalog and page tree
// objects. PDF_Write_Page then adds a Page object and notes its number in the shared PdfWriter,
// and PDF_Write_PagesXref writes the tree and a cross-reference section from the offsets gathered
// there. More pages may follow that: the next call appends a further section linked to the one
// before.
constexpr float kSmallestSide = 4;  // points
constexpr int32_t kMaxPageObjects = 2048;

void append_padded(std::string& text, int number, size_t digits) {
    const std::string plain = std::to_string(number);
    // Pads but never cuts: 5 in two digits gives 05. The min keeps the unsigned difference from
    // wrapping when the number is longer than asked.
    text.append(digits - std::min(digits, plain.size()), '0').append(plain);
}

/// The creation time in local time, with the distance of its zone from UTC when that is known.
int PDF_SetDATE(const PdfWriter& writer, std::string* date) {
    struct tm local;
    if (!nuv_localtime_r(&writer.creation_time, &local)) return NUV_ERR_W_DATE;
    *date = "D:";
    // tm_year counts from 1900 and tm_mon from 0, hence the additions here and below.
    append_padded(*date, local.tm_year + 1900, 4);
    for (const int part :
         {local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec})
        append_padded(*date, part, 2);

    int minutes;
    // Without a known zone the date ends after the seconds and still counts as a success.
    if (nuv_timediff(writer.creation_time, &minutes) != 0) return 0;
    *date += minutes == 0 ? 'Z' : minutes < 0 ? '+' : '-';
    // The sign was chosen the other way round, as zones ahead of UTC have negative minutes here:
    // -330 gives +05'30', and 0 gives Z00'00'.
    for (const int part : {std::abs(minutes) / 60, std::abs(minutes) % 60}) {
        append_padded(*date, part, 2);
        *date += '\'';
    }
    return 0;
}

int PDF_Write_Info(PdfWriter& writer) {
    std::string date;
    // The date comes before the reservation, so a failure here leaves no object number taken
    // without its object.
    int status = PDF_SetDATE(writer, &date);
    if (!status) status = GetAndReserveObject(writer, 0, &writer.info_object);
    if (!status) status = PDF_write(writer, writer.info_object, " 0 obj\n<< \n");
    if (!status) status = Write_StringTag(writer, "Creator", writer.creator);
    if (!status) status = Write_StringTag(writer, "CreationDate", date);
    if (!status) status = Write_StringTag(writer, "Producer", writer.producer);
    if (!status) status = Write_StringTag(writer, "Author", writer.author);
    return status ? status : PDF_write(writer, ">> \nendobj\n");
}

int write_catalog(PdfWriter& writer) {
    if (const int status = GetAndReserveObject(writer, 1, &writer.catalog_object)) return status;
    // The page tree has the number right behind the catalog's. The catalog and every Page object
    // refer to it long before PDF_Write_PagesXref writes it.
    writer.pages_object = writer.catalog_object + 1;
    int status = PDF_write(writer, writer.catalog_object, " 0 obj\n<< \n/Pages ",
                           writer.pages_object, " 0 R \n/Type /Catalog \n");
    // A preference that is not asked for becomes an empty string, so one call can write whichever
    // lines apply.
    const auto preference = [&](uint32_t flag, const char* text) {
        return writer.control & flag ? text : "";
    };
    if (!status &&
        writer.control & (NUV_PDF_HIDE_TOOLBAR | NUV_PDF_HIDE_MENUBAR | NUV_PDF_HIDE_WINDOW_UI)) {
        status = PDF_write(writer, "/ViewerPreferences \n<< \n",
                           preference(NUV_PDF_HIDE_TOOLBAR, "/HideToolbar true\n"),
                           preference(NUV_PDF_HIDE_MENUBAR, "/HideMenubar true\n"),
                           preference(NUV_PDF_HIDE_WINDOW_UI, "/HideWindowUI true\n"), ">>\n");
    }
    return status ? status : PDF_write(writer, ">> \nendobj\n");
}

int write_resources(PdfWriter& writer, const PdfPageRecord& page) {
    int status = PDF_write(writer, "/Resources << ");
    if (!status && page.fonts) {
        status = PDF_write(writer, "/Font << ");
        for (size_t i = 0; !status && i < kPdfFonts; ++i) {
            // Bit i selects font i, named from 1: a value of 5 enters /F1 and /F3.
            if (page.fonts >> i & 1)
                status = PDF_write(writer, "/F", i + 1, " ", writer.font_objects[i], " 0 R ");
        }
        if (!status) status = PDF_write(writer, ">>\n");
    }
    if (!status && !page.images.empty()) {
        status = PDF_write(writer, "/XObject << ");
        // The name comes from the object number, as in /Obj12 12 0 R, and the page's content must
        // call the image by that name.
        for (const PdfImage& image : page.images)
            if (!status)
                status = PDF_write(writer, "/Obj", image.object, " ", image.object, " 0 R ");
        if (!status) status = PDF_write(writer, ">>\n");
    }
    if (!status && page.plain_text_object)
        status = PDF_write(writer, "/Subtype ", page.plain_text_object, " 0 R\n");
    return status ? status
                  : PDF_write(writer, "/ProcSet [ /PDF /Text /ImageB /ImageC /ImageI ] >> \n");
}

int write_contents(PdfWriter& writer, const PdfPageRecord& page) {
    if (!page.information_object && !page.draw_object && !page.text_object) return 0;
    int status = PDF_write(writer, "/Contents [ ");
    // A viewer runs the streams in this order as one, so text is painted over the drawing. A
    // number of 0 means the page has no such stream.
    for (const int32_t object : {page.information_object, page.draw_object, page.text_object})
        if (!status && object) status = PDF_write(writer, object, " 0 R ");
    return status ? status : PDF_write(writer, "] \n");
}

// Lists all pages written so far, not just the new ones, because a later tree replaces the earlier
// one whole.
int write_page_tree(PdfWriter& writer) {
    int status = PDF_write(writer, writer.pages_object, " 0 obj\n<< \n/Kids [ ");
    for (const int32_t page : writer.pages)
        if (!status) status = PDF_write(writer, page, " 0 R ");
    return status ? status
                  : PDF_write(writer, "] \n/Count ", writer.pages.size(),
                              " \n/Type /Pages \n>> \nendobj\n");
}

// The format demands exactly 20 bytes an entry, as readers compute where an entry lies: ten
// digits, then ten more characters including the space before the line feed.
int write_offset(PdfWriter& writer, uint32_t offset) {
    return PDF_write(writer, Padded{offset, 10}, " 00000 n \n");
}

/// The first section lists all objects. A later one lists the page tree, which is written anew, and
/// the objects since the section before it.
int Write_Xref(PdfWriter& writer, uint32_t page_tree_position) {
    const bool first = writer.last_section == 0;
    // Taken before anything is written: startxref here and /Prev in the next section must point at
    // the word xref.
    const uint32_t position = document_position(writer);
    // The count includes the free entry for object 0. With objects 1 to 9, next_object is 10 and
    // offsets must hold nine entries in number order. A later section repeats only the free entry
    // here.
    int status =
        PDF_write(writer, "xref\n0 ", first ? writer.next_object : 1, " \n0000000000 65535 f \n");
    if (!status && !first) {
        // Readers let the newest section win, so this entry redirects the tree's old number to its
        // new place.
        status = PDF_write(writer, writer.pages_object, " 1 \n");
        if (!status) status = write_offset(writer, page_tree_position);
        if (!status)
            status =
                PDF_write(writer, writer.section_first_object, " ", writer.offsets.size(), " \n");
    }
    for (const uint32_t offset : writer.offsets)
        if (!status) status = write_offset(writer, offset);

    if (!status) {
        // /Size counts the whole document's numbers, even in a section that lists few of them.
        status = PDF_write(writer, "trailer\n<<\n/Size ", writer.next_object, "\n/Info ",
                           writer.info_object, " 0 R \n/Root ", writer.catalog_object, " 0 R \n");
    }
    if (!status && !first) status = PDF_write(writer, "/Prev ", writer.last_section, " \n");
    if (!status) {
        status = PDF_write(writer, "/ID [<", writer.file_id, "><", writer.file_id,
                           ">]\n>>\nstartxref\n", position, "\n%%EOF\n");
    }
    writer.last_section = position;
    return status;
}

}  // namespace

int Write_PDFHeader(PdfWriter& writer) {
    // Anything already written means that the header is there, so repeated calls do nothing.
    if (document_position(writer) != 0) return 0;
    nuv_CreateHexFileID(static_cast<uint32_t>(writer.creation_time), writer.file_id);
    // Four bytes that are no text tell file transfers to leave the file as it is.
    int status = PDF_write(writer, "%PDF-1.", writer.minor_version, "\n%\342\343\317\323\n");
    if (!status) status = PDF_Write_Info(writer);
    return status ? status : write_catalog(writer);
}

int PDF_Write_Page(PdfWriter& writer, const PdfPageRecord& page) {
    int32_t object;
    if (const int status = GetAndReserveObject(writer, 0, &object)) return status;
    writer.pages.push_back(object);

    // Sides shorter than 4 points are raised to 4.
    int status = PDF_write(writer, object, " 0 obj\n<< \n/Type /Page \n/MediaBox [ 0 0 ",
                           Decimal{std::max(page.width, kSmallestSide), 2}, " ",
                           Decimal{std::max(page.height, kSmallestSide), 2}, " ] \n/Parent ",
                           writer.pages_object, " 0 R \n");
    if (!status && writer.thumbnail_object) {
        status = PDF_write(writer, "/Thumb ", writer.thumbnail_object, " 0 R\n");
        // A thumbnail belongs to one page; without the reset the next page would show it too.
        writer.thumbnail_object = 0;
    }
    if (!status) status = write_resources(writer, page);
    if (!status && page.rotation) status = PDF_write(writer, "/Rotate ", page.rotation, " \n");
    if (!status) status = write_contents(writer, page);
    if (!status) status = PDF_write(writer, ">> \nendobj\n");
    if (status) return status;

    // Counts all numbers taken since the previous page, its own Page object included: from 10, a
    // next_object of 2058 still passes and 2059 fails. The page is already written by then.
    if (writer.next_object - writer.page_first_object > kMaxPageObjects)
        return NUV_ERR_W_PAGE_OBJECTS;
    writer.page_first_object = writer.next_object;
    return 0;
}

int PDF_Write_PagesXref(PdfWriter& writer) {
    if (writer.pages.empty()) return NUV_ERR_W_EMPTY;
    // Nothing new since the last section, so a second call adds no empty one.
    if (writer.offsets.empty()) return 0;

    const uint32_t position = document_position(writer);
    if (writer.last_section == 0) {
        // The tree's number was set aside without a position. The first section lists it among the
        // other offsets, so it must be filled in now; later sections get the position as an
        // argument.
        if (const int status = SetCurrentOffsetToObject(writer, writer.pages_object)) return status;
    }
    int status = write_page_tree(writer);
    if (!status) status = Write_Xref(writer, position);
    // Entry i of offsets belongs to object section_first_object + i, so the two must be reset
    // together.
    writer.offsets.clear();
    writer.section_first_object = writer.next_object;
    return status;
}

}  // namespace nuv
