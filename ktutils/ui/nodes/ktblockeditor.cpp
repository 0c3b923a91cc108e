// The block editor's window with its pages. Its frames are in ktblockeditorframe.cpp.

#include "ui/nodes/ktblockeditor.h"

#include <wx/app.h>
#include <wx/msgdlg.h>
#include <wx/scopeguard.h>
#include <wx/sizer.h>
#include <wx/toolbar.h>

#include <algorithm>

#include "common/commands/statementtext.h"
#include "common/containers/indexfault.h"
#include "common/errors/kterror.h"
#include "common/files/ktpaths.h"
#include "common/files/textblock.h"
#include "common/process/ktrun.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/projects/damagedtext.h"
#include "ui/projects/ktprojnode.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/wxtext.h"

wxIMPLEMENT_DYNAMIC_CLASS(ktBlockEditorEvent, wxCommandEvent);

namespace {

constexpr int kIdNotebook = 2000;
constexpr int kIdToolBar = 2003;
constexpr int kIdFirstText = 2100;
constexpr long kRefreshMilliseconds = 50;
constexpr char kDirtyMark = '*';

struct Tool {
    int id;
    int flag;  ///< 0: always there
    const char* picture;
    const char* help;
};

constexpr Tool kTools[] = {
    {ktBlockEditorWindow::kIdClosePage, kBlockEditorClosePage, "closeed", "Close panel"},
    {wxID_SAVE, kBlockEditorSave, "save", "Save to disk"},
    {wxID_APPLY, kBlockEditorApply, "apply", "Commit changes"},
    {wxID_REVERT, kBlockEditorRevert, "revert", "Revert (discard changes)"},
    {wxID_COPY, 0, "copy", "Copy"},
    {wxID_CUT, 0, "cut", "Cut"},
    {wxID_PASTE, 0, "paste", "Paste"},
    {wxID_UNDO, 0, "undo", "Undo last command"},
    {wxID_REDO, 0, "redo", "Redo last command"},
};

void ReportUnappliedText() {
    error.set("The text could not be applied due to syntax errors.\nSee the Warnings window for details.");
}

/// False, with the reason in `error`, unless the text is exactly one block.
bool ParseBlock(KTString text, TextBlock& block) {
    text.GSub("\r\n", "\n");
    FBuff source(text.Str());
    source.getcl();
    if (!block.LoadBlock(source)) {
        if (error) return false;
        SyntaxErr("Expected \"begin\" in line:\n   %s\n", Excerpt(Trimmed(source.getLastLine())).Chars());
    } else {
        // One "end" too many would cut off all that follows it.
        source.getcl();
        const std::string_view rest = source.NextLine();
        if (rest.empty()) return true;
        SyntaxErr("Text behind the end of the block in line:\n   %s\n", Excerpt(Trimmed(rest)).Chars());
    }
    ReportUnappliedText();
    return false;
}

TextBlock BlockOf(ktProjectNode& node) {
    TextBlock block;
    node.WriteTB(block);
    return block;
}

/// After a failed reading, which may have emptied the node.
void ReadBack(ktProjectNode& node, const TextBlock& before) {
    const ErrorSetAside failure;
    if (BlockOf(node).Text() == before.Text()) return;
    FBuff text{std::string(before.Text())};  // a project may keep damaged text
    if (TextBlock block; ktLoadProjectBlock(block, text)) node.ReadTB(block);
}

/// Reading has replaced the children without a word to the project tree.
void PrepareAndShow(ktProjectNode& node) {
    const ErrorSetAside syntaxErrors;
    node.Prepare();
    node.setPrepared();
    if (ktNodeViewManager* views = ktNodeViewManager::getNodeViewManager()) {
        for (ktProjectNode* child : List<ktProjectNode*>(node.getNodes()))
            views->OnNotifyNewNode(child, wxID_PASTE, false);
    }
}

}  // namespace

ktBlockEditorTextCtrl::ktBlockEditorTextCtrl(wxWindow* parent, int id) : TextEdCtrl(parent) {
    SetId(id);
    for (const auto& type : {wxEVT_KEY_DOWN, wxEVT_CHAR}) Bind(type, [](wxKeyEvent& event) { event.Skip(!running); });
}

// The window

ktBlockEditorWindow::ktBlockEditorWindow(wxWindow* parent, int id, int toolFlags, const wxPoint& position,
                                         const wxSize& size, long style)
    : wxPanel(parent, id, position, size, style), nextTextId_(kIdFirstText), toolFlags_(toolFlags) {
    for (const Tool& tool : kTools) {
        Bind(wxEVT_MENU, &ktBlockEditorWindow::OnCommand, this, tool.id);
        Bind(wxEVT_UPDATE_UI, &ktBlockEditorWindow::OnUpdateCommand, this, tool.id);
    }
    Bind(wxEventTypeTag<ktBlockEditorEvent>(blockEditorEventType), &ktBlockEditorWindow::OnReadBlock, this);
    Bind(wxEVT_IDLE, &ktBlockEditorWindow::OnIdle, this);
}

ktBlockEditorWindow::~ktBlockEditorWindow() {
    DestroyChildren();  // their handlers use the pages
}

bool ktBlockEditorWindow::CreateWindows() {
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(CreateTools(), wxSizerFlags().Expand());
    notebook_ = new ktBlockEditorNotebook(this, kIdNotebook);
    sizer->Add(notebook_, wxSizerFlags(1).Expand());
    SetSizer(sizer);
    return true;
}

wxWindow* ktBlockEditorWindow::CreateTools() {
    auto* bar =
        new wxToolBar(this, kIdToolBar, wxDefaultPosition, wxDefaultSize, wxTB_HORIZONTAL | wxTB_FLAT | wxBORDER_NONE);
    const bool hasFileTools = toolFlags_ & (kBlockEditorSave | kBlockEditorApply | kBlockEditorRevert);
    for (const Tool& tool : kTools) {
        if (tool.flag && !(toolFlags_ & tool.flag)) continue;
        if ((tool.id == wxID_COPY && hasFileTools) || tool.id == wxID_UNDO) bar->AddSeparator();
        ktAddTool(bar, tool.id, FromWx(GetToolBarBitmap(tool.id)), tool.help, ktCoreDLLInstanceHandle);
    }
    bar->Realize();
    return bar;
}

wxString ktBlockEditorWindow::GetToolBarBitmap(int id) {
    const Tool* tool = std::ranges::find(kTools, id, &Tool::id);
    return tool == std::end(kTools) ? "" : tool->picture;
}

// Pages

const ktBlockEditorWindow::Page& ktBlockEditorWindow::PageAt(int page) const {
    if (page < 0 || page >= getEditorCount()) ktIndexFault("code error in ktBlockEditorWindow - no page %d", page);
    return pages_[page];
}

/// The first, or -1.
int ktBlockEditorWindow::PageWhere(auto Page::*member, const void* value) const {
    const auto found = std::ranges::find(pages_, value, member);
    return !value || found == pages_.end() ? -1 : static_cast<int>(found - pages_.begin());
}

int ktBlockEditorWindow::FindEditor(const ktProjectNode* node) const {
    return PageWhere(&Page::node, node);
}

bool ktBlockEditorWindow::AddEditor(ktProjectNode* node) {
    auto block = std::make_unique<TextBlock>();
    TextBlock* shown = block.get();
    AddPage({.ownedBlock = std::move(block), .block = shown, .text = nullptr, .node = nullptr});
    SetNodeOfPage(getEditorCount() - 1, node);
    return LoadFromBlock(getEditorCount() - 1);
}

bool ktBlockEditorWindow::AddEditor(TextBlock* block) {
    AddPage({.ownedBlock = nullptr, .block = block, .text = nullptr, .node = nullptr});
    return true;
}

void ktBlockEditorWindow::AddPage(Page page) {
    auto* text = page.text = new ktBlockEditorTextCtrl(notebook_, nextTextId_++);
    text->Bind(wxEVT_TEXT, [this, text](wxCommandEvent& event) {
        event.Skip();
        ShowWindowDirty(PageWhere(&Page::text, text), true);
    });
    pages_.push_back(std::move(page));
    notebook_->AddPage(text, {}, true);
    ShowTitle(getEditorCount() - 1);
}

bool ktBlockEditorWindow::RemoveEditor(ktProjectNode* node) {
    return RemovePage(FindEditor(node));
}

bool ktBlockEditorWindow::RemoveEditor(TextBlock* block) {
    return RemovePage(PageWhere(&Page::block, block));
}

bool ktBlockEditorWindow::RemoveAllEditors() {
    while (!pages_.empty()) RemovePage(getEditorCount() - 1);
    return true;
}

bool ktBlockEditorWindow::RemovePage(int page) {
    if (page < 0) return false;
    SetNodeOfPage(page, nullptr);
    pages_.erase(pages_.begin() + page);
    notebook_->DeletePage(page);
    return true;
}

/// The page's text stays. Without a node it is the page of a bare block.
void ktBlockEditorWindow::SetNodeOfPage(int page, ktProjectNode* node) {
    ktProjectNode* former = std::exchange(pages_[page].node, node);
    if (former && FindEditor(former) < 0) {
        RemoveSource(former->getEventNode());
        std::erase(changedNodes_, former);
    }
    if (!node) return;
    *getBlock(page) = BlockOf(*node);
    ListenTo(node->getEventNode(), KTEVT_NODE_MODIFIED);
}

bool ktBlockEditorWindow::CloseEditor(int page) {
    const ktBlockEditorTextCtrl* text = getTextCtrl(page);
    const bool mayClose = OfferToApply(page);
    if (mayClose) RemovePage(PageWhere(&Page::text, text));
    error.display();
    return mayClose;
}

ktBlockEditorTextCtrl* ktBlockEditorWindow::getSelectedTextCtrl() const {
    return notebook_ ? dynamic_cast<ktBlockEditorTextCtrl*>(notebook_->GetCurrentPage()) : nullptr;
}

bool ktBlockEditorWindow::setSelection(int page) {
    ktBlockEditorTextCtrl* text = getTextCtrl(page);
    notebook_->SetSelection(page);
    text->SetFocus();
    return true;
}

// Titles

void ktBlockEditorWindow::ShowTitle(int page) {
    const Page& shown = PageAt(page);
    const bool namedByNode = shown.node && TextView(shown.block->getName()).empty();
    const KTString name = sFileNameOnly(namedByNode ? shown.node->getName().Chars() : shown.block->getName());
    notebook_->SetPageText(page, ToWx(name));
}

void ktBlockEditorWindow::ShowWindowDirty(int page, bool dirty) {
    if (page < 0) return;
    if (!dirty) return ShowTitle(page);
    if (const wxString title = notebook_->GetPageText(page); !title.EndsWith(kDirtyMark))
        notebook_->SetPageText(page, title + kDirtyMark);
}

void ktBlockEditorWindow::ShowNoWindowDirty() {
    for (int page = 0; page < getEditorCount(); ++page) ShowWindowDirty(page, false);
}

bool ktBlockEditorWindow::getDirty() const {
    return std::ranges::any_of(pages_, [](const Page& page) { return page.text->IsModified(); });
}

std::vector<int> ktBlockEditorWindow::getModifiedPages() const {
    std::vector<int> modified;
    for (int page = 0; page < getEditorCount(); ++page)
        if (getTextCtrl(page)->IsModified()) modified.push_back(page);
    std::ranges::stable_sort(modified, {}, [this](int page) { return getNode(page) ? getNode(page)->getDepth() : 0; });
    return modified;
}

// From the nodes to the pages

bool ktBlockEditorWindow::LoadFromBlock(int page) {
    getTextCtrl(page)->Load(ToWx(getBlock(page)->Text()));
    ShowWindowDirty(page, false);
    return true;
}

void ktBlockEditorWindow::UpdateBlock(ktProjectNode* node) {
    for (int page = 0; page < getEditorCount(); ++page) {
        if (getNode(page) != node) continue;
        *getBlock(page) = BlockOf(*node);
        ktBlockEditorTextCtrl& text = *getTextCtrl(page);
        if (const wxString fresh = ToWx(getBlock(page)->Text()); fresh != text.GetValue()) {
            text.SetValue(fresh);  // unlike Load, an edit that can be undone
            text.SetInsertionPoint(0);
        }
        text.DiscardEdits();
        ShowWindowDirty(page, false);
    }
}

void ktBlockEditorWindow::OnEvent(ktEvent& event, int) {
    OnNodeChanged(static_cast<ktProjectNode*>(event.data1));
}

void ktBlockEditorWindow::OnNodeChanged(ktProjectNode* node) {
    if (std::ranges::find(changedNodes_, node) == changedNodes_.end()) changedNodes_.push_back(node);
}

void ktBlockEditorWindow::OnIdle(wxIdleEvent& event) {
    event.Skip();
    // A node is written only between runs: one may be reading it just now, or have an error pending that would cut
    // the text short.
    if (changedNodes_.empty() || applying_ || running || error) return;
    if (sinceRefresh_.Time() < kRefreshMilliseconds) return event.RequestMore();

    for (ktProjectNode* node : std::exchange(changedNodes_, {})) UpdateBlock(node);
    sinceRefresh_.Start();
}

// From the pages to the nodes

bool ktBlockEditorWindow::SaveToBlock(int page) {
    const ErrorSetAside errorsOfOtherPages;
    applying_ = true;
    wxON_BLOCK_EXIT_SET(applying_, false);

    ktBlockEditorTextCtrl* text = getTextCtrl(page);
    TextBlock& block = *getBlock(page);
    TextBlock edited;
    if (!ParseBlock(FromWx(text->GetValue()), edited)) return false;
    edited.setName(block.getName());

    const TextBlock before = std::exchange(block, edited);
    const bool applied = SendBlockKeepingEdits(page);
    page = PageWhere(&Page::text, text);
    if (page < 0) return applied;
    if (!applied) {
        block = before;  // for Revert
        return false;
    }

    text->DiscardEdits();
    ShowWindowDirty(page, false);
    if (ktProjectNode* node = getNode(page)) RaisePropChanged(node->getEventNode());
    return true;
}

/// A modified page below the node lets go of its own node meanwhile, so that it is not removed with it.
bool ktBlockEditorWindow::SendBlockKeepingEdits(int page) {
    const ktProjectNode* top = getNode(page);
    std::vector<std::pair<const ktBlockEditorTextCtrl*, KTString>> pathsOfEdits;
    for (const int other : getModifiedPages()) {
        const ktProjectNode* node = getNode(other);
        if (!node || node == top || !node->IsWithin(top)) continue;
        pathsOfEdits.emplace_back(getTextCtrl(other), getRelativePathName(node, top));
        SetNodeOfPage(other, nullptr);
    }
    const bool applied = SendBlock(page);

    const ErrorSetAside failure;
    for (const auto& [text, path] : pathsOfEdits) SetNodeOfPage(PageWhere(&Page::text, text), top->FindNode(path));
    return applied;
}

bool ktBlockEditorWindow::SendBlock(int page) {
    ktBlockEditorEvent event(GetId(), page, getBlock(page), getNode(page));
    event.SetEventObject(this);
    if (!ProcessWindowEvent(event)) error.set("Your changes could not be applied.");
    return event.GetSucceeded();
}

void ktBlockEditorWindow::OnReadBlock(ktBlockEditorEvent& event) {
    ktProjectNode* node = event.GetNode();
    if (!node) return event.Skip();

    const TextBlock before = BlockOf(*node);
    if (error) return;  // there would be no way back
    node->setPrepared(false);
    ResetSyntaxErrFlag();
    event.SetSucceeded(node->ReadTB(*event.GetTextBlock()) && !ktHasFailedBeyondSyntax());
    const bool hadSyntaxErrors = GetSyntaxErrFlag();
    if (!event.GetSucceeded()) ReadBack(*node, before);
    PrepareAndShow(*node);

    if (!event.GetSucceeded())
        ReportUnappliedText();
    else if (hadSyntaxErrors)
        error.set("Parts of the text could not be applied due to syntax errors.\nSee the Warnings window for details.");
}

/// True when the page's text may be dropped now.
bool ktBlockEditorWindow::OfferToApply(int page) {
    const ktBlockEditorTextCtrl* text = getTextCtrl(page);
    if (!text->IsModified()) return true;

    const KTString name = getNode(page) ? getNode(page)->getName().Chars() : getBlock(page)->getName();
    const int answer = wxMessageBox(ToWx("Commit changes to " + name + "?"), "Block Editor",
                                    wxYES_NO | wxCANCEL | wxCENTRE | wxICON_QUESTION, this);
    if (answer != wxYES) return answer == wxNO;
    page = PageWhere(&Page::text, text);  // a remote client may have deleted nodes meanwhile
    return page < 0 || (!running && SaveToBlock(page));
}

bool ktBlockEditorWindow::UpdateAll(bool ask) {
    std::vector<const ktBlockEditorTextCtrl*> modified;
    for (const int page : getModifiedPages()) modified.push_back(getTextCtrl(page));

    bool agreed = true;
    for (const ktBlockEditorTextCtrl* text : modified) {
        const int page = PageWhere(&Page::text, text);
        if (page < 0) continue;
        if (ask)
            agreed = OfferToApply(page);
        else
            SaveToBlock(page);
        if (!agreed) break;
    }
    error.display();
    return agreed;
}

// Commands

bool ktBlockEditorWindow::CanDo(int commandId) const {
    const ktBlockEditorTextCtrl* text = getSelectedTextCtrl();
    if (running || !text) return false;
    switch (commandId) {
        case wxID_SAVE: return text->IsModified();
        case wxID_APPLY:
        case wxID_REVERT: return getDirty();
        case kIdClosePage: return true;
        default: return text->CanDo(commandId);
    }
}

void ktBlockEditorWindow::OnUpdateCommand(wxUpdateUIEvent& event) {
    event.Enable(CanDo(event.GetId()));
}

void ktBlockEditorWindow::OnCommand(wxCommandEvent& event) {
    if (!CanDo(event.GetId())) return;
    switch (event.GetId()) {
        case wxID_SAVE: break;  // for derived editors
        case wxID_APPLY: UpdateAll(false); break;
        case wxID_REVERT:
            for (int page = 0; page < getEditorCount(); ++page) LoadFromBlock(page);
            break;
        case kIdClosePage: CloseEditor(getSelection()); break;
        default: getSelectedTextCtrl()->Do(event.GetId());
    }
    error.display();
}
