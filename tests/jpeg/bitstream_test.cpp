/*
 * Checks the byte streams and bit buffers under the JPEG code by writing known data and reading it
 * back. One test holds a stream over memory against one over a file, the next sends numbers of odd
 * bit lengths through a file, and the last names, renames and deletes files. The first two use the
 * same path and remove the file at their end.
 */
#include "jpeg/bitstream.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <filesystem>

#include "jpeg/plain_bits.h"

namespace nuv {
namespace {

// The process id keeps test processes that run side by side from writing to the same file.
const std::string kPath = testing::TempDir() + "nuv_bitstream_test" + std::to_string(getpid());

// The file is opened 2 bytes in and the memory stream starts at bytes + 2, so both hold 1, 2, 3,
// 4, 5.
TEST(Bitstream, MemoryAndFileAreReadAlike) {
    const uint8_t bytes[] = {9, 9, 1, 2, 3, 4, 5};
    ComplibBitstream file;
    ASSERT_EQ(complibCreateBitstreamFile(file, kPath), kJpegOk);
    ASSERT_EQ(complibWriteBitstreamFile(file, bytes, sizeof bytes), 7);
    ASSERT_EQ(complibCloseBitstreamFile(file), kJpegOk);
    ASSERT_EQ(complibOpenBitstreamFile(file, kPath, 2), kJpegOk);
    ComplibBitstream memory = {bytes + 2, 5, 0};

    for (ComplibBitstream* stream : {&memory, &file}) {
        uint8_t read[8] = {};
        // Positions count from the stream's own start: 2 back from the end of 5 bytes is 3, also
        // for the file, where that byte stands at offset 5.
        EXPECT_EQ(complibSeekBitstreamFile(*stream, -2, SEEK_END), 3);
        EXPECT_EQ(complibReadBitstreamFile(*stream, read, 8), 2u);
        EXPECT_EQ(read[1], 5);
        EXPECT_EQ(complibReadBitstreamFile(*stream, read, 8), 0u);
        EXPECT_EQ(complibSeekBitstreamFile(*stream, 1, SEEK_SET), 1);
        EXPECT_EQ(complibSeekBitstreamFile(*stream, 2, SEEK_CUR), 3);
    }

    // Put 2, 3, 4 behind the file's data.
    ComplibBitstream longer;
    ASSERT_EQ(complibAppendBitstreamFile(longer, kPath), kJpegOk);
    complibSeekBitstreamFile(longer, 0, SEEK_END);
    EXPECT_EQ(complibDupBitstreamFile(longer, memory, 1, 3), kJpegOk);
    // Five bytes from position 1 would need six in the source, which has five.
    EXPECT_EQ(complibDupBitstreamFile(longer, memory, 1, 5), kJpegFailure);
    EXPECT_EQ(complibOpenBitstreamFile(file, kPath + " not there"), kJpegFileNotOpened);
    std::filesystem::remove(kPath);
}

TEST(Bitstream, PlainBitsComeBack) {
    const struct {
        uint32_t value;
        int n;
    } numbers[] = {{5, 3}, {0xDEADBEEF, 32}, {0, 1}, {0x1FFFF, 17}, {1, 2}};
    ComplibBitstream file;
    ASSERT_EQ(complibCreateBitstreamFile(file, kPath), kJpegOk);
    ComplibBits out{file};
    for (const auto& number : numbers)
        EXPECT_EQ(complibPutBits(out, number.value, number.n), number.n);
    EXPECT_EQ(complibPutByteAligned(out), 1);  // 55 bits
    EXPECT_EQ(complibPutBits(out, 0xABCDE, 20), 20);
    EXPECT_EQ(complibFlushPutBits(out), kJpegOk);
    EXPECT_EQ(complibGetFileSize(kPath), 10);

    ASSERT_EQ(complibOpenBitstreamFile(file, kPath), kJpegOk);
    ComplibBits in{file};
    for (const auto& number : numbers) {
        // Showing must not move the position, or the read after it would give the next number.
        EXPECT_EQ(complibShowBits(in, number.n), number.value);
        EXPECT_EQ(complibGetBits(in, number.n), number.value);
    }
    EXPECT_EQ(complibGetBitAddress(in), 55);
    uint8_t block[8];
    uint32_t count = 0;
    // A block can be taken only from a byte boundary, and 55 bits end one bit short of it.
    EXPECT_EQ(complibBSGetBlock(in, block, 2, &count), kJpegWrongState);
    complibGetByteAligned(in);
    // Passes over 0xAB, the first byte of the 20 bits written after the alignment.
    EXPECT_EQ(complibFlushGetBits(in, 8), 0);
    complibShowBits(in, 8);  // one byte waits, the others are still in the file
    EXPECT_EQ(complibBSGetBlock(in, block, 8, &count), kJpegOk);
    // Asking for 8 bytes with 2 left is no failure; the count tells how many came. They are 0xCD
    // and 0xE0, the last four bits being the zeros that the flush filled in.
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(complibMemToVal(block, 2), 0xCDE0u);
    std::filesystem::remove(kPath);
}

TEST(Bitstream, FilesGetFreeNamesAndNewOnes) {
    std::string first = kPath, second = kPath;
    complibTmpnam(first);
    complibTmpnam(second);
    EXPECT_NE(first, second);
    EXPECT_EQ(second.substr(second.size() - 2), "mp");
    complibCreateFile(first);
    // The file stays in its folder: just the last part of the new name counts, and the string
    // passed in is changed to the new path.
    EXPECT_EQ(complibRenameFile("elsewhere/nuv_renamed", first), kJpegOk);
    EXPECT_EQ(first, testing::TempDir() + "nuv_renamed");
    EXPECT_EQ(complibDeleteFile(first), kJpegOk);
    EXPECT_EQ(complibDeleteFile(first), kJpegNoFile);
    EXPECT_EQ(complibDeleteFile(kPath + "/no/folder"), kJpegNoFolder);
}

}  // namespace
}  // namespace nuv
