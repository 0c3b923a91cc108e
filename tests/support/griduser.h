#pragma once

// What a user does to a property grid, as events that need no pointer and no keyboard.

#include <wx/choice.h>
#include <wx/textctrl.h>

#include "support/userinput.h"
#include "ui/grid/propertygrid.h"
#include "ui/toolkit/wxtext.h"

class GridUser {
public:
    explicit GridUser(wxPropEditor& grid) : grid_(grid) {}

    void Mouse(wxEventType type, const wxPoint& point, bool leftDown = false) const {
        wxMouseEvent event(type);
        event.SetPosition(point);
        event.SetLeftDown(leftDown);
        event.SetEventObject(&grid_);
        grid_.ProcessWindowEvent(event);
    }

    /// A point in the row's name.
    wxPoint PointIn(const wxPropEditorRow* row) const { return grid_.GetRowRect(row).GetTopLeft() + wxPoint(3, 3); }

    void Click(const wxPoint& point) const {
        Mouse(wxEVT_LEFT_DOWN, point, true);
        Mouse(wxEVT_LEFT_UP, point);
    }
    void Click(const wxPropEditorRow* row) const { Click(PointIn(row)); }

    /// Goes to the editing control while an edit is open, else to the grid.
    void Press(int key, bool shift = false) const {
        wxWindow* target = grid_.IsEditing() ? static_cast<wxWindow*>(grid_.GetEditorControl()) : &grid_;
        SendKey(*target, key, shift ? wxMOD_SHIFT : wxMOD_NONE);
    }

    wxTextCtrl& Field() const { return dynamic_cast<wxTextCtrl&>(*grid_.GetEditorControl()); }
    std::string FieldText() const { return FromWx(Field().GetValue()); }

    // These leave the edit open.
    void Type(const wxPropEditorRow* row, const char* text) const {
        Click(row);
        Field().SetValue(ToWx(text));
    }
    void Choose(const wxPropEditorRow* row, int index) const {
        Click(row);
        dynamic_cast<wxChoice&>(*grid_.GetEditorControl()).SetSelection(index);
    }

    void Enter(const wxPropEditorRow* row, const char* text) const {
        Type(row, text);
        Press(WXK_RETURN);
    }

private:
    wxPropEditor& grid_;
};
