#include "wx/wglib/generalwindows/mwgpicture.h"

#include <wx/dc.h>

#include "ui/canvas/drawoptions.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/plots/guideoutline.h"
#include "wx/wglib/shapes/mwguide.h"
#include "wx/wglib/shapes/shapeediting.h"

namespace {

/// The grid lines from `from` to `to` that lie inside a window, thinned out so that they stay some pixels apart.
std::vector<double> GridLines(double spacing, double size, double from, double to, double pixelsPerMicron) {
    constexpr double kLeastPixels = 8;
    if (!(spacing >= 0.001 * size && spacing <= size) || !(pixelsPerMicron > 0)) return {};
    double step = spacing;
    for (int k = 0; step * pixelsPerMicron < kLeastPixels && step < size; ++k) step *= k % 3 == 1 ? 2.5 : 2;

    std::vector<double> lines;
    for (double i = std::max(1.0, std::ceil(from / step)); i * step < std::min(to, size - step / 1e6); ++i)
        lines.push_back(i * step);
    return lines;
}

}  // namespace

MwgPicture::MwgPicture() {
    getWidget().SetUnitSize(50000, 40000);
    SetAccurate(true);
}

KTString MwgPicture::DrawGuide(const MWGuide& guide) {
    const ErrorSetAside pendingError;
    vzPlotraneW& chart = getWidget();
    chart.Clear();
    if (!guide.CheckSizes()) return error.chars(true);

    // A calculation may be working on the guide at another wavelength.
    const wgRef<WGuide> copy = guide.NewCloneWithoutModes();
    copy->SetWavelength(guide.evlist->svp.lambda, guide.materbase);
    if (!error) guide.CheckFormulas();
    const KTString fault = error.chars(true);

    const double width = guide.width, height = guide.height;
    Resize(RectT<double>(0, height, width, 0));
    spacing_ = {guide.snapGridX, guide.snapGridY};
    chart.SetBorders(0, 0, 0, 0);
    chart.OpenGraph(kvzGraphNoFrame | kvzGraphNoOutline | kvzGraphNoBackground | kvzGraphNoPlotFill);
    chart.SetXAxis(0, width, 0, "", kvzAxisHidden, -1);
    chart.SetYAxis(0, height, 0, "", kvzAxisHidden, -1);
    wgPlotMWGuide(static_cast<const MWGuide&>(*copy), chart, 0, 0, width, height, 0, kwgOverlay, -1, 0, 0,
                  kwgLowIndexColour, kwgHighIndexColour);
    chart.End();
    return fault;
}

void MwgPicture::Draw(uiDrawOptions& options) {
    UICVZObject::Draw(options);
    if (showsGrid) DrawSnapGrid(options);
}

void MwgPicture::DrawSnapGrid(uiDrawOptions& options) const {
    const RectTransform& transform = options.getRectTransform();
    const PointT<double> scale = wgDisplacement(transform.ToDevAccurate(0, 0), transform.ToDevAccurate(1, 1));
    const RectT<double> view = options.GetDrawRect();
    const std::vector<double> rows = GridLines(spacing_.y, rect.top, view.bottom, view.top, std::abs(scale.y));
    wxDC& dc = *options.getDC();
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(*wxBLACK_BRUSH);
    for (const double x : GridLines(spacing_.x, rect.right, view.left, view.right, std::abs(scale.x)))
        for (const double y : rows) dc.DrawRectangle(transform.ToDev(x, y), {1, 1});
}
