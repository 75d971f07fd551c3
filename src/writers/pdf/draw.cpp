// What a page shows: the stream that paints the background and places the images, and a comment
// stream that tells the page type.
#include <string>

#include "writers/pdf/writer_state.h"

namespace nuv {

namespace {

constexpr uint32_t kBytesPerOperation = 100;  // a generous guess of what one drawing takes

// Equal parts allow the one-number operators G and g; other colours need RG and rg with three
// numbers each.
bool is_gray(PdfColour colour) {
    return colour.red == colour.green && colour.green == colour.blue;
}
// Scales a byte to the range 0 to 1 that PDF colours use, with three decimals: 255 gives 1.000 and
// 128 gives 0.502.
Decimal part(uint8_t value) {
    return {value / 255.0, 3};
}
Decimal length(float value) {
    return {value, 2};
}

// Dereferences page.background untested, so the caller must have checked that it is set. Stroke
// and fill get the same colour because the rectangle is painted with B, which does both.
int draw_background(PdfWriter& writer, const PdfPageRecord& page) {
    const auto [red, green, blue] = *page.background;
    const int status = is_gray(*page.background)
                           ? PDF_write(writer, "q b ", part(red), " G ", part(red), " g")
                           : PDF_write(writer, "q b ", part(red), " ", part(green), " ", part(blue),
                                       " RG ", part(red), " ", part(green), " ", part(blue), " rg");
    return status ? status
                  : PDF_write(writer, " 0 0 ", length(page.width), " ", length(page.height),
                              " re B Q\n");
}

// PDF draws an image into a square of side 1, so the cm matrix scales it to width and height and
// moves it to x, y. The q and Q around it keep that matrix and the mask colour from reaching the
// next image. A mask has no colours of its own and is painted in the current fill colour, which is
// why that is set first.
int draw_image(PdfWriter& writer, const PdfImage& image) {
    int status = PDF_write(writer, "q\n");
    if (!status && image.mask) {
        const auto [red, green, blue] = *image.mask;
        status = is_gray(*image.mask)
                     ? PDF_write(writer, part(red), " g\n")
                     : PDF_write(writer, part(red), " ", part(green), " ", part(blue), " rg\n");
    }
    return status ? status
                  : PDF_write(writer, length(image.width), " 0 0 ", length(image.height), " ",
                              length(image.x), " ", length(image.y), " cm\n/Obj", image.object,
                              " Do\nQ\n");
}

// The background must come first, since later drawing covers earlier drawing. After a failure the
// remaining images are skipped and the first error is returned.
int WriteDrawStream(PdfWriter& writer, const PdfPageRecord& page) {
    int status = page.background ? draw_background(writer, page) : 0;
    for (const PdfImage& image : page.images)
        if (!status) status = draw_image(writer, image);
    return status;
}

}  // namespace

int PDF_WriteDrawobj(PdfWriter& writer, PdfPageRecord& page) {
    // The background counts as one operation, so two images on a background give 3 and a size
    // estimate of 300 bytes. With nothing to draw, no object is made and page.draw_object stays as
    // it was.
    const size_t operations = page.images.size() + page.background.has_value();
    if (operations == 0) return 0;
    return PDF_CreateStreamObject(
        writer, static_cast<uint32_t>(operations * kBytesPerOperation),
        [&page](PdfWriter& out) { return WriteDrawStream(out, page); },
        !(writer.control & NUV_PDF_RAW_DRAWING), &page.draw_object);
}

// Reads page.text_object, so the text object has to be settled before this call. Type 3 on a page
// with text ends in TYPE3_TEXTON; a negative type writes nothing.
int PDF_Write_NUVTYPE(PdfWriter& writer, PdfPageRecord& page, int page_type) {
    if (page_type < 0) return 0;
    const std::string text = "% TALVO_QDINF_TYPE" + std::to_string(page_type) + "_TEXT" +
                             (page.text_object ? "ON" : "OFF") + "\n";
    return WriteSimpleObject(writer, text.data(), text.size(), false, &page.information_object);
}

}  // namespace nuv
