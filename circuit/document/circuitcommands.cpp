// What a circuit publishes: the commands by which objects come into it.

#include "circuit/blocks/vqbblibrarylist.h"
#include "circuit/blocks/vqbbref.h"
#include "circuit/document/vqdevice.h"
#include "circuit/elements/vqelecdrive.h"
#include "circuit/elements/vqlink.h"
#include "circuit/elements/vqmonitor.h"
#include "circuit/elements/vqoptosource.h"
#include "circuit/elements/vqwire.h"
#include "common/commands/callchecks.h"

namespace {

/// By the name of its class, so that the circuit need not know every kind of element.
struct AddCommand {
    // The name under which the command is published and by which IsAskedFor looks for it.
    const char* command;
    // Passed to ktCreateDynamicObject, so it must name a class derived from VqElement that can be
    // created by name.
    const char* className;
    // Used only in the help text.
    const char* kind;
};

// A further kind of element needs just a line here, as long as a layer and a position are enough
// to create it. Kinds that attach to terminals are published one by one in OnPublish.
constexpr AddCommand kAddElementCommands[] = {
    {"addgeneraljoin", "VqGeneralJoin", "general join"},
    {"addfacet", "VqFacet", "facet"},
    {"addpowersplitter", "VqPowerSplitter", "power splitter"},
    {"addpowercoupler", "VqPowerCoupler", "power coupler"},
    {"addwgsection", "VqWGSection", "waveguide section"},
    {"adddispwgsection", "VqDispWGSection", "dispersive waveguide section"},
    {"addgainwgsection", "VqGainWGSection", "gain waveguide section"},
    {"addeamodulator", "VqEAModulator", "EA modulator-detector"},
    {"addsimplemodulator", "VqSimpleModulator", "simple modulator-detector"},
    {"addtapersection", "VqTaperSection", "taper section"},
    {"addgaintapersection", "VqGainTaperSection", "gain taper section"},
    {"addtapereamodulator", "VqTaperEAModulator", "taper EA modulator-detector"},
    {"addyjunction", "VqYJunction", "y-junction"},
    {"adddirecoupler", "VqDireCoupler", "directional coupler"},
    {"addwgcross", "VqWGCross", "waveguide cross"},
    {"addfirSection", "VqFIRSection", "FIR model"},
    {"addmzi", "VqMZI", "Mach-Zehnder interferometer"},
};

// The layer argument is common to these commands and is put in front. "z, x" and "facet" give "(
// objectlayerindex, z, x ): add the specified facet to the specified ktPICSymbolLayer".
KTString HelpForAdding(const char* arguments, const char* kind) {
    return ktFormat("( objectlayerindex, %s ): add the specified %s to the specified ktPICSymbolLayer", arguments,
                    kind);
}

}  // namespace

// The published function creates a fresh attachment at every call and hands it over to
// AddAttachment, which destroys it again if the arguments are refused.
template <class Attachment>
void VqDevice::PublishAddAttachment(const char* command, const char* description) {
    PublishFunction(
        command, [this](KTCommandArgList& call) { return AddAttachment(std::make_unique<Attachment>(), call); },
        description);
}

void VqDevice::OnPublish() {
    ktDevice::OnPublish();
    PublishAddAttachment<VqLink>(
        "addlink",
        "( objectlayerindex, idxObj1, idxPort1, idxObj2, idxPort2 ): add a link to the specified object layer");
    PublishAddAttachment<VqWire>(
        "addwire",
        "( objectlayerindex, idxObj1, idxContact1, idxObj2, idxContact2 ): add a wire to the specified object layer");
    for (const AddCommand& each : kAddElementCommands) {
        // The class name is captured as a pointer to a string literal, so it stays valid long
        // after the loop, when the command is called.
        const auto add = [this, className = each.className](int layer, double z, double x) {
            // If the object cannot be created as a VqElement, AddElement receives null and answers
            // null.
            return AddElement(ktDowncast<VqElement>(ktCreateDynamicObject(className)), layer, z, x);
        };
        // Tested first, so that the help text is put together only for a command that is wanted.
        if (IsAskedFor(each.command)) PublishCommand(each.command, add, HelpForAdding("z, x", each.kind));
    }
    PublishAddAttachment<VqOptoSource>("addoptosource", HelpForAdding("idxObj, idxPort", "optical source"));
    PublishAddAttachment<VqCurrDrive>("addcurrdrive", HelpForAdding("idxObj, idxContact", "current drive"));
    PublishAddAttachment<VqVoltDrive>("addvoltdrive", HelpForAdding("idxObj, idxContact", "voltage drive"));
    PublishAddAttachment<VqMonitor>("addmonitor", HelpForAdding("idxObj, idxPort", "monitor"));
    PublishCommand("addbbref", &VqDevice::AddBBRefCommand,
                   "( objectlayerindex, z, x, bbindex ): add a reference to the specified building block");
    const auto addLibrary = [this](const KTString& name) {
        const ktChange change(*this);
        libraries_->AddLibrary(name);
    };
    const auto removeLibrary = [this](const KTString& name) {
        // Stands before ktChange, so that a refused call does not open a change of the circuit.
        if (!libraries_->FindLibrary(name)) return ktRefuseCall("the circuit does not use the library " + name);
        const ktChange change(*this);
        libraries_->RemoveLibrary(name);
    };
    PublishCommand("addbblibrary", addLibrary,
                   "( bblibname ): add bb library to device, by the name of its file, such as parts.bbl");
    PublishCommand("removebblibrary", removeLibrary, "( bblibname ): remove bb library from device");
}

// Readies a new object for its layer, or refuses with the object untouched. The index is checked
// before the layer is fetched, and the layer must be a ktPICSymbolLayer, since the circuit also
// has layers of other kinds.
bool VqDevice::PrepareNew(VqObject& object, int layer) {
    if (!ktCheckIndex("object layer", layer, GetObjectLayerList()->GetNumLayers())) return false;
    if (const ktObjectLayer& chosen = *GetObjectLayer(layer); !chosen.IsKindOf("ktPICSymbolLayer")) {
        ktRefuseCall(ktFormat("object layer %d (%s) is not for circuits", layer, chosen.GetTypeName()));
        return false;
    }
    object.SetParent(this);
    object.SetObjectLayer(GetObjectLayer(layer));
    return true;
}

// Owns the element until AddObject takes it over, so a refused element is destroyed on return.
ktAppObject* VqDevice::AddElement(std::unique_ptr<VqElement> element, int layer, double z, double x) {
    if (!element || !PrepareNew(*element, layer)) return nullptr;
    element->SetPositionZX(z, x);
    // Comes after the position is set and before the element joins the circuit, so that the
    // circuit never receives it with geometry from before the placing.
    element->UpdateGeometry();
    return AddObject(std::move(element));
}

// The arguments are the layer, then an object and a terminal for each end.
ktAppObject* VqDevice::AddAttachment(std::unique_ptr<VqAttachment> attachment, KTCommandArgList& call) {
    // The count follows from the number of ends: two ends need 1 + 2 * 2 = 5 arguments, and one
    // end needs 3.
    if (!ktCheckCount(call, 1 + 2 * static_cast<int>(attachment->GetEnds().size()))) return nullptr;
    const int layer = call[1];
    std::vector<VqTerminalAddress> addresses;
    // Arguments count from 1 and the first is the layer. With 5 arguments i takes the values 2 and
    // 4, which gives the pairs (2, 3) and (4, 5).
    for (int i = 2; i < call.nargs(); i += 2) addresses.push_back({call[i], call[i + 1]});
    // An argument that could not be converted shows up in error, so one test after the reading
    // covers them all. The object gets its parent and layer before AttachAt looks for the
    // terminals.
    if (error || !PrepareNew(*attachment, layer) || !attachment->AttachAt(addresses)) return nullptr;
    return AddObject(std::move(attachment));
}

ktAppObject* VqDevice::AddBBRefCommand(int layer, double z, double x, int block) {
    auto reference = std::make_unique<VqBBRef>();
    // The order of the tests matters: the index is checked before GetBB uses it, and the reference
    // has its parent and layer before it is bound.
    if (!CheckTakesBlocks() || !ktCheckIndex("building block", block, libraries_->GetNumBBs()) ||
        !PrepareNew(*reference, layer) || !reference->BindToBlock(*this, libraries_->GetBB(block)))
        return nullptr;
    // AddElement prepares the reference a second time with the same layer, then places it and adds
    // it.
    return AddElement(std::move(reference), layer, z, x);
}
