// Settling the small text sections of a container.
//
// Growing leaves pieces of lines, captions and noise that passed for text. Each small section is
// weighed between its nearest text and its nearest picture, rule, table or title: the closer one
// counts more, many pieces speak for text, a scatter of specks for the other. It then joins the
// winner, becomes its caption or a title above it, or is dropped as dirt.
//
// The container's lists stand in order from top to bottom, so the searches can end early.
#include <algorithm>

#include "layout/nodes/lists.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

// Both neighbour searches start from this distance. When nothing is found, the section stays null
// but the distance keeps this value, and the scores still compare against it.
int farthest_in(const SectionBlock* container) {
    return std::min(container->width, container->height);
}
void mark_small(SectionBlock* section) {
    // Small and large exclude each other, so the one bit is cleared as the other is set. The
    // remaining tags survive.
    section->tags = static_cast<uint8_t>((section->tags & ~kLarge) | kSmall);
}
bool larger_than(const SectionBlock* section, int size) {
    // One measure over the size is enough. The negated calls therefore ask for a section that
    // stays within the size in both height and width.
    return section->height > size || section->width > size;
}
/// Not larger than a point, or flat like a stroke of that size.
bool speck(const SectionBlock* section) {
    return section->height <= settings.VSPOINTI && section->width <= settings.HSPOINTI;
}
bool stroke(const SectionBlock* section) {
    return section->height <= settings.VSPOINTI || section->width <= settings.HSPOINTI;
}

/// Where tables are sought, dirt must not stretch their entries.
bool dirt_in_table(const SectionBlock* section, int distance) {
    const Settings& s = settings;
    const int height = section->height, width = section->width;
    // With both point sizes at 8, a piece 5 high and 8 wide is dirt at any distance, since 8 / 2 +
    // 1 = 5. One that is 6 high and 8 wide is dirt only from a distance of 9 on.
    return (std::max(s.HSPOINTI, s.VSPOINTI) < distance && stroke(section)) ||
           (height <= s.VSPOINTI / 2 + 1 && width <= s.HSPOINTI) ||
           (width <= s.HSPOINTI / 2 + 1 && height <= s.VSPOINTI);
}

// ---- text that overlaps

bool same_text(SectionBlock* a, SectionBlock* b, const SectionBlock* container) {
    // One box within the other settles it. The tests for lines and for things in between apply to
    // boxes that overlap in part or stand apart.
    if (section_inside_section(a, b) || section_inside_section(b, a)) return true;
    return (line_overlap(a, b) || touch_other_sec(a, b, container) == nullptr) &&
           !cross_sec_secline(a, b, container);
}

// The first match takes over the lines of `a`, and the search for `a` ends there. The match may
// stand before or after it in the list, so `k` starts at 0 each time.
void nor_text_com(SectionBlock* container) {
    TextFinder texts(container->text_head);
    for (int i = 0; i < texts.count(); i++) {
        SectionBlock* a = texts[i];
        for (int k = 0; (k = texts.meeting_or_below(*a, k)) < texts.count(); k++) {
            SectionBlock* b = texts[k];
            // The list is ordered by upper edge, so once a section starts below `a`, none of the
            // later ones can meet it.
            if (b->y0 > a->y1) break;
            if (a == b || !same_text(a, b, container)) continue;
            put_secline_into_secline(a, b, container);
            // The finder is brought up to date at once, since the outer loop goes on using it: `a`
            // is gone as a section of its own, and the box of `b` may have grown.
            texts.drop(i);
            texts.moved(k);
            break;
        }
    }
}

// ---- may a small section continue the lines of a text?

struct Gaps {
    // Free space between two boxes from left to right and from top to bottom. Zero means that they
    // share columns or rows; both zero means that the boxes touch or overlap.
    int columns, rows;
};

/// Whether other text in the area of the two keeps them apart.
bool others_between(const SectionBlock* text, const SectionBlock* small, const TextFinder& texts,
                    const SectionBlock* container) {
    const Settings& s = settings;
    Rect area;
    // The area spans both sections with the space between them, so text in that space is found as
    // well as text that reaches in from outside.
    combine_rect(*text, *small, &area);
    const auto distance = [](const SectionBlock* a, const SectionBlock* b) {
        Gaps unused;
        return dist_sec_sec(a, b, &unused.columns, &unused.rows);
    };
    for (int i = 0; (i = texts.meeting_or_below(area, i)) < texts.count(); i++) {
        const SectionBlock* other = texts[i];
        if (other->y0 > area.y1) break;
        if (other == text || other == small) continue;
        // Large text separates the two wherever it meets the area. The milder tests below are for
        // the rest.
        if (other->tags & kLarge) return true;
        // Text of the other direction counts when it keeps its distance from `text` and the small
        // section does too. If either is closer than HSFONT05, this test does not part them.
        if (other->dir != text->dir && distance(other, text) >= s.HSFONT05 &&
            distance(small, text) >= s.HSFONT05)
            return true;
        // Sticking out on one axis is not enough. A neighbouring line that merely runs on to the
        // right is no obstacle, but one that passes both a side and the top or bottom of the area
        // is.
        const bool beside = other->x0 < area.x0 - s.HSPOINTI || other->x1 > area.x1 + s.HSPOINTI;
        const bool beyond = other->y0 < area.y0 - s.VSPOINTI || other->y1 > area.y1 + s.VSPOINTI;
        if (beside && beyond) return true;
    }
    // Titles stand in the list of non-text, where the finder does not look, so they need a search
    // of their own.
    for (const SectionBlock* other = container->nt_head; other != nullptr; other = other->next)
        if (other->kind == kTitle && if_bs_rect_overlap(*other, area)) return true;
    return false;
}

/// Whether the section sticks out at an end of the line.
bool covered_in_part(const SectionBlock* section, const TextLine* line, Axis along) {
    // The axis holds pointers to members, so the same code compares columns for horizontal lines
    // and rows for vertical ones.
    const int share = cover_range((*section).*along.first, (*section).*along.last,
                                  (*line).*along.first, (*line).*along.last);
    // A share of zero means the section lies wholly past the line, and the full share that it lies
    // within the line's extent. Neither is askew.
    return 0 < share && share < kWhole;
}

/// Whether a section that overlaps a text lies askew on its first or last line.
bool askew_on_end(const SectionBlock* t, const SectionBlock* text) {
    const TextLine *first = text->line_head, *last = text->line_tail;
    if (first == nullptr) return false;
    if (text->dir == kHorizontal)
        return (t->y1 < text->y1 && t->y0 <= kRows.middle(*first) &&
                covered_in_part(t, first, kColumns)) ||
               (text->y0 < t->y0 && kRows.middle(*last) <= t->y1 &&
                covered_in_part(t, last, kColumns));
    // Columns of vertical text run from right to left, so the first line is at the right edge.
    // That is why the first line is tested with x1 and the last with x0.
    return (t->x0 > text->x0 && t->x1 >= kColumns.middle(*first) &&
            covered_in_part(t, first, kRows)) ||
           (t->x1 < text->x1 && t->x0 <= kColumns.middle(*last) && covered_in_part(t, last, kRows));
}

/// Whether a section beside the ends of a text's lines continues them.
bool continues_lines(const SectionBlock* t, const SectionBlock* text, Gaps gap,
                     const SectionBlock* container) {
    const int limit = settings.C_SIZE2;
    // The section may be half as high again as the whole text: beside text 20 high, up to 30
    // passes. A vertical piece can't share a line with horizontal text by direction, so it has to
    // pass `vline_belong_hsec` instead.
    if (text->dir == kHorizontal)
        return t->height <= 3 * text->height / 2 && gap.columns <= limit &&
               !line_gap_between(1, t, text, container) &&
               ((t->dir != kVertical && common_hneighbor(t, text, container)) ||
                vline_belong_hsec(t, text));
    return t->width <= 3 * text->width / 2 && gap.rows <= limit &&
           !line_gap_between(0, t, text, container) &&
           ((t->dir != kHorizontal && common_vneighbor(t, text, container)) ||
            hline_belong_vsec(t, text));
}

/// Whether a line of the other direction is too long to be a part of the text.
bool crosses(const SectionBlock* t, const SectionBlock* text, Gaps gap) {
    const int limit = settings.C_SIZE2;
    if (text->dir == kVertical && t->dir == kHorizontal)
        return (gap.rows == 0 || gap.columns != 0) && text->height > 3 * t->height / 2 &&
               t->width > limit;
    if (text->dir == kHorizontal && t->dir == kVertical)
        return (gap.columns == 0 || gap.rows != 0) && text->width > 3 * t->width / 2 &&
               t->height > limit;
    return false;
}

// The gaps choose the test. In line with the text, the section must continue its lines; where the
// boxes touch, it must not lie askew or cross. For text of undecided direction, just the text and
// titles in between count.
bool may_join(const SectionBlock* t, const SectionBlock* text, Gaps gap, const TextFinder& texts,
              const SectionBlock* container) {
    if (others_between(text, t, texts, container)) return false;
    if (text->dir != kUndecided) {
        const bool horizontal = text->dir == kHorizontal;
        const int along = horizontal ? gap.columns : gap.rows;
        const int across = horizontal ? gap.rows : gap.columns;
        if (along == 0 && across != 0) return false;  // a line before or after the text
        if (across == 0 && along != 0) return continues_lines(t, text, gap, container);
        if (along == 0 && askew_on_end(t, text)) return false;
    }
    return !crosses(t, text, gap);
}

// ---- the nearest neighbours

struct Neighbour {
    // Null when no neighbour was found. The distance is still meaningful then, so test the section
    // and not the distance.
    SectionBlock* section = nullptr;
    int distance;
    Gaps gap{};
};

// Finds the nearest text that the small section could join. A candidate that fails a test leaves
// `best` as it was, so a farther one that passes can still win.
Neighbour get_close_textsec(SectionBlock* t, const TextFinder& texts,
                            const SectionBlock* container) {
    const int reach = settings.C_SIZE2;
    Neighbour best{nullptr, farthest_in(container)};
    Rect rows = kAnywhere;
    rows.y0 = static_cast<int16_t>(t->y0 - reach);
    rows.y1 = static_cast<int16_t>(t->y1 + reach);
    for (int i = 0; (i = texts.meeting_or_below(rows, i)) < texts.count(); i++) {
        SectionBlock* k = texts[i];
        if (k->y0 > rows.y1) break;
        if (k == t) continue;
        Gaps gap;
        const int distance = dist_sec_sec(t, k, &gap.columns, &gap.rows);
        // Text at distance 0 is let through even when the best one touches too, because the choice
        // between touching texts is made by their lines below.
        if (distance >= best.distance && distance != 0) continue;
        // Text that shares neither rows nor columns with the section stands off diagonally and
        // can't continue it.
        if (gap.columns != 0 && gap.rows != 0) continue;
        if (std::min(dist_v_sec(t, k), dist_h_sec(t, k)) > reach) continue;
        // Of those that touch, one whose lines interleave with the section's is preferred.
        if (best.section != nullptr && best.distance == 0 &&
            (!line_overlap(t, k) || line_overlap(t, best.section)))
            continue;
        if (cross_sec_secline(k, t, container) || !may_join(t, k, gap, texts, container)) continue;
        best = {k, distance, gap};
    }
    return best;
}

/// Whether something lies between the section and the picture, or any part of a group.
bool apart_from_picture(const SectionBlock* t, const SectionBlock* picture,
                        const SectionBlock* container) {
    const auto apart = [&](const SectionBlock* part) {
        // A part without blocks has nothing to measure against and counts as not separated.
        return part->block_head != nullptr &&
               cross_blk_secline(t, picture, *part->block_head, container);
    };
    // A group has no shape of its own to test, so its members are asked one by one, and a single
    // one that is cut off is enough to rule the group out.
    if (!(picture->sflags & kDummyGroup)) return apart(picture);
    for (const SectionBlock* m = picture->nt_head; m != nullptr; m = m->next)
        if (apart(m)) return true;
    return false;
}

/// Whether text on a halftone is too good to be its texture.
bool good_text_on(const SectionBlock* halftone, SectionBlock* t, const Neighbour& text) {
    if (text.section == nullptr || !if_bs_rect_within(*text.section, *halftone)) return false;
    const bool first = good_textsec(t) == 1, second = good_textsec(text.section) == 1;
    // Close together, one good text vouches for both. Farther apart than C_SIZE15, each must be
    // good by itself.
    return text.distance <= settings.C_SIZE15 ? first || second : first && second;
}

/// Whether a non-text section near the text can't take it in.
bool out_of_question(SectionBlock* n, SectionBlock* t, const Neighbour& text, int distance,
                     const SectionBlock* container) {
    const int reach = settings.C_SIZE15;
    // Candidates that carry the text bit are decided here. The picture tests below do not apply to
    // them.
    if (n->kind & kText)
        return cross_sec_secline(n, t, container) || touch_other_sec(n, t, container) != nullptr;
    // The box of a picture around a big block of text can touch the section while its actual parts
    // are far off, so the distance to the picture itself is measured.
    if (is_picture(n) && distance == 0 && contain_big_textblock(n, container) &&
        dist_pic_sec(n, t, reach) > reach)
        return true;
    if (apart_from_picture(t, n, container)) return true;
    return n->kind == kHalftone && distance == 0 && good_text_on(n, t, text);
}

// Needs the result of `get_close_textsec`, whose distance is the upper limit here. What it returns
// is therefore never farther away than the nearest text.
Neighbour get_close_ntsec(SectionBlock* t, const Neighbour& text, const SectionBlock* container) {
    constexpr int kAnyObject = 0x7F, kRuleUnderText = kHorizontalRule | kMaterialBefore;
    const int reach = settings.C_SIZE15;
    Neighbour best{nullptr, farthest_in(container)};
    const auto holds_two = [&](const SectionBlock* n) {
        return if_bs_rect_within(*t, *n) &&
               ((text.section != nullptr && if_bs_rect_within(*text.section, *n)) ||
                (best.section != nullptr && if_bs_rect_within(*best.section, *n)));
    };
    for (SectionBlock* n = container->nt_head; n != nullptr && n->y0 <= t->y1 + reach;
         n = n->next) {
        if (!(n->kind & kAnyObject) || n->kind == kRuleUnderText || (n->kind & kNoiseBit) ||
            n->y1 < t->y0 - reach)
            continue;
        // A picture that encloses the section together with its nearest text, or with the best
        // object so far, is more of a surrounding than a neighbour.
        if (n->kind == kPicture && holds_two(n)) continue;

        Gaps gap;
        const int distance = dist_sec_sec(t, n, &gap.columns, &gap.rows);
        if (distance > text.distance || distance > reach) continue;
        if (gap.columns != 0 && gap.rows != 0) continue;
        // Text above or below a horizontal rule is not part of it; just a piece past its ends
        // comes into question. The next line says the same for vertical rules.
        if ((n->kind & kHorizontalRule) && gap.columns == 0) continue;
        if ((n->kind & kVerticalRule) && gap.rows == 0) continue;

        if (distance >= best.distance) {  // a touching picture gives way to what touches it
            // The replacement may be farther from the section than the picture was, up to the
            // reach, as long as it touches that picture. Its own distance then becomes the one to
            // beat.
            if (best.distance != 0 || best.section->kind != kPicture) continue;
            Gaps unused;
            if (dist_sec_sec(n, best.section, &unused.columns, &unused.rows) != 0) continue;
        }
        if (out_of_question(n, t, text, distance, container)) continue;
        best = {n, distance, gap};
        // Nothing can be nearer than 0. The search goes on behind a picture because that may still
        // give way.
        if (distance == 0 && n->kind != kPicture) break;
    }
    return best;
}

/// Whether other text stands beside the section, within the columns of the neighbour.
bool if_parallel_neighbor(const SectionBlock* t, const SectionBlock* neighbour,
                          const SectionBlock* container) {
    // Such text makes the section one piece of a row, so the callers do not take it for a caption.
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if (s != t && kRows.meet(*s, *t) && kColumns.meet(*s, *neighbour)) return true;
    return false;
}

// ---- the decision

class SmallText {
  public:
    // The block keeps its text sizes in tenths. Adding 5 rounds to the nearest: 237 gives 24, and
    // 234 gives 23.
    SmallText(SectionBlock* container, const RectBlock* block)
        : container_(container),
          character_((std::min<int>(block->text_h10, block->text_w10) + 5) / 10) {}

    void settle_all() {
        for (SectionBlock* t = container_->text_head; t != nullptr; t = next_) {
            // The successor is fetched first because settling may take `t` out of the list.
            // `smallsec_to_tsec` sets it anew where the successor itself may have been merged.
            next_ = t->next;
            if (!(t->tags & kLarge)) settle(t);
        }
    }

  private:
    /// All that is known about the section at hand.
    struct Case {
        SectionBlock* section;
        // `other` is searched with `text` as its limit, so the two distances can be compared
        // directly.
        Neighbour text, other;
        int pieces;
        bool noise;
        // Zero means that the side is out of the running. Otherwise a score starts at 1 or 2 and
        // can rise to 4.
        int text_score, other_score;
    };

    void settle(SectionBlock* t) {
        // The finder is a copy of the list's state and is loaded again only after a section has
        // been settled. Sections that are left alone cost no reload.
        if (changed_) texts_.load(container_->text_head);
        changed_ = false;
        Case c = weigh(t);
        // With no neighbour worth joining, the section stays as it is among the text.
        if (c.text_score == 0 && c.other_score == 0) return;
        // A tie goes to the text if there are more than two pieces. Large text nearby overrides
        // the scores, but not a text score of zero.
        const bool to_text =
            c.text_score != 0 &&
            (c.text_score > c.other_score || (c.text_score == c.other_score && c.pieces > 2) ||
             (t->tags & kLargeNearby));
        to_text ? join_text(c) : join_other(c);
        changed_ = true;
    }

    Case weigh(SectionBlock* t) const {
        const Settings& s = settings;
        Case c{t, get_close_textsec(t, texts_, container_), {}, 0, false, 0, 0};
        c.other = get_close_ntsec(t, c.text, container_);
        // Text that is dirt itself must not attract more. This comes after the search for `other`,
        // which still used its distance as the limit.
        if (spec_mode(Stage::kTableText) && c.text.section != nullptr &&
            dirt_in_table(c.text.section, c.text.distance))
            c.text.section = nullptr;

        const int to_text = c.text.distance, to_other = c.other.distance;
        // Say the text is 5 away and a picture 3: text gets 1, the picture 2. Four pieces without
        // noise then raise the text twice, to 3, and it wins. A single noisy piece raises the
        // picture to 4 instead.
        if (c.text.section != nullptr && to_text <= 2 * character_)
            c.text_score = to_text < to_other ? 2 : 1;
        if (c.other.section != nullptr) c.other_score = to_other < to_text ? 2 : 1;
        // This call also fills in `pieces`, so it must come before every test of that count.
        c.noise = noise_dominate(t, &c.pieces, c.other.section, to_other) == 1;
        // A tiny piece far from its text and with no other neighbour ends with both scores at
        // zero, and `settle` leaves it alone.
        if (c.other.section == nullptr && t->height < s.VSPOINTI && t->width < s.HSPOINTI &&
            std::max(s.HSFONT064, s.VSFONT064) < to_text)
            c.text_score = 0;

        // A score of zero stays zero, so evidence can't bring back a side that has no neighbour.
        const auto favour = [](int& score) { score += score != 0; };
        if (c.text_score != 0 || c.other_score != 0) {
            if (c.noise) t->tags |= kPoorText;
            favour(c.noise ? c.other_score : c.text_score);
            favour(c.pieces > 2 ? c.text_score : c.other_score);
        }
        // Clearing the score, and not just leaving it lower, matters: otherwise large text nearby
        // could still pull the section to the text.
        if (c.noise && c.pieces > 2 && c.other_score > c.text_score &&
            cc_overlap_allsec(c.other.section, *t))
            c.text_score = 0;
        return c;
    }

    // Takes the section out of the text list but leaves it usable. A section is linked into one
    // list at a time, so the joins below drop it before they add it elsewhere.
    void drop(SectionBlock* t) { remove_section(container_->texts(), t); }

    void join_text(const Case& c) {
        SectionBlock* t = c.section;
        const bool dirt = spec_mode(Stage::kTableText) && dirt_in_table(t, c.text.distance);
        // Noise is dropped when it is more than a character away and within C_SIZE2 in both
        // measures. Closer or larger noise still joins.
        if (dirt || (c.noise && c.text.distance > character_ && !larger_than(t, settings.C_SIZE2)))
            drop(t);
        else
            smallsec_to_tsec(t, c.text.section);
    }

    /// The upper one of the two stays. Where that is the small one and it is still small, it is
    /// looked at again.
    void smallsec_to_tsec(SectionBlock* t, SectionBlock* text) {
        // At equal height the text counts as the upper one and stays.
        SectionBlock *upper = t->y0 < text->y0 ? t : text, *lower = upper == t ? text : t;
        const bool beside = agree_on(kHorizontal, lower, upper) && kRows.meet(*lower, *upper);
        const bool stacked = agree_on(kVertical, lower, upper) && kColumns.meet(*lower, *upper);
        // If exactly one arrangement holds, the sections are combined as wholes. If neither or
        // both do, the direction gives no answer and the lines are merged one into the other.
        if (beside == stacked)
            put_secline_into_secline(lower, upper, container_);
        else
            combine_section(upper, lower, container_);

        // The merged section has a new size, and its neighbours may see it differently now, so the
        // tags that later sections are weighed by are renewed here.
        test_text_size(upper);
        good_textsecs(container_);
        test_neighbor_around2(container_, upper);
        if (!larger_than(upper, settings.C_SIZE4) || upper->dir == kUndecided || one_line(upper))
            mark_small(upper);
        // The old successor may be the very text that was just merged, so it is read again from
        // the list. Looking at `t` once more comes to an end, as each return follows a merge that
        // used up a section.
        if (upper == t) next_ = t->tags & kSmall ? t : t->next;
    }

    void join_other(const Case& c) {
        // The neighbour is not null here: `settle` comes this way only with a score for the other
        // side, and that requires a section. Titles are handled before the distance test, so they
        // may be farther than a character away.
        const int kind = c.other.section->kind;
        if (kind == kTitle)
            join_title(c);
        else if (far_away(c))
            stay_apart(c);
        else if (kind & kText)
            join_candidate(c);
        else if (kind & (kHorizontalRule | kVerticalRule))
            join_rule(c);
        else if (kind & (kTable | kFrame))
            join_table(c);
        else
            join_picture(c);
    }

    void join_title(const Case& c) {
        SectionBlock *t = c.section, *title = c.other.section;
        const Gaps gap = c.other.gap;
        // The section stands in line with the title and so continues it. Otherwise it goes to its
        // text if that has a score, or stays where it is unless it is a noisy speck.
        if ((title->dir == kHorizontal && gap.rows == 0) ||
            (title->dir == kVertical && gap.columns == 0)) {
            const int point = title->dir == kHorizontal ? settings.HSPOINTI : settings.VSPOINTI;
            if (spec_mode(Stage::kTableText) && t->dir != title->dir &&
                (c.noise || (c.other.distance > point && stroke(t))))
                drop(t);
            else
                put_secline_into_sec(t, title, container_);
        } else if (c.text_score != 0) {
            if (!c.noise || c.text.distance <= character_)
                smallsec_to_tsec(t, c.text.section);
            else
                drop(t);
        } else if (c.noise && speck(t)) {
            drop(t);
        }
    }

    bool far_away(const Case& c) const {
        const SectionBlock *t = c.section, *n = c.other.section;
        // With characters of 20, a section ending at 100 is far from a neighbour starting at 121,
        // but not from one at 120.
        return t->x1 < n->x0 - character_ || n->x1 + character_ < t->x0 ||
               t->y1 < n->y0 - character_ || n->y1 + character_ < t->y0;
    }
    void stay_apart(const Case& c) {
        SectionBlock* t = c.section;
        const bool dirt = c.noise && speck(t);
        if (c.text_score != 0) {
            // Even a noisy speck joins text that is within C_SIZE. Beyond that it is dropped.
            if (!dirt || c.text.distance <= settings.C_SIZE)
                smallsec_to_tsec(t, c.text.section);
            else
                drop(t);
        } else if (dirt) {
            drop(t);
        } else {
            make_title_above(c);
        }
    }

    void join_candidate(const Case& c) {
        SectionBlock *t = c.section, *candidate = c.other.section;
        const Gaps gap = c.other.gap;
        // Goes on only if the section stands in line with the candidate along its own direction:
        // beside it when horizontal, above or below when vertical.
        if ((gap.columns != 0 || gap.rows == 0 || t->dir != kVertical) &&
            (gap.rows != 0 || gap.columns == 0 || t->dir != kHorizontal))
            return;
        candidate->dir = t->dir;
        put_secline_into_sec(t, candidate, container_);
        // From now on it is a title, so pieces that come later are handled by `join_title`.
        candidate->kind = kTitle;
    }

    /// A piece beside the end of a rule, and as thin, is a part of it.
    void join_rule(const Case& c) {
        const Settings& s = settings;
        SectionBlock *t = c.section, *rule = c.other.section;
        const bool has_parts =
            rule->block_head != nullptr && rule->block_head->text_head != nullptr;
        // With a point of 8 and a rule 6 high that already has parts, a piece up to 10 high is
        // accepted. Without parts it must be under 8. Whatever fails stays among the text.
        const bool part = rule->kind & kHorizontalRule
                              ? c.other.gap.columns != 0 &&
                                    (t->height < s.VSPOINTI ||
                                     (has_parts && t->height <= rule->height + s.VSPOINTI / 2))
                              : c.other.gap.rows != 0 &&
                                    (t->width < s.HSPOINTI ||
                                     (has_parts && t->width <= rule->width + s.HSPOINTI / 2));
        if (!part) return;
        make_noise_section(t, container_);
        t->kind = rule->kind;
    }

    void join_table(const Case& c) {
        SectionBlock *t = c.section, *table = c.other.section;
        if (line_of(t) != 1) return;
        if (!above_or_below(c)) {
            make_title_above(c);
            return;
        }
        if (if_parallel_neighbor(t, table, container_)) return;
        drop(t);
        t->sflags |= kCaption;
        add_section(table->texts(), t);
    }

    void join_picture(const Case& c) {
        const int size = settings.C_SIZE;
        SectionBlock *t = c.section, *picture = c.other.section;
        // Poor text that touches the picture or is mostly noise becomes a part of it, unless large
        // text nearby suggests that it belongs to that.
        if ((c.other.distance == 0 || c.noise) && good_textsec(t) == 0 &&
            !(t->tags & kLargeNearby)) {
            drop(t);
            join_group(container_, picture, t, GroupRole::kMember);
            return;
        }
        if (!one_line(t)) return;
        if (!above_or_below(c) || if_parallel_neighbor(t, picture, container_)) {
            make_title_above(c);
            return;
        }
        drop(t);
        // A line smaller than C_SIZE both ways is too little for a caption and becomes a member of
        // the group.
        if (t->height < size && t->width < size) {
            join_group(container_, picture, t, GroupRole::kMember);
            return;
        }
        t->sflags |= kCaption;
        join_group(container_, picture, t, GroupRole::kCaptionText);
    }

    /// Whether the section stands above or below its neighbour, within its columns.
    bool above_or_below(const Case& c) const {
        const SectionBlock *t = c.section, *n = c.other.section;
        // Sharing no rows is required, and the section may stick out by up to one character on
        // either side.
        return c.other.gap.rows != 0 && n->x0 - character_ <= t->x0 && t->x1 <= n->x1 + character_;
    }

    /// A line of its own right above a picture or frame is its title. It stays among the text.
    void make_title_above(const Case& c) {
        constexpr int kMostly = 7000;
        SectionBlock *t = c.section, *n = c.other.section;
        const bool heads = is_picture(n) || n->kind == kFrame;
        if (c.text_score != 0 || !heads || t->dir != kHorizontal || line_of(t) != 1) return;
        // The line must end above the neighbour and at most one and a half characters away: with
        // characters of 20, up to 30.
        if (t->y1 < n->y0 - 3 * character_ / 2 || t->y1 >= n->y0) return;
        if (kColumns.overlap(*t, *n) <= kMostly) return;
        int real;
        // Nothing else, text or not, may stand between the two. `real` is just an output that the
        // call demands.
        if (touch_other_sec(t, n, container_) == nullptr &&
            touch_other_ntsec(t, n, container_, &real) == nullptr)
            t->kind |= kTitleBit;
    }

    SectionBlock* container_;
    SectionBlock* next_ = nullptr;  // the section to go on with
    TextFinder texts_;
    bool changed_ = true;  // since the text was looked up
    const int character_;  // size of the container's characters
};

}  // namespace

void combine_textsection(SectionBlock* container, RectBlock* block) {
    // Both lists must be in order before anything else, since the searches stop at the first
    // section that lies too low.
    sort_tntsec_of(container->texts());
    sort_tntsec_of(container->nontexts());
    nor_text_com(container);
    for (SectionBlock* t = container->text_head; t != nullptr; t = t->next) {
        test_text_size(t);
        if (!larger_than(t, settings.C_SIZE4) || t->dir == kUndecided || line_of(t) == 1)
            mark_small(t);
    }
    good_textsecs(container);
    // The tags for size and neighbours must be complete before the sections are settled, because
    // the decisions read them. Overlapping text was merged earlier so that sizes are taken from
    // whole sections.
    test_neighbors_around(container);
    SmallText(container, block).settle_all();
}

}  // namespace nuv::layout
