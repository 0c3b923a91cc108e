#pragma once

#include "ui/dialogs/ddialog.h"

class ktScriptManager;
class wxListBox;

/// Edits the script manager's list of installed scripts; OK hands the list over.
class ktManageScriptsDlg : public DDialog {
public:
    ktManageScriptsDlg(wxWindow* parent, const char* layoutName, ktScriptManager* manager);

    ktScriptManager* getScriptManager() const { return manager_; }
    wxListBox* getInstalledLst() const;

    void SetData() override;
    void GetData() override;

private:
    void Install();
    void Uninstall();
    void MoveSelected(int step);
    void Tell(const wxString& message);

    ktScriptManager* manager_;
};
