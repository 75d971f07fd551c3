// This runs on page pixels. An outline then still has a record for each row (column) of the reduced
// map, while the positions in it are page pixels.
#include "layout/rule_shape.h"

#include <algorithm>
#include <cmath>

#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {
namespace {

constexpr double kPi = 3.1415998935699463;
constexpr int kRightAngle = 90;
constexpr int kSampling = 10;  // every tenth record is measured

/// Records of the outline. A tree that stays in map pixels has them for its own size.
int outline_rows(const RectBlock* rule) {
    return spec_mode(Stage::kMapPixels) ? rule->height : rule->trace_y;
}
int outline_columns(const RectBlock* rule) {
    return spec_mode(Stage::kMapPixels) ? rule->width : rule->trace_x;
}

RunPair extent(const RowRecord* row) {
    return row != nullptr && row->count != 0 ? row_hull(row) : RunPair{0, -1};
}

/// From the ends of the first run at the top and at the bottom.
int compute_angle(const SectionBlock* section, const RectBlock* rule) {
    const RowRecord *top = rule->runs[0], *bottom = rule->runs[outline_rows(rule) - 1];
    if (top == nullptr || bottom == nullptr || top->count == 0 || bottom->count == 0)
        return kRightAngle;
    const int at_top = top->pairs()[0].end, at_bottom = bottom->pairs()[0].end;
    const int dx = section->x1 - section->x0, dy = section->y1 - section->y0;
    if (at_top == at_bottom || dx == 0) return kRightAngle;
    const double inclination = std::atan(static_cast<double>(dy) / dx) * 180 / kPi;
    return static_cast<int>((at_top < at_bottom ? inclination : inclination + kRightAngle) + 0.5);
}

/// Half the tallest column: from its first to its last ink it is more than the line's thickness.
int thickness_of_hsolid(const RectBlock* rule) {
    int longest = 1;
    for (int i = 0; i < outline_columns(rule); i += kSampling) {
        const RunPair column = rule->col_runs->pairs()[i];
        longest = std::max(longest, column.end - column.start + 1);
    }
    return longest / 2;
}

int thickness_of_otherline(const RectBlock* rule, int angle) {
    int longest = 1;
    for (int i = 0; i < outline_rows(rule); i += kSampling) {
        const RunPair row = extent(rule->runs[i]);
        longest = std::max(longest, row.end - row.start + 1);
    }
    if (angle == kRightAngle) return longest;
    const int inclination = angle > kRightAngle ? angle - kRightAngle : angle;
    return static_cast<int>(0.5 * (longest * std::sin(inclination * kPi / 180)));
}

}  // namespace

int ComputeLineAngle(const SectionBlock* section) {
    if (section->kind == kVerticalRule) return kRightAngle;
    if (section->kind != kSlantedWide && section->kind != kSlantedTall) return 0;
    const RectBlock* rule = section->block_head;
    const bool outlined = rule != nullptr && rule->runs != nullptr && outline_rows(rule) > 0;
    return outlined ? compute_angle(section, rule) : 0;
}

int ComputeLineThickness(const SectionBlock* section, int angle) {
    const RectBlock* rule = section->block_head;
    const int by_rectangle = std::min(section->width, section->height);
    if (rule == nullptr || rule->runs == nullptr) return by_rectangle;
    if (section->kind != kHorizontalRule) return thickness_of_otherline(rule, angle);
    return rule->col_runs != nullptr ? thickness_of_hsolid(rule) : by_rectangle;
}

}  // namespace nuv::layout
