// Writer and reader of the page container file.
//
// The file is a 32-byte header and then page after page, each a page record, its object entries and
// its objects; every page record links to the next. Single pages travel through the library in the
// same form, as one-page container images (common/daof.h).
#pragma once

#include <cstdint>

#include "common/daof.h"
#include "common/image.h"
#include "platform/input_device.h"
#include "writers/output_device.h"

namespace nuv {

struct ContainerWriter {
    OutputDevice device;
    uint8_t header[kNuvHeaderSize] = {};  // as in the file: page count and total size are current
    uint8_t last_record[kNuvPageRecordSize] = {};
    uint32_t last_position = 0;  // where that record is in the file
};

/// Opens a container for writing. Null on failure, with the reason in *status: -1902 no memory, or
/// the output device's code. A null path gives a writer without an output.
ContainerWriter* NUV_WriteStart(const char* path, int* status);
/// Appends a page. Its object offsets become those in the file, in place. -1901 null argument,
/// -1910 not one page, of another version, or the file would pass 2 GB; else the output device's
/// code.
int NUV_WriteNUV(ContainerWriter* writer, uint8_t* page);
/// Closes the file, gives its size and frees the writer. -1915 when no page was written.
int NUV_WriteEnd(ContainerWriter** writer, uint32_t* size);
int NUV_WriteCurSize(const ContainerWriter* writer, uint32_t* size);

struct ContainerReader {
    InputDevice device;
    uint8_t header[kNuvHeaderSize] = {};
    uint32_t pages_read = 0;
    uint32_t next_position = 0;  // of the next page record
};

// Results of the reader: 0; -100 no memory; -104 null argument; -111 the file can't be opened or
// read; -112 too many objects in a page, or no open file to close; -115 not a sound container file.

int NUV_ReadStart(const char* path, ContainerReader* reader);
/// The next page as a one-page container image; null behind the last. Its objects lie inside the
/// page, but what they hold is unchecked: see nuvpage_valid.
int NUV_ReadNUV(ContainerReader* reader, ByteBlock* page);
int NUV_ReadEnd(ContainerReader* reader);

}  // namespace nuv
