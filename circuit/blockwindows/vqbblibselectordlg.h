#pragma once

#include <wx/dialog.h>

#include <vector>

#include "common/text/ktstring.h"

class VqBBLibraryList;
class wxCheckListBox;

/// Shows all libraries of the database, and checks those of a list. OK brings the list into line with the check marks;
/// what the list refuses is shown then, and stays as it was.
class VqBBLibSelectorDlg : public wxDialog {
public:
    static constexpr int kIdLibraries = 105;

    VqBBLibSelectorDlg(wxWindow* parent, const wxPoint& position, VqBBLibraryList& libraries);

private:
    void ShowFolder();
    void OnOK(wxCommandEvent& event);

    VqBBLibraryList& libraries_;
    std::vector<KTString> fileNames_;
    wxCheckListBox* list_;
};
