/*
 * Tests a Flate compressor with zlib's stream interface in three ways. Its output is inflated by
 * zlib and compared with the source; without copies it must equal zlib's output byte for byte; and
 * with copies it must equal that of a plain model of the matching rule, built on the same block
 * writer. Stream feeds the compressor and gathers its output, and samples() supplies data that
 * strains different limits. The remaining tests cover errors, flushes, a change of level,
 * dictionaries and copied streams.
 */
#include "compress/flate.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <memory>
#include <numeric>
#include <random>
#include <string>
#include <vector>

#include "compress/flate_blocks.h"

namespace nuv {
namespace {

using Bytes = std::vector<uint8_t>;

Bytes random_bytes(size_t size, uint8_t mask = 0xFF) {
    std::minstd_rand random(7);
    Bytes bytes(size);
    for (uint8_t& byte : bytes)
        byte = static_cast<uint8_t>(random() >> 8) & mask;
    return bytes;
}

// Text from at most 500 different words: the outer generator picks a seed, and the same seed
// spells the same word again. The length limit is drawn anew for each letter but stays between 3
// and 9, and so does the word's length.
Bytes words(size_t size) {
    std::minstd_rand random(3);
    Bytes bytes;
    while (bytes.size() < size) {
        std::minstd_rand letters(random() % 500 + 1);
        for (size_t i = 0; i < 3 + letters() % 7; ++i)
            bytes.push_back(static_cast<uint8_t>('a' + letters() % 26));
        bytes.push_back(' ');
    }
    bytes.resize(size);
    return bytes;
}

// Appends whole copies, so the result may be longer than `size`: parts of 32500 bytes for 200000
// give 7 copies, 227500 bytes. `part` must not be empty.
Bytes repeated(const Bytes& part, size_t size) {
    Bytes bytes;
    while (bytes.size() < size)
        bytes.insert(bytes.end(), part.begin(), part.end());
    return bytes;
}

/// Name and data of what the tests compress.
const std::map<std::string, Bytes>& samples() {
    static const std::map<std::string, Bytes> all = {
        {"nothing", {}},
        {"two bytes", {1, 2}},
        {"text", words(150000)},
        {"noise", random_bytes(100000)},
        {"zeros", Bytes(200000)},
        {"repeats as far back as the window", repeated(random_bytes(32500), 200000)},
        // All second bytes share one pool of the index, which is soon full.
        {"noise of few values", random_bytes(200000, 0x1F)},
    };
    return all;
}

// Takes unfinished streams too, since zlib answers Z_OK for data that was merely flushed. Negative
// window bits mean raw deflate data without header and checksum.
Bytes inflated(const Bytes& data, size_t size, int window_bits = 15, const Bytes& dictionary = {}) {
    // The spare byte lets a stream that yields too much show up as a longer result, and keeps the
    // buffer non-empty for an empty source.
    Bytes out(size + 1);
    z_stream stream{};
    inflateInit2(&stream, window_bits);
    stream.next_in = const_cast<uint8_t*>(data.data());
    stream.avail_in = static_cast<uInt>(data.size());
    stream.next_out = out.data();
    stream.avail_out = static_cast<uInt>(out.size());
    int result = inflate(&stream, Z_SYNC_FLUSH);
    if (result == Z_NEED_DICT) {
        inflateSetDictionary(&stream, dictionary.data(), static_cast<uInt>(dictionary.size()));
        result = inflate(&stream, Z_SYNC_FLUSH);
    }
    EXPECT_TRUE(result == Z_OK || result == Z_STREAM_END) << result;
    // Input left over would mean bytes after the end of the stream.
    EXPECT_EQ(stream.avail_in, 0u);
    out.resize(stream.total_out);
    inflateEnd(&stream);
    return out;
}

/// A compressing stream that ends with its scope.
struct Stream : z_stream {
    explicit Stream(int window_bits = 15, int memory_level = 8, int strategy = 0) : z_stream{} {
        EXPECT_EQ(DFXzipInit2_(this, 1, Z_DEFLATED, window_bits, memory_level, strategy, 258,
                               kFlateVersion, sizeof(z_stream)),
                  Z_OK);
    }
    ~Stream() { DFXzipEnd(this); }

    /// Compresses `source` with `room` bytes of output space at a time.
    void feed(const uint8_t* source, size_t size, int flush, size_t room = 1 << 16) {
        next_in = const_cast<uint8_t*>(source);
        avail_in = static_cast<uInt>(size);
        int result;
        // Room left in the buffer means that the input is used up and nothing waits to be written;
        // when finishing, only Z_STREAM_END tells that the checksum is out as well. The buffer
        // lives for one round, so next_out is no longer valid after feed returns.
        do {
            Bytes part(room);
            next_out = part.data();
            avail_out = static_cast<uInt>(room);
            result = DFXzip(this, flush);
            out.insert(out.end(), part.data(), next_out);
            ASSERT_TRUE(result == Z_OK || result == Z_STREAM_END) << result;
        } while (avail_out == 0 || (flush == Z_FINISH && result != Z_STREAM_END));
    }
    void feed(const Bytes& source, int flush) { feed(source.data(), source.size(), flush); }

    Bytes out;
};

Bytes compressed(const Bytes& source) {
    Bytes out(source.size() + source.size() / 100 + 100);
    size_t length = out.size();
    EXPECT_EQ(nuv::compress(out.data(), &length, source.data(), source.size()), Z_OK);
    out.resize(length);
    return out;
}

TEST(Flate, InflatesToTheSourceWhenFedInPieces) {
    struct Case {
        int window_bits, memory_level;
        size_t piece, room;
    };
    for (const auto& [name, source] : samples()) {
        for (const Case c :
             {Case{15, 8, 4099, 61}, {15, 9, 100000, 70000}, {9, 1, 13, 1009}, {-12, 3, 700, 7}}) {
            SCOPED_TRACE(name + ", window bits " + std::to_string(c.window_bits));
            Stream stream(c.window_bits, c.memory_level);
            size_t at = 0;
            // Stops while at least one byte is left, so the finishing call gets the rest. The
            // empty sample goes straight to that call.
            for (; at + c.piece < source.size(); at += c.piece)
                stream.feed(source.data() + at, c.piece, Z_NO_FLUSH, c.room);
            stream.feed(source.data() + at, source.size() - at, Z_FINISH, c.room);
            EXPECT_TRUE(inflated(stream.out, source.size(), c.window_bits) == source);
        }
    }
}

TEST(Flate, BlocksWithoutCopiesAreZlibsToTheByte) {
    Bytes steep;  // frequencies that ask for codes longer than allowed
    // Value i occurs as often as the i-th Fibonacci number, 1, 1, 2, 3, 5 up to 6765 times. Such
    // counts turn a Huffman tree into almost a chain, deeper than the 15 bits deflate allows.
    for (size_t i = 0, a = 1, b = 1; i < 20; ++i, b += a, a = b - a)
        steep.insert(steep.end(), a, i);
    std::shuffle(steep.begin(), steep.end(), std::minstd_rand(5));
    auto sources = samples();
    sources["steep"] = steep;
    for (const auto& [name, source] : sources) {
        // Without copies the bytes depend only on where blocks end and how they are coded. Level,
        // window bits and memory level must match those given to zlib below.
        Stream stream(15, 8, Z_HUFFMAN_ONLY);
        stream.feed(source, Z_FINISH);

        z_stream zlib{};
        deflateInit2(&zlib, 1, Z_DEFLATED, 15, 8, Z_HUFFMAN_ONLY);
        Bytes expected(source.size() + 1000);
        zlib.next_in = const_cast<uint8_t*>(source.data());
        zlib.avail_in = static_cast<uInt>(source.size());
        zlib.next_out = expected.data();
        zlib.avail_out = static_cast<uInt>(expected.size());
        EXPECT_EQ(deflate(&zlib, Z_FINISH), Z_STREAM_END);
        expected.resize(zlib.total_out);
        deflateEnd(&zlib);
        EXPECT_TRUE(stream.out == expected) << name;
    }
}

/// The rule for copies in its plainest form: one map from strings to their latest place, a limit
/// for each pool, places forgotten by halves of the window.
Bytes compressed_by_the_rule(const Bytes& source) {
    constexpr size_t kHalf = 32768, kAhead = 262;
    std::map<uint32_t, size_t> places;
    size_t used[8] = {};
    auto blocks = std::make_unique<FlateBlocks>();
    auto output = std::make_unique<FlateOutput>();
    blocks->reset(16384);
    output->clear();
    // The zlib header: deflate with a 32K window, and a second byte that makes the pair a multiple
    // of 31 (0x7801 = 31 * 991).
    output->put_big_endian_16(0x7801);
    Bytes out;
    size_t base = 0, block = 0, at = 0;
    const auto end_block = [&](bool last) {
        // The raw bytes of a block are handed over only while its start is still inside the
        // window; otherwise the writer gets a null pointer.
        blocks->write_block(block >= base ? &source[block] : nullptr, at - block, last, *output);
        block = at;
        Bytes part(FlateOutput::kCapacity);
        part.resize(output->take(part.data(), part.size()));
        out.insert(out.end(), part.begin(), part.end());
    };
    while (at < source.size()) {
        // The window moves once `at` is more than 65536 - 262 = 65274 past its base. Places in the
        // half left behind are dropped, and their pools regain the room.
        if (at - base > 2 * kHalf - kAhead) {
            base += kHalf;
            for (auto i = places.begin(); i != places.end();) {
                if (i->second >= base) {
                    ++i;
                } else {
                    --used[i->first >> 13 & 7];
                    i = places.erase(i);
                }
            }
        }
        size_t length = 0, distance = 0;
        if (source.size() - at >= 3) {
            // Bits 13 to 15 are the top three bits of the second byte, which choose one of 8
            // pools. Bytes below 32 all choose pool 0, where 32768 possible strings compete for
            // 8192 entries.
            const uint32_t string = source[at] | source[at + 1] << 8 | source[at + 2] << 16;
            const auto found = places.find(string);
            if (found != places.end()) {
                distance = at - found->second;
                // A place at the very base of the window is not used, and the distance may be at
                // most 32768 - 262 = 32506. The sample that repeats after 32500 bytes stays just
                // below that.
                if (found->second != base && distance <= kHalf - kAhead)
                    while (length < 258 && at + length < source.size() &&
                           source[at + length] == source[at + length - distance])
                        ++length;
                // The latest place replaces the older one even when that was too far back to copy
                // from.
                found->second = at;
            } else if (used[string >> 13 & 7] < 8192) {
                ++used[string >> 13 & 7];
                places[string] = at;
            }
        }
        if (length >= 3) {
            blocks->add_copy(static_cast<unsigned>(distance), static_cast<unsigned>(length));
            // Strings that begin inside the copy are skipped and get no place.
            at += length;
        } else {
            blocks->add_literal(source[at++]);
        }
        if (blocks->full()) end_block(false);
    }
    // Runs even when the loop has just ended a block, since the stream needs a block marked as
    // last. The Adler-32 sum follows, high byte first.
    end_block(true);
    const uLong sum = adler32(1, source.data(), static_cast<uInt>(source.size()));
    for (int shift : {24, 16, 8, 0})
        out.push_back(static_cast<uint8_t>(sum >> shift));
    return out;
}

TEST(Flate, FindsJustTheCopiesOfTheRule) {
    for (const char* name : {"text", "repeats as far back as the window", "noise of few values"})
        EXPECT_TRUE(compressed(samples().at(name)) == compressed_by_the_rule(samples().at(name)))
            << name;
}

TEST(Flate, OutputOneByteShortIsAnError) {
    const Bytes source = words(5000);
    Bytes out = compressed(source);
    size_t length = out.size();
    EXPECT_EQ(nuv::compress(out.data(), &length, source.data(), source.size()), Z_OK);
    // The call has changed `length`, which is both the room given and the size returned.
    length = out.size() - 1;
    EXPECT_EQ(nuv::compress(out.data(), &length, source.data(), source.size()), Z_BUF_ERROR);
}

TEST(Flate, RefusesWhatItCannotStart) {
    z_stream stream{};
    EXPECT_EQ(DFXzipInit_(&stream, 1, "2", sizeof stream), Z_VERSION_ERROR);
    // The size of z_stream is 112 on 64-bit Linux, so 56 stands for a caller built with another
    // layout.
    EXPECT_EQ(DFXzipInit_(&stream, 1, kFlateVersion, 56), Z_VERSION_ERROR);
    EXPECT_EQ(DFXzipInit2_(&stream, 1, 8, 16, 8, 0, 258, kFlateVersion, sizeof stream),
              Z_STREAM_ERROR);
    stream.zalloc = [](voidpf, uInt, uInt) -> voidpf { return nullptr; };
    EXPECT_EQ(DFXzipInit_(&stream, 1, kFlateVersion, sizeof stream), Z_MEM_ERROR);
    // After the failed start the stream has no state to work with, and compressing must report
    // that.
    EXPECT_EQ(DFXzip(&stream, Z_FINISH), Z_STREAM_ERROR);
}

TEST(Flate, EndingAnUnfinishedStreamIsReported) {
    Stream stream;
    stream.feed(words(100), Z_NO_FLUSH);
    // The destructor ends the stream a second time, so DFXzipEnd has to cope with a stream already
    // ended.
    EXPECT_EQ(DFXzipEnd(&stream), Z_DATA_ERROR);
}

TEST(Flate, FlushedDataCanBeReadUpToThatPoint) {
    const Bytes source = words(3000);
    for (int flush : {Z_PARTIAL_FLUSH, Z_SYNC_FLUSH, Z_FULL_FLUSH}) {
        Stream stream;
        stream.feed(source, flush);
        EXPECT_TRUE(inflated(stream.out, source.size()) == source) << flush;
    }
}

TEST(Flate, ChangesLevelInTheMiddle) {
    const Bytes source = words(200000);
    const size_t half = source.size() / 2;
    Stream stream;
    // The flush writes out the first half before the level changes, as next_out is not valid
    // between two calls of feed.
    stream.feed(source.data(), half, Z_SYNC_FLUSH);
    EXPECT_EQ(DFXzipParams(&stream, 0, 0), Z_OK);
    const size_t before = stream.out.size();
    stream.feed(source.data() + half, half, Z_FINISH);
    // Level 0 stores bytes as they are, so the second half must take more than its own 100000
    // bytes, block headers included.
    EXPECT_GT(stream.out.size() - before, half);
    EXPECT_TRUE(inflated(stream.out, source.size()) == source);
}

TEST(Flate, UsesADictionary) {
    const Bytes source = words(2000);
    Stream stream;
    ASSERT_EQ(DFXzipSetDictionary(&stream, source.data(), source.size()), Z_OK);
    stream.feed(source, Z_FINISH);
    // The dictionary is the source itself, so a few long copies can stand for its 2000 bytes.
    EXPECT_LT(stream.out.size(), 100u);
    EXPECT_TRUE(inflated(stream.out, source.size(), 15, source) == source);
}

TEST(Flate, ACopiedStreamGoesOnByItself) {
    const Bytes source = words(50000);
    Stream stream;
    stream.feed(source.data(), 30000, Z_NO_FLUSH);
    Stream copy;
    // Frees the state made by the constructor before the copy overwrites the pointer to it.
    DFXzipEnd(&copy);
    ASSERT_EQ(DFXzipCopy(&copy, &stream), Z_OK);
    // The bytes gathered so far are no part of z_stream, so DFXzipCopy does not bring them along.
    copy.out = stream.out;
    for (Stream* each : {&stream, &copy}) {
        each->feed(source.data() + 30000, 20000, Z_FINISH);
        EXPECT_TRUE(inflated(each->out, source.size()) == source);
    }
}

}  // namespace
}  // namespace nuv
