/*
 * Draws a fibre as two charts on one canvas, the section over the left 60% and the index profile
 * over the rest. DrawPreview redraws both from scratch whenever the canvas is resized or the view
 * refreshed. The section comes from the fibre itself and the profile from an evaluated copy, so
 * the section can appear while the profile stays empty. Printing and exporting hand over to the
 * canvas.
 */
#include "wx/wglib/fibrewindows/fwguideframe.h"

#include <wx/toolbar.h>

#include "common/numbers/constants.h"
#include "ui/charts/windows/vzcanvas.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/fibrewindows/fwgeditdlg.h"
#include "wx/wglib/frames/rixpreview.h"
#include "wx/wglib/guides/fwguide.h"
#include "wx/wglib/modes/wgevlist.h"

namespace {

constexpr float kSectionShare = 0.6f;  // of the window's width
constexpr int kCurvePen = 2;
constexpr int kPair = 0;
constexpr int kGraphOptions = kvzGraphNoFrame | kvzGraphNoClipping | kvzGraphNoPlotFill | kvzGraphNoOutline;

// The charts' units follow the window's pixels, so that circles stay round and texts keep their size.
constexpr int kUnitsPerPixel = 12;
constexpr int kMargin = 50 * kUnitsPerPixel;

// Leaves the graph open: the caller draws into it and must call CloseGraph, even when there is
// nothing to draw.
void OpenChart(vzPlotraneW& chart, wxSize units, vzColour ground, const RectT<int>& plot) {
    chart.Clear();
    chart.SetUnitSize(units.x, units.y);
    chart.SetTableColour(kvzWidgetBackground, ground);
    chart.OpenGraph(kGraphOptions);
    chart.SetPlotRect(plot);
    chart.SetPairPen(kPair, kvzDefaultPen);
    chart.SetAxisPen(kvzY, kvzDefaultPen);
}

/// The outline, and a circle where each layer ends.
void DrawSection(vzPlotraneW& chart, const FWGuide& fibre, double xRadius, double yRadius) {
    chart.SetXAxis(-xRadius, xRadius, 0, "x/\\mm", 0, kPair);
    chart.SetYAxis(-yRadius, yRadius, 0, "y/\\mm", 0, kPair);
    chart.DrawArc(0, 0, xRadius, yRadius, 0, physics::kTwoPi, kPair);
    if (fibre.subtype == FWGuide::kGaussian) return;

    chart.SetPairPen(kPair, kCurvePen);
    const double aspect = fibre.GetAspect();
    // Sizes are thicknesses, so they are summed: 2 and 3 give circles at 2 and 5. The aspect
    // stretches x and shrinks y: at aspect 2, radius 4 becomes half-axes of 8 and 2.
    double radius = 0;
    for (const wgLayer& layer : fibre.layers)
        if ((radius += layer.size) > 0)
            chart.DrawArc(0, 0, radius * aspect, radius / aspect, 0, physics::kTwoPi, kPair);
}

/// The steps of the radial profile, from the centre down and up.
void DrawProfile(vzPlotraneW& chart, const FWGuide& evaluated, double yRadius) {
    std::vector<double> indices;
    for (const CStensor& eps : evaluated.profEps) indices.push_back(std::sqrt(eps.xx).real());
    if (indices.empty()) return;

    constexpr double kRangeOfOneIndex = 1;
    const auto [lowest, highest] = std::ranges::minmax(indices);
    // A tenth of the range on either side: 1.45 to 1.46 gives 0.001. A single index has no range,
    // so 1 is taken and the margin of 0.1 keeps the axis from having no length.
    const double margin = (highest > lowest ? highest - lowest : kRangeOfOneIndex) / 10;
    chart.SetXAxis(lowest - margin, highest + margin, -3, "ref-index", 0, kPair);
    chart.SetYAxis(-yRadius, yRadius, 0, "", kvzAxisHidden, kPair);
    chart.UserLine(lowest - margin, -yRadius, lowest - margin, yRadius, kPair);

    chart.SetPairPen(kPair, kCurvePen);
    // A staircase from the centre, once down and once up: across to the ring's index, then along
    // its thickness. Thicknesses 2 and 3 at aspect 1 take y to 2, then to 5. The vector indices
    // starts at 0, while profSize is read from 1.
    for (const double direction : {-1, 1}) {
        double y = 0;
        chart.Move(indices.front(), y, kPair);
        for (int ring = 1; ring <= evaluated.nprof; ++ring) {
            chart.Draw(indices[ring - 1], y, kPair);
            y += direction * evaluated.profSize[ring] / evaluated.GetAspect();
            chart.Draw(indices[ring - 1], y, kPair);
        }
    }
}

}  // namespace

FWGuideFrame::FWGuideFrame(ktNodeView* view, wxWindow* parent)
    : WGuideFrame(view, parent),
      canvas_(new vzCanvas(this, wxID_ANY, wxDefaultPosition, wxDefaultSize)),
      sectionChart_(new vzPlotraneW),
      profileChart_(new vzPlotraneW) {
    canvas_->InsertWidget(sectionChart_, true, 0, 0, kSectionShare, 1);
    canvas_->InsertWidget(profileChart_, true, kSectionShare, 0, 1, 1);
    canvas_->Bind(wxEVT_SIZE, [this](wxSizeEvent& event) {
        event.Skip();
        DrawPreview();
    });

    LoadMenuBar("IDM_FWGEDIT");
    AddTools();
    GetToolBar()->Realize();
    DrawPreview();
}

FWGuide* FWGuideFrame::GetGuide() const {
    // The cast relies on wgNodeFrameView making this frame only for an FWGuideNode; null stays
    // null.
    return static_cast<FWGuide*>(WGuideFrame::GetGuide());
}

void FWGuideFrame::EditWaveguide() {
    FWGuide& fibre = *GetGuide();
    wgEditFibre(this, fibre, {fibre.materbase, GetMaterialFile(), fibre.evlist->svp.lambda});
}

void FWGuideFrame::OnRefreshView() {
    WGuideFrame::OnRefreshView();
    DrawPreview();
}

/// Why the profile is missing stands in the status line.
void FWGuideFrame::DrawPreview() {
    const FWGuide* fibre = GetGuide();
    if (!fibre) return;
    // wgEvaluatedCopy gives up while an error is pending, so an earlier one must not stand in the
    // way here.
    const ErrorSetAside earlier;
    double width, height;
    fibre->GetSize(width, height);
    const bool hasArea = fibre->CheckSizes();
    const wgRef<WGuide> evaluated = wgEvaluatedCopy(*fibre);
    SetStatusText(ToWx(Trimmed(error.chars(true))));

    wxSize all = canvas_->ToDIP(canvas_->GetClientSize()) * kUnitsPerPixel;
    // At least 4800 by 2400 units, that is 400 by 200 pixels, so that the room left between the
    // margins stays positive however small the window is.
    all.IncTo({8 * kMargin, 4 * kMargin});
    canvas_->KeepProportions(all / kUnitsPerPixel);
    const wxSize section(static_cast<int>(kSectionShare * all.x), all.y), profile(all.x - section.x, all.y);

    // The largest plot of the fibre's shape that leaves room for the axes on the left and below.
    const wxRect room(3 * kMargin / 2, kMargin / 2, section.x - 2 * kMargin, section.y - 7 * kMargin / 4);
    // For 800 by 500 pixels the room is 4560 by 4950 units. A fibre 10 um wide and high gets the
    // smaller of 456 and 495 units per um. Without an area nothing is divided, and the empty plot
    // fills the room.
    const double scale = hasArea ? std::min(room.width / width, room.height / height) : 0;
    const wxSize plotSize = hasArea ? wxSize(wxRound(scale * width), wxRound(scale * height)) : room.GetSize();
    const wxRect plot = wxRect(plotSize).CentreIn(room).Inflate(1);

    OpenChart(*sectionChart_, section, {200, 207, 227}, {plot.x, plot.y, plot.GetRight(), plot.GetBottom()});
    if (hasArea) DrawSection(*sectionChart_, *fibre, width / 2, height / 2);
    sectionChart_->CloseGraph();

    OpenChart(*profileChart_, profile, {174, 185, 215},
              {kMargin / 2, plot.y, profile.x - kMargin / 2, plot.GetBottom()});
    // A copy exists only if the sizes passed their check, so the height can be used. The plot has
    // the section's top and bottom, which keeps both charts to one scale.
    if (evaluated) DrawProfile(*profileChart_, static_cast<const FWGuide&>(*evaluated), height / 2);
    profileChart_->CloseGraph();
    canvas_->Refresh();
}

void FWGuideFrame::PrintFn(int xSize, int ySize, int xOffset, int yOffset, int colourMode, bool eject, bool stack) {
    canvas_->CmVZPrint(xSize, ySize, xOffset, yOffset, colourMode, eject, stack);
}

void FWGuideFrame::ExportFn(const KTString& fileName, int format, int colourMode, int width, int height, bool toFile) {
    canvas_->CmVZExport(fileName, format, colourMode, width, height, toFile);
}
