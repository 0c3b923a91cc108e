#pragma once

#include <optional>

#include "ui/charts/windows/vzcanvas.h"

class QuadPanel;
class vzArrayW;
class vzChartW;

/// The contours of an array chart with its two cross-sections through a point that the user clicks, and their widths.
class vzQuadSashCanvas : public vzCanvas {
public:
    using vzCanvas::vzCanvas;

    /// Builds the panes, once. The chart needs its coordinates; `owned` is as in InsertWidget. Failures go to vzError.
    bool CreateQuadSash(vzArrayW* array, bool owned, bool withPanel = true);
    /// A point outside the data changes nothing.
    void BuildCrossSections(double x, double y);

    /// Null before the panes exist.
    vzChartW* HorizontalSection() const { return horizontal_; }
    vzChartW* VerticalSection() const { return vertical_; }

    void DoPaint(wxDC* dc, RectT<int>& target, bool mono) override;
    void OnMouseEvent(wxMouseEvent& event);

private:
    friend class QuadPanel;

    struct Sashes {
        bool vertical = false, horizontal = false;

        bool Any() const { return vertical || horizontal; }
        bool operator==(const Sashes&) const = default;
    };

    bool HasPanes() const;
    bool CreatePanel();
    void PlacePanes();
    wxPoint SashPosition(const wxSize& size) const;
    Sashes SashesAt(const wxPoint& pixel) const;
    bool IsOverMap(const wxPoint& pixel) const;
    void ShowSashCursor(Sashes sashes);
    void EndDrag(const wxPoint& pixel);

    void DrawSashes(wxDC& dc, const wxSize& size) const;
    void DrawIntersectionMarkers(wxDC& dc, int x, int y, bool following, bool dashed) const;

    vzArrayW* array_ = nullptr;
    vzChartW* horizontal_ = nullptr;
    vzChartW* vertical_ = nullptr;
    QuadPanel* panel_ = nullptr;
    PointT<double> fractions_{0.7, 0.7};
    Sashes dragged_, underPointer_;
    std::optional<wxPoint> pointer_;
    std::optional<PointT<double>> section_;

    wxDECLARE_EVENT_TABLE();
};
