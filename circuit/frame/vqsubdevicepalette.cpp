/*
 * Fills the palette of sub-circuits with the commands of the circuit editor. Adding, duplicating
 * and removing run as statements on the path of the window's circuit, with items named by index,
 * while other commands fall through to the base class. In a read-only window just the edit
 * command, which is not blocked here, can remain enabled.
 */
#include "circuit/frame/vqsubdevicepalette.h"

#include <wx/msgdlg.h>

#include "circuit/blocks/vqdeviceref.h"
#include "circuit/document/vqdevice.h"
#include "circuit/frame/vqeditorframe.h"
#include "common/commands/statement.h"
#include "editor/history/runstatement.h"

namespace {

void Run(const VqEditorFrame& frame, const char* command, auto... arguments) {
    ktRunStatement(frame.GetCommandManager(), Call(frame.GetCircuit()->GetPath(), command, arguments...));
}

}  // namespace

VqSubVqDevicePalette::VqSubVqDevicePalette(VqEditorFrame& frame, const wxPoint& position)
    : ktSubDevicePalette(frame, "Sub-Device Palette", position), editor_(frame) {
    // Called here and not left to the base constructor, from which virtual calls would not yet
    // reach the overrides of this class.
    CreateControls();
}

std::unique_ptr<ktAppPlacedObject> VqSubVqDevicePalette::CreateItemReference(ktDevice& item) {
    // The new reference points at the sub-circuit and has no placement set here. The caller owns
    // it.
    auto reference = std::make_unique<VqDeviceRef>();
    reference->SetSubDevice(&static_cast<VqDevice&>(item));
    return reference;
}

void VqSubVqDevicePalette::OpenItem(ktDevice& item) {
    editor_.ShowSubDeviceFrame(static_cast<VqDevice&>(item));
}

bool VqSubVqDevicePalette::IsCommandEnabled(Command command) const {
    return (command == kEdit || !editor_.IsReadOnly()) && ktSubDevicePalette::IsCommandEnabled(command);
}

void VqSubVqDevicePalette::DoCommand(Command command) {
    switch (command) {
        case kAdd: return AddNewSubDevice();
        case kRemove: return RemoveSubDevice(current_);
        case kDuplicate: return Run(editor_, "duplicatesubvqdevice", current_);
        default: return ktSubDevicePalette::DoCommand(command);
    }
}

/// Half as long and half as wide as the circuit.
void VqSubVqDevicePalette::AddNewSubDevice() {
    // The new circuit starts at 0 along z and is centred on 0 across it: a circuit 400 long and 20
    // wide gives the arguments 0, 200, -5 and 5.
    const double length = editor_.GetCircuit()->GetExtentZ(), width = editor_.GetCircuit()->GetExtentX();
    Run(editor_, "addsubvqdevice", 0, length / 2, -width / 4, width / 4);
}

void VqSubVqDevicePalette::RemoveSubDevice(int i) {
    // The index must name an existing item, as it is dereferenced for this check.
    if (editor_.GetCircuit()->IsSubDeviceReferenced(*GetItem(i)))
        wxMessageBox("This sub-device cannot be removed because there are references to it in the device.",
                     "Remove Sub-Device", wxOK | wxCENTRE | wxICON_ERROR, &editor_);
    else
        Run(editor_, "removesubvqdevice", i);
}
