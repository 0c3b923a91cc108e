/*
 * Lays out the sheets of references to a device and to a building block. The first edits a copy of
 * the name and stores it in GetData. The second shows which block and library it refers to and
 * then adds a row for each editable variable whose type is int, double or complex. Those rows are
 * bound directly to the values held by the reference.
 */
#include "circuit/sheets/referencesheets.h"

#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbblibproject.h"
#include "circuit/blocks/vqbbref.h"
#include "circuit/blocks/vqdeviceref.h"

namespace {

// Gives the version two decimals: the name "ring" with version 1.5 becomes "ring (1.50)".
KTString WithVersion(const KTString& name, double version) {
    return ktFormat("%s (%.2lf)", name.Chars(), version);
}

// Makes the help text of a variable. An empty bound reads "none", without units, and an empty
// description reads "-".
KTString DescribeVariable(const VqBBVariableBase& definition) {
    const auto bound = [&](const KTString& text) {
        return text.Empty() ? KTString("none") : text + " " + definition.GetUnits();
    };
    const KTString& description = definition.GetDescription();
    return ktFormat("Type: %s\nDescription: %s\nRangeMin = %s\nRangeMax = %s", definition.GetTypeName(),
                    description.Empty() ? "-" : description.Chars(), bound(definition.GetRangeMin()).Chars(),
                    bound(definition.GetRangeMax()).Chars());
}

template <class T>
void AddVariableRows(ktPropertyEditor& sheet, VqBBRefVariables& variables) {
    // Variables of another type than T are passed over, so one call adds the rows of one type in
    // the order of the list.
    for (VqBBRefVariables::Editable& each : variables.GetEditables()) {
        auto* variable = std::get_if<VqBBRefVariable<T>>(&each);
        if (!variable) continue;
        // Dereferenced without a test: each variable of the list must have its definition.
        const VqBBVariableBase& definition = *variable->bbVariable;
        sheet.AddProp(definition.GetName(), DescribeVariable(definition), variable->value, definition.GetUnits(),
                      variable->valueScope.get());
    }
}

}  // namespace

VqDeviceRefPropEditor::VqDeviceRefPropEditor(wxWindow* parent, const wxPoint& position, VqDeviceRef& reference)
    : ktAppObjectPropEditor(parent, position, reference), reference_(reference), name_(reference.GetName()) {
    SetValueColumnWidth(VqObjectPropEditor::kValueColumnWidth);
    AddProp("deviceRefName", OfThis("name"), name_, "");
}

// The name row edits name_, so the base has to collect the rows before the name is stored.
void VqDeviceRefPropEditor::GetData() {
    ktAppObjectPropEditor::GetData();
    reference_.SetName(name_);
}

VqBBRefPropEditor::VqBBRefPropEditor(wxWindow* parent, const wxPoint& position, VqBBRef& reference)
    : VqElementPropEditor(parent, position, reference) {
    // Without a block both texts stay empty, and the library's text also stays empty if the
    // block's parent is not a library project. The rows appear in either case.
    if (const VqBB* block = reference.GetBB()) {
        blockText_ = WithVersion(block->getName(), block->GetVersion());
        if (const auto* library = dynamic_cast<const VqBBLibProject*>(block->getParent()))
            libraryText_ = WithVersion(reference.GetLibraryFileName(), library->GetVersion());
    }
    AddNameRow("BBRefName");
    AddProp("BB", "building block name", blockText_, "", true);
    AddProp("BBLibrary", "building block library project name", libraryText_, "", true);
    AddSubheader("Building block variables");
    // Three passes group the rows by type: whole numbers, then real ones, then complex ones,
    // whatever their order in the reference.
    AddVariableRows<int>(*this, reference.GetVariables());
    AddVariableRows<double>(*this, reference.GetVariables());
    AddVariableRows<std::complex<double>>(*this, reference.GetVariables());
}
