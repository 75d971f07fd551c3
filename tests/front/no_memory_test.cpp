// Running out of memory in the midst of a call. This program's own operator new fails when told to.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <functional>
#include <new>
#include <string>

#include "nuv.h"
#include "support/plugin.h"
#include "support/stored_pages.h"

namespace {

/// Allocations until one fails; negative: none does.
long allocations_left = -1;

void* allocate(size_t size) noexcept {
    if (allocations_left >= 0 && allocations_left-- == 0) return nullptr;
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
    allocations_left = allocation;
    const int result = call();
    allocations_left = -1;
    return result;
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

}  // namespace
}  // namespace nuv
