// Running out of memory in the midst of a call. This program's own operator new fails when told to.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <functional>
#include <new>
#include <string>

#include "layout/page_layout.h"
#include "nuv.h"
#include "support/letter_page.h"
#include "support/plugin.h"
#include "support/stored_pages.h"

namespace {

/// Allocations until one fails; negative: none does.
long allocations_left = -1;
bool allocation_failed;

void* allocate(size_t size) noexcept {
    if (allocations_left >= 0 && allocations_left-- == 0) {
        allocation_failed = true;
        return nullptr;
    }
    return std::malloc(size ? size : 1);
}
void* allocate_or_throw(size_t size) {
    void* const block = allocate(size);
    if (!block) throw std::bad_alloc();
    return block;
}

}  // namespace

void* operator new(size_t size) {
    return allocate_or_throw(size);
}
void* operator new[](size_t size) {
    return allocate_or_throw(size);
}
void* operator new(size_t size, const std::nothrow_t&) noexcept {
    return allocate(size);
}
void* operator new[](size_t size, const std::nothrow_t&) noexcept {
    return allocate(size);
}
void operator delete(void* block) noexcept {
    std::free(block);
}
void operator delete[](void* block) noexcept {
    std::free(block);
}
void operator delete(void* block, size_t) noexcept {
    std::free(block);
}
void operator delete[](void* block, size_t) noexcept {
    std::free(block);
}

namespace nuv {
namespace {

int fail_at(long allocation, const std::function<int()>& call) {
    struct Reset {
        ~Reset() { allocations_left = -1; }
    } reset;
    allocation_failed = false;
    allocations_left = allocation;
    return call();
}

TEST(NoMemory, AnOutputOpensWholeOrNotAtAll) {
    const test::Plugin japanese("japanese"), detector("direction");
    const auto folder =
        std::filesystem::path(testing::TempDir()) / ("no_memory" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    test::write_file(folder / "basicj.ocr", {1});
    const std::string directory = folder.string() + "/", path = folder / "page.pdf";
    ASSERT_EQ(NUVC_changepath(directory.c_str()), 0);
    ASSERT_EQ(NUVC_modeset(NUV_PAGE_IMAGE, NUV_LANG_JAPANESE), 0);

    constexpr uint32_t kOptions = NUV_OPT_OCR | NUV_OPT_ROTATE;
    int failures = 0;
    while (fail_at(failures, [&] { return NUVC_exopen(path.c_str(), kOptions, 0); }) != 0) {
        ASSERT_EQ(NUVC_close(), NUV_ERR_STATE) << failures;
        ASSERT_LT(++failures, 1000);
    }
    EXPECT_GT(failures, 3);
    EXPECT_EQ(NUVC_close(), NUV_ERR_W_EMPTY);
    std::filesystem::remove_all(folder);
}

// Pages are stored without text then, which takes an answer.
TEST(NoMemory, TheAnalysisGivesUpWithACode) {
    ASSERT_EQ(NUVC_modeset(NUV_PAGE_IMAGE, NUV_LANG_JAPANESE), 0);
    test::LetterPage page(600, 300);
    page.write({"Two lines with words", "of several letters."}, 40, 40, 3);
    const TBM image = page.bilevel();
    test::Bytes record(1 << 16);
    const auto analyse = [&] {
        return KZ_spBSexec(image, nullptr, record.data(), static_cast<uint32_t>(record.size()));
    };
    int failures = 0;
    for (long i = 0; i < 5000; i++) {
        int result = 0;
        ASSERT_NO_THROW(result = fail_at(i, analyse)) << i;
        if (allocation_failed)
            failures += result != 0;
        else
            break;
    }
    EXPECT_GT(failures, 0);
}

}  // namespace
}  // namespace nuv
