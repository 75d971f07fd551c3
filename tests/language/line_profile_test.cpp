// Lines drawn as boxes: where characters begin and end within them decides on the script.
#include "language/line_profile.h"

#include <gtest/gtest.h>

#include <string>

namespace nuv {
namespace {

constexpr int kHeight = 40;

/// Latin letters: x small, l with an ascender, p with a descender. H fills the line, as East Asian
/// characters do; s is a little lower, and y begins deep in the line.
TextLine line_of(const std::string& characters) {
    TextLine line;
    line.regular = true;
    line.character_bottom = kHeight - 1;
    for (const char c : characters) {
        const int left = 30 * static_cast<int>(line.boxes.size());
        const int above = c == 'x' || c == 'p' ? 12 : c == 's' ? 6 : c == 'y' ? 20 : 0;
        const int below = c == 'p' || c == 'H' ? 0 : c == 's' ? 6 : 8;
        line.boxes.push_back({left, above, left + 20, kHeight - 1 - below});
    }
    return line;
}

ScriptVerdict judge(const std::vector<std::string>& lines) {
    TextBlock block;
    for (const std::string& characters : lines)
        block.lines.push_back(line_of(characters));
    return judge_by_profiles(block, false);
}

const std::string kLatin = "xxxxxxlllpx", kFull = "HHHHHHHH", kAscenders = "llllllxxx",
                  kSmall = "ssssssss", kDeep = "xxxxxyyyyy", kShort = "xlx";

TEST(LineProfile, OneLine) {
    const auto script = [](const std::string& line) {
        const ScriptVerdict verdict = judge({line});
        EXPECT_EQ(verdict.single_line, line != kShort);
        return verdict.script;
    };
    EXPECT_EQ(script(kLatin), Script::kWestern);
    EXPECT_EQ(script("ppppppHHH"), Script::kWestern);  // no descenders: the baseline is the edge
    EXPECT_EQ(script(kAscenders), Script::kWestern);
    EXPECT_EQ(script(kFull), Script::kEastAsian);
    EXPECT_EQ(script(kDeep), Script::kEastAsian);
    EXPECT_EQ(script(kShort), Script::kUndecided);
}

TEST(LineProfile, LinesAreComparedWithTheLatinOnes) {
    const auto script = [](const std::vector<std::string>& lines) { return judge(lines).script; };
    EXPECT_EQ(script({kAscenders, kAscenders}), Script::kUndecided);
    EXPECT_EQ(script({kAscenders, kFull}), Script::kEastAsian);
    // The same height of small letters.
    EXPECT_EQ(script({kLatin, kAscenders, kAscenders}), Script::kWestern);
    EXPECT_EQ(script({kLatin, kShort}), Script::kWestern);
    EXPECT_EQ(script({kLatin, kFull, kFull}), Script::kEastAsian);
    EXPECT_EQ(script({kLatin, kLatin, kLatin, kFull}), Script::kUndecided);
    EXPECT_EQ(script({kLatin, kLatin, kLatin, kLatin, kFull}), Script::kWestern);
    // One line that is but a little lower than the others may be any script.
    EXPECT_EQ(script({kSmall, kShort}), Script::kEastAsian);
    EXPECT_EQ(script({kSmall, kSmall}), Script::kWestern);
}

TEST(LineProfile, ANarrowLastLineDoesNotCount) {
    TextBlock block;
    for (const std::string& characters : {kLatin, kLatin, kLatin, kFull})
        block.lines.push_back(line_of(characters));
    block.lines.back().narrow = true;
    EXPECT_EQ(judge_by_profiles(block, false).script, Script::kWestern);
}

}  // namespace
}  // namespace nuv
