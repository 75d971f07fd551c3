// Distances to and between picture sections.
//
// A plain picture is measured by its first block, a dummy group by each of its members. A block
// that is a mere container has no outline of its own: what it holds is measured instead.
#include <algorithm>

#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

enum class Stop { kWhenNear, kInsideContainers };

/// The smallest measure over the parts of a picture: `of_block` measures a block with an outline,
/// `of_text` a member of a group that is text.
template <class OfBlock, class OfText>
class PictureDistance {
  public:
    PictureDistance(int limit, Stop stop, OfBlock of_block, OfText of_text)
        : limit_(limit), stop_(stop), of_block_(of_block), of_text_(of_text) {}

    int measure(const SectionBlock* picture) {
        if (!(picture->sflags & kDummyGroup)) {
            if (picture->block_head != nullptr) part(picture->block_head);
            return nearest_;
        }
        for (const SectionBlock* m = picture->nt_head; m != nullptr; m = m->next) {
            const bool found = m->block_head != nullptr ? part(m->block_head) : text(m);
            if (found) break;
        }
        return nearest_;
    }

  private:
    // Each answers whether the measuring is over.

    bool take(int distance) {
        nearest_ = std::min(nearest_, distance);
        return nearest_ <= limit_;
    }
    bool part(RectBlock* block) {
        if (block->runs != nullptr) return take(of_block_(block)) && stop_ == Stop::kWhenNear;
        if (block->nt_head == nullptr) return false;
        for (RectBlock* child = block->nt_head; child != nullptr; child = child->next)
            if (child->kind != kGround && child->runs != nullptr && take(of_block_(child)))
                return true;
        for (RectBlock* child = block->text_head; child != nullptr; child = child->next)
            if (child->runs != nullptr && take(of_block_(child))) return true;
        return false;
    }
    bool text(const SectionBlock* member) {
        if (member->line_head == nullptr) return false;
        return take(of_text_(member)) && stop_ == Stop::kWhenNear;
    }

    int limit_;
    Stop stop_;
    OfBlock of_block_;
    OfText of_text_;
    int nearest_ = std::max(settings.IMAGE_WIDTH, settings.IMAGE_HEIGHT);
};

/// One or two pieces of which one is large count as noise where they belong to the picture beside
/// them.
int part_of_picture(const SectionBlock* section, const SectionBlock* picture) {
    const int size = settings.C_SIZE15, width = section->width, height = section->height;
    if (picture->kind == kNoise) return 1;
    if (picture->kind != kHalftone) return 0;
    if (section->kind == kTitle || section->kind == kCandidate) return 1;
    if (section->kind != kText || dist_pic_sec(picture, section, size / 2) > size / 2) return 0;
    const bool compact = section->dir == kUndecided && height < size && width < size &&
                         height < 2 * width && width < 2 * height;
    return compact || height <= size / 3 || width <= size / 3;
}

}  // namespace

int dist_pic_sec(const SectionBlock* picture, const SectionBlock* section, int limit) {
    return PictureDistance(
               limit, Stop::kWhenNear,
               [&](RectBlock* block) { return dist_ntblk_sec(section, block, limit); },
               [&](const SectionBlock* text) { return dist_tsec_tsec(text, section); })
        .measure(picture);
}

int dist_blk_picsec(const SectionBlock* picture, RectBlock* block, int limit) {
    return PictureDistance(
               limit, Stop::kWhenNear,
               [&](RectBlock* part) { return dist_ntblk_ntblk(block, part, limit); },
               [&](const SectionBlock* text) { return dist_ntblk_sec(text, block, limit); })
        .measure(picture);
}

int dist_pic_pic(const SectionBlock* a, const SectionBlock* b, int limit) {
    const int farthest = std::max(settings.IMAGE_WIDTH, settings.IMAGE_HEIGHT);
    return PictureDistance(
               limit, Stop::kInsideContainers,
               [&](RectBlock* part) { return dist_blk_picsec(b, part, limit); },
               [&](const SectionBlock* text) {
                   return text->col_profile != nullptr ? dist_pic_sec(b, text, limit) : farthest;
               })
        .measure(a);
}

int noise_dominate(const SectionBlock* section, int* count, const SectionBlock* picture,
                   int distance) {
    const Settings& s = settings;
    const int highest = std::max(s.C_SIZE / 2, s.VSPOINTI);
    const int widest = std::max(s.C_SIZE / 2, s.HSPOINTI);
    int total = 0, small = 0;
    for_each_piece(section, [&](const RectBlock* piece) {
        total++;
        small += piece->height <= highest && piece->width <= widest;
    });
    *count = total;
    if (picture != nullptr && (total == 1 || total == 2) && small == total - 1)
        return distance == 0 && part_of_picture(section, picture);
    return total >= 3 && small >= (total + 1) / 2;
}

}  // namespace nuv::layout
