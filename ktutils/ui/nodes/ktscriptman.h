#pragma once

#include <wx/event.h>

class wxConfigBase;
class wxMenu;

/// Keeps the list of installed scripts and offers them in the menu "Scripts", whose commands it handles.
class ktScriptManager : public wxEvtHandler {
public:
    ktScriptManager();
    ~ktScriptManager() override;

    /// `group` lies below the configuration's present path.
    virtual void ReadOptions(wxConfigBase& config, const char* group);
    virtual void WriteOptions(wxConfigBase& config, const char* group);
    /// Fills the menu, now and whenever the list changes.
    virtual void getMenus(wxMenu* menu);
};
