/*
 * Opens the sheets and lists through which instruments are edited. One editor handles a single
 * instrument that can be switched on or off; the two others show the instrument list of a
 * waveguide section or a monitor in a common dialog. Both ways end in EditInstrument, which builds
 * the rows for one instrument and runs its sheet.
 */
#include "circuit/popups/instrumenteditors.h"

#include <wx/choice.h>
#include <wx/listbox.h>
#include <wx/msgdlg.h>

#include "circuit/elements/vqmonitor.h"
#include "circuit/popups/listdialog.h"
#include "circuit/sections/vqwgsection.h"
#include "ui/sheets/propertysheet.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/instruments/instrumentkinds.h"
#include "wx/tdtw/sheets/instrumentsheet.h"

namespace {

/// Adds the name and the rows of its kind, and runs the sheet.
bool EditInstrument(ktPropertyEditor& sheet, Instrument& instrument, const KTString& description) {
    sheet.AddProp("valueName", "name of " + description + " instrument, empty for default name", instrument.valueName,
                  false);
    // The sheet is run only if the rows for the instrument's kind could be made, and the result is
    // true only if both succeed.
    return CreateInstPropertyEditor(sheet, instrument, instrument.GetNameSpace()) && sheet.Execute();
}

// Lists the instruments of one owner and lets the user add, edit and delete them. Positions count
// from 1, and 0 means that no line is selected. It works on the owner's list itself, so an added
// or deleted instrument takes effect there at once.
class VqInstrumentListDlg : public VqListDialog {
public:
    VqInstrumentListDlg(wxWindow* parent, const wxString& title, const VqObject& owner, InstrumentList& instruments,
                        InstrumentKind::Home home)
        : VqListDialog(parent, {"IDD_VQ_INST_LIST", "IDC_VQ_INST_LIST_BOX", "IDB_VQ_EDIT_INST"}, owner),
          instruments_(instruments),
          kinds_(GetInstrumentKinds(home)),
          kindChoice_(static_cast<wxChoice*>(FindChild("IDC_VQ_NEW_INST"))) {
        SetTitle(title);
        // The labels are added in the order of kinds_, so that the index of a choice is also the
        // index of its kind.
        for (const InstrumentKind* kind : kinds_) kindChoice_->Append(ToWx(kind->label));
    }

    void SetData() override {
        // The base class comes first, because the tests below ask whether the list is empty.
        VqListDialog::SetData();
        wxWindow* remove = FindChild(kDelete);
        // GTK would leave the dialog without a focus, and deaf to keys, when that is disabled.
        if (GetList().IsEmpty() && remove->HasFocus()) kindChoice_->SetFocus();
        remove->Enable(!GetList().IsEmpty());
    }

private:
    static constexpr char kAdd[] = "IDB_VQ_ADD_INST";
    static constexpr char kDelete[] = "IDB_VQ_DELETE_INST";

    wxArrayString GetLines() const override {
        wxArrayString lines;
        for (const auto& instrument : instruments_) lines.Add(ToWx(instrument->getValueName()));
        return lines;
    }

    bool EditEntry(int position) override {
        Instrument& instrument = *instruments_[position];
        ktPropertyEditor sheet(this, "");
        return EditInstrument(sheet, instrument, "the " + Downcase(instrument.GetKind().name));
    }

    bool Perform(const wxString& control, int position) override {
        if (control == kAdd) return AddBefore(std::max(position, 1));
        // Deleting needs a selected line, so position 0 is turned away along with unknown
        // controls.
        if (control != kDelete || position == 0) return false;
        instruments_.DeleteInstrument(position);
        return true;
    }

    bool AddBefore(int position) {
        const int chosen = kindChoice_->GetSelection();
        // Nothing chosen gives -1, which must not reach kinds_ as an index.
        if (chosen == wxNOT_FOUND) {
            wxMessageBox("Please select an instrument type", GetTitle(), wxOK | wxCENTRE, this);
            return false;
        }
        instruments_.InsertInstrument(kinds_[chosen]->create(), position);
        return true;
    }

    // A reference to the owner's list, which must outlive the dialog.
    InstrumentList& instruments_;
    std::vector<const InstrumentKind*> kinds_;
    wxChoice* kindChoice_;
};

}  // namespace

VqInstEnableEditor::VqInstEnableEditor(wxWindow* sheet, bool& enabled, const char* quantity, const char* owner)
    : VqPopEditor(sheet), enabled_(enabled), quantity_(quantity), owner_(owner) {}

bool VqInstEnableEditor::Execute(bool) {
    ktPropertyEditor sheet(getParent(), "", GetEditorPosn());
    // The switch comes before the name and the rows of the instrument. For a quantity "power" it
    // reads "enable power instrument for TDTW calculation".
    sheet.AddProp("enable", "enable " + quantity_ + " instrument for TDTW calculation", enabled_);
    return EditInstrument(sheet, GetEdited(), owner_ + quantity_);
}

bool VqSectionInstPropEditor::Execute(bool) {
    VqWGSection& section = GetEdited();
    // The dialog is a temporary that lives until Execute returns. The home selects which
    // instrument kinds it offers, here those for sections.
    return VqInstrumentListDlg(getParent(), "Junction Instruments", section, section.instrumentlist,
                               InstrumentKind::Home::kSection)
        .Execute(GetEditorPosn());
}

bool VqMonitorInstPropEditor::Execute(bool) {
    VqMonitor& monitor = GetEdited();
    // Works as for a section, but offers the kinds that belong to monitors.
    return VqInstrumentListDlg(getParent(), "Monitor Instruments", monitor, monitor.instrumentlist,
                               InstrumentKind::Home::kMonitor)
        .Execute(GetEditorPosn());
}
