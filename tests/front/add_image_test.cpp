// Pages of a container file into the open output.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "nuv.h"
#include "support/stored_pages.h"

namespace nuv {
namespace {

using test::Bytes;
namespace fs = std::filesystem;

class AddImage : public ::testing::Test {
  protected:
    void SetUp() override {
        // The process number keeps test programs that run at the same time out of each other's
        // folder.
        folder_ = fs::path(::testing::TempDir()) / ("add_image" + std::to_string(getpid()));
        fs::create_directories(folder_);
        ASSERT_GE(NUVC_modeset(0, 0), 0);
    }
    void TearDown() override {
        // Closes what a test left open, such as the PDF after a refused page, before its folder
        // goes.
        NUVC_close();
        fs::remove_all(folder_);
    }
    std::string path(const char* name) const { return folder_ / name; }

    /// Writes a file of two pages through the library itself.
    Bytes two_pages(const char* name) {
        // The single page stays in the folder beside the result, and a later test adds it again.
        test::write_file(path("one.nuv"), test::searchable_page());
        EXPECT_EQ(NUVC_open(path(name).c_str()), 0);
        for (int i = 0; i < 2; ++i)
            EXPECT_EQ(NUVC_addimage(path("one.nuv").c_str()), 0);
        EXPECT_EQ(NUVC_close(), 0);
        return test::read_file(path(name));
    }

    fs::path folder_;
};

TEST_F(AddImage, CopiesAContainerByteForByte) {
    const Bytes source = two_pages("source.NUV");
    // Byte 16 of a container holds its number of pages. Without this check two equally empty files
    // would pass as a true copy.
    ASSERT_EQ(get_u32(&source[16]), 2u);
    ASSERT_EQ(NUVC_open(path("copy.nuv").c_str()), 0);
    EXPECT_EQ(NUVC_addimage(path("source.NUV").c_str()), 0);
    ASSERT_EQ(NUVC_close(), 0);
    EXPECT_EQ(test::read_file(path("copy.nuv")), source);
}

// The PDF writer reads images, a copy leaves them alone.
TEST_F(AddImage, ImagesOfAnyFormAreCopied) {
    Bytes bitmap = test::raw_bitmap();
    put_u16(&bitmap[14], 9);  // a compression that no page maker writes
    const test::Object none{0, kObjectEmpty, {}};
    // Page and copy must agree byte for byte although the compression is unknown, which shows that
    // copying passes the image through.
    test::write_file(path("new.nuv"), test::stored_page(0, {{1, kObjectBitmap, bitmap}, none}));
    ASSERT_EQ(NUVC_open(path("copy.nuv").c_str()), 0);
    EXPECT_EQ(NUVC_addimage(path("new.nuv").c_str()), 0);
    ASSERT_EQ(NUVC_close(), 0);
    EXPECT_EQ(test::read_file(path("copy.nuv")), test::read_file(path("new.nuv")));
    ASSERT_EQ(NUVC_open(path("copy.pdf").c_str()), 0);
    EXPECT_EQ(NUVC_addimage(path("new.nuv").c_str()), -115);
}

TEST_F(AddImage, ADamagedPageEndsTheCopyAndLeavesTheOutputOpen) {
    Bytes damaged = two_pages("damaged.nuv");
    // Byte 36 tells where the second page starts, and 44 bytes into that page stands the offset of
    // its record, counted from the start of the file.
    const uint32_t second = get_u32(&damaged[36]);
    const uint32_t record = get_u32(&damaged[second + 32 + 12]);
    // Only the second page claims more blocks than it has, so the first one is still copied before
    // the call fails.
    put_u16(&damaged[record + 4], 65535);  // blocks
    test::write_file(path("damaged.nuv"), damaged);

    ASSERT_EQ(NUVC_open(path("copy.nuv").c_str()), 0);
    EXPECT_EQ(NUVC_addimage(path("damaged.nuv").c_str()), -115);
    EXPECT_EQ(NUVC_addimage(path("missing.nuv").c_str()), -111);
    // Neither failure above may close the output, or this page could not be added.
    EXPECT_EQ(NUVC_addimage(path("one.nuv").c_str()), 0);
    ASSERT_EQ(NUVC_close(), 0);
    const Bytes copy = test::read_file(path("copy.nuv"));
    EXPECT_EQ(get_u32(&copy[16]), 2u) << "the sound page and the one added after the failure";
}

}  // namespace
}  // namespace nuv
