// Labels of typeset pages, and the peaks that they rest on.
#include "language/labels.h"

#include <gtest/gtest.h>

#include "common/daof.h"
#include "language/histogram.h"
#include "language/text_block.h"
#include "typeset.h"

namespace nuv {
namespace {

constexpr uint8_t kHorizontal = 1, kVertical = 2;

// Builds the block record that EJ_SetLangAll reads and writes its labels into. The header holds
// the used size at byte 0 and the entry count at byte 4; the entries follow, each with its
// rectangle and kind from byte 2, its label at byte 36 and its direction at byte 37. A label is 0
// until one is written, since resizing fills with zeros.
class Record {
  public:
    void add(const AreaRect& area, uint8_t direction, uint16_t kind = kBlockText) {
        const size_t start = bytes_.size();
        bytes_.resize(start + kDaofEntrySize);
        // Taken only after the resize, which may move the bytes. A pointer from data() is likewise
        // stale after another add.
        uint8_t* entry = &bytes_[start];
        put_u16(entry + 2, static_cast<uint32_t>(area.x));
        put_u16(entry + 4, static_cast<uint32_t>(area.y));
        put_u16(entry + 6, static_cast<uint32_t>(area.width));
        put_u16(entry + 8, static_cast<uint32_t>(area.height));
        put_u16(entry + 10, kind);
        entry[37] = direction;
        // Size and count are brought up to date together after each entry, so the header fits the
        // entries before every call.
        put_u32(bytes_.data(), static_cast<uint32_t>(bytes_.size()));
        put_u16(&bytes_[4], daof_entry_count(bytes_.data()) + 1u);
    }
    uint8_t* data() { return bytes_.data(); }
    uint32_t capacity() const { return static_cast<uint32_t>(bytes_.size()); }
    // Adds capacity but leaves the header's size and count alone, so the new entries are free for
    // blocks that get parted. Call it after the last add, which appends at the end of the buffer
    // and would leave the room as a gap.
    void make_room(uint32_t entries) { bytes_.resize(bytes_.size() + entries * kDaofEntrySize); }
    // Reads the count afresh, because labelling can add entries.
    std::vector<int> labels() {
        std::vector<int> out;
        for (uint32_t i = 0; i < daof_entry_count(data()); i++)
            out.push_back(daof_entry(data(), i)[36]);
        return out;
    }

  private:
    std::vector<uint8_t> bytes_ = std::vector<uint8_t>(kDaofHeaderSize);
};

// Gives each paragraph a block of its own and returns the labels in the same order: 1 for Western,
// 2 for East Asian.
std::vector<int> labels_of(const std::vector<Paragraph>& paragraphs, double slope = 0) {
    TypesetPage page(4000, slope);
    Record record;
    for (const Paragraph& paragraph : paragraphs)
        record.add(page.add(paragraph), paragraph.vertical ? kVertical : kHorizontal);
    EXPECT_EQ(EJ_SetLangAll(page.image(), record.data(), record.capacity()), 1);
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
        // The three English paragraphs, first, seventh and ninth, get 1 at every slope, even with
        // touching letters or a single line. Touching Katakana must not be taken for Latin.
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

// All paragraphs of a case go into one block. As many labels as paragraphs mean that it is parted
// at their borders; a single label means that it stays whole.
TEST(Labels, ParagraphsOfTwoScriptsInOneBlockArePartedWhereTheLinesTell) {
    struct Case {
        std::vector<Paragraph> paragraphs;
        std::vector<int> labels;
    };
    const Paragraph korean{"Korean"}, katakana{"Katakana"};
    for (const double slope : {0.0, 0.0175}) {
        for (const Case& c : {
                 Case{{kEnglish, kJapanese, {"English", 3}, korean}, {1, 2, 1, 2}},
                 Case{{kJapanese, kEnglish}, {2, 1}},
                 Case{{kJapanese, {"English", 2}, kJapanese, {"English", 1}}, {2}},
                 Case{{kJapanese, katakana, kJapanese}, {2}},
                 Case{{kEnglish, {"Japanese", 1}, kEnglish}, {2}},
             }) {
            TypesetPage page(2600, slope);
            std::vector<AreaRect> areas;
            AreaRect block{};
            for (const Paragraph& paragraph : c.paragraphs) {
                areas.push_back(page.add(paragraph));
                const AreaRect& last = areas.back();
                // The block begins as the first area and grows to the right and down. This relies
                // on each paragraph lying below the one before and none starting further left than
                // the first.
                if (areas.size() == 1) block = last;
                block.width = std::max(block.width, last.x + last.width - block.x);
                block.height = last.y + last.height - block.y;
            }
            Record record;
            record.add(block, kHorizontal);
            const uint32_t whole = record.capacity();
            // The longest case needs four entries: the block's own and three more.
            record.make_room(3);
            // Without room for another entry the block stays whole and gets 2, even where its
            // first paragraph is English. The second call works on the same record and must
            // replace that label.
            EXPECT_EQ(EJ_SetLangAll(page.image(), record.data(), whole), 1);
            EXPECT_EQ(record.labels(), (std::vector{2}));
            EXPECT_EQ(EJ_SetLangAll(page.image(), record.data(), record.capacity()), 1);
            ASSERT_EQ(record.labels(), c.labels);
            // A block left whole has no part to compare with a paragraph, so the loop is skipped
            // for a single label.
            for (uint32_t i = 0; c.labels.size() > 1 && i < c.labels.size(); i++) {
                const AreaRect part = entry_rect(daof_entry(record.data(), i));
                EXPECT_EQ(part.y, areas[i].y);
                EXPECT_EQ(part.height, areas[i].height);
            }
        }
    }
}

// Lines of two letters show no profile.
TEST(Labels, UndecidedBlocksFollowThePage) {
    const Paragraph undecided{"English", 2, 50};
    EXPECT_EQ(labels_of({undecided}), (std::vector{2}));
    // One English block carries the undecided one to 1; with a Japanese block beside it, it falls
    // back to 2, as when it stands alone.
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
    // Draws ten dashes, each 8 pixels wide and 8 rows high, beginning 20 rows under the line. Only
    // the second block, 40 rows taller, takes them in, so the same line is judged once without
    // them and once with them.
    for (int y = dashes; y < dashes + 8; y++) {
        for (int byte = 20; byte < 60; byte += 4)
            page.image().data[y * page.image().bytes_per_line + byte] = 0xFF;
    }
    Record record;
    record.add(area, kHorizontal);
    area.height += 40;
    record.add(area, kHorizontal);
    EXPECT_EQ(EJ_SetLangAll(page.image(), record.data(), record.capacity()), 1);
    EXPECT_EQ(record.labels(), (std::vector{1, 2}));
}

TEST(Labels, OnlyTextIsLabelled) {
    TypesetPage page(600);
    const AreaRect area = page.add(kEnglish);
    Record record;
    EXPECT_EQ(EJ_SetLangAll(page.image(), record.data(), record.capacity()), 1);
    // The braces around 7 keep all elements uint16_t; a plain 7 would be an int, and the list's
    // type could not be deduced.
    for (const uint16_t kind : {kBlockTitle, kBlockCaption, uint16_t{7}, kBlockOtherText})
        record.add(area, kHorizontal, kind);
    EXPECT_EQ(EJ_SetLangAll(page.image(), record.data(), record.capacity()), 1);
    EXPECT_EQ(record.labels(), (std::vector{1, 1, 0, 0}));
}

TEST(Labels, ABlockPastTheImageMakesAllEastAsian) {
    TypesetPage page(600);
    Record record;
    record.add(page.add(kEnglish), kHorizontal);
    // Ends one pixel past the right edge: kWidth - 99 + 100 is kWidth + 1. The call fails, yet
    // both text blocks get 2, even the sound English one, while kind 7 stays at 0.
    record.add({TypesetPage::kWidth - 99, 10, 100, 50}, kHorizontal);
    record.add({0, 0, 10, 10}, kHorizontal, 7);
    EXPECT_EQ(EJ_SetLangAll(page.image(), record.data(), record.capacity()), -1);
    EXPECT_EQ(record.labels(), (std::vector{2, 2, 0}));
}

TEST(Labels, RefusesOtherImages) {
    TypesetPage page(600);
    Record record;
    record.add(page.add(kEnglish), kHorizontal);
    const auto refuse = [&](auto change) {
        // Only the description is copied; the pixels are shared, so a change must touch the fields
        // alone.
        OcrImage image = page.image();
        change(image);
        EXPECT_EQ(EJ_SetLangAll(image, record.data(), record.capacity()), -1);
    };
    refuse([](OcrImage& image) { image.data = nullptr; });
    refuse([](OcrImage& image) { image.resolution = 0; });
    // One pixel more than the bytes of a line can hold.
    refuse([](OcrImage& image) { image.width = 8 * image.bytes_per_line + 1; });
    refuse([](OcrImage& image) { image.bytes_per_line = 4096; });
    refuse([](OcrImage& image) { image.height = 32768; });
    EXPECT_EQ(EJ_SetLangAll(page.image(), nullptr, 0), -1);
    // Refused images leave the label untouched, unlike a block past the edge, which fails but
    // still labels.
    EXPECT_EQ(record.labels(), (std::vector{0}));
}

/// The page with x and y exchanged: its lines run down, then.
class TurnedPage {
  public:
    // Pixels are single bits, the leftmost in the highest bit. The pixel at x 3, y 10 goes to row
    // 3, byte 10 / 8 = 1, mask 0x80 >> 2 = 0x20.
    explicit TurnedPage(const OcrImage& page)
        : bytes_(static_cast<size_t>((page.height + 7) / 8 * page.width)),
          image_{bytes_.data(), (page.height + 7) / 8, page.height, page.width, 300} {
        for (int y = 0; y < page.height; y++)
            for (int x = 0; x < page.width; x++)
                if (page.data[y * page.bytes_per_line + x / 8] >> (7 - x % 8) & 1)
                    image_.data[x * image_.bytes_per_line + y / 8] |= 0x80 >> y % 8;
    }
    const OcrImage& image() const { return image_; }

  private:
    // Must stay declared before image_, which is initialised with a pointer into these bytes.
    std::vector<uint8_t> bytes_;
    OcrImage image_;
};

TEST(OneBlock, ShowsItsScriptInBothDirections) {
    Paragraph touching{"English"};  // judged by its edges
    touching.tracking = -5;
    // The numbers run opposite to the labels: here 2 is Western and 1 East Asian.
    for (const auto& [paragraph, script] :
         {std::pair{kEnglish, 2}, {touching, 2}, {kJapanese, 1}, {Paragraph{"Korean"}, 1}}) {
        TypesetPage page(600);
        const AreaRect area = page.add(paragraph);
        EXPECT_EQ(EJ_Detect(page.image(), area, 0), script) << paragraph.text;
        EXPECT_EQ(EJ_Detect(TurnedPage(page.image()).image(), exchanged(area), 1), script)
            << paragraph.text;
        EXPECT_EQ(EJ_Detect(page.image(), area, 2), kVerticalUntested);
    }
    TypesetPage blank(600);
    // 3 is the answer for an area without print, and also for one of 601 rows on a page made with
    // 600.
    EXPECT_EQ(EJ_Detect(blank.image(), {0, 0, 100, 100}, 0), 3);
    EXPECT_EQ(EJ_Detect(blank.image(), {0, 0, 100, 601}, 0), 3);
}

TEST(OneBlock, GivesItsLatinCharacters) {
    TypesetPage page(600);
    const AreaRect area = page.add(kEnglish);
    const TurnedPage turned(page.image());
    for (const bool vertical : {false, true}) {
        const OcrImage image = vertical ? turned.image() : page.image();
        AreaRect left = vertical ? exchanged(area) : area;
        std::vector<AreaRect> boxes(1000);
        // Goes in as the capacity of boxes and comes back as the number filled in. With a capacity
        // of 7, fewer than the text has, it stays at 7.
        int count = 1000;
        EXPECT_EQ(EJ_Detect_dirfind(image, &left, vertical, boxes.data(), &count), 2);
        EXPECT_GT(count, 100);
        for (int i = 0; i < count; i++) {
            // Exchanging twice gives the original back, so boxes from the turned page can be
            // compared with the upright area.
            const AreaRect box = vertical ? exchanged(boxes[size_t(i)]) : boxes[size_t(i)];
            EXPECT_TRUE(box.x >= area.x && box.x + box.width <= area.x + area.width &&
                        box.y >= area.y && box.y + box.height <= area.y + area.height &&
                        box.height > 15);
        }
        count = 7;
        EJ_Detect_dirfind(image, &left, vertical, boxes.data(), &count);
        EXPECT_EQ(count, 7);
    }
}

TEST(OneBlock, LosesALowLineAboveTheText) {
    TypesetPage page(600);
    // Leaves space above the text for the dashes and for moving the area's top up by 35 rows.
    page.skip(40);
    AreaRect area = page.add(kEnglish);
    const int text = area.y;
    for (int y = text - 30; y < text - 22; y++)
        for (int byte = 20; byte < 60; byte += 4)
            page.image().data[y * page.image().bytes_per_line + byte] = 0xFF;
    area.y -= 35;
    area.height += 35;
    int count = 0;
    // No boxes are wanted here: a null pointer goes with a capacity of 0, and the area is still
    // trimmed to the text.
    EJ_Detect_dirfind(page.image(), &area, 0, nullptr, &count);
    EXPECT_EQ(area.y, text);
    EXPECT_EQ(count, 0);
}

TEST(Histogram, TakesPeaksAndComparesTwo) {
    Histogram heights({30, 30, 90}, 640, 2.5);
    const PeakRules rules{0.5, 1.5, 0};
    const auto peak = heights.take_peak(rules);
    ASSERT_TRUE(peak);
    EXPECT_EQ((std::vector{peak->position, peak->left, peak->right}), (std::vector{30, 1, 5}));
    // The lone 90 is no peak under these rules, and 30 is not found twice although its value
    // remains.
    EXPECT_FALSE(heights.take_peak(rules));
    EXPECT_EQ(heights.value(30), 2.0);
    EXPECT_EQ(heights.value(29), 0.0);
    EXPECT_EQ(heights.width(30, 2.0), 3);

    const Histogram two({5, 5, 5, 20, 20, 20, 20}, 40, 2.0);
    // From 0 both values are peaks, 20 with four entries ahead of 5 with three. From 10 the 5 is
    // out of range, so there is no second peak.
    for (const int lowest : {0, 10}) {
        const auto pair = two.two_peaks(lowest, 40, 1.0, 2.0);
        ASSERT_TRUE(pair);
        EXPECT_EQ(pair->highest.position, 20);
        EXPECT_EQ(pair->next.has_value(), lowest == 0);
    }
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
    // 41 is the most frequent value but lies past the limit of 40, so it is dropped; 0 counts as a
    // position.
    EXPECT_EQ(positions({{0, 3}, {12, 7}, {41, 9}}), (std::vector{0, 12}));

    // Both values occur once; of equal peaks the lower position wins.
    const Histogram heights({60, 20}, 640, 2.5);
    EXPECT_EQ(heights.highest().position, 20);
    EXPECT_EQ(heights.highest().height, 1.0);
    EXPECT_TRUE(Histogram({41}, 40, 2.0).empty());
}

}  // namespace
}  // namespace nuv
