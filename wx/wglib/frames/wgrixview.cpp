/*
 * Samples a waveguide's index or loss over a window of the guide and shows it as a colour map in a
 * frame of its own. A dialog edits a copy of that window and hands it back only after OK. Each
 * update empties the chart, samples the guide with the current settings, and then shows either the
 * plot or the error text in the same place.
 */
#include "wx/wglib/frames/wgrixview.h"

#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include "common/errors/kterror.h"
#include "common/text/utf8.h"
#include "ui/charts/maps/vzarrayw.h"
#include "ui/charts/windows/vzcanvas.h"
#include "ui/dialogs/ddialog.h"
#include "ui/toolkit/windowowner.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/guides/wguide.h"

namespace {

class RixWindowDialog : public DDialog {
public:
    RixWindowDialog(wxWindow* parent, const wgRixWindow& first, const WGuide& guide)
        : DDialog(parent, "IDD_PLOTWGRIX"), window(first), guide_(guide) {
        double width, height;
        guide.GetSize(width, height);
        ConnectLimit(window.xMin, "IDC_XMIN", 0);
        ConnectLimit(window.xMax, "IDC_XMAX", width);
        ConnectLimit(window.yMin, "IDC_YMIN", 0);
        ConnectLimit(window.yMax, "IDC_YMAX", height);
        DConnect(window.nx, "IDC_NXSEG");
        DConnect(window.ny, "IDC_NYSEG");
        DConnect(window.component, "IDC_TENSORCPT", {"Nxx", "Nyy", "Nzz", "ALPHAxx", "ALPHAyy", "ALPHAzz"});
    }

    bool CheckEntries() override {
        if (!DDialog::CheckEntries()) return false;
        // GetData has to come before GetGrid, so that the grid is worked out from what was just
        // typed. The grid itself is dropped; the call is made for the errors it raises, and one
        // that is displayed makes the check fail.
        GetData();
        window.GetGrid(guide_);
        return !error.display();
    }

    wgRixWindow window;

private:
    void ConnectLimit(KTString& text, const char* control, double edge) {
        DConnectLimit(text, control);
        // The hint appears while the field is empty and gives the guide's own edge, so a guide 4.5
        // wide puts "4.5" into the IDC_XMAX field.
        static_cast<wxTextCtrl*>(FindChild(control))->SetHint(ToWx(ktFormat("%g", edge)));
    }

    const WGuide& guide_;
};

}  // namespace

bool wgEditRixWindow(wxWindow* parent, wgRixWindow& window, const WGuide& guide) {
    RixWindowDialog dialog(parent, window, guide);
    if (dialog.DoExecute() != kDialogOk) return false;
    window = dialog.window;
    return true;
}

wgRIXView::wgRIXView(wxFrame* owner, wgRixPreviewSettings& settings)
    : wxFrame(owner, wxID_ANY, "RIX/Loss profile", wxDefaultPosition, wxDefaultSize, ktFrameStyle(owner)),
      settings_(settings),
      chart_(new vzArrayW(&settings.chart)),
      canvas_(new vzCanvas(this, wxID_ANY, wxDefaultPosition, wxDefaultSize)),
      messagePanel_(new wxPanel(this)),
      message_(new wxStaticText(messagePanel_, wxID_ANY, {})) {
    // Without this style, command events that the preview leaves unhandled would travel up to the
    // owner frame.
    SetExtraStyle(GetExtraStyle() | wxWS_EX_BLOCK_EVENTS);
    SetIcons(owner->GetIcons());
    canvas_->InsertWidget(chart_, true, 0, 0, 1, 1);
    chart_->SetTrueToScale(true);
    canvas_->Bind(wxEVT_SIZE, [this](wxSizeEvent& event) {
        // Skip lets the canvas do its own resizing first, and CallAfter puts the plot off until
        // that is done. The data is tested inside the deferred call, since Update may have emptied
        // the chart in between.
        event.Skip();
        CallAfter([this] {
            if (chart_->HasData()) chart_->CmPlot(1, kvzPlotAsConfigured, true);
        });
    });

    auto* centring = new wxGridSizer(1);
    centring->Add(message_, wxSizerFlags().Centre());
    messagePanel_->SetSizer(centring);

    auto* either = new wxBoxSizer(wxVERTICAL);
    either->Add(canvas_, wxSizerFlags(1).Expand());
    either->Add(messagePanel_, wxSizerFlags(1).Expand());
    SetSizer(either);
}

void wgRIXView::Update(const WGuide& guide) {
    const ErrorSetAside earlier;
    // The old data goes before sampling starts, so a failed sampling leaves a chart without data
    // and the size handler above has nothing to plot.
    chart_->Unalloc();
    chart_->Clear();
    std::optional<wgRixPicture> picture = wgSampleRixPicture(guide, settings_.window);
    if (picture) {
        Plot(*picture);
    } else {
        message_->SetLabelText("ERROR: " + ToWx(ToUtf8(std::string(Trimmed(error.chars(true))))));
        message_->Wrap(GetClientSize().x);
    }
    canvas_->Show(picture.has_value());
    messagePanel_->Show(!picture);
    // The frame is laid out after the Show calls, as a sizer gives hidden windows no room. Only
    // then does the message panel have its final size, in which its own layout can centre the new
    // text.
    Layout();
    messagePanel_->Layout();
    canvas_->Refresh();
}

void wgRIXView::Plot(wgRixPicture& picture) {
    const wgGrid& grid = picture.grid;
    std::vector<float*> columns;
    // The grid counts segments, so there is one more column than nx: nx = 2 gives columns 0, 1 and
    // 2. SetData gets the same inclusive bounds.
    for (int i = 0; i <= grid.nx; ++i) columns.push_back(picture.values[i]);

    chart_->SetData(columns.data(), 0, grid.nx, 0, grid.ny);
    chart_->SetXData(static_cast<float>(grid.xmin), static_cast<float>(grid.xmax), "x axis/\\mm");
    chart_->SetYData(static_cast<float>(grid.ymin), static_cast<float>(grid.ymax), "y axis/\\mm");
    chart_->SetZTitle(settings_.window.ShowsLoss() ? "loss (1/cm)" : "ref. index");
    chart_->CmPlot(1, kvzPlotAsConfigured, true);
}
