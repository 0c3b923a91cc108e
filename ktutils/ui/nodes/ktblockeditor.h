#pragma once

// The block editor shows the saved state of nodes as text, and has a node read the edited text as if from a file.

#include <wx/frame.h>
#include <wx/notebook.h>
#include <wx/panel.h>
#include <wx/stopwatch.h>

#include <memory>
#include <vector>

#include "common/objects/ktevents.h"
#include "ui/dialogs/textedframe.h"
#include "ui/toolkit/eventtypes.h"

class TextBlock;
class ktProjectNode;
class wxMenuBar;

/// The commands that a block editor offers besides those for editing text.
enum ktBlockEditorFlags : int {
    kBlockEditorSave = 1,
    kBlockEditorApply = 2,
    kBlockEditorRevert = 4,
    kBlockEditorClosePage = 8,
};

/// Asks for the block of a page to be applied. The window handles it for a page with a node; for a bare block it goes
/// on to the parent windows and the application.
class ktBlockEditorEvent : public wxCommandEvent {
public:
    explicit ktBlockEditorEvent(int id = 0, int page = 0, TextBlock* block = nullptr, ktProjectNode* node = nullptr)
        : wxCommandEvent(blockEditorEventType, id), page_(page), block_(block), node_(node) {}

    int GetEditor() const { return page_; }
    TextBlock* GetTextBlock() const { return block_; }
    ktProjectNode* GetNode() const { return node_; }
    bool GetSucceeded() const { return succeeded_; }
    void SetSucceeded(bool succeeded) { succeeded_ = succeeded; }
    wxEvent* Clone() const override { return new ktBlockEditorEvent(*this); }

private:
    int page_;
    TextBlock* block_;
    ktProjectNode* node_;
    bool succeeded_ = false;

    wxDECLARE_DYNAMIC_CLASS(ktBlockEditorEvent);
};

/// The text of one page. It takes no keys during a calculation.
class ktBlockEditorTextCtrl : public TextEdCtrl {
public:
    ktBlockEditorTextCtrl(wxWindow* parent, int id);
};

using ktBlockEditorNotebook = wxNotebook;

/// A tool bar and a page for each edited node or block. Pages count from 0.
class ktBlockEditorWindow : public wxPanel, private ktEventListener {
public:
    static constexpr int kIdClosePage = 2004;

    ktBlockEditorWindow(wxWindow* parent, int id, int toolFlags, const wxPoint& position = wxDefaultPosition,
                        const wxSize& size = wxDefaultSize, long style = wxBORDER_NONE);
    ~ktBlockEditorWindow() override;

    /// Must be called before anything else.
    virtual bool CreateWindows();
    /// The name of a tool's picture.
    virtual wxString GetToolBarBitmap(int id);

    /// The page follows the node from now on. It must be removed before the node goes.
    bool AddEditor(ktProjectNode* node);
    /// The block is not owned, and its text is not shown before LoadFromBlock.
    bool AddEditor(TextBlock* block);
    // These ask nothing. False when there is no such page.
    bool RemoveEditor(ktProjectNode* node);
    bool RemoveEditor(TextBlock* block);
    bool RemoveAllEditors();
    /// Offers to apply a modified page first. False when the page stays: cancelled, or its text could not be applied.
    bool CloseEditor(int page);
    /// -1 when the node has no page.
    int FindEditor(const ktProjectNode* node) const;

    bool LoadFromBlock(int page);
    /// Rewrites the node's pages from the node. Undo brings back the text that this replaces.
    void UpdateBlock(ktProjectNode* node);
    /// Applies a page. False, with the reason in `error`, leaves node and block as they were. A node that is read
    /// makes its children anew: their unmodified pages go, and a modified one passes to the new node of the same path.
    bool SaveToBlock(int page);
    /// Applies the modified pages and shows what went wrong. With `ask`, false when the user cancels or a page that was
    /// to be applied could not be.
    bool UpdateAll(bool ask);
    /// The node's pages are rewritten at idle time.
    void OnNodeChanged(ktProjectNode* node);

    bool getDirty() const;
    /// In the order for applying them: a node's page before those of its children, whose edits it would overwrite.
    std::vector<int> getModifiedPages() const;
    /// Puts a "*" behind the page's title or takes it away. Page -1 is ignored.
    void ShowWindowDirty(int page, bool dirty);
    void ShowCurrentWindowDirty(bool dirty) { ShowWindowDirty(getSelection(), dirty); }
    void ShowNoWindowDirty();

    int getEditorCount() const { return static_cast<int>(pages_.size()); }
    ktBlockEditorNotebook* getNotebook() const { return notebook_; }
    TextBlock* getBlock(int page) const { return PageAt(page).block; }
    /// Null for a bare block.
    ktProjectNode* getNode(int page) const { return PageAt(page).node; }
    ktBlockEditorTextCtrl* getTextCtrl(int page) const { return PageAt(page).text; }
    /// Null without pages.
    ktBlockEditorTextCtrl* getSelectedTextCtrl() const;
    int getSelection() const { return notebook_->GetSelection(); }
    bool setSelection(int page);

    /// For the commands of the tools, which a frame passes on from its menus.
    void OnCommand(wxCommandEvent& event);
    void OnUpdateCommand(wxUpdateUIEvent& event);
    void OnReadBlock(ktBlockEditorEvent& event);

private:
    struct Page {
        std::unique_ptr<TextBlock> ownedBlock;
        TextBlock* block;
        ktBlockEditorTextCtrl* text;
        ktProjectNode* node;
    };

    wxWindow* CreateTools();
    void AddPage(Page page);
    bool RemovePage(int page);
    void SetNodeOfPage(int page, ktProjectNode* node);
    bool SendBlockKeepingEdits(int page);
    const Page& PageAt(int page) const;
    int PageWhere(auto Page::*member, const void* value) const;
    void ShowTitle(int page);
    bool OfferToApply(int page);
    bool SendBlock(int page);
    bool CanDo(int commandId) const;
    void OnEvent(ktEvent& event, int datum) override;
    void OnIdle(wxIdleEvent& event);

    ktBlockEditorNotebook* notebook_ = nullptr;
    std::vector<Page> pages_;
    std::vector<ktProjectNode*> changedNodes_;
    wxStopWatch sinceRefresh_;
    int nextTextId_;
    int toolFlags_;
    bool applying_ = false;
};

/// A frame round a block editor window.
class ktBlockEditorFrame : public wxFrame {
public:
    ktBlockEditorFrame(wxWindow* parent, int id, const wxString& title, int menuFlags,
                       const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                       long style = wxDEFAULT_FRAME_STYLE);

    /// For SetMenuBar; the frame does not install it by itself.
    virtual wxMenuBar* CreateMenuBar();

    /// The window must be the frame's only child.
    bool SetEditorWindow(ktBlockEditorWindow* window);
    ktBlockEditorWindow* getEditorWindow() const { return window_; }

    /// Offers to apply the modified pages.
    void OnCloseWindow(wxCloseEvent& event);

private:
    ktBlockEditorWindow* window_ = nullptr;
    int menuFlags_;
};

/// The application's one block editor.
class ktGlobalBlockEditorFrame : public ktBlockEditorFrame {
public:
    ~ktGlobalBlockEditorFrame() override;

    /// Null while there is none.
    static constinit inline ktGlobalBlockEditorFrame* sm_blockEditorFrame = nullptr;

    static bool CreateFrame();
    static bool ShowFrame();
    /// Shows the node's page, adding it if need be.
    static bool EditBlock(ktProjectNode* node);
    /// Asks nothing. False when the node has no page.
    static bool RemoveBlock(ktProjectNode* node);
    /// Closes the modified pages of a project and its nodes, offering to apply each. False when one stays.
    static bool CloseModifiedBlocks(const ktProjectNode* project);
    static bool CloseFrame();

    bool Destroy() override;

private:
    ktGlobalBlockEditorFrame();
};
