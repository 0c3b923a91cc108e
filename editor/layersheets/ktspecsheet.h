#pragma once

#include <array>
#include <memory>

#include "ui/sheets/propertysheet.h"

class ktBottomSpec;
class ktDevice;
class ktEtchStopSpec;
class ktHeightRows;
class ktMaterialRows;
class ktMaterialSpec;
class ktTopSpec;
class ktYSpec;

/// A sheet that can show materials, y-positions and the boundaries of a mask. Hand it the specs of a copy: Execute
/// writes into them. Any spec may be null, and then gets no rows; indices are 0 and 1.
class ktMaterialYTopBottomSpecPropEditor : public ktPropertyEditor {
public:
    /// `kind`, such as "mask layer", goes into the help of the boundaries. The document gives the choices.
    ktMaterialYTopBottomSpecPropEditor(wxWindow* parent, const wxString& title, const wxPoint& position, KTString kind,
                                       ktDevice& device, ktMaterialSpec* material0, ktMaterialSpec* material1 = nullptr,
                                       ktYSpec* y0 = nullptr, ktYSpec* y1 = nullptr, ktTopSpec* top = nullptr,
                                       ktBottomSpec* bottom = nullptr, ktEtchStopSpec* etchStop = nullptr,
                                       bool etchStopMode = false);
    ~ktMaterialYTopBottomSpecPropEditor() override;

    bool Execute(bool readOnly = false) override;

    /// The prefix stands before the names of the rows, the description in their help: "YMax", "of the top boundary".
    void AddMaterialSpecRows(int index, const KTString& prefix, const KTString& description);
    void AddYSpecRows(int index, const KTString& prefix, const KTString& description);

protected:
    void ApplyRows() override;
    /// After an accepted edit of any row, when the rows of this class have followed it. Not in a read-only sheet.
    virtual void OnRowChanged(Row* /*row*/) {}

    /// While the sheet is open, from the rows into a y spec.
    void ApplyBoundarySpec(int index);

    void AddTopBoundaryRows();
    /// They show the etch stop or the bottom, as the mode says.
    void AddBottomBoundaryRows();
    /// The spec that is left keeps what was entered for it.
    void SwitchBottomMode(bool etchStop);
    /// Locks all rows of a material.
    void SetMaterialSpecLocked(int index, bool locked);
    /// Locks the numbers of both materials, which an absolute grading profile replaces.
    void SetGradedAbsolutely(bool absolutely);

private:
    void UpdateRowStates(wxPropEditorEvent& event);
    std::array<ktHeightRows*, 4> GetHeightRows() const;

    KTString kind_;
    ktDevice& device_;
    std::array<ktMaterialSpec*, 2> materials_;
    std::array<ktYSpec*, 2> ys_;
    ktTopSpec* top_;
    ktBottomSpec* bottom_;
    ktEtchStopSpec* etchStop_;
    bool etchStopMode_;
    bool readOnly_ = false;

    std::array<std::unique_ptr<ktMaterialRows>, 2> materialRows_;
    std::array<std::unique_ptr<ktHeightRows>, 2> yRows_;
    std::unique_ptr<ktHeightRows> topRows_;
    std::unique_ptr<ktHeightRows> lowerRows_;
    Row* lowerHeader_ = nullptr;
};
