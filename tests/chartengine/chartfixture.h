#pragma once

#include <gmock/gmock.h>
#include <wx/dcmemory.h>
#include <wx/image.h>

#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/engine/vzplotrane.h"

/// Starts from the built-in defaults, and fails a test that leaves a chart error behind.
class ChartTest : public testing::Test {
protected:
    ChartTest() {
        vzp() = {};
        vzInitialise(nullptr, nullptr);
    }
    ~ChartTest() override { EXPECT_THAT(vzTakeQueuedErrors(), testing::IsEmpty()); }
};

template <class Kind>
std::vector<Kind> Recorded(const vzPlotraneW& chart) {
    std::vector<Kind> found;
    for (const auto& instruction : chart.Instructions().Instructions())
        if (const Kind* wanted = std::get_if<Kind>(&instruction)) found.push_back(*wanted);
    return found;
}

inline std::vector<std::string> TextsOf(const vzPlotraneW& chart) {
    std::vector<std::string> texts;
    for (const auto& text : Recorded<vzPrimData::Text>(chart)) texts.push_back(text.text);
    return texts;
}

/// `density` is the screen's scale: so many pixels make one of the width.
inline wxImage Painted(vzPlotraneW& chart, int width = 800, int height = 600, bool onScreen = false,
                       double density = 1) {
    wxBitmap bitmap;
    bitmap.CreateWithDIPSize(wxSize(width, height), density, 24);
    {
        wxMemoryDC dc(bitmap);
        dc.SetBackground(*wxWHITE_BRUSH);
        dc.Clear();
        chart.SetupDC(&dc, {0, 0, width, height}, {0, 0, 1, 1});
        chart.DrawingState().onScreen = onScreen;
        chart.DoPaint(&dc);
    }
    return bitmap.ConvertToImage();
}

inline vzColour PixelAt(const wxImage& image, int x, int y) {
    return {image.GetRed(x, y), image.GetGreen(x, y), image.GetBlue(x, y)};
}

/// The whole widget is the plot, from 0 to 1 both ways, and nothing is drawn yet.
inline void OpenBareGraph(vzPlotraneW& chart, int options = 0) {
    chart.SetBorders(0, 0, 0, 0);
    chart.OpenGraph(options | kvzGraphNoBackground | kvzGraphNoPlotFill | kvzGraphNoFrame);
    chart.SetXAxis(0, 1, 0, "", kvzAxisHidden, 0);
    chart.SetYAxis(0, 1, 0, "", kvzAxisHidden, 0);
}
