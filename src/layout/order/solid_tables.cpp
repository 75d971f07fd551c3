// The page's rules and containers, which the builders look up as separators.
//
// A rule that was printed or scanned with breaks arrives in pieces. The first piece of each chain
// grows to span all of it; the others stay as they are.
#include "layout/nodes/geometry.h"
#include "layout/order/passes.h"
#include "layout/order/predicates.h"
#include "layout/order/sorting.h"

namespace nuv::layout {
namespace {

void gather(OrderRecord& holder) {
    for (OrderRecord* record = holder.nt_head; record != nullptr; record = record->next) {
        Leaf leaf;
        ocrSai2RoCopy(*record, leaf);
        if (is_container(record->kind)) {
            order_run->nontexts.add(leaf);
            gather(*record);
        } else if (record->kind == RecordKind::kVerticalRule) {
            leaf.direction = kVertical;
            order_run->rules.add(leaf);
        } else if (record->kind == RecordKind::kHorizontalRule) {
            leaf.direction = kHorizontal;
            order_run->rules.add(leaf);
        }
    }
}

/// Joins rules of one direction. `across` is the axis they are thin on.
void join_rules(int direction, SortKey key, const Axis& across) {
    constexpr int kWidestBreak = 80;
    const int placement = direction == kVertical ? kStacked : kSideBySide;

    WorkTable<Leaf> rules;
    for (Leaf& rule : order_run->rules)
        if (rule.direction == direction) rules.add(copy_of(rule));
    ocrQuickSort(rules, key, direction, true);

    for (int i = 0; i < rules.size(); i++) {
        if (rules[i].source->weight != kFree) continue;
        rules[i].source->weight = kTaken;
        ErectRect chain = rules[i];
        // Twice: a piece may come within reach only when a later one has joined.
        for (int pass = 0; pass < 2; pass++) {
            for (int j = i + 1; j < rules.size(); j++) {
                if (rules[j].source->weight != kFree) continue;
                if (rules[j].*across.first >= chain.*across.last) break;
                if (rules[j].*across.first < chain.*across.first ||
                    ocrGetGap(rules[j], chain, placement) >= kWidestBreak)
                    continue;
                compare_rect_erect(rules[j], chain);
                rules[j].source->weight = kTaken;
            }
        }
        static_cast<ErectRect&>(*rules[i].source) = chain;
    }
}

}  // namespace

void makeSolidNonTextTable() {
    gather(order_run->records[0]);
    for (Leaf& rule : order_run->rules)
        rule.weight = kFree;
    join_rules(kVertical, SortKey::kLeft, kColumns);
    join_rules(kHorizontal, SortKey::kTop, kRows);
}

}  // namespace nuv::layout
