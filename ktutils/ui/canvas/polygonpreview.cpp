/*
 * Wraps lists of points in canvas objects and fits a dialog's view around them. The two free
 * functions build a figure, widen the caller's rectangle by its bounds and hand it to the canvas.
 * The dialog calls them with its own layer_ and extent_, then Rescale derives the visible area
 * from extent_. The canvas and its layer must therefore exist before a figure is added, which the
 * constructor sees to.
 */
#include "ui/canvas/polygonpreview.h"

#include <wx/dc.h>
#include <wx/sizer.h>

#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "ui/canvas/classdata.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/objecteditor.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"
#include "ui/dialogs/buttonrow.h"
#include "ui/toolkit/placement.h"

namespace {

/// Points that are only looked at.
class PreviewFigure : public UICObject {
public:
    // The points are const, so their rectangle is worked out just once. Fewer than two points get
    // a default rectangle.
    explicit PreviewFigure(const List<PointT<double>>& points)
        : points(points), bounds_(points.size() >= 2 ? ktGetPolygonBoundingRect(points) : RectT<double>()) {}

    RectT<double> getBoundingRect() const override { return bounds_; }
    double getBoundingCircle() const override { return 0; }
    // A no for every point keeps the figure from being hit. The no from IsOutsideOf means that it
    // never reports itself as out of view.
    bool Contains(const PointT<double>&) const override { return false; }
    bool IsOutsideOf(const RectT<double>&) const override { return false; }

protected:
    const List<PointT<double>> points;

private:
    const RectT<double> bounds_;
};

class ktPolygonPreviewDialog_uiPolygon : public PreviewFigure {
    KT_DECLARE_CLASS(ktPolygonPreviewDialog_uiPolygon)
public:
    ktPolygonPreviewDialog_uiPolygon(const List<PointT<double>>& points, const wxColour& colour)
        : PreviewFigure(points), brush_(colour) {}

    void Draw(uiDrawOptions& options) override {
        options.getDC()->SetPen(*wxBLACK_PEN);
        options.getDC()->SetBrush(brush_);
        options.UCS_DrawPolygon(points);
    }

private:
    wxBrush brush_;
};

class ktPolygonPreviewDialog_uiPolyline : public PreviewFigure {
    KT_DECLARE_CLASS(ktPolygonPreviewDialog_uiPolyline)
public:
    ktPolygonPreviewDialog_uiPolyline(const List<PointT<double>>& points, const wxColour& colour, int width)
        : PreviewFigure(points), pen_(colour, width) {}

    // Sets the brush as well as the pen, because a polygon drawn earlier leaves its own brush in
    // the DC.
    void Draw(uiDrawOptions& options) override {
        options.getDC()->SetPen(pen_);
        options.getDC()->SetBrush(*wxTRANSPARENT_BRUSH);
        options.UCS_DrawCurve(points);
    }

private:
    wxPen pen_;
};

KT_IMPLEMENT_CLASS_NO_FACTORY(ktPolygonPreviewDialog_uiPolygon, UICObject)
KT_IMPLEMENT_CLASS_NO_FACTORY(ktPolygonPreviewDialog_uiPolyline, UICObject)

void AddFigure(uiCanvas& canvas, std::unique_ptr<UICObject> figure, int layer, RectT<double>* extent) {
    // The bounds are read before release() empties the pointer and passes the figure on.
    if (extent) ktAccumulateRectBasic(*extent, figure->getObjBoundingRect());
    canvas.AddObject(figure.release(), layer, true);
}

UICClassData& Background() {
    static UICClassData data;
    // One record serves all dialogs. The brush doubles as the mark that it is set up, so that the
    // menus are added once.
    if (!data.brush.IsOk()) {
        data.brush = wxBrush(wxColour(200, 200, 255));
        uiCanvas::AddCommonMenus(data.getMenu(), true);
    }
    return data;
}

}  // namespace

void ktAddPolygonToCanvas(uiCanvas& canvas, const List<PointT<double>>& points, const wxColour& colour, int layer,
                          RectT<double>* extent) {
    AddFigure(canvas, std::make_unique<ktPolygonPreviewDialog_uiPolygon>(points, colour), layer, extent);
}

void ktAddPolylineToCanvas(uiCanvas& canvas, const List<PointT<double>>& points, const wxColour& colour, int width,
                           int layer, RectT<double>* extent) {
    AddFigure(canvas, std::make_unique<ktPolygonPreviewDialog_uiPolyline>(points, colour, width), layer, extent);
}

ktPolygonPreviewDialog::ktPolygonPreviewDialog(wxWindow* parent, const wxString& title, const wxPoint& position,
                                               const wxSize& size)
    : wxDialog(parent, wxID_ANY, title, position, size, wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER) {
    CreateCanvas();
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(canvas_, wxSizerFlags(1).Expand());
    SetSizerAndFit(sizer);
    // Fitting has just replaced the size given to the base class, so a requested one is set again.
    // With a width or height left at the default, the fitted size stays.
    if (size.IsFullySpecified()) SetSize(size);
    Layout();
    Rescale();
    ktPlaceDialog(*this, position);
    ktCloseOnEscape(*this);
}

void ktPolygonPreviewDialog::CreateCanvas() {
    canvas_ = new uiCanvas(this, wxDefaultPosition, wxDefaultSize, 0, true);
    canvas_->setSelectionEditor(std::make_unique<UICObjectEditor>());
    canvas_->setBackgroundUICClass(Background());
    canvas_->setBorderWidth(0);
    canvas_->EnableRulers(true, true);
    canvas_->EnableScrollBars(true, true);
    // Must come before the constructor fits the dialog, which takes its size from this one.
    canvas_->SetInitialSize(FromDIP(wxSize(400, 200)));

    canvas_->AddLayer(uiLayer::kDefaultFlags);
    // Figures go to this second layer; nothing here puts objects on the first.
    layer_ = canvas_->AddLayer(uiLayer::kDefaultFlags);
    canvas_->setActiveLayer(layer_);
    canvas_->SetNormalTool();
}

void ktPolygonPreviewDialog::SetAxes(const wxString& xLabel, const wxString& yLabel, bool flip) {
    canvas_->setRulerLabels(xLabel, yLabel);
    flip_ = flip;
    Rescale();
}

void ktPolygonPreviewDialog::AddPolygon(const List<PointT<double>>& points, const wxColour& colour) {
    ktAddPolygonToCanvas(*canvas_, points, colour, layer_, &extent_);
    Rescale();
}

void ktPolygonPreviewDialog::AddPolyline(const List<PointT<double>>& points, const wxColour& colour, int width) {
    ktAddPolylineToCanvas(*canvas_, points, colour, width, layer_, &extent_);
    Rescale();
}

void ktPolygonPreviewDialog::Rescale() {
    constexpr double kMargin = 0.1;
    RectT<double> area(-1, 1, 1, -1);
    // Without an extent the view runs from -1 to 1 both ways. Otherwise the margin follows each
    // dimension: a width of 50 gives 5, a height of 20 gives 2.
    if (!DRectIsZeroSize(extent_)) {
        area = extent_;
        ktGrowRect(area, kMargin * extent_.Width(), kMargin * extent_.Height());
    }
    // Only the copy is turned over. extent_ keeps its order, so further figures and repeated calls
    // start from the same state.
    if (flip_) std::swap(area.top, area.bottom);
    canvas_->setContainerRect(area, 0, 1);
    canvas_->RefreshNow(true);
}
