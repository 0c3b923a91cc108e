#pragma once

#include <wx/event.h>
#include <wx/weakref.h>

#include <vector>

#include "common/text/ktstring.h"

class wxConfigBase;
class wxMenu;

/// Keeps the list of installed scripts and offers them in the menu "Scripts", whose commands it handles.
class ktScriptManager : public wxEvtHandler {
public:
    enum CommandId : int {
        kIdManageScripts = 2301,
        kIdRunScript = 2302,
        /// One for each entry, separators included.
        kIdFirstScript = 2310,
        kIdLastScript = 2700,
    };

    /// The entry that stands for a line in the menu.
    static constexpr char kSeparator[] = "--- SEPARATOR ---";

    /// The folder from which scripts were last installed; at first the home folder.
    static KTString mScriptDir;
    static const char* getScriptDirectory() { return mScriptDir; }

    ktScriptManager();
    ~ktScriptManager() override;

    /// `group` lies below the configuration's present path.
    virtual void ReadOptions(wxConfigBase& config, const char* group);
    virtual void WriteOptions(wxConfigBase& config, const char* group);
    /// Fills the menu, now and whenever the list changes.
    virtual void getMenus(wxMenu* menu);
    void InitMenu();

    /// Full paths and separators, in the order of the menu.
    const std::vector<KTString>& getInstalledScripts() const { return installed_; }
    void setInstalledScripts(std::vector<KTString> entries);

    void OnRunScript(wxCommandEvent& event);
    void OnStartScript(wxCommandEvent& event);
    void OnManageScripts(wxCommandEvent& event);
    void OnNotRunningUiUpdate(wxUpdateUIEvent& event);

private:
    wxWeakRef<wxMenu> menu_;
    std::vector<KTString> installed_;
};
