/*
 * Keeps the list of installed scripts, saves it in the configuration and turns it into menu items.
 * An entry's position in installed_ fixes its command id, so InitMenu and OnStartScript must count
 * alike. Chosen files and installed scripts both end in RunFile, which commits open edits and
 * makes sure of a command server before it starts the script.
 */
#include "ui/nodes/ktscriptman.h"

#include <wx/confbase.h>
#include <wx/control.h>
#include <wx/filedlg.h>
#include <wx/menu.h>
#include <wx/msgdlg.h>
#include <wx/utils.h>

#include <climits>
#include <map>

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/files/ktpaths.h"
#include "common/process/ktrun.h"
#include "common/text/numbertext.h"
#include "ui/application/ktappbase.h"
#include "ui/mainwindow/projectcommands.h"
#include "ui/mainwindow/useractions.h"
#include "ui/nodes/managescriptsdialog.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/wxtext.h"

// Initialised at compile time, so it can be used during the start of other static objects; it
// stays empty until a manager is constructed or a value is assigned.
constinit KTString ktScriptManager::mScriptDir;

namespace {

constexpr char kFolderKey[] = "/scripts_dir";
constexpr char kInstalledGroup[] = "/installed";
constexpr char kEntryPrefix[] = "script_";
constexpr int kHighestPort = 65535;

/// In the order of the numbers in their names: the configuration lists script_10 before script_2.
std::vector<KTString> ReadEntries(wxConfigBase& config, const wxString& group) {
    if (!config.HasGroup(group)) return {};
    // The path changer takes what stands before the last slash, so the added slash makes the group
    // itself the current path. The old path returns at the end of the function.
    const wxConfigPathChanger inGroup(&config, group + "/");
    std::multimap<long, KTString> byNumber;
    wxString name;
    long cookie = 0;
    for (bool found = config.GetFirstEntry(name, cookie); found; found = config.GetNextEntry(name, cookie)) {
        long number = 0;
        // Names that don't end in a number after the last underscore go to the end; entries with
        // equal numbers keep the order in which they were found.
        if (!name.AfterLast('_').ToLong(&number)) number = LONG_MAX;
        byNumber.emplace(number, FromWx(config.Read(name)));
    }
    std::vector<KTString> entries;
    for (const auto& [number, entry] : byNumber) entries.push_back(entry);
    return entries;
}

/// Asks for ports until the command server runs. False when the user gives up.
bool EnsureServer(ktCommandObject& commands) {
    while (!commands.IsConnectionInitialised()) {
        const KTString answer =
            AskForText("Script server is not running. Enter the server port number that the script is expecting:",
                       "Set script server port", int_to_str(ktCommandObject::kDefaultPort));
        if (answer.Empty()) return false;
        // A port such as 0 or 70000 sets an error, which is shown before the question comes again.
        if (const long port = atoL(answer); port >= 1 && port <= kHighestPort)
            commands.InitConnection(static_cast<int>(port));
        else
            error.set("A port is a number from 1 to %d.\n", kHighestPort);
        error.display();
    }
    return true;
}

void RunFile(const KTString& path) {
    ktCommandObject& commands = *ktAppBase::getCommandObj();
    // When the edits can't be committed, the user isn't asked for a port and nothing runs.
    if (CommitOpenEdits(ProjectManager()) && EnsureServer(commands)) commands.Runfromfile(path);
    error.display();
}

}  // namespace

ktScriptManager::ktScriptManager() {
    // A folder that is already set stays as it is.
    if (mScriptDir.Empty()) mScriptDir = FromWx(wxGetHomeDir());

    Bind(wxEVT_MENU, &ktScriptManager::OnRunScript, this, kIdRunScript);
    Bind(wxEVT_MENU, &ktScriptManager::OnManageScripts, this, kIdManageScripts);
    Bind(wxEVT_MENU, &ktScriptManager::OnStartScript, this, kIdFirstScript, kIdLastScript);
    // Bind takes the lower id first, and kIdManageScripts is the lower of the two.
    Bind(wxEVT_UPDATE_UI, &ktScriptManager::OnNotRunningUiUpdate, this, kIdManageScripts, kIdRunScript);
    Bind(wxEVT_UPDATE_UI, &ktScriptManager::OnNotRunningUiUpdate, this, kIdFirstScript, kIdLastScript);
}

ktScriptManager::~ktScriptManager() = default;

void ktScriptManager::setInstalledScripts(std::vector<KTString> entries) {
    installed_ = std::move(entries);
    InitMenu();
}

// Options

void ktScriptManager::ReadOptions(wxConfigBase& config, const char* group) {
    // The present folder serves as default, so a missing key changes nothing.
    mScriptDir = FromWx(config.Read(ToWx(group) + kFolderKey, ToWx(mScriptDir)));
    setInstalledScripts(ReadEntries(config, ToWx(group) + kInstalledGroup));
}

void ktScriptManager::WriteOptions(wxConfigBase& config, const char* group) {
    const wxString installed = ToWx(group) + kInstalledGroup;
    // Without this, a list that has shrunk from five entries to three would leave script_3 and
    // script_4 behind, to be read back next time.
    config.DeleteGroup(installed);
    for (int number = 0; const KTString& entry : installed_)
        config.Write(wxString(installed) << '/' << kEntryPrefix << number++, ToWx(entry));
    config.Write(ToWx(group) + kFolderKey, ToWx(mScriptDir));
}

// The menu

void ktScriptManager::getMenus(wxMenu* menu) {
    menu_ = menu;
    InitMenu();
}

void ktScriptManager::InitMenu() {
    // The list may be set before there is a menu; getMenus then fills it. The weak reference turns
    // null when the menu is deleted.
    if (!menu_) return;
    while (menu_->GetMenuItemCount() > 0) menu_->Destroy(menu_->FindItemByPosition(0));

    menu_->Append(kIdRunScript, "&Run a script...");
    menu_->Append(kIdManageScripts, "&Manage scripts...");
    if (!installed_.empty()) menu_->AppendSeparator();
    // The id advances for separators too, so that id - kIdFirstScript remains the index in
    // installed_. The range 2310 to 2700 has room for 391 entries; later ones stay in the list but
    // don't appear in the menu.
    for (int id = kIdFirstScript; const KTString& entry : installed_) {
        if (id > kIdLastScript) break;
        // An entry without a file name also becomes a separator. In other names an ampersand is
        // escaped, or the menu would take it for a shortcut mark.
        if (const KTString name = sFileNameOnly(entry); entry == kSeparator || name.Empty())
            menu_->AppendSeparator();
        else
            menu_->Append(id, wxControl::EscapeMnemonics(ToWx(name)));
        ++id;
    }
}

void ktScriptManager::OnNotRunningUiUpdate(wxUpdateUIEvent& event) {
    event.Enable(!running);
}

void ktScriptManager::OnRunScript(wxCommandEvent&) {
    if (running) return;
    wxFileDialog dialog(TopWindow(), "select a script file", {}, {}, wxFileSelectorDefaultWildcardStr,
                        wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    if (dialog.ShowModal() == wxID_OK) RunFile(FromWx(dialog.GetPath()));
}

void ktScriptManager::OnStartScript(wxCommandEvent& event) {
    // Id 2312 gives position 2. The check against the size below covers ids that have no entry.
    const std::size_t position = event.GetId() - kIdFirstScript;
    if (running || position >= installed_.size()) return;
    // A copy, so the path stays valid even if the list is replaced while the script runs.
    const KTString path = installed_[position];
    if (ktFileExists(path)) return RunFile(path);
    wxMessageBox(ToWx(ktFormat("Error executing script: installed script file \"%s\" not found in \"%s\"", path.Chars(),
                               getScriptDirectory())),
                 "Message", wxOK | wxICON_ERROR, TopWindow());
}

void ktScriptManager::OnManageScripts(wxCommandEvent&) {
    ktManageScriptsDlg(TopWindow(), "IDD_MANAGESCRIPTS", this).DoExecute();
    // Rebuilds the menu whatever the outcome of the dialog.
    InitMenu();
}
