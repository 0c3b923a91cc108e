/*
 * Edits a fibre in a dialog that works on a copy, so that the original stays as it is unless the
 * user presses OK. After OK, wgEditFibre has FinishFibre write in what the controls keep outside
 * the copy, the wall's place in the choice and the Gaussian radius, and then copies all back.
 * Changing the subtype and importing a profile follow one path: StoreEntries takes in what has
 * been typed, the copy is changed, and SetData loads the controls again.
 */
#include "wx/wglib/fibrewindows/fwgeditdlg.h"

#include <wx/filedlg.h>

#include "common/errors/kterror.h"
#include "common/geometry/calcdiagnostics.h"
#include "ui/dialogs/diagnosticsdialog.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/fibrewindows/fibrelayers.h"
#include "wx/wglib/guides/wgclipboard.h"
#include "wx/wglib/panels/wgpanels.h"

namespace {

/// In the order of the choice.
constexpr int kWallTypes[] = {wgBCpars::kMetal, wgBCpars::kMagWall, wgBCpars::kTransparent};

/// The first for a type that has no label.
int PositionOfWall(int type) {
    // The distance from the array's start is the position in the choice, so kMagWall gives 1.
    const int* found = std::ranges::find(kWallTypes, type);
    return found == std::end(kWallTypes) ? 0 : static_cast<int>(found - kWallTypes);
}

class FWGEditDlg : public wgLayerEditorDlg {
public:
    FWGEditDlg(wxWindow* parent, FWGuide& workingCopy, const wgMaterialContext& materials);

    void SetupWindow() override;
    void SetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;
    void OnInsertNewElt(int row, const KTString&) override { InsertLayer(row, selection_); }

    /// After OK.
    void FinishFibre();

private:
    double GetTotalSize() const override {
        return fibre_.subtype == FWGuide::kGaussian ? gaussRadius_ : fibre_.GetOuterRadius();
    }
    bool StoreEntries();
    void UpdateControls();
    void ChangeSubtype();
    void Browse();
    void ImportRixProfile();

    // The working copy, which must outlive the dialog; wgEditFibre declares it first, so it is
    // destroyed last.
    FWGuide& fibre_;
    wgFibreLayerEditor layerEditor_;
    int wallPosition_;
    double gaussRadius_;
    KTString rixFile_ = "";
    bool isIncremental_ = false;
};

FWGEditDlg::FWGEditDlg(wxWindow* parent, FWGuide& workingCopy, const wgMaterialContext& materials)
    : wgLayerEditorDlg(parent, {"IDD_EDITFWG", "IDC_WPOSN", RowOrder::kFirstLayerFirst}, workingCopy.layers,
                       workingCopy.temp, materials, workingCopy.GetNameSpace()),
      fibre_(workingCopy),
      layerEditor_(workingCopy),
      wallPosition_(PositionOfWall(workingCopy.bc.type)),
      gaussRadius_(workingCopy.GetOuterRadius()) {
    // wallPosition_ is an index into these labels and into kWallTypes, so both lists must keep the
    // same order.
    DConnect(wallPosition_, "IDC_BC1", {"Electric wall", "Magnetic wall", "Transparent"});
    DConnect(fibre_.bc.pml, "IDC_RPMLPAR");
    DConnect(fibre_.spline_nseg, "IDC_SPLINENSEG");
    DConnect(fibre_.gaus_sigma, "IDC_GSIGMA");
    DConnect(fibre_.gaus_neff, "IDC_GNEFF");
    DConnect(gaussRadius_, "IDC_GRADIUS", "%.14g");
    DConnect(rixFile_, "IDC_RIXFILE");
    DConnect(isIncremental_, "IDC_ISINCREMENTAL");
    DConnect(fibre_.rixbase, "IDC_RIXBASE");

    // Only a slab's layers can name a grating.
    for (const char* control : {"IDC_FLAGS", "IDC_FLAGSLABEL"}) sizePanel_->FindChild(control)->Hide();
}

void FWGEditDlg::SetupWindow() {
    wgLayerEditorDlg::SetupWindow();
    UpdateControls();
}

void FWGEditDlg::SetData() {
    wgLayerEditorDlg::SetData();
    UpdateControls();
}

void FWGEditDlg::UpdateControls() {
    const bool isGaussian = fibre_.subtype == FWGuide::kGaussian, isSpline = fibre_.subtype == FWGuide::kSpline;
    const auto enable = [this](bool on, std::initializer_list<const char*> controls) {
        for (const char* control : controls) FindChild(control)->Enable(on);
    };
    enable(isGaussian, {"IDC_GRADIUS", "IDC_GNEFF", "IDC_GSIGMA"});
    enable(!isGaussian, {"IDC_DATALIST", "IDC_CUT", "IDC_COPY", "IDC_PASTE", "IDC_NEW", "IDC_DELETE", "IDC_BC1",
                         "IDC_RIXFILE", "IDC_BROWSE", "IDC_ISINCREMENTAL", "IDC_LOAD"});
    // Asks the box itself, not isIncremental_: a click on it leads here without GetData, so the
    // member may still hold the old state.
    enable(!isGaussian && IsDlgButtonChecked("IDC_ISINCREMENTAL"), {"IDC_RIXBASE"});
    enable(isSpline, {"IDC_SPLINENSEG"});

    CheckRadioButton("IDC_SUBTYPE", fibre_.subtype);
    SetDlgItemText("IDC_LAYERLISTLABEL", isSpline ? "Spline Points (from centre)" : "Layers (from centre)");
    regionPanel_->ShowCornerPoint(isSpline);
    if (isGaussian) {
        sizePanel_->Hide();
        regionPanel_->Hide();
    }
    ShowTotalSize();
}

// With no layers, OK is not passed on to the base, and a message goes into error instead. The
// display at the end shows it, as it does whatever the other branches leave pending.
void FWGEditDlg::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name == "IDC_SUBTYPE")
        ChangeSubtype();
    else if (name == "IDC_ISINCREMENTAL")
        UpdateControls();
    else if (name == "IDC_BROWSE")
        Browse();
    else if (name == "IDC_LOAD")
        ImportRixProfile();
    else if (name == "IDOK" && fibre_.layers.empty())
        error.set("Silly! fibre should have at least one layer.");
    else
        wgLayerEditorDlg::OnCommand(control, name, event);
    error.display();
}

// True when the typed values have reached the copy and no error is pending. The check comes first,
// so that GetData does not run on entries that it refuses.
bool FWGEditDlg::StoreEntries() {
    if (!CheckEntries()) return false;
    GetData();
    return !error;
}

void FWGEditDlg::ChangeSubtype() {
    const int subtype = GetRadioButtonSel("IDC_SUBTYPE");
    // The unchanged choice is tested first, so it needs no valid entries. Both reasons to stop end
    // in UpdateControls, which sets the buttons back to the stored subtype.
    if (subtype == fibre_.subtype || !StoreEntries()) return UpdateControls();
    fibre_.subtype = subtype;
    layerEditor_.FollowSubtype();
    SetData();
}

void FWGEditDlg::Browse() {
    wxFileDialog chooser(this, "Select a file name", {}, {}, "*.txt", wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    // Only the field is filled here; the name reaches rixFile_ when ImportRixProfile stores the
    // entries.
    if (chooser.ShowModal() == wxID_OK) SetDlgItemText("IDC_RIXFILE", FromWx(chooser.GetPath()).c_str());
}

void FWGEditDlg::ImportRixProfile() {
    if (!StoreEntries()) return;
    calcDiagnostics.reset();  // of what calculations have left there
    // Rows count from 1. With three layers and row 2 selected the import gets 2; with no valid
    // selection it gets 3, the last row.
    const bool isRowSelected = GetListSelection() >= 1 && GetListSelection() <= OnGetNumElts();
    layerEditor_.Import(wgReadRixProfile(rixFile_), isRowSelected ? GetListSelection() : OnGetNumElts());
    error.display();
    SetData();
    if (!isRowSelected) SetListSelection(1);
    DisplayCalcDiagnostics(this);
}

void FWGEditDlg::FinishFibre() {
    fibre_.bc.type = kWallTypes[wallPosition_];
    if (fibre_.subtype != FWGuide::kGaussian) return;
    // Relies on there being a layer, which OnCommand ensures by refusing OK for an empty list.
    wgLayer& core = fibre_.layers[1];
    if (core.size != gaussRadius_) core.size = gaussRadius_;  // else it keeps its expression
    core.nr.xx = fibre_.gaus_neff;
}

}  // namespace

bool wgEditFibre(wxWindow* parent, FWGuide& fibre, const wgMaterialContext& materials) {
    // The fibre may be deleted while the dialog is open. The watcher tells, and it is asked before
    // the fibre is written to.
    const wgWatchedObject original(&fibre);
    const auto copy = wgRef<FWGuide>::New();
    copy->CopyFrom(fibre, nullptr, fibre.GetNameSpace());
    FWGEditDlg dialog(parent, *copy, materials);
    if (dialog.DoExecute() != kDialogOk || error || !original.get()) return false;

    dialog.FinishFibre();
    fibre.CopyFrom(*copy);
    wgAnnounceChange(fibre);
    return true;
}
