#pragma once

#include <cstddef>

/// Ends the program through exitfn with status 1. The format takes up to three "%d".
[[noreturn, gnu::cold]] void ktIndexFault(const char* format, std::ptrdiff_t a = 0, std::ptrdiff_t b = 0,
                                          std::ptrdiff_t c = 0);

/// Whether 0 <= offset < count, in a single comparison.
constexpr bool ktIsOffsetWithin(std::ptrdiff_t offset, std::size_t count) {
    return static_cast<std::size_t>(offset) < count;
}
