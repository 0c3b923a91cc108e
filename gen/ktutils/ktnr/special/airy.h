#pragma once

#include "ktnr/special/wave.h"

namespace waves {

/// exp(2 pi i / 3); Ai of w turned by it, either way, solves Airy's equation too.
constexpr Wide kThirdTurn(-0.5L, std::numbers::sqrt3_v<Real> / 2);

/// Ai(w), with Ai'(w) as its slope.
Wave AiryAi(Wide w);
/// Ai(w turn) as a function of w.
Wave TurnedAiryAi(Wide w, Wide turn);

}  // namespace waves
