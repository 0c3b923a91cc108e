#include "wx/tdtw/sheets/functionpreview.h"

#include <cmath>

#include "common/errors/kterror.h"
#include "ktnr/functions/userdeffunction.h"
#include "ui/charts/windows/plotrane.h"

namespace {

constexpr int kMostSteps = 1'000'000;
/// As the step of an axis: about seven labels.
constexpr double kAutomaticStep = -7;
constexpr int kAxes = 1;
constexpr int kRoundMarker = 1;

using Curve = std::vector<PointT<double>>;

Curve Sample(const UserDefFunction& function, double from, double to, int numSteps) {
    Curve curve;
    for (int i = 0; i < numSteps && !error; ++i) {
        const double x = std::lerp(from, to, i / (numSteps - 1.0));
        curve.emplace_back(x, function.Value(x));
        if (!std::isfinite(curve.back().y)) error.set("The function has no finite value at %g.\n", x);
    }
    return curve;
}

/// Never empty, and with some room around the values.
std::pair<double, double> GetValueRange(const Curve& curve, const Curve& points) {
    double low = curve.front().y, high = low;
    for (const Curve* each : {&curve, &points}) {
        for (const auto& point : *each) {
            low = std::min(low, point.y);
            high = std::max(high, point.y);
        }
    }
    const double margin = 0.05 * (high > low ? high - low : high != 0 ? std::abs(high) : 1);
    return {low - margin, high + margin};
}

KTString AxisTitle(const char* name, const char* units) {
    return *units ? ktFormat("%s (%s)", name, units) : KTString(name);
}

}  // namespace

void PlotUserDefFunction(wxWindow* parent, const UserDefFunction& function, double from, double to, int numSteps) {
    if (!(from < to)) return error.set("plotXMin must be less than plotXMax.\n");
    if (numSteps < 2 || numSteps > kMostSteps) return error.set("numSteps must lie between 2 and %d.\n", kMostSteps);
    const Curve curve = Sample(function, from, to, numSteps);
    if (error) return;

    const bool isSpline = function.funcType == kFunctionSpline;
    Curve points;
    for (int i = 1; isSpline && i <= function.xData.size(); ++i) {
        if (function.xData[i] >= from && function.xData[i] <= to)
            points.emplace_back(function.xData[i], function.yData[i]);
    }
    const auto [low, high] = GetValueRange(curve, points);

    auto* chart =
        new Plotrane(vzDecidePlotParent(parent, false), isSpline ? "Cubic Spline Function" : "Polynomial Funcion");
    chart->opengraph(0);
    chart->xaxis(from, to, kAutomaticStep, AxisTitle(function.xName, function.xAux), 0, kAxes);
    chart->yaxis(low, high, kAutomaticStep, AxisTitle(function.valueName, function.valueAux), 0, kAxes);
    chart->move(curve.front().x, curve.front().y, kAxes);
    for (const auto& point : curve) chart->draw(point.x, point.y, kAxes);
    for (const auto& point : points) {
        chart->marker(kRoundMarker, chart->calcix(point.x, kAxes), chart->calciy(point.y, kAxes));
    }
    chart->end();
    chart->GetCanvas()->Refresh();
}
