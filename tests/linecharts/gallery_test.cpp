// Charts as the program shows them. With KT_SCREENSHOTS=folder they are kept, to be looked at.

#include <random>

#include "curves.h"
#include "ui/charts/engine/vzmenu.h"

namespace {

class ChartGallery : public ChartTest {
protected:
    /// What is on the screen must be the canvas's picture, whole; the corner that is compared has no marks.
    static void Look(vzChart& chart, const std::string& name) {
        vzCanvas& canvas = *chart.GetCanvas();
        EXPECT_TRUE(WaitFor([&] {
            const wxRect bottom(0, canvas.GetClientSize().y - 25, canvas.GetClientSize().x, 25);
            return SamePicture(PictureOf(canvas).GetSubImage(bottom), Shown(canvas).GetSubImage(bottom));
        }));
        KeepScreenshot(chart, name);
    }

    static void Name(vzChart& chart, const char* title, const char* x, std::initializer_list<const char*> ys) {
        chart.SetGraphTitle(title);
        chart.XAxis(1).SetLabel(x);
        for (int k = 1; const char* y : ys) chart.YAxis(k++).SetLabel(y);
        chart.Redraw();
    }

    std::mt19937 random;
    std::exponential_distribution<double> noise;
};

TEST_F(ChartGallery, Spectrum) {
    const Numbers wavelength = Evenly(1.545, 1.555, 32768);
    const Numbers power = Sampled(wavelength, [&](double w) {
        const double fromMode = std::remainder(w - 1.5502, 8e-4);
        const double strength = std::abs(w - 1.5502) < 4e-4 ? 3 : 1e-3 * Gaussian(w, 1.55, 4e-3);
        return strength / (1 + std::pow(fromMode / 1e-6, 2)) + 1e-7 * (0.1 + noise(random));
    });
    vzChart& chart = WindowOf(wavelength, {power}, 1200, 760);
    chart.YAxis(1).logarithmic = 1;
    chart.XAxis(1).tickStyle = chart.YAxis(1).tickStyle = vzChartAxis::kTicksAndGrid;
    Name(chart, "Spectrum", "Wavelength (µm)", {"Power (mW)"});
    Choose(*chart.GetChartBar(), vzChartTBar::kSelectCrosshair);
    ClickAt(*chart.GetCanvas(), PixelAtValue(chart, 1.551, 1e-3));
    Look(chart, "spectrum-large");
    chart.SetSize(420, 300);
    Look(chart, "spectrum-small");
}

TEST_F(ChartGallery, PulseTrain) {
    const Numbers time = Evenly(0, 400, 4000);
    const Numbers power =
        Sampled(time, [&](double t) { return 42 * Gaussian(std::fmod(t, 100), 50, 9) * std::min(1.0, t / 200); });
    vzChart& chart = WindowOf(time, {power}, -1, -1);
    Name(chart, "Instrument Data", "Time (ps)", {"Power (mW)"});
    Look(chart, "pulses-plain");
    Choose(*chart.GetChartBar(), vzChartTBar::kSelectPeak);
    ClickAt(*chart.GetCanvas(), PixelAtValue(chart, 145, 10));
    Look(chart, "pulses-peak");

    const wxWindow& last = *chart.FindWindow(vzChartTBar::kWidthField);
    EXPECT_LE(last.GetRect().GetRight(), chart.GetClientSize().x);
    Choose(*chart.GetChartBar(), vzChartTBar::kSelectDistance);
    Drag(*chart.GetCanvas(), PixelOf(*chart.GetCanvas(), {6000, 3000}), PixelAtValue(chart, 250, 10));
    Look(chart, "pulses-distance");
}

TEST_F(ChartGallery, LightAndVoltageAgainstCurrent) {
    const Numbers current = Evenly(0, 100, 21);
    const auto light = [&](double threshold) {
        return Sampled(current, [=](double i) { return 0.3 * std::log1p(std::exp(i - threshold)) * (1 - i / 500); });
    };
    vzChart& chart = WindowOf(
        current,
        {light(14), Sampled(current, [](double i) { return 0.05 * std::log1p(i * 1e6) + 0.004 * i; }), light(27)}, 640,
        480);
    chart.YAxis(1).plotStyle = vzChartAxis::kLine | vzChartAxis::kMarkers;
    chart.YAxis(3).matchScale = 1;
    chart.YAxis(3).lineStyle = vzChartAxis::kDashed;
    Name(chart, "LI Fit", "Current (mA)", {"Power (mW)", "Voltage (V)"});
    chart.SelectDataset(2);
    Choose(chart, kvzCmAddArrow);
    Drag(*chart.GetCanvas(), PixelAtValue(chart, 12, 6), PixelAtValue(chart, 14, 1));
    Look(chart, "li-curves");
}

TEST_F(ChartGallery, ComplexResponse) {
    const Numbers frequency = Sampled(Evenly(-1, 1.7, 400), [](double e) { return std::pow(10, e); });
    std::vector<std::complex<double>> response;
    for (const double f : frequency) response.push_back(std::polar(1.0, -f / 5) / std::complex(1 - f * f / 64, f / 25));
    vzChart& chart = WindowOf(frequency, {}, 640, 520);
    Look(chart, "empty");
    chart.SetYData(response.data(), "Response");
    chart.XAxis(1).logarithmic = 1;
    Name(chart, "AM Response", "Frequency (GHz)", {});
    Look(chart, "complex");
}

TEST_F(ChartGallery, QuickPlotKeepsEveryDigit) {
    const double x[] = {0, 1.55000001, 1.55000002, 1.55000003}, y[] = {0, 1, 3, 2};
    vzChart& chart = *vzQuickPlot(1, 3, x, y, "Quick", "Wavelength (µm)", "Gain");
    ASSERT_TRUE(ShowAndActivate(chart));
    EXPECT_NEAR(chart.ToChartWicPt({x[2], 3}, 1).x, chart.PlotRect().getCentre().x, 1);
    Look(chart, "quick");
}

}  // namespace
