#include "wx/wglib/modewindows/inspectdlg.h"

#include <wx/textctrl.h>

#include <cmath>

#include "common/process/ktrun.h"
#include "common/text/numbertext.h"
#include "ui/application/warningskept.h"
#include "ui/dialogs/controls.h"
#include "ui/mainwindow/exportfile.h"
#include "ui/toolkit/savedialog.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/modewindows/modecollapse.h"
#include "wx/wglib/modewindows/wgmodefindersettings.h"
#include "wx/wglib/plots/fieldcodes.h"

namespace {

constexpr double kMicronsPerCentimetre = 1e4;
/// 700 MB of field values.
constexpr double kMostNodes = 25e6;

struct ValueField {
    const char* control;
    double wgModeData::*value;
    int flag;  ///< of wgModeData::flags, once it is computed
    double scale = 1;
};

constexpr ValueField kValueFields[] = {
    {"IDC_OVALPHA", &wgModeData::alpha, wgModeData::kAttenuation, kMicronsPerCentimetre},
    {"IDC_SIDEPLOSS", &wgModeData::sideploss, wgModeData::kSidePowerLoss, kMicronsPerCentimetre},
    {"IDC_CONFAC", &wgModeData::gammaE, 0x08},
    {"IDC_CONFACV", &wgModeData::gammaEy, 0x10},
    {"IDC_FILLFAC", &wgModeData::fillFac, 0x20},
    {"IDC_DISPERSION", &wgModeData::dispersion, wgModeData::kGroupIndex},
    {"IDC_GPINDEX", &wgModeData::neffg, wgModeData::kGroupIndex},
    {"IDC_EFFCAREA", &wgModeData::a_eff, 0x80},
};

KTString ComplexText(std::complex<double> value) {
    value = wgWithoutRounding(value);
    return ktFormat("(%.10g , %.8g)", value.real(), value.imag());
}

/// Remembers the answer for the next time.
bool AskModeFile(wxWindow* parent, const wxString& extension, wxString& path) {
    const std::optional<ktSaveFileAnswer> answer = ktAskSaveFile(parent, {.title = "Enter a filename",
                                                                          .folder = wxPathOnly(path),
                                                                          .name = wxFileNameFromPath(path),
                                                                          .wildcard = "*." + extension,
                                                                          .extension = extension});
    if (answer) path = answer->path;
    return answer.has_value();
}

struct CollapseRequest {
    KTString fileName = "collapse.out";
    int acrossX = 0;
    int weight = kPowerOfLine;
};

std::optional<CollapseRequest> AskCollapse(wxWindow* parent) {
    static CollapseRequest last;
    CollapseRequest request = last;
    DDialog dialog(parent, "IDD_COLLAPSEWG");
    dialog.DConnect(request.fileName, "IDC_FILENAME");
    dialog.DConnect(request.acrossX, "IDC_DIRECTION");
    dialog.DConnect(request.weight, "IDC_COLLAPSEMODE");
    if (dialog.DoExecute() != kDialogOk) return std::nullopt;
    last = request;
    const std::optional<KTString> path = ktAskExportPath(*parent, request.fileName);
    if (!path) return std::nullopt;
    request.fileName = *path;
    return request;
}

}  // namespace

InspectDlg::InspectDlg(wxWindow* parent, wgModeFinderSettings* settings, const wgEval& mode)
    : wgModeDialog(parent, "IDD_RINSPECT", nullptr),
      settings_(*settings),
      mode_(mode),
      engine_(mode.GetEngine()),
      guide_(engine_ ? engine_->guide : nullptr) {
    mode_.profile.UseEngine(engine_);
    mode_.modedata.flags = 0;  // they may stem from other losses, or another grid
    settings_.grid.nx = mode_.profile.nx;
    settings_.grid.ny = mode_.profile.ny;
    int part;
    wgDecodeFieldCode(settings_.fieldCode, selectedField_, part);

    DConnectLimit(settings_.xminText, "IDC_XMIN");
    DConnectLimit(settings_.xmaxText, "IDC_XMAX");
    DConnectLimit(settings_.yminText, "IDC_YMIN");
    DConnectLimit(settings_.ymaxText, "IDC_YMAX");
    DConnect(settings_.grid.nx, "IDC_NXGRID");
    DConnect(settings_.grid.ny, "IDC_NYGRID");
    DConnect(settings_.numberFormat, "IDC_FMTSTRING");
    DConnect(selectedField_, "IDC_SELFIELD");
    DConnect(plotLife_, "IDC_PLOTLIFE");

    OnControlAfterReading("IDC_CONFIG2D", [this] { ConfigurePlot2D(); });
    OnControlAfterReading("IDC_PLOT2D", [this] { Plot2D(); });
    OnControlAfterReading("IDC_PLOT3D", [this] { Plot3D(); });
    OnControlAfterReading("IDC_PLOTSEC", [this] { PlotSections(); });
    OnControlAfterReading("IDC_BMF", [this] {
        if (static wxString path; AskModeFile(this, "bmf", path)) ExportBMF(FromWx(path).c_str());
    });
    OnControlAfterReading("IDC_AMF", [this] {
        if (static wxString path; AskModeFile(this, "amf", path)) ExportAMF(FromWx(path).c_str());
    });
    OnControlAfterReading("IDC_CALCOVERLAPS", [this] { CalcModeData(); });
    OnControlAfterReading("IDC_CALCDISPERSION", [this] { CalcDispersion(); });
    OnControlAfterReading("IDC_COLLAPSEWG", [this] { Collapse(); });

    for (const char* name : {"IDC_NEFF", "IDC_BETA", "IDC_EVALPHA", "IDC_TEFRAC"})
        FindChild(name)->SetBackgroundColour(ktReadOnlyFieldColour());
    for (const ValueField& field : kValueFields) FindChild(field.control)->SetBackgroundColour(ktReadOnlyFieldColour());

    const wgGrid whole = GetWholeWindow(1, 1);
    for (const auto& [control, limit] : {std::pair("IDC_XMIN", whole.xmin),
                                         {"IDC_XMAX", whole.xmax},
                                         {"IDC_YMIN", whole.ymin},
                                         {"IDC_YMAX", whole.ymax}})
        DDTrapClass<wxTextCtrl>(*FindChild(control)).SetHint(ToWx(ktFormat("%.7g", limit)));
}

int InspectDlg::GetShownCode() const {
    return settings_.fieldCode;
}

// The controls

void InspectDlg::SetData() {
    ShowValues();
    wgModeDialog::SetData();
}

void InspectDlg::ShowValues() {
    const bool hasWavelength = mode_.svp.lambda > 0;
    SetDlgItemText("IDC_BETA", ComplexText(hasWavelength ? mode_.getBeta() : 0));
    SetDlgItemText("IDC_NEFF", ComplexText(hasWavelength ? mode_.getBeta() / mode_.ko() : 0));

    const wgModeData& data = mode_.modedata;
    SetDlgItemText("IDC_TEFRAC", wgFormatValue(data.tefrac, "%.7g%%"));
    const int known = data.flags & ~(mode_.svp.IsComplex() ? wgModeData::kSidePowerLoss : 0);
    for (const ValueField& field : kValueFields)
        SetDlgItemText(field.control,
                       known & field.flag ? ktFormat("%.7g", data.*field.value * field.scale) : KTString(""));
}

wgGrid InspectDlg::GetWholeWindow(int nx, int ny) const {
    wgGrid grid{nx, ny};
    if (guide_) guide_->GetSize(grid.xmax, grid.ymax);
    return grid;
}

wgGrid InspectDlg::GetTypedWindow() const {
    wgGrid grid = GetWholeWindow(GetDlgItemInt("IDC_NXGRID"), GetDlgItemInt("IDC_NYGRID"));
    for (const auto& [control, limit] : {std::pair("IDC_XMIN", &grid.xmin),
                                         {"IDC_XMAX", &grid.xmax},
                                         {"IDC_YMIN", &grid.ymin},
                                         {"IDC_YMAX", &grid.ymax}}) {
        const std::string text = GetEntryText(*FindChild(control)).value_or("");
        if (const auto number = ScanDecimal(Trimmed(text))) *limit = number->value;
    }
    return grid;
}

void InspectDlg::GetData() {
    wgModeDialog::GetData();
    const wgGrid window = GetTypedWindow();
    settings_.grid = {settings_.grid.nx, settings_.grid.ny, window.xmin, window.xmax, window.ymin, window.ymax};
    settings_.fieldCode = kwgFieldQuantities[selectedField_].code;
}

bool InspectDlg::CheckEntries() {
    constexpr char kNoGrid[] = "The grid needs at least one segment each way.";
    constexpr char kNoWindow[] = "The plot window is empty: its upper limit must lie above the lower one.";
    const double nx = TypedValue("IDC_NXGRID"), ny = TypedValue("IDC_NYGRID");
    const wgGrid window = GetTypedWindow();
    return wgModeDialog::CheckEntries() && Require(nx >= 1, "IDC_NXGRID", kNoGrid) &&
           Require(ny >= 1, "IDC_NYGRID", kNoGrid) &&
           Require((nx + 1) * (ny + 1) <= kMostNodes, "IDC_NXGRID", "The grid is too large.") &&
           Require(!guide_ || window.xmin < window.xmax, "IDC_XMAX", kNoWindow) &&
           Require(!guide_ || window.ymin < window.ymax, "IDC_YMAX", kNoWindow);
}

/// The main window's signal is out of reach meanwhile, so Close and Escape stop a calculation.
void InspectDlg::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (running && control.GetId() == wxID_CANCEL) RequestStop();
    wgModeDialog::OnCommand(control, name, event);
}

/// There is nothing to cancel: what was entered stays for the next inspector.
void InspectDlg::CloseWindow(int code) {
    if (!running) GetData();
    wgModeDialog::CloseWindow(code);
}

// Calculations

bool InspectDlg::CanCompute() {
    if (mode_.IsEmpty() || !engine_)
        error.set("Mode data not available - profile not an eigenmde");
    else if (!guide_)
        error.set("Sorry - I don't know which waveguide this profile came from");
    return !error;
}

const wgVMProfile* InspectDlg::BuildProfile(const wgGrid& grid) {
    if (!CanCompute()) return nullptr;
    if (profile_.MatchesGrid(grid, kAllFields)) return &profile_;

    const wxBusyCursor busy;
    const ktWarningsKept warnings;
    const RunSignal run;
    mode_.profile.Update();
    if (error) return nullptr;
    const wgVMProfile& whole = *mode_.getVMP();
    if (whole.MatchesGrid(grid, kAllFields)) return &whole;

    // A part of the window cannot tell the power, so the scale is that of the whole.
    profile_.Build(grid, mode_, *engine_, kAllFields);
    if (error) return nullptr;
    if (whole.appliedFactor != 0.0) profile_.Scale(1.0 / std::sqrt(whole.appliedFactor));
    return &profile_;
}

void InspectDlg::CalcModeData() {
    if (!CanCompute()) return;
    const wxBusyCursor busy;
    mode_.profile.nx = settings_.grid.nx;
    mode_.profile.ny = settings_.grid.ny;
    mode_.modedata.flags &= wgModeData::kGroupIndex;  // the grid may have changed
    mode_.modedata.Evaluate(engine_, wgModeData::kIntegrals);
    ShowValues();
}

void InspectDlg::CalcDispersion() {
    if (!CanCompute()) return;
    const wxBusyCursor busy;
    mode_.profile.nx = settings_.grid.nx;
    mode_.profile.ny = settings_.grid.ny;
    mode_.modedata.Evaluate(engine_, wgModeData::kGroupIndex);
    if (!error && !(mode_.modedata.flags & wgModeData::kGroupIndex))
        error.set("Cannot calculate dispersion for this solver\n");
    ShowValues();
}

// Files

void InspectDlg::ExportBMF(const char* path) {
    if (const wgVMProfile* profile = BuildProfile(settings_.grid)) profile->WriteBMF(path, kAllFields);
}

void InspectDlg::ExportAMF(const char* path) {
    if (const wgVMProfile* profile = BuildProfile(settings_.grid))
        profile->writeAMF(path, kAllFields, settings_.numberFormat);
}

void InspectDlg::Collapse() {
    if (!engine_) return;
    auto* rectangular = dynamic_cast<RWGuide*>(guide_);
    if (!rectangular) return error.set("Can only collapse an RWG guide");
    CalcModeData();
    const std::optional<CollapseRequest> request = error ? std::nullopt : AskCollapse(this);
    if (!request) return;

    // Over the whole guide, whatever part of it was plotted last.
    const wgVMProfile* profile = BuildProfile(GetWholeWindow(settings_.grid.nx, settings_.grid.ny));
    if (!profile) return;
    rectangular->SetWavelength(mode_.svp.lambda, rectangular->materbase);
    (request->acrossX ? wgCollapseAlongX : wgCollapseAlongY)(*rectangular, *profile, request->weight,
                                                             request->fileName);
}

// Complex modes

CInspectDlg::CInspectDlg(wxWindow* parent, wgModeFinderSettings* settings, const wgEval& mode)
    : InspectDlg(parent, settings, mode) {
    ShowControls({"IDC_COMPLEXPART", "IDC_COMPLEXPARTLABEL", "IDC_EVALPHA", "IDC_EVALPHALABEL"}, true);
    DConnect(part_, "IDC_COMPLEXPART");
    OnControl("IDC_SELFIELD", [this] { EnablePart(); });
}

void CInspectDlg::SetData() {
    SetDlgItemText("IDC_EVALPHA", ktFormat("%.7g", 2 * kMicronsPerCentimetre * GetMode().getBeta().imag()));
    InspectDlg::SetData();
    EnablePart();
}

void CInspectDlg::EnablePart() {
    const int field = std::max(GetRadioButtonSel("IDC_SELFIELD"), 0);
    EnableControls({"IDC_COMPLEXPART"}, kwgFieldQuantities[field].code != kProfilePowerFlux);
}

int CInspectDlg::GetShownCode() const {
    return InspectDlg::GetShownCode() | kwgFieldParts[part_];
}

// The summary

void ShowModeSummary(wxWindow* parent, const wgEval& mode) {
    if (mode.IsEmpty()) return;
    const wgCalcEngineInfo& engine = wgCalcEngines.GetInfo(mode.svp.solvid);
    const KTString text =
        ktFormat("  real(eval): %.8g\n  imag(eval): %.8g\ngenerated by: %s\n      lambda: %.7g\n  TEfrac (%%): %s\n",
                 mode.eval().real(), mode.eval().imag(), engine.longName, mode.svp.lambda.GetValue(),
                 wgFormatValue(mode.modedata.tefrac, "%3.0f").Chars()) +
        engine.DescribeParms(mode);

    DDialog dialog(parent, "IDD_EVVIEW");
    dialog.FindChild("IDC_GENTEXT")->SetFont(ktFixedPitchFont());
    dialog.DConnect(text.Chars(), "IDC_GENTEXT");
    dialog.DoExecute();
}
