/*
 * Provides the window around a block editor, and the single shared instance that the application
 * uses. The base frame hands the editing commands to its editor window and has that window update
 * its pages before it closes. The global frame registers itself in sm_blockEditorFrame, and the
 * functions after it work through that pointer; showing the frame or editing a block creates it
 * when there is none. Closing clears the pointer at once, although the frame is deleted later, so
 * the next request gets a new frame.
 */
#include <wx/app.h>
#include <wx/menu.h>

#include "ui/mainwindow/useractions.h"
#include "ui/nodes/ktblockeditor.h"
#include "ui/projects/ktprojnode.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/windowowner.h"

namespace {

constexpr int kIdGlobalWindow = 1056;
constexpr int kIdGlobalFrame = 1057;
constexpr int kGlobalTools = kBlockEditorApply | kBlockEditorRevert | kBlockEditorClosePage;

/// -1 when there is none.
int FindModifiedPage(const ktBlockEditorWindow& window, const ktProjectNode* top) {
    // Takes the first modified page whose node lies within `top`; a page without a node is passed
    // over.
    for (const int page : window.getModifiedPages())
        if (window.getNode(page) && window.getNode(page)->IsWithin(top)) return page;
    return -1;
}

}  // namespace

ktBlockEditorFrame::ktBlockEditorFrame(wxWindow* parent, int id, const wxString& title, int menuFlags,
                                       const wxPoint& position, const wxSize& size, long style)
    : wxFrame(parent, id, title, position, size, style), menuFlags_(menuFlags) {
    SetIcon(ktGetIcon("blocked", ktCoreDLLInstanceHandle));

    // Neither handler calls Skip, so a frame without an editor window swallows these commands.
    const auto pass = [this](wxCommandEvent& event) {
        if (window_) window_->OnCommand(event);
    };
    const auto passUpdate = [this](wxUpdateUIEvent& event) {
        if (window_) window_->OnUpdateCommand(event);
    };
    for (const int command :
         {wxID_SAVE, wxID_APPLY, wxID_REVERT, wxID_CUT, wxID_COPY, wxID_PASTE, wxID_UNDO, wxID_REDO}) {
        Bind(wxEVT_MENU, pass, command);
        Bind(wxEVT_UPDATE_UI, passUpdate, command);
    }
    const auto close = [this](wxCommandEvent&) { Close(); };
    Bind(wxEVT_MENU, close, wxID_CLOSE);
    Bind(wxEVT_CLOSE_WINDOW, &ktBlockEditorFrame::OnCloseWindow, this);
}

wxMenuBar* ktBlockEditorFrame::CreateMenuBar() {
    auto* file = new wxMenu;
    if (menuFlags_ & kBlockEditorSave) file->Append(wxID_SAVE, "&Save\tCtrl+S", "Save the text file to disk");
    if (menuFlags_ & kBlockEditorApply) file->Append(wxID_APPLY, "&Update\tCtrl+U", "Update the text file");
    if (menuFlags_ & kBlockEditorRevert)
        file->Append(wxID_REVERT, "&Revert\tCtrl+R", "Revert changes to the text file");
    // With none of the three flags set, Close stands alone and needs no line above it.
    if (file->GetMenuItemCount() > 0) file->AppendSeparator();
    file->Append(wxID_CLOSE, "&Close\tCtrl+W", "Close the editor");

    auto* edit = new wxMenu;
    edit->Append(wxID_UNDO, "Undo\tCtrl+Z", "Undo the last command");
    edit->Append(wxID_REDO, "Redo\tCtrl+Y", "Redo the last command");
    edit->AppendSeparator();
    edit->Append(wxID_CUT, "Cu&t\tCtrl+X", "Cut the current selection");
    edit->Append(wxID_COPY, "&Copy\tCtrl+C", "Copy the current selection");
    edit->Append(wxID_PASTE, "&Paste\tCtrl+V", "Paste text into the editor");

    auto* bar = new wxMenuBar;
    bar->Append(file, "&File");
    bar->Append(edit, "&Edit");
    return bar;
}

bool ktBlockEditorFrame::SetEditorWindow(ktBlockEditorWindow* window) {
    window_ = window;
    return true;
}

void ktBlockEditorFrame::OnCloseWindow(wxCloseEvent& event) {
    // UpdateAll runs even when the close can't be refused; only its failure is then ignored. After
    // Close() a failed update keeps the frame open, after Close(true) the frame goes all the same.
    if (window_ && !window_->UpdateAll(true) && event.CanVeto()) return event.Veto();
    Destroy();
}

// The application's block editor

ktGlobalBlockEditorFrame::ktGlobalBlockEditorFrame()
    : ktBlockEditorFrame(TopWindow(), kIdGlobalFrame, "Block Editor", kGlobalTools | kBlockEditorSave,
                         wxDefaultPosition, wxWindow::FromDIP(wxSize(500, 300), TopWindow()),
                         ktFrameStyle(TopWindow())) {
    // Registering here lets CreateFrame drop the result of `new`.
    sm_blockEditorFrame = this;
    SetEditorWindow(new ktBlockEditorWindow(this, kIdGlobalWindow, kGlobalTools));
    getEditorWindow()->CreateWindows();

    // The keys of the menus that this frame does without.
    const wxAcceleratorEntry keys[] = {{wxACCEL_CTRL, 'U', wxID_APPLY}, {wxACCEL_CTRL, 'W', wxID_CLOSE}};
    SetAcceleratorTable(wxAcceleratorTable(std::size(keys), keys));
}

ktGlobalBlockEditorFrame::~ktGlobalBlockEditorFrame() {
    // Another frame may have been registered between Destroy and this deletion; the comparison
    // keeps its pointer intact.
    if (sm_blockEditorFrame == this) sm_blockEditorFrame = nullptr;
}

/// The frame lives on until idle time, but must get no more pages.
bool ktGlobalBlockEditorFrame::Destroy() {
    // OnCloseWindow gets here through the virtual call. The pointer is cleared first, so that
    // nothing that runs during RemoveAllEditors can find this frame through it.
    if (sm_blockEditorFrame == this) sm_blockEditorFrame = nullptr;
    getEditorWindow()->RemoveAllEditors();
    return ktBlockEditorFrame::Destroy();
}

bool ktGlobalBlockEditorFrame::CreateFrame() {
    if (!sm_blockEditorFrame) new ktGlobalBlockEditorFrame;
    return true;
}

bool ktGlobalBlockEditorFrame::ShowFrame() {
    CreateFrame();
    sm_blockEditorFrame->Iconize(false);
    sm_blockEditorFrame->Show();
    sm_blockEditorFrame->Raise();
    return true;
}

bool ktGlobalBlockEditorFrame::EditBlock(ktProjectNode* node) {
    CreateFrame();
    ktBlockEditorWindow& window = *sm_blockEditorFrame->getEditorWindow();
    // A node gets one page: a negative index means that it has none yet.
    if (window.FindEditor(node) < 0) window.AddEditor(node);
    ShowFrame();
    return window.setSelection(window.FindEditor(node));
}

bool ktGlobalBlockEditorFrame::RemoveBlock(ktProjectNode* node) {
    // Unlike EditBlock, this makes no frame: without one the answer is false.
    return sm_blockEditorFrame && sm_blockEditorFrame->getEditorWindow()->RemoveEditor(node);
}

bool ktGlobalBlockEditorFrame::CloseModifiedBlocks(const ktProjectNode* project) {
    // Each round looks up the frame, the window and the page afresh, so nothing found before
    // CloseEditor is used after it. The first page that refuses to close ends the search with
    // false; no frame or no modified page gives true.
    while (sm_blockEditorFrame) {
        ktBlockEditorWindow& window = *sm_blockEditorFrame->getEditorWindow();
        const int page = FindModifiedPage(window, project);
        if (page < 0) break;
        window.setSelection(page);
        if (!window.CloseEditor(page)) return false;
    }
    return true;
}

bool ktGlobalBlockEditorFrame::CloseFrame() {
    if (sm_blockEditorFrame) sm_blockEditorFrame->Close(true);
    return true;
}
