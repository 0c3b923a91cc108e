/*
 * Provides the fixture and helpers for tests of the main window: node types for a small project
 * tree, a simulated user who answers dialogs, and ways to restart the frame, run statements and
 * use the menus. Replies are queued before the action that opens a dialog and are used up in
 * order. The application outlives a test, so the constructor resets what an earlier test may have
 * left, and the destructor closes projects and frame.
 */
#include "mainwindow.h"

#include <wx/filedlg.h>
#include <wx/menu.h>
#include <wx/msgdlg.h>
#include <wx/textdlg.h>

#include "ui/mainwindow/useractions.h"
#include "ui/projects/ktvariablesnode.h"
#include "ui/projects/nodeclipboard.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/pictures.h"

namespace {

// The same signatures serve to register the types and to write and read their blocks; if they
// differed, the blocks would not be recognised.
constexpr TBlockSig kDesignSig{"design", 1, 0};
constexpr TBlockSig kSheetSig{"sheet", 1, 0};
constexpr char kLogName[] = "statements.sct";

bool ReadChildren(ktProjectNode& node, TextBlock& block, const TBlockSig& sig) {
    // A block with another signature is refused before the old children are removed, so the node
    // keeps them.
    if (!block.CheckStartRead(sig)) return false;
    node.ClearNodes();
    node.CreateChildNodes(block);
    return true;
}

bool WriteChildren(ktProjectNode& node, TextBlock& block, const TBlockSig& sig) {
    block.StartWrite(sig, node.getName());
    const bool written = node.WriteChildNodes(block);
    // The block is ended even when a child failed to write, and the failure is still passed on.
    block.EndWrite();
    return written;
}

class SheetView : public ktNodeView {
    KT_DECLARE_CLASS(SheetView)
public:
    bool IsDisplayed() override { return getFrame() != nullptr; }
    bool Display() override {
        // The frame is made at the first display and used again as long as the view has it.
        if (!getFrame()) setFrame(new SheetFrame(this));
        setTitle();
        getFrame()->Show();
        return ktNodeView::Display();
    }
    bool Undisplay() override {
        if (getFrame()) getFrame()->Destroy();
        // Destroy may delete the frame only later, so the view lets go of it now and counts as
        // undisplayed at once.
        setFrame(nullptr);
        return true;
    }
};

void RegisterTypes(ktApp& app) {
    const auto icon = [](const char* name) { return ktGetIcon(name, ktCoreDLLInstanceHandle); };
    const ktClassInfo* top = ktProjectManager::getStaticClassInfo();
    const ktClassInfo* design = Design::getStaticClassInfo();
    const ktClassInfo* sheet = Sheet::getStaticClassInfo();
    const ktClassInfo* item = ktTNView::getStaticClassInfo();
    app.AddMetaDataEntry(top, nullptr, nullptr, nullptr, nullptr, {"", 1, 0}, "Projects", 0, "", icon("tree"), {});
    app.AddMetaDataEntry(design, top, nullptr, nullptr, item, kDesignSig, "Design", kGroupsChildrenByType, "prj",
                         icon("IDI_project"), {});
    // A sheet is entered below a design and below another sheet, which lets MakeProject nest
    // "inner" in "a". It alone has a view of its own.
    app.AddMetaDataEntry(sheet, design, sheet, SheetView::getStaticClassInfo(), item, kSheetSig, "Sheet", 0, "",
                         icon("notes"), {});
    app.AddMetaDataEntry(ktVariablesNode::getStaticClassInfo(), design, nullptr, nullptr, item,
                         ktVariablesNode::getTextBlockSignature(), "Variables", 0, "", icon("variables"), {});
    app.setProjectRootName("Trelion");
}

std::string OutlineBelow(const wxTreeCtrl& tree, const wxTreeItemId& parent) {
    std::string outline;
    wxTreeItemIdValue cookie;
    for (wxTreeItemId item = tree.GetFirstChild(parent, cookie); item; item = tree.GetNextChild(parent, cookie)) {
        const std::string label = FromWx(tree.GetItemText(item));
        // The label is cut before " [", and one without it stays whole. An item a with the child
        // inner, followed by b, gives "a(inner) b".
        outline += (outline.empty() ? "" : " ") + label.substr(0, label.find(" ["));
        if (tree.ItemHasChildren(item)) outline += "(" + OutlineBelow(tree, item) + ")";
    }
    return outline;
}

}  // namespace

KT_IMPLEMENT_CLASS(Design, ktProject)
KT_IMPLEMENT_CLASS(Sheet, ktProjectNode)
KT_IMPLEMENT_CLASS(SheetView, ktNodeView)

bool Design::ReadTB(TextBlock& block) {
    return ReadChildren(*this, block, kDesignSig);
}

bool Design::WriteTB(TextBlock& block) {
    return WriteChildren(*this, block, kDesignSig);
}

bool Sheet::ReadTB(TextBlock& block) {
    return ReadChildren(*this, block, kSheetSig);
}

bool Sheet::WriteTB(TextBlock& block) {
    return WriteChildren(*this, block, kSheetSig);
}

SheetFrame::SheetFrame(ktNodeView* view)
    : ktNodeFrame(view, wxTheApp->GetTopWindow(), wxID_ANY, "", wxDefaultPosition, {300, 200}) {}

// User

int User::Enter(wxDialog* dialog) {
    // An unexpected dialog fails the test and is cancelled, so that it does not wait for a person.
    if (answers_.empty()) {
        const auto* box = dynamic_cast<wxMessageDialog*>(dialog);
        ADD_FAILURE() << "unexpected dialog: " << FromWx(box ? box->GetMessage() : dialog->GetTitle());
        return wxID_CANCEL;
    }
    // The reply is taken out of the queue before it runs, so a dialog that it opens in turn gets
    // the next one.
    const auto answer = std::move(answers_.front());
    answers_.pop_front();
    return answer(*dialog);
}

void User::Presses(int button, const std::string& part) {
    Answers([=](wxDialog& dialog) {
        // The cast to a reference throws if the dialog is of another kind.
        EXPECT_THAT(FromWx(dynamic_cast<wxMessageDialog&>(dialog).GetMessage()), HasSubstr(part));
        return button;
    });
}

void User::Types(const std::string& text) {
    Answers([this, text](wxDialog& dialog) {
        auto& prompt = dynamic_cast<wxTextEntryDialog&>(dialog);
        // The proposed text is kept before it is overwritten, so that a test can check it.
        proposals.push_back(FromWx(prompt.GetValue()));
        prompt.SetValue(ToWx(text));
        return wxID_OK;
    });
}

void User::ChoosesFile(const std::string& path) {
    Answers([path](wxDialog& dialog) {
        auto& files = dynamic_cast<wxFileDialog&>(dialog);
        const auto isChosen = [&] {
            wxArrayString paths;
            files.GetPaths(paths);
            return paths.size() == 1 && paths[0] == ToWx(path);
        };
        // The chooser may still be reading its first folder, and then forgets what it is told.
        EXPECT_TRUE(WaitFor(
            [&] {
                // The path is set again whenever the chooser has not taken it within 1000, until
                // 30000 have passed.
                files.SetPath(ToWx(path));
                return WaitFor(isChosen, 1000);
            },
            30000));
        return wxID_OK;
    });
}

void User::Cancels() {
    Answers([](wxDialog&) { return wxID_CANCEL; });
}

// MainWindow

MainWindow::MainWindow() : frame(static_cast<ktMainFrame*>(app.getMainFrame())) {
    // Types stay registered in the application, so only the first test adds them.
    if (!NodeTypes().FindMetaDataByName("Design")) RegisterTypes(app);
    while (!app.getRecentFiles().empty()) app.EraseFromRecentList(KTString(app.getRecentFiles()[1]));
    app.EnableNewItemToolBar(true);
    tree.setViewMode(ktTreeViewModePlain);
    app.getCommandObj()->commandLogFile = folder.File(kLogName);
    // The whole layout is replaced, so nothing of an earlier test's panes is left.
    Restart([](ktWindowLayout& layout) { layout = {.mainWidth = 1000, .mainHeight = 700}; });
}

MainWindow::~MainWindow() {
    app.getProjectManager()->ProjectCloseAll();
    CloseFrame();
}

void MainWindow::CloseFrame() {
    // There is no frame left when a test has closed it, and then nothing needs to be done. The
    // forced close asks no questions.
    if (frame) frame->Close(true);
    EXPECT_TRUE(WaitFor([&] { return !frame; }));
}

void MainWindow::Restart(const std::function<void(ktWindowLayout&)>& change) {
    CloseFrame();
    // The change comes after the old frame is gone, because closing stores that frame's layout and
    // would overwrite it.
    if (change) change(app.windowLayout);
    frame = new ktMainFrame(nullptr, wxID_ANY, "Trelion");
    app.SetTopWindow(frame);
    tree.Init();
}

void MainWindow::Do(const std::string& statements) {
    app.getCommandObj()->Execute(statements.c_str());
    EXPECT_EQ(TakeError(), "") << statements;
    // What was logged so far is dropped, so the next TakeStatements gives only what the test
    // itself caused.
    TakeStatements();
}

std::string MainWindow::TakeStatements() {
    const std::string log = folder.Read(kLogName);
    // The exchange returns the old mark and moves it to the end: with 25 of 40 bytes taken, the
    // last 15 come back. The log must not get shorter, or substr throws.
    return log.substr(std::exchange(statementsTaken_, log.size()));
}

void MainWindow::MakeProject() {
    // Indices count from 1. When "inner" is added, "a" is the project's only child, so
    // subnodes[1].subnodes[1] means "a"; the order of the lines matters.
    Do("app.addsubnode(design,P)\n"
       "app.subnodes[1].addsubnode(sheet,a)\n"
       "app.subnodes[1].subnodes[1].addsubnode(sheet,inner)\n"
       "app.subnodes[1].addsubnode(sheet,b)\n"
       "app.subnodes[1].addsubnode(ktVariablesNode,v)");
}

SheetFrame* MainWindow::FrameOf(const char* path) {
    const ktNodeView* view = views.FindNodeViewForObject(At(path));
    // Null both for a node without a view and for a view that has no frame.
    return view ? dynamic_cast<SheetFrame*>(view->getFrame()) : nullptr;
}

std::string MainWindow::Outline() {
    return OutlineBelow(TreeCtrl(), TreeCtrl().GetRootItem());
}

wxMenuItem& MainWindow::Item(int id) {
    wxMenu* menu = nullptr;
    wxMenuItem* item = frame->GetMenuBar()->FindItem(id, &menu);
    if (!item) throw std::runtime_error("no menu item " + std::to_string(id));
    // Items are enabled or disabled when their menu opens, so the opening is announced before the
    // item is looked at.
    wxMenuEvent opening(wxEVT_MENU_OPEN, 0, menu);
    frame->ProcessWindowEvent(opening);
    return *item;
}

void MainWindow::Choose(int id) {
    wxMenuItem& item = Item(id);
    // A disabled item fails the test and is not chosen, but the assertion leaves only this
    // function and the caller goes on.
    ASSERT_TRUE(item.IsEnabled()) << FromWx(item.GetItemLabelText());
    item.GetMenu()->SendEvent(id);
}

void MainWindow::SendToTree(int id) {
    wxCommandEvent event(wxEVT_MENU, id);
    TreeCtrl().ProcessWindowEvent(event);
}

void SendMouse(wxWindow& window, wxEventType type, const wxPoint& point) {
    // The event is handled before the call returns and the real pointer does not move. The point
    // is in the window's own coordinates.
    wxMouseEvent event(type);
    event.SetEventObject(&window);
    event.SetPosition(point);
    window.ProcessWindowEvent(event);
}
