#include "structure/calculationsheets/scannersheet.h"

#include "common/text/numbertext.h"
#include "editor/sheets/rowrules.h"
#include "structure/calculationsheets/parameterrows.h"
#include "structure/fdtd/ktscannerparameters.h"
#include "ui/sheets/listeditordialog.h"
#include "ui/sheets/propertysheet.h"
#include "ui/toolkit/wxtext.h"

namespace {

bool EditActions(wxWindow* parent, const wxPoint& position, ktScannerParameters& scanner) {
    List<ktScannerAction> actions;
    for (const ktScannerAction& action : scanner.GetActions()) actions.append(action);

    ktHomoListEditorDlg<ktScannerAction> dialog(parent, &actions, "Scanner Actions", position, {560, 300});
    dialog.setListLineFunction([](const ktScannerAction& action, int i) {
        return action.description.Empty() ? wxString::Format("Action %d", i) : ToWx(action.description);
    });
    ktScannerAction& shown = dialog.GetWorkingItem();
    const auto add = [&](const char* name, const char* help, auto& variable) {
        dialog.AddProp(name, help, variable, "");
    };
    add("Description", "description of the action", shown.description);
    add("Command", "command to be performed after each calculation in the scan", shown.command);
    add("ResultName", "name of the result", shown.resultname);
    add("ResultLabel", "label of the result", shown.resultlabel);
    add("ResultDescription", "description of the result", shown.resultdescription);
    add("PlotColour", "code of the colour in which the result is plotted", shown.plotcolour);
    add("ExportFileName", "file to which the result is exported", shown.exportfilename);
    if (!dialog.Execute()) return false;
    scanner.SetActions({actions.begin(), actions.end()});
    return true;
}

bool EditScanner(wxWindow* parent, const wxPoint& position, ktScannerParameters& scanner) {
    ktPropertyEditor sheet(parent, "Scanner Parameters", position);
    ktRowRules rules(sheet);
    const wxPropEditorRow* enabled = ktAddRow(sheet, scanner, {"ScannerEnabled"});
    ktRowRules::Rows range;
    for (const char* name : {"ScanVariableName", "ScanVariableFrom", "ScanVariableTo", "ScanVariableStep"})
        range.push_back(ktAddRow(sheet, scanner, {name}));
    rules.EditableWhen(range, [enabled] { return ktIsTicked(enabled); });
    ktAddPopUpRow(
        sheet, &sheet, "ScannerActions", "actions to be performed after each calculation in the scan",
        [&scanner] { return numtoA(scanner.GetNumActions()); },
        [&scanner](wxWindow* above, const wxPoint& place) { return EditActions(above, place, scanner); });
    return sheet.Execute();
}

KTString Summarise(const ktScannerParameters& scanner) {
    if (!scanner.enabled) return "Off";
    return scanner.variableName + " from " + scanner.from.GetValueString() + " to " + scanner.to.GetValueString();
}

}  // namespace

void ktAddScannerRow(ktPropertyRows& rows, wxWindow* sheet, ktScannerParameters& scanner) {
    ktAddPopUpRow(
        rows, sheet, "Scanner", "scan over a variable, with a calculation for each of its values",
        [&scanner] { return Summarise(scanner); },
        [&scanner](wxWindow* parent, const wxPoint& position) { return EditScanner(parent, position, scanner); });
}
