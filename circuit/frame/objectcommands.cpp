/*
 * Binds the right-click menu commands that turn an element, paste a scattering matrix into it, or
 * make it the section that defines the z-step. Each binding goes through VqBindForClicked, which
 * finds the clicked element when the menu asks for the item's state and again when the item runs.
 * The handlers do not change the element themselves: they build a statement on an object path and
 * give it to the frame's command manager. Waveguide and filter commands are bound from here too,
 * by functions of their own.
 */
#include "circuit/frame/objectcommands.h"

#include "circuit/blocks/vqbbref.h"
#include "circuit/document/vqdevice.h"
#include "circuit/document/vqdevicenode.h"
#include "circuit/joins/vqjoin.h"
#include "circuit/passives/vqfirsection.h"
#include "common/commands/statement.h"
#include "common/text/numbertext.h"
#include "editor/history/runstatement.h"
#include "ui/projects/nodeclipboard.h"

namespace {

// Turning

void BindRotation(VqEditorFrame& frame, int id, double degrees) {
    VqBindForClicked<VqElement>(frame, id, VqAccess::kEdits, [&frame, degrees](VqElement& element) {
        // A quarter turn that leaves the range of -180 to 180 is brought back by a full turn: 135
        // + 90 = 225 becomes -135. A half turn is passed on as the plain sum, so 90 gives 270.
        double angle = element.GetPlacement().angle + degrees;
        if (std::abs(degrees) < 180 && std::abs(angle) > 180) angle = std::remainder(angle, 360);
        ktRunStatement(frame.GetCommandManager(), Call(element.GetPath(), "setangle", Verbatim(dtoa(angle))));
    });
}

// Scattering matrices

/// If so, the block is also put where the statements look for it.
bool ClipboardHolds(const char* blockType) {
    // The type is tested first, so a block of another type leaves the local clipboard as it was.
    const TextBlock block = ktReadSystemClipboard();
    return block.IsType(blockType) && ktCopyBlockToLocalClipboard(block);
}

/// The element's command for that menu item; null when it cannot take what is on the clipboard.
const char* MatrixPasteCommand(const VqElement& element, int id) {
    // The FIR section is tested first because it takes a spectrum block, while a join takes a
    // single matrix. The menu id plays no part here.
    if (dynamic_cast<const VqFIRSection*>(&element))
        return ClipboardHolds(SmatSpectrum::kBlockType) ? "pastesmat" : nullptr;
    if (!dynamic_cast<const VqJoin*>(&element) || !ClipboardHolds(VqSMatrix::kSignature.type)) return nullptr;

    // A join of another class has one matrix and ignores the id. This class keeps TE and TM apart,
    // so a join with kTMModes refuses the TE item and one with kTEModes refuses the TM item.
    const auto* join = dynamic_cast<const VqJoinMma*>(&element);
    if (!join) return "pastesmat";
    const bool isTM = id == kVqIdPasteSMatrixTM;
    if (!join->IsGeneral() || join->GetModePol() == (isTM ? kTEModes : kTMModes)) return nullptr;
    return isTM ? "pastesmattm" : "pastesmatte";
}

void BindMatrixPaste(VqEditorFrame& frame, int id) {
    // The command is worked out again at the click, because the clipboard may have changed since
    // the menu asked. This also refreshes the local copy that the statement reads.
    const auto paste = [&frame, id](VqElement& element) {
        if (const char* command = MatrixPasteCommand(element, id))
            ktRunStatement(frame.GetCommandManager(), Call(element.GetPath(), command));
    };
    const auto canPaste = [id](VqElement& element) { return MatrixPasteCommand(element, id) != nullptr; };
    VqBindForClicked<VqElement>(frame, id, VqAccess::kEdits, paste, canPaste);
}

// The z-step

bool CanDefineZStep(const VqElement& element) {
    const bool isSection = dynamic_cast<const VqSection*>(&element) && !dynamic_cast<const VqFIRSection*>(&element);
    return isSection || dynamic_cast<const VqBBRef*>(&element);
}

void SetZStepRefSection(VqEditorFrame& frame, const VqElement& element) {
    // CanDefineZStep lets every block reference through, so whether the block has a single usable
    // section is settled here, with a message if not.
    if (const auto* block = dynamic_cast<const VqBBRef*>(&element); block && !block->GetSingleSection()) {
        error.set(
            "Building block reference \"%s\" cannot be used to define the zStep.\n"
            "Only building blocks with one section (excluding FIR sections) in the referee device may be used.\n",
            block->GetName().Chars());
        error.display();
        return;
    }
    constexpr bool kRecord = false;  // the calculator's settings are no part of the circuit
    // The statement is addressed to the calculator of the circuit's node, and the element goes
    // along by name.
    const KTString calculator = getCommandName(frame.GetCircuit()->GetCircuitNode()) + ".tdcalculator";
    ktRunStatement(frame.GetCommandManager(), Call(calculator, "setzsteprefsection", element.GetName()), kRecord);
}

}  // namespace

void VqBindObjectCommands(VqEditorFrame& frame) {
    // The entry that opens the sub-menu does nothing itself. It is bound so that it is enabled
    // under the same conditions as the turns inside it.
    VqBindForClicked<VqElement>(frame, kVqIdRotateMenu, VqAccess::kEdits, [](VqElement&) {});
    BindRotation(frame, kVqIdRotateLeft, 90);
    BindRotation(frame, kVqIdRotateRight, -90);
    BindRotation(frame, kVqIdRotate180, 180);
    for (const int id : {kVqIdPasteSMatrix, kVqIdPasteSMatrixTE, kVqIdPasteSMatrixTM}) BindMatrixPaste(frame, id);
    VqBindForClicked<VqElement>(
        frame, kVqIdSetZStepRefSection, VqAccess::kEdits,
        [&frame](VqElement& element) { SetZStepRefSection(frame, element); }, CanDefineZStep);
    VqBindWaveguideCommands(frame);
    VqBindFilterCommand(frame);
}
