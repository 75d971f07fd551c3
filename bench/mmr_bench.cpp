// MMR against libtiff's Group 4 encoder.
#include <benchmark/benchmark.h>

#include "compress/mmr.h"
#include "page.h"

#ifdef NUV_HAVE_LIBTIFF
#include <tiffio.h>

#include <algorithm>
#include <cstring>
#endif

namespace nuv::bench {
namespace {

// Times Group 4 coding of the bilevel page by encode_mmr and, where it is built in, by libtiff.
// libtiff codes through an open TIFF, so MemoryFile plays the file and keeps the disk out of the
// times. Both benchmarks end here: the speed counts raw page bytes, and the size is the coded
// length of the last round, for libtiff without the header and directory around it.
void report(benchmark::State& state, const Page& page, int64_t length) {
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * page.bilevel.size()));
    state.counters["size"] = static_cast<double>(length);
}

void mmr_nuv(benchmark::State& state) {
    const Page& page = a4_page(static_cast<int>(state.range(0)));
    std::vector<uint8_t> out(page.bilevel.size());
    int64_t length = 0;
    for (auto _ : state) {
        length = encode_mmr(page.bilevel.data(), page.bilevel_row_bytes, page.width, page.height,
                            out.data(), out.size() / 2);
        if (length < 0) state.SkipWithError("not encoded");
    }
    report(state, page, length);
}
BENCHMARK(mmr_nuv)->Arg(300)->Arg(600)->ArgName("dpi")->Unit(benchmark::kMicrosecond);

#ifdef NUV_HAVE_LIBTIFF
/// A TIFF file in memory, as far as writing one strip needs it.
struct MemoryFile {
    // Sized before the file is opened; write copies to position and does not enlarge it.
    std::vector<uint8_t> bytes;
    // end is the furthest point written, so it stays when libtiff seeks back to fill in the
    // header.
    size_t position = 0, end = 0;

    // The handle is the address of the MemoryFile that was given to TIFFClientOpen.
    static MemoryFile& of(thandle_t handle) { return *static_cast<MemoryFile*>(handle); }
    static tmsize_t read(thandle_t, void*, tmsize_t) { return 0; }
    static tmsize_t write(thandle_t handle, void* data, tmsize_t size) {
        MemoryFile& file = of(handle);
        std::memcpy(file.bytes.data() + file.position, data, static_cast<size_t>(size));
        file.position += static_cast<size_t>(size);
        file.end = std::max(file.end, file.position);
        return size;
    }
    static toff_t seek(thandle_t handle, toff_t offset, int whence) {
        MemoryFile& file = of(handle);
        // As with fseek, the offset counts from the current position, from the end or, for
        // SEEK_SET, from 0.
        file.position = offset + (whence == SEEK_CUR   ? file.position
                                  : whence == SEEK_END ? file.end
                                                       : 0);
        return file.position;
    }
    static int close(thandle_t) { return 0; }
    static toff_t size(thandle_t handle) { return of(handle).end; }
};

void mmr_libtiff(benchmark::State& state) {
    const Page& page = a4_page(static_cast<int>(state.range(0)));
    MemoryFile file;
    // The 4096 bytes beyond the raw size are for the header and the directory.
    file.bytes.resize(page.bilevel.size() + 4096);
    std::vector<uint8_t> rows = page.bilevel;  // the library takes them as writable
    uint64_t length = 0;
    for (auto _ : state) {
        // Empties the file for the next round. With the old end kept, a seek to the end would put
        // the new strip behind the last round's file, and the buffer would fill up round by round.
        file.position = file.end = 0;
        // The m in the mode turns off memory mapping, so the two mapping functions can be null.
        TIFF* tiff =
            TIFFClientOpen("page", "wm", &file, MemoryFile::read, MemoryFile::write,
                           MemoryFile::seek, MemoryFile::close, MemoryFile::size, nullptr, nullptr);
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, page.width);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, page.height);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 1);
        TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 1);
        // Says that 0 is white, as in page.bilevel, where set bits are black.
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
        TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
        // One strip holds the whole page, so a single write codes it all and the size of strip 0
        // is the full coded length.
        TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, page.height);
        if (TIFFWriteEncodedStrip(tiff, 0, rows.data(), static_cast<tmsize_t>(rows.size())) < 0)
            state.SkipWithError("not encoded");
        // Has to be asked before TIFFClose, which frees the handle.
        length = TIFFRawStripSize64(tiff, 0);
        TIFFClose(tiff);
    }
    report(state, page, static_cast<int64_t>(length));
}
BENCHMARK(mmr_libtiff)->Arg(300)->Arg(600)->ArgName("dpi")->Unit(benchmark::kMicrosecond);
#endif

}  // namespace
}  // namespace nuv::bench
