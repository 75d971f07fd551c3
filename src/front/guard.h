// The boundary that no exception crosses.
#pragma once

#include <utility>

namespace nuv {

/// Runs a step and answers its code. Only running out of memory throws in this library: that gives
/// `no_memory`.
template <typename Step>
int guarded(int no_memory, Step&& step) noexcept {
    try {
        return std::forward<Step>(step)();
    } catch (...) {
        return no_memory;
    }
}

}  // namespace nuv
