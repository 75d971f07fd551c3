// Bytes of JPEG data in memory or in a file, and big-endian numbers as JPEG segments hold them.
#pragma once

#include <cstdint>
#include <string>

#include "jpeg/files.h"

namespace nuv {

/// JPEG data and the place where reading goes on: in the caller's memory, or in a file.
struct ComplibBitstream {
    const uint8_t* base = nullptr;
    uint32_t length = 0;
    uint32_t offset = 0;  // never above length

    FilePtr file = nullptr;
    uint32_t start = 0;  // where the data begin in the file; positions count from here
};

/// Opens a file's data for reading.
JpegStatus complibOpenBitstreamFile(ComplibBitstream& stream, const std::string& path,
                                    uint32_t start = 0);
JpegStatus complibCreateBitstreamFile(ComplibBitstream& stream, const std::string& path);
/// Opens an existing file for reading and writing.
JpegStatus complibAppendBitstreamFile(ComplibBitstream& stream, const std::string& path);
JpegStatus complibCloseBitstreamFile(ComplibBitstream& stream);

/// Copies the next n bytes, or what is left of them; answers how many.
uint32_t complibReadBitstreamFile(ComplibBitstream& stream, uint8_t* destination, uint32_t n);
/// Only to a file. Answers n, or -1 on failure.
int64_t complibWriteBitstreamFile(ComplibBitstream& stream, const void* data, uint32_t n);
/// Answers the new position. In memory it stays within the data, and an unknown `whence` moves
/// nothing and answers 0.
int64_t complibSeekBitstreamFile(ComplibBitstream& stream, int64_t offset, int whence);
/// Copies n bytes of one file to where another stands.
JpegStatus complibDupBitstreamFile(ComplibBitstream& destination, ComplibBitstream& source,
                                   int64_t offset, uint32_t n);

/// The low n bytes of a value, most significant first.
void complibValToMem(uint8_t* destination, int n, uint32_t value);
/// The value of n such bytes.
uint32_t complibMemToVal(const uint8_t* source, int n);

}  // namespace nuv
