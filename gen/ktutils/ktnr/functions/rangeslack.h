#pragma once

/// How far an argument may lie outside its limits, so that rounding does not push it out of range.
inline double RangeSlack(double min, double max) {
    return (max - min) / 1e14;
}
