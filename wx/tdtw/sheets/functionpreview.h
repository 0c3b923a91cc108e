#pragma once

class UserDefFunction;
class wxWindow;

/// Plots a prepared function at so many points, and the data points of a spline. The chart replaces the one that the
/// window has opened before. What keeps it from being drawn is in `error`.
void PlotUserDefFunction(wxWindow* parent, const UserDefFunction& function, double from, double to, int numSteps);
