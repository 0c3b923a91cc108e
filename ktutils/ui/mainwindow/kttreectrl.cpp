/*
 * Turns mouse and keyboard input on the project tree into calls on the view behind the item
 * concerned. Handlers find that view through the ktTreeItemData of the item, by ViewAt for a mouse
 * position or by ViewOf for the selection, and leave the reaction to it. Menu commands, including
 * those from the accelerators, are offered to the tree view manager before the control's own
 * handlers. While `running` is set, mouse presses and keys are dropped without Skip, so the native
 * control does not act on them either.
 */
#include <wx/accel.h>

#include "common/errors/kterror.h"
#include "common/process/ktrun.h"
#include "ui/mainwindow/commandids.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/mainwindow/useractions.h"
#include "ui/projects/ktprojnode.h"

namespace {

wxAcceleratorTable MakeAccelerators() {
    const wxAcceleratorEntry entries[] = {
        {wxACCEL_CTRL, 'N', kIdNewProject},
        {wxACCEL_CTRL, 'O', kIdOpenProject},
        {wxACCEL_CTRL, 'S', kIdSaveProject},
        {wxACCEL_CTRL, 'W', kIdCloseProject},
        {wxACCEL_ALT, 'X', wxID_EXIT},
        {wxACCEL_ALT, WXK_RETURN, kIdShowDefault},
        {wxACCEL_NORMAL, WXK_RETURN, kIdShowDefault},
        {wxACCEL_ALT, 'T', kIdShowAsText},
        {wxACCEL_CTRL, 'R', kIdRename},
        {wxACCEL_CTRL, 'X', wxID_CUT},
        {wxACCEL_CTRL, 'C', wxID_COPY},
        {wxACCEL_CTRL, 'V', wxID_PASTE},
        {wxACCEL_NORMAL, WXK_DELETE, wxID_CLEAR},
    };
    return {static_cast<int>(std::size(entries)), entries};
}

// Reacts to the key going down only, as OnKeyEvent also receives the release and the character.
// F10 counts with Shift alone: with Ctrl+Shift it does not.
bool AsksForMenu(const wxKeyEvent& event) {
    const int key = event.GetKeyCode();
    return event.GetEventType() == wxEVT_KEY_DOWN &&
           (key == WXK_MENU || key == WXK_WINDOWS_MENU || (key == WXK_F10 && event.GetModifiers() == wxMOD_SHIFT));
}

}  // namespace

wxIMPLEMENT_ABSTRACT_CLASS(ktTreeCtrl, wxTreeCtrl);

ktTreeCtrl::ktTreeCtrl(wxWindow* parent, wxWindowID id, const wxPoint& position, const wxSize& size, long style)
    : wxTreeCtrl(parent, id, position, size, style), manager_(ktTreeViewManager::getTreeViewManager()) {
    SetAcceleratorTable(MakeAccelerators());
    Bind(wxEVT_TREE_SEL_CHANGED, &ktTreeCtrl::OnSelChanged, this);
    Bind(wxEVT_RIGHT_DOWN, &ktTreeCtrl::OnRightDown, this);
    Bind(wxEVT_LEFT_DOWN, &ktTreeCtrl::OnLeftDown, this);
    Bind(wxEVT_LEFT_DCLICK, &ktTreeCtrl::OnLeftDoubleClick, this);
    for (const auto& type : {wxEVT_KEY_DOWN, wxEVT_KEY_UP, wxEVT_CHAR}) Bind(type, &ktTreeCtrl::OnKeyEvent, this);
}

ktTreeViewManager* ktTreeCtrl::getTreeViewManager() const {
    return static_cast<ktTreeViewManager*>(manager_.get());
}

void ktTreeCtrl::setTreeViewManager(ktTreeViewManager* manager) {
    manager_ = manager;
}

ktTNView* ktTreeCtrl::ViewOf(const wxTreeItemId& item) const {
    // An invalid item, or one without data of this type, gives null, so callers may pass on a
    // failed hit test or an empty selection.
    const auto* data = item.IsOk() ? dynamic_cast<const ktTreeItemData*>(GetItemData(item)) : nullptr;
    return data ? data->getTNView() : nullptr;
}

bool ktTreeCtrl::TakeSelectionChange() {
    // Reading clears the flag: after one or several changes the next call returns true, the one
    // after it false.
    return std::exchange(selectionChanged_, false);
}

bool ktTreeCtrl::TryBefore(wxEvent& event) {
    // ProcessEventLocally keeps the manager from passing the event on to other handlers; what it
    // does not handle takes the usual way.
    return (manager_ && IsMenuEvent(event) && manager_->ProcessEventLocally(event)) || wxTreeCtrl::TryBefore(event);
}

ktTNView* ktTreeCtrl::ViewAt(const wxPoint& point, int exceptParts) const {
    int part = 0;
    const wxTreeItemId item = HitTest(point, part);
    return part & exceptParts ? nullptr : ViewOf(item);
}

void ktTreeCtrl::OnSelChanged(wxTreeEvent& event) {
    selectionChanged_ = true;
    event.Skip();
}

void ktTreeCtrl::OnRightDown(wxMouseEvent& event) {
    if (running) return;
    SetFocus();
    // There is no Skip, so the view itself has to select the item before its menu opens.
    if (ktTNView* view = ViewAt(event.GetPosition())) view->OnRightClick(event.GetPosition());
}

void ktTreeCtrl::OnLeftDown(wxMouseEvent& event) {
    if (running) return;
    if (ktTNView* view = ViewAt(event.GetPosition())) view->OnLeftClick(event.GetPosition());
    // Lets the control go on to select or expand the item.
    event.Skip();
}

void ktTreeCtrl::OnLeftDoubleClick(wxMouseEvent& event) {
    if (running) return;
    // A double click on the expander button is left to the control, as are type headers, which
    // have no node, and nodes that cannot be shown.
    ktTNView* view = ViewAt(event.GetPosition(), wxTREE_HITTEST_ONITEMBUTTON);
    if (!view || !view->getProjectNode() || !view->getProjectNode()->CanEnShow()) return event.Skip();
    view->Display();
    error.display();
}

void ktTreeCtrl::OnKeyEvent(wxKeyEvent& event) {
    if (running) return;
    ktTNView* view = AsksForMenu(event) ? ViewOf(GetSelection()) : nullptr;
    if (!view) return event.Skip();

    wxRect label;
    // The item must be scrolled into view first, because the control has no rectangle for an item
    // that is not visible. The menu then opens below its label.
    EnsureVisible(GetSelection());
    GetBoundingRect(GetSelection(), label, true);
    view->OnRightClick(label.GetBottomLeft());
}
