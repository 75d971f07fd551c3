// Fitting a measuring window to the text under it.
//
// A window placed at random cuts text lines at its edges, holds many small lines, or runs into the
// page border. Here it switches to half size for small text, moves or grows across the lines until
// the lines its edges cut are whole, moves or grows along them so that a line running out of its
// sides is covered, and keeps room for the farthest second window. The new sizes stay in the Run
// for the measurement that follows.
//
// Horizontal and vertical writing are told separately: they mirror each other only roughly
// (vertical windows move by whole bytes, and several comparisons differ), and the results depend on
// it.
#include <algorithm>
#include <bit>

#include "imageprep/skew/run.h"

namespace nuv::skew {
namespace {

/// The one text line that the check along the lines looks at: entries of the profile.
struct Line {
    int size = 0, first = 0, last = 0;
};

/// What the two ends of a window's span cut: `low` at the top or left, `high` at the bottom or
/// right.
struct EdgeMeasures {
    int low = 0, high = 0;              // ink from the span's edge outward, beyond the window too
    int low_inner = 0, high_inner = 0;  // ink from the span's edge inward
    int low_blank = 0, high_blank = 0;  // blank entries from the span's edge inward

    int low_line() const { return low + low_inner; }
    int high_line() const { return high + high_inner; }
};

/// What leaves a window at its two ends along the lines.
struct SideMeasures {
    int low = 0, high = 0;              // ink beyond the window
    int low_blank = 0, high_blank = 0;  // blank part inside the window
    int low_line = 0, high_line = 0;    // the chosen line's ink beyond the window
};

bool within(int low, int value, int high) {
    return low < value && value <= high;
}

/// Whole text lines of a profile: ink runs with both ends inside, long enough.
struct LineCount {
    int lines = 0, total = 0, first = 0, after_last = 0;
};
LineCount count_lines(const Profile* profile, int n, int shortest) {
    LineCount c;
    for (int i = 0; i < n; i++) {
        if (profile[i] == 0) continue;
        const int start = i;
        while (i < n && profile[i] != 0)
            i++;
        if (start < 1 || i >= n || i - start < shortest) continue;
        if (c.lines == 0) c.first = start;
        c.lines++;
        c.total += i - start;
        c.after_last = i;
    }
    return c;
}

/// Whether more than five lines of this pitch fit the window.
bool small_text(const LineCount& c, int long_side_len) {
    if (c.lines < 2) return false;
    const int pitch = c.total / c.lines + (c.after_last - c.first - c.total) / (c.lines - 1);
    return long_side_len / pitch > 5;
}

/// The tallest line that lies whole between two skipped ends replaces a shorter `line`.
void proj_char_size(const Profile* profile, int n, int range, int skip_low, int skip_high,
                    int shift, Line* line) {
    const int end = n - range - skip_high;  // one after the last entry scanned
    bool changed = false;
    int length = 0;
    for (int i = range + skip_low; i < end; i++) {
        if (profile[i] != 0) {
            length++;
            continue;
        }
        if (length > line->size) {
            *line = {length, i - length, i - 1};
            changed = true;
        }
        length = 0;
    }
    if (changed) {
        line->first -= shift;
        line->last -= shift;
    }
}

/// OR of one byte column over rows [from, from + count), as far as they lie in the page.
unsigned column_or(const Run& s, int column, int from, int count) {
    if (column < 0 || column >= s.im_w) return 0;
    unsigned any = 0;
    for (int y = std::max(from, 0), end = std::min(from + count, s.im_h); y < end; y++)
        any |= s.row(y)[column];
    return any;
}

/// Whether a row has ink in byte columns [from, from + count), as far as they lie in the page.
bool row_inked(const Run& s, int y, int from, int count) {
    if (y < 0 || y >= s.im_h) return false;
    for (int b = std::max(from, 0), end = std::min(from + count, s.im_w); b < end; b++)
        if (s.row(y)[b] != 0) return true;
    return false;
}

// ---- horizontal writing

EdgeMeasures hcheck_tb_window(const Run& s, int x, int y, const Profile* profile) {
    const int r = s.range, n = s.long_side_len;
    const auto inked = [&](int row) { return row_inked(s, row, x / 8, s.byte_short_side); };
    EdgeMeasures m;
    while (m.low < r && profile[r - 1 - m.low] != 0)
        m.low++;
    if (m.low == r) {
        for (int i = 1; i <= s.hb_long_side_len && inked(y - i); i++)
            m.low++;
    }
    while (m.high < r && profile[n - r + m.high] != 0)
        m.high++;
    if (m.high == r) {
        for (int i = 0; i < s.hb_long_side_len && inked(y + n + i); i++)
            m.high++;
    }
    int* inner = profile[r] != 0 ? &m.low_inner : &m.low_blank;
    for (int i = r; i <= n - r - 1 && (profile[i] != 0) == (profile[r] != 0); i++)
        ++*inner;
    inner = profile[n - r - 1] != 0 ? &m.high_inner : &m.high_blank;
    for (int i = n - r - 1; i >= 1 && (profile[i] != 0) == (profile[n - r - 1] != 0); i--)
        ++*inner;
    return m;
}

SideMeasures hcheck_lr_window(const Run& s, int x, int y, int rows, int reach, const Line& line) {
    const int left = x / 8, right = x / 8 + s.byte_short_side - 1;
    const auto column = [&](int c) { return column_or(s, c, y, rows); };
    SideMeasures m;
    const unsigned left_ink = column(left), right_ink = column(right);
    if (left_ink == 0) {
        m.low_blank = 1;
        while (m.low_blank <= s.byte_short_side - 2 && column(left + m.low_blank) == 0)
            m.low_blank++;
    } else if (left_ink == 0xFF) {
        for (int i = 1; i <= reach; i++) {
            const unsigned ink = column(left - i);
            if (ink != 0) m.low++;
            if (ink != 0xFF) break;
        }
    }
    if (right_ink == 0) {
        m.high_blank = 1;
        while (m.high_blank <= s.byte_short_side - 2 && column(right - m.high_blank) == 0)
            m.high_blank++;
    } else if (right_ink == 0xFF) {
        for (int i = 1; i <= reach; i++) {
            const unsigned ink = column(right + i);
            if (ink != 0) m.high++;
            if (ink != 0xFF) break;
        }
    }
    const int bs = s.b_short_side_len;
    if (bs <= line.size && line.size <= 2 * bs) {
        const auto solid = [&](int c) {
            return column_or(s, c, y + line.first, line.last - line.first) == 0xFF;
        };
        while (m.low_line < reach && solid(left - m.low_line))
            m.low_line++;
        while (m.high_line < reach && solid(right + m.high_line))
            m.high_line++;
    }
    return m;
}

/// Moves or grows the window up or down so that the lines cut by its edges become whole. Returns
/// how far it moved.
int fit_across_horizontal(Run& s, int* y, const EdgeMeasures& m, Line* line) {
    const int r = s.range, bs = s.b_short_side_len;
    const int top = m.low, bottom = m.high;
    const int top_line = m.low_line(), bottom_line = m.high_line();
    int shift = 0;
    const auto move_up = [&] {
        *y -= top;
        *line = {top_line, r, r + top_line - 1};
        shift = -top;
    };
    const auto grow_up = [&] {
        move_up();
        s.long_side_len += top;
    };
    const auto take_bottom_line = [&] {
        const int n = s.long_side_len;
        *line = {bottom_line, n - r - bottom_line, n - r - 1};
    };
    const bool tall_top = within(bs, top_line, 2 * bs),
               tall_bottom = within(bs, bottom_line, 2 * bs);

    if (top != 0 && bottom != 0) {
        if (top + bottom <= r) {
            move_up();
        } else if (top + bottom <= s.hb_long_side_len) {
            if (tall_top) grow_up();
            if (tall_bottom) {
                s.long_side_len += bottom;
                if (!(bottom_line <= top_line && top_line <= 2 * bs)) take_bottom_line();
            }
        }
    } else if (bottom != 0) {
        if (bottom > r && bottom <= m.low_blank) {
            *y += bottom;
            shift = bottom;
            take_bottom_line();
        } else if (tall_bottom) {
            s.long_side_len += bottom;
            take_bottom_line();
        }
    } else if (top != 0) {
        if (r + m.high_blank >= top)
            move_up();
        else if (tall_top)
            grow_up();
    }
    return shift;
}

/// Moves or widens the window so that a line running out of its sides is covered.
void fit_along_horizontal(Run& s, int* x, int reach, const SideMeasures& m) {
    const auto widen_left = [&](int bytes) {
        s.byte_short_side += bytes;
        *x -= 8 * bytes;
        s.delta_0 += 8 * bytes;
    };
    const auto widen_right = [&](int bytes) {
        s.byte_short_side += bytes;
        s.delta_0 += 8 * bytes;
    };
    const int left = m.low_line, right = m.high_line;
    if (left != 0 && right != 0) {
        if (left + right <= reach) {
            widen_left(left);
            widen_right(right);
        } else if (right >= left) {
            widen_right(right);
        } else {
            widen_left(left);
        }
    } else if (left == 0 && right == 0) {
        if (m.low > 0) {
            if (m.low <= m.high_blank) *x -= 8 * m.low;
        } else if (m.high > 0 && m.high <= m.low_blank) {
            *x += 8 * m.high;
        }
    } else if (right != 0) {
        if (right > m.low_blank)
            widen_right(right);
        else
            *x += 8 * right;
    } else {
        if (left <= m.high_blank)
            *x -= 8 * left;
        else
            widen_left(left);
    }
}

// ---- vertical writing

EdgeMeasures vcheck_lr_window(const Run& s, int x, int y, const Profile* profile) {
    const int r = s.range, n = 8 * s.byte_long_side;
    // Ink beyond the window counts by whole byte columns, going on only behind a full one.
    const auto extend = [&](int column, int step, int* ink) {
        for (int i = 0; i < s.hb_byte_long_side; i++, column += step) {
            const unsigned any = column_or(s, column, y, s.short_side_len);
            *ink += std::popcount(any);
            if (any != 0xFF) break;
        }
    };
    EdgeMeasures m;
    while (m.low < r && profile[r - 1 - m.low] != 0)
        m.low++;
    if (m.low == r) extend(x / 8 - 1, -1, &m.low);
    while (m.high < r && profile[n - r + m.high] != 0)
        m.high++;
    if (m.high == r) extend(x / 8 + s.byte_long_side, 1, &m.high);

    int* inner = profile[r] != 0 ? &m.low_inner : &m.low_blank;
    for (int i = r; i < n - r - 1 && (profile[i] != 0) == (profile[r] != 0); i++)
        ++*inner;
    inner = profile[n - r - 1] != 0 ? &m.high_inner : &m.high_blank;
    for (int i = n - r - 1; i >= 0 && (profile[i] != 0) == (profile[n - r - 1] != 0); i--)
        ++*inner;
    return m;
}

SideMeasures vcheck_updown_window(const Run& s, int x, int y, int bytes, const Line& line) {
    const int top = y, bottom = y + s.short_side_len - 1;
    const int reach = s.short_side_len - 1;
    SideMeasures m;
    const auto inked = [&](int row) { return row_inked(s, row, x / 8, bytes); };
    if (inked(top)) {
        m.low = 1;
        while (m.low <= reach && inked(top - m.low))
            m.low++;
    } else {
        m.low_blank = 1;
        while (m.low_blank <= reach && !inked(top + m.low_blank))
            m.low_blank++;
    }
    if (inked(bottom)) {
        m.high = 1;
        while (m.high <= reach && inked(bottom + m.high))
            m.high++;
    } else {
        m.high_blank = 1;
        while (m.high_blank <= reach && !inked(bottom - m.high_blank))
            m.high_blank++;
    }
    const int bs = s.b_short_side_len;
    if (bs < line.size && line.size <= 2 * bs) {
        const int from = x / 8 + line.first / 8;
        const int count = (line.last + 7) / 8 - line.first / 8;
        const auto line_inked = [&](int row) { return row_inked(s, row, from, count); };
        if (line_inked(top)) {
            m.low_line = 1;
            while (m.low_line <= reach && line_inked(top - m.low_line))
                m.low_line++;
        }
        if (line_inked(bottom)) {
            m.high_line = 1;
            while (m.high_line <= reach && line_inked(bottom + m.high_line))
                m.high_line++;
        }
    }
    return m;
}

int fit_across_vertical(Run& s, int* x, const EdgeMeasures& m, Line* line) {
    const int r = s.range, bs = s.b_short_side_len;
    const int left = m.low, right = m.high;
    const int left_line = m.low_line(), right_line = m.high_line();
    int shift = 0;
    const auto move_to = [&](int new_x) {
        new_x = new_x / 8 * 8;
        shift = new_x - *x;
        *x = new_x;
    };
    const auto move_left = [&] {
        move_to(*x - left);
        *line = {left_line, r, r + left_line - 1};
    };
    const auto grow_left = [&] {
        move_left();
        s.byte_long_side += (left + 7) / 8;
    };
    const auto take_right_line = [&] {
        const int n = 8 * s.byte_long_side;
        *line = {right_line, n - r - right_line, n - r - 1};
    };
    const bool tall_left = within(bs, left_line, 2 * bs),
               tall_right = within(bs, right_line, 2 * bs);

    if (left != 0 && right != 0) {
        if (left + right <= r)
            move_left();
        else if (left + right <= 8 * s.hb_byte_long_side && tall_left)
            grow_left();
        if (tall_right) {
            s.byte_long_side += (right + 7) / 8;
            if (!(right_line <= left_line && left_line <= 2 * bs)) take_right_line();
        }
    } else if (left != 0) {
        if (m.high_blank + r >= left)
            move_left();
        else if (tall_left)
            grow_left();
    } else if (right != 0) {
        if (right > r && right <= m.low_blank) {
            move_to(*x + right);
            take_right_line();
        } else if (tall_right) {
            s.byte_long_side += (right + 7) / 8;
            take_right_line();
        }
    }
    return shift;
}

void fit_along_vertical(Run& s, int* y, const SideMeasures& m) {
    const auto grow_up = [&](int rows) {
        s.short_side_len += rows;
        *y -= rows;
        s.delta_0 += rows;
    };
    const auto grow_down = [&](int rows) {
        s.short_side_len += rows;
        s.delta_0 += rows;
    };
    const int up = m.low_line, down = m.high_line;
    if (up != 0 && down != 0) {
        if (up + down <= s.short_side_len) {
            grow_up(up);
            grow_down(down);
        } else if (up < down) {
            grow_down(down);
        } else {
            grow_up(up);
        }
    } else if (up == 0 && down == 0) {
        if (m.low > 0) {
            if (m.low <= m.high_blank) *y -= m.low;
        } else if (m.high > 0 && m.high <= m.low_blank) {
            *y += m.high;
        }
    } else if (down != 0) {
        if (down <= m.low_blank)
            *y += down;
        else
            grow_down(down);
    } else {
        if (up <= m.high_blank)
            *y -= up;
        else
            grow_up(up);
    }
}

}  // namespace

int hset_base_proj(Run& s, int* px, int* py, Profile* profile, const AreaRect& box) {
    s.long_side_len = s.b_long_side_len;
    s.byte_short_side = s.b_byte_short_side;
    s.min_sum_val = s.b_min_sum_val;
    int x = *px = *px / 8 * 8, y = *py;
    const int start_x = x, start_y = y;
    if (const int status = hset_proj(s, x, y, profile)) return status;

    const LineCount lines = count_lines(profile, s.long_side_len, s.wthresh);
    if (lines.lines == 0) return kOutsidePage;
    if (small_text(lines, s.long_side_len)) {
        s.long_side_len = s.hb_long_side_len;
        s.byte_short_side = s.hb_byte_short_side;
        s.min_sum_val = s.hb_min_sum_val;
        s.delta_0 = s.hb_delta_0;
    } else {
        s.delta_0 = s.b_delta_0;
        const int rows = s.long_side_len, half = s.hb_long_side_len;
        if (x / 8 + s.byte_short_side < s.im_w && y - half >= 0 && y + rows + half + 1 < s.im_h) {
            EdgeMeasures edges = hcheck_tb_window(s, x, y, profile);
            edges.low = std::min(edges.low, y);
            edges.high = std::min(edges.high, s.im_h - (y + rows));
            Line line;
            int shift = 0;
            if (y + half < box.y + box.height && y - half >= box.y)
                shift = fit_across_horizontal(s, &y, edges, &line);
            proj_char_size(profile, s.b_long_side_len, s.range, edges.low_inner, edges.high_inner,
                           shift, &line);
            const int reach = (2 * s.short_side_len - 8 * s.byte_short_side + 7) / 8;
            if (x + 8 * reach < box.x + box.width && x - 8 * reach >= box.x)
                fit_along_horizontal(s, &x, reach, hcheck_lr_window(s, x, y, rows, reach, line));
        }
    }

    // Room for the farthest second window.
    if ((x + s.delta_2) / 8 + s.byte_short_side > s.rim_byte)
        x = 8 * (s.rim_byte - s.byte_short_side) - s.delta_2;
    if (y + s.long_side_len > s.im_h) y = s.im_h - s.long_side_len;
    if (x < 0 || y < 0) return kOutsidePage;
    *px = x = x / 8 * 8;
    *py = y;
    if (x == start_x && y == start_y && s.long_side_len != s.hb_long_side_len &&
        s.long_side_len <= s.b_long_side_len && s.byte_short_side <= s.b_byte_short_side)
        return 0;
    return hset_proj(s, x, y, profile);
}

int vset_base_proj(Run& s, int* px, int* py, Profile* profile, const AreaRect& box) {
    s.byte_long_side = s.b_byte_long_side;
    s.short_side_len = s.b_short_side_len;
    s.min_sum_val = s.b_min_sum_val;
    int x = *px = *px / 8 * 8, y = *py;
    const int start_x = x, start_y = y;
    if (const int status = vset_proj(s, x, y, profile)) return status;

    const LineCount lines = count_lines(profile, 8 * s.byte_long_side, s.wthresh);
    if (lines.lines == 0) return kOutsidePage;
    if (small_text(lines, s.long_side_len)) {
        s.byte_long_side = s.hb_byte_long_side;
        s.short_side_len = s.hb_short_side_len;
        s.min_sum_val = s.hb_min_sum_val;
        s.delta_0 = s.hb_delta_0;
    } else {
        s.delta_0 = s.b_delta_0;
        const int bytes = s.byte_long_side, half = s.hb_byte_long_side;
        if (x / 8 - half >= 0 && x / 8 + bytes + half < s.im_w && y >= 0 &&
            y + 2 * s.short_side_len < s.im_h) {
            EdgeMeasures edges = vcheck_lr_window(s, x, y, profile);
            edges.low = std::min(edges.low, x);
            edges.high = std::min(edges.high, 8 * s.im_w - (x + 8 * bytes));
            Line line;
            int shift = 0;
            if (x + 8 * half < box.x + box.width && x - 8 * half > box.x)
                shift = fit_across_vertical(s, &x, edges, &line);
            proj_char_size(profile, 8 * s.b_byte_long_side, s.range, edges.low_inner,
                           edges.high_inner, shift, &line);
            const int bs = s.b_short_side_len;
            if (y + bs - 1 < box.y + box.height && y - bs >= box.y)
                fit_along_vertical(s, &y, vcheck_updown_window(s, x, y, bytes, line));
        }
    }

    if (x / 8 + s.byte_long_side > s.rim_byte) x = 8 * (s.rim_byte - s.byte_long_side);
    if (y - s.delta_2 < 0) y = s.delta_2;
    if (x < 0 || y < 0 || y + s.short_side_len > s.im_h) return kOutsidePage;
    *px = x;
    *py = y;
    if (x == start_x && y == start_y && s.byte_long_side != s.hb_byte_long_side &&
        s.byte_long_side <= s.b_byte_long_side && s.short_side_len <= s.b_short_side_len)
        return 0;
    return vset_proj(s, x, y, profile);
}

}  // namespace nuv::skew
