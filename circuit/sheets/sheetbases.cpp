/*
 * Builds the common part of the property sheets and takes an entered name over into the edited
 * object. The name row writes to a member of the sheet, not to the object; ApplyRows then decides
 * between keeping, defaulting, setting and refusing it.
 */
#include "circuit/sheets/sheetbases.h"

#include "circuit/document/vqdevice.h"
#include "circuit/joins/vqjoin.h"
#include "circuit/passives/vqsection.h"
#include "circuit/popups/linordbeditor.h"

namespace {

/// Why the object cannot take the name in the place of its own; empty when it can.
KTString FindNameFault(const VqObject& object, const KTString& name) {
    if (name.Contains(' ')) return "Names must not contain spaces.";
    const VqDevice* circuit = object.GetCircuit();
    // An object outside a circuit has no neighbours to clash with, so only the blank is checked
    // for it.
    if (circuit && circuit->FindObjectByName(name))
        return ktFormat("New name of the %s is found to be the same as another object.", object.GetTypeName());
    return "";
}

}  // namespace

// The name is held twice: oldName_ keeps what the object had at the start, name_ is what the row
// edits. oldName_ must stay declared before name_, which is copied from it.
VqObjectPropEditor::VqObjectPropEditor(wxWindow* parent, const wxPoint& position, VqObject& object)
    : ktAppObjectPropEditor(parent, position, object), object_(object), oldName_(object.GetName()), name_(oldName_) {
    SetValueColumnWidth(kValueColumnWidth);
}

void VqObjectPropEditor::ApplyRows() {
    ktAppObjectPropEditor::ApplyRows();
    // Compared with the present name, not the old one, as an earlier apply may have changed it. A
    // sheet without a name row normally ends here.
    if (name_ == object_.GetName()) return;
    if (name_.Empty()) return object_.SetDefaultName();
    // The circuit still holds the original under the old name, so the search would report it as
    // another object. After A was changed to B and applied, going back to A must skip the check.
    const KTString fault = name_ == oldName_ ? KTString("") : FindNameFault(object_, name_);
    if (fault.Empty()) return object_.SetName(name_);
    error.set("%s", fault.Chars());
}

void VqObjectPropEditor::AddNameRow(const char* name, const char* help) {
    AddProp(name, help ? KTString(help) : OfThis("name"), name_, "");
}

wxPropEditorRow* VqObjectPropEditor::AddFraction(const char* name, const char* help, ktParameter<double>& fraction,
                                                 const char* title) {
    return AddPopUp<VqLinOrDBEditor>(name, help, fraction, GetObjectNameSpace(), title);
}

VqElementPropEditor::VqElementPropEditor(wxWindow* parent, const wxPoint& position, VqElement& element)
    : VqObjectPropEditor(parent, position, element) {}

VqJoinPropEditor::VqJoinPropEditor(wxWindow* parent, const wxPoint& position, VqJoin& join)
    : VqElementPropEditor(parent, position, join) {
    // Runs after the base constructor and so replaces the fixed width set there.
    SetValueColumnWidth(PropertyEditorPnl::kAutomaticWidth);
}

VqSectionPropEditor::VqSectionPropEditor(wxWindow* parent, const wxPoint& position, VqSection& section)
    : VqElementPropEditor(parent, position, section) {
    AddNameRow("sectionName");
}
