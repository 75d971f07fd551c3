// The stream: framing, window, and the greedy search for copies.
#include "compress/flate.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <limits>

#include "compress/flate_blocks.h"
#include "compress/flate_index.h"
#include "compress/flate_output.h"

namespace nuv {
namespace {

// Compresses a byte stream to zlib format, or to bare blocks, step by step as input and output
// space arrive. DFXzip first drains pending output, then lets compress_greedily or store read
// input into the window and turn it into blocks. These gather in State::out, from where hand_out
// moves them to the caller, and Z_FINISH adds the last block and the checksum. All progress is
// kept in State, so a call that ran out of room is simply repeated. Init comes before the other
// calls, Reset starts over with the same settings, and End frees the state.
constexpr unsigned kMinMatch = 3, kMaxMatch = 258;
/// Bytes ahead that let any match be followed by one more string.
constexpr unsigned kMinLookahead = kMaxMatch + kMinMatch + 1;
constexpr unsigned kMaxWindow = 1 << 15;
// The length field of a stored block has 16 bits.
constexpr unsigned kMaxStored = 0xFFFF;
constexpr int kStrategies = Z_HUFFMAN_ONLY + 1;

// A stream with a header stays at kInitial until the header is written; a raw one starts at kBusy.
// From kFinishing on, the last block is made and DFXzip accepts just Z_FINISH without new input.
enum class Status { kInitial, kBusy, kFinishing };
// kNeedMore covers both lack of input and lack of output space; DFXzip tells them apart by
// avail_out. kFinishStarted means that the last block is made but filled the output.
enum class Progress { kNeedMore, kBlockDone, kFinishStarted, kFinishDone };

/// All of a stream but the caller's record. Without pointers, so that it is copied as it is.
struct State {
    Status status;
    bool header;           // zlib header and checksum around the blocks
    bool trailer_written;  // the checksum is out, or there is none
    // Flush value of the latest call, or -1 when that call ended with the output full.
    int last_flush;
    bool store_only;  // level 0
    int strategy;
    unsigned longest_match, memory_level;

    unsigned window_bits, window_size;
    unsigned position, lookahead;  // the next byte to code and the bytes there are from it on
    int block_start;               // below 0 once the window has moved past it

    FlateOutput out;
    FlateBlocks blocks;
    TrigramIndex index;
    uint8_t window[2 * kMaxWindow + 8];  // whole words are read at its end

    // 16384 at memory level 8.
    unsigned symbol_capacity() const { return 64u << memory_level; }
    // With a 32 KB window this is 32506. A slide leaves at least this many bytes before the
    // position, so the source of a permitted copy is still in the window.
    unsigned max_distance() const { return window_size - kMinLookahead; }
};

State* state_of(const z_stream* stream) {
    return stream ? reinterpret_cast<State*>(stream->state) : nullptr;
}

// The memory comes from zalloc and no constructor runs, so DFXzipInit2_ and DFXzipReset have to
// set every field that is read later. The pointer is stored even when null, and then state_of
// reports a stream without a state.
State* new_state(z_stream* stream) {
    auto* state = static_cast<State*>(stream->zalloc(stream->opaque, 1, sizeof(State)));
    stream->state = reinterpret_cast<internal_state*>(state);
    return state;
}

voidpf allocate(voidpf, uInt items, uInt size) {
    return std::malloc(size_t{items} * size);
}
void release(voidpf, voidpf block) {
    std::free(block);
}

int fail(z_stream* stream, int code) {
    stream->msg = const_cast<char*>(code == Z_MEM_ERROR   ? "insufficient memory"
                                    : code == Z_BUF_ERROR ? "buffer error"
                                                          : "stream error");
    return code;
}

// total_out counts what the caller has received, not what still waits in `out`.
void hand_out(z_stream* stream, State& s) {
    const size_t count = s.out.take(stream->next_out, stream->avail_out);
    stream->next_out += count;
    stream->avail_out -= static_cast<uInt>(count);
    stream->total_out += count;
}

/// Moves the upper half of the window down, with everything that points into it.
void slide_window(State& s) {
    std::memcpy(s.window, s.window + s.window_size, s.window_size);
    s.position -= s.window_size;
    // May fall below 0 during a long block: 100 less 32768 is -32668. The block's length stays
    // right, because the position moved by the same amount.
    s.block_start -= static_cast<int>(s.window_size);
    s.index.slide();
}

void read_input(z_stream* stream, State& s, unsigned room) {
    const unsigned count = std::min(room, stream->avail_in);
    std::memcpy(s.window + s.position + s.lookahead, stream->next_in, count);
    // The checksum is over the uncompressed bytes, taken once as they enter the window.
    if (s.header) stream->adler = adler32(stream->adler, stream->next_in, count);
    stream->next_in += count;
    stream->avail_in -= count;
    stream->total_in += count;
    s.lookahead += count;
}

void fill_window(z_stream* stream, State& s) {
    do {
        // With 32 KB the slide comes at position 65274. Below that bound, and with fewer than
        // kMinLookahead bytes ahead, there is still room to read, so the loop makes progress.
        if (s.position >= s.window_size + s.max_distance()) slide_window(s);
        if (stream->avail_in == 0) return;
        const bool empty = s.position == 0 && s.lookahead == 0;
        // A fresh window takes one window size at first; later reads may fill both halves.
        read_input(stream, s, empty ? s.window_size : 2 * s.window_size - s.lookahead - s.position);
    } while (s.lookahead < kMinLookahead && stream->avail_in != 0);
}

/// Ends the block at the current position. False when there is no room for more output.
bool flush_block(z_stream* stream, State& s, bool last) {
    // The raw bytes are no longer complete once the start has left the window. Null keeps
    // write_block from choosing the stored form.
    const uint8_t* raw = s.block_start >= 0 ? s.window + s.block_start : nullptr;
    const size_t length = static_cast<size_t>(static_cast<int>(s.position) - s.block_start);
    if (s.store_only)
        FlateBlocks::write_stored(raw, length, last, s.out);
    else
        s.blocks.write_block(raw, length, last, s.out);
    s.block_start = static_cast<int>(s.position);
    hand_out(stream, s);
    // Output filled to its last byte counts as no room. The block itself is already made and its
    // rest waits in `out`, so it must not be made again.
    return stream->avail_out != 0;
}

// When the output fills up during a flush other than Z_FINISH, kNeedMore puts off the flush mark.
// The caller repeats the flush, which then ends one more block and writes the mark.
Progress flush_last_block(z_stream* stream, State& s, int flush) {
    const bool finish = flush == Z_FINISH;
    if (!flush_block(stream, s, finish))
        return finish ? Progress::kFinishStarted : Progress::kNeedMore;
    return finish ? Progress::kFinishDone : Progress::kBlockDone;
}

/// Bytes that agree at two places whose first three do, up to the longest match. May look past the
/// end of the data: the caller cuts the length.
unsigned match_length(const uint8_t* a, const uint8_t* b) {
    for (unsigned length = kMinMatch; length < kMaxMatch; length += 8) {
        uint64_t x, y;
        std::memcpy(&x, a + length, 8);
        std::memcpy(&y, b + length, 8);
        // On a little-endian machine the lowest differing byte is the first one in memory. If
        // bytes 3 to 7 agree and byte 8 differs, the count of zero bits is 40 to 47, and 3 + 5
        // gives 8.
        if (x != y) return length + static_cast<unsigned>(std::countr_zero(x ^ y)) / 8;
    }
    return kMaxMatch;
}

/// Length of the copy that can stand for the bytes at the current position, 0 when there is none.
/// Enters the string there in any case.
unsigned find_copy(State& s, unsigned& distance) {
    // Fewer than three bytes are no string, so nothing is entered for them.
    if (s.lookahead < kMinMatch) return 0;
    const unsigned candidate = s.index.enter(s.window, s.position);
    // The window's first place is never copied from.
    if (candidate == TrigramIndex::kNone || candidate == 0) return 0;
    distance = s.position - candidate;
    // Tested after the string was entered, so the index goes on growing under Z_HUFFMAN_ONLY and
    // serves a later change of strategy.
    if (distance > s.max_distance() || s.strategy == Z_HUFFMAN_ONLY) return 0;
    const unsigned length = match_length(s.window + candidate, s.window + s.position);
    // All three values are at least 3, so 0 can stand for no copy. The lookahead cuts off
    // agreement with stale bytes behind the data: 40 equal bytes with 10 ahead give 10.
    return std::min({length, s.longest_match, s.lookahead});
}

/// Takes the first copy offered at each position. Places inside a copy are not entered.
Progress compress_greedily(z_stream* stream, State& s, int flush) {
    for (;;) {
        if (s.lookahead < kMinLookahead) {
            fill_window(stream, s);
            // Without a flush it waits for more input, so that the end of one piece does not cut a
            // copy short. With a flush it codes down to the last byte.
            if (s.lookahead < kMinLookahead && flush == Z_NO_FLUSH) return Progress::kNeedMore;
            if (s.lookahead == 0) return flush_last_block(stream, s, flush);
        }
        unsigned distance = 0;
        unsigned length = find_copy(s, distance);
        if (length != 0) {
            s.blocks.add_copy(distance, length);
        } else {
            s.blocks.add_literal(s.window[s.position]);
            length = 1;
        }
        s.position += length;
        s.lookahead -= length;
        // The position has moved on already, so the flushed block includes the symbol just added.
        if (s.blocks.full() && !flush_block(stream, s, false)) return Progress::kNeedMore;
    }
}

/// Level 0: raw blocks, as long as the format and the window allow.
Progress store(z_stream* stream, State& s, int flush) {
    // 65531 at memory level 8 and 507 at level 1.
    const unsigned longest = std::min(kMaxStored, 4 * s.symbol_capacity() - 5);
    for (;;) {
        if (s.lookahead == 0) {
            fill_window(stream, s);
            if (s.lookahead == 0 && flush == Z_NO_FLUSH) return Progress::kNeedMore;
            if (s.lookahead == 0) return flush_last_block(stream, s, flush);
        }
        // The start is not below 0 here: a block goes out once it holds max_distance bytes, and a
        // slide comes only at a whole window more than that. With a 32 KB window, a first read of
        // 32768 bytes passes 32506 and goes out as one block.
        const unsigned begun = s.position - static_cast<unsigned>(s.block_start);
        const unsigned count = std::min(s.lookahead, longest - begun);
        s.position += count;
        s.lookahead -= count;
        // A block must be out before the window moves past its start.
        if (begun + count == longest || begun + count >= s.max_distance())
            if (!flush_block(stream, s, false)) return Progress::kNeedMore;
    }
}

void write_header(z_stream* stream, State& s) {
    constexpr unsigned kPresetDictionary = 0x20;
    // Before any data, DFXzipSetDictionary is what can have moved the position.
    const bool dictionary = s.position != 0;
    unsigned header = (Z_DEFLATED + ((s.window_bits - 8) << 4)) << 8;
    if (dictionary) header |= kPresetDictionary;
    // Makes the header a multiple of 31, as the format demands. 0x7800 leaves 30 and becomes
    // 0x7801; with a dictionary 0x7820 leaves 0 and becomes 0x783F.
    s.out.put_big_endian_16(header + 31 - header % 31);
    if (dictionary) {
        s.out.put_big_endian_16(static_cast<unsigned>(stream->adler >> 16));
        s.out.put_big_endian_16(static_cast<unsigned>(stream->adler & 0xFFFF));
    }
    // Up to here it held the dictionary's checksum; that of the data starts at 1.
    stream->adler = 1;
    s.status = Status::kBusy;
}

/// Marks the point of a flush in the data, so that an inflater can go up to it.
void write_flush_mark(State& s, int flush) {
    // The empty block of a partial flush takes 10 bits and can end inside a byte. The stored one
    // ends on a byte boundary, with the bytes 00 00 FF FF.
    if (flush == Z_PARTIAL_FLUSH)
        FlateBlocks::write_empty(s.out);
    else
        FlateBlocks::write_stored(s.window, 0, false, s.out);
    if (flush == Z_FULL_FLUSH) s.index.reset(s.window_bits);  // later data stand alone
}

}  // namespace

int DFXzipInit_(z_stream* stream, int level, const char* version, int stream_size) {
    return DFXzipInit2_(stream, level, Z_DEFLATED, MAX_WBITS, 8, Z_DEFAULT_STRATEGY, kMaxMatch,
                        version, stream_size);
}

int DFXzipInit2_(z_stream* stream, int /*level*/, int method, int window_bits, int memory_level,
                 int strategy, int longest_match, const char* version, int stream_size) {
    // Of the version just the first character is compared. The record size must match exactly, and
    // both are checked before the stream is touched.
    if (!version || version[0] != kFlateVersion[0] || stream_size != sizeof(z_stream))
        return Z_VERSION_ERROR;
    if (!stream) return Z_STREAM_ERROR;
    stream->msg = nullptr;
    if (!stream->zalloc) {
        stream->zalloc = allocate;
        stream->opaque = nullptr;
    }
    if (!stream->zfree) stream->zfree = release;

    // The sign picks the framing and the amount picks the window: -15 gives raw blocks with the
    // window of 15.
    const bool header = window_bits >= 0;
    if (!header) window_bits = -window_bits;
    if (memory_level < 1 || memory_level > 9 || method != Z_DEFLATED || window_bits < 9 ||
        window_bits > 15 || strategy < 0 || strategy >= kStrategies ||
        longest_match < static_cast<int>(kMinMatch) || longest_match > static_cast<int>(kMaxMatch))
        return Z_STREAM_ERROR;

    State* s = new_state(stream);
    if (!s) return fail(stream, Z_MEM_ERROR);
    s->header = header;
    // Stays false whatever level was passed; only DFXzipParams can turn on raw blocks.
    s->store_only = false;
    s->strategy = strategy;
    s->longest_match = static_cast<unsigned>(longest_match);
    s->memory_level = static_cast<unsigned>(memory_level);
    s->window_bits = static_cast<unsigned>(window_bits);
    s->window_size = 1u << window_bits;
    // Sets the remaining fields, and needs the window bits and memory level from above to size the
    // index and the block.
    return DFXzipReset(stream);
}

int DFXzipReset(z_stream* stream) {
    State* s = state_of(stream);
    if (!s || !stream->zalloc || !stream->zfree) return Z_STREAM_ERROR;
    stream->total_in = stream->total_out = 0;
    stream->msg = nullptr;
    stream->data_type = Z_UNKNOWN;
    stream->adler = 1;
    s->status = s->header ? Status::kInitial : Status::kBusy;
    s->trailer_written = !s->header;
    s->last_flush = Z_NO_FLUSH;
    s->position = s->lookahead = 0;
    s->block_start = 0;
    s->out.clear();
    s->blocks.reset(s->symbol_capacity());
    // The window keeps its old bytes. With the position at 0 and the index reset, they are not
    // used as copies.
    s->index.reset(s->window_bits);
    return Z_OK;
}

int DFXzip(z_stream* stream, int flush) {
    State* state = state_of(stream);
    if (!state || flush < Z_NO_FLUSH || flush > Z_FINISH) return Z_STREAM_ERROR;
    State& s = *state;
    if (!stream->next_out || (!stream->next_in && stream->avail_in != 0) ||
        (s.status == Status::kFinishing && flush != Z_FINISH))
        return fail(stream, Z_STREAM_ERROR);
    if (stream->avail_out == 0) return fail(stream, Z_BUF_ERROR);

    // After a flush cut short by the output space, the same one may be asked for again.
    constexpr int kIncomplete = -1;
    const int previous_flush = s.last_flush;
    s.last_flush = flush;
    // The -1 lies below all flush values, so the test for a repeated flush further down lets the
    // same one through next time.
    const auto wait_for_room = [&] {
        if (stream->avail_out == 0) s.last_flush = kIncomplete;
        return stream->avail_out == 0;
    };

    if (s.status == Status::kInitial) write_header(stream, s);
    if (!s.out.empty()) {
        hand_out(stream, s);
        if (wait_for_room()) return Z_OK;
    } else if (stream->avail_in == 0 && flush <= previous_flush && flush != Z_FINISH) {
        // The same or a lower flush again, with no input and nothing pending, has no work to do. A
        // second Z_SYNC_FLUSH in a row ends here, and the stream can still be used.
        return fail(stream, Z_BUF_ERROR);
    }
    if (s.status == Status::kFinishing && stream->avail_in != 0) return fail(stream, Z_BUF_ERROR);

    // Bytes may be left in the window after avail_in has reached 0, when an earlier call ran out
    // of room. Once the last block is made, a repeated Z_FINISH skips this and goes on to the
    // checksum.
    if (stream->avail_in != 0 || s.lookahead != 0 ||
        (flush != Z_NO_FLUSH && s.status != Status::kFinishing)) {
        const Progress progress =
            s.store_only ? store(stream, s, flush) : compress_greedily(stream, s, flush);
        if (progress == Progress::kFinishStarted || progress == Progress::kFinishDone)
            s.status = Status::kFinishing;
        if (progress == Progress::kNeedMore || progress == Progress::kFinishStarted) {
            // Called for its effect on last_flush; both outcomes return Z_OK.
            wait_for_room();
            return Z_OK;
        }
        if (progress == Progress::kBlockDone) {
            write_flush_mark(s, flush);
            hand_out(stream, s);
            if (wait_for_room()) return Z_OK;
        }
    }

    if (flush != Z_FINISH) return Z_OK;
    if (s.trailer_written) return Z_STREAM_END;
    s.out.put_big_endian_16(static_cast<unsigned>(stream->adler >> 16));
    s.out.put_big_endian_16(static_cast<unsigned>(stream->adler & 0xFFFF));
    // Set before the bytes are handed out: if there is room for one of the four, the next call
    // sends the other three and no second checksum.
    s.trailer_written = true;
    hand_out(stream, s);
    return s.out.empty() ? Z_STREAM_END : Z_OK;
}

int DFXzipEnd(z_stream* stream) {
    State* s = state_of(stream);
    if (!s) return Z_STREAM_ERROR;
    // A raw stream is busy from its reset on, so ending it unused also gives Z_DATA_ERROR. The
    // state is freed in either case.
    const bool unfinished = s->status == Status::kBusy;
    stream->zfree(stream->opaque, s);
    stream->state = nullptr;
    return unfinished ? Z_DATA_ERROR : Z_OK;
}

int DFXzipParams(z_stream* stream, int level, int strategy) {
    State* s = state_of(stream);
    if (!s) return Z_STREAM_ERROR;
    if (level == Z_DEFAULT_COMPRESSION) level = 6;
    if (level < 0 || level > 9 || strategy < 0 || strategy >= kStrategies) return Z_STREAM_ERROR;
    // Levels above 0 all compress alike, so only a change from or to 0 ends the block.
    const bool store_only = level == 0;
    if (store_only != s->store_only && stream->total_in != 0) {
        const int result = DFXzip(stream, Z_PARTIAL_FLUSH);
        // Z_BUF_ERROR may just mean that there was nothing to flush, so the test below decides.
        // When that one returns it, the settings are unchanged and the call can be repeated with
        // more output space.
        if (result != Z_OK && result != Z_BUF_ERROR) return result;
        // Symbols not yet written belong to the old way.
        if (stream->avail_in != 0 || s->lookahead != 0 ||
            s->block_start != static_cast<int>(s->position))
            return Z_BUF_ERROR;
    }
    s->store_only = store_only;
    s->strategy = strategy;
    return Z_OK;
}

int DFXzipSetDictionary(z_stream* stream, const uint8_t* dictionary, size_t length) {
    State* s = state_of(stream);
    if (!s || !dictionary || s->status != Status::kInitial) return Z_STREAM_ERROR;
    stream->adler = adler32_z(stream->adler, dictionary, length);
    // Too short to hold a string to copy. The position stays 0, so the header does not announce a
    // dictionary.
    if (length < kMinMatch) return Z_OK;

    // Copies cannot reach further back, so the tail is kept: of 40000 bytes the last 32506 with a
    // 32 KB window. The checksum above still covers all of them.
    const size_t kept = std::min<size_t>(length, s->max_distance());
    std::memcpy(s->window, dictionary + length - kept, kept);
    s->position = static_cast<unsigned>(kept);
    // Keeps the dictionary's bytes out of the first block.
    s->block_start = static_cast<int>(kept);
    for (unsigned place = 0; place + kMinMatch <= kept; ++place)
        s->index.enter(s->window, place);
    return Z_OK;
}

int DFXzipCopy(z_stream* destination, z_stream* source) {
    const State* s = state_of(source);
    if (!s || !destination) return Z_STREAM_ERROR;
    *destination = *source;
    // Replaces the pointer just copied from the source, so that the two streams do not share a
    // state even when the allocation fails.
    State* copy = new_state(destination);
    if (!copy) return Z_MEM_ERROR;
    std::memcpy(copy, s, sizeof *s);
    return Z_OK;
}

int compress(uint8_t* destination, size_t* length, const uint8_t* source, size_t source_length) {
    return compress2(destination, length, source, source_length, Z_DEFAULT_COMPRESSION);
}

int compress2(uint8_t* destination, size_t* length, const uint8_t* source, size_t source_length,
              int level) {
    constexpr size_t kMost = std::numeric_limits<uInt>::max();
    // The stream counts its input in a uInt, so a longer source cannot be given in one piece.
    if (source_length > kMost) return Z_BUF_ERROR;
    z_stream stream{};
    stream.next_in = const_cast<uint8_t*>(source);
    stream.avail_in = static_cast<uInt>(source_length);
    stream.next_out = destination;
    stream.avail_out = static_cast<uInt>(std::min(*length, kMost));

    int result = DFXzipInit_(&stream, level, kFlateVersion, sizeof stream);
    if (result != Z_OK) return result;
    // All input is there, so one call must finish, and Z_OK means that the room ran out. Empty
    // input gives 8 bytes: 2 of header, 2 for a block in fixed codes and 4 of checksum.
    result = DFXzip(&stream, Z_FINISH);
    *length = stream.total_out;
    DFXzipEnd(&stream);
    if (result == Z_STREAM_END) return Z_OK;
    return result == Z_OK ? Z_BUF_ERROR : result;
}

}  // namespace nuv
