/*
 * Builds the property sheets for the models of a section, with rows bound directly to the
 * variables of the edited model. A row for a function or a table carries a pop-up editor of its
 * own, so a sheet can open a further window on top of itself. ModelSheet takes parent, title and
 * position from the editor that opens it, and AddPopUp ties each such row to its editor.
 */
#include "circuit/popups/modeleditors.h"

#include "circuit/popups/modellisteditors.h"
#include "circuit/popups/smfunceditor.h"
#include "editor/sheets/rowrules.h"
#include "ui/sheets/propertysheet.h"
#include "wx/tdtw/models/csmodel.h"
#include "wx/tdtw/models/eamodel.h"
#include "wx/tdtw/models/smmodel.h"
#include "wx/tdtw/models/thermalmodel.h"
#include "wx/tdtw/sheets/userdeffuncdialog.h"

namespace {

class ModelSheet : public ktPropertyEditor {
public:
    explicit ModelSheet(const PopEditor& opener)
        : ktPropertyEditor(opener.getParent(), opener.getTitle(), opener.GetEditorPosn()) {}

    // The type of `edited` is taken from the editor, not deduced. GetEdited later casts the row's
    // pointer back to that type without a check, so a variable of an unrelated type has to be
    // stopped here, by the compiler. The row gets the address, so the variable must outlive the
    // sheet.
    template <class Editor>
    Row* AddPopUp(const char* name, const char* help, typename Editor::Edited& edited, const char* units = "") {
        return AddProp(name, help, &edited, std::make_unique<Editor>(this), units);
    }
};

class SMModelPropEditor : public ModelSheet {
public:
    SMModelPropEditor(const PopEditor& opener, SMModelA& model) : ModelSheet(opener) {
        AddTables("TE", model.deltaEffIndexTE, model.deltaEffLossTE);
        AddTables("TM", model.deltaEffIndexTM, model.deltaEffLossTM);
        const Row* photoCurrent = AddProp("enablePhotoCurrent", "enable photocurrent", model.enablePhotoCurrent);
        Row* escapeRate = AddPopUp<PolyFuncEditor>(
            "escapeRateFunc", "carrier escape rate - a function of bias voltage [V]", model.escapeRateFn, "1/ns");
        // The lambda outlives this constructor, so it copies the row pointer; a reference to the
        // local would dangle. The escape rate can be edited only while the photocurrent is ticked.
        rules_.EditableWhen({escapeRate}, [=] { return ktIsTicked(photoCurrent); });
    }

private:
    // For "TE" the rows are named deltaEffIndexTEFunc and deltaEffLossTEFunc. The index change is
    // given no units, the loss 1/cm.
    void AddTables(const char* polarisation, SMFuncData& index, SMFuncData& loss) {
        constexpr char kOfBias[] = " - a function of bias voltage [V] or current per unit length [mA/µm]";
        AddPopUp<SMFuncEditor>(ktFormat("deltaEffIndex%sFunc", polarisation),
                               ktFormat("change in %s effective phase index%s", polarisation, kOfBias), index);
        AddPopUp<SMFuncEditor>(ktFormat("deltaEffLoss%sFunc", polarisation),
                               ktFormat("excess %s mode loss%s", polarisation, kOfBias), loss, "1/cm");
    }

    // Bound to the sheet. As a member it exists before the constructor's body adds a rule to it,
    // and lasts until the sheet has been executed.
    ktRowRules rules_{*this};
};

}  // namespace

bool CSModelEditor::Execute(bool readOnly) {
    ModelSheet sheet(*this);
    sheet.AddPopUp<CSModelConEditor>("alConnections", "", GetEdited().connections);
    return sheet.Execute(readOnly);
}

bool ThermModelEditor::Execute(bool readOnly) {
    ThermModelA& model = GetEdited();
    ModelSheet sheet(*this);
    // Both rows of this sheet are given the name space, which the constructor has received for
    // them.
    sheet.AddProp("Rtherm",
                  "lumped thermal resistivity between core and substrate (resistance  = resistivity/z-length)",
                  model.Rtherm, "K.µm/W", nameSpace_);
    sheet.AddProp("Ctherm", "lumped thermal capacitance of core; per unit z-length", model.Ctherm, "nJ/K/µm",
                  nameSpace_);
    return sheet.Execute(readOnly);
}

bool EAModelEditor::Execute(bool readOnly) {
    EAModelA& model = GetEdited();
    ModelSheet sheet(*this);
    sheet.AddPopUp<PolyFuncEditor>("escapeRateFunc", "carrier escape rate voltage dependence", model.escapeRateFn,
                                   "1/ns");
    sheet.AddPopUp<PolyFuncEditor>("gainPeakFunc", "gain peak voltage dependence", model.gainPeakFn);
    sheet.AddPopUp<PolyFuncEditor>("gainPeakPosnFunc", "gain peak position voltage dependence", model.gainPeakPosnFn,
                                   ktMicronsString);
    return sheet.Execute(readOnly);
}

bool SMModelEditor::Execute(bool readOnly) {
    return SMModelPropEditor(*this, GetEdited()).Execute(readOnly);
}

// Needs no sheet of rows: the function goes straight to its own dialog, whose parent is the sheet
// that AddPopUp was called on.
bool PolyFuncEditor::Execute(bool) {
    return EditUserDefFunction(getParent(), GetEdited());
}
