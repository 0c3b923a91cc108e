/*
 * Lists the wires at a contact, each with its name and the position of its connection, and edits
 * the chosen one in a property sheet. VqListDialog handles the commands and rebuilds the lines
 * after a change.
 */
#include "circuit/popups/wireconnections.h"

#include <wx/listbox.h>

#include "circuit/elements/vqwire.h"
#include "circuit/popups/listdialog.h"
#include "ui/sheets/propertysheet.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

class VqContactWireConDlg : public VqListDialog {
public:
    VqContactWireConDlg(wxWindow* parent, VqContact& contact)
        : VqListDialog(parent, {"IDD_VQ_WIRECON_ED", "IDC_VQ_WIRECON_LIST_BOX", "IDC_VQ_EDIT_WIRECON"}, contact),
          contact_(contact) {
        GetList().SetFont(ktFixedPitchFont());  // its lines have columns
    }

private:
    wxArrayString GetLines() const override {
        wxArrayString lines;
        for (VqWire* wire : contact_.GetWires()) {
            // Tells which end of the wire lies at this contact; the position is stored per end.
            const int end = wire->GetContactWireEnd(contact_);
            // Names are padded or cut to 20 characters, so that the positions line up.
            lines.Add(wxString::Format("%-20.20s   wireConn%dPosn = %g", ToWx(wire->GetName()), end,
                                       wire->GetContactConPosition(end).GetValue()));
        }
        return lines;
    }

    bool EditEntry(int position) override {
        // Positions count from 1 and follow the order of GetLines: position 1 is at(0).
        VqWire& wire = *contact_.GetWires().at(position - 1);
        ktPropertyEditor sheet(this, "Wire Connection Properties");
        sheet.AddProp("wireConnPosn", "position of wire connection from LHS of contact",
                      wire.GetContactConPosition(wire.GetContactWireEnd(contact_)), "", wire.GetNameSpace());
        // The resistance belongs to the whole wire, unlike the position above.
        sheet.AddProp("wireR", "resistance of wire", wire.wireR, "ohm", wire.GetNameSpace());
        return sheet.Execute();
    }

    VqContact& contact_;
};

}  // namespace

bool VqContactWireConPropEditor::Execute(bool) {
    return VqContactWireConDlg(getParent(), GetEdited()).Execute(GetEditorPosn());
}
