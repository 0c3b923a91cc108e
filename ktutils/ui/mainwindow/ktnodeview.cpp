/*
 * Keeps at most one view for each project node and opens, refreshes and removes these views as the
 * project manager's events report changes. ktNodeViewManager owns the views in a map keyed by
 * node; a view and its frame point at each other, and the frame clears the view's pointer when it
 * is destroyed. A partial change only marks the frame, whose idle handler then does the full
 * refresh. The project tree is kept in step too, parents before children when nodes arrive and
 * children before parents when they go.
 */
#include "ui/mainwindow/ktnodeview.h"

#include <algorithm>
#include <vector>

#include "common/commands/ktcommand.h"
#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/process/ktrun.h"
#include "ui/application/ktapp.h"
#include "ui/mainwindow/commandids.h"
#include "ui/mainwindow/exportfile.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/mainwindow/useractions.h"
#include "ui/nodes/ktblockeditor.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/savedialog.h"
#include "ui/toolkit/wxtext.h"

namespace {

// A copy, so that a loop over it survives changes to the node's own list.
std::vector<ktProjectNode*> ChildrenOf(const ktProjectNode& node) {
    return {node.getNodes().begin(), node.getNodes().end()};
}

KTObject* ShowViewOf(ktProjectNode& node) {
    ktNodeViewManager* manager = ktNodeViewManager::getNodeViewManager();
    manager->ShowView(&node, true);
    // The view is looked up after showing, since handling messages in Display may delete it. Null
    // when the node has no view.
    return manager->FindNodeViewForObject(&node);
}

/// Where a node's first window leaves the project tree free, each a little below the one before.
wxPoint PositionBesideTree(int openWindows) {
    constexpr int kStep = 28;
    constexpr int kStepsToEdge = 8;
    const wxWindow* area = ktApp::getInstance() ? ktApp::getInstance()->getMainWindow() : nullptr;
    if (!area || !area->IsShownOnScreen()) return wxDefaultPosition;
    // With 3 windows open the offset is 84 before scaling; with 8 it is back at 0, so a long row
    // stays near the corner.
    const int offset = area->FromDIP(kStep * (openWindows % kStepsToEdge));
    return area->GetScreenPosition() + wxPoint(offset, offset);
}

void Answer(const ktEvent& question, bool answer) {
    if (question.data2) *static_cast<bool*>(question.data2) = answer;
}

}  // namespace

// ktNodeView

KT_IMPLEMENT_CLASS_NO_FACTORY(ktNodeView, KTObject)

bool ktNodeView::Display() {
    OnChange(true);
    return true;
}

void ktNodeView::OnChange(bool full) {
    // The frame's own code and the window messages may close the frame, and delete this view.
    const wxWeakRef<ktNodeFrame> frame = dynamic_cast<ktNodeFrame*>(getFrame());
    if (!frame) return;

    frame->OnViewStateChange(full);
    // A partial change leaves the work to the next idle event, so many in a row cost one refresh.
    // A full one takes the mark away, because the refresh follows here.
    if (frame) frame->setNeedRefresh(!full);
    if (!frame || !full) return;
    frame->OnRefreshView();
    ktPeekMessage();
}

void ktNodeView::setTitle() {
    if (frame_ && node_) frame_->SetTitle(ToWx(node_->getTypeName() + ": " + node_->getName()));
}

void ktNodeView::OnPublish() {
    PublishFunction(
        "show", [this] { Display(); }, "(): show the view");
    PublishFunction(
        "close", [this] { Undisplay(); }, "(): close the view");
}

// Gives script text whose last part stands for the view. While a macro is recorded it is the bare
// call; otherwise a known variable is used again, or a new one declared: for v1 the text is "Ref&
// v1 = call;" and on the next line "v1".
KTString getCommandName(const ktNodeView* view) {
    ktCommandObject* commands = ktAppBase::getCommandObj();
    const KTString call = getCommandName(view->getProjectNode()) + ".findorcreateview()";
    if (commands->IsRecordingMacro()) return call;  // which may not know the variable
    if (KTString known = commands->getGVARCommandName(view); !known.Empty()) return known;

    const KTString variable = commands->getNewGVARName();
    return "Ref& " + variable + " = " + call + ";\n" + variable;
}

// ktNodeFrame

wxIMPLEMENT_ABSTRACT_CLASS(ktNodeFrame, wxFrame);

// clang-format off
wxBEGIN_EVENT_TABLE(ktNodeFrame, wxFrame)
    EVT_CLOSE(ktNodeFrame::OnCloseWindow)
    EVT_IDLE(ktNodeFrame::OnIdle)
    EVT_ACTIVATE(ktNodeFrame::OnActivate)
    EVT_MENU(kIdShowAsText, ktNodeFrame::OnCommand)
wxEND_EVENT_TABLE()

ktNodeFrame::ktNodeFrame(ktNodeView* view, wxWindow* parent, wxWindowID id, const wxString& title,
                         const wxPoint& position, const wxSize& size, long style)
    : wxFrame(parent, id, title, view ? view->getFramePosition() : position,
              view && view->getFrameSize() != wxDefaultSize ? view->getFrameSize() : size, style),
      view_(view) {
    if (view && view->getFramePosition() != wxDefaultPosition) ktCheckWindowOnScreen(this);
}
// clang-format on

ktNodeFrame::~ktNodeFrame() {
    // The view may have been given another frame by now, whose pointer must stay.
    if (view_ && view_->getFrame() == this) view_->setFrame(nullptr);
}

ktProjectNode* ktNodeFrame::getProjectNode() const {
    return view_ ? view_->getProjectNode() : nullptr;
}

void ktNodeFrame::OnCloseWindow(wxCloseEvent& event) {
    // Without a view the default handling destroys the frame. With one, its place and size are
    // kept for the next frame and Undisplay does the closing.
    if (!view_) return event.Skip();
    view_->setFramePosition(GetPosition());
    view_->setFrameSize(GetSize());
    view_->Undisplay();
}

void ktNodeFrame::OnIdle(wxIdleEvent& event) {
    event.Skip();
    if (std::exchange(mustRaise_, false) && IsShown()) Raise();
    // The mark is cleared before the refresh, so a change reported during it brings another
    // refresh at the next idle event.
    if (!std::exchange(needRefresh_, false) || !view_) return;
    OnViewStateChange(true);
    OnRefreshView();
}

void ktNodeFrame::OnActivate(wxActivateEvent& event) {
    event.Skip();
    // Only when the frame becomes active: the news that it no longer is can arrive after the click in the tree that
    // caused it, and would take the selection away from the node that the user is about to cut or delete.
    ktTreeViewManager* tree = ktTreeViewManager::getTreeViewManager();
    if (tree && event.GetActive()) tree->SelectNode(getProjectNode());
}

void ktNodeFrame::OnCommand(wxCommandEvent& event) {
    ktTreeViewManager* tree = ktTreeViewManager::getTreeViewManager();
    if (!tree) return;
    tree->SelectNode(getProjectNode());
    tree->OnShowAsText(event);
}

// ktNodeViewManager

ktNodeViewManager::ktNodeViewManager() {
    m_nodeViewManager = this;
    listener_.setEventHandler(*this);
    listener_.ListenTo(ktProjectManager::getProjectManager()->getEventNode());
    // ShowViewOf uses the manager without a null test. So this comes after the static pointer is
    // set, and the destructor takes the finder away before it clears the pointer.
    ktProjectNode::setViewFinder(ShowViewOf);
    ktSetFolderFinder(ktFindProjectFolder);
}

ktNodeViewManager::~ktNodeViewManager() {
    ClearAllViews();
    ktSetFolderFinder(nullptr);
    ktProjectNode::setViewFinder(nullptr);
    m_nodeViewManager = nullptr;
}

std::unique_ptr<ktNodeView> ktNodeViewManager::CreateNodeViewForObject(ktProjectNode* node) {
    const ktMetaData* type = node->getNodeType();
    std::unique_ptr<ktNodeView> view = CreateObjectOf<ktNodeView>(type ? type->viewClass : nullptr);
    if (view) view->setProjectNode(node);
    return view;
}

bool ktNodeViewManager::ShowView(ktProjectNode* node, bool show) {
    ktNodeView* view = FindNodeViewForObject(node);
    if (!show) return !view || view->Undisplay();
    if (!view) {
        const auto open = std::ranges::count_if(views_, [](const auto& each) { return each.second->IsDisplayed(); });
        view = AssociateObjectWithView(node, CreateNodeViewForObject(node));
        if (view) view->setFramePosition(PositionBesideTree(static_cast<int>(open)));
    }
    return view && view->Display();
}

ktNodeView* ktNodeViewManager::FindNodeViewForObject(ktProjectNode* node) const {
    const auto found = views_.find(node);
    return found == views_.end() ? nullptr : found->second.get();
}

ktNodeView* ktNodeViewManager::AssociateObjectWithView(ktProjectNode* node, std::unique_ptr<ktNodeView> view) {
    // The map takes ownership. If the node already has a view, try_emplace leaves that one in
    // place, and the view passed in is destroyed when this method returns; a null view is not
    // stored.
    if (view) views_.try_emplace(node, std::move(view));
    return FindNodeViewForObject(node);
}

std::unique_ptr<ktNodeView> ktNodeViewManager::DisassociateObjectFromView(ktProjectNode* node, ktNodeView* /*view*/) {
    // Taking the entry out does not destroy the view, which now belongs to the caller. Null when
    // the node had none.
    auto entry = views_.extract(node);
    return entry ? std::move(entry.mapped()) : nullptr;
}

ktNodeViewManager::ViewMapping ktNodeViewManager::ClearViewMapping() {
    return std::exchange(views_, {});
}

std::unique_ptr<ktNodeView> ktNodeViewManager::RemoveView(ktProjectNode* node, bool deleteView) {
    ShowView(node, false);
    std::unique_ptr<ktNodeView> view = DisassociateObjectFromView(node);
    // With deleteView the local pointer destroys the view on return, so null comes back both then
    // and when there was no view.
    return deleteView ? nullptr : std::move(view);
}

std::unique_ptr<ktNodeView> ktNodeViewManager::RemoveView(ktNodeView* view, bool deleteView) {
    ktProjectNode* node = view->getProjectNode();
    if (view != FindNodeViewForObject(node)) view->Undisplay();
    return RemoveView(node, deleteView);
}

// Ends because RemoveView takes the node out of the map whatever the view answers.
bool ktNodeViewManager::ClearAllViews() {
    // Closing one view may close and remove others.
    while (!views_.empty()) RemoveView(views_.begin()->first, true);
    return true;
}

void ktNodeViewManager::OnNotifyNewNode(ktProjectNode* node, int action, bool select) {
    ktTreeViewManager* tree = ktTreeViewManager::getTreeViewManager();
    const bool cameWithContent = action == kIdOpenProject || action == wxID_PASTE;
    if (tree && (cameWithContent || action == kIdAddMenu || action == kIdNewProject)) {
        tree->ShowObjectInProjectTree(node, true);
        if (select) {
            tree->MakeVisible(node);
            tree->SelectNode(node);
        }
    }
    // Only the node that was added is selected, not its children.
    for (ktProjectNode* child : ChildrenOf(*node)) OnNotifyNewNode(child, action, false);
    if (tree && cameWithContent && node->IsRootProject()) tree->ExpandNode(node);
}

void ktNodeViewManager::OnNotifyChangeNode(ktProjectNode* node, int /*action*/) {
    if (ktTreeViewManager* tree = ktTreeViewManager::getTreeViewManager()) tree->MakeVisible(node);
}

bool ktNodeViewManager::OnNotifyDeleteNode(ktProjectNode* node, int action) {
    // Children first, so that a node's view and tree entry outlast those below it.
    for (ktProjectNode* child : ChildrenOf(*node)) OnNotifyDeleteNode(child, action);
    ktGlobalBlockEditorFrame::RemoveBlock(node);
    RemoveView(node, true);
    if (ktTreeViewManager* tree = ktTreeViewManager::getTreeViewManager())
        tree->RemoveObjectFromProjectTree(node, true);
    return true;
}

void ktNodeViewManager::OnEvent(ktEvent& event, int /*datum*/) {
    // For these events data1 must hold a ktProjectNode pointer. What data2 points to depends on
    // the id: a bool for the answer, a bool for a full refresh, or the file name of an opened
    // project.
    auto* node = static_cast<ktProjectNode*>(event.data1);
    ktApp* app = ktApp::getInstance();
    switch (event.id) {
        case KTEVT_NODE_ADDED: return OnNotifyNewNode(node, kIdAddMenu, true);
        case KTEVT_NODE_PASTED: return OnNotifyNewNode(node, wxID_PASTE, true);
        case KTEVT_NODE_REMOVING: return Answer(event, OnNotifyDeleteNode(node, wxID_CUT));
        case KTEVT_NODE_REFRESH:
            if (ktNodeView* view = FindNodeViewForObject(node)) view->OnChange(*static_cast<bool*>(event.data2));
            return;
        case KTEVT_NODE_RENAMED:
            if (ktNodeView* view = FindNodeViewForObject(node)) view->setTitle();
            return OnNotifyChangeNode(node, kIdRename);
        case KTEVT_PROJECT_FILENAME_SET: return OnNotifyChangeNode(node, kIdRename);
        case KTEVT_PROJECT_OPENED:
            OnNotifyNewNode(node, kIdOpenProject, true);
            // An open project leaves the recent list and comes back when it closes, provided that
            // its file exists.
            if (app && !error) app->EraseFromRecentList(sFullPath(*static_cast<KTString*>(event.data2)));
            return;
        case KTEVT_PROJECT_CLOSING:
            if (const auto* project = dynamic_cast<ktProject*>(node);
                project && app && ktFileExists(project->getFilename()))
                app->InsertOrReorderRecentList(project->getFilename());
            return Answer(event, OnNotifyDeleteNode(node, kIdCloseProject));
    }
}
