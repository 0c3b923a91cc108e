#pragma once

#include <wx/colour.h>

#include <functional>
#include <vector>

#include "ui/canvas/uicrectangle.h"

class wxBrush;
class wxPen;

/// A canvas object that records simple drawing actions in user coordinates and replays them whenever it is drawn.
/// Styles and logical functions are the toolkit's numbers; sizes and widths are pixels.
class UICGraph : public UICRectangle {
public:
    UICGraph() = default;
    /// Both copy the actions and nothing else.
    UICGraph(const UICGraph& other) : UICRectangle(), actions_(other.actions_) {}
    UICGraph& operator=(const UICGraph& other);

    void Draw(uiDrawOptions& options) override;
    /// The colour of the pens and brushes that are given by a value; asked at each drawing.
    virtual wxColour getColour(double /*value*/) { return {0, 0, 0}; }

    void DrawPoint(const PointT<double>& p, int size);
    void DrawLine(const PointT<double>& a, const PointT<double>& b);
    void DrawLines(int n, const PointT<double>* points);
    void DrawPolygon(int n, const PointT<double>* points);
    void DrawRectangle(const RectT<double>& r);
    void SetPen(const wxColour& colour, int style, int width);
    void SetPen(double value, int style, int width);
    void SetPen(const wxPen& pen);
    void SetBrush(const wxColour& colour, int style);
    void SetBrush(double value, int style);
    void SetBrush(const wxBrush& brush);
    /// The toolkit cannot combine colours bit by bit, so all but "no operation" draw plainly.
    void SetLogicalFunction(int function);
    void Clear() { actions_.clear(); }

private:
    using DrawAction = std::function<void(UICGraph& graph, uiDrawOptions& options)>;

    std::vector<DrawAction> actions_;
};
