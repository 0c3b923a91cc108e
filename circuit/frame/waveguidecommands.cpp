// The commands of a section's menu that deal with its waveguides.

#include "circuit/frame/objectcommands.h"
#include "circuit/sections/vqtapersection.h"
#include "common/commands/statement.h"
#include "editor/history/runstatement.h"
#include "ui/application/ktappbase.h"
#include "ui/dialogs/ddialog.h"
#include "ui/projects/nodeclipboard.h"
#include "ui/scripting/ktcommandobject.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/wglib/nodes/wguidenode.h"

namespace {

/// For statements that open a dialog or make a node, and leave the circuit alone.
constexpr bool kNotRecorded = false;

/// Where a section names a waveguide: its only one, or that of an end of a taper.
template <class Section>
struct WaveguideSlot {
    // The two menu items that this slot serves, one to paste a reference and one to open the
    // waveguide.
    int pasteId, editId;
    const char* pasteCommand;
    const char* copyCommand;
    // A pointer to the member that holds the waveguide's path, which lets the same code read
    // either end of a taper.
    KTString Section::*path;
    // The class a node must have to be pasted here or found under the path.
    const ktClassInfo* nodeClass;
};

// Looks the path up from the section's lookup node. The result is null if the section is not
// defined by a waveguide, has no lookup node or has an empty path, and callers use that null to
// disable a menu item.
ktProjectNode* FindWaveguideNode(const VqWGSection& section, const KTString& path, const ktClassInfo* nodeClass) {
    const ktProjectNode* start = section.GetLookupNode();
    if (!section.IsDefinedByWaveguide() || !start || path.Empty()) return nullptr;
    return start->FindNode(path, nullptr, nodeClass);
}

void ShowNode(ktProjectNode* node) {
    if (node) ktNodeViewManager::getNodeViewManager()->ShowView(node, true);
}

/// The call makes a waveguide node outside the project, which a new global variable keeps. The name is for its title.
void ShowNodeMadeBy(VqEditorFrame& frame, const KTString& call, const KTString& name) {
    ktCommandObject& commands = *ktAppBase::getCommandObj();
    // A fresh variable name keeps earlier nodes alive, since the statement has the form "Set
    // name=call" and would replace what the variable held.
    const KTString variable = commands.getNewGVARName();
    if (!ktRunStatement(frame.GetCommandManager(), "Set " + variable + "=" + call, kNotRecorded)) return;
    auto* node = commands.getGvar(variable).getObject<WGuideNode>();
    if (node) node->setName(name);
    ShowNode(node);
}

template <class Section>
void BindSlot(VqEditorFrame& frame, const WaveguideSlot<Section>& slot) {
    // The lambdas copy the slot, because the callers pass a temporary that is gone when BindSlot
    // returns, while the handlers live on in the frame.
    const auto paste = [&frame, slot](Section& section) {
        ktRunStatement(frame.GetCommandManager(), Call(section.GetPath(), slot.pasteCommand));
    };
    const auto canPaste = [slot](Section& section) {
        // The clipboard must hold a reference to a node of the slot's class, so a taper end does
        // not accept a waveguide of another kind.
        const ktProjectNode* node = ktGetPrjNodeRefFromClipboard();
        return section.IsDefinedByWaveguide() && node && node->IsKindOf(slot.nodeClass);
    };
    VqBindForClicked<Section>(frame, slot.pasteId, VqAccess::kEdits, paste, canPaste);

    const auto find = [slot](Section& section) {
        return FindWaveguideNode(section, section.*slot.path, slot.nodeClass);
    };
    const auto edit = [&frame, slot, find](Section& section) {
        // The waveguide of a placed block lies in the locked library, and depends on the block's variables.
        if (frame.IsReadOnly())
            return ShowNodeMadeBy(frame, Call(section.GetPath(), slot.copyCommand), section.GetName());
        ShowNode(find(section));
    };
    // Bound as looking, so it also works in a read-only window. The lookup serves as the rule too:
    // a null node converts to false and disables the item.
    VqBindForClicked<Section>(frame, slot.editId, VqAccess::kLooks, edit, find);
}

bool WasComputed(const VqEditorFrame& frame, const VqTaperSection& taper) {
    // Element numbers count from 1. With 12 sections in the engine's device, 1 to 12 pass, while 0
    // and 13 are refused.
    const CLDevice* device = frame.GetCalculator() ? frame.GetCalculator()->GetEngineDevice() : nullptr;
    return device && taper.elementNumber >= 1 && taper.elementNumber <= device->GetNumSections();
}

void EditWGAtZ(VqEditorFrame& frame, const VqTaperSection& taper) {
    // Path and name are copied before the dialog opens, and nothing after it touches the taper.
    const KTString path = taper.GetPath(), name = taper.GetName();
    double fraction = 0;
    // The calculator is dereferenced untested because WasComputed, the rule of this menu item, is
    // true only when there is one.
    if (frame.GetCalculator()->runData.status == RunStatus::none) {
        error.set("Device not computed!\n");
    } else {
        DDialog dialog(&frame, "IDD_EDITINTWG");
        dialog.DConnect(fraction, "IDC_ZFRAC", "%.3g");
        if (dialog.DoExecute() != kDialogOk) return;
        // Both ends are allowed. A taper named T1 with 0.25 gives a waveguide titled "T1 at 0.25".
        // Other values fall through to the error display, while cancelling ends without a message.
        if (fraction >= 0 && fraction <= 1)
            return ShowNodeMadeBy(frame, Call(path, "getwgatz", fraction),
                                  ktFormat("%s at %g", name.Chars(), fraction));
        error.set("zFraction must be between 0 and 1");
    }
    error.display();
}

}  // namespace

void VqBindWaveguideCommands(VqEditorFrame& frame) {
    // A plain section accepts any waveguide node, the ends of a taper only rectangular ones.
    const ktClassInfo* anyGuide = WGuideNode::getStaticClassInfo();
    const ktClassInfo* rectangular = RWGuideNode::getStaticClassInfo();
    BindSlot<VqWGSection>(
        frame, {kVqIdPasteWGRef, kVqIdEditWG, "pastewgref", "wgrefcopy", &VqWGSection::wgnodepath, anyGuide});
    BindSlot<VqTaperSection>(frame, {kVqIdPasteLhsWGRef, kVqIdEditLhsWG, "pastelhswgref", "lhswgrefcopy",
                                     &VqTaperSection::wglhsnodepath, rectangular});
    BindSlot<VqTaperSection>(frame, {kVqIdPasteRhsWGRef, kVqIdEditRhsWG, "pasterhswgref", "rhswgrefcopy",
                                     &VqTaperSection::wgrhsnodepath, rectangular});

    VqBindForClicked<VqTaperSection>(
        frame, kVqIdEditWGAtZ, VqAccess::kLooks, [&frame](VqTaperSection& taper) { EditWGAtZ(frame, taper); },
        [&frame](VqTaperSection& taper) { return WasComputed(frame, taper); });

    const auto editOptions = [&frame](VqWGSection& section) {
        ktRunStatement(frame.GetCommandManager(), Call(section.GetPath(), "rivexoptions"), kNotRecorded);
    };
    // The options are offered only if the section's reference leads to a rectangular waveguide, so
    // an empty or unresolved reference disables the item.
    const auto hasRectangularGuide = [rectangular](VqWGSection& section) {
        return FindWaveguideNode(section, section.GetWGRefName(), rectangular) != nullptr;
    };
    VqBindForClicked<VqWGSection>(frame, kVqIdRivexOptions, VqAccess::kEdits, editOptions, hasRectangularGuide);
}
