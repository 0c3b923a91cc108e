#pragma once

#include <wx/dialog.h>

#include <functional>

#include "ui/sheets/propertypanel.h"
#include "ui/toolkit/modalloop.h"

/// The modal property sheet. Add rows, bound to copies of an object's values, call Execute, and apply the copies when
/// it answers true. There is no Cancel: every way of closing writes all rows back.
///
/// The caller owns the sheet, which outlives Execute.
class ktPropertyEditor : public wxDialog, public ktPropertyRows {
public:
    ktPropertyEditor(wxWindow* parent, const wxString& title, const wxPoint& position = wxDefaultPosition,
                     bool unitsColumn = true);

    /// True when a bound variable was changed, and the user has not given that up. readOnly locks every row.
    virtual bool Execute(bool readOnly = false);
    /// Is asked when the sheet closes and the variables are up to date. False, with the reason in `error`, keeps it
    /// open with all that was entered, unless the user gives that up.
    void SetCloseCheck(std::function<bool()> check) { closeCheck_ = std::move(check); }
    /// From the cells to the variables.
    virtual void GetData();
    /// From the variables to the cells; also runs when the panel refills itself.
    virtual void SetData();
    bool getDirty() const { return panel_->getDirty(); }
    /// The user closed the sheet in spite of a refusal: what the variables hold is not to be used.
    bool AreChangesGivenUp() const { return givenUp_; }

    void SetNameColumnWidth(int width) { panel_->SetNameColumnWidth(width); }
    void SetValueColumnWidth(int width) { panel_->SetValueColumnWidth(width); }
    void SetUnitsColumnWidth(int width) { panel_->SetUnitsColumnWidth(width); }
    bool SetPropEditorFont(const wxFont& font) { return panel_->SetPropEditorFont(font); }
    wxFont GetPropEditorFont() const { return panel_->GetPropEditorFont(); }
    PropertyEditorPnl& GetPanel() const { return *panel_; }

    /// A wrong entry vetoes the close, as does what ApplyRows or the close check refuses.
    void OnClose(wxCloseEvent& event);
    void OnPropEditorClose(wxPropEditorEvent& event);

protected:
    /// When the sheet closes with changes, after GetData: for what the rows cannot do by being bound. A refusal leaves
    /// its reason in `error`. Runs again when the sheet has stayed open.
    virtual void ApplyRows() {}
    const void* FindPropertyInList(const char* name) const { return panel_->FindPropertyInList(name); }

private:
    PropertyEditorPnl& GetPanelForRows() override { return *panel_; }
    bool IsAccepted();
    bool AsksToGiveUp();

    PropertyEditorPnl* panel_;
    wxPoint requestedPosition_;
    std::function<bool()> closeCheck_;
    bool givenUp_ = false;
    ktModalLoop loop_;

    wxDECLARE_EVENT_TABLE();
};
