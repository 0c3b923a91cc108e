#pragma once

#include <cmath>

#include "common/parameters/ktparameter.h"

/// Sets a number, but leaves an expression alone that has this value already, but for rounding.
inline void ktChangeValue(ktParameter<double>& parameter, double value) {
    constexpr double kRounding = 1e-12;
    const bool isThere = std::abs(parameter.GetValue() - value) <= kRounding * std::abs(value);
    if (parameter.IsValue() || !isThere) parameter.SetValue(value);
}
