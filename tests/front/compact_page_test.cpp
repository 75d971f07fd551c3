#include <gtest/gtest.h>

#include <memory>

#include "common/daof.h"
#include "compact/compact.h"
#include "front/page_makers.h"
#include "front/results.h"
#include "ocr/recognition.h"
#include "support/letter_page.h"
#include "support/plugin.h"

namespace nuv {
namespace {

ModeTable compact_mode() {
    EXPECT_GE(NUVC_modeset(2, 0), 0);
    return nuvcv2_mode;
}

/// Pages of every capacity up to one that is surely enough.
void expect_exact_buffers(int page_type, uint32_t language, uint32_t enough) {
    SCOPED_TRACE(page_type);
    const ModeTable mode = compact_mode();
    test::LetterPage drawn(100, 60);
    drawn.write({"AN ANT"}, 10, 10, 2);
    const test::Bytes original(pixels(drawn.gray()), pixels(drawn.gray()) + 100 * 60);
    int made = 0;
    for (uint32_t capacity = 0; capacity < enough; capacity += capacity < 200 ? 1 : 9) {
        test::Bytes canvas = original;  // the page's pixels are used up
        TBM image = drawn.gray();
        image.data = canvas.data();
        const std::unique_ptr<uint8_t[]> buffer(new uint8_t[capacity]);
        const int result =
            build_page(page_type, image, nullptr, buffer.get(), capacity, language, mode);
        if (result == 0) {
            ++made;
            EXPECT_LE(nuvpage_size(buffer.get()), capacity);
            EXPECT_TRUE(nuvpage_valid(buffer.get(), nuvpage_size(buffer.get())));
        } else {
            EXPECT_EQ(result, -101) << capacity;
            EXPECT_EQ(made, 0) << "a larger buffer must do as well";
        }
    }
    EXPECT_GT(made, 0);
}

TEST(CompactPage, StaysInsideTheCallersBuffer) {
    expect_exact_buffers(2, kNoOcr, 1200);
}

TEST(LayerPage, StaysInsideTheCallersBuffer) {
    expect_exact_buffers(3, kNoOcr, 600);
    const test::Plugin european("european");
    expect_exact_buffers(3, NUV_LANG_ENGLISH, 4000);
}

TEST(CompactPage, RefusesWhatItCannotStoreAndLeavesThePixels) {
    const ModeTable mode = compact_mode();
    const struct {
        const char* what;
        TBM image;
        size_t shift;
        int result;
    } cases[] = {
        {"1-bit", {nullptr, 8, 64, 4, 300, 300, kTypeBilevel, 0, nullptr}, 0, kBadArgument},
        {"two resolutions", {nullptr, 64, 64, 4, 300, 150, kTypeGray, 0, nullptr}, 0, kNotPossible},
        {"an odd buffer", {nullptr, 64, 64, 4, 300, 300, kTypeGray, 0, nullptr}, 1, kBadArgument},
        {"half of it still too wide",
         {nullptr, 132000, 44000, 2, 300, 300, kTypeColour, 0, nullptr},
         0,
         kNotPossible},
        {"too wide where nothing is halved",
         {nullptr, 66000, 22000, 2, 100, 100, kTypeColour, 0, nullptr},
         0,
         kNotPossible},
    };
    for (const auto& c : cases) {
        test::Bytes canvas(static_cast<size_t>(c.image.bytes_per_line) * 4, 0x55);
        TBM image = c.image;
        image.data = canvas.data();
        test::Bytes buffer(100000);
        EXPECT_EQ(KZ_spmakeTYPE2(image, nullptr, buffer.data() + c.shift, 90000, kNoOcr, mode),
                  c.result)
            << c.what;
        EXPECT_EQ(canvas, test::Bytes(canvas.size(), 0x55)) << c.what;
    }
}

}  // namespace
}  // namespace nuv
