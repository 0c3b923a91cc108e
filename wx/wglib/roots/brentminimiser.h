#pragma once

#include <functional>

#include "wx/wglib/roots/wgbigreal.h"

struct wgMinimum {
    double x;
    wgBigReal value;
};

/// The minimum of f between a and c, where f(b) lies below both ends, by Brent's method: parabolic steps for as long
/// as they do well, golden sections otherwise. The tolerance is a fraction of x. When the iterations are used up that
/// is in `error`, and the best point so far is returned.
wgMinimum wgBrentMinimise(double a, double b, double c, const std::function<wgBigReal(double)>& f, double tolerance,
                          int maxIterations);
