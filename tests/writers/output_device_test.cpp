/*
 * Drives an OutputDevice through its life: KZOUT_setoutdev opens a memory buffer or a file,
 * KZOUT_dataoutput and KZOUT_seek work on it, and KZOUT_termoutput or KZOUT_end closes it. A
 * capacity of 0 makes the pointer a path instead of a buffer. The device's base carries positions
 * on from one output to the next, so seeks and the size limit count from the first output, not
 * from the current one.
 */
#include "writers/output_device.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

namespace nuv {
namespace {

TEST(OutputDevice, BufferTakesExactlyItsCapacity) {
    // The extra byte is a guard: it must still be '#' once all 100 bytes are used.
    std::string buffer(101, '#');
    OutputDevice device;
    ASSERT_EQ(KZOUT_setoutdev(&device, buffer.data(), 100), 0);
    EXPECT_EQ(KZOUT_setoutdev(&device, buffer.data(), 100), -1907);
    const std::string text(60, 'x');
    EXPECT_EQ(KZOUT_dataoutput(&device, text.data(), 60), 0);
    // 60 + 41 is one too many, and nothing of it may be stored, since the next 40 bytes have to
    // fit exactly.
    EXPECT_EQ(KZOUT_dataoutput(&device, text.data(), 41), -1904);
    EXPECT_EQ(KZOUT_dataoutput(&device, text.data(), 40), 0);
    EXPECT_EQ(KZOUT_dataoutput(&device, text.data(), 1), -1904);
    EXPECT_EQ(KZOUT_dataoutput(&device, text.data(), 0), -1908);
    EXPECT_EQ(device.current, 100u);
    EXPECT_EQ(buffer, std::string(100, 'x') + '#');
    EXPECT_EQ(KZOUT_seek(&device, 101), -1904);
    EXPECT_EQ(KZOUT_seek(&device, 100), 0);
}

TEST(OutputDevice, PositionsRunOnFromOneOutputToTheNext) {
    const std::string path = testing::TempDir() + "nuv_output_device_test";
    std::string buffer(1000, ' ');
    OutputDevice device;
    ASSERT_EQ(KZOUT_setoutdev(&device, buffer.data(), 1000), 0);
    ASSERT_EQ(KZOUT_dataoutput(&device, buffer.data(), 1000), 0);
    uint32_t size = 0;
    EXPECT_EQ(KZOUT_termoutput(&device, &size), 0);
    EXPECT_EQ(size, 1000u);
    EXPECT_EQ(KZOUT_dataoutput(&device, "x", 1), -1908);

    ASSERT_EQ(KZOUT_setoutdev(&device, const_cast<char*>(path.c_str()), 0), 0);
    EXPECT_EQ(KZOUT_dataoutput(&device, "abcd", 4), 0);
    // The file starts at position 1000, so 999 belongs to the output already closed, and 1001 is
    // the file's second byte.
    EXPECT_EQ(KZOUT_seek(&device, 999), -1907);
    EXPECT_EQ(KZOUT_seek(&device, 1001), 0);
    EXPECT_EQ(KZOUT_dataoutput(&device, "XY", 2), 0);
    EXPECT_EQ(KZOUT_seek(&device, 1004), 0);
    EXPECT_EQ(KZOUT_end(&device, &size), 0);
    // The two bytes written over "bc" do not count again: four bytes reach the file.
    EXPECT_EQ(size, 4u);
    EXPECT_EQ(device.base, 0u);

    std::ifstream file(path, std::ios::binary);
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}), "aXYd");
    std::filesystem::remove(path);
}

TEST(OutputDevice, RefusesMoreThanTwoGigabytesInAll) {
    char buffer[4];
    OutputDevice device;
    // One below the limit of 0x7FFFFFFF: two bytes would reach 0x80000000, one byte lands on the
    // limit. The buffer has room for both, so its capacity plays no part.
    device.base = 0x7FFFFFFE;
    ASSERT_EQ(KZOUT_setoutdev(&device, buffer, sizeof buffer), 0);
    EXPECT_EQ(KZOUT_dataoutput(&device, "ab", 2), -1911);
    EXPECT_EQ(KZOUT_dataoutput(&device, "a", 1), 0);
}

// A short output waits in the buffer of the C library: only closing finds that the disk is full.
TEST(OutputDevice, ReportsAFullDiskAtTheEnd) {
    for (const auto end : {KZOUT_termoutput, KZOUT_end}) {
        OutputDevice device;
        char full[] = "/dev/full";
        ASSERT_EQ(KZOUT_setoutdev(&device, full, 0), 0);
        EXPECT_EQ(KZOUT_dataoutput(&device, "tail", 4), 0);
        EXPECT_EQ(end(&device, nullptr), -1903);
        // The handle must be given up even though closing failed.
        EXPECT_EQ(device.handle, nullptr);
    }
}

TEST(OutputDevice, MissingThings) {
    OutputDevice device;
    // Not zero at first, so that the last check proves the size is written even without a device.
    uint32_t size = 7;
    char nowhere[] = "/no/such/folder/x";
    EXPECT_EQ(KZOUT_setoutdev(&device, nullptr, 5), -1901);
    EXPECT_EQ(KZOUT_setoutdev(&device, nowhere, 0), -1903);
    // The failed open left nothing to terminate, which is an error here but not for KZOUT_end.
    EXPECT_EQ(KZOUT_termoutput(&device, nullptr), -1907);
    EXPECT_EQ(KZOUT_end(&device, nullptr), 0);
    EXPECT_EQ(KZOUT_end(nullptr, &size), -1901);
    EXPECT_EQ(size, 0u);
}

}  // namespace
}  // namespace nuv
