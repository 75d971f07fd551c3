// The text writer: recognised text as UTF-8 or in the native code page.
//
// Like the PDF writer it writes forward, and one document may run through several outputs.
#pragma once

#include <cstdint>

namespace nuv {

struct TextWriter;

/// Mode bits.
enum TextMode : uint32_t {
    kTextRefused = 1,  // no file may be written so
    kTextUtf8 = 2,
    kTextUtf8Variant = 4,  // allowed beside kTextUtf8, without an effect
    kTextNoBom = 8,
};

// Results: 0 or an output device's code; -1901 bad argument or mode; -1902 no memory; -1907 no
// writer or no output attached; 1003 when a document ends without a page.

/// The native code page is that of the languages set now. Without a path the output is attached
/// later. Null on failure, with the reason in *status.
TextWriter* KZ_TXTinit(const char* path, uint32_t mode, int* status);
int KZ_TXTsetfile(TextWriter* writer, const char* path, uint32_t flag);
int KZ_TXTsetmem(TextWriter* writer, void* buffer, uint32_t size);
int KZ_TXTtermoutput(TextWriter* writer, uint32_t* size, uint32_t end_document);
/// Frees the writer, whatever the result.
int KZ_TXTend(TextWriter** writer, uint32_t* size);
int KZ_TXTfsize(const TextWriter* writer, uint32_t* size);

/// Writes the text of a one-page container image, without codes that stand for no character.
int KZ_TXToutput(TextWriter* writer, const uint8_t* page);
/// Writes the text of an analysis record, which doesn't count as a page. -1007 on any failure; 0
/// without a writer.
int KZ_outputtext(TextWriter* writer, const uint8_t* record);

}  // namespace nuv
