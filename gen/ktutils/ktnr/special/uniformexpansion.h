#pragma once

#include <array>

#include "ktnr/special/wave.h"

namespace waves {

/// The expansions end with this power of 1 / order.
constexpr int kExpansionTerms = 20;

struct DebyePolynomials {
    std::array<Wide, kExpansionTerms + 1> u, v;
};

DebyePolynomials debyePolynomials(Wide t);

/// The cylindrical basis at x != 0, by the uniform expansions where they are accurate and by Solve elsewhere.
Basis SolveLargeOrder(Wide order, Wide x);
/// The same for a caller who knows x - order better than their difference shows it.
Basis SolveLargeOrder(Wide order, Wide x, Wide excess);

/// Whether the order is so large that SolveLargeOrder is much cheaper than Solve.
bool IsLargeOrder(Wide order);
/// The cylindrical basis by the cheaper of the two.
Basis SolveCylindrical(Wide order, Wide x);

}  // namespace waves
