/*
 * Lets the author of a block create, rename, delete and edit its variables, each action being a
 * command sent to the block's variables through Execute. ListEntries copies the variables into
 * listed_, AddRows copies the selected one into shown_ for the grid to edit, and OnRowChanged
 * sends the members in which the two differ. The tools work on shown_ and fill the list again
 * afterwards, since their commands change which variables there are or what they are called.
 */
#include "circuit/blockwindows/vqbbvariablepanel.h"

#include <wx/sizer.h>
#include <wx/toolbar.h>

#include <algorithm>

#include "circuit/blocks/vqbb.h"
#include "circuit/blockwindows/vqbbnodeframe.h"
#include "circuit/blockwindows/vqbbvariablenamedialog.h"
#include "common/commands/statement.h"
#include "common/numbers/ktnumeric.h"
#include "common/parameters/expressionfault.h"
#include "common/process/ktrun.h"
#include "ui/dialogs/entries.h"
#include "ui/sheets/propertypanel.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/wxtext.h"

namespace {

// The prefixes are padded to five characters each, so that the names after them start at the same
// position. A type that is neither integer nor real counts as complex.
const char* ListPrefix(VqBBVariableBase::Type type) {
    using enum VqBBVariableBase::Type;
    return type == kInteger ? "INT  " : type == kReal ? "REAL " : "CPLX ";
}

}  // namespace

VqBBVariablePanel::Rows::Rows(const VqBBVariableBase& variable)
    : type(variable.GetTypeName()),
      name(variable.GetName()),
      description(variable.GetDescription()),
      units(variable.GetUnits()),
      defaultValue(variable.GetDefaultValue()),
      rangeMin(variable.GetRangeMin()),
      rangeMax(variable.GetRangeMax()),
      isEditable(variable.IsEditable()) {}

VqBBVariablePanel::VqBBVariablePanel(wxWindow* parent, VqBB& block) : VqBBListPage(parent, block, kIdList) {
    AddToolBar();
    FillList();
}

// The list and the rows

std::vector<KTString> VqBBVariablePanel::ListEntries() {
    // Filled in step with the entries, because AddRows and OnRowChanged use the list's index for
    // listed_.
    listed_.clear();
    std::vector<KTString> entries;
    for (const auto& variable : GetBlock()->GetVariables().GetAll()) {
        listed_.emplace_back(*variable);
        entries.push_back(ListPrefix(variable->GetType()) + variable->GetName());
    }
    return entries;
}

void VqBBVariablePanel::AddRows(int index) {
    constexpr bool kReadOnly = true;
    shown_ = listed_[index];
    const KTString bounded = shown_.type == "complex" ? "values for real and imaginary parts" : "value";
    const KTString boundHelp = " allowed " + bounded + " of building block variable";

    PropertyEditorPnl& grid = GetGridPanel();
    grid.AddProp("type", "type of building block variable", shown_.type, "", kReadOnly);
    // Read-only because the name is the key by which OnRowChanged addresses the variable; a new
    // name goes through RenameVariable.
    grid.AddProp("name", "name of building block variable", shown_.name, "", kReadOnly);
    grid.AddProp("isEditable", "is building block variable user-editable (N.B. range checking also disabled if false)",
                 shown_.isEditable);
    grid.AddProp("description", "description of building block variable", shown_.description, "");
    grid.AddProp("units", "units of building block variable", shown_.units, "");
    // A braced list is evaluated from left to right, so the rows appear as default, minimum and
    // maximum.
    for (wxPropEditorRow* row :
         {grid.AddProp("defaultValue", "default value of building block variable", shown_.defaultValue, ""),
          grid.AddProp("rangeMin", "minimum" + boundHelp, shown_.rangeMin, ""),
          grid.AddProp("rangeMax", "maximum" + boundHelp, shown_.rangeMax, "")})
        row->SetTakesExpression(true);
}

// An empty answer means that there is nothing to object to. A bound may be left blank, but a blank
// default value is still examined. A plain number such as 2.5 passes at once, while 2*a is handed
// to the expression check.
KTString VqBBVariablePanel::CheckEntry(const KTString& rowName, const KTString& text) const {
    const bool isBound = rowName == "rangeMin" || rowName == "rangeMax";
    const bool isFormula = rowName == "defaultValue" || (isBound && !Trimmed(text).empty());
    Complex number;
    return isFormula && !ktStringToNumber(text, number) ? KTString(ktFindExpressionFault(text.Str())) : KTString();
}

// The row's name is not needed: all editable members are compared, and those that are equal send
// nothing.
void VqBBVariablePanel::OnRowChanged(const KTString& /*rowName*/) {
    Rows& known = listed_[GetSelectedIndex()];
    // Takes a pointer to a member, so the same code serves the texts and the bool. The known value
    // is updated before the command runs, so that a repeated notice finds no difference.
    const auto sendIfChanged = [&](auto Rows::*member, const char* command) {
        if (known.*member == shown_.*member) return;
        known.*member = shown_.*member;
        Execute(Call("", command, Verbatim(shown_.name), shown_.*member));
    };
    sendIfChanged(&Rows::isEditable, "setbbvariableeditable");
    sendIfChanged(&Rows::description, "setbbvariabledscr");
    sendIfChanged(&Rows::units, "setbbvariableunits");
    sendIfChanged(&Rows::defaultValue, "setbbvariabledefault");
    sendIfChanged(&Rows::rangeMin, "setbbvariablemin");
    sendIfChanged(&Rows::rangeMax, "setbbvariablemax");
}

// The list must be filled first, because listed_ does not have the new name until then. If the
// command did not produce that name, nothing is found and no selection is made here.
void VqBBVariablePanel::SelectVariable(const KTString& name) {
    FillList();
    const auto found = std::ranges::find(listed_, name, &Rows::name);
    if (found != listed_.end()) Select(static_cast<int>(found - listed_.begin()));
}

// Commands

void VqBBVariablePanel::AddToolBar() {
    auto* bar = new wxToolBar(this, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxTB_HORIZONTAL | wxTB_FLAT);
    const auto add = [bar](int id, const char* picture, const char* tip, const char* help) {
        ktAddTool(bar, id, picture, tip, ktCoreDLLInstanceHandle);
        bar->SetToolLongHelp(id, help);
    };
    add(kIdNewVariable, "IDB_variable_new", "New variable", "Create a new building block variable");
    add(kIdRenameVariable, "IDB_variable_rename", "Rename variable", "Rename the selected building block variable");
    add(kIdDeleteVariable, "IDB_variable_delete", "Delete variable", "Delete the selected building block variable");
    // Must follow the adding of the tools, which a toolbar lays out only when it is realized.
    bar->Realize();
    GetSizer()->Prepend(bar, wxSizerFlags().Expand());

    // The range relies on the three tool ids being consecutive in CommandId, from 117 to 119. An
    // id put between them would reach OnToolCommand and be treated as a deletion.
    Bind(wxEVT_MENU, &VqBBVariablePanel::OnToolCommand, this, kIdNewVariable, kIdDeleteVariable);
    const auto update = [this](wxUpdateUIEvent& event) { event.Enable(CanDo(event.GetId())); };
    Bind(wxEVT_UPDATE_UI, update, kIdNewVariable, kIdDeleteVariable);
}

// Only a new variable can do without a selection; renaming and deleting need the one that shown_
// holds.
bool VqBBVariablePanel::CanDo(int commandId) const {
    return !running && GetBlock() && (commandId == kIdNewVariable || GetSelectedIndex() >= 0);
}

void VqBBVariablePanel::OnToolCommand(wxCommandEvent& event) {
    // CloseCell has to succeed before any tool acts, so that no command runs while a cell is still
    // being edited.
    if (!CanDo(event.GetId()) || !CloseCell()) return;
    if (event.GetId() == kIdNewVariable) return NewVariable();
    if (event.GetId() == kIdRenameVariable) return RenameVariable();
    // The bound range leaves only the delete tool at this point.
    Execute(Call("", "removebbvariable", Verbatim(shown_.name)));
    FillList();
}

void VqBBVariablePanel::NewVariable() {
    // The empty initial name makes the dialog ask for a type, which the GetVariableType call below
    // depends on.
    VqBBVariableNameDialog dialog(GetBlock()->GetNameSpace(), wxGetTopLevelParent(this), "New Building Block Variable",
                                  {});
    if (dialog.ShowModal() != wxID_OK) return;
    const KTString name = FromWx(dialog.GetVariableName());
    Execute(Call("", "addbbvariable", Verbatim(name), dialog.GetVariableType()));
    SelectVariable(name);
}

void VqBBVariablePanel::RenameVariable() {
    // A copy, so that the command names the variable for which the dialog was opened even if
    // shown_ is filled anew meanwhile.
    const KTString oldName = shown_.name;
    VqBBVariableNameDialog dialog(GetBlock()->GetNameSpace(), wxGetTopLevelParent(this),
                                  "Rename Building Block Variable", ToWx(oldName));
    if (dialog.ShowModal() != wxID_OK) return;
    const KTString newName = FromWx(dialog.GetVariableName());
    Execute(Call("", "renamebbvariable", Verbatim(oldName), Verbatim(newName)));
    SelectVariable(newName);
}

void VqBBVariablePanel::Execute(const KTString& command) {
    // The prefix directs the command to the block's variables, so "removebbvariable" is sent as
    // "bbvariables.removebbvariable". With no block nothing is sent, yet the page is still marked.
    if (const VqBB* block = GetBlock()) VqRunNodeCommand(*block, "bbvariables." + command);
    MarkOutOfDate();
}
