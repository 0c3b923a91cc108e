#include "wx/tdtw/steps/sparsejunctions.h"

#include <algorithm>

#include "ktnr/special/widemath.h"

namespace {

/// Solves w + ln w = z.
[[gnu::always_inline]] inline double WrightOmega(double z) {
    constexpr double kAllExponential = -36;
    // Within 8 % of it, from the series about 0 and the one for large numbers
    const double x = WideExp(std::min(z, 1.0)), l = WideLog(std::max(z, 1.0));
    double w = (z > 1 ? z * (z - l) + l : x * (1 + 4 / 3. * x)) / (z > 1 ? z : 1 + x * (7 / 3. + 5 / 6. * x));
    // Each round of Fritsch, Shafer and Crowley raises the error to its fourth power.
    for (int round = 0; round < 2; ++round) {
        const double rest = z - w - WideLog(w), t = 1 + w, u = 2 * t * (t + 2 / 3. * rest);
        w += w * rest * (u - rest) / (t * (u - 2 * rest));
    }
    return z < kAllExponential ? x : w;
}

}  // namespace

void SparseJunctions::Alloc(std::size_t most) {
    for (auto* values : {&density_, &law_, &rise_, &arriving_, &conductance_, &filling_, &reserve_, &before_, &offset_,
                         &voltage_, &current_, &slope_})
        values->resize(most);
}

KT_WIDE_LOOPS void SparseJunctions::Prepare() {
    KT_SEPARATE_ARRAYS
    for (int i = 0; i < count_; ++i) {
        // By the line in ln N that touches the law at the present density.
        const double atZeroVolts = (density_[i] + 1) * WideExp(-law_[i] / rise_[i]);
        const double held = std::max(density_[i] + arriving_[i], 0.0);
        const double unit = rise_[i] * conductance_[i] * filling_[i];
        // At rest no cell is emptier than at 0 V; what is missing comes by thermal generation.
        before_[i] = std::max(held, atZeroVolts) / unit;
        offset_[i] = before_[i] - WideLog(unit / atZeroVolts);
        reserve_[i] = held / filling_[i];
    }
}

KT_WIDE_LOOPS void SparseJunctions::Solve() {
    constexpr double kLeak = 1e-9;  // of the conductance; it leads a junction back to 0 V that nothing else holds
    KT_SEPARATE_ARRAYS
    for (int i = 0; i < count_; ++i) {
        const double V = voltage_[i], after = WrightOmega(V / rise_[i] + offset_[i]);
        const double current = (after - before_[i]) * rise_[i] * conductance_[i];
        const double slope = conductance_[i] * after / (1 + after);
        const double brokenDown = V < -kBreakdownVoltage ? conductance_[i] : 0, leak = kLeak * conductance_[i];
        current_[i] = std::max(current, -reserve_[i]) + brokenDown * (V + kBreakdownVoltage) + leak * V;
        slope_[i] = (current < -reserve_[i] ? 0 : slope) + brokenDown + leak;
    }
}
