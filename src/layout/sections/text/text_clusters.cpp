// Text sections that lie across each other.
//
// Scattered marks, a texture or a drawing of small strokes grow to several interlocking text
// sections, and text printed over a picture breaks to such pieces. Each cluster of them is decided
// as a whole: it stays text, becomes one section, becomes noise, or goes to the picture below it.
//
// Sections of real text overlap a little too, at a narrowing column or a heading that is set close.
// Two sections therefore make a cluster only when they share more than a point both ways, or when
// one lies within the other, as specks do.
#include <algorithm>
#include <span>

#include "layout/nodes/arena.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

using Cluster = std::span<SectionBlock* const>;

Rect around(Cluster cluster) {
    Rect whole = *cluster[0];
    for (const SectionBlock* s : cluster)
        compare_rect(*s, whole);
    return whole;
}
ErectRect with_size(const Rect& rect) {
    ErectRect sized{rect, 0, 0};
    sized.set_size();
    return sized;
}
bool is_pictorial(const SectionBlock* section) {
    return is_picture(section) || section->kind == kNoise;
}

// ---- clustering

bool interlock(const Rect& a, const Rect& b) {
    if (!if_bs_rect_overlap(a, b)) return false;
    const int columns = std::min(a.x1, b.x1) - std::max(a.x0, b.x0) + 1;
    const int rows = std::min(a.y1, b.y1) - std::max(a.y0, b.y0) + 1;
    return (columns > settings.HSPOINTI && rows > settings.VSPOINTI) || if_bs_rect_within(a, b) ||
           if_bs_rect_within(b, a);
}

/// The text sections from top to bottom, from which clusters are taken.
class Clusters {
  public:
    explicit Clusters(const SectionBlock* container)
        : count_(count_section(container->text_head)), texts_(count_), members_(count_) {
        int n = 0;
        for (SectionBlock* s = container->text_head; s != nullptr; s = s->next)
            texts_[n++] = s;
        sort_y_sec(texts_, count_);
    }

    /// The next cluster; empty when there is none.
    Cluster next() {
        size_ = 0;
        for (int i = 0; i < count_ && size_ == 0; i++)
            if (texts_[i] != nullptr) start_at(i);
        while (size_ != 0 && grow()) {
        }
        return {members_.get(), static_cast<size_t>(size_)};
    }

  private:
    void start_at(int i) {
        const SectionBlock* a = texts_[i];
        for (int j = i + 1; j < count_; j++) {
            if (texts_[j] == nullptr) continue;
            if (texts_[j]->y0 > a->y1) return;
            if (!interlock(*a, *texts_[j])) continue;
            whole_ = *a;
            take(i);
            take(j);
            return;
        }
    }
    bool grow() {
        const int before = size_;
        for (int i = 0; i < count_; i++) {
            if (texts_[i] == nullptr) continue;
            if (texts_[i]->y0 > whole_.y1) break;
            if (interlock(whole_, *texts_[i])) take(i);
        }
        return size_ > before;
    }
    void take(int i) {
        compare_rect(*texts_[i], whole_);
        members_[size_++] = texts_[i];
        texts_[i] = nullptr;
    }

    int count_, size_ = 0;
    Rect whole_{};
    Scratch<SectionBlock*> texts_, members_;
};

// ---- the pieces of a cluster

struct Pieces {
    int count = 0, small = 0;
    int64_t heights = 0, widths = 0, squared_heights = 0, squared_widths = 0;

    explicit Pieces(Cluster cluster) {
        for (const SectionBlock* s : cluster)
            for_each_piece(s, [&](const RectBlock* b) {
                count++;
                small += b->height < settings.VSPOINTI && b->width < settings.HSPOINTI;
                heights += b->height;
                widths += b->width;
                squared_heights += int64_t{b->height} * b->height;
                squared_widths += int64_t{b->width} * b->width;
            });
    }

    /// Mostly specks, or pieces whose sizes spread as letters' don't.
    bool look_like_noise() const {
        constexpr int kEnough = 10;
        if (small > 2 && small > count / 2) return true;
        if (count <= kEnough) return false;
        const int64_t tall = variance10(heights, squared_heights);
        const int64_t wide = variance10(widths, squared_widths);
        const int64_t sum = tall < wide   ? heights
                            : wide < tall ? widths
                                          : std::min(heights, widths);
        const int64_t mean5 = sum * 10 / (2 * count);
        return 2 * (mean5 * mean5 / 10) <= std::min(tall, wide);
    }

  private:
    int64_t variance10(int64_t sum, int64_t squares) const {
        return 10 * squares / count - 10 * sum * sum / (int64_t{count} * count);
    }
};

// ---- merging

/// The first section takes the lines of the others as they are, and becomes a noise section.
void to_noise(Cluster cluster, SectionBlock* container) {
    SectionBlock* first = cluster[0];
    for (SectionBlock* s : cluster.subspan(1)) {
        append_list(first->lines(), s->lines());
        compare_erect(*s, *first);
        remove_section(container->texts(), s);
    }
    make_noise_section(first, container);
}

void merge(Cluster cluster, SectionBlock* container) {
    for (SectionBlock* s : cluster.subspan(1))
        put_secline_into_secline(s, cluster[0], container);
}

/// One text section with all the blocks, whose direction is found anew.
void regroup(Cluster cluster, SectionBlock* container) {
    SectionBlock* first = cluster[0];
    gather_blocks(first);
    for (SectionBlock* s : cluster.subspan(1)) {
        block_of_line_to_sec(s, first);
        remove_section(container->texts(), s);
    }
    first->tags = 0;
    reconfigure_section_of_block(first);
    build_lines_anew(first);
}

// ---- scattered marks

/// Narrow ranges of columns or rows that hold ink, as lines of text leave them.
class InkRanges {
  public:
    InkRanges(int first, int last) : first_(first), length_(last - first + 1), marks_(length_) {}
    void mark(int from, int to) {
        from = std::max(from - first_, 0);
        to = std::min(to - first_, length_ - 1);
        if (from <= to) std::fill(marks_ + from, marks_ + to + 1, uint8_t{1});
    }
    int count_up_to(int length) {
        int ranges = 0;
        for (int i = 0, run = 0; i <= length_; i++) {
            if (i < length_ && marks_[i]) {
                run++;
                continue;
            }
            ranges += run != 0 && run <= length;
            run = 0;
        }
        return ranges;
    }

  private:
    int first_, length_;
    Scratch<uint8_t> marks_;
};

bool has_lines(Cluster cluster, const Rect& whole) {
    InkRanges columns(whole.x0, whole.x1), rows(whole.y0, whole.y1);
    for (const SectionBlock* s : cluster)
        for (const TextLine* line = s->line_head; line != nullptr; line = line->next)
            for (const RectBlock* b = line->first_block; b != nullptr; b = b->next) {
                columns.mark(b->x0, b->x1);
                rows.mark(b->y0, b->y1);
            }
    const int thickness = (settings.C_SIZE15 + settings.C_SIZE2) / 2;
    return columns.count_up_to(thickness) >= 2 || rows.count_up_to(thickness) >= 2;
}

bool good_and_long(SectionBlock* section) {
    const bool wide = section->width > settings.MAXFONT_HRI;
    const bool tall = section->height > settings.MAXFONT_VRI;
    if (wide && tall) return true;
    return ((wide && section->dir == kHorizontal) || (tall && section->dir == kVertical)) &&
           good_textsec(section) != 0;
}

bool on_ink_of_picture(const Rect& rect, const SectionBlock* container) {
    for (const SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if (is_pictorial(s) && if_bs_rect_overlap(*s, rect) && area_interfere(rect, s)) return true;
    return false;
}

bool if_goodline(Cluster cluster, const SectionBlock* container) {
    constexpr int kFew = 10;
    const Rect whole = around(cluster);
    if (has_lines(cluster, whole) || std::any_of(cluster.begin(), cluster.end(), good_and_long))
        return true;
    if (on_ink_of_picture(whole, container)) return false;
    const Pieces pieces(cluster);
    return pieces.count <= kFew || pieces.small <= pieces.count / 2;
}

// ---- text over something else

enum class Below { kNothing, kPicture, kSmallPicture, kCandidate, kRuleWithText };

struct Ground {
    Below what;
    SectionBlock* picture;
};

bool small_picture(const SectionBlock* section) {
    return section->width < settings.C_SIZE4 && section->height < settings.C_SIZE4 &&
           section->block_head != nullptr && section->block_head->text_head == nullptr;
}

bool rule_with_text_inside(const SectionBlock* section, const Rect& rect) {
    constexpr int kMargin = 2;
    return (section->kind & (kHorizontalRule | kVerticalRule)) && section->block_head != nullptr &&
           section->block_head->text_head != nullptr && section->x0 >= rect.x0 - kMargin &&
           section->x1 <= rect.x1 + kMargin && section->y0 >= rect.y0 - kMargin &&
           section->y1 <= rect.y1 + kMargin;
}

/// What lies under a cluster. A large picture or a candidate settles it; a rule with text counts
/// more than a small picture.
Ground ground_below(const ErectRect& cluster, const SectionBlock* container) {
    Below what = Below::kNothing;
    bool rule = false;
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next) {
        const bool overlaps = if_bs_rect_overlap(*s, cluster);
        if (is_pictorial(s) && overlaps) {
            if (s->width > cluster.width && s->height > cluster.height) {
                if (area_interfere(cluster, s)) return {Below::kPicture, s};
            } else if (small_picture(s)) {
                what = Below::kSmallPicture;
            }
        } else if (!(s->kind & kCandidateBit)) {
            rule = rule || rule_with_text_inside(s, cluster);
        } else if (overlaps && s->width < cluster.width && s->height < cluster.height) {
            return {Below::kCandidate, s};
        }
    }
    return {rule ? Below::kRuleWithText : what, nullptr};
}

/// All but the large members become parts of the picture.
void give_to_picture(Cluster cluster, SectionBlock* picture, SectionBlock* container) {
    const Settings& s = settings;
    const int tallest = std::max(5 * s.C_SIZE15, s.MAXFONT_VRI);
    const int widest = std::max(5 * s.C_SIZE15, s.MAXFONT_HRI);
    SectionBlock* group = get_dummy_level(container, picture);
    for (SectionBlock* text : cluster) {
        const bool part = (text->height < tallest && text->width < widest) ||
                          text->height < s.MAXFONT_VRI / 2 || text->width < s.MAXFONT_HRI / 2 ||
                          container->kind == kGround;
        if (!part) continue;
        remove_section(container->texts(), text);
        join_group(container, group, text, GroupRole::kMember);
    }
}

void overlap_text_to_pic(Cluster cluster, SectionBlock* container) {
    const ErectRect whole = with_size(around(cluster));
    const Pieces pieces(cluster);
    const bool big =
        whole.width >= 2 * settings.MAXFONT_HRI && whole.height >= 2 * settings.MAXFONT_VRI;
    if (big && pieces.small < pieces.count / 2) {
        regroup(cluster, container);
        return;
    }
    const Ground ground = ground_below(whole, container);
    if (ground.what == Below::kPicture)
        give_to_picture(cluster, ground.picture, container);
    else if (ground.what == Below::kCandidate || ground.what == Below::kRuleWithText)
        merge(cluster, container);
    else if (!big && pieces.look_like_noise())
        to_noise(cluster, container);
    else if (ground.what == Below::kSmallPicture)
        merge(cluster, container);
}

template <class Decide>
void decide_clusters(SectionBlock* container, Decide decide) {
    if (container->text_head == nullptr) return;
    Clusters clusters(container);
    for (Cluster cluster = clusters.next(); !cluster.empty(); cluster = clusters.next())
        decide(cluster);
}

}  // namespace

void handle_overlap_textblock(SectionBlock* container) {
    decide_clusters(container, [&](Cluster cluster) {
        if (if_goodline(cluster, container)) return;
        to_noise(cluster, container);
        reconfigure_section_of_block(cluster[0]);
    });
}

void transfer_overlap_text_to_pic(SectionBlock* container) {
    decide_clusters(container, [&](Cluster cluster) { overlap_text_to_pic(cluster, container); });
}

}  // namespace nuv::layout
