// Streams whose length is known only when they are written.
//
// Such a stream is built in memory first, if possible in the scratch area of the page: then its
// object can begin with the length. A stream that doesn't fit goes straight to the output, with its
// length in an object of its own behind it. There it is compressed only if the output is a buffer,
// where a failure can be taken back.
#include <algorithm>
#include <climits>
#include <optional>
#include <utility>

#include "common/image.h"
#include "compress/flate.h"
#include "writers/pdf/writer_state.h"

namespace nuv {

namespace {

constexpr int kPdfFlateFailed = -1;

constexpr uint32_t kShortestCompressed = 100;

/// Compresses what is written to the writer while it lives.
class Compression {
  public:
    explicit Compression(PdfWriter& writer) : writer_(writer) {
        constexpr int kAnyLevel = -1;
        started_ = DFXzipInit_(&stream_, kAnyLevel, kFlateVersion, sizeof stream_) == Z_OK;
        if (!started_) return;
        stream_.next_out = writer.staging.data();
        stream_.avail_out = writer.staging.size();
        writer.compressor = &stream_;
    }
    ~Compression() {
        if (!started_) return;
        writer_.compressor = nullptr;
        DFXzipEnd(&stream_);
    }
    Compression(const Compression&) = delete;
    Compression& operator=(const Compression&) = delete;

    bool started() const { return started_; }
    int finish();

  private:
    PdfWriter& writer_;
    z_stream stream_{};
    bool started_ = false;
};

/// Sends the compressed bytes collected so far to the device.
int flush_staging(PdfWriter& writer) {
    z_stream& stream = *writer.compressor;
    const size_t n = writer.staging.size() - stream.avail_out;
    if (n == 0) return 0;  // the device takes no empty writes
    stream.next_out = writer.staging.data();
    stream.avail_out = writer.staging.size();
    return KZOUT_dataoutput(&writer.device, writer.staging.data(), static_cast<int32_t>(n));
}

int Compression::finish() {
    for (;;) {
        const int result = DFXzip(&stream_, Z_FINISH);
        if (result != Z_OK && result != Z_STREAM_END) return kPdfFlateFailed;
        if (const int status = flush_staging(writer_)) return status;
        if (result == Z_STREAM_END) return 0;
    }
}

int compress_input(PdfWriter& writer, const void* data, uint32_t n) {
    z_stream& stream = *writer.compressor;
    stream.next_in = static_cast<Bytef*>(const_cast<void*>(data));
    stream.avail_in = n;
    while (stream.avail_in > 0) {
        if (DFXzip(&stream, Z_NO_FLUSH) != Z_OK) return kPdfFlateFailed;
        if (stream.avail_out > 0) continue;
        if (const int status = flush_staging(writer)) return status;
    }
    return 0;
}

/// Sends what is written into a block of memory while it lives.
class MemoryOutput {
  public:
    MemoryOutput(PdfWriter& writer, uint8_t* block, uint32_t size)
        : writer_(writer), document_(std::exchange(writer.device, {block, size, 0, 0})) {}
    ~MemoryOutput() { writer_.device = document_; }
    MemoryOutput(const MemoryOutput&) = delete;
    MemoryOutput& operator=(const MemoryOutput&) = delete;

    uint32_t size() const { return writer_.device.current; }

  private:
    PdfWriter& writer_;
    OutputDevice document_;
};

/// What a body of this size probably takes when compressed.
uint32_t compressed_estimate(uint32_t size) {
    if (size >= 512000) return size / 3;
    if (size >= 51200) return size / 2;
    return size * 3 / 4 + 100;
}

/// A body built in memory; `data` is null when that was not possible.
struct StreamBody {
    const uint8_t* data = nullptr;
    uint32_t size = 0;
    bool compressed = false;
    ByteBlock block;  // holds the data when the scratch area was too small
};

StreamBody build_in_memory(PdfWriter& writer, uint32_t size_hint, const StreamProducer& producer,
                           bool compress) {
    StreamBody body;
    std::optional<Compression> compression;
    if (compress) compression.emplace(writer);
    body.compressed = compress && compression->started();

    const uint32_t needed = body.compressed ? compressed_estimate(size_hint) : size_hint;
    ScratchArea room = writer.scratch;
    if (room.size < needed || room.size == 0) {
        if (!body.compressed) return body;
        body.block = new_bytes(needed);
        room = {body.block.get(), needed};
        if (!room.data) return body;
    }

    const MemoryOutput output(writer, room.data, room.size);
    int status = producer(writer);
    if (!status && body.compressed) status = compression->finish();
    if (!status) {
        body.data = room.data;
        body.size = output.size();
    }
    return body;
}

/// The stream and its length straight to the output, under two numbers that are reserved already.
int write_through(PdfWriter& writer, int32_t object, const StreamProducer& producer,
                  bool compress) {
    int status = SetCurrentOffsetToObject(writer, object);
    if (!status) {
        status = PDF_write(writer, object, " 0 obj\n<< ", compress ? "/Filter /FlateDecode " : "",
                           "/Length ", object + 1,
                           compress ? " 0 R >>\nstream\n" : " 0 R >> \nstream\n");
    }
    if (status) return status;

    const uint32_t begin = document_position(writer);
    if (compress) {
        Compression compression(writer);
        status = compression.started() ? producer(writer) : kPdfFlateFailed;
        if (!status) status = compression.finish();
    } else {
        status = producer(writer);
    }
    const uint32_t length = document_position(writer) - begin;
    if (!status) status = PDF_write(writer, "\nendstream\nendobj\n");
    return status ? status : WriteLengthObject(writer, object + 1, length);
}

}  // namespace

int PDF_Zdataout(PdfWriter& writer, const void* data, size_t n) {
    if (n == 0) return 0;
    if (n > INT_MAX) return NUV_ERR_W_OBJECT;
    if (writer.compressor) return compress_input(writer, data, static_cast<uint32_t>(n));
    return KZOUT_dataoutput(&writer.device, data, static_cast<int32_t>(n));
}

bool compress_stream(uint8_t* destination, size_t* length, const uint8_t* source, size_t n) {
    constexpr size_t kFilterName = 21;
    return compress(destination, length, source, n) == Z_OK && *length + kFilterName < n;
}

int PDF_convshortstream(const uint8_t* source, size_t n, uint8_t* destination, size_t* length) {
    if (n > *length) return NUV_ERR_W_OBJECT;
    std::copy_n(source, n, destination);
    *length = n;
    return 0;
}

int PDF_CreateStreamObject(PdfWriter& writer, uint32_t size_hint, const StreamProducer& producer,
                           bool compress, int32_t* object) {
    compress = compress && size_hint >= kShortestCompressed;
    const StreamBody body = build_in_memory(writer, size_hint, producer, compress);
    if (body.data) return WriteSimpleObject(writer, body.data, body.size, body.compressed, object);

    if (const int status = GetAndReserveObject(writer, 1, object)) return status;
    const bool to_buffer = writer.device.capacity != 0;
    if (compress && to_buffer) {
        const uint32_t begin = document_position(writer);
        if (write_through(writer, *object, producer, true) == 0) return 0;
        if (const int status = KZOUT_seek(&writer.device, begin)) return status;
    }
    return write_through(writer, *object, producer, false);
}

}  // namespace nuv
