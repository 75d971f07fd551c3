// Lines from the page to adjusted characters.
#include "segment/adjust/adjust.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <string>

#include "segment/adjust/frame_rules.h"
#include "segment/piece_edit.h"
#include "segment/text_page.h"

namespace nuv {
namespace {

/// A page that is one line, drawn along x; for the vertical directions it is turned.
struct AdjustedLine {
    AdjustedLine(TextPage page, int direction, int pitch_mode = 0)
        : drawn(direction ? page.turned() : page) {
        SegOptions options{};
        options.direction = static_cast<uint8_t>(direction);
        options.pitch_mode = static_cast<uint8_t>(pitch_mode);
        options.strip_mode = 255;
        EXPECT_EQ(segmenter.open(drawn, drawn.all(), options), 0);
        line = OCRSetOneLine(segmenter.area, drawn.all());
        EXPECT_TRUE(line && OCRGetAllCharPiece(line, 0));
        EXPECT_EQ(OCRSeg_Adjust(line), 0);
    }

    std::string places() const {
        std::string out;
        for (const CharArea* piece = line->first_piece; piece; piece = piece->next) {
            const Stretch span = along(*piece, segmenter.area->vertical());
            if (!out.empty()) out += ' ';
            out += std::to_string(span.start) + '+' + std::to_string(span.size());
        }
        return out;
    }

    TextPage drawn;
    Segmenter segmenter;
    LineArea* line;
};

/// Selects the same alternative of every pattern and counts the characters that are left.
int characters(LineArea* line, int (*select)(CharArea*)) {
    for (CharArea* piece = line->first_piece; piece;) {
        CharArea* next = piece->next;
        if (piece->join_pattern) {
            int first, second;
            OCRSeg_GetJoinPattern(piece, &first, &second);
            next = piece;
            for (int i = 0; i < first + second; i++)
                next = next->next;
            EXPECT_EQ(select(piece), 0);
        }
        piece = next;
    }
    int count = 0;
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next)
        count += piece->num_to;
    return count;
}

TEST(Adjust, CountsCharactersOfOneWidth) {
    for (const int direction : {0, 1, 2}) {
        for (const int pitch_mode : {0, 1, 2}) {
            for (const auto select : {OCRSeg_SelectPrimaryPattern, OCRSeg_SelectSecondaryPattern}) {
                SCOPED_TRACE("direction " + std::to_string(direction) + ", pitch mode " +
                             std::to_string(pitch_mode));
                TextPage page(1100, 60);
                int drawn = 0;
                for (int cell = 0; cell < 28; cell++) {
                    if (cell % 9 >= 7) continue;  // two blanks behind each word
                    const int x = 20 + 36 * cell;
                    // The first vertical mode knows no blanks before a torn character.
                    if (cell % 5 == 3 && (direction != 1 || cell % 9 > 0)) {
                        page.fill({x, 15, 11, 30});
                        page.fill({x + 19, 15, 11, 30});
                    } else {
                        page.fill({x, 15, 30, 30});
                    }
                    drawn++;
                }
                AdjustedLine found(page, direction, pitch_mode);
                const bool joined = direction == 0 && pitch_mode == 1;  // there is no choice
                EXPECT_EQ(joined ? found.line->piece_count : characters(found.line, select), drawn)
                    << found.places();
            }
        }
    }
}

TEST(Adjust, DividesWhatTouches) {
    for (const int direction : {0, 1, 2}) {
        SCOPED_TRACE(direction);
        // Between whole characters two that overlap by one column, at different heights
        TextPage page(400, 60);
        for (const int cell : {0, 1, 2, 5, 6, 7})
            page.fill({20 + 36 * cell, 15, 30, 30});
        page.fill({92 + 36, 15, 31, 12});
        page.fill({92 + 36, 15, 26, 30});
        page.fill({92 + 36 + 30, 35, 30, 10});
        page.fill({92 + 36 + 34, 15, 26, 30});
        EXPECT_EQ(AdjustedLine(page, direction).places(),
                  "20+30 56+30 92+30 128+31 159+29 200+30 236+30 272+30");
    }
}

TEST(Adjust, FreesWordsFromBoxes) {
    for (const int direction : {0, 2}) {
        SCOPED_TRACE(direction);
        TextPage page(700, 90);
        const auto word = [&](int x, int count) {
            for (int i = 0; i < count; i++)
                page.fill({x + 36 * i, 30, 30, 30});
        };
        word(20, 3);
        word(160, 5);
        for (const int y : {18, 70})
            page.fill({148, y, 200, 3});
        for (const int x : {148, 345})
            page.fill({x, 18, 3, 55});
        // Behind the box, an underlined word
        word(380, 5);
        page.fill({376, 70, 184, 3});
        word(590, 2);
        EXPECT_EQ(AdjustedLine(page, direction).places(),
                  "20+30 56+30 92+30 160+30 196+30 232+30 268+30 304+30 380+30 416+30 452+30 "
                  "488+30 524+30 590+30 626+30");
    }
}

TEST(Adjust, PutsRubyBeforeItsLine) {
    for (const int direction : {0, 1, 2}) {
        SCOPED_TRACE(direction);
        TextPage page(400, 70);
        for (int i = 0; i < 9; i++)
            page.fill({20 + 40 * i, 30, 30, 30});
        for (const int i : {2, 3, 4})
            page.fill({29 + 40 * i, 8, 12, 12});
        AdjustedLine found(page, direction);
        EXPECT_EQ(found.line->ruby, 1);
        EXPECT_EQ(found.places(), "109+12 149+12 189+12");
        found.line = found.line->next;
        ASSERT_TRUE(found.line);
        EXPECT_EQ(found.line->ruby, 0);
        EXPECT_EQ(found.line->piece_count, 9);
    }
}

TEST(Adjust, RefusesWhatIsNoOpenLineWithPieces) {
    TextPage page(100, 60);
    page.fill({20, 15, 30, 30});
    Segmenter segmenter;
    ASSERT_EQ(segmenter.open(page, page.all(), SegOptions{}), 0);
    LineArea* line = segmenter.next_line();
    EXPECT_EQ(OCRSeg_Adjust(nullptr), kSegNotALine);
    EXPECT_EQ(OCRSeg_Adjust(line), kSegNoPieces);
    EXPECT_EQ(OCRSeg_GetError(line), kSegNoPieces);
    OCRSeg_CloseBlock(segmenter.area);
    EXPECT_EQ(OCRSeg_Adjust(line), kSegClosed);
}

std::vector<AreaRect> boxes(const LineArea* line) {
    std::vector<AreaRect> out;
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next)
        out.push_back(piece_box(*piece));
    return out;
}

TEST(OneLine, HasThePiecesOfTheSearchInAnySequence) {
    std::mt19937 random(7);
    for (const int direction : {0, 1}) {
        for (const int strips : {255, 4}) {
            TextPage upright(900, 400);
            for (int y = 20; y < 340; y += 60)
                upright.write_line(10, 880, y, random, 0.01);
            TextPage page = direction ? upright.turned() : upright;
            SegOptions options{};
            options.direction = static_cast<uint8_t>(direction);
            options.strip_mode = static_cast<uint8_t>(strips);
            Segmenter segmenter;
            std::vector<FoundLine> lines = segmenter.find(page, page.all(), options);
            ASSERT_EQ(lines.size(), 6U);
            std::shuffle(lines.begin(), lines.end(), random);

            ASSERT_EQ(segmenter.open(page, page.all(), options), 0);
            std::vector<LineArea*> made;
            for (const FoundLine& line : lines)
                made.push_back(OCRSetOneLine(segmenter.area, line.box));
            for (size_t i = 0; i < lines.size(); i++) {
                ASSERT_TRUE(made[i]);
                EXPECT_TRUE(OCRGetAllCharPiece(made[i], 0));
                EXPECT_EQ(boxes(made[i]), lines[i].pieces);
            }
            EXPECT_EQ(OCRSetOneLine(segmenter.area, {1, 0, page.width, 20}), nullptr);
            EXPECT_EQ(OCRSeg_GetError(segmenter.area), kSegOutsideBlock);
            EXPECT_EQ(OCRSetOneLine(segmenter.area, {0, 0, 8, 8}), nullptr);
            EXPECT_EQ(OCRSeg_GetError(segmenter.area), kSegNothingLeft);
        }
    }
}

/// Text, specks, rules, boxes and slanting lines, anywhere.
TextPage random_page(std::mt19937& random) {
    const auto number = [&](int least, int most) {
        return least + static_cast<int>(random() % static_cast<unsigned>(most - least + 1));
    };
    TextPage page(number(40, 700), number(40, 300));
    for (int i = number(0, 4); i > 0; i--) {
        const int y = number(8, page.height);
        if (y + 50 < page.height) page.write_line(number(0, 30), page.width - 4, y, random);
    }
    for (int i = number(0, 40); i > 0; i--) {
        const int x = number(0, page.width - 1), y = number(0, page.height - 1);
        const int width = number(1, i % 5 ? 35 : page.width), height = number(1, i % 7 ? 35 : 5);
        page.fill({x, y, std::min(width, page.width - x), std::min(height, page.height - y)});
    }
    const int slope = number(8, 60);
    for (int i = number(0, 2); i > 0; i--) {
        const int y = number(0, page.height - 1);
        for (int x = 0; x < page.width; x++)
            if (y + x / slope < page.height) page.blacken(x, y + x / slope);
    }
    return page;
}

TEST(Adjust, SurvivesAnything) {
    std::mt19937 random(11);
    for (int i = 0; i < 1000; i++) {
        SCOPED_TRACE(i);
        TextPage page = random_page(random);
        SegOptions options{};
        options.direction = static_cast<uint8_t>(i % 3);
        options.pitch_mode = std::array<uint8_t, 4>{1, 2, 3, 255}[random() % 4];
        options.strip_mode = i % 5 ? 1 : 3;
        options.dividing = i % 11 ? 1 : 255;
        Segmenter segmenter(-1, i % 9 ? -1 : 60);
        ASSERT_EQ(segmenter.open(page, page.all(), options, i % 4 != 0), 0);
        const std::vector<uint8_t> no_frames(static_cast<size_t>(page.width));
        while (LineArea* line = segmenter.next_line()) {
            OCRSeg_FindCharPitch(line);
            if (OCRGetAllCharPiece(line, i % 13 == 0) && i % 3 == 0) {
                OCRSeg_FindCharWidthFrame(line, no_frames.data(), 0);
                OCRSeg_FindCharPitchIndividualFrame(line);
            }
            OCRSeg_Adjust(line);
        }
        const auto check = [&](const LineArea* line) {
            int count = 0;
            const SegRecord* back = line;
            for (const CharArea* piece = line->first_piece; piece; piece = piece->next, count++) {
                ASSERT_EQ(piece->back, back);
                ASSERT_GT(piece->width, 0);
                ASSERT_GT(piece->height, 0);
                back = piece;
            }
            ASSERT_EQ(count, line->piece_count);
        };
        for (LineArea* line = segmenter.area->first_line; line; line = line->next)
            check(line);
        LineArea* line = segmenter.area->first_line;
        while (line && OCRSeg_JoinLine(line))
            check(line);

        const int x = static_cast<int>(random() % 30), y = static_cast<int>(random() % 30);
        const AreaRect box{x, y, page.width - x, page.height - y};
        const double run = ocrhGetFrameSlant(page.image(), box, i % 2);
        const FrameSearch search{box.height - i % 9, i % 5, i % 4, i % 3 * 30, 20, i % 2 == 0};
        ocrhGetFrameProject(page.image(), box, run, search);
        ocrhGetFrameLineWidth(segmenter.area, box, run, i % 2);
    }
}

}  // namespace
}  // namespace nuv
