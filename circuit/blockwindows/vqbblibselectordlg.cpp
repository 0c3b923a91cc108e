#include "circuit/blockwindows/vqbblibselectordlg.h"

#include <wx/checklst.h>
#include <wx/stattext.h>

#include "circuit/blocks/vqbbdatabase.h"
#include "circuit/blocks/vqbblibproject.h"
#include "circuit/blocks/vqbblibrarylist.h"
#include "common/errors/kterror.h"
#include "editor/options/circuitsettings.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

VqBBLibSelectorDlg::VqBBLibSelectorDlg(wxWindow* parent, const wxPoint& position, VqBBLibraryList& libraries)
    : libraries_(libraries) {
    ktCreateFromLayout(*this, parent, "IDD_VQ_BB_LIBRARIES");
    list_ = static_cast<wxCheckListBox*>(FindWindow(kIdLibraries));
    for (int i = 1; i <= VqBBDatabase::GetNumLibraries(); ++i) {
        const VqBBLibProject* library = VqBBDatabase::GetLibProject(i);
        const KTString& name = fileNames_.emplace_back(GetProjectFileNameOnly(library));
        const int item = list_->Append(ToWx(ktFormat("%s (%.2lf)", name.Chars(), library->GetVersion())));
        list_->Check(item, libraries.FindLibrary(name) == library);
    }
    ShowFolder();
    ktPlaceDialog(*this, position);
    Bind(wxEVT_BUTTON, &VqBBLibSelectorDlg::OnOK, this, wxID_OK);
}

/// For whoever misses a library.
void VqBBLibSelectorDlg::ShowFolder() {
    const wxString folder = ToWx(CircuitSettings.bbLibDirPath);
    auto& text = dynamic_cast<wxStaticText&>(*FindWindow("IDC_LIBRARY_FOLDER"));
    text.SetLabelText(folder.empty() ? "(none: see Options > Application...)" : folder);
    text.SetToolTip(folder);
}

void VqBBLibSelectorDlg::OnOK(wxCommandEvent&) {
    for (unsigned item = 0; const KTString& name : fileNames_) {
        const bool isListed = libraries_.FindLibrary(name) == VqBBDatabase::FindLibProject(name);
        const bool isChecked = list_->IsChecked(item++);
        if (isChecked && !isListed) libraries_.AddLibrary(name);
        if (!isChecked && isListed) libraries_.RemoveLibrary(name);
    }
    EndDialog(wxID_OK);
    error.display();
}
