#include "app/vqapp.h"

#include <wx/fileconf.h>
#include <wx/image.h>
#include <wx/sstream.h>

#include <csignal>
#include <cstdlib>
#include <ctime>

#include "app/commandline.h"
#include "app/registrations.h"
#include "app/settings.h"
#include "app/standarderror.h"
#include "circuit/blocks/vqbbbitmaps.h"
#include "circuit/blocks/vqbbdatabase.h"
#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "common/geometry/calcdiagnostics.h"
#include "common/network/ktserver.h"
#include "common/process/ktprocess.h"
#include "editor/options/kteditoroptions.h"
#include "ui/application/regconfig.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/mainwindow/ktlogowindow.h"
#include "ui/mainwindow/ktmainframe.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/nodes/ktscriptman.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/guihooks.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/scrollbars.h"
#include "ui/toolkit/splashwindow.h"
#include "ui/toolkit/tooltips.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/modewindows/wgmodewindows.h"

const ktModuleHandle ktEditorDLLInstanceHandle = nullptr;
const ktModuleHandle wgLibHandle = nullptr;

namespace {

constexpr int kBadCommandLineStatus = 2;
constexpr int kFrameIconSize = 64;
constexpr char kApplicationGroup[] = "application";
constexpr char kChartsGroup[] = "Plotrane";

std::optional<CommandLine> ReadCommandLine(const wxArrayString& words) {
    std::vector<std::string> arguments;
    for (std::size_t i = 1; i < words.size(); ++i) arguments.push_back(FromWx(words[i]));
    return CommandLine::Parse(arguments);
}

}  // namespace

// Start-up

bool VqApp::OnInit() {
    const std::optional<CommandLine> commandLine = ReadCommandLine(argv.GetArguments());
    if (!commandLine) {
        TellStandardError("bad command line\nusage: Trelion [-pt PORT]\n");
        startStatus = kBadCommandLineStatus;
        return false;
    }
    std::signal(SIGPIPE, SIG_IGN);
    InstallHooks(commandLine->port != 0);
    wxInitAllImageHandlers();
    ktGiveScrollBarsRoom();
    ktPlaceTooltips();
    {
        const ktSplashWindow splash("IDB_vq_splash_screen", 0, 0);
        InitialiseCore();
        CreateManagers();
        cacheFolder_.Make();
        KeepError();
        ReadSettings();
        CreateMainFrame();
        if (!RegisterTypesAndResources()) return false;
        getMainFrame()->Show();
    }
    ShowKeptError();
    VqBBPicture::SetLoader(VqLoadBBBitmap);
    VqBBDatabase::LoadLibraries();
    // Last, so that no remote line runs in a half-started program.
    OpenRemoteConnection(commandLine->port);
    InstallHooks(false);
    return true;
}

/// A program that was started by a script has nobody to close its message boxes before it answers.
void VqApp::InstallHooks(bool isScriptWaiting) {
    if (isScriptWaiting)
        InitialiseKTUtils(kTitle, kVersion, kBuild, ExitWithStandardError, WarnStandardError, RefuseOnStandardError,
                          printLineHookGUI, WarnStandardError);
    else
        InitialiseKTUtils(kTitle, kVersion, kBuild, exitfnHookGUI, warnfnHookGUI, ktWarnfnHookGUI, printLineHookGUI,
                          errorDisplayHookGUI);
}

void VqApp::InitialiseCore() {
    ktInstallSignals();
    RegisterDLL(ktCoreVersionTag, CheckKtcoreDll);
    RegisterDLL(ktToolkitVersionTag, CheckWxwindowsDll);
    CheckDlls();
    std::srand(static_cast<unsigned>(std::time(nullptr)));
}

void VqApp::CreateManagers() {
    setProjectManager(std::make_unique<ktProjectManager>());
    setTreeViewManager(std::make_unique<ktTreeViewManager>());
    setNodeViewManager(std::make_unique<ktNodeViewManager>());
    setScriptManager(std::make_unique<ktScriptManager>());
    KeepError();
}

void VqApp::CreateMainFrame() {
    setMainLogoBitmap(ktGetBitmap("MAINLOGO", ktCoreDLLInstanceHandle));
    setFrameIcon(ktGetIcon("IDI_trelion", nullptr, kFrameIconSize));
    EnableNewItemToolBar(true);
    auto* frame = new ktMainFrame(nullptr, wxID_ANY, kTitle);
    frame->SetIcon(getFrameIcon());
    SetTopWindow(frame);
    CheckDefaultsAfterReading();
    KeepError();
}

wxWindow* VqApp::CreateMainWindow(wxFrame* frame) {
    wxWindow* window = ktApp::CreateMainWindow(frame);
    if (auto* logo = dynamic_cast<ktLogoWindow*>(window))
        logo->SetBackgroundBitmap(ktGetBitmap("LOGO_BG1", ktCoreDLLInstanceHandle));
    return window;
}

bool VqApp::RegisterTypesAndResources() {
    setProjectRootName(kTitle);
    RegisterNodeTypes();
    KeepError();
    LoadPlugins(static_cast<ktApp*>(this));
    KeepError();
    RegisterProjectNodes();
    KeepError();
    ktLoadLayouts(nullptr);
    wgInstallModeWindows();
    if (!LoadStaticResources()) return false;
    KeepError();
    getTreeViewManager()->Init();
    KeepError();
    return true;
}

void VqApp::RegisterNodeTypes() {
    for (const NodeType& type : ProgramNodeTypes()) {
        const ktClassInfo* nodeClass = FindClass(type.className);
        if (!nodeClass) {
            warnfn("failure in registering node type \"%s\"\n", type.className);
            continue;
        }
        AddMetaDataEntry(nodeClass, type.ParentClasses().data(), FindClass(type.viewClass),
                         FindClass(type.treeItemClass), type.signature, type.typeName, 0, type.suffix,
                         ktGetIcon(type.icon, type.isCoreIcon ? ktCoreDLLInstanceHandle : nullptr), wxIcon());
        for (const TBlockSig& alias : type.aliases) AddMetaDataAlias(nodeClass, alias);
    }
    RegisterModels();
}

/// The next step would take a pending error for one of its own.
void VqApp::KeepError() {
    if (error) error.transferto(keptError_);
}

void VqApp::ShowKeptError() {
    if (!keptError_) return ShowCommandWindow(true);
    keptError_.transferto(error);
    error.display();
}

void VqApp::OpenRemoteConnection(int port) {
    if (port == 0) return;
    getCommandObj()->InitConnection(port);
    if (commandServer.localport() == port) return;
    getCommandObj()->CloseConnection();
    TellStandardError("port %d could not be opened, no remote connection\n", port);
}

// Settings

void VqApp::ReadSettings() {
    ChooseLookOfFirstStart();
    settingsFolder_ = MakeSettingsFolder();
    wxRegConfig config(SettingsFileIn(settingsFolder_));
    ReadDefaults(config);
    ktLoadEditorOptions(config);
    ReadOptions(config, kApplicationGroup);
    KeepError();
    config.SetPath("/");
    vzInitialise(config, kChartsGroup, settingsFolder_, &error);
    KeepError();

    settingsRead_ = ListSettings(config);
    wxStringInputStream empty({});
    wxFileConfig own(empty);
    own.SetExpandEnvVars(false);
    StoreSettings(own);
    settingsAtStart_ = ListSettings(own);
}

/// The framework's own defaults are too small for today's screens.
void VqApp::ChooseLookOfFirstStart() {
    windowLayout.mainWidth = 1000;
    windowLayout.mainHeight = 680;
    windowLayout.projectWindow.width = 320;
    commandWindowStyle.font = wxFontInfo(wxNORMAL_FONT->GetPointSize()).Family(wxFONTFAMILY_TELETYPE);
}

void VqApp::WriteSettings() {
    if (settingsFolder_.Empty()) return;
    RepairDefaultsBeforeWriting();

    // Opened anew, so that what another copy or a later version has stored meanwhile stays.
    const KTString path = SettingsFileIn(settingsFolder_);
    wxRegConfig config(path);
    const SettingsEntries stored = ListSettings(config);
    StoreSettings(config);
    for (const auto& [name, value] : stored) {
        const bool isChangedByOther = value != settingsRead_[name];
        const bool isChangedHere = config.Read(name) != settingsAtStart_[name];
        if (isChangedByOther && !isChangedHere) config.Write(name, value);
    }
    if (!config.Flush()) TellStandardError("settings not saved in %s\n", path.Chars());
}

void VqApp::StoreSettings(wxConfigBase& config) {
    WriteDefaults(config);
    ktSaveEditorOptions(config);
    WriteOptions(config, kApplicationGroup);
    config.SetPath("/");
    vzWriteOptions(config, kChartsGroup);
}

// Shut-down

int VqApp::OnExit() {
    if (std::exchange(exited_, true)) return 0;
    windows_ = {};  // what is printed from here on must not reach windows that are going
    WriteSettings();
    vzCloseDown();
    cacheFolder_.Remove();
    return ktApp::OnExit();
}

void VqApp::CleanUp() {
    ktApp::CleanUp();
    VqBBDatabase::RemoveLibraries();  // after the circuits, which point into them
}

void VqApp::OnPublish() {
    ktApp::OnPublish();
    ktPublishInRange(*this, "diagnosticlevel", calcDiagnostics.level, {0, 2}, "level of the calculation diagnostics");
    PublishSolverSettings(*this);
}
