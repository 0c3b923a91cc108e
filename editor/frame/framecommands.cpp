// Which command does what, and when it is enabled. Rules run at idle time and must be cheap.

#include <wx/aui/auibar.h>
#include <wx/msgdlg.h>

#include "common/commands/statement.h"
#include "common/process/ktrun.h"
#include "editor/frame/gridsettingsdialog.h"
#include "editor/frame/kteditorframe.h"
#include "editor/frame/ktprintout.h"
#include "editor/history/runstatement.h"
#include "editor/objects/ktclipboard.h"
#include "editor/options/kteditoroptions.h"
#include "editor/tools/uieditortool.h"
#include "editor/views/uiappplacedobject.h"
#include "ui/mainwindow/projectcommands.h"
#include "ui/mainwindow/useractions.h"
#include "ui/projects/ktproject.h"
#include "ui/toolkit/busycursor.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// Such as the calculator: what it leaves unhandled rises to its parent window, where its ids mean other things.
bool ComesFromAnotherWindow(const wxEvent& event) {
    // wxWidgets notes the window an event was passed up from. It is null for an event that started
    // here, and the cast then gives false.
    return dynamic_cast<wxTopLevelWindow*>(event.GetPropagatedFrom()) != nullptr;
}

}  // namespace

// Null when the last right click hit nothing or a view of another kind. The canvas class keeps one
// such view for all windows.
ktAppPlacedObject* GetLastRightClickPrjObject() {
    const auto* view = dynamic_cast<uiAppPlacedObject*>(uiCanvas::GetLastRightClickObject());
    return view ? &view->GetPlacedObject() : nullptr;
}

// Binding

void ktEditorFrame::BindCommand(int id, std::function<void()> action, Rule rule) {
    BindCommands(id, id, action ? [action](int) { action(); } : std::function<void(int)>(), std::move(rule));
}

// Gives a range of ids one handler and one rule; the action learns which id it was. An empty rule
// means enabled whenever the window is ready.
void ktEditorFrame::BindCommands(int firstId, int lastId, std::function<void(int)> action, Rule rule) {
    const auto run = [action](wxCommandEvent& event) { action(event.GetId()); };
    // IsReady comes first and the rule is not asked if it fails. Rules may therefore use canvas_
    // and device_ without a check.
    const auto update = [this, rule](wxUpdateUIEvent& event) { event.Enable(IsReady() && (!rule || rule())); };
    if (action) Bind(wxEVT_MENU, run, firstId, lastId);
    Bind(wxEVT_UPDATE_UI, update, firstId, lastId);
}

// Adds a veto to an existing rule. wxWidgets asks the handler bound last first, so this has to be
// called after the command is bound; Skip then passes the question on to the earlier rule.
void ktEditorFrame::ForbidCommand(int id, Rule forbidden) {
    const auto update = [this, forbidden](wxUpdateUIEvent& event) {
        !device_ || forbidden() ? event.Enable(false) : event.Skip();
    };
    Bind(wxEVT_UPDATE_UI, update, id);
}

bool ktEditorFrame::IsReady() const {
    return !running && canvas_ && device_ && !IsDragging();
}

// Puts the question to the same handlers that serve the menus, so there is one set of rules. A
// command for which no handler gives an answer counts as enabled.
bool ktEditorFrame::IsCommandEnabled(int id) {
    wxUpdateUIEvent query(id);
    query.SetEventObject(this);
    ProcessWindowEvent(query);
    return !query.GetSetEnabled() || query.GetEnabled();
}

/// Keys reach their commands without a look at the rules, and a button's state may be older than the last change.
bool ktEditorFrame::TryBefore(wxEvent& event) {
    const bool isCommand = event.GetEventType() == wxEVT_MENU;
    const bool isQuery = event.GetEventType() == wxEVT_UPDATE_UI && event.GetId() > 0;
    if ((isCommand || isQuery) && ComesFromAnotherWindow(event)) return true;
    if (isQuery && !IsMenuEvent(event)) return true;  // the canvas's scroll bars have the ids of commands
    if (isCommand && !IsCommandEnabled(event.GetId())) return true;
    if (isQuery && (!device_ || IsDragging())) {
        // The toolbar keeps its looks, or it would flash at every click.
        const wxObject* asker = event.GetEventObject();
        // Questions from the window itself, as sent by IsCommandEnabled, and from menus are
        // answered with no, so no command starts during a drag. Another window that asks, such as
        // the toolbar, gets no answer and keeps its state.
        if (asker == this || !dynamic_cast<const wxWindow*>(asker)) static_cast<wxUpdateUIEvent&>(event).Enable(false);
        return true;
    }
    return ktNodeFrame::TryBefore(event);
}

void ktEditorFrame::BindEditorCommands() {
    // The project and the command manager can be missing, and IsReady does not cover them, so
    // these three rules check for themselves.
    const auto isModified = [this] { return GetProject() && GetProject()->getDirty(); };
    const auto canUndo = [this] { return commandManager_ && commandManager_->CanUndo(); };
    const auto canRedo = [this] { return commandManager_ && commandManager_->CanRedo(); };
    const auto call = [this](void (ktEditorFrame::*action)()) { return std::bind_front(action, this); };

    BindCommand(kCmdSaveProject, call(&ktEditorFrame::SaveProject), isModified);
    BindCommand(kCmdSaveProjectAs, call(&ktEditorFrame::SaveProjectAs));
    BindCommand(kCmdPrint, [this] { ktPrintCanvas(*this, *canvas_); });
    BindCommand(kCmdPrintSetup, [this] { ktEditPageSetup(*this); });
    BindCommand(kCmdPrintPreview, [this] { ktPreviewCanvas(*this, *canvas_); });
    BindCommand(kCmdClose, [this] { Close(); });
    BindCommand(kCmdUndo, call(&ktEditorFrame::Undo), canUndo);
    BindCommand(kCmdRedo, call(&ktEditorFrame::Redo), canRedo);
    BindCommand(kCmdGridSettings, call(&ktEditorFrame::OnGridSettings));
    BindCommand(kCmdOptions, call(&ktEditorFrame::OnOptions));
    BindCommand(kCmdCrop, call(&ktEditorFrame::OnCrop));
    BindCommands(kCmdSelectTool, kCmdScrollTool, [this](int id) { SelectTool(id); });
    // The range begins with the id of the zoom menu, for which OnZoom has no case and does
    // nothing.
    BindCommands(kCmdZoomMenu, kCmdZoomAspectRatio, [this](int id) { OnZoom(id); });

    const auto toggleMaterials = [this] { TogglePreview(kCmdPreviewMaterials, previewMaterialsShown_, "&Materials"); };
    BindCommand(kCmdPreview, [this] { TogglePreview(kCmdPreview, previewShown_, "&Preview"); });
    // The materials can be switched only while the preview is shown.
    BindCommand(kCmdPreviewMaterials, toggleMaterials, [this] { return previewShown_; });

    const wxAcceleratorEntry keys[] = {
        {wxACCEL_ALT, WXK_BACK, kCmdUndo}, {wxACCEL_ALT | wxACCEL_SHIFT, WXK_BACK, kCmdRedo},
        {wxACCEL_CTRL, ']', kCmdZoomIn},   {wxACCEL_CTRL | wxACCEL_SHIFT, ']', kCmdZoomToFit},
        {wxACCEL_CTRL, '[', kCmdZoomOut},  {wxACCEL_CTRL | wxACCEL_SHIFT, '[', kCmdZoomPrevious},
    };
    // Replaces any accelerator table the window had, so further keys belong in this list.
    SetAcceleratorTable(wxAcceleratorTable(std::size(keys), keys));
}

void ktEditorFrame::BindSelectionCommands() {
    // Counts objects with only some parts selected as well, whereas GetNumSelectedObjects counts
    // whole ones.
    const auto hasSelection = [this] { return canvas_->GetNumPartSelectedObjects() > 0; };
    const auto hasOne = [this] { return canvas_->GetNumPartSelectedObjects() == 1; };
    // Cut needs whole objects only: 2 whole ones among 3 with something selected leave it
    // disabled, while Copy and Delete stay enabled.
    const auto hasWholeObjects = [this] {
        const int whole = canvas_->GetNumSelectedObjects();
        return whole > 0 && whole == canvas_->GetNumPartSelectedObjects();
    };
    const auto canPaste = [] { return !ktGetClipboard().IsEmpty(); };
    const auto canSelect = [this] { return HasSelectableObjects(*canvas_); };
    const auto canShowSelected = [this] {
        const ktAppPlacedObject* object = GetSingleSelectedObject();
        return object && HasViewFrame(*object);
    };

    const auto copy = [this] { OnCopy(); };
    const auto selectAll = [this] { SelectAll(*canvas_); };
    // Not checked for null, because TryBefore has just asked canShowSelected, which is false
    // without a single object.
    const auto showSelected = [this] { ShowViewFrame(*GetSingleSelectedObject()); };
    const auto editProperties = [this] {
        List<UICObject*> selection;
        canvas_->GetPartSelectionList(selection);
        // The list counts from 1, and hasOne makes sure that there is exactly one entry.
        selection[1]->OnEditSelectedPartsProperties();
    };

    BindCommand(kCmdCopy, copy, hasSelection);
    BindCommand(kCmdCut, std::bind_front(&ktEditorFrame::OnCut, this), hasWholeObjects);
    BindCommand(kCmdPaste, std::bind_front(&ktEditorFrame::OnPaste, this), canPaste);
    BindCommand(kCmdDelete, std::bind_front(&ktEditorFrame::DeleteSelection, this), hasSelection);
    BindCommand(kCmdSelectAll, selectAll, canSelect);
    BindCommand(kCmdProperties, editProperties, hasOne);
    BindCommand(kCmdShowSelected, showSelected, canShowSelected);
    // Has no rule of its own, so it looks for the clicked object itself and does nothing without
    // one.
    BindCommand(kCmdShowClicked, [this] {
        if (ktAppPlacedObject* object = GetLastRightClickPrjObject()) ShowViewFrame(*object);
    });
}

// The project and the history

ktProject* ktEditorFrame::GetProject() {
    const ktEditorNode* node = GetMainFrame()->node_;
    return node ? node->getRootProject() : nullptr;
}

// Errors are displayed in either case, also when there is no project to save.
void ktEditorFrame::SaveProject() {
    if (ktProject* project = GetProject()) ProjectSave(project);
    error.display();
}

void ktEditorFrame::SaveProjectAs() {
    if (ktProject* project = GetProject()) ProjectSaveAs(project);
    error.display();
}

void ktEditorFrame::Undo() {
    StepThroughHistory(&ktCommandManager::Undo);
}

void ktEditorFrame::Redo() {
    StepThroughHistory(&ktCommandManager::Redo);
}

// Undo and Redo differ only in the step they pass. A drag in any window is cancelled first, since
// the step may change or remove the object being dragged.
void ktEditorFrame::StepThroughHistory(void (ktCommandManager::*step)()) {
    if (!commandManager_) return;
    uiEditorTool::CancelAnyDrag();
    {
        // The inner block ends the busy cursor before an error is displayed.
        const BusyCursor busy;
        (commandManager_->*step)();
    }
    error.display();
}

// The other commands

void ktEditorFrame::OnZoom(int id) {
    switch (id) {
        case kCmdZoomPrevious: return canvas_->ZoomPrevious();
        case kCmdZoomIn: return canvas_->ZoomIn();
        case kCmdZoomOut: return canvas_->ZoomOut();
        case kCmdZoomToFit: return canvas_->ZoomToFit();
        case kCmdZoomOneToOne: return canvas_->ZoomOneToOne();
        case kCmdZoomAspectRatio: return canvas_->ZoomToAspectRatio();
    }
}

void ktEditorFrame::OnCrop() {
    // A count of 1 or more means that a join uses a reference to this document; then the user gets
    // the message and no statement runs.
    if (device_->mJoinReferenceCount < 1)
        ktRunStatement(commandManager_, Call(device_->GetPath(), "crop"));
    else
        wxMessageBox(
            ToWx("This " + device_->GetName() + " cannot be cropped because\na reference to it is involved in a join."),
            "Crop", wxOK | wxICON_ERROR, this);
}

void ktEditorFrame::OnGridSettings() {
    // The window or its document can go while the dialog is open. The test of alive has to stand
    // before device_, which is a member of the window.
    const wxWeakRef<ktEditorFrame> alive(this);
    ktGridSettingsDialog dialog(this, uiGetDialogPosition(), device_->GetGridSettings(), device_->GetSnapSettings());
    if (dialog.DoExecute() == kDialogOk && alive && device_)
        ktRunStatement(commandManager_, dialog.GetChangeScript(*device_));
}

void ktEditorFrame::OnOptions() {
    // A copy from before the dialog, which works on the global options. The event about the field
    // colours is raised only if one of the two schemes differs from it.
    const ktEditorOptions before = EditorOptions;
    ktEditorOptionsDialog(this, uiGetDialogPosition()).Execute();

    // They colour the outlines, the overlays and the scales.
    for (wxWindow* window : wxTopLevelWindows)
        if (auto* frame = dynamic_cast<ktEditorFrame*>(window); frame && frame->device_) frame->SyncCanvasLayers();
    if (EditorOptions.fieldSchemePositive != before.fieldSchemePositive ||
        EditorOptions.fieldSchemeNegative != before.fieldSchemeNegative)
        ktGetEditorOptionsEvents().RaiseEvent(KTEVT_FIELD_SCHEME_CHANGED);
}

// Works on the caller's flag, previewShown_ or previewMaterialsShown_. The label names what the
// next click will do: once the preview is on, it reads "Hide &Preview", while the check mark shows
// the present state.
void ktEditorFrame::TogglePreview(int id, bool& shown, const wxString& what) {
    shown = !shown;
    if (wxMenuItem* item = classData_.getMenu().FindItem(id)) item->SetItemLabel((shown ? "Hide " : "Show ") + what);
    CheckTool(id, shown);
    canvas_->Refresh();
}
