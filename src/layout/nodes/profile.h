// How much lies at each position of a range: blocks over the columns of a text, say, or black
// pixels across a boundary.
#pragma once

#include <algorithm>

#include "layout/nodes/arena.h"

namespace nuv::layout {

class Profile {
  public:
    /// All positions from first to last begin with 0.
    Profile(int first, int last) : first_(first), last_(last), values_(last - first + 1) {}
    Profile(const Profile& other) : Profile(other.first_, other.last_) {
        std::copy(other.begin(), other.end(), begin());
    }
    Profile& operator=(const Profile&) = delete;

    int first() const { return first_; }
    int last() const { return last_; }
    int& operator[](int position) { return begin()[position - first_]; }
    int operator[](int position) const { return begin()[position - first_]; }
    /// 0 for positions outside.
    int at(int position) const {
        return position < first_ || position > last_ ? 0 : (*this)[position];
    }
    int* begin() { return values_.get(); }
    int* end() { return begin() + (last_ - first_ + 1); }
    const int* begin() const { return values_.get(); }
    const int* end() const { return begin() + (last_ - first_ + 1); }

    void clear() { std::fill(begin(), end(), 0); }
    /// To each position from..to, as far as the range goes.
    void add(int from, int to, int value = 1) {
        for (int i = std::max(from, first_); i <= std::min(to, last_); i++)
            (*this)[i] += value;
    }
    int largest(int from, int to) const {
        return *std::max_element(begin() + (from - first_), begin() + (to - first_ + 1));
    }
    int largest() const { return largest(first_, last_); }

  private:
    int first_, last_;
    Scratch<int> values_;
};

}  // namespace nuv::layout
