#pragma once

// The program's application object. Its member functions stand by subject:
//   vqapp.cpp          start-up, shut-down, settings and published names
//   registrations.cpp  the tables of node types and the material factory
//   menus.cpp          the menus and the tool bar

#include "app/cachefolder.h"
#include "app/settings.h"
#include "common/errors/kterror.h"
#include "structure/batch/ktbatchmanager.h"
#include "ui/application/ktapp.h"

// The modules that hold the resources of the editors and of the waveguide solvers: both are the program itself.
extern const ktModuleHandle ktEditorDLLInstanceHandle;
extern const ktModuleHandle wgLibHandle;

enum VqCommandId : int {
    kIdRunControl = 1060,
    kIdWarningSignal = 1061,
    kIdChartOptions = 1541,
    kIdOpenChart = 1542,
    kIdClearCache = 1543,
    kIdBatchManager = 1544,
};

class VqApp : public ktApp {
public:
    static constexpr char kTitle[] = "Trelion";
    static constexpr char kVersion[] = "1.0";
    static constexpr int kBuild = 1;

    /// The exit status for when OnInit answers false.
    static constinit inline int startStatus = 1;

    bool OnInit() override;
    int OnExit() override;
    void CleanUp() override;

    wxMenuBar* CreateMenuBar() override;
    wxWindow* CreateMainWindow(wxFrame* frame) override;
    void PopulateToolBar(wxToolBar* toolBar) override;

    void ReadSettings();
    /// Does nothing unless ReadSettings has run.
    void WriteSettings();
    void RegisterNodeTypes();

protected:
    void OnPublish() override;

private:
    void StoreSettings(wxConfigBase& config);
    static void InstallHooks(bool isScriptWaiting);
    void InitialiseCore();
    void CreateManagers();
    void ChooseLookOfFirstStart();
    void CreateMainFrame();
    bool RegisterTypesAndResources();
    void OpenRemoteConnection(int port);
    void KeepError();
    void ShowKeptError();

    void OpenChart();

    /// What went wrong during start-up, until there is a window to show it.
    Error keptError_;
    CacheFolder cacheFolder_;
    KtBatchManager batchManager_;
    KTString settingsFolder_;          ///< empty until the settings are read
    SettingsEntries settingsRead_;     ///< what the file held at the start
    SettingsEntries settingsAtStart_;  ///< what this copy would have stored then
    bool exited_ = false;
};
