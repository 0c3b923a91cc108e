/*
 * Runs a list whose edits take effect at once: OnCommand hands a command to EditEntry or Perform,
 * and SetData rebuilds the lines when either reports a change. Events from the owner's circuit
 * also refresh the list, or close it when an object is being deleted.
 */
#include "circuit/popups/listdialog.h"

#include <wx/listbox.h>

#include "circuit/document/vqdevice.h"
#include "circuit/elements/vqobject.h"
#include "common/process/ktrun.h"
#include "ui/toolkit/placement.h"

VqListDialog::VqListDialog(wxWindow* parent, const Controls& controls, const VqObject& owner)
    : DDialog(parent, controls.layout), controls_(controls), list_(static_cast<wxListBox*>(FindChild(controls.list))) {
    if (VqDevice* circuit = owner.GetCircuit()) ListenTo(circuit->GetEventNode());
}

bool VqListDialog::Execute(const wxPoint& position) {
    ktPlaceDialog(*this, position);
    DoExecute();
    return changed_;
}

void VqListDialog::SetData() {
    // The selection is kept by index: none (-1) becomes 0, and index 2 becomes 1 when just two
    // lines are left.
    const int selection = std::max(list_->GetSelection(), 0);
    list_->Set(GetLines());
    if (!list_->IsEmpty()) list_->SetSelection(std::min<int>(selection, list_->GetCount() - 1));
    FindChild(controls_.edit)->Enable(!list_->IsEmpty());
    DDialog::SetData();
}

void VqListDialog::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (control.GetId() == wxID_CANCEL) return DDialog::OnCommand(control, name, event);
    if (running) return;

    // Without a selection this is -1 + 1 = 0, and EditEntry is not called.
    const int position = list_->GetSelection() + 1;
    const bool edits = name == controls_.edit || event.GetEventType() == wxEVT_LISTBOX_DCLICK;
    if (edits ? position > 0 && EditEntry(position) : Perform(name, position)) {
        changed_ = true;
        SetData();
    }
    error.display();
}

void VqListDialog::OnEvent(ktEvent& event, int) {
    if (event.id == KTEVT_CHANGED) SetData();
    if (event.id == KTEVT_OBJDELETING) CloseWindow(kDialogCancel);
}
