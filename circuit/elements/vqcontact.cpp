/*
 * Implements the electrical terminals on an element's upper edge: how a contact finds its index,
 * drive and wires, and how an electrode of a section is checked, copied, stored and published. One
 * set of record-line and instrument tables serves copying, writing and reading, so the three stay
 * in step. A contact does not set the place of its drive; the drive derives that from
 * GetSymbolShift and GetDrivePosition. A contact and the reference that stands for it point at
 * each other, and SetTargetContact changes both pointers together.
 */
#include "circuit/elements/vqcontact.h"

#include <algorithm>

#include "circuit/elements/vqelecdrive.h"
#include "circuit/elements/vqelement.h"
#include "circuit/elements/vqmeters.h"
#include "circuit/elements/vqwire.h"
#include "common/commands/statement.h"
#include "common/commands/valuelimits.h"
#include "editor/objects/diffscript.h"

KT_IMPLEMENT_CLASS(VqContactBase, ktAppPlacedObject)
KT_IMPLEMENT_CLASS(VqContact, VqContactBase)
KT_IMPLEMENT_CLASS(VqContactRef, VqContactBase)

namespace {

// Upper bound of `twmodel` in CheckValues and in records. It is one above the published range of 0
// to 1, so a record that holds 2 still loads.
constexpr int kLastLineModel = 2;
/// Only where the place of an instrument is a formula, which older programs would drop.
constexpr int kMinorWithFormulas = 2;

using C = VqContact;
constexpr ktRecordLine kOutline("w1 x1 w2 x2", &C::width1, &C::offset1, &C::width2, &C::offset2);
/// In its place when there is a depth; older readers skip the further item.
constexpr ktRecordLine kOutlineAndDepth("w1 x1 w2 x2", &C::width1, &C::offset1, &C::width2, &C::offset2, &C::depth);
constexpr ktRecordLine kConnections("driveR[ohm] drivePosn[um] termR[ohm] termPosn[um]", &C::driver, &C::driveposn,
                                    &C::termr, &C::termposn);
constexpr ktRecordLine kElectrodeModel("twmEnable twModel", &C::twmenable, &C::twmodel);
constexpr ktRecordLine kLineConstants(
    "inductancePUL[Henry/m] capacitancePUL[Farad/m] resistancePUL[ohm] neff zcon[ohm]", &C::l, &C::c, &C::r, &C::neff,
    &C::z);
constexpr ktRecordLine kEnabled("enablevinst enableiinst enablejunciinst", &C::enablevoltinst, &C::enablecurrinst,
                                &C::enablejunciinst);

// Ties each instrument to the flag that enables it. Adopting, collecting, copying, writing and
// reading all go through this table, so a new row or another order changes the record as well.
constexpr VqMeter<C, ContactInstrument> kMeters[] = {
    {&C::voltinst, &C::enablevoltinst, VqInstrumentGroup::kContactVoltage, "ContactVInstrument"},
    {&C::currinst, &C::enablecurrinst, VqInstrumentGroup::kContactCurrent, "ContactIInstrument"},
    {&C::junciinst, &C::enablejunciinst, VqInstrumentGroup::kContactJunctionCurrent, "ContactJuncIInstrument"},
};

}  // namespace

// VqContactBase

VqContactBase::~VqContactBase() {
    // Otherwise the reference would keep a pointer to a destroyed contact; after this its IsLost()
    // is true.
    if (reference_) reference_->SetTargetContact(nullptr);
}

// Counts from 1; 0 stands for a contact without an element.
int VqContactBase::GetIndex() const {
    return GetElement() ? ktIndexIn(GetElement()->GetContacts(), this) : 0;
}

// A unit step along one axis, chosen by the sign of the offset. An offset of exactly 0 gives -1
// along z but +1 along x.
ktPlanPoint VqContactBase::GetDirection() const {
    const auto [dz, dx] = GetOffset();
    return IsElementUpright() ? ktPlanPoint(dz > 0 ? 1 : -1, 0) : ktPlanPoint(0, dx >= 0 ? 1 : -1);
}

// With 4 contacts on a symbol of length 2 this is 0.8 * 2 / 4 = 0.4. It is 0 without an element,
// which also keeps GetNumContacts from being asked of a null pointer.
double VqContactBase::GetSymbolWidth() const {
    return GetElement() ? kSymbolFill * GetElement()->GetSymbolLength() / GetElement()->GetNumContacts() : 0;
}

// Only the side of the middle counts, not the distance: for a symbol 0.4 wide, 0.1 and 0.45 both
// give -0.1, and 0.9 gives 0.1.
double VqContactBase::GetSymbolShift(double fraction) const {
    return fraction == 0.5 ? 0 : std::copysign(GetSymbolWidth() / 4, fraction - 0.5);
}

VqElecDrive* VqContactBase::GetDrive() const {
    return Find<VqElecDrive>();
}

std::vector<VqWire*> VqContactBase::GetWires() const {
    std::vector<VqWire*> wires;
    for (VqAttachment* attachment : GetAttachments())
        if (auto* wire = dynamic_cast<VqWire*>(attachment)) wires.push_back(wire);
    return wires;
}

// A wire may have this contact at either end, so the far end is 2 when this one is end 1, and
// otherwise 1.
bool VqContactBase::IsWiredTo(const VqContactBase& other) const {
    return std::ranges::any_of(GetWires(), [&](const VqWire* wire) {
        return wire->GetContact(wire->GetContact(1) == this ? 2 : 1) == &other;
    });
}

// The drive takes its place from the contact's drive position only when it is repositioned, so a
// changed position also needs a `refreshdrive` on the drive. That line comes after the base
// script.
KTString VqContactBase::GetDiffScript(ktAppObject& edited, const ktCopyMap& map) {
    KTString script = VqTerminal::GetDiffScript(edited, map);
    if (GetDrive() && static_cast<VqContactBase&>(edited).GetDrivePosition() != GetDrivePosition())
        script += ktScriptLine(Call(GetDrive()->GetPath(), "refreshdrive"));
    return script;
}

void VqContactBase::OnPublish() {
    ktAppObject::OnPublish();
    PublishName(GetTypeName());
}

// VqContact

VqContact::VqContact() {
    AdoptMeters(*this, name_, kMeters);
}

void VqContact::CollectRunMembers(VqRunMembers& members) {
    CollectMeters(members, *this, kMeters);
}

bool VqContact::CheckValues() const {
    if (twmodel >= 0 && twmodel <= kLastLineModel) return true;
    error.set("twmodel of contact \"%s\" must be 0 (from v/Z) or 1 (from L/C)\n", name_.Chars());
    return false;
}

// Copies through the longer outline, so the depth comes along even when it is 0. `contactNumber`
// is on none of these lines.
void VqContact::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqContactBase::CopyFrom(source, map);
    CopyLines(*this, source, kOutlineAndDepth, kConnections, kElectrodeModel, kLineConstants, kEnabled);
    CopyMeters(*this, static_cast<const VqContact&>(source), kMeters);
}

// One instrument with a formula is enough to raise the minor version of the whole contact to 2.
int VqContact::GetVersionMinor() const {
    const auto isPlain = [this](const auto& meter) { return (this->*meter.instrument).IsExpressionFree(); };
    return std::ranges::all_of(kMeters, isPlain) ? VqContactBase::GetVersionMinor() : kMinorWithFormulas;
}

// Does not compare with GetVersionMinor(), because that depends on what the instruments hold now
// and not on the record about to be read.
bool VqContact::AcceptsVersion(int major, int minor) const {
    return major == GetVersionMajor() && minor >= 0 && minor <= kMinorWithFormulas;
}

bool VqContact::WriteContent(FBuff& out) {
    WriteName(out);
    // Only a plain 0 gets the short line. A formula that happens to yield 0 is written with the
    // depth, or it would be lost.
    if (depth.IsValue() && depth == 0.0)
        kOutline.Write(out, *this);
    else
        kOutlineAndDepth.Write(out, *this);
    WriteLines(out, *this, kConnections, kElectrodeModel, kLineConstants, kEnabled);
    WriteMeters(out, *this, kMeters);
    return true;
}

bool VqContact::ReadContent(TextBlock& in) {
    if (!ReadName(in)) return false;
    // A line that does not fit with a depth is parsed once more without it. It has already been
    // taken from the block, hence getLastLine(); another Read would use up the next line.
    if (!kOutlineAndDepth.Read(in, *this) && !kOutline.Parse(in.getLastLine(), *this, GetNameSpace()))
        return RefuseLastLine(in, "dimensional parameters");
    if (!kConnections.Read(in, *this)) return RefuseLastLine(in, "connection parameters");
    // The order of these tests is the order of the lines in the record, so the model is checked
    // before the line constants are read.
    if (!kElectrodeModel.Read(in, *this) || twmodel < 0 || twmodel > kLastLineModel || !kLineConstants.Read(in, *this))
        return RefuseLastLine(in, "TWM parameters");
    if (!kEnabled.Read(in, *this)) return RefuseLastLine(in, "parameters : enableVInst enableIInst enableJuncIInst");
    return ReadMeters(in, *this, kMeters, &ContactInstrument::what, "Incorrect value, what,");
}

void VqContact::OnPublish() {
    VqContactBase::OnPublish();
    PublishVar("depth", depth, "depth from top [um]");
    PublishVar("width1", width1, "LHS width [um]");
    PublishVar("width2", width2, "RHS width [um]");
    PublishVar("offset1", offset1, "LHS offset, offset=0 at wg centre [um]");
    PublishVar("offset2", offset2, "RHS offset, offset=0 at wg centre [um]");
    PublishVar("driveposn", driveposn, "position of electric drive along contact - 0=lhs 1=rhs");
    PublishVar("driver", driver, "impedance of electric drive [ohm]");
    PublishVar("termposn", termposn, "position of terminator resistor along contact - 0=lhs 1=rhs");
    PublishVar("termr", termr, "impedance of terminator [ohm]");
    PublishVar("twmenable", twmenable, "0=off 1=on");
    ktPublishInRange(*this, "twmodel", twmodel, {0, 1}, "0=from v/Z 1=from L/C");
    PublishVar("neff", neff, "effective index of electrical mode");
    PublishVar("l", l, "inductance per unit length [H/m]");
    PublishVar("c", c, "capacitance per unit length [F/m]");
    PublishVar("r", r, "resistance per unit length [ohm/m]");
    PublishVar("z", z, "impedance of contact [ohm]");
    PublishVar("voltinst", voltinst, "contact voltage instrument");
    PublishVar("currinst", currinst, "contact current instrument");
    PublishVar("junciinst", junciinst, "contact junction current instrument");
    PublishVar("enablevoltinst", enablevoltinst, "enable/disable voltage instrument");
    PublishVar("enablecurrinst", enablecurrinst, "enable/disable current instrument");
    PublishVar("enablejunciinst", enablejunciinst, "enable/disable junction current instrument");
}

// VqContactRef

void VqContactRef::SetTargetContact(VqContactBase* target) {
    // Keeps the pairing one to one. If A stands for X and B is given X, B first frees its old
    // target, then A loses X, and last B and X are linked. Null only unlinks, and setting the same
    // target again restores the same link.
    if (target_) target_->reference_ = nullptr;
    if (target && target->reference_) target->reference_->target_ = nullptr;
    target_ = target;
    if (target_) target_->reference_ = this;
}
