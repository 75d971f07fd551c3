// The PDF writer: page images, the invisible text layer, one document over one or more outputs.
#pragma once

#include <cstdint>

namespace nuv {

struct PdfWriter;

struct PdfControl {
    uint32_t control;  // 0: keep the current control word
    const char* creator;
    const char* producer;
};

PdfWriter* PDF_Write_StartEX(const char* path, uint32_t control, uint32_t mode, int* status);
/// The same into a file; answers the status.
int PDF_Write_Start(const char* path, uint32_t control, PdfWriter** writer);
int PDF_Write_SetOutputdev(PdfWriter* writer, void* target, uint32_t size, uint32_t mode);
int PDF_Write_SetBuffer(PdfWriter* writer, void* buffer, uint32_t size);
int PDF_Write_NUVwSize(PdfWriter* writer, uint8_t* page, uint32_t buffer_size);
int PDF_Write_TermOutput(PdfWriter* writer, uint32_t* size, uint32_t end_document);
int PDF_Write_exEnd(PdfWriter** writer, uint32_t* size);
int PDF_GetSize(const PdfWriter* writer, uint32_t* size);
int PDF_SetControl(PdfWriter* writer, const PdfControl* record);
/// At most 255 characters; without this call a document names no author.
int PDF_setAuthor(PdfWriter* writer, const char* author);
int PDF_SetVersion(PdfWriter* writer, uint32_t minor);
int PDF_SetThumbnail(PdfWriter* writer, const uint8_t* data, uint32_t length, int32_t width,
                     int32_t height, int32_t bits, int32_t compression);
/// Only an absent password is accepted: no encryption is ever written.
int PDF_Write_SetPassword(PdfWriter* writer, const char* password);

}  // namespace nuv
