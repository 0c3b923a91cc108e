#include "editor/frame/ktprintout.h"

#include <wx/module.h>
#include <wx/msgdlg.h>
#include <wx/printdlg.h>

#include "common/numbers/ktnumeric.h"
#include "ui/printing/printerdrawing.h"
#include "ui/toolkit/windowowner.h"

namespace {

constexpr const char* kPrintoutTitle = "KT Printout";
constexpr double kMarginInInches = 20 / 25.4;

/// The record is the toolkit's, and must go before that does.
class PageSetup : public wxModule {
public:
    static wxPrintData& Get() { return data_ ? *data_ : data_.emplace(); }

private:
    bool OnInit() override { return true; }
    void OnExit() override { data_.reset(); }

    static inline std::optional<wxPrintData> data_;

    wxDECLARE_DYNAMIC_CLASS(PageSetup);
};

wxIMPLEMENT_DYNAMIC_CLASS(PageSetup, wxModule);

void ReportProblem(const wxString& doing, const wxString& title) {
    wxMessageBox("There was a problem " + doing + "\nPlease check that your current printer is correctly configured",
                 title, wxOK | wxCENTRE);
}

}  // namespace

void ktPrintout::GetPageInfo(int* minPage, int* maxPage, int* firstPage, int* lastPage) {
    *minPage = *maxPage = *firstPage = *lastPage = 1;
}

bool ktPrintout::OnPrintPage(int) {
    wxDC* dc = GetDC();
    if (!dc || !canvas_) return false;

    wxSize perInch;
    IsPreview() ? GetPPIScreen(&perInch.x, &perInch.y) : GetPPIPrinter(&perInch.x, &perInch.y);
    const wxRect inside = wxRect(dc->GetSize())
                              .Deflate(ktRoundDoubleToNearestInt(perInch.x * kMarginInInches),
                                       ktRoundDoubleToNearestInt(perInch.y * kMarginInInches));
    const wxSize view = canvas_->GetClientSize();
    if (inside.IsEmpty() || view.x <= 0 || view.y <= 0) return true;

    // In inches, since a printer's pixels need not be square.
    const double inchesPerPixel =
        std::min(1.0 * inside.width / perInch.x / view.x, 1.0 * inside.height / perInch.y / view.y);
    const wxSize size(ktRoundDoubleToNearestInt(view.x * inchesPerPixel * perInch.x),
                      ktRoundDoubleToNearestInt(view.y * inchesPerPixel * perInch.y));
    const wxRect target = wxRect(inside.GetTopLeft(), size).CentreIn(inside, wxHORIZONTAL);
    ktDrawOnPage(*dc, [&](wxDC& page) {
        canvas_->DoPaint(&page, {target.x, target.y, target.x + target.width, target.y + target.height}, true, true,
                         true);
    });
    return true;
}

void ktPrintCanvas(wxWindow& parent, uiCanvas& canvas) {
    wxPrintDialogData choices(PageSetup::Get());
    wxPrinter printer(&choices);
    ktPrintout printout(kPrintoutTitle, canvas);
    if (!printer.Print(&parent, &printout, true) && wxPrinter::GetLastError() == wxPRINTER_ERROR)
        ReportProblem("printing", "Print");
}

void ktPreviewCanvas(wxWindow& parent, uiCanvas& canvas) {
    wxPrintDialogData choices(PageSetup::Get());
    auto preview = std::make_unique<wxPrintPreview>(new ktPrintout(kPrintoutTitle, canvas),
                                                    new ktPrintout(kPrintoutTitle, canvas), &choices);
    if (!preview->IsOk()) return ReportProblem("previewing", "Print Preview");

    preview->SetZoom(100);
    auto* frame = new wxPreviewFrame(preview.release(), &parent, "Print Preview", {100, 100},
                                     parent.FromDIP(wxSize(600, 650)), ktFrameStyle(&parent));
    frame->Centre();
    frame->InitializeWithModality(wxPreviewFrame_NonModal);
    frame->Show();
}

void ktEditPageSetup(wxWindow& parent) {
    wxPageSetupDialogData choices(PageSetup::Get());
    wxPageSetupDialog dialog(&parent, &choices);
    dialog.ShowModal();
    PageSetup::Get() = dialog.GetPageSetupDialogData().GetPrintData();
}
