#pragma once

#include "ui/charts/engine/vztypes.h"
#include "ui/dialogs/ddialog.h"

class wxListBox;

/// Edits a copy of a colour-map scheme, which replaces the scheme on OK.
class EditMapScheme : public DDialog {
public:
    EditMapScheme(wxWindow* parent, vzMapScheme& scheme);

    void GetData() override;
    void SetData() override;
    void CleanupWindow() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

    /// Makes point k anew, halfway between its neighbours.
    void CmAdd(int k);
    void CmDelete();

private:
    void OnPaint(wxPaintEvent& event);

    vzMapScheme& edited_;
    vzMapScheme scheme_;
    int current_ = 0;
    float position_ = 0;
    wxListBox& list_;
    wxWindow& colourColumn_;
};

/// The callback of a button that edits the scheme whose number is the int at `schemeIndex`.
void DoSchemeEditor(const char* controlName, DDialogB* dialog, void* schemeIndex);
