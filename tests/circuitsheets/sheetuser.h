#pragma once

#include <gmock/gmock.h>

#include "support/dialoguser.h"
#include "support/formuser.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "support/userinput.h"
#include "ui/dialogs/ddialog.h"
#include "ui/sheets/propertysheet.h"

class VqEditorFrame;
class wxPropEditor;

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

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
    wxWindow& window_;
    PropertyEditorPnl& panel_;
};

using SheetSteps = std::function<void(SheetUser&)>;

/// While it lives, the steps are done in the next sheet that opens, which is then closed.
class InNextSheet : public WhenShown<wxDialog> {
public:
    explicit InNextSheet(SheetSteps steps);
};

/// In a list, a choice or a radio box; from 0.
void Pick(DDialog& dialog, const char* control, int item);
std::vector<std::string> LinesOf(DDialog& dialog, const char* list);

/// A circuit in its editor, in a project with the variable `w`, which is 0.25.
class CircuitSheets : public testing::Test, public CircuitIn<RunningProgram> {
protected:
    CircuitSheets();
    ~CircuitSheets() override;

    VqEditorFrame& Editor();
    /// Opens the sheet of the object or contact at the path as its menu does, and closes it after the steps.
    void Edit(const std::string& path, SheetSteps steps);
    std::vector<std::string> TakeMessages() { return std::exchange(boxes.texts, {}); }
    /// Places a building block, known as `r`, with the variables Len (real), Gain (complex) and Taps (integer).
    void PlaceBlock();

    MessageBoxes boxes;

private:
    VqEditorFrame* editor_ = nullptr;
};
