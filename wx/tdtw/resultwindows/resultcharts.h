#pragma once

#include <span>
#include <vector>

#include "common/text/ktstring.h"

class vzChart;
class vzChartW;
struct vzChartAxis;
class wxWindow;

struct ResultCurve {
    KTString title;
    std::span<const float> values;
};

/// Opens a line chart of the points that x and all curves have. Adjust its axes, then call its Plot.
vzChart& NewResultChart(wxWindow* parent, const char* title, const ResultCurve& x,
                        const std::vector<ResultCurve>& curves);

/// Gives the y data set that was added last its label, and a colour that differs clearly from those before.
void StyleLastCurve(vzChartW& chart, const KTString& title);
/// An axis holds few characters: a longer label loses its middle, not its unit.
void SetLongLabel(vzChartAxis& axis, const KTString& label);
void SetAxisLimits(vzChartAxis& axis, double minimum, double maximum);
