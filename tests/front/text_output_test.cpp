// Text files made the way a host makes them.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "nuv.h"
#include "support/ocr_page.h"

namespace nuv {
namespace {

using test::Bytes;

class TextFile : public ::testing::Test {
  protected:
    void SetUp() override {
        ASSERT_GE(NUVC_modeset(0, 0), 0);
        // The page already holds its text, so the tests can expect words without anything being
        // recognised.
        test::write_file(page, test::ocr_page({{2, {"漢字 ABC"}}, {32, {"Łódź"}}}).with_image());
    }
    void TearDown() override {
        // A test that has closed its output gets only a refusal here, which changes nothing.
        NUVC_close();
        std::filesystem::remove(path);
        std::filesystem::remove(page);
    }

    const std::string base = ::testing::TempDir() + "nuv_" + std::to_string(getpid());
    const std::string path = base + ".txt", page = base + ".nuv";
};

TEST_F(TextFile, TakesTheTextOfStoredPages) {
    // Each of the two blocks ends its line and adds an empty one. The page goes in twice, so the
    // second must follow the first instead of replacing it.
    const std::string text = "漢字 ABC\r\n\r\nŁódź\r\n\r\n";
    // Without a language the warning says that nothing new is recognised.
    ASSERT_EQ(NUVC_exopen(path.c_str(), NUV_OPT_TEXT_UTF8 | NUV_OPT_TEXT_NO_BOM, 0),
              NUV_WARN_LANGUAGE);
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(NUVC_addimage(page.c_str()), 0);
    uint32_t size = 0;
    EXPECT_EQ(NUVC_exclose(&size), 0);
    const Bytes file = test::read_file(path);
    EXPECT_EQ(std::string(file.begin(), file.end()), text + text);
    EXPECT_EQ(size, file.size());
}

TEST_F(TextFile, WarnsOfADocumentWithoutAPage) {
    ASSERT_EQ(NUVC_open(path.c_str()), NUV_WARN_LANGUAGE);
    EXPECT_EQ(NUVC_close(), NUV_WARN_NO_TEXT);
    EXPECT_EQ(std::filesystem::file_size(path), 0u);
}

TEST_F(TextFile, AFullBufferClosesTheOutput) {
    // The two ideographs alone take 6 bytes in UTF-8, so 5 can't hold even the first word. The
    // failed page has already closed the output when the close is called.
    char buffer[5];
    ASSERT_EQ(NUVC_exopen(".txt", NUV_OPT_TEXT_UTF8, 0), NUV_WARN_LANGUAGE);
    ASSERT_EQ(NUVC_setoutputmem(buffer, sizeof buffer), 0);
    EXPECT_EQ(NUVC_addimage(page.c_str()), NUV_ERR_TEXT);
    EXPECT_EQ(NUVC_close(), NUV_ERR_STATE);
}

}  // namespace
}  // namespace nuv
