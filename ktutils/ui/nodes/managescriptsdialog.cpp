#include "ui/nodes/managescriptsdialog.h"

#include <wx/filedlg.h>
#include <wx/listbox.h>
#include <wx/msgdlg.h>

#include <algorithm>

#include "common/errors/kterror.h"
#include "common/files/ktpaths.h"
#include "ui/nodes/ktscriptman.h"
#include "ui/toolkit/wxtext.h"

namespace {

// The last pattern is "*": with "*.*" a file without a suffix could not be chosen here.
constexpr char kScriptFilters[] = "PYTHON scripts (*.py)|*.py|Text files (*.txt)|*.txt|All Files *.*|*";

}  // namespace

ktManageScriptsDlg::ktManageScriptsDlg(wxWindow* parent, const char* layoutName, ktScriptManager* manager)
    : DDialog(parent, layoutName), manager_(manager) {
    DConnect([this](auto...) { Install(); }, "ID_INST");
    DConnect([this](auto...) { Uninstall(); }, "ID_UNINST");
    DConnect([this](auto...) { MoveSelected(-1); }, "ID_UP");
    DConnect([this](auto...) { MoveSelected(+1); }, "ID_DOWN");
    CentreOnScreen();
}

wxListBox* ktManageScriptsDlg::getInstalledLst() const {
    return dynamic_cast<wxListBox*>(DDialogB::FindChild("ID_INSTLIST"));
}

void ktManageScriptsDlg::SetData() {
    DDialog::SetData();
    if (!manager_) return;
    wxArrayString rows;
    for (const KTString& entry : manager_->getInstalledScripts()) rows.push_back(ToWx(entry));
    getInstalledLst()->Set(rows);
}

void ktManageScriptsDlg::GetData() {
    DDialog::GetData();
    if (!manager_) return;
    std::vector<KTString> entries;
    for (const wxString& row : getInstalledLst()->GetStrings()) entries.emplace_back(FromWx(row));
    manager_->setInstalledScripts(std::move(entries));
}

void ktManageScriptsDlg::Install() {
    if (!manager_) return CodeError("scriptManager was NULL", __FILE__, __LINE__);
    wxFileDialog dialog(this, "Select scripts to be installed", ToWx(ktScriptManager::mScriptDir), {}, kScriptFilters,
                        wxFD_OPEN | wxFD_MULTIPLE | wxFD_FILE_MUST_EXIST);
    if (dialog.ShowModal() != wxID_OK) return;

    wxArrayString paths;
    dialog.GetPaths(paths);
    wxListBox& list = *getInstalledLst();
    for (const wxString& path : paths) {
        if (list.FindString(path, true) == wxNOT_FOUND)
            list.Append(path);
        else
            Tell(path + " is already installed");
    }
    if (!paths.empty()) ktScriptManager::mScriptDir = sPathOnly(FromWx(paths.front()));
}

void ktManageScriptsDlg::Uninstall() {
    wxListBox& list = *getInstalledLst();
    wxArrayInt selected;
    if (list.GetSelections(selected) == 0) return Tell("Select item to uninstall first");
    std::ranges::sort(selected, std::greater());
    for (const int row : selected) list.Delete(row);
}

void ktManageScriptsDlg::MoveSelected(int step) {
    wxListBox& list = *getInstalledLst();
    wxArrayInt selected;
    if (list.GetSelections(selected) == 0) return Tell("Select item to move first");

    const int from = std::ranges::min(selected);
    const int to = std::clamp(from + step, 0, static_cast<int>(list.GetCount()) - 1);
    const wxString moved = list.GetString(from);
    list.SetString(from, list.GetString(to));
    list.SetString(to, moved);
    list.DeselectAll();
    list.SetSelection(to);
    list.EnsureVisible(to);
}

void ktManageScriptsDlg::Tell(const wxString& message) {
    wxMessageBox(message, "Message", wxOK | wxCENTRE, this);
}
