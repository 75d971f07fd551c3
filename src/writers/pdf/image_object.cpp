/*
 * Writes an already coded image as a PDF image object and recycles image memory as working space.
 * JPEG data may first be deflated, into the writer's scratch area if that is large enough and
 * otherwise into a temporary block. This happens before the object begins, because the filter and
 * the length in its head depend on the result. An image record may become scratch only when its
 * bytes are no longer needed, as the next JPEG can overwrite them.
 */
#include "writers/pdf/image_object.h"

#include "common/image.h"
#include "compress/flate.h"

namespace nuv {

namespace {

/// Longer JPEG data are not worth the time to deflate them.
constexpr uint32_t kLongestDeflatedJpeg = 409599;

/// The head of an image record. It is never reused, so that sizes and links in it stay readable.
constexpr uint32_t kRecordHead = 28;

/// Deflates JPEG data: tables and long runs of one colour still shrink. False when they don't.
bool deflate_jpeg(PdfWriter& writer, ImageObject& image, ByteBlock& block) {
    if (writer.control & NUV_PDF_PLAIN_JPEG || image.size > kLongestDeflatedJpeg) return false;
    uint8_t* room = writer.scratch.data;
    if (writer.scratch.size < image.size) {
        // The block belongs to the caller, so the deflated bytes outlive this function and can
        // still be written from there.
        block = new_bytes(image.size);
        room = block.get();
    }
    // The room offered is just the size of the original, so data that would grow do not fit and
    // the call fails. The image is changed only after success; on failure the JPEG goes out as it
    // was.
    size_t length = image.size;
    if (!room || compress(room, &length, image.data, image.size) != Z_OK) return false;
    image.data = room;
    image.size = static_cast<uint32_t>(length);
    return true;
}

// Filters are listed in the order in which a viewer undoes them, so deflated JPEG names
// FlateDecode first. For MMR, /K -1 means Group 4 coding, and /Columns is needed because its
// default is 1728, not the image width.
int write_filter(PdfWriter& writer, const ImageObject& image, bool deflated) {
    switch (image.coding) {
        case ImageCoding::kRaw:
            return 0;
        case ImageCoding::kFlate:
            return PDF_write(writer, "/Filter /FlateDecode ");
        case ImageCoding::kMmr:
            return PDF_write(writer, "/Filter /CCITTFaxDecode /DecodeParms << /K -1 /Columns ",
                             image.width, " >> ");
        case ImageCoding::kJpeg:
            return PDF_write(
                writer, deflated ? "/Filter [ /FlateDecode /DCTDecode ] " : "/Filter /DCTDecode ");
    }
    return NUV_ERR_W_OBJECT;
}

}  // namespace

int write_image_object(PdfWriter& writer, const ImageObject& original, int32_t* object) {
    // Works on a copy because deflating replaces the data pointer and the size; the caller's image
    // keeps its own.
    ImageObject image = original;
    if (image.size == 0) return NUV_ERR_W_OBJECT;
    ByteBlock block;
    const bool deflated = image.coding == ImageCoding::kJpeg && deflate_jpeg(writer, image, block);

    int status = GetAndReserveObject(writer, 0, object);
    if (!status) status = PDF_write(writer, *object, " 0 obj\n<< /Type /XObject /Subtype /Image ");
    if (!status && writer.control & NUV_PDF_NAME_IMAGES)
        status = PDF_write(writer, "/Name /Obj", *object, " ");
    if (!status) {
        status = PDF_write(writer, "/Width ", image.width, " /Height ", image.height,
                           " \n/BitsPerComponent ", image.bits, " ", image.colour, "\n");
    }
    if (!status) status = write_filter(writer, image, deflated);
    if (!status) status = PDF_write(writer, "/Length ", image.size, " >> \nstream\n");
    if (!status) status = PDF_Zdataout(writer, image.data, image.size);
    return status ? status : PDF_write(writer, "\nendstream\nendobj\n");
}

void reuse_as_scratch(PdfWriter& writer, uint8_t* record, uint32_t size) {
    // The first test keeps the unsigned subtraction from wrapping for records of 28 bytes or less.
    // A record of 1028 bytes offers 1000 and replaces a smaller area. The writer only points into
    // the record, which must therefore stay allocated while the area is in use.
    if (size > kRecordHead && size - kRecordHead > writer.scratch.size)
        writer.scratch = {record + kRecordHead, size - kRecordHead};
}

}  // namespace nuv
