#include "wx/wglib/generalwindows/rixprofilepanel.h"

#include <wx/filedlg.h>
#include <wx/sizer.h>

#include "common/files/textblock.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/textedframe.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/modewindows/wgdialog.h"
#include "wx/wglib/shapes/mwguide.h"
#include "wx/wglib/shapes/rixprofile.h"

namespace {

/// The grading functions along an axis whose ends have these names.
std::vector<std::string> FunctionNames(const std::string& low, const std::string& high, const char* last) {
    return {"Flat",
            "Lin (" + low + ")",
            "Lin (" + high + ")",
            "Gauss (" + low + ")",
            "Gauss (CTR)",
            "Gauss (" + high + ")",
            "Double Erf. (" + low + ")",
            "Double Erf. (CTR)",
            "Double Erf. (" + high + ")",
            "Parabolic (Down)",
            last};
}

constexpr int kFirstGauss = 3, kFirstDoubleErf = 6, kCentredDoubleErf = 7, kLastDoubleErf = 8, kUpperGauss = 5;
constexpr int kCircularGauss = 1;

/// An increment of index or composition, with its grading.
class TranspModePanel : public WGPanel {
public:
    TranspModePanel(wxWindow* parent, MWGShape& shape, ktNameSpace* nameSpace);

    void SetupWindow() override {
        for (WGPanel* page : gradingPages_) page->SetupWindow();
        WGPanel::SetupWindow();
    }
    void SetData() override;
    void GetData() override;
    bool CheckEntries() override { return WGPanel::CheckEntries() && gradingPages_[GetProfileType()]->CheckEntries(); }
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

private:
    int GetProfileType() const { return std::max(0, GetSelectedItem(*FindChild("IDC_PROFILETYPE"))); }
    bool IsAnisotropic() const { return GetSelectedItem(*FindChild("IDC_RIXTYPE")) == 1; }
    void ConnectGradings();
    void ShowFieldsInUse();
    void EditTensors();

    MWGShape& shape_;
    /// By profile type. The shape keeps all three in the same fields, and only the chosen one is stored.
    std::array<wgGrading, 3> gradings_;
    std::array<WGPanel*, 3> gradingPages_;
};

TranspModePanel::TranspModePanel(wxWindow* parent, MWGShape& shape, ktNameSpace* nameSpace)
    : WGPanel(parent, "IDP_MWGTRANSPPARMS", nameSpace), shape_(shape) {
    DConnect(shape.nr, "IDC_DNR");
    DConnect(shape.alphaCM, "IDC_DALPHA");
    DConnect(shape.mx, "IDC_DMX");
    wxWindow& place = *FindChild("IDC_PANELPOSITION");
    for (int type = 0; const char* layout : {"IDP_MWGRECTTYPEPARS", "IDP_MWGCIRCTYPEPARS", "IDP_MWGDIFFUSETYPEPARS"})
        gradingPages_[type++] = new WGPanel(place.GetParent(), layout, nameSpace);
    ConnectGradings();
    wgStackPanels({gradingPages_[0], gradingPages_[1], gradingPages_[2]}, place);
}

void TranspModePanel::ConnectGradings() {
    constexpr char kFormat[] = "%.14g";
    auto& [rectangular, circular, diffuse] = gradings_;
    auto& [rectangularPage, circularPage, diffusePage] = gradingPages_;
    rectangularPage->DConnect(rectangular.hfunctype, "IDC_HFUNC", FunctionNames("LHS", "RHS", "Parbolic (Up)"));
    rectangularPage->DConnect(rectangular.vfunctype, "IDC_VFUNC", FunctionNames("BOT", "TOP", "Parabolic (Up)"));
    rectangularPage->DConnect(rectangular.hsigma, "IDC_HSIGMA", kFormat);
    rectangularPage->DConnect(rectangular.vsigma, "IDC_VSIGMA", kFormat);
    rectangularPage->DConnect(rectangular.hseparation, "IDC_HSEPARATION", kFormat);
    rectangularPage->DConnect(rectangular.vseparation, "IDC_VSEPARATION", kFormat);
    circularPage->DConnect(circular.hfunctype, "IDC_CFUNC");
    circularPage->DConnect(circular.hsigma, "IDC_CSIGMA", kFormat);
    diffusePage->DConnect(diffuse.vsigma, "IDC_DFSW", kFormat);
    diffusePage->DConnect(diffuse.hsigma, "IDC_DFSLH", kFormat);
    diffusePage->DConnect(diffuse.hseparation, "IDC_DFSLV", kFormat);
}

void TranspModePanel::SetData() {
    gradings_ = {{{.profiletype = wgGrading::kRectangular, .hfunctype = kCentredDoubleErf, .vfunctype = kUpperGauss},
                  {.profiletype = wgGrading::kCircular, .hfunctype = kCircularGauss},
                  {.profiletype = wgGrading::kDiffuse}}};
    const int type = std::clamp<int>(shape_.profiletype, wgGrading::kRectangular, wgGrading::kDiffuse);
    gradings_[type] = shape_;
    SelectItem(*FindChild("IDC_PROFILETYPE"), type);
    SelectItem(*FindChild("IDC_RIXTYPE"), shape_.IsIsotropic() ? 0 : 1);
    for (WGPanel* page : gradingPages_) page->SetData();
    WGPanel::SetData();
    ShowFieldsInUse();
}

void TranspModePanel::GetData() {
    WGPanel::GetData();
    if (shape_.transparencymode == MWGShape::kIncrementalIndex && !IsAnisotropic() && !shape_.IsIsotropic()) {
        shape_.nr = ktParameter<double>(shape_.nr.xx);
        shape_.alphaCM = ktParameter<double>(shape_.alphaCM.xx);
    }
    gradingPages_[GetProfileType()]->GetData();
    static_cast<wgGrading&>(shape_) = gradings_[GetProfileType()];
}

void TranspModePanel::ShowFieldsInUse() {
    const bool ofIndex = shape_.transparencymode == MWGShape::kIncrementalIndex;
    FindChild("IDC_RIXTYPE")->Enable(ofIndex);
    FindChild("IDC_DNR")->Enable(ofIndex && !IsAnisotropic());
    FindChild("IDC_DALPHA")->Enable(ofIndex && !IsAnisotropic());
    FindChild("IDC_ANISOTROPIC")->Enable(ofIndex && IsAnisotropic());
    FindChild("IDC_DMX")->Enable(!ofIndex);

    const WGPanel& rectangular = *gradingPages_[wgGrading::kRectangular];
    for (const std::string axis : {"IDC_H", "IDC_V"}) {
        const int function = GetSelectedItem(*rectangular.FindChild(axis + "FUNC"));
        rectangular.FindChild(axis + "SIGMA")->Enable(function >= kFirstGauss && function <= kLastDoubleErf);
        rectangular.FindChild(axis + "SEPARATION")->Enable(function >= kFirstDoubleErf && function <= kLastDoubleErf);
    }
    const WGPanel& circular = *gradingPages_[wgGrading::kCircular];
    circular.FindChild("IDC_CSIGMA")->Enable(GetSelectedItem(*circular.FindChild("IDC_CFUNC")) == kCircularGauss);

    for (WGPanel* page : gradingPages_) page->Show(page == gradingPages_[GetProfileType()]);
    ktGrowToFit(*gradingPages_[GetProfileType()]);
}

void TranspModePanel::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name == "IDC_ANISOTROPIC")
        EditTensors();
    else if (event.GetEventType() == wxEVT_CHOICE)
        ShowFieldsInUse();
    else
        WGPanel::OnCommand(control, name, event);
}

void TranspModePanel::EditTensors() {
    WGPanel::GetData();
    wgEditTensors(this, shape_.nr, shape_.alphaCM, GetNameSpace());
    WGPanel::SetData();
}

/// A profile as text. OK reads it, and the dialog stays while that fails.
class RixProfileEditor : public DDialog {
public:
    RixProfileEditor(wxWindow* parent, RixProfile& profile)
        : DDialog(parent, "IDD_RIXPROFILEEDIT"), profile_(profile), text_(new TextEdCtrl(this)) {
        wxWindow& place = *FindChild("IDC_PANELPOSITION");
        text_->SetMinSize(place.GetMinSize());
        wgPlacePanel(*text_, place);
        TextBlock block;
        profile.WriteTB(block);
        text_->Load(ToWx(block.Text()));
    }

    bool CheckEntries() override {
        RixProfile read;
        TextBlock block;
        if (!block.LoadBlock(FromWx(text_->GetValue()).c_str()) || !read.ReadTB(block) || error) {
            if (!error) error.set("The text is no index profile.\n");
            return !error.display();
        }
        read.name = profile_.name;
        profile_ = read;
        return true;
    }

private:
    RixProfile& profile_;
    TextEdCtrl* text_;
};

class RixImportPanel : public WGPanel {
public:
    RixImportPanel(wxWindow* parent, RixProfilePanel& owner, MWGuide& guide, MWGShape& shape)
        : WGPanel(parent, "IDP_RIXIMPORT", nullptr), owner_(owner), guide_(guide), shape_(shape) {
        DConnect(shape.importFile, "IDC_FILENAME");
        for (const char* control : {"IDC_FILENAME", "IDC_BROWSE", "IDC_CREATEINPROJECT"})
            DConnectEnable(shape.fileImport, control);
    }

    void SetData() override {
        SetDlgItemText("IDC_PROFILESOURCE", shape_.fileImport ? "File" : "Project");
        WGPanel::SetData();
    }

    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override {
        if (event.GetEventType() != wxEVT_BUTTON) return WGPanel::OnCommand(control, name, event);
        GetData();
        if (name == "IDC_CREATEINPROJECT") guide_.CreateRixProfile(shape_);
        if (name == "IDC_BROWSE") Browse();
        if (name == "IDC_EDIT") Edit();
        SetData();
    }

private:
    void Browse() {
        const wxString file = wxFileSelector("Select a file name", {}, {}, "txt", "*.txt", wxFD_OPEN, this);
        if (!file.empty()) shape_.importFile = FromWx(file);
    }

    void Edit() {
        if (shape_.fileImport || !shape_.profile) {
            return warnfn(
                "Only a profile in the project can be edited here. A profile from a file is read anew "
                "from that file: edit it there, or choose \"Create in project\".");
        }
        RixProfile& profile = *shape_.profile;
        if (RixProfileEditor(this, profile).DoExecute() == kDialogOk && profile.width > 0 && profile.height > 0)
            owner_.onProfileSize(profile.width, profile.height);
    }

    RixProfilePanel& owner_;
    MWGuide& guide_;
    MWGShape& shape_;
};

}  // namespace

RixProfilePanel::RixProfilePanel(wxWindow* parent, MWGuide& guide, MWGShape& shape)
    : WGPanel(parent, "IDP_MWGRIXPROFILEPARS", guide.GetNameSpace()),
      shape_(shape),
      regionPage_(new WGRegionPanel(this, &shape, guide.materbase, guide.evlist->svp.lambda, GetNameSpace())),
      incrementPage_(new TranspModePanel(this, shape, GetNameSpace())),
      importPage_(new RixImportPanel(this, *this, guide, shape)) {
    wgStackPanels({regionPage_, incrementPage_, importPage_}, *FindChild("IDC_PANELPOSITION"));
    SetTemperature(guide.temp);
}

DPanel& RixProfilePanel::GetPage() const {
    return shape_.UsesProfile() ? *importPage_ : shape_.IsGraded() ? *incrementPage_ : *regionPage_;
}

void RixProfilePanel::SetupWindow() {
    for (DPanel* page : GetPages()) page->SetupWindow();
    WGPanel::SetupWindow();
}

void RixProfilePanel::SetData() {
    SelectItem(*FindChild("IDC_TRANSPARENCYMODE"), shape_.transparencymode);
    for (DPanel* page : GetPages()) page->Show(page == &GetPage());
    GetPage().SetData();
    ktGrowToFit(GetPage());
}

void RixProfilePanel::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name != "IDC_TRANSPARENCYMODE") return WGPanel::OnCommand(control, name, event);
    if (!CheckEntries()) {
        SelectItem(control, shape_.transparencymode);
        return;
    }
    GetData();
    shape_.transparencymode = GetSelectedItem(control);
    if (!shape_.UsesProfile()) shape_.SetRixProfile(nullptr, false);
    SetData();
}
