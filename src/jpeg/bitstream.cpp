/*
 * Serves JPEG bytes from either of two sources behind one set of calls: an open file takes
 * precedence, and without one the reads and seeks work on the caller's memory through base, length
 * and offset. Writing needs a file. Positions in a file are counted from start, so callers use the
 * same offsets for either source. Copying between streams is built from the seek, read and write
 * calls here.
 */
#include "jpeg/bitstream.h"

#include <algorithm>
#include <cstring>

namespace nuv {

JpegStatus complibOpenBitstreamFile(ComplibBitstream& stream, const std::string& path,
                                    uint32_t start) {
    stream = {};
    stream.file = complibOpenFile(path, FileAccess::read);
    if (!stream.file) return kJpegFileNotOpened;
    stream.start = start;
    // The seek answers a position relative to start, so 0 means the file really stands at start.
    if (complibSeekBitstreamFile(stream, 0, SEEK_SET) == 0) return kJpegOk;
    stream.file.reset();
    return kJpegNoSuchOffset;
}

JpegStatus complibCreateBitstreamFile(ComplibBitstream& stream, const std::string& path) {
    stream = {};
    stream.file = complibCreateFile(path);
    return stream.file ? kJpegOk : kJpegFileNotOpened;
}

JpegStatus complibAppendBitstreamFile(ComplibBitstream& stream, const std::string& path) {
    stream = {};
    stream.file = complibOpenFile(path, FileAccess::read_write);
    return stream.file ? kJpegOk : kJpegFailure;
}

JpegStatus complibCloseBitstreamFile(ComplibBitstream& stream) {
    return stream.file ? complibCloseFile(std::move(stream.file)) : kJpegOk;
}

uint32_t complibReadBitstreamFile(ComplibBitstream& stream, uint8_t* destination, uint32_t n) {
    if (stream.file) {
        const int64_t count = complibReadFile(stream.file.get(), destination, n);
        // A failed read looks like the end of the data: both answer 0.
        return count < 0 ? 0 : static_cast<uint32_t>(count);
    }
    // The subtraction cannot wrap, since offset never passes length.
    n = std::min(n, stream.length - stream.offset);
    if (n) std::memcpy(destination, stream.base + stream.offset, n);
    stream.offset += n;
    return n;
}

int64_t complibWriteBitstreamFile(ComplibBitstream& stream, const void* data, uint32_t n) {
    return stream.file ? complibWriteFile(stream.file.get(), data, n) : -1;
}

int64_t complibSeekBitstreamFile(ComplibBitstream& stream, int64_t offset, int whence) {
    if (stream.file) {
        // Only an absolute offset needs start added; the other two origins are already places in
        // the file.
        if (whence == SEEK_SET) offset += stream.start;
        const int64_t position = complibSeekFile(stream.file.get(), offset, whence);
        return position < 0 ? -1 : position - stream.start;
    }
    if (whence != SEEK_SET && whence != SEEK_CUR && whence != SEEK_END) return 0;
    const int64_t from = whence == SEEK_SET   ? 0
                         : whence == SEEK_CUR ? stream.offset
                                              : stream.length;
    // Summed in 64 bits, so a step back below zero is clamped, not wrapped. With length 100 and
    // offset 90, a step of 20 from the current place ends at 100.
    stream.offset = static_cast<uint32_t>(std::clamp<int64_t>(from + offset, 0, stream.length));
    return stream.offset;
}

JpegStatus complibDupBitstreamFile(ComplibBitstream& destination, ComplibBitstream& source,
                                   int64_t offset, uint32_t n) {
    // In memory an offset beyond the data is clamped, so the answer differs and the copy is
    // refused.
    if (complibSeekBitstreamFile(source, offset, SEEK_SET) != offset) return kJpegFailure;
    uint8_t piece[4096];
    while (n > 0) {
        const uint32_t count = std::min<uint32_t>(n, sizeof piece);
        // A short read fails the whole copy; pieces written before it stay in the destination.
        if (complibReadBitstreamFile(source, piece, count) != count ||
            complibWriteBitstreamFile(destination, piece, count) != count)
            return kJpegFailure;
        n -= count;
    }
    return kJpegOk;
}

void complibValToMem(uint8_t* destination, int n, uint32_t value) {
    // Filled from the last byte back: 0x1234 in two bytes gives 0x12, 0x34.
    for (int i = n - 1; i >= 0; --i, value >>= 8)
        destination[i] = static_cast<uint8_t>(value);
}

uint32_t complibMemToVal(const uint8_t* source, int n) {
    uint32_t value = 0;
    for (int i = 0; i < n; ++i)
        value = value << 8 | source[i];
    return value;
}

}  // namespace nuv
