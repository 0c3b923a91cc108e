#pragma once

#include <wx/dialog.h>

#include "common/containers/list.h"
#include "common/containers/points.h"

class uiCanvas;

/// These put a figure that cannot be hit or selected on a layer, which owns it. `extent` may be null; else it is
/// widened to hold the figure.
void ktAddPolygonToCanvas(uiCanvas& canvas, const List<PointT<double>>& points, const wxColour& colour, int layer,
                          RectT<double>* extent);
void ktAddPolylineToCanvas(uiCanvas& canvas, const List<PointT<double>>& points, const wxColour& colour, int width,
                           int layer, RectT<double>* extent);

/// Shows polygons and polylines between rulers, zoomed so that all of them and the origin fit.
class ktPolygonPreviewDialog : public wxDialog {
public:
    ktPolygonPreviewDialog(wxWindow* parent, const wxString& title, const wxPoint& position = wxDefaultPosition,
                           const wxSize& size = wxDefaultSize);

    /// With `flip` the vertical axis runs downwards.
    void SetAxes(const wxString& xLabel, const wxString& yLabel, bool flip);
    void AddPolygon(const List<PointT<double>>& points, const wxColour& colour);
    void AddPolyline(const List<PointT<double>>& points, const wxColour& colour, int width);

    uiCanvas& getCanvas() const { return *canvas_; }

protected:
    void Rescale();

private:
    void CreateCanvas();

    uiCanvas* canvas_ = nullptr;
    int layer_ = -1;
    RectT<double> extent_;
    bool flip_ = false;
};
