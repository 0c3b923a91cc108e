// The application's menu bar, its commands, and the tools that add nodes.

#include <wx/frame.h>
#include <wx/menu.h>
#include <wx/toolbar.h>

#include "common/process/ktrun.h"
#include "ui/application/ktapp.h"
#include "ui/mainwindow/dockingpane.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/mainwindow/projectcommands.h"
#include "ui/mainwindow/useractions.h"
#include "ui/nodes/ktscriptman.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcommandwindow.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/wxtext.h"

namespace {

struct MenuItem {
    int id = wxID_SEPARATOR;
    const char* label = "";
};
constexpr MenuItem kSeparator;

wxMenu* AppendMenu(wxMenuBar& bar, const char* title, std::initializer_list<MenuItem> items) {
    auto* menu = new wxMenu;
    for (const MenuItem& item : items) menu->Append(item.id, item.label);
    bar.Append(menu, title);
    return menu;
}

/// The label of "save", "save as" or "close" for the project of that name.
wxString FileCommandLabel(int id, const wxString& project) {
    switch (id) {
        case kIdSaveProject: return "&Save " + project + "\tCtrl+S";
        case kIdSaveProjectAs: return "Save " + project + " &As...";
        default: return "&Close " + project + "\tCtrl+W";
    }
}

wxString NameOfSelectedProject(const ktTreeViewManager& tree) {
    const auto* selected = dynamic_cast<const ktProject*>(tree.FindSelectedProjectNode());
    const ktProject* root = selected ? selected->getRootProject() : nullptr;
    if (!root) return "Project";
    wxString name = wxControl::EscapeMnemonics(ToWx(root->getName()));
    name.Replace("\t", " ");
    return name;
}

/// The commands of the menu bar and the tool bar that the tree-view manager carries out.
bool IsProjectCommand(int id) {
    return (id >= kIdNewProject && id <= kIdCloseAllProjects) ||
           (id >= kIdFirstRecentProject && id <= kIdLastRecentProject) ||
           (id >= kIdFirstAddSubnode && id <= kIdLastAddSubnode);
}

bool IsHidden(const wxWindow* pane) {
    return pane && !pane->IsShown();
}

void ShowPane(wxNewSashLayoutWindow* pane) {
    if (pane && pane->Show()) pane->RelayoutParent();
}

/// Where the left part of the tool bar ends.
int PositionOfStretch(wxToolBar& toolBar) {
    const int count = static_cast<int>(toolBar.GetToolsCount());
    int position = 0;
    while (position < count && !toolBar.GetToolByPos(position)->IsStretchableSpace()) ++position;
    return position;
}

void InsertAddNodeTools(wxToolBar& toolBar, const std::vector<ktMetaData*>& types) {
    int position = PositionOfStretch(toolBar);
    if (!types.empty() && position > 0 && !toolBar.GetToolByPos(position - 1)->IsSeparator())
        toolBar.InsertSeparator(position++);

    for (int id = kIdFirstAddSubnode; const ktMetaData* type : types) {
        const auto* pictures = dynamic_cast<const ktMetaDataGUI*>(type);
        const bool hasIcon = pictures && pictures->getBitmap().IsOk();
        const wxBitmapBundle icon =
            hasIcon ? pictures->getBitmap() : ktGetBitmapBundle("file1", ktCoreDLLInstanceHandle);
        toolBar.InsertTool(position++, id++, {}, icon, {}, wxITEM_NORMAL, ToWx("Add " + type->typeName));
    }
}

}  // namespace

wxMenuBar* ktApp::CreateMenuBar() {
    auto* bar = new wxMenuBar;
    menus_.file = AppendMenu(*bar, "&File",
                             {{kIdNewProject, "&New Project...\tCtrl+N"},
                              {kIdOpenProject, "&Open Project...\tCtrl+O"},
                              {kIdSaveProject, "&Save Project\tCtrl+S"},
                              {kIdSaveProjectAs, "Save Project &As..."},
                              kSeparator,
                              {kIdCloseProject, "&Close Project\tCtrl+W"},
                              {kIdCloseAllProjects, "C&lose All Projects"},
                              kSeparator,
                              {wxID_EXIT, "E&xit program\tAlt+X"}});
    menus_.edit = AppendMenu(*bar, "&Edit",
                             {{wxID_CUT, "Cu&t\tCtrl+X"},
                              {wxID_COPY, "&Copy\tCtrl+C"},
                              {wxID_PASTE, "&Paste\tCtrl+V"},
                              kSeparator,
                              {wxID_CLEAR, "&Delete\tDelete"}});
    menus_.options = AppendMenu(
        *bar, "&Options", {{kIdApplicationOptions, "&Application..."}, {kIdCommandLineOptions, "&Command-Line..."}});
    menus_.tools = AppendMenu(*bar, "&Tools", {});
    if (ktScriptManager* scripts = getScriptManager()) {
        menus_.scripts = AppendMenu(*bar, "&Scripts", {});
        scripts->getMenus(menus_.scripts);
    }
    menus_.window = AppendMenu(*bar, "&Window",
                               {{kIdCloseAllWindows, "&Close All Windows"},
                                kSeparator,
                                {kIdShowProjectWindow, "Show &Project Window\tCtrl+P"},
                                {kIdShowCommandWindow, "Show &Command-line Window\tCtrl+T"}});
    return bar;
}

bool ktApp::TryAfter(wxEvent& event) {
    if (!IsMenuEvent(event)) return wxApp::TryAfter(event);
    auto* update = dynamic_cast<wxUpdateUIEvent*>(&event);
    const bool handled = update ? UpdateMenuCommand(*update) : RunMenuCommand(event);
    return handled || wxApp::TryAfter(event);
}

bool ktApp::RunMenuCommand(wxEvent& event) {
    switch (event.GetId()) {
        case kIdShowProjectWindow: ShowPane(windows_.projectPane); return true;
        case kIdShowCommandWindow: ShowPane(windows_.cmdlinePane); return true;
        case kIdCommandLineOptions: ktCommandWindow(getMainFrame()).DoExecute(); return true;
        case kIdCloseAllWindows:
            if (nodeViewManager_ && !running && CommitOpenEdits(ProjectManager())) nodeViewManager_->ClearAllViews();
            return true;
        default:
            return IsProjectCommand(event.GetId()) && treeViewManager_ && treeViewManager_->ProcessEventLocally(event);
    }
}

bool ktApp::UpdateMenuCommand(wxUpdateUIEvent& event) {
    switch (const int id = event.GetId()) {
        case kIdShowProjectWindow: event.Enable(!running && IsHidden(windows_.projectPane)); return true;
        case kIdShowCommandWindow: event.Enable(!running && IsHidden(windows_.cmdlinePane)); return true;
        case kIdCommandLineOptions:
        case kIdCloseAllWindows: OnNotRunningUiUpdate(event); return true;
        case kIdSaveProject:
        case kIdSaveProjectAs:
        case kIdCloseProject:
            // The tree's context menu, whose labels are shorter, does not get this far.
            if (treeViewManager_) event.SetText(FileCommandLabel(id, NameOfSelectedProject(*treeViewManager_)));
            [[fallthrough]];
        default:
            if (!IsProjectCommand(id)) return false;
            event.Enable(!running && treeViewManager_);
            if (treeViewManager_) treeViewManager_->ProcessEventLocally(event);
            return true;
    }
}

void ktApp::OnNotRunningUiUpdate(wxUpdateUIEvent& event) {
    event.Enable(!running);
}

void ktApp::UpdateToolBar(ktProjectNode* node) {
    wxToolBar* toolBar = getMainFrame() ? getMainFrame()->GetToolBar() : nullptr;
    if (!toolBar) return;
    if (node) {
        for (int id = kIdFirstAddSubnode; id <= kIdLastAddSubnode; ++id) toolBar->DeleteTool(id);
        if (addNodeTools_) InsertAddNodeTools(*toolBar, NodeTypes().FindChildTypes(node->getClassInfo()));
    }
    toolBar->Realize();
}
