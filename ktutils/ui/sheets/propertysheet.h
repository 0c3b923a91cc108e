#pragma once

#include <wx/dialog.h>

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

    /// True when a bound variable was changed. readOnly locks every row.
    virtual bool Execute(bool readOnly = false);
    /// From the cells to the variables.
    virtual void GetData();
    /// From the variables to the cells; also runs when the panel refills itself.
    virtual void SetData();
    bool getDirty() const { return panel_->getDirty(); }

    void SetNameColumnWidth(int width) { panel_->SetNameColumnWidth(width); }
    void SetValueColumnWidth(int width) { panel_->SetValueColumnWidth(width); }
    void SetUnitsColumnWidth(int width) { panel_->SetUnitsColumnWidth(width); }
    bool SetPropEditorFont(const wxFont& font) { return panel_->SetPropEditorFont(font); }
    wxFont GetPropEditorFont() const { return panel_->GetPropEditorFont(); }
    PropertyEditorPnl& GetPanel() const { return *panel_; }

    /// A wrong entry vetoes the close.
    void OnClose(wxCloseEvent& event);
    void OnPropEditorClose(wxPropEditorEvent& event);

protected:
    const void* FindPropertyInList(const char* name) const { return panel_->FindPropertyInList(name); }

private:
    PropertyEditorPnl& GetPanelForRows() override { return *panel_; }

    PropertyEditorPnl* panel_;
    wxPoint requestedPosition_;
    ktModalLoop loop_;

    wxDECLARE_EVENT_TABLE();
};
