// Body columns: the text that a title column heads.
//
// The body begins with the nearest column group behind the title, and goes on in the groups that
// stand one beside the other from there: to the right, or downwards in vertical writing. A title
// column and its body make a title article.
#include "layout/nodes/geometry.h"
#include "layout/order/builders.h"
#include "layout/order/picking.h"
#include "layout/order/predicates.h"
#include "layout/order/sorting.h"

namespace nuv::layout {
namespace {

// ---- title columns

/// A halftone at the start of a title belongs to it, so what stands below the halftone may be the
/// title's text. The title's size stays as it is.
void stretch_to_halftone(Leaf& title, const Leaf& picture) {
    const auto covers = [&](int placement) {
        return ocrIsSameXY(title, picture, placement, 70, Base::kFirst);
    };
    if (title.direction != kVertical) {
        if (title.y0 < picture.y1 && picture.x0 < title.x0 && picture.width > picture.height &&
            picture.y1 - title.y0 <= title.size_value && covers(kStacked))
            title.x0 = picture.x0;
        return;
    }
    if (title.x1 < picture.x0) {
        if (picture.y0 < title.y0 && picture.height > picture.width &&
            picture.x0 - title.x1 <= title.size_value && covers(kSideBySide))
            title.y0 = picture.y0;
        return;
    }
    const int largest = 3 * title.width;
    if (picture.y1 < title.y0 && picture.width <= largest && picture.height <= largest &&
        title.y0 - picture.y1 <= 3 * title.size_value && covers(kStacked) &&
        !ocrIsThereSolid(title, picture, kStacked, 1, Across::kShared, Along::kAll))
        title.y0 = picture.y0;
}

void makeTitleDangTable(Leaf& area, WorkTable<Leaf>& titles) {
    for (Leaf* child = area.head; child != nullptr; child = child->next) {
        if (child->leaf_class != LeafClass::kTitleColumn || child->direction != area.direction)
            continue;
        Leaf& title = titles.add(whole_copy_of(*child));
        for (const Leaf* other = area.nt_head; other != nullptr; other = other->next)
            if (other->kind == RecordKind::kHalftone) stretch_to_halftone(title, *other);
    }
    ocrQuickSort(titles, SortKey::kTop, area.direction, false);
}

// ---- the body of one title

class BodyBuilder {
  public:
    BodyBuilder(Leaf& area, std::span<Leaf> groups)
        : area_(area),
          groups_(groups),
          vertical_(area.direction == kVertical),
          flow_(vertical_ ? kSideBySide : kStacked) {
        for (const Leaf& group : groups)
            set_free(group);
    }

    void build(Leaf& title) {
        Leaf* first = getFirstHonbun(title);
        if (first == nullptr) return;
        body_.cut(0);
        add(*first);
        chain(title);
        ocrAddLeaf(&area_, body_, LeafClass::kBodyColumn);
        addTitleNews(title.source, area_.tail);
    }

  private:
    void add(Leaf& group) {
        take(group);
        group.source->local_order = static_cast<int16_t>(body_.size());
        body_.add(group);
    }

    /// The nearest group behind the title that starts in the first half of its lines.
    Leaf* getFirstHonbun(const Leaf& title) const {
        const int limit = vertical_ ? title.y0 + title.height / 2 : title.x0 + title.width / 2;
        Leaf* first = nullptr;
        for (Leaf& group : groups_) {
            if (!is_free(group)) continue;
            if ((vertical_ ? group.y0 : group.x0) >= limit) break;
            if (!may_follow(title, group)) continue;
            if (first == nullptr ||
                (ocrIsSameXY(*first, group, flow_, 1, Base::kSmaller) &&
                 ocrGetGap(title, group, flow_) < ocrGetGap(title, *first, flow_)))
                first = &group;
        }
        return first;
    }
    bool may_follow(const Leaf& title, const Leaf& group) const {
        const bool behind = vertical_ ? group.x1 <= title.x0 : title.y1 <= group.y0;
        return behind && (group.direction == kVertical) == vertical_ &&
               ocrGetGap(title, group, flow_) <= 5 * title.size_value &&
               ocrIsSameXY(title, group, flow_, 1, Base::kSmaller) && !rule_in_gap(title, group);
    }
    bool rule_in_gap(const Leaf& title, const Leaf& group) const {
        return ocrIsThereSolid(title, group, flow_, 1, Across::kShared, Along::kGap) != nullptr;
    }

    void chain(const Leaf& title) {
        for (Leaf& group : groups_) {
            if (!is_free(group)) continue;
            const Leaf& previous = body_.end()[-1];
            const auto strip = makeChkSdang(previous);
            if (!strip) return;
            if (starts_beyond(previous, group) &&
                ocrIsSameXY(*strip, group, flow_, 1, Base::kSmaller) &&
                group.direction == body_[0].direction &&
                ocrIsJiage_Jisage(previous.tail, group.head) && chkTitle(title, group) &&
                !rule_in_gap(title, group) && chkEnd(previous, group))
                add(group);
        }
    }

    /// A wide text below a short group reaches beside it, too, but isn't the next column.
    bool starts_beyond(const Leaf& previous, const Leaf& group) const {
        if (!ocrIsSameXY(previous, group, 1 - flow_, 1, Base::kSmaller)) return false;
        return vertical_ ? group.y0 > previous.y0 : group.x0 > previous.x0;
    }

    static int character_size(const Leaf& leaf) { return std::max<int>(leaf.size_value, 1); }

    /// The strip beside a group in which the next one has to show; none at the edge of the page.
    std::optional<ErectRect> makeChkSdang(const Leaf& previous) const {
        const int reach = 5 * character_size(previous);
        const AreaRect& page = order_run->area;
        ErectRect strip = previous;
        const auto extend = [&](const Axis& axis, int page_end) {
            if (previous.*axis.last > page_end - 5) return false;
            int last = previous.*axis.last + reach;
            if (last >= page_end - 1) last = page_end - 2;
            strip.*axis.first = static_cast<int16_t>(previous.*axis.last + 1);
            strip.*axis.last = static_cast<int16_t>(last);
            return true;
        };
        const bool room =
            vertical_ ? extend(kRows, page.y + page.height) : extend(kColumns, page.x + page.width);
        if (!room || strip.x0 >= strip.x1 || strip.y0 >= strip.y1) return std::nullopt;
        strip.set_size();
        return strip;
    }

    /// Text beside the title that reaches further back than it does is not the title's.
    bool chkTitle(const Leaf& title, const Leaf& group) const {
        const bool further = vertical_ ? title.x1 < group.x1 : group.y0 < title.y0;
        return !further || !ocrIsSameXY(title, group, flow_, 1, Base::kSmaller);
    }

    /// Two columns or rows well behind a group, as its text flows.
    std::optional<ErectRect> makeChkSdangEnd(const Leaf& previous) const {
        const int reach = 10 * character_size(previous);
        const AreaRect& page = order_run->area;
        ErectRect strip = previous;
        if (vertical_) {
            if (previous.x0 < page.x + 4) return std::nullopt;
            const int x = previous.x0 - reach;
            strip.x0 = static_cast<int16_t>(x > page.x ? x : page.x + 1);
            strip.x1 = static_cast<int16_t>(strip.x0 + 1);
        } else {
            const int end = page.y + page.height;
            if (previous.y1 > end - 5) return std::nullopt;
            const int y = previous.y1 + reach;
            strip.y1 = static_cast<int16_t>(y < end - 1 ? y : end - 2);
            strip.y0 = static_cast<int16_t>(strip.y1 - 1);
        }
        strip.set_size();
        if (strip.width < 2 || strip.height < 2) return std::nullopt;
        return strip;
    }

    /// A rule that ends the previous group's text also keeps out what lies beyond it.
    bool chkEnd(const Leaf& previous, const Leaf& group) const {
        const auto strip = makeChkSdangEnd(previous);
        if (!strip) return true;
        const Leaf* rule =
            ocrIsThereSolid(previous, *strip, flow_, 1, Across::kShared, Along::kAll);
        if (rule == nullptr || rule->leaf_class == LeafClass::kVirtualRule) return true;
        return vertical_ ? group.x0 >= rule->x1 : rule->y0 >= group.y1;
    }

    void addTitleNews(Leaf* title, Leaf* body) {
        title->local_order = 0;
        body->local_order = 1;
        Leaf parts[] = {copy_of(*title), copy_of(*body)};
        ocrAddLeaf(&area_, parts, LeafClass::kTitleArticle);
    }

    Leaf& area_;
    std::span<Leaf> groups_;
    bool vertical_;
    int flow_;
    WorkTable<Leaf> body_;
};

}  // namespace

void ocrGetHonbunDang(Leaf& area) {
    WorkTable<Leaf> titles, groups;
    makeTitleDangTable(area, titles);
    makeSdangTable(area, groups);
    BodyBuilder builder(area, groups);
    for (Leaf& title : titles)
        builder.build(title);
}

}  // namespace nuv::layout
