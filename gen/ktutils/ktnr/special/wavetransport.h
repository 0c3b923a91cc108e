#pragma once

#include "ktnr/special/wave.h"

namespace waves {

/// Carries a wave to neighbouring orders or arguments. Either is stable only while the wave grows against the other
/// solutions, so a sample of the rounding errors is carried along with it, and tells how much of the wave is left.
class Transport {
public:
    Transport(const Equation& equation, Wide x, const Wave& start);

    /// By the recurrence in the order.
    void RaiseOrder();
    void LowerOrder();
    /// Along the straight line, by Taylor series. False when that takes too many steps.
    bool MoveTo(Wide target);

    Wave Result() const;

private:
    /// A linear map of (value, slope).
    struct Step {
        Wide valueFromValue, valueFromSlope, slopeFromValue, slopeFromSlope;
        Real cancellation = 1;  ///< By how much the entries' errors exceed one rounding.
    };

    Step TaylorStep(Wide next) const;
    void Apply(const Step& step);

    const Equation first_;
    long ordersRaised_ = 0;
    Wide x_;
    Wave wave_;
    Wide valueNoise_;
    Wide slopeNoise_;
    Wide noisePhase_ = 1;
};

}  // namespace waves
