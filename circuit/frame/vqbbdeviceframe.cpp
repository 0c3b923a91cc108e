/*
 * Adapts the circuit editor to the circuit of a building block, with IsReadOnly() deciding between
 * two forms. In the library the window edits and offers a label tool; for the copy inside a
 * reference it forbids the changing commands, adds no placement tools and names the reference in
 * its title.
 */
#include "circuit/frame/vqbbdeviceframe.h"

#include <wx/aui/auibar.h>
#include <wx/menu.h>

#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbbdevice.h"
#include "circuit/blocks/vqbbref.h"
#include "circuit/tools/vqelementtools.h"
#include "ui/toolkit/wxtext.h"

wxIMPLEMENT_ABSTRACT_CLASS(VqBBDeviceFrame, VqEditorFrame);

VqBBDeviceFrame::VqBBDeviceFrame(ktNodeView* view, wxWindow* parent, wxWindowID id, const wxString& title,
                                 const wxPoint& position, const wxSize& size, long style)
    : VqEditorFrame(view, parent, id, title, position, size, style) {
    // The condition is passed as a function, because SetDevice can give the window another circuit
    // after construction.
    for (const int command :
         {kCmdSaveProject, kCmdSaveProjectAs, kCmdCut, kCmdPaste, kCmdDelete, kCmdRotateTool, kCmdGridSettings})
        ForbidCommand(command, [this] { return IsReadOnly(); });
}

ktDevice* VqBBDeviceFrame::FindCounterpart(ktDevice& holder) const {
    // The casts rely on the holder being a VqDevice and on this window showing a block's circuit.
    return static_cast<VqDevice&>(holder).FindBBRefDevice(static_cast<const VqBBDevice&>(*GetCircuit()));
}

void VqBBDeviceFrame::UpdateTitle() {
    // Past this test the circuit is known to belong to a reference, which the lines below
    // dereference.
    if (!IsReadOnly() || !getProjectNode()) return VqEditorFrame::UpdateTitle();
    const VqBBRef& reference = *static_cast<const VqBBDevice*>(GetCircuit())->GetBBRef();
    const VqBB& block = *reference.GetBB();
    SetTitle(ToWx(block.getTypeName() + " Instance: " + getProjectNode()->getName() + ": " + reference.GetName() +
                  ": " + block.getName() + " (" + reference.GetLibraryFileName() + ")"));
}

bool VqBBDeviceFrame::AddDeviceToolButtons() {
    // Returning before the base class call keeps its placement buttons out as well.
    if (IsReadOnly()) return false;
    VqEditorFrame::AddDeviceToolButtons();
    GetEditorToolBar()->AddSeparator();
    GetElementTools().AddLabelButton();
    return true;
}

void VqBBDeviceFrame::BuildInsertMenu(wxMenu& menu) {
    if (IsReadOnly()) return;
    VqEditorFrame::BuildInsertMenu(menu);
    menu.AppendSeparator();
    menu.AppendCheckItem(kVqIdLabelTool, "&Label");
}
