#include <gtest/gtest.h>

#include <memory>

#include "common/bitrect.h"
#include "common/daof.h"
#include "compact/compact.h"
#include "compact/items.h"
#include "front/page_makers.h"
#include "ocr/recognition.h"
#include "support/letter_page.h"
#include "support/painted_masks.h"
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
        {"1-bit", {nullptr, 8, 64, 4, 300, 300, kTypeBilevel, 0, nullptr}, 0, NUV_ERR_ARGUMENT},
        {"two resolutions",
         {nullptr, 64, 64, 4, 300, 150, kTypeGray, 0, nullptr},
         0,
         NUV_ERR_UNSUPPORTED},
        {"an odd buffer",
         {nullptr, 64, 64, 4, 300, 300, kTypeGray, 0, nullptr},
         1,
         NUV_ERR_ARGUMENT},
        {"half of it still too wide",
         {nullptr, 132000, 44000, 2, 300, 300, kTypeColour, 0, nullptr},
         0,
         NUV_ERR_UNSUPPORTED},
        {"too wide where nothing is halved",
         {nullptr, 66000, 22000, 2, 100, 100, kTypeColour, 0, nullptr},
         0,
         NUV_ERR_UNSUPPORTED},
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

/// What the masks in a record paint, on a 1-bit page of this form.
test::Bytes painted(const uint8_t* record, const RBM& page) {
    test::Bytes ink(static_cast<size_t>(page.bytes_per_line) * static_cast<size_t>(page.height));
    test::paint_masks(record, [&](int x, int y, int) {
        ink.at(y * page.bytes_per_line + x / 8) |= static_cast<uint8_t>(0x80 >> x % 8);
    });
    return ink;
}

// Odd sides and places, rows without filler, and letters up to the page's last column and row.
TEST(CompactPage, MasksHoldTheInkOfTheirBlocks) {
    constexpr int kWidth = 1203, kHeight = 1001;
    for (const uint32_t type : {2, 21, 22}) {
        SCOPED_TRACE(type);
        test::LetterPage drawn(kWidth, kHeight);
        const std::vector<std::string> text(4, "THE ANT AND A TIN HAT ARE IN THE TENT");
        drawn.write(text, 13, 21, 5);
        drawn.write(text, 13, 401, 5);
        const AreaRect size = test::LetterPage(kWidth, kHeight).write(text, 0, 0, 5);
        drawn.write(text, kWidth - size.width, kHeight - size.height, 5);

        // The second paragraph is red, and so is the right half of the third.
        test::Bytes colour;
        const uint8_t* gray = pixels(drawn.gray());
        for (int y = 0; y < kHeight; ++y)
            for (int x = 0; x < kWidth; ++x, ++gray) {
                const bool red = (y > 350 && y < 700) || (y >= 700 && x > 700);
                colour.insert(colour.end(), {*gray, *gray, red ? uint8_t{230} : *gray});
            }
        const RBM source{colour.data(), 3 * kWidth, kWidth, kHeight, 300, kKindColour};
        const TBM bits = drawn.bilevel();
        const RBM page{pixels(bits), bits.bytes_per_line, kWidth, kHeight, 300, kKindBilevel};

        ASSERT_GE(NUVC_modeset(type, 0), 0);
        test::Bytes buffer(400000);
        ASSERT_EQ(KZ_makeTYPE2(source, &page, nullptr, nullptr, buffer.data(), 400000, kNoOcr,
                               nuvcv2_mode),
                  0);
        const uint8_t* record =
            buffer.data() + get_u32(nuvpage_object_entry(buffer.data(), 0) + 12);
        test::Bytes in_blocks(static_cast<size_t>(page.bytes_per_line) * kHeight);
        int blocks = 0;
        for (uint32_t i = 0; i < daof_entry_count(record); ++i) {
            const uint8_t* entry = daof_entry(record, i);
            if (colour_class(entry) != kClassMasked) continue;
            const AreaRect r = entry_rect(entry);
            KRJlib_CopyBWRect(bits, in_blocks.data(), page.bytes_per_line, r.x, r.y, r.width,
                              r.height);
            ++blocks;
        }
        EXPECT_GE(blocks, 3);
        EXPECT_TRUE(painted(record, page) == in_blocks);
    }
}

}  // namespace
}  // namespace nuv
