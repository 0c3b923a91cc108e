#include "wx/tdtw/resultwindows/resultcharts.h"

#include <algorithm>

#include "common/text/utf8.h"
#include "ui/charts/lines/vzchart.h"

vzChart& NewResultChart(wxWindow* parent, const char* title, const ResultCurve& x,
                        const std::vector<ResultCurve>& curves) {
    std::size_t points = x.values.size();
    for (const ResultCurve& curve : curves) points = std::min(points, curve.values.size());

    auto& chart = *new vzChart(parent, title, 0, static_cast<int>(points) - 1);
    chart.SetXData(x.values.data(), x.title);
    SetLongLabel(chart.XAxis(1), x.title);
    for (const ResultCurve& curve : curves) {
        chart.SetYData(curve.values.data(), curve.title);
        StyleLastCurve(chart, curve.title);
        // Curves that coincide, as a fit and its data do, must not hide each other.
        if (const int number = chart.YSetCount(); number > 1)
            chart.YAxis(number).lineStyle = number == 2 ? vzChartAxis::kDashed : vzChartAxis::kDashDot;
    }
    return chart;
}

void StyleLastCurve(vzChartW& chart, const KTString& title) {
    constexpr int kBlueRedGreen[] = {2, 4, 3};  // of the palette
    const int curve = chart.YSetCount();
    if (curve <= std::ssize(kBlueRedGreen)) chart.YAxis(curve).colour = kBlueRedGreen[curve - 1];
    SetLongLabel(chart.YAxis(curve), title);
}

void SetLongLabel(vzChartAxis& axis, const KTString& label) {
    constexpr std::size_t kRoom = vzChartAxis::kNameSize - 1, kLongestEnd = 12;
    constexpr std::string_view kGap = "..";
    const std::string text = label.Str();
    if (text.size() <= kRoom) return axis.SetLabel(text);

    const std::size_t blank = text.find(' ', text.size() - kLongestEnd);
    const std::string end = blank == text.npos ? "" : text.substr(blank);
    axis.SetLabel(std::string(Utf8Prefix(text, kRoom - kGap.size() - end.size())).append(kGap) + end);
}

void SetAxisLimits(vzChartAxis& axis, double minimum, double maximum) {
    axis.SetLimits(ktFormat("%.9g", minimum).Str(), ktFormat("%.9g", maximum).Str());
}
