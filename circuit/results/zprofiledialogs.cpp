#include "circuit/results/zprofiledialogs.h"

#include "circuit/results/zprofiledata.h"
#include "common/errors/kterror.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/models/modeselection.h"
#include "wx/tdtw/resultwindows/resultcharts.h"
#include "wx/tdtw/resultwindows/resultcontrols.h"
#include "wx/wglib/plots/wgwindows.h"

namespace {

constexpr char kPosition[] = "position [µm]";

/// The next dialog offers them again.
struct {
    int quantity = 0;
    KTString layerRange, lateralRange;
} activeLayerChoice;

/// Empty for several sections.
KTString NameOf(const CLDevice& device, std::span<const SelectedSection> chain) {
    return chain.size() == 1 ? device.getSec(chain.front().section)->name : KTString("");
}

}  // namespace

VqZProfileDlg::VqZProfileDlg(wxWindow* parent, const char* layout, const CLDevice& device, const KTString& subject,
                             const char* plotButton)
    : DDialog(parent, layout),
      device_(device),
      titleEnd_(subject.Empty() ? KTString("") : ": " + subject),
      plotButton_(plotButton) {
    SetTitle(GetTitle() + ToWx(titleEnd_));
    DConnect(plotLife_, "IDC_PLOTLIFE");
}

void VqZProfileDlg::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name != plotButton_)
        DDialog::OnCommand(control, name, event);
    else if (TakeEntries(*this))
        Plot();
    error.display();
}

vzChart& VqZProfileDlg::NewChart(const char* title, const std::vector<float>& positions,
                                 const std::vector<ResultCurve>& curves) {
    return NewResultChart(GetPlotParent(this, plotLife_), title + titleEnd_, {kPosition, positions}, curves);
}

void VqZProfileDlg::ShowProfile(const char* title, const ZProfileData& profile) {
    NewChart(title, profile.x, {{profile.yTitle, profile.y}}).Plot();
}

void VqZProfileDlg::ConnectMode(int& polarisation, const char* polarisationControl, int& modeNumber) {
    DConnect(polarisation, polarisationControl);
    DConnect(modeNumber, "IDC_MODEIDX");
    DConnect(
        [this](const char* control, DDialogB*, void*) {
            SetDlgItemText("IDC_MODEIDXLABEL", GetRadioButtonSel(control) == kTMLike ? "TM mode idx" : "TE mode idx");
            Layout();
        },
        polarisationControl);
}

VqALZDataDlg::VqALZDataDlg(wxWindow* parent, const CLDevice& device, std::span<const SelectedSection> chain)
    : VqZProfileDlg(parent, "IDD_ALZDATA", device, NameOf(device, chain)), chain_(chain) {
    DConnect(activeLayerChoice.quantity, "IDC_DATACHOICE");
    DConnect(activeLayerChoice.layerRange, "IDC_LAYERRANGE", FindLayerRangeFault);
    DConnect(activeLayerChoice.lateralRange, "IDC_LATRANGE", FindLateralRangeFault);
}

void VqALZDataDlg::Plot() {
    const auto& [quantity, layers, lateral] = activeLayerChoice;
    ZProfileData profile;
    if (ComputeActiveLayerZData(device_, chain_, profile, layers, lateral, static_cast<ActiveLayerQuantity>(quantity)))
        ShowProfile("Active Layer Z-Profile", profile);
}

VqModeZDataDlg::VqModeZDataDlg(wxWindow* parent, const CLDevice& device, std::span<const SelectedSection> chain)
    : VqZProfileDlg(parent, "IDD_MODEZDATA", device, NameOf(device, chain)), chain_(chain) {
    DConnect(quantity_, "IDC_PLOTTYPE");
    ConnectMode(polarisation_, "IDC_POLN", modeNumber_);
}

void VqModeZDataDlg::Plot() {
    ZProfileData profile;
    if (ComputeModeZData(device_, chain_, profile, polarisation_, modeNumber_, static_cast<ModeQuantity>(quantity_)))
        ShowProfile("Mode Data Z-Profile", profile);
}

VqModeZPowerDlg::VqModeZPowerDlg(wxWindow* parent, const CLDevice& device, std::span<const SelectedSection> chain)
    : VqZProfileDlg(parent, "IDD_MODEZPOWER", device, NameOf(device, chain), "IDOK"), chain_(chain) {
    DConnectLimit(data_.zStartText, "IDC_ZSTART");
    DConnectLimit(data_.zEndText, "IDC_ZEND");
    ConnectMode(data_.polarisation, "IDC_PLN", data_.modeNumber);
}

void VqModeZPowerDlg::Plot() {
    if (!ComputeModeZPower(data_, device_, chain_)) return;
    if (data_.z.size() < 2) return error.set("Too few points to plot!\n");
    vzChart& chart = NewChart("Mode Power Z-Profile", data_.z,
                              {{"total power [mW]", data_.totalPower},
                               {"forward power [mW]", data_.fwdPower},
                               {"backward power [mW]", data_.bwdPower}});
    chart.SetOneYScale(true);
    chart.YAxis(1).SetLabel("power [mW]");
    chart.Plot();
}

VqContactZDlg::VqContactZDlg(wxWindow* parent, const CLDevice& device, int contact)
    : VqZProfileDlg(parent, "IDD_CONTACTZDATA", device, device.contacts[contact - 1].name), contact_(contact) {
    DConnect(withVoltage_, "IDC_V");
    DConnect(withContactCurrent_, "IDC_ILONG");
    DConnect(withJunctionCurrent_, "IDC_IJUNC");
}

void VqContactZDlg::Plot() {
    if (!withVoltage_ && !withContactCurrent_ && !withJunctionCurrent_) return error.set("Nothing to plot!\n");
    ContactZData data;
    if (!ComputeContactZData(device_, contact_, data)) return;

    std::vector<ResultCurve> curves;
    if (withVoltage_) curves.push_back({"Contact Voltage [V]", data.voltage});
    if (withContactCurrent_) curves.push_back({"Contact Current [mA]", data.contactCurrent});
    if (withJunctionCurrent_) curves.push_back({"Junction Current [mA/µm]", data.junctionCurrent});
    NewChart("Contact Z-Profile", data.position, curves).Plot();
}
