#pragma once

// The mouse tools of a line chart. Positions are widget units; readouts go to the chart's toolbar, if it has one.

#include <array>
#include <optional>

#include "ui/charts/windows/vzcanvas.h"

class vzChartW;

/// Turns the left button's events into the steps of a drag.
class vzChartTool : public vzCanvasUITool {
public:
    vzChartTool(vzCanvas& canvas, vzChartW& chart);

    void OnMouseEvent(wxMouseEvent& event) override;
    void OnCaptureLost() override { dragging_ = false; }

protected:
    /// True to begin a drag.
    virtual bool OnPress(const PointT<int>& at, bool shift) = 0;
    virtual void OnDrag(const PointT<int>& /*to*/) {}
    virtual void OnRelease() {}

    /// A field without a value is emptied.
    void ShowReadout(std::optional<PointT<double>> values, std::optional<double> width = {});

    vzChartW& chart_;
    bool dragging_ = false;
};

class ZoomUITool : public vzChartTool {
public:
    ZoomUITool(vzCanvas& canvas, vzChartW& chart);

    wxCursor GetCursor() override { return wxCursor(wxCURSOR_MAGNIFIER); }
    void OnKeyDown(wxKeyEvent& event) override;
    void OnKeyUp(wxKeyEvent& event) override;
    void DrawOverlay(wxDC* dc) override;

private:
    bool OnPress(const PointT<int>& at, bool shift) override;
    void OnDrag(const PointT<int>& to) override { corner_ = to; }
    void OnRelease() override;

    PointT<int> anchor_, corner_;
};

class CrosshairUITool : public vzChartTool {
public:
    using vzChartTool::vzChartTool;

    wxCursor GetCursor() override { return wxCursor(wxCURSOR_CROSS); }
    void UpdateReadout() override;
    void DrawOverlay(wxDC* dc) override;

private:
    bool OnPress(const PointT<int>& at, bool shift) override;
    void OnDrag(const PointT<int>& to) override;

    PointT<int> position_{4000, 3000};
};

class DistanceUITool : public vzChartTool {
public:
    using vzChartTool::vzChartTool;

    void UpdateReadout() override;
    void DrawOverlay(wxDC* dc) override;

private:
    enum Line { kX1, kX2, kY1, kY2 };

    bool OnPress(const PointT<int>& at, bool shift) override;
    void OnDrag(const PointT<int>& to) override;

    std::array<int, 4> lines_{2000, 6000, 1500, 4500};
    Line dragged_ = kX1;
};

class PeakUITool : public vzChartTool {
public:
    using vzChartTool::vzChartTool;

    void UpdateReadout() override;
    void DrawOverlay(wxDC* dc) override;

private:
    bool OnPress(const PointT<int>& at, bool shift) override;

    /// The x value of the click, which holds when the scale changes.
    std::optional<double> searchFrom_;
    std::optional<PointT<int>> summit_;
    std::optional<std::array<PointT<int>, 2>> edges_;  ///< Left, right.
};
