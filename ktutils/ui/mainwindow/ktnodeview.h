#pragma once

// The windows of project nodes. A node type registers a view class; the view opens and closes a ktNodeFrame:
//
//     bool NotesView::IsDisplayed() { return getFrame() != nullptr; }
//     bool NotesView::Display() {                         bool NotesView::Undisplay() {
//         if (!getFrame()) setFrame(new NotesFrame(this));    if (getFrame()) getFrame()->Destroy();
//         setTitle();                                         setFrame(nullptr);
//         getFrame()->Show();                                 return true;
//         return ktNodeView::Display();                   }
//     }

#include <wx/frame.h>
#include <wx/weakref.h>

#include <memory>
#include <unordered_map>

#include "common/objects/ktevents.h"
#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"

class ktProjectNode;

/// Opens, refreshes and closes the window of one node, and remembers where it was.
/// A view and its frame may go in either order: each then finds null for the other.
class ktNodeView : public KTObject, public wxTrackable {
    KT_DECLARE_CLASS(ktNodeView)
public:
    virtual bool IsDisplayed() = 0;
    virtual bool Display();
    /// Is also called when nothing is displayed.
    virtual bool Undisplay() = 0;
    /// Full: the frame is redrawn now, and window messages are processed. Otherwise at the next idle time.
    virtual void OnChange(bool full);

    /// Titles the frame with the node's type and name.
    void setTitle();

    ktProjectNode* getProjectNode() const { return node_; }
    void setProjectNode(ktProjectNode* node) { node_ = node; }
    wxFrame* getFrame() const { return frame_; }
    void setFrame(wxFrame* frame) { frame_ = frame; }
    const wxPoint& getFramePosition() const { return framePosition_; }
    void setFramePosition(const wxPoint& position) { framePosition_ = position; }
    const wxSize& getFrameSize() const { return frameSize_; }
    void setFrameSize(const wxSize& size) { frameSize_ = size; }

protected:
    void OnPublish() override;

private:
    ktProjectNode* node_ = nullptr;
    wxWeakRef<wxFrame> frame_;
    wxPoint framePosition_ = wxDefaultPosition;
    wxSize frameSize_ = wxDefaultSize;
};

/// The view in a statement: the global variable that names it or, while there is none, a statement that defines one
/// followed by its name. Append ".show()" or the like.
KTString getCommandName(const ktNodeView* view);

/// The base of the nodes' windows.
class ktNodeFrame : public wxFrame {
public:
    /// Opens where the view's last frame was closed: `position` is not used, and `size` only for a view's first frame.
    /// The view's frame is not set.
    ktNodeFrame(ktNodeView* view, wxWindow* parent, wxWindowID id, const wxString& title,
                const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                long style = wxDEFAULT_FRAME_STYLE);
    ~ktNodeFrame() override;

    /// Redraws the contents.
    virtual void OnRefreshView() {}
    /// False: the node is about to change. True: it is up to date again, and OnRefreshView follows.
    virtual void OnViewStateChange(bool /*upToDate*/) {}
    /// Hands what is being typed over to the node. False when that cannot be taken: the user has been told why, and the
    /// entry is in front.
    virtual bool CommitEdit() { return true; }

    ktNodeView* getNodeView() const { return view_; }
    void setNodeView(ktNodeView* view) { view_ = view; }
    /// Null once the node is gone, which a closed frame may outlive for a moment.
    ktProjectNode* getProjectNode() const;

    /// Both take effect at the next idle time.
    void MustRaise(bool raise) { mustRaise_ = raise; }
    void setNeedRefresh(bool need) { needRefresh_ = need; }
    bool getNeedRefresh() const { return needRefresh_; }

    /// These stand in an event table: the handlers of a derived class come first, and Skip leads here.
    void OnCloseWindow(wxCloseEvent& event);
    void OnIdle(wxIdleEvent& event);
    void OnActivate(wxActivateEvent& event);
    /// Shows the node as text.
    void OnCommand(wxCommandEvent& event);

private:
    wxWeakRef<ktNodeView> view_;
    bool mustRaise_ = true;
    bool needRefresh_ = false;

    wxDECLARE_ABSTRACT_CLASS(ktNodeFrame);
    wxDECLARE_EVENT_TABLE();
};

/// Owns the view of each node, and makes views and project tree follow what the project manager announces.
/// There is at most one; the project manager must exist before it.
class ktNodeViewManager : public KTObject {
public:
    using ViewMapping = std::unordered_map<ktProjectNode*, std::unique_ptr<ktNodeView>>;

    ktNodeViewManager();
    ~ktNodeViewManager() override;

    static constinit inline ktNodeViewManager* m_nodeViewManager = nullptr;
    static ktNodeViewManager* getNodeViewManager() { return m_nodeViewManager; }

    /// A view of the class that the node's type names, or null. It is not associated yet.
    virtual std::unique_ptr<ktNodeView> CreateNodeViewForObject(ktProjectNode* node);
    /// To show, the view is created if need be; false when the node's type has none.
    bool ShowView(ktProjectNode* node, bool show);

    ktNodeView* FindNodeViewForObject(ktProjectNode* node) const;
    ktProjectNode* FindObjectForNodeView(const ktNodeView* view) const { return view->getProjectNode(); }
    const ViewMapping& getViewMapping() const { return views_; }

    /// Returns the node's view. A node that has one already keeps it, and the new one is deleted.
    ktNodeView* AssociateObjectWithView(ktProjectNode* node, std::unique_ptr<ktNodeView> view);
    /// Hands out the node's view, as it is.
    std::unique_ptr<ktNodeView> DisassociateObjectFromView(ktProjectNode* node, ktNodeView* view = nullptr);
    /// Hands out all views, as they are.
    ViewMapping ClearViewMapping();
    /// Closes the view, then deletes it or hands it out.
    std::unique_ptr<ktNodeView> RemoveView(ktProjectNode* node, bool deleteView);
    std::unique_ptr<ktNodeView> RemoveView(ktNodeView* view, bool deleteView);
    /// Closes and deletes all views.
    bool ClearAllViews();

    // `action` is the id of the menu command that causes such a change; every removal of a node counts as wxID_CUT.

    virtual void OnNotifyNewNode(ktProjectNode* node, int action, bool select);
    virtual void OnNotifyChangeNode(ktProjectNode* node, int action);
    /// False refuses the removal.
    virtual bool OnNotifyDeleteNode(ktProjectNode* node, int action);

    void OnEvent(ktEvent& event, int datum) override;

private:
    ktEventListener listener_;
    ViewMapping views_;
};
