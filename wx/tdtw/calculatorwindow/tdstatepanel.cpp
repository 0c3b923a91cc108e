#include "wx/tdtw/calculatorwindow/tdstatepanel.h"

#include "circuit/document/vqdevice.h"
#include "common/files/ktpaths.h"
#include "common/process/ktrun.h"
#include "ui/toolkit/savedialog.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/calculatorwindow/tdframe.h"
#include "wx/tdtw/calculatorwindow/tdpanel.h"
#include "wx/tdtw/device/cldevice.h"

namespace {

/// Where a relative name of a state file counts from; empty for a project without a file.
KTString ProjectFolder(const TDFrame& frame) {
    return sPathOnly(frame.GetDevice()->GetProjectFileName());
}

std::optional<KTString> AskStateFile(TDFrame& frame, const char* title, bool askBeforeOverwriting) {
    const KTString name = sFileNameOnly(frame.GetCalculator()->settings.inistatefile);
    const auto answer = ktAskSaveFile(&frame, {.title = title,
                                               .folder = ToWx(ProjectFolder(frame).Str()),
                                               .name = ToWx(name.Str()),
                                               .wildcard = "State files (*.sta)|*.sta",
                                               .extension = "sta",
                                               .askBeforeOverwriting = askBeforeOverwriting});
    if (!answer || !frame.GetDevice()) return {};
    return KTString(FromWx(answer->path));
}

bool CheckHasState(const TDCalculator& calculator) {
    if (!calculator.GetEngineDevice() || !calculator.GetEngineDevice()->curState.valid)
        error.set("There is no state to save. Please start a run first.\n");
    return !error;
}

}  // namespace

TDStatePanel::TDStatePanel(wxWindow* parent, TDFrame& frame) : DPanel(parent, "IDD_DEVSTATE"), frame_(frame) {
    TDist& settings = frame.GetCalculator()->settings;
    DConnect(settings.inistatetype, "IDC_INITYPE");
    DConnect(settings.inistatefile, "IDC_INISTATEFILE");
    DConnect(settings.nxtransparency, "IDC_NXT", "%.6g");
    DConnect(settings.carrieraccelfactor, "IDC_CARRIERACCELCHOICE");
    DConnect(settings.lambdacentre, "IDC_LAMBDA0", "%.6g");
    DConnect(settings.enoptonoise, "IDC_OPTO_NOISE");
    DConnect(settings.ennenoise, "IDC_NE_NOISE");
    DConnect(settings.enelecnoise, "IDC_ELEC_NOISE");
    DConnect(settings.attemptMergeActLayers, "IDC_MERGE_ACTLAYERS");
    DConnect(settings.randseed, "IDC_RANDSEED");
}

void TDStatePanel::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (running || !frame_.GetDevice()) return;
    if (name == "IDC_SAVESTATE")
        SaveState();
    else if (name == "IDC_BROWSEINI")
        BrowseForState();
    else
        DPanel::OnCommand(control, name, event);
    error.display();
}

void TDStatePanel::EnableSettings(bool enable) {
    for (const char* control :
         {"IDC_INITYPE", "IDC_NXT", "IDC_INISTATEFILE", "IDC_BROWSEINI", "IDC_LAMBDA0", "IDC_CARRIERACCELCHOICE",
          "IDC_MERGE_ACTLAYERS", "IDC_OPTO_NOISE", "IDC_NE_NOISE", "IDC_ELEC_NOISE", "IDC_RANDSEED"})
        FindChild(control)->Enable(enable);
}

void TDStatePanel::SaveState() {
    frame_.GetRunPanel().GetData();
    if (!CheckHasState(*frame_.GetCalculator())) return;
    const std::optional<KTString> path = AskStateFile(frame_, "Save state file", true);
    if (path && CheckHasState(*frame_.GetCalculator())) frame_.GetCalculator()->SaveDeviceState(*path);
}

void TDStatePanel::BrowseForState() {
    frame_.GetRunPanel().GetData();
    const std::optional<KTString> path = AskStateFile(frame_, "Select state file", false);
    if (!path) return;
    SetDlgItemText("IDC_INISTATEFILE", sPathOnly(*path) == ProjectFolder(frame_) ? sFileNameOnly(*path) : *path);
    frame_.GetRunPanel().GetData();
}
