/*
 * Supplies formulas with known values, sampled over one fixed range, and fills map and vector
 * charts with them. Sampled and both Fill functions must agree on that range, or the coordinates
 * would no longer fit the values. The last two functions read a drawn chart back: its lines by pen
 * colour, and its units as axis values.
 */
#pragma once

#include <cmath>
#include <functional>

#include "chartengine/chartfixture.h"
#include "ui/charts/maps/vzarray.h"
#include "ui/charts/maps/vzvector.h"

using Formula = std::function<double(double x, double y)>;

// Peaks at 1 in the origin and is half as wide in y as in x.
inline double Gaussian(double x, double y) {
    return std::exp(-x * x - 4 * y * y);
}

/// Signed, and symmetrical in no direction.
inline double SecondMode(double x, double y) {
    // Zero at x = -0.15. In y it falls faster above 0.3 than below, without a jump.
    return 2.3 * (x + 0.15) * std::exp(-x * x / 1.5 - (y - 0.3) * (y - 0.3) * (y > 0.3 ? 4 : 1.5));
}

/// Over x from -3 to 3 and y from -2 to 2.
inline vzFloatGrid Sampled(const Formula& field, int nx, int ny) {
    // Both counts must be at least 2, as the steps divide by the count less one; 61 columns lie
    // 0.1 apart.
    vzFloatGrid z(nx, ny);
    for (int i = 0; i < nx; ++i)
        for (int j = 0; j < ny; ++j) z[i][j] = vzNarrow(field(-3 + 6.0 * i / (nx - 1), -2 + 4.0 * j / (ny - 1)));
    return z;
}

inline void Fill(vzArrayW& chart, const Formula& field, int nx = 61, int ny = 41) {
    chart.SetData(Sampled(field, nx, ny).Rows(), 0, nx - 1, 0, ny - 1);
    chart.SetXData(-3, 3, "x axis/\\mm");
    chart.SetYData(-2, 2, "y axis/\\mm");
    chart.SetZTitle("Ex (V/m)");
}

inline void Fill(vzVectorW& chart, const Formula& u, const Formula& v, int nx, int ny) {
    chart.SetData(Sampled(u, nx, ny).Rows(), Sampled(v, nx, ny).Rows(), 0, nx - 1, 0, ny - 1);
    chart.SetXData(-3, 3, "x axis/\\mm");
    chart.SetYData(-2, 2, "y axis/\\mm");
}

/// The lines that were drawn with a pen of this colour.
inline std::vector<vzPrimData::Lines> LinesIn(const vzPlotraneW& chart, vzColour colour) {
    auto lines = Recorded<vzPrimData::Lines>(chart);
    std::erase_if(lines, [&](const auto& line) { return line.pen.ink != vzInk{colour}; });
    return lines;
}

inline PointT<double> ValueAt(const vzPlotraneW& chart, PointT<int> units) {
    return {chart.Pair(-1).scale[kvzX].ToValue(units.x), chart.Pair(-1).scale[kvzY].ToValue(units.y)};
}
