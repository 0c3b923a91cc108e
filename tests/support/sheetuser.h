#pragma once

#include <wx/button.h>
#include <wx/choice.h>

#include "support/dialoguser.h"
#include "support/formuser.h"
#include "support/griduser.h"
#include "ui/dialogs/ddialog.h"
#include "ui/sheets/properties.h"
#include "ui/sheets/propertysheet.h"

/// What a user does in a property sheet or a list editor, by the names of its rows. A row that is missing throws.
class SheetUser {
public:
    explicit SheetUser(wxWindow& window);

    wxWindow& Window() const { return window_; }
    PropertyEditorPnl& Panel() const { return panel_; }
    wxPropEditorRow* Row(const std::string& name) const;
    /// The names of all rows, and of the locked ones, between blanks.
    std::string Rows() const;
    std::string Locked() const;
    std::string Text(const std::string& name) const;

    void Enter(const std::string& name, const std::string& text) const;
    /// Picks a label, or "True" or "False".
    void Choose(const std::string& name, const std::string& label) const;
    /// Presses the button of a pop-up row; that returns when a modal window has closed.
    void Press(const std::string& name) const;

    /// The steps must close the dialog that the row opens.
    template <class Dialog = DDialog>
    void Open(const std::string& name, std::type_identity_t<std::function<void(Dialog&)>> steps) const {
        const WhenShown<Dialog> user(std::move(steps));
        Press(name);
    }
    /// For a row that opens a sheet or a list editor, which is closed after the steps.
    void OpenSheet(const std::string& name, const std::function<void(SheetUser&)>& steps) const;
    /// Types into the dialog of a power coefficient.
    void EnterFraction(const std::string& name, const std::string& text) const;

private:
    std::string NamesOf(bool lockedOnly) const;

    wxWindow& window_;
    PropertyEditorPnl& panel_;
};

using SheetSteps = std::function<void(SheetUser&)>;

/// While it lives, the steps are done in the next sheet that opens, which is then closed.
class InNextSheet : public WhenShown<wxDialog> {
public:
    explicit InNextSheet(SheetSteps steps);
};

inline std::string SheetUser::NamesOf(bool lockedOnly) const {
    std::string names;
    for (int i = 1; i <= panel_.GetNumRows(); ++i)
        if (!lockedOnly || panel_.GetRow(i)->IsReadOnly())
            names += (names.empty() ? "" : " ") + FromWx(panel_.GetRow(i)->GetName());
    return names;
}

inline SheetUser::SheetUser(wxWindow& window) : window_(window), panel_(*FindInside<PropertyEditorPnl>(window)) {}

inline wxPropEditorRow* SheetUser::Row(const std::string& name) const {
    for (int i = 1; i <= panel_.GetNumRows(); ++i)
        if (panel_.GetRow(i)->GetName() == ToWx(name)) return panel_.GetRow(i);
    throw std::runtime_error("no row " + name);
}

inline std::string SheetUser::Rows() const {
    return NamesOf(false);
}

inline std::string SheetUser::Locked() const {
    return NamesOf(true);
}

inline std::string SheetUser::Text(const std::string& name) const {
    const wxPropCellValue& cell = *Row(name)->GetValue();
    if (cell.GetName() == KTPropVoid::kCellType)
        return FromWx(static_cast<PopEditor*>(cell.GetVoidPtr())->GetValueString());
    if (cell.GetName() != wxPropCellValue::kChoiceType) return FromWx(cell.GetString());
    const wxArrayString labels = cell.GetArrayString();
    return cell.GetIndex() < labels.size() ? FromWx(labels[cell.GetIndex()]) : "";
}

inline void SheetUser::Enter(const std::string& name, const std::string& text) const {
    panel_.SetSelection(Row(name));
    const GridUser user(panel_.GetGrid());
    user.Field().SetValue(ToWx(text));
    user.Press(WXK_RETURN);
}

inline void SheetUser::Choose(const std::string& name, const std::string& label) const {
    panel_.SetSelection(Row(name));
    auto& choice = dynamic_cast<wxChoice&>(*panel_.GetGrid().GetEditorControl());
    if (!choice.IsEnabled() || !choice.SetStringSelection(ToWx(label)))
        throw std::runtime_error(name + " does not offer " + label);
    SendCommand(choice, wxEVT_CHOICE, choice.GetSelection());
}

inline void SheetUser::Press(const std::string& name) const {
    panel_.SetSelection(Row(name));
    Click(*FindInside<wxButton>(*panel_.GetGrid().GetEditorControl()));
}

inline void SheetUser::OpenSheet(const std::string& name, const SheetSteps& steps) const {
    const InNextSheet user(steps);
    Press(name);
}

inline void SheetUser::EnterFraction(const std::string& name, const std::string& text) const {
    Open(name, [&](DDialog& dialog) {
        FormUser(dialog).Type("IDC_VAL", text);
        FormUser(dialog).Press("IDOK");
    });
}

inline InNextSheet::InNextSheet(SheetSteps steps)
    : WhenShown([steps](wxDialog& sheet) {
          SheetUser user(sheet);
          steps(user);
          if (sheet.IsShown() && !sheet.Close()) {
              ADD_FAILURE() << "the sheet does not close";
              sheet.Close(true);
          }
      }) {}
