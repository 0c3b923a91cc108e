#include "wx/tdtw/resultwindows/scopeplotpanel.h"

#include <wx/image.h>

#include <algorithm>

#include "common/errors/kterror.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicrectangle.h"
#include "ui/canvas/uilayer.h"

namespace {

enum MenuId : int { kExportId = 8000, kPrintId, kPrintSetupId };

/// A plot within a frame. It cannot be hit, so that a right click anywhere brings the menu of the screen.
class PlotObject : public UICRectangle {
public:
    explicit PlotObject(const RectT<double>& range) : UICRectangle(nullptr, range) {}

    bool Contains(const PointT<double>&) const override { return false; }

    void Draw(uiDrawOptions& options) final {
        wxDC& dc = *options.getDC();
        dc.SetPen(*wxGREY_PEN);
        dc.SetBrush(*wxTRANSPARENT_BRUSH);
        options.UCS_DrawRectAbs(rect);
        const wxDCClipper clip(dc, wxRect(options.getRectTransform().ToDevValidated(rect)).Inflate(1));
        dc.SetPen(*wxBLACK_PEN);
        DrawData(options);
    }

private:
    virtual void DrawData(uiDrawOptions& options) = 0;
};

class TracePlotObject : public PlotObject {
public:
    TracePlotObject(const RectT<double>& range, const ScopeTrace& trace) : PlotObject(range), trace_(trace) {}

private:
    /// Of the readings in one column of pixels, only the first, the extremes and the last can be seen.
    void DrawData(uiDrawOptions& options) override {
        const RectTransform& transform = options.getRectTransform();
        const RectT<double> view = options.GetDrawRect();
        const ScopeTrace shown = trace_.Between(view.left, view.right + trace_.step);
        const int perColumn = static_cast<int>(std::clamp(transform.ToUsrDistanceX(1) / trace_.step / 2, 1.0, 1e9));

        std::vector<PointT<double>> pixels;
        for (int first = 0; first < shown.size(); first += perColumn) {
            const auto column = shown.values.subspan(first, std::min(perColumn, shown.size() - first));
            const auto [lowest, highest] = std::ranges::minmax_element(column);
            for (const auto at : {std::min(lowest, highest), std::max(lowest, highest)})
                pixels.push_back(transform.ToDevAccurate(shown.TimeAt(first + (at - column.begin())), *at));
        }
        options.Painter().DrawPolyline(pixels);
    }

    ScopeTrace trace_;
};

class EyePlotObject : public PlotObject {
public:
    EyePlotObject(const RectT<double>& range, const OScopeAnalyser& analysis)
        : PlotObject(range),
          trace_(analysis.GetTrace()),
          origin_(analysis.GetDisplayOrigin()),
          period_(analysis.GetDisplayPeriod()),
          switchLevel_(analysis.GetSwitchLevel()) {}

private:
    void DrawData(uiDrawOptions& options) override {
        const RectTransform& transform = options.getRectTransform();
        const wxRect pixels = wxRect(transform.GetDevRect()).Inflate(1);
        const PointT<double> topLeft = transform.ToUsr(pixels.GetLeft(), pixels.GetTop());
        const PointT<double> bottomRight = transform.ToUsr(pixels.GetRight(), pixels.GetBottom());
        const std::vector<unsigned char> hits =
            FillHitGrid(trace_, origin_, period_, {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y}, pixels.width,
                        pixels.height);

        wxImage dots(pixels.GetSize());
        dots.SetAlpha();
        std::ranges::transform(hits, dots.GetAlpha(),
                               [](bool hit) { return hit ? wxALPHA_OPAQUE : wxALPHA_TRANSPARENT; });
        options.getDC()->DrawBitmap(dots, pixels.GetPosition());

        options.getDC()->SetPen(*wxLIGHT_GREY_PEN);
        options.UCS_DrawLine(rect.left, switchLevel_, rect.right, switchLevel_);
    }

    ScopeTrace trace_;
    double origin_, period_, switchLevel_;
};

class HistoPlotObject : public PlotObject {
public:
    HistoPlotObject(const RectT<double>& range, const PulseHistogram& histogram)
        : PlotObject(range), histogram_(histogram) {}

private:
    void DrawData(uiDrawOptions& options) override {
        const std::span<const int> counts = histogram_.GetBins();
        const double width = (histogram_.GetMaximum() - histogram_.GetMinimum()) / static_cast<double>(counts.size());
        options.getDC()->SetBrush(*wxBLUE_BRUSH);
        for (int bin = 0; bin < std::ssize(counts); ++bin) {
            const double left = histogram_.GetMinimum() + bin * width;
            if (counts[bin] > 0) options.getCanvas().UC_DrawRectangle(*options.getDC(), left, 0, width, counts[bin]);
        }
    }

    PulseHistogram histogram_;
};

}  // namespace

ScopePlotPanel::ScopePlotPanel(wxWindow* parent)
    : uiCanvas(parent, wxDefaultPosition, wxDefaultSize, wxBORDER_THEME, false) {
    wxMenu& menu = background_.getMenu();
    menu.Append(kExportId, "&Export");
    menu.Append(kPrintId, "&Print");
    menu.Append(kPrintSetupId, "&Print setup")->Enable(false);
    Bind(wxEVT_MENU, &ScopePlotPanel::OnMenu, this, kExportId, kPrintSetupId);
    setBackgroundUICClass(background_);
    setRulerPosition(kRulerBottom, kRulerLeft);
    Clear();
}

void ScopePlotPanel::Clear() {
    ClearObjects();
    setUsrRect({0, 1, 1, 0});
    setRulerLabels("", "");
    Refresh();
}

void ScopePlotPanel::Replot(const OScopeAnalyser& analysis, std::optional<PulseQuantity> histogram,
                            const RectT<double>& range) {
    ClearObjects();
    setUsrRect(range);
    const int layer = AddLayer(uiLayer::kDefaultFlags);
    if (histogram) {
        setRulerLabels(analysis.GetHistogram(*histogram).GetLabel(), "count");
        AddObject(new HistoPlotObject(range, analysis.GetHistogram(*histogram)), layer, true);
    } else {
        setRulerLabels("time[ns]", "P[mW]");
        if (analysis.IsFolded())
            AddObject(new EyePlotObject(range, analysis), layer, true);
        else
            AddObject(new TracePlotObject(range, analysis.GetTrace()), layer, true);
    }
    Refresh();
}

void ScopePlotPanel::OnMenu(wxCommandEvent& event) {
    switch (event.GetId()) {
        case kExportId: CmUICExport(); break;
        case kPrintId: CmUICPrint(); break;
        default: CmUICPrintSetup();
    }
    error.display();
}
