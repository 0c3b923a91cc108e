#include "wx/tdtw/steps/sparsejunction.h"

#include <algorithm>

#include "ktnr/special/widemath.h"

namespace {

/// Solves w + ln w = z.
double WrightOmega(double z) {
    constexpr double kAllExponential = -36, kPrecision = 1e-13;
    if (z < kAllExponential) return WideExp(z);
    double w = z < 1 ? WideExp(z - 1) : z;
    for (double change = 1; std::abs(change) > kPrecision;) {
        change = (z - w - WideLog(w)) / (1 + w);
        w *= 1 + change;
    }
    return w;
}

}  // namespace

SparseJunction::SparseJunction(const JunctionLaw& law, double N, double conductance, double filling)
    : conductance_(conductance), reserve_(N / filling), rise_(law.GetRisePerFactor()) {
    const double atZeroVolts = law.DensityAtZeroVolts(N), unit = rise_ * conductance * filling;
    // At rest no cell is emptier than at 0 V; what is missing comes by thermal generation.
    before_ = std::max(N, atZeroVolts) / unit;
    offset_ = before_ - WideLog(unit / atZeroVolts);
}

SparseJunction::Point SparseJunction::At(double voltage) const {
    constexpr double kLeak = 1e-9;  // of the conductance; it leads a junction back to 0 V that nothing else holds
    const double after = WrightOmega(voltage / rise_ + offset_);
    Point point{(after - before_) * rise_ * conductance_, conductance_ * after / (1 + after)};
    if (point.current < -reserve_) point = {-reserve_, 0};
    if (voltage < -kBreakdownVoltage) {
        point.current += conductance_ * (voltage + kBreakdownVoltage);
        point.slope += conductance_;
    }
    return {point.current + kLeak * conductance_ * voltage, point.slope + kLeak * conductance_};
}
