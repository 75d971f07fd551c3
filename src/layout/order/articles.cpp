// Articles: columns that neither a wide gap, a rule nor a large picture parts.
//
// Before that, titles within the run of the text are settled: one in the middle of a column makes
// an article with it, one elsewhere in a column becomes part of that column. The rule under a title
// that heads several columns parts nothing.
#include "layout/nodes/geometry.h"
#include "layout/order/builders.h"
#include "layout/order/picking.h"
#include "layout/order/predicates.h"
#include "layout/order/sorting.h"

namespace nuv::layout {
namespace {

// ---- titles within the text

/// Whether the column's centre lies on the line of the title, or at most one line beside it.
bool isCenter(const Leaf& title, const Leaf& column) {
    const int x = kColumns.middle(column), y = kRows.middle(column);
    const int rows = title.width > title.height ? title.height : 0;
    const int columns = title.width > title.height ? 0 : title.width;
    return title.x0 - columns <= x && x <= title.x1 + columns && title.y0 - rows <= y &&
           y <= title.y1 + rows;
}

void moveNaka2Honbun(Leaf* title, Leaf* column) {
    while (title->head != nullptr)
        ocrMoveLeaf(column, title->head);
    ocrDeleteLeaf(title);
}

void getNakaTitleNews(Leaf& area, std::span<Leaf> columns) {
    WorkTable<Leaf> article;
    for (Leaf& title : columns) {
        if (title.leaf_class != LeafClass::kInTextTitleColumn || !is_free(title)) continue;
        take(title);
        Leaf *around = nullptr, *centred = nullptr;
        for (Leaf& column : columns) {
            if (!is_free(column) || !if_bs_rect_within(title, column)) continue;
            around = &column;
            if (!isCenter(title, column)) continue;
            centred = &column;
            break;
        }
        if (centred != nullptr) {
            article.cut(0);
            article.add(title);
            article.add(*centred);
            take(*centred);
            for (Leaf& column : columns) {
                if (!is_free(column) || !if_bs_rect_within(column, *centred)) continue;
                article.add(column);
                take(column);
            }
            ocrAddLeaf(&area, article, LeafClass::kInTextTitleArticle);
        } else if (around != nullptr) {
            moveNaka2Honbun(title.source, around->source);
        }
    }
}

// ---- what parts two columns

/// Decides on the columns of one area. Its text flows along the lines' stacking: down the page, or
/// leftwards in vertical writing.
class Separations {
  public:
    Separations(const Leaf& area, std::span<const Leaf> columns)
        : area_(area),
          columns_(columns),
          vertical_(area.direction == kVertical),
          flow_(vertical_ ? kSideBySide : kStacked),
          tiers_(1 - flow_) {}

    bool parted(const Leaf& a, const Leaf& b) const {
        return isGapBig(a, b) || isThereSolid(a, b) || isThereLongSolid(a, b) ||
               isThereBigFrame(a, b);
    }

  private:
    static bool isGapBig(const Leaf& a, const Leaf& b) {
        const int widest = 30 * std::min(a.size_value, b.size_value);
        const Leaf &upper = b.y0 < a.y0 ? b : a, &lower = b.y0 < a.y0 ? a : b;
        const Leaf &left = b.x0 < a.x0 ? b : a, &right = b.x0 < a.x0 ? a : b;
        return lower.y0 - upper.y1 > widest || right.x0 - left.x1 > widest;
    }

    static const Axis& along(int placement) { return placement == kStacked ? kRows : kColumns; }
    /// The length of what crosses the way from one box to the other, and of the page there.
    static auto across(int placement) {
        return placement == kStacked ? &ErectRect::width : &ErectRect::height;
    }
    static int page_length(int placement) {
        const OcrImage& page = order_run->image;
        return std::max(1, placement == kStacked ? page.width : page.height);
    }

    bool isThereSolid(const Leaf& a, const Leaf& b) const {
        if (along(flow_).meet(a, b)) return false;
        const Leaf* rule = ocrIsThereSolid(a, b, flow_, 200, Across::kAll, Along::kAll);
        return rule != nullptr && !isTitleAndDangumi(a, b, *rule);
    }

    bool overlap(const Leaf& a, const Leaf& b, int percent) const {
        return ocrIsSameXY(a, b, flow_, percent, Base::kSmaller);
    }
    const Leaf* find(const Leaf& column) const {
        const auto found = std::find_if(columns_.begin(), columns_.end(), [&](const Leaf& entry) {
            return ocrIsSameRO(entry, column);
        });
        return found == columns_.end() ? nullptr : &*found;
    }
    bool is_before(const Leaf& column, const Leaf& rule) const {
        return vertical_ ? column.x0 >= rule.x1 : column.y1 <= rule.y0;
    }
    bool is_behind(const Leaf& column, const Leaf& rule) const {
        return vertical_ ? column.x1 <= rule.x0 : column.y0 >= rule.y1;
    }

    /// Whether the rule only underlines a title over several columns: it is no longer than that,
    /// the title stands right before it, and right behind it stand the lower column and one more.
    bool isTitleAndDangumi(const Leaf& a, const Leaf& b, const Leaf& rule) const {
        constexpr int kLongest = 70;  // percent of the page
        const Leaf &upper = b.y0 < a.y0 ? b : a, &lower = b.y0 < a.y0 ? a : b;
        if (!ocrIsOneLine(upper, true) && !ocrIsTitle(upper)) return false;
        if (rule.*across(flow_) * 100 / page_length(flow_) > kLongest) return false;

        const Leaf *first = columns_.data(), *end = first + columns_.size();
        const Leaf *title = find(upper), *text = find(lower);
        if (title == nullptr || text == nullptr || !overlap(upper, rule, 80)) return false;
        for (const Leaf* c = title + 1; c < end && is_before(*c, rule); c++)
            if (overlap(upper, *c, 1)) return false;
        for (const Leaf* c = text; c > first && is_behind(c[-1], rule); c--)
            if (overlap(lower, c[-1], 1)) return false;
        return std::any_of(text + 1, end, [&](const Leaf& c) {
            return ocrIsSameXY(lower, c, tiers_, 70, Base::kSmaller) && overlap(c, rule, 1);
        });
    }

    /// A rule through most of the area, between columns that stand beside the flow of the text.
    bool isThereLongSolid(const Leaf& a, const Leaf& b) const {
        if (along(tiers_).meet(a, b)) return false;
        const auto length = across(tiers_);
        const int area_length = area_.*length, longer = std::max(a.*length, b.*length);
        if (area_length < 1 || longer < 1) return false;
        const int share = area_length * 100 / page_length(tiers_);
        const int least = share >= 50 ? 70 : share >= 25 ? 80 : 95;
        const RecordKind kind = vertical_ ? RecordKind::kHorizontalRule : RecordKind::kVerticalRule;
        return std::any_of(order_run->rules.begin(), order_run->rules.end(), [&](const Leaf& rule) {
            return rule.kind == kind && rule.*length * 100 / area_length >= least &&
                   rule.*length * 100 / longer >= 150 && is_between(rule, a, b, tiers_);
        });
    }

    bool isThereBigFrame(const Leaf& a, const Leaf& b) const {
        constexpr int kLeast = 70;  // percent of the area
        const int area_length = area_.*across(flow_);
        return area_length > 0 &&
               std::any_of(order_run->nontexts.begin(), order_run->nontexts.end(),
                           [&](const Leaf& other) {
                               return is_container(other.kind) &&
                                      other.*across(flow_) * 100 / area_length >= kLeast &&
                                      is_between(other, a, b, flow_);
                           });
    }

    const Leaf& area_;
    std::span<const Leaf> columns_;
    bool vertical_;
    int flow_, tiers_;
};

void make_column_table(Leaf& area, WorkTable<Leaf>& columns) {
    for (Leaf* child = area.head; child != nullptr; child = child->next)
        if (ocrIsDangumi(*child)) set_free(columns.add(whole_copy_of(*child)));
    sort_flow(columns, area.direction == kVertical, false);
}

}  // namespace

void ocrGetNews(Leaf& area) {
    WorkTable<Leaf> columns, article;
    make_column_table(area, columns);
    getNakaTitleNews(area, columns);
    const Separations separations(area, columns);
    for (int i = 0; i < columns.size(); i++) {
        if (!is_free(columns[i])) continue;
        article.cut(0);
        article.add(columns[i]);
        take(columns[i]);
        // The second pass admits columns that only join one which came in behind them.
        for (int pass = 0; pass < 2; pass++)
            for (int j = i + 1; j < columns.size(); j++) {
                Leaf& column = columns[j];
                if (!is_free(column) ||
                    std::all_of(article.begin(), article.end(),
                                [&](const Leaf& k) { return separations.parted(k, column); }))
                    continue;
                article.add(column);
                take(column);
            }
        ocrAddLeaf(&area, article, LeafClass::kArticle);
    }
}

}  // namespace nuv::layout
