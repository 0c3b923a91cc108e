#pragma once

#include <wx/textctrl.h>

#include <cmath>
#include <functional>
#include <vector>

#include "chartwindows/chartuser.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/charts/lines/vzcharttbar.h"

using Numbers = std::vector<double>;

inline Numbers Evenly(double from, double to, int count) {
    Numbers x(count);
    for (int i = 0; i < count; ++i) x[i] = std::lerp(from, to, i / (count - 1.0));
    return x;
}

inline Numbers Sampled(Numbers x, const std::function<double(double)>& function) {
    std::ranges::transform(x, x.begin(), function);
    return x;
}

inline double Gaussian(double x, double centre, double width) {
    return std::exp(-std::pow((x - centre) / width, 2));
}

/// With the data sets "y1", "y2"... against "x", not plotted yet.
inline std::unique_ptr<vzChartW> ChartOf(const Numbers& x, const std::vector<Numbers>& ys) {
    auto chart = std::make_unique<vzChartW>(0, static_cast<int>(x.size()) - 1);
    chart->SetXData(x.data(), "x");
    for (const Numbers& y : ys) chart->SetYData(y.data(), ("y" + std::to_string(chart->YSetCount() + 1)).c_str());
    return chart;
}

/// The same in a window, plotted.
inline vzChart& WindowOf(const Numbers& x, const std::vector<Numbers>& ys, int width = 800, int height = 600) {
    auto* chart = new vzChart(nullptr, "Chart", 0, static_cast<int>(x.size()) - 1, width, height);
    chart->SetXData(x.data(), "x");
    for (const Numbers& y : ys) chart->SetYData(y.data(), ("y" + std::to_string(chart->YSetCount() + 1)).c_str());
    chart->Plot();
    EXPECT_TRUE(ShowAndActivate(*chart));
    return *chart;
}

inline wxPoint PixelAtValue(vzChart& chart, double x, double y, int k = 1) {
    return PixelOf(*chart.GetCanvas(), chart.ToChartWicPt({x, y}, k));
}

inline std::string FieldText(vzChart& chart, int id) {
    return FromWx(dynamic_cast<wxTextCtrl&>(*chart.FindWindow(id)).GetValue());
}
