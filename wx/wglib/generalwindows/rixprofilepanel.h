#pragma once

#include "wx/wglib/panels/wgpanels.h"

class MWGShape;
class MWGuide;

/// How a shape's index is given: as a material, as a graded increment, or by a tabulated profile.
class RixProfilePanel : public WGPanel {
public:
    /// Both are working copies that outlive the panel; new profiles go into the guide.
    RixProfilePanel(wxWindow* parent, MWGuide& guide, MWGShape& shape);

    void SetupWindow() override;
    void SetData() override;
    /// Reads the page that is shown; the mode changes with the choice.
    void GetData() override { GetPage().GetData(); }
    bool CheckEntries() override { return GetPage().CheckEntries(); }
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

    /// Of the guide, in place of the one that it had at construction.
    void SetTemperature(double temperature) { regionPage_->SetTemperature(temperature); }

    /// An edited profile carries a size [um], which the shape is to take.
    std::function<void(double width, double height)> onProfileSize;

private:
    std::array<DPanel*, 3> GetPages() const { return {regionPage_, incrementPage_, importPage_}; }
    /// The one that the mode needs.
    DPanel& GetPage() const;

    MWGShape& shape_;
    WGRegionPanel* regionPage_;
    DPanel* incrementPage_;
    DPanel* importPage_;
};
