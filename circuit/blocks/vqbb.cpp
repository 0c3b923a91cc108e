/*
 * Holds what makes up a building block, saves and loads it, and publishes its settings as
 * commands. Reading takes the block's own lines in the order in which they were written, and then
 * the child nodes. It only notes the paths of the pictures; these are loaded later, in Prepare,
 * when a failure no longer spoils the load. One test for a second circuit serves adding, pasting
 * and reading alike, so that the block keeps to a single circuit.
 */
#include "circuit/blocks/vqbb.h"

#include "circuit/blocks/libraryrecord.h"
#include "circuit/blocks/vqbbdevice.h"
#include "circuit/blocks/vqbbdevicenode.h"
#include "circuit/blocks/vqbblibproject.h"
#include "common/commands/callchecks.h"
#include "common/commands/ktcommand.h"
#include "common/records/recordline.h"
#include "common/text/numbertext.h"
#include "ui/projects/nodeclipboard.h"
#include "wx/wglib/nodes/wguidenode.h"

KT_IMPLEMENT_CLASS(VqBB, ktProjectNode)

namespace {

// Exactly 0.5 is accepted; a smaller size sets `error` and leaves the member as it was.
void SetSymbolSize(double& member, const char* name, double size) {
    if (size >= VqBB::kMinSymbolSize)
        member = size;
    else
        error.set("%s was too small, minimum allowed value is %s.\n", name, numtoA(VqBB::kMinSymbolSize).Chars());
}

void WritePicture(FBuff& out, const char* use, const VqBBPicture& picture) {
    out.Append(ktRecordField::Text(picture.GetPath()) + " // " + use + " bitmap path\n");
}

bool ReadPicture(const FBuff& in, const char* use, VqBBPicture& picture) {
    KTString line = ktNextRecordLine(in), path;
    // The opening quote is asked for before the path is taken, and nothing but the end of the line
    // may follow it.
    if (!Trimmed(line).starts_with('"') || !ktRecordField::Take(path, line) || !ktIsEndOfLine(line))
        return ktRefuseLine("Invalid %s bitmap path for VqBB in line:\n %s\n", use, in.getLastLine());
    picture.SetPath(path);
    return true;
}

void ReloadOrWarn(VqBBPicture& picture, const KTString& folder) {
    // Puts aside an error from before, so that the warning below tells of this picture alone.
    const ErrorSetAside earlier;
    if (!picture.Load(picture.GetPath(), folder)) wlprintf("%s", error.chars(true));
}

}  // namespace

VqBB::~VqBB() {
    // variables_ is destroyed before the base class is, so children left to the base class would
    // outlive the name space.
    ClearNodes();  // while the name space of their expressions is still there
}

// The circuit

VqBBDeviceNode* VqBB::GetDeviceNode() const {
    for (ktProjectNode* child : getNodes())
        if (auto* node = dynamic_cast<VqBBDeviceNode*>(child)) return node;
    return nullptr;
}

VqBBDevice* VqBB::GetDevice() const {
    const VqBBDeviceNode* node = GetDeviceNode();
    return node ? dynamic_cast<VqBBDevice*>(node->GetDevice()) : nullptr;
}

// Null has three causes: the block has no circuit, the path leads nowhere, or the node found there
// is not a waveguide.
WGuide* VqBB::FindWaveguideNode(const KTString& path) const {
    const VqBBDeviceNode* start = GetDeviceNode();
    auto* node = start ? dynamic_cast<WGuideNode*>(start->FindNode(path)) : nullptr;
    return node ? node->GetGuide() : nullptr;
}

// True only when a circuit is already there, so the first one passes. The type is compared without
// regard to case.
bool VqBB::IsSecondCircuit(const TBlockSig& sig) const {
    return GetDeviceNode() && EqualsIgnoringCase(sig.type, VqBBDevice::getStaticClassInfo()->name);
}

bool VqBB::CanContainItem(const TBlockSig& sig) const {
    if (!IsSecondCircuit(sig)) return ktProjectNode::CanContainItem(sig);
    error.set("Building Block nodes can contain one BB circuit only.\n");
    return false;
}

bool VqBB::CanEnPaste() const {
    // Menus ask this during a run, which the message of CanContainItem would end.
    TextBlock block;
    ktGetBlockFromLocalClipboard(block);
    return !IsSecondCircuit(ktGetBlockSignature(block)) && ktProjectNode::CanEnPaste();
}

// Settings

bool VqBB::SetVersion(double version) {
    if (!VqCheckVersionNumber(version)) return false;
    version_ = version;
    return true;
}

void VqBB::SetSymbolSizeZ(double size) {
    SetSymbolSize(symbolSizeZ_, "SymbolSizeZ", size);
}

void VqBB::SetSymbolSizeX(double size) {
    SetSymbolSize(symbolSizeX_, "SymbolSizeX", size);
}

// The project's folder is handed over with the path, as it also is when Prepare loads the picture
// again.
bool VqBB::SetObjectBitmap(const KTString& path) {
    return objectPicture_.Load(path, GetProjectFolder(this));
}

bool VqBB::SetToolBitmap(const KTString& path) {
    return toolPicture_.Load(path, GetProjectFolder(this));
}

// Loading and saving

struct VqBB::Lines {
    static constexpr ktRecordLine kSymbolSize{"symbolSizeZ symbolSizeX", Formatted(&VqBB::symbolSizeZ_, "%.5g"),
                                              Formatted(&VqBB::symbolSizeX_, "%.5g")};
};

bool VqBB::WriteTB(TextBlock& block) {
    // ReadOwnLines reads by position, so a change to the order of these lines must be made there
    // too, with a new version for files in the old order.
    block.StartWrite(kSignature, getName());
    VqWriteVersionLine(block, version_);
    WritePicture(block, "gui", objectPicture_);
    WritePicture(block, "tool", toolPicture_);
    Lines::kSymbolSize.Write(block, *this);
    variables_.WriteVariablesList(block);
    VqWriteFlowNameLine(block, "BB", pdaflowBBName_);
    VqWriteFlowNameLine(block, "CS", pdaflowCSName_);
    VqWriteFlowNameLine(block, "CS flow", pdaflowCSFlowName_);
    // The result is kept until after EndWrite, so that the block is closed even when a child could
    // not be written.
    const bool written = WriteChildNodes(block);
    block.EndWrite();
    return written;
}

bool VqBB::ReadTB(TextBlock& block) {
    if (!block.CheckStartRead(kSignature, false)) return false;
    // The old circuit must be gone before the children are read: ReadChild would take the new one
    // for a second circuit and refuse it.
    ClearNodes();
    if (!ReadOwnLines(block)) return false;
    CreateChildNodes(block);
    block.EndRead();
    // What CreateChildNodes ran into is judged here, from the errors that were left, and not from
    // a result of its own.
    return !ktHasFailedBeyondSyntax();
}

bool VqBB::ReadOwnLines(TextBlock& block) {
    // A block in the first format has no version, symbol size or flow names. Those members are
    // then left alone, so a new block stays at version 1 and at 1.5 by 1.
    const bool isFirstFormat = block.IsBeforeVersion(1, 1);  // with pictures and variables only
    if (!isFirstFormat && !VqReadVersionLine(block, *this, version_)) return false;
    if (!ReadPicture(block, "gui", objectPicture_) || !ReadPicture(block, "tool", toolPicture_)) return false;
    if (!isFirstFormat && !Lines::kSymbolSize.Read(block, *this))
        return ktRefuseLine("Invalid BB symbol sizes for %s in line:\n %s\n", getClassName(), block.getLastLine());
    if (!variables_.ReadVariablesList(block)) return false;
    return isFirstFormat || (VqReadFlowNameLine(block, *this, "BB", pdaflowBBName_) &&
                             VqReadFlowNameLine(block, *this, "CS", pdaflowCSName_) &&
                             VqReadFlowNameLine(block, *this, "CS flow", pdaflowCSFlowName_));
}

bool VqBB::ReadChild(TextBlock& block) {
    if (!IsSecondCircuit(ktGetBlockSignature(block))) return ktProjectNode::ReadChild(block);
    error.set("Failed to load project. Building block nodes can only contain one building block circuit.\n");
    return false;
}

void VqBB::Prepare() {
    ReloadOrWarn(objectPicture_, GetProjectFolder(this));
    ReloadOrWarn(toolPicture_, GetProjectFolder(this));
    ktProjectNode::Prepare();
}

// Commands

void VqBB::OnPublish() {
    // Value is deduced from the setter's parameter, a number or a string, and the auto return type
    // lets both bool and void setters through.
    const auto publish = [this]<class Value>(const char* name, auto(VqBB::*setter)(Value), const char* description) {
        PublishFunction(
            name,
            [this, setter](KTCommandArgList& arguments) {
                if (!ktCheckCount(arguments, 1)) return;
                const Value value = arguments[1];
                // Converting the argument may already have set `error`, in which case the setter
                // is not called. The second check keeps a refused value from being announced as a
                // change.
                if (!error) (this->*setter)(value);
                if (!error) RaisePropChanged(getEventNode());
            },
            description);
    };

    ktProjectNode::OnPublish();
    PublishVar("bbvariables", variables_, "building block variables");
    publish("setobjbitmap", &VqBB::SetObjectBitmap, "( filename ): set building block gui bitmap");
    publish("settoolbitmap", &VqBB::SetToolBitmap, "( filename ): set building block gui bitmap");
    publish("setsymbolsizez", &VqBB::SetSymbolSizeZ, "( sizez ): set z-dir size of building block on device canvas");
    publish("setsymbolsizex", &VqBB::SetSymbolSizeX, "( sizex ): set x-dir size of building block on device canvas");
    publish("setversion", &VqBB::SetVersion, "( version ): set bb version");
}
