// What the program adds to the framework's menus, and its tool bar.

#include <wx/filedlg.h>
#include <wx/frame.h>
#include <wx/menu.h>
#include <wx/toolbar.h>

#include "app/optionsdialog.h"
#include "app/vqapp.h"
#include "common/process/ktrun.h"
#include "structure/batch/batchdialogs.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/maps/vzloadchart.h"
#include "ui/projects/ktprojman.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/wxtext.h"

wxMenuBar* VqApp::CreateMenuBar() {
    wxMenuBar* bar = ktApp::CreateMenuBar();
    menus_.options->Append(kIdChartOptions, "C&harts...");
    menus_.tools->Append(kIdOpenChart, "&Open Chart...");
    menus_.tools->Append(kIdClearCache, "Clear &Cache");
    menus_.tools->Append(kIdBatchManager, "&Batch Manager...");

    const auto on = [this](int id, auto action) {
        const auto handler = [action](wxCommandEvent&) { action(); };
        Bind(wxEVT_MENU, handler, id);
    };
    on(wxID_EXIT, [this] { getMainFrame()->Close(); });
    on(kIdApplicationOptions, [this] { EditOptions(*this); });
    on(kIdChartOptions, [this] { vzConfig(getMainFrame()); });
    on(kIdOpenChart, [this] { OpenChart(); });
    on(kIdClearCache, [this] { cacheFolder_.Clear(); });
    on(kIdBatchManager, [this] { KtBatchManagerDialog::Open(*getMainFrame(), batchManager_); });

    const auto whileNoProjectIsOpen = [this](wxUpdateUIEvent& event) {
        event.Enable(!running && getProjectManager()->ProjectCount() == 0);
    };
    Bind(wxEVT_UPDATE_UI, &VqApp::OnNotRunningUiUpdate, this, kIdApplicationOptions, kIdOpenChart);
    Bind(wxEVT_UPDATE_UI, &VqApp::OnNotRunningUiUpdate, this, kIdBatchManager);
    Bind(wxEVT_UPDATE_UI, whileNoProjectIsOpen, kIdClearCache);
    return bar;
}

void VqApp::PopulateToolBar(wxToolBar* toolBar) {
    ktAddTool(toolBar, kIdNewProject, "prjnew", "New Project", ktCoreDLLInstanceHandle);
    ktAddTool(toolBar, kIdOpenProject, "prjopen", "Open Project", ktCoreDLLInstanceHandle);
    ktAddTool(toolBar, kIdSaveProject, "prjsave", "Save Project", ktCoreDLLInstanceHandle);
    CreateRunCtrl(toolBar, kIdRunControl, {0, 2}, wxDefaultSize);
    CreateWarnSignal(toolBar, kIdWarningSignal, {0, 2}, {20, 20});
    toolBar->Realize();
}

void VqApp::OpenChart() {
    wxFileDialog dialog(getMainFrame(), "Open Chart", {}, {}, "*.cht", wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    if (dialog.ShowModal() != wxID_OK) return;
    vzLoadChart(getMainFrame(), FromWx(dialog.GetPath()).c_str());
    error.display();
}
