/*
 * Gives the guide windows their common commands, refreshes and closing. OnMenuEvent brings the
 * window up to date and passes the command to OnMenuCommand, where commands on the node, printing
 * and exporting run as statements through Run. Changed variables and materials only set a flag;
 * RefreshNow does the work later, at the latest before a command or a picture needs it.
 * OnCloseFrame cuts the frame off from its node, after which commands and refreshes do nothing.
 */
#include <wx/app.h>
#include <wx/filedlg.h>
#include <wx/menu.h>

#include <filesystem>

#include "common/commands/ktcommand.h"
#include "common/commands/statement.h"
#include "common/files/ktpaths.h"
#include "common/materials/materbase.h"
#include "common/parameters/ktnamespace.h"
#include "common/process/ktprocess.h"
#include "common/process/ktrun.h"
#include "ui/application/ktappbase.h"
#include "ui/mainwindow/useractions.h"
#include "ui/nodes/frameview.h"
#include "ui/printing/export.h"
#include "ui/printing/print.h"
#include "ui/projects/nodeclipboard.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/windowowner.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/frames/wgframes.h"
#include "wx/wglib/nodes/wgslabwgnode.h"
#include "wx/wglib/nodes/wguidenode.h"
#include "wx/wglib/plots/wgwindows.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(wgNodeFrame, KTObject)

namespace {

const wxSize kFirstSize(680, 480);
const wxSize kSmallestSize(450, 280);

/// Not from within the close event of the node's own window.
void DeleteNodeLater(ktProjectNode& node) {
    // The call waits until the current event is done. By then the node may be gone, which the
    // watcher tells, or a calculation may have started; in both cases nothing is deleted.
    wxTheApp->CallAfter([watched = std::make_shared<WatchedNode>(&node)] {
        if (!*watched || running) return;
        wgNodeFrame::Run("Del " + GetCmdName(watched->get()));
        error.display();
    });
}

}  // namespace

wgNodeFrame::wgNodeFrame(ktNodeView* view, wxWindow* parent)
    : ktNodeFrame(view, parent, wxID_ANY, "title", wxDefaultPosition, FromDIP(kFirstSize, parent),
                  ktFrameStyle(parent)) {
    SetExtraStyle(GetExtraStyle() | wxWS_EX_BLOCK_EVENTS);  // the main window has other commands under our ids
    SetMinSize(FromDIP(kSmallestSize));
    CreateToolBar();
    CreateStatusBar();

    Bind(wxEVT_MENU, &wgNodeFrame::OnMenuEvent, this);
    Bind(wxEVT_CHAR_HOOK, &wgNodeFrame::OnCharHook, this);
    Bind(wxEVT_ACTIVATE, [this](wxActivateEvent& event) {
        event.Skip();
        if (event.GetActive()) CheckMaterials();
    });
    Bind(wxEVT_CLOSE_WINDOW, &wgNodeFrame::OnCloseFrame, this);

    listener_.setEventHandler(*this);
    // Named with its class because a virtual call from a constructor does not reach a derived
    // class.
    if (ktNameSpace* variables = wgNodeFrame::GetNameSpace())
        listener_.ListenTo(variables->GetEventSource(), KTEVT_NAME_SPACE_VARIABLE_CHANGED);
}

void wgNodeFrame::LoadMenuBar(const char* layout) {
    SetMenuBar(ktCreateMenuBar(layout).release());
}

ktNameSpace* wgNodeFrame::GetNameSpace() {
    return getProjectNode() ? getProjectNode()->GetNameSpace() : nullptr;
}

KTString wgNodeFrame::GetMaterialFile() const {
    if (const auto* node = dynamic_cast<const WGuideNode*>(getProjectNode())) return node->matFile;
    if (const auto* node = dynamic_cast<const wgSlabWGNode*>(getProjectNode())) return node->matFile;
    return "";
}

// Only asks for a refresh, so a run of changes can end in a single redraw.
void wgNodeFrame::OnEvent(ktEvent& /*variableChanged*/, int) {
    setNeedRefresh(true);
}

void wgNodeFrame::CheckMaterials() {
    Materbase* database = nullptr;
    if (const auto* node = dynamic_cast<const WGuideNode*>(getProjectNode())) database = node->GetGuide()->materbase;
    if (const auto* node = dynamic_cast<const wgSlabWGNode*>(getProjectNode())) database = node->GetSlab()->materbase;
    const std::pair<const Materbase*, long> materials(database, database ? database->GetFileDate() : 0);
    // A new file date alone is enough for a refresh. The exchange stores the new pair in any case;
    // a node without a database equals the initial pair, so the first check asks for nothing.
    if (materials != std::exchange(shownMaterials_, materials)) setNeedRefresh(true);
}

// Commands

bool wgNodeFrame::Run(const KTString& statement) {
    // With an error already pending the statement does not run, and the result is false.
    if (!error) ktAppBase::getCommandObj()->Execute(statement);
    return !error;
}

void wgNodeFrame::OnMenuEvent(wxCommandEvent& event) {
    // During a calculation only hiding gets through, and a pending error is then not shown here.
    if (!getProjectNode() || (running && event.GetId() != kWgIdHide)) return;
    RefreshNow();
    OnMenuCommand(event.GetId());
    if (!running) error.display();
}

void wgNodeFrame::OnCharHook(wxKeyEvent& event) {
    // Any other key is skipped, so that it reaches the focused control. Ctrl+T goes as a menu
    // command and thus meets the checks in OnMenuEvent.
    if (event.GetKeyCode() != 'T' || event.GetModifiers() != wxMOD_CONTROL) return event.Skip();
    ProcessCommand(kWgIdCopyNode);
}

void wgNodeFrame::OnMenuCommand(int id) {
    switch (id) {
        case kWgIdHide:
            if (running)
                Hide();  // the calculation may be a statement's, and those do not nest
            else
                Run(Call(GetCmdName(this), "hide"));
            return;
        case kWgIdCopyNode: return OnCopyNode();
        case kWgIdSetMaterials: return SelectMaterialDatabase();
        case kWgIdUnsetMaterials: return UnsetMaterialDatabase();
        case kWgIdPrint: return AskAndPrint();
        case kWgIdExport: return AskAndExport();
        default: return;
    }
}

void wgNodeFrame::OnCopyNode() {
    if (Run(GetCmdName(getProjectNode()) + ".copy")) ktExportCB();
}

void wgNodeFrame::SelectMaterialDatabase() {
    const ktProject* project = getProjectNode()->getRootProject();
    if (!project) return;
    const KTString projectFolder = sPathOnly(project->getFilename());
    // Joining with an absolute folder replaces the left side: with the project in /work,
    // mat/si.mat opens /work/mat, but /lib/si.mat opens /lib.
    const std::filesystem::path lastFolder =
        std::filesystem::path(projectFolder.Str()) / sPathOnly(GetMaterialFile()).Str();

    wxFileDialog chooser(this, "Select a material database file, or NULL", ToWx(lastFolder.string()), {}, "*.mat",
                         wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    // The node is asked for again, as it may have gone while the dialog was open.
    if (chooser.ShowModal() != wxID_OK || !getProjectNode()) return;
    const KTString file = FromWx(chooser.GetPath());
    // A file in the project's own folder is given by name alone, so the setting does not depend on
    // where that folder lies.
    const bool besideProject = sPathOnly(file) == projectFolder;
    Run(Call(GetCmdName(getProjectNode()), "setmaterbase", besideProject ? sFileNameOnly(file) : file));
}

void wgNodeFrame::UnsetMaterialDatabase() {
    Run(Call(GetCmdName(getProjectNode()), "setmaterbase"));
}

// Goes through the published "print" rather than calling PrintFn, so that the lock and the refresh
// in OnPublish apply.
void wgNodeFrame::AskAndPrint() {
    int xSize = 0, ySize = 0, xOffset = 0, yOffset = 0, colourMode = 0;
    bool eject = false, stack = false;
    if (PrintDlgFunc(this, &xSize, &ySize, &xOffset, &yOffset, &colourMode, &eject, &stack) != 1) return;
    if (getProjectNode())
        Run(Call(GetCmdName(this), "print", xSize, ySize, xOffset, yOffset, colourMode, int{eject}, int{stack}));
}

void wgNodeFrame::AskAndExport() {
    KTString fileName;
    int format = 0, colourMode = 0, width = 0, height = 0;
    bool toFile = false;
    if (ExportDlgFunc(this, fileName, &format, &colourMode, &width, &height, &toFile) != 1) return;
    if (getProjectNode())
        Run(Call(GetCmdName(this), "export", fileName, format, colourMode, width, height, int{toFile}));
}

void wgNodeFrame::OnPublish() {
    // A script changes the guide and asks for its picture with no idle time between.
    const auto draw = [this](const std::function<void()>& output) {
        // Held until the output is done, so that the refresh and the drawing both run on a locked
        // node.
        const ktProjNodeLock lock(getProjectNode());
        const FPFlagsKeeper ofTheWindows;
        RefreshNow();
        output();
    };
    // Captures draw by value, since the published function is called after OnPublish has returned.
    const auto print = [=, this](int xSize, int ySize, int xOffset, int yOffset, int colourMode, bool eject,
                                 bool stack) {
        draw([&] { PrintFn(xSize, ySize, xOffset, yOffset, colourMode, eject, stack); });
    };
    const auto exportPicture = [=, this](KTString fileName, int format, int colourMode, int width, int height,
                                         bool toFile) {
        draw([&] { ExportFn(fileName, format, colourMode, width, height, toFile); });
    };
    PublishFunction("print", print, "(XS,YS,XO,YO,colourMode,eject,vstack): print device");
    PublishFunction("export", exportPicture, "(filename,Format,Mode,bmpXS,bmpYS,expToFile): export device image");
    PublishFunction(
        "hide", [this] { Hide(); }, "hide this window");
}

void wgNodeFrame::RefreshNow() {
    CheckMaterials();
    if (!getNeedRefresh() || !getProjectNode()) return;
    // Cleared before the drawing, so that a change made meanwhile asks for another refresh instead
    // of being lost.
    setNeedRefresh(false);
    OnViewStateChange(true);
    OnRefreshView();
}

// Closing

/// The event cannot be vetoed when the view closes, which it does before its node goes.
void wgNodeFrame::OnCloseFrame(wxCloseEvent& event) {
    // Fetched now because the frame lets go of its view below, while ktDismissFrame still needs
    // it.
    ktNodeView* view = getNodeView();
    // During a calculation the window only hides and stays attached to its node.
    if (event.CanVeto() && running) {
        Hide();
        return event.Veto();
    }
    if (view) {
        view->setFramePosition(GetPosition());
        view->setFrameSize(GetSize());
    }
    // Only a close that could have been vetoed deletes a node without a parent; when the view
    // closes, the node's own fate is already being settled.
    if (ktProjectNode* node = getProjectNode(); event.CanVeto() && node && !node->getParent()) DeleteNodeLater(*node);

    // The order matters: the sources go first, so that no more events arrive, then OnLeaveNode
    // runs while the node is still attached, and only then is the view dropped.
    listener_.RemoveAllSources();
    OnLeaveNode();
    setNodeView(nullptr);
    ktDismissFrame(*this, view);
}
