/*
 * Narrows the values to int, which "%d" reads, before exitfn formats them.
 */
#include "common/containers/indexfault.h"

#include "common/errors/kterror.h"

void ktIndexFault(const char* format, std::ptrdiff_t a, std::ptrdiff_t b, std::ptrdiff_t c) {
    exitfn(1, format, static_cast<int>(a), static_cast<int>(b), static_cast<int>(c));
}
