#pragma once

// The dialogs that plot the state of a computed device along z. Device and chain must outlive them.

#include <span>

#include "ui/dialogs/ddialog.h"
#include "wx/tdtw/states/zprofiles.h"

class vzChart;
struct ResultCurve;
struct ZProfileData;

/// A dialog with a button that plots and a box that lets the chart outlive it.
class VqZProfileDlg : public DDialog {
public:
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

protected:
    /// `subject` names what is plotted; empty for several sections.
    VqZProfileDlg(wxWindow* parent, const char* layout, const CLDevice& device, const KTString& subject,
                  const char* plotButton = "IDC_PLOT");

    /// The controls have been read. Failures go into `error`.
    virtual void Plot() = 0;
    /// A chart in place of the one before. Its title ends with the subject.
    vzChart& NewChart(const char* title, const std::vector<float>& positions, const std::vector<ResultCurve>& curves);
    void ShowProfile(const char* title, const ZProfileData& profile);
    /// Binds the two, and keeps the label of the number in step with the polarisation.
    void ConnectMode(int& polarisation, const char* polarisationControl, int& modeNumber);

    const CLDevice& device_;

private:
    KTString titleEnd_;
    const char* plotButton_;
    bool plotLife_ = false;
};

class VqALZDataDlg : public VqZProfileDlg {
public:
    VqALZDataDlg(wxWindow* parent, const CLDevice& device, std::span<const SelectedSection> chain);

private:
    void Plot() override;

    std::span<const SelectedSection> chain_;
};

class VqModeZDataDlg : public VqZProfileDlg {
public:
    VqModeZDataDlg(wxWindow* parent, const CLDevice& device, std::span<const SelectedSection> chain);

private:
    void Plot() override;

    std::span<const SelectedSection> chain_;
    int quantity_ = 0;
    int polarisation_ = 0;
    int modeNumber_ = 1;
};

class VqModeZPowerDlg : public VqZProfileDlg {
public:
    VqModeZPowerDlg(wxWindow* parent, const CLDevice& device, std::span<const SelectedSection> chain);

private:
    void Plot() override;

    std::span<const SelectedSection> chain_;
    ModeZPowerData data_;
};

class VqContactZDlg : public VqZProfileDlg {
public:
    /// The contact counts from 1 in the device.
    VqContactZDlg(wxWindow* parent, const CLDevice& device, int contact);

private:
    void Plot() override;

    int contact_;
    bool withVoltage_ = true;
    bool withContactCurrent_ = true;
    bool withJunctionCurrent_ = true;
};
