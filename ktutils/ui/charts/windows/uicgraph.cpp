/*
 * Records drawing calls as closures and replays them in the order of recording when the canvas
 * draws the object. The closures hold copies of their arguments, so the caller's arrays, pens and
 * brushes may go away after the call. Pens and brushes sit in the same list as the shapes, so a
 * style holds for the shapes recorded after it, up to the next such style.
 */
#include "ui/charts/windows/uicgraph.h"

#include <wx/brush.h>
#include <wx/dc.h>
#include <wx/pen.h>

#include "ui/canvas/drawoptions.h"

namespace {

// Needed because the caller's array is only borrowed for the call. With n of 0 or less the list is
// empty and the array is not read.
List<PointT<double>> ToList(int n, const PointT<double>* points) {
    List<PointT<double>> list;
    for (int i = 0; i < n; ++i) list.append(points[i]);
    return list;
}

void UsePen(wxDC& dc, const wxColour& colour, int style, int width) {
    dc.SetPen(wxPen(colour, width, static_cast<wxPenStyle>(style)));
}

void UseBrush(wxDC& dc, const wxColour& colour, int style) {
    dc.SetBrush(wxBrush(colour, static_cast<wxBrushStyle>(style)));
}

}  // namespace

UICGraph& UICGraph::operator=(const UICGraph& other) {
    actions_ = other.actions_;
    return *this;
}

// Each action gets the graph as an argument instead of capturing it, so the actions of a copy ask
// the copy's getColour. That method must not record actions, as this would change the list during
// the loop. The last line keeps a recorded wxNO_OP from hiding what is drawn next on the same
// context.
void UICGraph::Draw(uiDrawOptions& options) {
    for (const DrawAction& action : actions_) action(*this, options);
    options.getDC()->SetLogicalFunction(wxCOPY);
}

// The size is not scaled, only the position is. Size 5 at device point (100, 50) gives a square
// from (98, 48), since 5 / 2 is 2.
void UICGraph::DrawPoint(const PointT<double>& p, int size) {
    actions_.push_back([=](UICGraph&, uiDrawOptions& options) {
        const DevPoint at = options.ToDev(p);
        if (size <= 1)
            options.getDC()->DrawPoint(at.x, at.y);
        else
            options.getDC()->DrawRectangle(at.x - size / 2, at.y - size / 2, size, size);
    });
}

void UICGraph::DrawLine(const PointT<double>& a, const PointT<double>& b) {
    actions_.push_back([=](UICGraph&, uiDrawOptions& options) { options.UCS_DrawLine(a, b); });
}

void UICGraph::DrawLines(int n, const PointT<double>* points) {
    actions_.push_back([list = ToList(n, points)](UICGraph&, uiDrawOptions& options) { options.UCS_DrawCurve(list); });
}

void UICGraph::DrawPolygon(int n, const PointT<double>* points) {
    actions_.push_back(
        [list = ToList(n, points)](UICGraph&, uiDrawOptions& options) { options.UCS_DrawPolygon(list); });
}

void UICGraph::DrawRectangle(const RectT<double>& r) {
    actions_.push_back([=](UICGraph&, uiDrawOptions& options) { options.UCS_DrawRect(r); });
}

void UICGraph::SetPen(const wxColour& colour, int style, int width) {
    actions_.push_back([=](UICGraph&, uiDrawOptions& options) { UsePen(*options.getDC(), colour, style, width); });
}

void UICGraph::SetPen(double value, int style, int width) {
    actions_.push_back([=](UICGraph& graph, uiDrawOptions& options) {
        UsePen(*options.getDC(), graph.getColour(value), style, width);
    });
}

// An invalid pen has no attributes to read, so a solid black one of width 0 takes its place.
void UICGraph::SetPen(const wxPen& pen) {
    pen.IsOk() ? SetPen(pen.GetColour(), pen.GetStyle(), pen.GetWidth()) : SetPen(*wxBLACK, wxPENSTYLE_SOLID, 0);
}

void UICGraph::SetBrush(const wxColour& colour, int style) {
    actions_.push_back([=](UICGraph&, uiDrawOptions& options) { UseBrush(*options.getDC(), colour, style); });
}

void UICGraph::SetBrush(double value, int style) {
    actions_.push_back(
        [=](UICGraph& graph, uiDrawOptions& options) { UseBrush(*options.getDC(), graph.getColour(value), style); });
}

// An invalid brush becomes a transparent one, which leaves shapes unfilled.
void UICGraph::SetBrush(const wxBrush& brush) {
    brush.IsOk() ? SetBrush(brush.GetColour(), brush.GetStyle()) : SetBrush(*wxBLACK, wxBRUSHSTYLE_TRANSPARENT);
}

void UICGraph::SetLogicalFunction(int function) {
    actions_.push_back([=](UICGraph&, uiDrawOptions& options) {
        options.getDC()->SetLogicalFunction(function == wxNO_OP ? wxNO_OP : wxCOPY);
    });
}
