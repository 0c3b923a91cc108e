#pragma once

#include <wx/window.h>

#include <functional>
#include <optional>

class MMScanData;

/// The curves of one scan, with a cursor that the user moves along them.
class ScanPlot : public wxWindow {
public:
    enum class Gesture {
        kPick,  ///< a click with the left button
        kHome,  ///< one with the right button, or a double click
    };
    using Listener = std::function<void(Gesture, double position)>;

    ScanPlot(wxWindow* parent, Listener listener);

    /// The scan is not owned, and may be null. Refresh shows what it has gained since.
    void SetScan(const MMScanData* scan);
    void SetCursorAt(std::optional<double> position);

    // These need a scan with a range.
    wxPoint ToPixel(double position, double heightFraction) const;
    double FromPixel(int column) const;

private:
    bool HasRange() const;
    wxRect GetPlotRect() const;
    void OnMouse(wxMouseEvent& event);

    void Draw(wxDC& dc) const;
    void DrawLabels(wxDC& dc) const;
    void DrawCurves(wxDC& dc) const;

    Listener listener_;
    const MMScanData* scan_ = nullptr;
    std::optional<double> cursor_;
};
