// How a circuit is written and read.

#include "circuit/blocks/vqbbdevice.h"
#include "circuit/blocks/vqbblibrarylist.h"
#include "circuit/document/vqdevice.h"
#include "circuit/elements/recordparts.h"
#include "circuit/elements/vqattachment.h"
#include "circuit/elements/vqelement.h"
#include "circuit/sections/vqwgsection.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/gain/lorentzmodeldbase.h"
#include "wx/tdtw/models/modelblocks.h"

namespace {

// Compared as a number, not as a decimal fraction: a record of version 1.9 has no libraries, one
// of 1.10 has them.
constexpr int kFirstMinorWithLibraries = 10;
constexpr ktRecordLine kName("name", std::identity());

/// Records from before these versions are read by classes of their own, which then give the modern object.
constexpr std::pair<TBlockSig, const char*> kOldRecords[] = {{{"VqWGSection", 1, 6}, "OldVqWGSection"},
                                                             {{"VqTaperSection", 1, 2}, "OldVqTaperSection"}};

/// Moves a pending error to the warnings, where the lines about the record stand. False when there was none.
bool ReportPendingError() {
    if (!error) return false;
    // Trimmed because the format adds the line end itself.
    SyntaxErr("%s\n", KTString(Trimmed(error.chars(true))).Chars());
    return true;
}

}  // namespace

// The order of the parts is the file format and must match ReadContent step by step. Writing stops
// at the first part that fails, so false can leave an incomplete record in the buffer.
bool VqDevice::WriteContent(FBuff& out) {
    // Only a sub-device carries its name in its content; ReadContent applies the same test, and
    // the two must agree.
    if (const KTString name = GetName(); IsSubDevice()) kName.Write(out, name);
    WriteExtents(out);
    // Written always, whereas reading skips it for records from before version 1.10.
    if (!AppendModelBlock(out, *libraries_))
        return ktRefuseLine("Unable to write %s of %s\n", VqBBLibraryList::kSignature.type, getClassName());
    return WriteLayers(out) && WriteSubDevices(out) && WriteObjects(out) && WriteGridAndSnap(out) &&
           WriteCalculator(out) && WriteGainModels(out);
}

bool VqDevice::ReadContent(TextBlock& in) {
    const ktChange change(*this);
    // Emptied first, so that the objects read do not join those that the circuit already had.
    ClearContents();
    if (KTString name; IsSubDevice()) {
        if (!kName.Read(in, name, "device")) return false;
        SetName(name);
    }
    // Each part starts where the one before it ended, so a failure ends the reading. A record
    // before 1.10 goes straight from the extents to the layers.
    return ReadExtents(in) && (in.IsBeforeVersion(1, kFirstMinorWithLibraries) || ReadLibraries(in)) &&
           ReadLayers(in) && ReadSubDevices(in) && ReadObjects(in) && ReadGridAndSnap(in) && ReadCalculator(in) &&
           ReadGainModels(in);
}

bool VqDevice::ReadLibraries(TextBlock& in) {
    TextBlock block;
    // ktRefuseLine reports and answers false, so the || turns a failed read into a refusal with a
    // message.
    return LoadNestedBlock(in, block, "Failed to load VqBBDatabase text block!\n") &&
           (libraries_->ReadTB(block) || ktRefuseLine("Invalid VqBBLibraryList parameter(s) of %s\n", getClassName()));
}

// Objects

bool VqDevice::ReadObjects(TextBlock& in) {
    ObjectList strays;
    if (!ReadAppObjectList(in, strays, "Objects")) return false;
    // Only now, since records name the objects before them by their positions.
    for (VqWGSection* section : GetAll<VqWGSection>()) section->DropUnusedContacts();
    return true;
}

// Decides which class reads a record, with null for one that must not enter the object list.
// Beyond the base class's lookup it diverts old records and turns away parts that live only inside
// other objects.
const ktClassInfo* VqDevice::FindClassOfBlock(TextBlock& block) {
    for (const auto& [modern, oldClass] : kOldRecords)
        if (block.IsType(modern) && block.IsBeforeVersion(modern)) block.setType(oldClass);
    const ktClassInfo* found = ktDevice::FindClassOfBlock(block);
    if (!found) return nullptr;

    // Ports and contacts are refused with all their derived classes. For VqElement and VqSection
    // only the type itself is refused, because the classes derived from them are what the list is
    // for.
    if (found->IsKindOf("VqPort") || found->IsKindOf("VqContactBase") || block.IsType("VqElement") ||
        block.IsType("VqSection"))
        ktRefuseLine("Invalid item in %s text block : %s   %s can not be in object list!\n", getClassName(),
                     block.getHeader(), found->name);
    else if (found->IsKindOf("VqBBRef") && !CheckTakesBlocks())
        ReportPendingError();
    else
        return found;
    // Both refusals arrive here with their reason already reported.
    return nullptr;
}

std::unique_ptr<ktAppObject> VqDevice::ObjectToKeep(std::unique_ptr<ktAppObject> read) {
    // The object that read the old record is replaced by its modern counterpart and destroyed.
    // This is skipped while an error is pending, as the object may then be only half read.
    if (!error && read->IsKindOf("OldVqWGSection")) read = static_cast<VqElement&>(*read).CreateReplacement();
    // An error from the reading or from the replacement becomes a warning, and the null answer
    // means that the object is not kept.
    return ReportPendingError() ? nullptr : std::move(read);
}

// What the node holds for the circuit

bool VqDevice::WriteCalculator(FBuff& out) {
    TDCalculator* calculator = GetTDCalculator();
    // Without a calculator the writing fails with no message from here; a message is given only
    // when the block cannot be written.
    return calculator && (AppendModelBlock(out, *calculator) ||
                          ktRefuseLine("Unable to write TDCalculator parameter(s) of %s\n", getClassName()));
}

bool VqDevice::ReadCalculator(TextBlock& in) {
    TDCalculator* calculator = GetTDCalculator();
    TextBlock block;
    if (!calculator || !LoadNestedBlock(in, block, "Failed to load TDCalculator text block!\n")) return false;
    if (!calculator->ReadTB(block)) return ktRefuseLine("Invalid TDCalculator parameter(s) of %s\n", getClassName());
    // The circuit's own wavelength is not taken from elsewhere in the content, so it is set from
    // the calculator just read.
    SetLam0(calculator->settings.lambdacentre);
    return true;
}

bool VqDevice::WriteGainModels(FBuff& out) {
    TdtwLorentzModelDBase* models = GetLorentzModelDBase();
    return models &&
           (AppendModelBlock(out, *models) ||
            ktRefuseLine("Unable to write %s of %s\n", TdtwLorentzModelDBase::kSignature.type, getClassName()));
}

// The gain models may be absent, so a missing block is no failure. Absence leaves the reading
// position where it was.
bool VqDevice::ReadGainModels(TextBlock& in) {
    TdtwLorentzModelDBase* models = GetLorentzModelDBase();
    if (!models) return false;
    const unsigned start = in.getPosn();
    TextBlock block;
    if (in.EOB() || !block.LoadBlock(in)) {
        // LoadBlock may have moved on before it failed, so the position goes back for whoever
        // reads next.
        in.setPosn(start);
    } else if (!block.IsType(TdtwLorentzModelDBase::kSignature)) {
        // A block of another known type is not an error but belongs to a later reader, and is
        // therefore put back by the line below. An unknown type makes the reading fail.
        if (!ktCheckIsKnown(block, getClassName())) return false;
        in.setPosn(start);
    } else if (!models->ReadTB(block)) {
        // Reported first, so that the cause stands before the general line about the circuit.
        ReportPendingError();
        return ktRefuseLine("Failed to load LorentzModelDBase for %s\n", getClassName());
    }
    return true;
}
