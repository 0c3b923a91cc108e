/*
 * Runs a list in a dialog made from a layout, with buttons that act on the chosen line. OnCommand
 * gives a command to Perform, which calls the matching element operation, and SetData then refills
 * the list box. The constructor does not fill it, so SetData has to be called once before the list
 * shows. Positions count from 1, list box selections from 0.
 */
#include "ui/sheets/listpropeditor.h"

#include <wx/listbox.h>

#include <algorithm>

#include "common/text/ktstring.h"
#include "ui/dialogs/controls.h"
#include "ui/sheets/popeditor.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

ktListPropEditorBase::ktListPropEditorBase(wxWindow* parent, const char* title, PopEditor* editor)
    : DDialog(parent, "IDD_LISTPROPERTY"),
      editor_(editor),
      formerOwner_(editor ? editor->getParent() : nullptr),
      listBox_(parent ? dynamic_cast<wxListBox*>(FindChild("IDC_LISTBOX")) : nullptr) {
    // The lines below rely on this not returning, as they use the parent.
    if (!listBox_) DDFatal("A list editor needs a parent window and the list box IDC_LISTBOX.");
    if (editor) editor->setParent(this);
    SetTitle(ToWx(TextView(title)));
    ktPlaceDialog(*this, parent->GetScreenPosition() + wxPoint(40, 40));
}

ktListPropEditorBase::~ktListPropEditorBase() {
    // The dialog is the editor's parent only for its own lifetime, so the editor must outlive it.
    if (editor_) editor_->setParent(formerOwner_);
}

wxString ktListPropEditorBase::getListLine(int index) {
    return wxString::Format("element#%d", index);
}

void ktListPropEditorBase::SetData() {
    const int selection = listBox_->GetSelection();
    const int count = GetNoOfElements();
    wxArrayString lines;
    for (int i = 1; i <= count; ++i) lines.Add(getListLine(i));
    lines.Add("");
    listBox_->Set(lines);
    // Keeps the position, not the item: after cutting 2 of 3 the former third is selected, after
    // cutting the last the first is.
    listBox_->SetSelection(selection >= 0 && selection < count ? selection : 0);
}

void ktListPropEditorBase::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (Perform(name, event))
        SetData();
    else
        DDialog::OnCommand(control, name, event);
}

/// False for a command that is none of the list's.
bool ktListPropEditorBase::Perform(const wxString& name, const wxCommandEvent& event) {
    const int position = listBox_->GetSelection() + 1;
    const int count = GetNoOfElements();
    // False on the empty line, where the position is count + 1, and without a selection, where it
    // is 0.
    const bool onItem = position >= 1 && position <= count;

    if (name == "IDC_NEW") {
        NewElement(std::max(position, 1));
    } else if (name == "IDC_PASTE") {
        // With 3 items and the empty line chosen, the copy becomes item 4, and SetData then finds
        // it selected.
        PasteElement(onItem ? position : count + 1);
    } else if (name == "IDC_CUT") {
        if (onItem) CutElement(position);
    } else if (name == "IDC_COPY") {
        if (onItem) CopyElement(position);
    } else if (name == "IDC_EDIT" || (name == "IDC_LISTBOX" && event.GetEventType() == wxEVT_LISTBOX_DCLICK)) {
        if (onItem) EditElement(position);
    } else {
        // A single click in the list box ends here too and goes to DDialog, without a refill.
        return false;
    }
    return true;
}
