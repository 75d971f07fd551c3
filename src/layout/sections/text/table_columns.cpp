// Tables without rules between their columns, as in bills and price lists.
//
// Such a table falls into texts that hold a column each, a part of one or some of them, and nobody
// could tell afterwards which price belongs to which item. At least two columns of numbers, level
// with the lines of the text in front of them, give these tables away. All becomes one text, whose
// lines are the rows of the table.
//
// Words are never joined with words: prose, verse and lists that stand side by side keep their
// columns, however level they are.
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <vector>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/section_array.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

using Rects = std::vector<Rect>;

constexpr size_t kFewestRows = 3;
constexpr int kLongestNumber = 10;  // times its height

/// The rows that pieces make, from the top, whatever writing direction their text was given: a
/// stack of digits passes for vertical writing.
Rects rows_of(Rects pieces) {
    Rects rows;
    std::sort(pieces.begin(), pieces.end(),
              [](const Rect& a, const Rect& b) { return a.y0 < b.y0; });
    for (const Rect& piece : pieces)
        if (!rows.empty() && kRows.meet(rows.back(), piece))
            compare_rect(piece, rows.back());
        else
            rows.push_back(piece);
    return rows;
}

/// Parts pieces at gaps wider than they are high.
std::vector<Rects> columns_of(Rects pieces) {
    std::vector<Rects> columns;
    std::sort(pieces.begin(), pieces.end(),
              [](const Rect& a, const Rect& b) { return a.x0 < b.x0; });
    int right = 0, height = 0;
    for (const Rect& piece : pieces) {
        if (columns.empty() || piece.x0 > right + height) {
            columns.emplace_back();
            right = height = 0;
        }
        columns.back().push_back(piece);
        right = std::max<int>(right, piece.x1);
        height = std::max(height, kRows.length(piece));
    }
    return columns;
}

/// Digits are as high as one another, most words have low letters among high ones. No more than a
/// few pieces may be longer than `longest` times their height.
bool are_digits(const Rects& pieces, int longest = INT16_MAX) {
    constexpr int kMostOthers = 10;  // percent
    if (pieces.empty()) return false;
    std::vector<int> heights;
    for (const Rect& piece : pieces)
        heights.push_back(kRows.length(piece));
    const auto typical = heights.begin() + static_cast<std::ptrdiff_t>(heights.size() * 3 / 4);
    std::nth_element(heights.begin(), typical, heights.end());
    int others = 0, count = 0;
    for (const Rect& piece : pieces) {
        const int height = kRows.length(piece);
        if (2 * height <= *typical) continue;  // a point
        count++;
        others += 5 * height <= 4 * *typical || kColumns.length(piece) > longest * height;
    }
    return 100 * others <= kMostOthers * count;
}

bool is_flush_right(const Rects& rows) {
    return std::adjacent_find(rows.begin(), rows.end(), [](const Rect& a, const Rect& b) {
               return std::abs(a.x1 - b.x1) > kRows.length(b) / 2;
           }) == rows.end();
}

bool any_longer(const Rects& rows, int times_its_height) {
    return std::any_of(rows.begin(), rows.end(), [&](const Rect& row) {
        return kColumns.length(row) > times_its_height * kRows.length(row);
    });
}

/// Whether a column holds more than numbers and units of measure.
bool are_words(const Rects& column) {
    constexpr int kLongestUnit = 3;
    const Rects rows = rows_of(column);
    if (rows.size() + 1 < kFewestRows || !any_longer(rows, kLongestUnit)) return false;
    return any_longer(rows, kLongestNumber) || !is_flush_right(rows) || !are_digits(column);
}

/// Whether there is an entry for every other row of a table at least.
bool fill_column(const Rects& pieces, const Rects& table) {
    return 2 * (rows_of(pieces).size() + 1) >= table.size();
}

bool level(const Rect& a, const Rect& b) {
    const int middle_a = kRows.middle(a), middle_b = kRows.middle(b);
    return a.y0 <= middle_b && middle_b <= a.y1 && b.y0 <= middle_a && middle_a <= b.y1;
}

/// What a text holds.
struct Entries {
    explicit Entries(const SectionBlock* text) {
        for_each_piece(text, [&](const RectBlock* piece) { pieces.push_back(*piece); });
        rows = rows_of(pieces);
    }

    /// The pieces beside a table's rows but the first, which may be the heading.
    Rects beside(const Rects& table) const {
        Rects found;
        std::copy_if(pieces.begin(), pieces.end(), std::back_inserter(found), [&](const Rect& p) {
            return p.y0 > table.front().y1 && p.y0 <= table.back().y1;
        });
        return found;
    }
    bool hold_words(const Rects& table) const {
        const std::vector<Rects> columns = columns_of(beside(table));
        return std::any_of(columns.begin(), columns.end(), are_words);
    }
    /// Whether long lines end beside the upper half of the table. Those above it are no headings.
    bool is_paragraph_above(const Rects& table) const {
        const int top = table.front().y0, end = rows.back().y1;
        return end >= top && 2 * end < top + table.back().y1 && any_longer(rows, kLongestNumber);
    }
    /// Whether all stand on rows of the table. Headings may stand above it, sums follow below.
    bool on_rows(const Rects& table) const {
        constexpr int kMostSums = 5;
        constexpr int kMostHeadings = 2;
        int sums = 0, headings = 0;
        return std::all_of(rows.begin(), rows.end(), [&](const Rect& entry) {
            if (entry.y0 > table.back().y1) return ++sums <= kMostSums;
            if (entry.y1 < table.front().y0)
                return !is_paragraph_above(table) && ++headings <= kMostHeadings;
            return std::any_of(table.begin(), table.end(),
                               [&](const Rect& row) { return level(entry, row); });
        });
    }

    Rects pieces, rows;
    bool are_table = false;  // joined from columns
};

class TableColumns {
  public:
    explicit TableColumns(SectionBlock* container)
        : container_(container), texts_(container->text_head) {
        std::sort(texts_.begin(), texts_.end(),
                  [](const SectionBlock* a, const SectionBlock* b) { return a->x0 < b->x0; });
        for (const SectionBlock* text : texts_)
            entries_.emplace_back(text);
    }

    void join() {
        for (int items = 0; items < texts_.count(); items++)
            if (texts_[items] != nullptr && texts_[items]->dir == kHorizontal &&
                find_table(items)) {
                for (const int i : members_) {
                    put_secline_into_secline_sdir(texts_[i], texts_[items], container_,
                                                  kHorizontal);
                    texts_[i] = nullptr;
                }
                entries_[items] = Entries(texts_[items]);
                entries_[items].are_table = true;
            }
    }

  private:
    /// Finds all that belongs to the table of these items.
    bool find_table(int items) {
        const Rects& table = entries_[items].rows;
        if (table.size() < kFewestRows || !entries_[items].hold_words(table)) return false;
        members_.clear();
        if (!find_numbers(items, table)) return false;
        find_numbers_in_front(items, table);
        return add_what_lies_between(items, table) &&
               std::none_of(members_.begin(), members_.end(), [&](int i) {
                   int real;
                   return touch_other_ntsec(texts_[items], texts_[i], container_, &real) != nullptr;
               });
    }

    bool may_belong(int i, const Rects& table) {
        return texts_[i]->kind == kText && entries_[i].on_rows(table);
    }
    bool is_beside(int i, const Rects& table) {
        return texts_[i] != nullptr && texts_[i]->y0 <= table.back().y1 &&
               texts_[i]->y1 >= table.front().y0;
    }

    /// Takes the texts behind the items, up to the next words.
    bool find_numbers(int items, const Rects& table) {
        Rects pieces;
        for (int i = items + 1; i < texts_.count(); i++) {
            if (!is_beside(i, table) || texts_[i]->x0 <= texts_[items]->x1) continue;
            if (!may_belong(i, table) || entries_[i].hold_words(table)) break;
            const Rects found = entries_[i].beside(table);
            pieces.insert(pieces.end(), found.begin(), found.end());
            members_.push_back(i);
        }
        const std::vector<Rects> columns = columns_of(pieces);
        return std::count_if(columns.begin(), columns.end(), [&](const Rects& column) {
                   return fill_column(column, table) && !are_words(column);
               }) >= 2;
    }

    /// Whether a text in front of the items holds their numbers, dates, codes or units.
    bool goes_in_front(int i, const Rects& table) {
        // In small type letters hang together. Those of words make longer pieces than dates and
        // codes.
        constexpr int kLongest = 4;
        const Rects pieces = entries_[i].beside(table);
        return !entries_[i].are_table &&
               (are_digits(pieces, kLongest) ||
                (fill_column(pieces, table) && !entries_[i].hold_words(table)));
    }

    /// Takes what goes in front of the items, unless it follows other words.
    void find_numbers_in_front(int items, const Rects& table) {
        const size_t behind = members_.size();
        for (int i = items - 1; i >= 0; i--) {
            if (!is_beside(i, table) || texts_[i]->x1 >= texts_[items]->x0) continue;
            if (!may_belong(i, table)) return;
            if (entries_[i].beside(table).empty()) continue;  // a heading
            if (!goes_in_front(i, table)) return members_.resize(behind);
            members_.push_back(i);
        }
    }

    /// Takes headings and sums that stand apart from their columns. False where a stranger stands
    /// in the table.
    bool add_what_lies_between(int items, const Rects& table) {
        Rect whole = *texts_[items];
        for (const int i : members_)
            compare_rect(*texts_[i], whole);
        for (int i = 0; i < texts_.count(); i++) {
            if (texts_[i] == nullptr || i == items || !if_bs_rect_overlap(*texts_[i], whole) ||
                std::find(members_.begin(), members_.end(), i) != members_.end())
                continue;
            if (!may_belong(i, table)) return false;
            members_.push_back(i);
        }
        return true;
    }

    SectionBlock* container_;
    SectionArray texts_;  // from the left
    std::vector<Entries> entries_;
    std::vector<int> members_;
};

}  // namespace

void join_table_columns(SectionBlock* container) {
    // On request, the entries of such tables stay apart.
    if (!spec_mode(Stage::kTableText)) TableColumns(container).join();
}

}  // namespace nuv::layout
