// Groups a block's text pieces by colour.
//
// Text in black, gray or white comes first: all pieces without much chroma are colour 1. The others
// are gathered around the peaks of a chroma histogram, one peak at a time. A peak that is close to
// an earlier one adds to its colour. Dots are too small to have a colour of their own and take that
// of the piece before them. Where this leaves a piece over, or finds more than 8 colours, the block
// is a picture.
#include <algorithm>

#include "common/daof.h"
#include "compact/colour_samples.h"
#include "compact/text_colour.h"

namespace nuv {
namespace {

constexpr int kMostColours = static_cast<int>(kMostTextColours);

struct Chroma {
    int cb, cr;
};

int distance(Chroma a, Chroma b) {
    const int cb = a.cb - b.cb, cr = a.cr - b.cr;
    return cb * cb + cr * cr;
}

Chroma chroma(const RectInfo& piece) {
    return {piece.cb, piece.cr};
}

bool has_colour(const RectInfo& piece) {
    return piece.colour_number != kNoColourNumber;
}

struct ColourEntry {
    Ycc colour;
    Chroma mean;     // of its pieces
    int64_t weight;  // of its pieces: colour samples
    int number;      // several entries can share one
};

/// One block's colours while they are searched for.
struct Search {
    MccObj& block;
    bool reversed;
    ColourEntry entries[kMostColours + 1]{};
    int entry_count = 0, colour_count = 0;
};

/// Calls visit(piece, previous) for the text pieces in order; the first has no previous one.
template <typename Visit>
void for_each_text_piece(const MccObj& block, Visit visit) {
    RectInfo* previous = nullptr;
    for (int i = 0; i < block.piece_count; ++i) {
        RectInfo& piece = block.pieces[i];
        if (piece.status != kPieceText) continue;
        visit(piece, previous);
        previous = &piece;
    }
}

template <typename Visit>
void for_each_piece_left(const MccObj& block, Visit visit) {
    for_each_text_piece(block, [&](RectInfo& piece, RectInfo*) {
        if (!has_colour(piece)) visit(piece);
    });
}

bool pieces_left(const MccObj& block) {
    bool any = false;
    for_each_piece_left(block, [&](const RectInfo&) { any = true; });
    return any;
}

bool is_small(const MccObj& block, const RectInfo& piece) {
    return piece.width <= block.small_width && piece.height <= block.small_height;
}

// ---- Colour 1: text without chroma.

/// Printed black is often scanned as a gray, and so it gets darker; what is light keeps the
/// contrast of its darkest piece.
int neutral_luminance(int mean, int darkest, bool gray_page) {
    constexpr int kLight = 160, kBlack = 50;
    if (mean > kLight) return darkest;
    return gray_page ? mean : std::min(mean, kBlack);
}

void assign_black(Search& search) {
    constexpr int kNeutral = 18;
    const MccObj& block = search.block;
    int64_t y = 0, cb = 0, cr = 0, weight = 0, count = 0;
    int darkest = 255;
    for_each_text_piece(block, [&](RectInfo& piece, const RectInfo* previous) {
        const bool follows = previous && has_colour(*previous) && is_small(block, piece);
        if (!follows && distance(chroma(piece), {0, 0}) >= kNeutral) return;
        piece.colour_number = 1;
        darkest = std::min<int>(darkest, piece.luma);
        y += piece.luma, cb += piece.cb, cr += piece.cr;
        weight += piece.weight;
        ++count;
    });
    if (count == 0) return;
    const int luminance =
        neutral_luminance(static_cast<int>(y / count), darkest, block.colour.kind == kKindGray);
    search.entries[0] = {
        {luminance, 0, 0}, {static_cast<int>(cb / count), static_cast<int>(cr / count)}, weight, 1};
    search.entry_count = search.colour_count = 1;
}

// ---- Further colours.

/// The most frequent chroma among the pieces left, in steps of 8.
Chroma histogram_peak(const MccObj& block) {
    int64_t histogram[32 * 32] = {};
    const auto bin = [](int chroma) { return std::clamp(chroma + 132, 0, 255) / 8; };
    for_each_piece_left(block, [&](const RectInfo& piece) {
        histogram[bin(piece.cb) * 32 + bin(piece.cr)] += piece.weight;
    });
    const int peak =
        static_cast<int>(std::max_element(std::begin(histogram), std::end(histogram)) - histogram);
    return {peak / 32 * 8 - 128, peak % 32 * 8 - 128};
}

/// Mean chroma of the pieces left that are close to a peak.
Chroma mean_around(const MccObj& block, Chroma peak) {
    constexpr int kClose = 200;
    int64_t cb = 0, cr = 0, count = 0;
    for_each_piece_left(block, [&](const RectInfo& piece) {
        if (distance(chroma(piece), peak) >= kClose) return;
        cb += piece.cb, cr += piece.cr;
        ++count;
    });
    if (count == 0) return {0, 0};
    return {static_cast<int>(cb / count), static_cast<int>(cr / count)};
}

/// Whether light text is white that only shines in the colour of its ground.
bool is_tinted_white(const uint8_t* entry, Chroma text) {
    constexpr int kMostTint = 39;
    const Rgb paper = paper_colour(entry);
    const Ycc ground = rgb2ycc(paper.r, paper.g, paper.b);
    const int cb = text.cb - (ground.cb - text.cb) / 3;
    const int cr = text.cr - (ground.cr - text.cr) / 3;
    return std::abs(cb) <= kMostTint && std::abs(cr) <= kMostTint;
}

bool compare_with(const ColourEntry& a, const ColourEntry& b, bool reversed) {
    constexpr int kNearNeutral = 8, kSameHue = 560, kSameGray = 196;
    const auto neutral = [](Chroma c) {
        return std::abs(c.cb) <= kNearNeutral && std::abs(c.cr) <= kNearNeutral;
    };
    const auto white = [](const Ycc& c) { return c.cb == 0 && c.cr == 0; };
    if (reversed && white(a.colour) && white(b.colour)) return true;
    const bool hues = !neutral(a.mean) && !neutral(b.mean);
    return distance(a.mean, b.mean) < (hues ? kSameHue : kSameGray);
}

/// Gives pieces near the entry its colour number. False when none was near enough.
bool assign_color(const MccObj& block, ColourEntry& entry, int threshold) {
    int64_t luminance = 0, weight = 0;
    for_each_text_piece(block, [&](RectInfo& piece, const RectInfo* previous) {
        if (has_colour(piece)) return;
        if (distance(chroma(piece), entry.mean) < threshold) {
            piece.colour_number = static_cast<uint16_t>(entry.number);
            luminance += int64_t{piece.luma} * piece.weight;
            weight += piece.weight;
        }
        if (previous && has_colour(*previous) && is_small(block, piece))
            piece.colour_number = previous->colour_number;
    });
    if (weight == 0) return false;
    entry.colour.y = static_cast<int>(luminance / weight);
    entry.weight = weight;
    return true;
}

/// False when there are too many colours.
bool get_fgcolor(Search& search) {
    constexpr int kPasses = 8, kUsualThreshold = 200, kWiderThreshold = 250;
    const MccObj& block = search.block;
    int threshold = kUsualThreshold;
    for (int pass = 0; pass < kPasses && pieces_left(block); ++pass) {
        ColourEntry& entry = search.entries[search.entry_count];
        const Chroma peak = histogram_peak(block);
        entry.colour = {0, peak.cb, peak.cr};
        entry.mean = mean_around(block, peak);
        if (search.reversed && is_tinted_white(block.entry, entry.mean)) entry.colour = {255, 0, 0};

        ColourEntry* const end = search.entries + search.entry_count;
        const ColourEntry* similar = std::find_if(
            search.entries, end,
            [&](const ColourEntry& other) { return compare_with(entry, other, search.reversed); });
        entry.number = similar != end ? similar->number : ++search.colour_count;
        if (search.colour_count > kMostColours) return false;

        threshold = assign_color(block, entry, threshold) ? kUsualThreshold : kWiderThreshold;
        ++search.entry_count;
    }
    return true;
}

// ---- The result.

/// Writes the colour numbers into the characters. False when a piece has none.
bool check_no_assigned(const MccObj& block) {
    if (pieces_left(block)) return false;
    for_each_text_piece(block, [](const RectInfo& piece, const RectInfo*) {
        piece.character->entry[kCharacterColour] = static_cast<uint8_t>(piece.colour_number);
    });
    return true;
}

/// Whether each colour still has a piece: the dots of one may have gone to another.
bool check_error(const Search& search) {
    bool used[kMostColours + 1] = {};
    for_each_text_piece(search.block, [&](const RectInfo& piece, const RectInfo*) {
        if (has_colour(piece)) used[piece.colour_number] = true;
    });
    return std::all_of(used + 1, used + 1 + search.colour_count, [](bool u) { return u; });
}

/// The mean of the entries that share a number.
Ycc mean_colour(const Search& search, int number) {
    Ycc sum{};
    int count = 0;
    for (const ColourEntry& entry : search.entries) {
        if (entry.number != number) continue;
        sum.y += entry.colour.y, sum.cb += entry.colour.cb, sum.cr += entry.colour.cr;
        ++count;
    }
    return {sum.y / count, sum.cb / count, sum.cr / count};
}

Ycc heaviest_colour(const Search& search, int number) {
    const ColourEntry* heaviest = nullptr;
    for (const ColourEntry& entry : search.entries)
        if (entry.number == number && (!heaviest || entry.weight > heaviest->weight))
            heaviest = &entry;
    return heaviest->colour;
}

Ycc select_color(const Search& search, int number, bool has_neutral) {
    if (!search.reversed && has_neutral && number == 1) return heaviest_colour(search, number);
    Ycc colour = mean_colour(search, number);
    if (search.reversed && colour.cb == 0 && colour.cr == 0) colour.y = 255;
    return colour;
}

Rgb ycc2rgb(const Ycc& c) {
    const auto channel = [&](int cb, int cr) {
        return static_cast<uint8_t>(
            std::clamp((6400 * c.y + cb * c.cb + cr * c.cr) / 100 >> 6, 0, 255));
    };
    return {channel(6, 9002), channel(-2106, -4524), channel(11419, 125)};
}

}  // namespace

int nuvmccGetColors(MccObj& block) {
    if (const int failed = sample_colours(block)) return failed;

    Search search{block, entry_reversed(block.entry)};
    assign_black(search);
    const bool has_neutral = search.colour_count > 0;
    if (block.colour.kind == kKindColour && (!get_fgcolor(search) || !check_no_assigned(block)))
        return kPictureColours;
    if (search.colour_count == 0 || !check_error(search)) return kPictureColours;

    block.colour_count = search.colour_count;
    for (int number = 1; number <= search.colour_count; ++number) {
        const Ycc colour = select_color(search, number, has_neutral);
        block.colours[number - 1] = ycc2rgb(colour);
        if (number == 1)
            block.key = {static_cast<uint8_t>(colour.y), static_cast<int8_t>(colour.cb),
                         static_cast<int8_t>(colour.cr)};
    }
    return search.colour_count == 1 ? kOneColour : kSeveralColours;
}

}  // namespace nuv
