/*
 * Drives the editor frame by handing it wx events directly, without real mouse or keyboard input.
 * Whether a command is enabled is asked with an update-UI event, the command itself goes in as a
 * menu event, and the object a context command applies to is passed through static members of
 * uiCanvas while a MenuOf lives. Sheet rows are found by name and filled through GridUser.
 */
#pragma once

#include <gmock/gmock.h>
#include <wx/menu.h>

#include "circuit/document/vqdevice.h"
#include "circuit/frame/vqeditorframe.h"
#include "editor/history/runstatement.h"
#include "support/dialoguser.h"
#include "support/griduser.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "ui/sheets/propertysheet.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// A handler that does not call Enable leaves GetSetEnabled false, so a command that nobody
// disables counts as enabled.
inline bool IsEnabled(wxWindow& window, int id) {
    wxUpdateUIEvent event(id);
    window.ProcessWindowEvent(event);
    return !event.GetSetEnabled() || event.GetEnabled();
}

inline void Choose(wxWindow& window, int id) {
    wxCommandEvent event(wxEVT_MENU, id);
    window.ProcessWindowEvent(event);
}

/// Runs a command of the circuit as a step of its history.
inline void Edit(VqEditorFrame& frame, const char* command) {
    // A refused statement fails the test, but the assertion returns from this helper alone and the
    // caller runs on.
    ASSERT_TRUE(ktRunStatement(frame.GetCommandManager(), frame.GetCircuit()->GetPath() + "." + command));
}

/// While it lives, the right-click menu of an object counts as open.
class MenuOf {
public:
    MenuOf(const VqEditorFrame& frame, int object) {
        // This state is static, so two of these must not overlap: the end of the inner one would
        // close the menu of the outer one too.
        uiCanvas::mspLastRightClickObject = frame.GetCircuit()->GetObjectAt(object)->GetView();
        uiCanvas::msInRightClickMenu = true;
    }
    ~MenuOf() {
        uiCanvas::mspLastRightClickObject = nullptr;
        uiCanvas::msInRightClickMenu = false;
    }
};

inline bool IsEnabledFor(VqEditorFrame& frame, int object, int id) {
    const MenuOf menu(frame, object);
    return IsEnabled(frame, id);
}

inline void ChooseFor(VqEditorFrame& frame, int object, int id) {
    const MenuOf menu(frame, object);
    Choose(frame, id);
}

inline void SelectObjects(VqEditorFrame& frame, std::initializer_list<int> objects) {
    frame.GetCanvas()->UnselectAll();
    for (const int object : objects) frame.GetCircuit()->GetObjectAt(object)->GetView()->Select();
    // The views are selected one by one, so the canvas is told once, after the last.
    frame.GetCanvas()->OnUnorderedSelectionChanged();
}

/// The first of that name, whatever its case.
inline wxPropEditorRow* RowNamed(const PropertyEditorPnl& panel, const std::string& name) {
    // Rows count from 1, and the last one is GetNumRows itself.
    for (int i = 1; i <= panel.GetNumRows(); ++i)
        if (panel.GetRow(i)->GetName().IsSameAs(ToWx(name), false)) return panel.GetRow(i);
    throw std::runtime_error("there is no row " + name);
}

inline void Enter(PropertyEditorPnl& panel, const std::string& row, const char* text) {
    GridUser(panel.GetGrid()).Enter(RowNamed(panel, row), text);
}

class CircuitEditor : public testing::Test, public CircuitIn<RunningProgram> {
protected:
    VqEditorFrame& OpenEditor() { return OpenWindow<VqEditorFrame>("c"); }
    /// Undo puts another document into the node.
    void Undo(VqEditorFrame& frame) {
        ASSERT_TRUE(IsEnabled(frame, kCmdUndo));
        Choose(frame, kCmdUndo);
        NameCircuit();
    }

    MessageBoxes boxes;
};
