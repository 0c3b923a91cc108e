/*
 * Builds the main window from the parts that ktApp makes, lays its panes out, routes commands and
 * sees the close through. Edit commands and their update requests share one handler, which chooses
 * the command window, the tree or a list by focus and visible page; menu events that nobody took
 * are offered to the script manager. A close during a calculation only sets the abort error and
 * pendingClose_, and the idle handler repeats it once the calculation has ended and no dialog is
 * open. The windows and the stored layout are reached through ktApp at each use.
 */
#include "ui/mainwindow/ktmainframe.h"

#include <gtk/gtk.h>
#include <wx/clipbrd.h>
#include <wx/listbox.h>
#include <wx/menu.h>
#include <wx/msgdlg.h>
#include <wx/notebook.h>
#include <wx/statusbr.h>
#include <wx/toolbar.h>

#include "common/errors/kterror.h"
#include "ui/application/ktapp.h"
#include "ui/application/runcontrol.h"
#include "ui/mainwindow/dockingpane.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/mainwindow/projectcommands.h"
#include "ui/mainwindow/useractions.h"
#include "ui/nodes/ktblockeditor.h"
#include "ui/nodes/ktscriptman.h"
#include "ui/printing/print.h"
#include "ui/scripting/ktcmdinput.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/guihooks.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/placement.h"

namespace {

constexpr int kStatusFields = 2;
constexpr int kLeastWidth = 320;
constexpr int kLeastHeight = 240;

ktApp& App() {
    return *ktApp::getInstance();
}

/// The events being handled come out of a calculation or a statement, which still needs its windows.
bool IsCalculating() {
    return running > 0 || ktAppBase::getCommandObj()->getExecuteDepth() > 0;
}

void AbortCalculation() {
    error.set("%s", ktStoppedForExit);
    error.code = kErrorUserAbort;
}

void StorePane(const wxNewSashLayoutWindow* pane, ktWindowLayout::Pane& stored) {
    if (pane) stored = {pane->GetSize().x, pane->GetSize().y, pane->GetAlignment(), pane->IsShown()};
}

bool ComesFromOtherFrame(const wxEvent& event) {
    // An event that climbs from a child frame was last passed on by that frame, a top-level
    // window. One that starts here has no such window, so the result is false.
    const auto* from = dynamic_cast<const wxWindow*>(event.GetPropagatedFrom());
    return from && from->IsTopLevel();
}

/// True also while a menu or another frame has the keyboard for the moment.
bool HoldsFocus(const wxFrame& frame, const wxWindow* window) {
    // GTK remembers a focus widget for each window, even an inactive one. The ancestor test below
    // does not count the widget itself, hence the separate comparison.
    GtkWidget* focus = gtk_window_get_focus(GTK_WINDOW(frame.GetHandle()));
    return focus && window && window->IsShown() &&
           (focus == window->GetHandle() || gtk_widget_is_ancestor(focus, window->GetHandle()));
}

/// Answers an update request, or else tells whether to carry the command out.
bool IsToBeDone(wxCommandEvent& event, bool possible) {
    // wxUpdateUIEvent derives from wxCommandEvent, so one handler can serve both, and the cast
    // tells them apart. For an update request the result is always false, so the caller's action
    // is not run.
    auto* update = dynamic_cast<wxUpdateUIEvent*>(&event);
    if (update) update->Enable(possible);
    return possible && !update;
}

void EditText(wxTextCtrl& text, wxCommandEvent& event) {
    switch (event.GetId()) {
        case wxID_CUT:
            // Cut and paste are off while running is set, as they change the text; copying leaves
            // it alone and stays possible.
            if (IsToBeDone(event, !running && text.CanCut())) text.Cut();
            break;
        case wxID_COPY:
            if (IsToBeDone(event, text.CanCopy())) text.Copy();
            break;
        case wxID_PASTE:
            if (IsToBeDone(event, !running)) text.Paste();
            break;
        default: IsToBeDone(event, false);
    }
}

void CopyLine(const wxListBox* list, wxCommandEvent& event) {
    // Only copying a selected line is possible here, so the other edit commands show as disabled,
    // and so does copy when the page is no list and the pointer null.
    if (!IsToBeDone(event, event.GetId() == wxID_COPY && list && list->GetSelection() != wxNOT_FOUND)) return;
    if (const wxClipboardLocker clipboard; !!clipboard)
        wxTheClipboard->SetData(new wxTextDataObject(list->GetStringSelection()));
}

}  // namespace

ktMainFrame::ktMainFrame(wxFrame* parent, wxWindowID id, const wxString& title, long style)
    : wxFrame(parent, id, title, {App().windowLayout.mainX, App().windowLayout.mainY},
              {App().windowLayout.mainWidth, App().windowLayout.mainHeight}, style) {
    SetMinSize({kLeastWidth, kLeastHeight});
    ktCheckWindowOnScreen(this);
    // For all windows that have none of their own: charts, messages, lists.
    if (const wxIcon& icon = App().getFrameIcon(); icon.IsOk()) gtk_window_set_default_icon(icon.GetPixbuf());

    BuildToolBar();
    SetMenuBar(App().CreateMenuBar());
    App().UpdateRecentFilesEntries(App().menus_.file);
    BuildStatusBar();
    App().CreateWindows(this);
    LayOut();

    Bind(wxEVT_CLOSE_WINDOW, &ktMainFrame::OnCloseWindow, this);
    Bind(wxEVT_SIZE, [this](wxSizeEvent&) { LayOut(); });
    for (const int pane : {kIdProjectPane, kIdCommandPane})
        Bind(wxEVT_SASH_DRAGGED, &ktMainFrame::OnSashDragProjectWindow, this, pane);
    Bind(wxEVT_IDLE, &ktMainFrame::OnIdle, this);
    Bind(wxEVT_ACTIVATE, &ktMainFrame::OnActivate, this);
    Bind(wxEVT_CHAR_HOOK, &ktMainFrame::OnCharHook, this);
    Bind(wxEVT_MENU_OPEN, &ktMainFrame::OnMenuOpening, this);
    // The range takes in wxID_CUT, wxID_COPY, wxID_PASTE and wxID_CLEAR, whose values follow one
    // another.
    Bind(wxEVT_MENU, &ktMainFrame::OnEditCommand, this, wxID_CUT, wxID_CLEAR);
    Bind(wxEVT_UPDATE_UI, &ktMainFrame::OnEditCommand, this, wxID_CUT, wxID_CLEAR);
}

void ktMainFrame::BuildToolBar() {
    wxToolBar* toolBar = CreateToolBar(wxBORDER_NONE | wxTB_FLAT | wxTB_HORIZONTAL);
    toolBar->SetToolBitmapSize({ktSmallIconSize, ktSmallIconSize});
    App().PopulateToolBar(toolBar);

    toolBar->AddStretchableSpace();
    // Either signal may be null or live elsewhere. FindControl looks for its id, so one that
    // PopulateToolBar has already added is not added twice.
    for (wxControl* signal : std::initializer_list<wxControl*>{App().getWarnSignal(), App().getRunCtrl()})
        if (signal && signal->GetParent() == toolBar && !toolBar->FindControl(signal->GetId()))
            toolBar->AddControl(signal);
    toolBar->Realize();
}

void ktMainFrame::BuildStatusBar() {
    wxStatusBar* statusBar = CreateStatusBar(kStatusFields, wxSTB_DEFAULT_STYLE, 0);
    constexpr int kFlatFields[kStatusFields] = {wxSB_FLAT, wxSB_FLAT};
    statusBar->SetStatusStyles(kStatusFields, kFlatFields);
    statusBar->Bind(wxEVT_SIZE, [statusBar](wxSizeEvent& event) {
        event.Skip();
        // The fields have their new widths only after the bar has seen this event too.
        statusBar->CallAfter([] { App().PlaceGauge(); });
    });
}

void ktMainFrame::LayOut() {
    wxLayoutAlgorithm().LayoutFrame(this, App().getMainWindow());
}

// Events

bool ktMainFrame::TryAfter(wxEvent& event) {
    ktScriptManager* scripts = App().getScriptManager();
    // ProcessEventLocally does not pass the event on to parents, so one that the scripts leave
    // alone goes on to wxFrame here.
    if (scripts && IsMenuEvent(event) && !ComesFromOtherFrame(event) && scripts->ProcessEventLocally(event))
        return true;
    return wxFrame::TryAfter(event);
}

void ktMainFrame::OnEditCommand(wxCommandEvent& event) {
    // The "Cut" of a node's window climbs to this frame too, but it does not mean the node.
    if (!IsMenuEvent(event) || ComesFromOtherFrame(event)) return event.Skip();
    if (HoldsFocus(*this, App().windows_.cmdlinePane)) return EditText(*App().getCommandInputCtrl(), event);

    wxWindow* page = GetVisiblePage();
    ktTreeViewManager* tree = App().getTreeViewManager();
    // Skip gets true when the tree has not handled the event, which lets the search for a handler
    // go on.
    if (tree && page && page == App().windows_.treeCtrl) return event.Skip(!tree->ProcessEventLocally(event));
    CopyLine(dynamic_cast<wxListBox*>(page), event);
}

wxWindow* ktMainFrame::GetVisiblePage() const {
    const wxNotebook* notebook = App().windows_.notebook;
    return notebook && App().windows_.projectPane->IsShown() ? notebook->GetCurrentPage() : nullptr;
}

/// Tab leads from the project pane to the command window. There it completes words, so Shift or Ctrl lead back.
void ktMainFrame::OnCharHook(wxKeyEvent& event) {
    wxWindow* page = GetVisiblePage();
    wxWindow* input = App().getCommandInputCtrl();
    // This hook sees a key before the focused control does. A key that is not used here must be
    // skipped, or the control would never get it.
    if (event.GetKeyCode() != WXK_TAB || !page || !input || !input->IsShownOnScreen()) return event.Skip();

    if (event.GetEventObject() == page && !event.HasAnyModifiers())
        input->SetFocus();
    else if (event.GetEventObject() == input && (event.ShiftDown() || event.ControlDown()))
        page->SetFocus();
    else
        event.Skip();
}

void ktMainFrame::OnMenuOpening(wxMenuEvent& event) {
    ktTreeViewManager* tree = App().getTreeViewManager();
    if (tree && event.GetMenu() == App().menus_.edit) tree->PreparePaste();
    event.Skip();
}

void ktMainFrame::OnSashDragProjectWindow(wxSashEvent& event) {
    if (event.GetDragStatus() == wxSASH_STATUS_OUT_OF_RANGE) return;
    wxNewSashLayoutWindow* pane =
        event.GetId() == kIdProjectPane ? App().windows_.projectPane : App().windows_.cmdlinePane;
    if (pane) pane->HandleSashDrag(event);
}

void ktMainFrame::OnIdle(wxIdleEvent& event) {
    event.Skip();
    ktTreeCtrl* tree = App().windows_.treeCtrl;
    if (tree && tree->TakeSelectionChange() && App().getTreeViewManager())
        App().UpdateToolBar(App().getTreeViewManager()->FindSelectedProjectNode());
    ResumePendingClose();
}

void ktMainFrame::OnActivate(wxActivateEvent& event) {
    event.Skip();
    if (!event.GetActive()) return;

    // Whoever was typing in the command window goes on there: in the tree, the same keys would delete a node.
    if (wasActive_ && HoldsFocus(*this, App().windows_.cmdlinePane)) return;

    // Until this is set the focus test above does not count, so the first activation puts the
    // focus on the page.
    wasActive_ = true;
    if (wxWindow* page = GetVisiblePage()) page->SetFocus();
}

// Closing

void ktMainFrame::OnCloseWindow(wxCloseEvent& event) {
    const bool refusable = event.CanVeto();
    // The flag is tested first: the question runs its own event loop, in which a second close
    // request can arrive, and that one is refused without asking again.
    if (refusable && (askingToClose_ || !AskToClose())) return event.Veto();

    if (IsCalculating()) {
        AbortCalculation();
        // The frame stays open and OnIdle repeats the close. A forced close comes back forced; a
        // refusable one comes back refusable, so it can still ask about the projects.
        pendingClose_ = refusable ? PendingClose::kAskingToSave : PendingClose::kForced;
        return;
    }
    Raise();
    ktGlobalBlockEditorFrame::CloseFrame();
    // Read while the frame and its panes still exist; Destroy comes last.
    StoreLayout();
    if (ktTreeViewManager* tree = App().getTreeViewManager()) tree->ClearAllViews();
    if (ktNodeViewManager* views = App().getNodeViewManager()) views->ClearAllViews();
    Destroy();
}

/// During a calculation nothing can be saved: the projects are asked about when the close is resumed.
bool ktMainFrame::AskToClose() {
    askingToClose_ = true;
    const bool agreed = IsCalculating()
                            ? wxMessageBox(
                                  "A calculation is in progress.\n\n"
                                  "Are you sure you want to abort the calculation and exit the application?",
                                  GetTitle(), wxOK | wxCANCEL | wxICON_EXCLAMATION, this) == wxOK
                            : !App().getProjectManager() || CanClose(App().getProjectManager());
    if (agreed && !IsCalculating()) {
        ktEjectPage();
        error.display();
    }
    askingToClose_ = false;
    return agreed;
}

void ktMainFrame::ResumePendingClose() {
    // A modal dialog disables the frame or holds the GTK grab. The close stays pending until a
    // later idle event finds neither.
    const bool dialogIsOpen = !IsEnabled() || gtk_grab_get_current();
    if (pendingClose_ == PendingClose::kNone || dialogIsOpen) return;
    if (IsCalculating()) {
        if (running > 0 && !error) AbortCalculation();  // a script has gone on to its next run
        return;
    }
    // A pending error would keep the projects from being saved.
    if (error.code == kErrorUserAbort) error.reset();
    // Close runs OnCloseWindow at once, so exchange has to clear the pending state first. kForced
    // gives Close(true), which cannot be vetoed; kAskingToSave gives Close(false), which goes
    // through AskToClose again.
    Close(std::exchange(pendingClose_, PendingClose::kNone) == PendingClose::kForced);
}

void ktMainFrame::StoreLayout() {
    ktWindowLayout& layout = App().windowLayout;
    layout.mainX = GetPosition().x;
    layout.mainY = GetPosition().y;
    // A frame last stored as 900 x 600 and then maximized keeps 900 x 600, so the normal size is
    // not lost.
    if (!IsIconized() && !IsMaximized()) GetSize(&layout.mainWidth, &layout.mainHeight);
    StorePane(App().windows_.projectPane, layout.projectWindow);
    StorePane(App().windows_.cmdlinePane, layout.cmdlineWindow);
}
