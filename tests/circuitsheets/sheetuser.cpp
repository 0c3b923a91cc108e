/*
 * Helpers and a fixture that let a test work the property sheets of a running circuit editor.
 * Scripted statements passed to Do build the project, and the sheets are then opened through the
 * views of the objects. A test hands over its steps before a sheet opens, and the message boxes
 * shown meanwhile gather in one shared list, which must be empty by the end.
 */
#include "sheetuser.h"

#include <wx/listbox.h>
#include <wx/radiobox.h>

#include "circuit/blocks/vqbbdatabase.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqelement.h"
#include "circuit/frame/vqeditorframe.h"
#include "circuit/views/uivqelement.h"
#include "editor/options/circuitsettings.h"

// Selecting an item from code sends no event in wxWidgets, so the event that a user's click would
// cause is sent separately.
void Pick(DDialog& dialog, const char* name, int item) {
    wxWindow& control = FormUser(dialog).Get(name);
    dynamic_cast<wxItemContainerImmutable&>(control).SetSelection(item);
    SendCommand(control,
                dynamic_cast<wxListBox*>(&control)    ? wxEventType(wxEVT_LISTBOX)
                : dynamic_cast<wxRadioBox*>(&control) ? wxEventType(wxEVT_RADIOBOX)
                                                      : wxEventType(wxEVT_CHOICE),
                item);
}

std::vector<std::string> LinesOf(DDialog& dialog, const char* list) {
    std::vector<std::string> lines;
    for (const wxString& line : FormUser(dialog).Get<wxListBox>(list).GetStrings()) lines.push_back(FromWx(line));
    return lines;
}

CircuitSheets::CircuitSheets() {
    Do("p.addsubnode(ktVariablesNode,V); Ref& vars = p.findnode(V); vars.addvariable(w); vars.setvariable(w,0.25)");
}

CircuitSheets::~CircuitSheets() {
    // A test that expects messages has to take them out first, or it fails here.
    EXPECT_THAT(boxes.texts, IsEmpty());
    Do("app.closeall()");
    VqBBDatabase::RemoveLibraries();
}

VqEditorFrame& CircuitSheets::Editor() {
    // Opened on first use; later calls answer the same window.
    if (!editor_) editor_ = &OpenWindow<VqEditorFrame>("c");
    return *editor_;
}

void CircuitSheets::Edit(const std::string& path, SheetSteps steps) {
    Editor();
    auto& object = At<VqObject>(path);
    // Has to exist before the sheet opens, because the steps run while it is shown.
    const InNextSheet user(std::move(steps));
    // A contact's sheet is opened through its element, by a point half a symbol height above the
    // contact's position.
    if (const auto* contact = dynamic_cast<const VqContactBase*>(&object))
        dynamic_cast<uiVqElement&>(*contact->GetElement()->GetView())
            .OnEditPropertiesAtPosition(
                {contact->GetPosition().x, contact->GetPosition().y + VqContactBase::kSymbolHeight / 2});
    else
        object.GetView()->OnEditProperties();
}

void CircuitSheets::PlaceBlock() {
    // The library folder is a global setting, so it points at the test's folder just for the
    // loading and is then put back.
    const std::string before = CircuitSettings.bbLibDirPath.Str();
    CircuitSettings.bbLibDirPath = folder.Path().string();
    // The variables are added before the line takes Len as its length, and the file is saved last,
    // so that it holds the finished block.
    Do("app.addsubnode(VqBBLibProject,Lib); Ref& lib = app.findnode(Lib); lib.addsubnode(VqBB,Delay);"
       "Ref& b = lib.subnodes[1]; Ref& bv = b.bbvariables; bv.addbbvariable(Len,2); bv.setbbvariabledefault(Len,100);"
       "bv.setbbvariableunits(Len,um); bv.setbbvariablemin(Len,10);"
       "bv.addbbvariable(Gain,3); bv.addbbvariable(Taps,1);"
       "b.addsubnode(VqBBDevice,Inside); Ref& in = b.subnodes[1].vqbbdevice;"
       "Ref& line = in.addwgsection(1,4,0); line.length=Len; in.labelslist.setportlabel(1,1);"
       "lib.savetofile(parts.bbl)");
    VqBBDatabase::LoadLibraries();
    CircuitSettings.bbLibDirPath = before;
    Do("d.addbblibrary(parts.bbl); Ref& r = d.addbbref(1,2,2,1)");
}
