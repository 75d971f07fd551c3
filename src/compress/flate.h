// Flate (zlib format) compressor with a trigram index.
//
// The stream interface, the status codes and the blocks are zlib's; the strings to copy are found
// in another way. zlib keeps chains of all earlier places with the same hash; here an index
// remembers, for each string of three bytes, the latest place only. So there is one candidate a
// position and nothing to search, which suits scanned pages: their best match is nearly always the
// row above or the run just written. Any inflater reads the result.
//
// The record is zlib's z_stream. Flush values and results are zlib's Z_ constants.
#pragma once

#include <zlib.h>

#include <cstddef>
#include <cstdint>

namespace nuv {

/// What a caller passes as version, with sizeof(z_stream) as the record size.
inline constexpr char kFlateVersion[] = "1.1.f-DFX.1.1.2";

/// Starts a stream with a 32 KB window and a zlib header. The level is accepted and not used.
int DFXzipInit_(z_stream* stream, int level, const char* version, int stream_size);
/// The same with all settings. Negative window bits leave out the header and the checksum.
int DFXzipInit2_(z_stream* stream, int level, int method, int window_bits, int memory_level,
                 int strategy, int longest_match, const char* version, int stream_size);
/// Makes the stream ready for new data with the same settings.
int DFXzipReset(z_stream* stream);
/// Compresses what is there, as far as the output space allows.
int DFXzip(z_stream* stream, int flush);
/// Frees the stream. Z_DATA_ERROR says that it was not finished.
int DFXzipEnd(z_stream* stream);

int DFXzipParams(z_stream* stream, int level, int strategy);
int DFXzipSetDictionary(z_stream* stream, const uint8_t* dictionary, size_t length);
int DFXzipCopy(z_stream* destination, z_stream* source);

/// Compresses a whole block. *length is the room at `destination`, then the bytes written.
/// Z_BUF_ERROR when they do not fit.
int compress(uint8_t* destination, size_t* length, const uint8_t* source, size_t source_length);
int compress2(uint8_t* destination, size_t* length, const uint8_t* source, size_t source_length,
              int level);

}  // namespace nuv
