// Labels of typeset pages, and the peaks that they rest on.
#include "language/labels.h"

#include <gtest/gtest.h>

#include "common/daof.h"
#include "language/histogram.h"
#include "typeset.h"

namespace nuv {
namespace {

constexpr uint8_t kHorizontal = 1, kVertical = 2;

class Record {
  public:
    void add(const AreaRect& area, uint8_t direction, uint16_t kind = kBlockText) {
        const size_t start = bytes_.size();
        bytes_.resize(start + kDaofEntrySize);
        uint8_t* entry = &bytes_[start];
        put_u16(entry + 2, static_cast<uint32_t>(area.x));
        put_u16(entry + 4, static_cast<uint32_t>(area.y));
        put_u16(entry + 6, static_cast<uint32_t>(area.width));
        put_u16(entry + 8, static_cast<uint32_t>(area.height));
        put_u16(entry + 10, kind);
        entry[37] = direction;
        put_u32(bytes_.data(), static_cast<uint32_t>(bytes_.size()));
        put_u16(&bytes_[4], daof_entry_count(bytes_.data()) + 1u);
    }
    uint8_t* data() { return bytes_.data(); }
    std::vector<int> labels() {
        std::vector<int> out;
        for (uint32_t i = 0; i < daof_entry_count(data()); i++)
            out.push_back(daof_entry(data(), i)[36]);
        return out;
    }

  private:
    std::vector<uint8_t> bytes_ = std::vector<uint8_t>(kDaofHeaderSize);
};

std::vector<int> labels_of(const std::vector<Paragraph>& paragraphs, double slope = 0) {
    TypesetPage page(4000, slope);
    Record record;
    for (const Paragraph& paragraph : paragraphs)
        record.add(page.add(paragraph), paragraph.vertical ? kVertical : kHorizontal);
    EXPECT_EQ(EJ_SetLangAll(page.image(), record.data()), 1);
    return record.labels();
}

const Paragraph kEnglish{"English"}, kJapanese{"Japanese"};

TEST(Labels, ScriptsOfAMixedPage) {
    Paragraph vertical{"Chinese"};
    vertical.vertical = true;
    Paragraph touching{"English"};
    touching.tracking = -5;
    Paragraph touching_katakana{"Katakana"};
    touching_katakana.tracking = -7;
    for (const double slope : {0.0, 0.0175, -0.0175}) {
        EXPECT_EQ(labels_of({kEnglish,
                             kJapanese,
                             {"Korean"},
                             {"Chinese"},
                             vertical,
                             {"Katakana"},
                             touching,
                             touching_katakana,
                             {"English", 1}},
                            slope),
                  (std::vector{1, 2, 2, 2, 2, 2, 1, 2, 1}))
            << slope;
    }
}

// Lines of two letters show no profile.
TEST(Labels, UndecidedBlocksFollowThePage) {
    const Paragraph undecided{"English", 2, 50};
    EXPECT_EQ(labels_of({undecided}), (std::vector{2}));
    EXPECT_EQ(labels_of({kEnglish, undecided}), (std::vector{1, 1}));
    EXPECT_EQ(labels_of({undecided, kEnglish, kJapanese}), (std::vector{2, 1, 2}));
    // A single line is no evidence.
    EXPECT_EQ(labels_of({undecided, {"English", 1}}), (std::vector{2, 1}));
}

// Something low under a single line makes it doubtful.
TEST(Labels, ASingleLineAmongOthersIsEastAsian) {
    TypesetPage page(600);
    AreaRect area = page.add({"English", 1});
    const int dashes = area.y + area.height + 20;
    for (int y = dashes; y < dashes + 8; y++) {
        for (int byte = 20; byte < 60; byte += 4)
            page.image().data[y * page.image().bytes_per_line + byte] = 0xFF;
    }
    Record record;
    record.add(area, kHorizontal);
    area.height += 40;
    record.add(area, kHorizontal);
    EXPECT_EQ(EJ_SetLangAll(page.image(), record.data()), 1);
    EXPECT_EQ(record.labels(), (std::vector{1, 2}));
}

TEST(Labels, OnlyTextIsLabelled) {
    TypesetPage page(600);
    const AreaRect area = page.add(kEnglish);
    Record record;
    EXPECT_EQ(EJ_SetLangAll(page.image(), record.data()), 1);
    for (const uint16_t kind : {kBlockTitle, kBlockCaption, uint16_t{7}, kBlockOtherText})
        record.add(area, kHorizontal, kind);
    EXPECT_EQ(EJ_SetLangAll(page.image(), record.data()), 1);
    EXPECT_EQ(record.labels(), (std::vector{1, 1, 0, 0}));
}

TEST(Labels, ABlockPastTheImageMakesAllEastAsian) {
    TypesetPage page(600);
    Record record;
    record.add(page.add(kEnglish), kHorizontal);
    record.add({TypesetPage::kWidth - 99, 10, 100, 50}, kHorizontal);
    record.add({0, 0, 10, 10}, kHorizontal, 7);
    EXPECT_EQ(EJ_SetLangAll(page.image(), record.data()), -1);
    EXPECT_EQ(record.labels(), (std::vector{2, 2, 0}));
}

TEST(Labels, RefusesOtherImages) {
    TypesetPage page(600);
    Record record;
    record.add(page.add(kEnglish), kHorizontal);
    const auto refuse = [&](auto change) {
        OcrImage image = page.image();
        change(image);
        EXPECT_EQ(EJ_SetLangAll(image, record.data()), -1);
    };
    refuse([](OcrImage& image) { image.data = nullptr; });
    refuse([](OcrImage& image) { image.resolution = 0; });
    refuse([](OcrImage& image) { image.width = 8 * image.bytes_per_line + 1; });
    refuse([](OcrImage& image) { image.bytes_per_line = 4096; });
    refuse([](OcrImage& image) { image.height = 32768; });
    EXPECT_EQ(EJ_SetLangAll(page.image(), nullptr), -1);
    EXPECT_EQ(record.labels(), (std::vector{0}));
}

TEST(Histogram, Peaks) {
    const auto positions = [](std::vector<std::pair<int, int>> values) {
        std::vector<int> all;
        for (const auto& [value, times] : values)
            all.insert(all.end(), static_cast<size_t>(times), value);
        std::vector<int> out;
        for (const Peak& peak : Histogram(all, 40, 2.0).peaks())
            out.push_back(peak.position);
        return out;
    };
    EXPECT_EQ(positions({{0, 10}}), (std::vector{0}));
    EXPECT_EQ(positions({{5, 8}, {12, 8}}), (std::vector{5, 12}));
    EXPECT_EQ(positions({{5, 8}, {12, 1}}), (std::vector{5}));  // hardly above the dip before it
    EXPECT_EQ(positions({{0, 3}, {12, 7}, {41, 9}}), (std::vector{0, 12}));

    const Histogram heights({60, 20}, 640, 2.5);
    EXPECT_EQ(heights.highest().position, 20);
    EXPECT_EQ(heights.highest().height, 1.0);
    EXPECT_TRUE(Histogram({41}, 40, 2.0).empty());
}

}  // namespace
}  // namespace nuv
