#include "ui/mainwindow/projectcommands.h"

#include <wx/choicdlg.h>
#include <wx/filedlg.h>
#include <wx/msgdlg.h>

#include <algorithm>

#include "common/commands/statementtext.h"
#include "common/errors/kterror.h"
#include "common/files/ktpaths.h"
#include "common/process/ktrun.h"
#include "ui/application/ktapp.h"
#include "ui/mainwindow/commandids.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/mainwindow/useractions.h"
#include "ui/nodes/ktblockeditor.h"
#include "ui/projects/ktprojman.h"
#include "ui/toolkit/busycursor.h"
#include "ui/toolkit/savedialog.h"
#include "ui/toolkit/wxtext.h"

namespace {

bool HasFile(const ktProject& project) {
    return !sFileNameOnly(project.getFilename()).Empty();
}

KTString ForeignFileRemark(const ktProject& project) {
    return "\"" + sFileNameOnly(project.getFilename()) + "\" has been changed by another program in the meantime.";
}

/// wxID_YES to replace a foreign file, wxID_NO to save elsewhere.
int AskAboutForeignFile(const ktProject& project) {
    wxMessageDialog question(TopWindow(), ToWx(ForeignFileRemark(project)), "Save Project",
                             wxYES_NO | wxCANCEL | wxNO_DEFAULT | wxICON_WARNING);
    question.SetExtendedMessage("Replacing the file loses those changes. Saving under another name keeps both.");
    question.SetYesNoCancelLabels("&Replace", "Save &As...", "&Cancel");
    return question.ShowModal();
}

ktSaveFileRequest SaveAsRequest(const ktProject& project) {
    KTString name = sFileNameOnly(project.getFilename());
    if (name.Empty()) {
        const ktMetaData* type = project.getNodeType();
        name = type && !type->suffix.Empty() ? project.getName() + "." + type->suffix : project.getName();
    }
    return {.title = "Save the file",
            .folder = ToWx(sPathOnly(project.getFilename())),
            .name = ToWx(name),
            .wildcard = ToWx(project.getWildcard()),
            .extension = ToWx(project.getDefaultExtension())};
}

const ktMetaData* TypeForNewProject(const KTString& path) {
    const KTString suffix = sSuffix(path);
    if (const ktMetaData* type = suffix.Empty() ? nullptr : NodeTypes().FindMetaDataBySuffix(suffix)) return type;
    return ChooseProjectType(NodeTypes(), TopWindow(), "Please select a project type", "New project");
}

void CreateProject(const ktMetaData& type, const KTString& path) {
    ktProjectManager* manager = ProjectManager();
    const KTString name = UnusedChildName(*manager, type.typeName);
    if (!RunAddSubnode(manager, type.sig.type, name)) return;
    if (const ktProjectNode* project = manager->FindNode(name)) RunOnNode(project, ".filename=" + InsertCtlChars(path));
}

/// Asks for other names for as long as the project's is refused. False when the user gives up.
bool OpenUnderFreeName(const KTString& path) {
    for (KTString name;;) {
        RunOnNode(ProjectManager(), ".openproject(" + InsertCtlChars(path) + "," + InsertCtlChars(name) + ")");
        if (error.code != kErrorNotAProject) return true;

        name = AskForText(KTString(error.chars(true)) + "Enter new name", kNodePropertiesCaption, name);
        if (name.Empty()) {
            error.set("project not opened\n");
            return false;
        }
    }
}

}  // namespace

bool CommitOpenEdits(ktProjectNode* node) {
    if (!node) return true;
    const ktNodeViewManager* views = ktNodeViewManager::getNodeViewManager();
    const ktNodeView* view = views ? views->FindNodeViewForObject(node) : nullptr;
    auto* frame = view ? dynamic_cast<ktNodeFrame*>(view->getFrame()) : nullptr;
    return (!frame || frame->CommitEdit()) && std::ranges::all_of(node->getNodes(), CommitOpenEdits);
}

bool ProjectSave(ktProject* project) {
    if (!CommitOpenEdits(project)) return false;
    if (!HasFile(*project)) return ProjectSaveAs(project);
    if (project->IsFileForeign()) {
        const WatchedNode stillOpen(project);
        const int answer = AskAboutForeignFile(*project);
        if (!stillOpen || answer == wxID_CANCEL) return false;
        if (answer == wxID_NO) return ProjectSaveAs(project);
        project->AcceptFile();
    }
    return RunOnNode(project, ".savetofile()");
}

bool ProjectSaveAs(ktProject* project) {
    if (!CommitOpenEdits(project)) return false;
    const WatchedNode stillOpen(project);
    ktSaveFileRequest request = SaveAsRequest(*project);
    request.remarkOnFile = [&](const wxString& path) {
        const bool isForeign = stillOpen && project->OwnsFile(FromWx(path)) && project->IsFileForeign();
        return isForeign ? ToWx(ForeignFileRemark(*project)) : wxString();
    };
    const std::optional<ktSaveFileAnswer> file = ktAskSaveFile(TopWindow(), request);
    if (!file || !stillOpen) return false;

    const BusyCursor busy;
    const KTString path = FromWx(file->path);
    if (project->OwnsFile(path)) project->AcceptFile();
    return RunOnNode(project, ".savetofile(" + InsertCtlChars(path) + ")");
}

bool QuerySaveProject(ktProject* project) {
    const WatchedNode stillOpen(project);
    // First: what is committed there must be part of what is saved.
    if (!ktGlobalBlockEditorFrame::CloseModifiedBlocks(project)) return false;
    if (!stillOpen || !CommitOpenEdits(project)) return false;
    if (!project->getDirty()) return true;

    const int answer = wxMessageBox(ToWx("Save " + project->getName() + "?"), "Save Project",
                                    wxYES_NO | wxCANCEL | wxICON_QUESTION, TopWindow());
    if (answer != wxYES) return answer == wxNO;
    const bool saved = stillOpen && ProjectSave(project);
    return !error.display() && saved;
}

bool CanClose(ktProjectManager* manager) {
    for (int position = 1; position <= manager->ProjectCount(); ++position) {
        auto* project = dynamic_cast<ktProject*>(manager->getNodes()[position]);
        if (!project) CodeError("CanClose", __FILE__, __LINE__);
        if (!project || !QuerySaveProject(project)) return false;
    }
    return true;
}

ktMetaData* ChooseProjectType(const ktMetaDataTable& types, wxWindow* parent, const wxString& message,
                              const wxString& caption) {
    std::vector<ktMetaData*> choices;
    wxArrayString names;
    for (const std::unique_ptr<ktMetaData>& type : types.getMetaData()) {
        if (type->suffix.Empty()) continue;
        choices.push_back(type.get());
        names.push_back(ToWx(type->typeName));
    }
    if (choices.size() < 2) return choices.empty() ? nullptr : choices.front();

    wxSingleChoiceDialog dialog(parent, message, caption, names);
    return dialog.ShowModal() == wxID_OK ? choices[dialog.GetSelection()] : nullptr;
}

void ktTreeViewManager::BindProjectCommands() {
    using Self = ktTreeViewManager;
    Bind(wxEVT_MENU, &Self::OnNewProject, this, kIdNewProject);
    Bind(wxEVT_MENU, &Self::OnOpenProject, this, kIdOpenProject);
    Bind(wxEVT_MENU, &Self::OnOpenRecentProject, this, kIdFirstRecentProject, kIdLastRecentProject);
    Bind(wxEVT_MENU, &Self::OnSaveProject, this, kIdSaveProject);
    Bind(wxEVT_MENU, &Self::OnSaveProjectAs, this, kIdSaveProjectAs);
    Bind(wxEVT_MENU, &Self::OnCloseProject, this, kIdCloseProject);
    Bind(wxEVT_MENU, &Self::OnCloseAllProjects, this, kIdCloseAllProjects);

    Bind(wxEVT_UPDATE_UI, &Self::OnUpdateSaveProject, this, kIdSaveProject);
    Bind(wxEVT_UPDATE_UI, &Self::OnUpdateSaveAsProject, this, kIdSaveProjectAs);
    Bind(wxEVT_UPDATE_UI, &Self::OnUpdateCloseProject, this, kIdCloseProject);
    Bind(wxEVT_UPDATE_UI, &Self::OnUpdateCloseAllProjects, this, kIdCloseAllProjects);
}

ktProject* ktTreeViewManager::ProjectToActOn() const {
    const ktProjectNode* node = NodeToActOn();
    return node ? node->getRootProject() : nullptr;
}

bool ktTreeViewManager::ShowProjectOfFile(const KTString& path) {
    ktProject* project = ProjectManager()->FindProjectOfFile(path);
    return project && SelectNode(project);
}

void ktTreeViewManager::OnNewProject(wxCommandEvent& /*event*/) {
    if (running) return;
    const std::optional<ktSaveFileAnswer> file =
        ktAskSaveFile(TopWindow(), {.title = "Select a new filename",
                                    .folder = ToWx(lastProjectFolder_),
                                    .wildcard = ToWx(ProjectManager()->getProjectWildcard(false))});
    if (file) {
        const KTString path = FromWx(file->path);
        lastProjectFolder_ = sPathOnly(path);
        const ktMetaData* type = ProjectManager()->IsFileFree(path) ? TypeForNewProject(path) : nullptr;
        if (type) CreateProject(*type, path);
    }
    error.display();
}

void ktTreeViewManager::OnOpenProject(wxCommandEvent& /*event*/) {
    if (running) return;
    wxFileDialog dialog(TopWindow(), "Open a file", ToWx(lastProjectFolder_), {},
                        ToWx(ProjectManager()->getProjectWildcard(true)), wxFD_OPEN);
    if (dialog.ShowModal() == wxID_OK) {
        const KTString path = FromWx(dialog.GetPath());
        lastProjectFolder_ = sPathOnly(path);
        if (!ShowProjectOfFile(path)) OpenUnderFreeName(path);
    }
    error.display();
}

void ktTreeViewManager::OnOpenRecentProject(wxCommandEvent& event) {
    ktApp* app = ktApp::getInstance();
    const KTString* entry = app->getRecentFiles().get_ptr(event.GetId() - kIdFirstRecentProject + 1);
    if (running || !entry) return;

    const KTString path = *entry;  // opening changes the list
    if (ShowProjectOfFile(path) || OpenUnderFreeName(path)) app->EraseFromRecentList(path);
    error.display();
}

void ktTreeViewManager::OnSaveProject(wxCommandEvent& /*event*/) {
    ktProject* project = ProjectToActOn();
    if (project && !ProjectSave(project)) error.display();
}

void ktTreeViewManager::OnSaveProjectAs(wxCommandEvent& /*event*/) {
    ktProject* project = ProjectToActOn();
    if (project && !ProjectSaveAs(project)) error.display();
}

void ktTreeViewManager::OnCloseProject(wxCommandEvent& /*event*/) {
    auto* project = dynamic_cast<ktProject*>(NodeToActOn());
    if (!project || project->IsLocked() || !project->CanEnClose()) return;

    const WatchedNode stillOpen(project);
    if (QuerySaveProject(project) && stillOpen) RunOnNode(project, ".close()");
    error.display();
}

void ktTreeViewManager::OnCloseAllProjects(wxCommandEvent& /*event*/) {
    if (running) return;
    if (CanClose(ProjectManager())) {
        ktGlobalBlockEditorFrame::CloseFrame();
        RunOnNode(ProjectManager(), ".closeall()");
    }
    error.display();
}

void ktTreeViewManager::OnUpdateSaveProject(wxUpdateUIEvent& event) {
    const ktProject* project = ProjectToActOn();
    event.Enable(project && project->CanEnSave());
}

void ktTreeViewManager::OnUpdateSaveAsProject(wxUpdateUIEvent& event) {
    const ktProject* project = ProjectToActOn();
    event.Enable(project && project->CanEnSaveAs());
}

void ktTreeViewManager::OnUpdateCloseProject(wxUpdateUIEvent& event) {
    const ktProjectNode* node = NodeToActOn();
    event.Enable(node && node->CanEnClose());
}

void ktTreeViewManager::OnUpdateCloseAllProjects(wxUpdateUIEvent& event) {
    event.Enable(!running && ProjectManager()->ProjectCount() > 0);
}
