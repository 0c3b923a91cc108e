#pragma once

#include "ktnr/special/wave.h"

namespace waves {

/// All solutions at x != 0, each by the method that leaves it the smallest error.
Basis Solve(const Equation& equation, Wide x);
/// The regular solution alone, which is cheaper near the origin.
Wave SolveRegular(const Equation& equation, Wide x);

/// ln C, where the regular solution starts as C x^s.
Wide LogNormalisation(const Equation& equation);

}  // namespace waves
