/*
 * Implements the drive that sits on one contact: its place and symbol, its signal, its two
 * instruments and its record. The place follows from the contact, so Reposition has to run after
 * the contact moves or its drive position changes. The signal is kept as a nested block, while the
 * flags and instruments go through shared tables for copying, writing and reading.
 */
#include "circuit/elements/vqelecdrive.h"

#include "circuit/elements/recordparts.h"
#include "circuit/elements/vqmeters.h"
#include "common/geometry/vectors.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(VqElecDrive, ktAppPlacedObject)
KT_IMPLEMENT_CLASS(VqCurrDrive, VqElecDrive)
KT_IMPLEMENT_CLASS(VqVoltDrive, VqElecDrive)

namespace {

using D = VqElecDrive;
constexpr ktRecordLine kEnabled("enablecurrinst enablevoltinst", &D::enablecurrinst, &D::enablevoltinst);

constexpr VqMeter<D, DrvNodeInstrument> kMeters[] = {
    {&D::currinst, &D::enablecurrinst, VqInstrumentGroup::kDriveCurrent, "CurrInstrument"},
    {&D::voltinst, &D::enablevoltinst, VqInstrumentGroup::kDriveVoltage, "VoltInstrument"},
};

}  // namespace

VqElecDrive::VqElecDrive(SourceType type) : VqAttachment(Terminals::kContacts, 1), elecsig(type) {
    elecsig.SetOwner(*this, name_);
    AdoptMeters(*this, name_, kMeters);
}

// A contact takes one drive, so any drive already there refuses this one. The cast relies on the
// constructor having asked for kContacts.
bool VqElecDrive::IsTaken(const VqTerminal& terminal) const {
    return static_cast<const VqContactBase&>(terminal).GetDrive();
}

// Needs an attached drive, as the contact is not tested for null. The contact's angle and drive
// position, which Reposition uses, do not enter here.
ktPlanPoint VqElecDrive::GetHomePosition() const {
    return ktGetPointAlong(GetContact()->GetPosition(), {0, 1}, VqContactBase::kSymbolHeight);
}

void VqElecDrive::Reposition() {
    const VqContactBase* contact = GetContact();
    if (!contact) return;
    const KTPlacement& place = contact->GetPlacement();
    // In the contact's own frame. With a symbol 0.4 wide and a drive position of 0.2 the point is
    // (-0.1, 0.1): a quarter of the width to the left, on top of the symbol.
    const auto [z, x] =
        place.ToAbs({contact->GetSymbolShift(contact->GetDrivePosition()), VqContactBase::kSymbolHeight});
    SetPosition(z, x, place.angle);
}

ktPlanRect VqElecDrive::GetBoundingRect() const {
    return {-kHeadSize / 2, kStemLength + kHeadSize, kHeadSize / 2, 0};
}

// The stem covers 0 to 0.3 along, the head is a circle of radius 0.2 around 0.5. So (0.19, 0.31)
// is inside the bounding rectangle but misses the symbol. The tolerance is not used.
bool VqElecDrive::ContainsLocal(const ktPlanPoint& point, double) const {
    const auto [across, along] = point;
    return (std::abs(across) <= kStemWidth / 2 && along >= 0 && along <= kStemLength) ||
           std::hypot(along - kStemLength - kHeadSize / 2, across) <= kHeadSize / 2;
}

void VqElecDrive::CollectRunMembers(VqRunMembers& members) {
    // Hands out the address of the member, so the list must not be used after this drive is gone.
    members.driveSignals.push_back(&elecsig);
    CollectMeters(members, *this, kMeters);
}

void VqElecDrive::CopyFrom(const ktAppObject& object, ktCopyMap& map) {
    const auto& source = static_cast<const VqElecDrive&>(object);
    VqAttachment::CopyFrom(source, map);
    CopyLines(*this, source, kEnabled);
    elecsig.CopyFrom(source.elecsig);
    CopyMeters(*this, source, kMeters);
}

bool VqElecDrive::WriteContent(FBuff& out) {
    WriteName(out);
    WritePlace(out);
    AppendBlock(out, elecsig, &TDsignal::Write);
    kEnabled.Write(out, *this);
    WriteMeters(out, *this, kMeters);
    return true;
}

// Reads in the order in which WriteContent writes. The signal's block is taken out whole first and
// parsed on its own.
bool VqElecDrive::ReadContent(TextBlock& in) {
    TextBlock signal;
    if (!ReadName(in) || !ReadPlace(in) || !LoadNestedBlock(in, signal, "Failed to load TDsignal text block!"))
        return false;
    if (!elecsig.Read(signal)) return ktRefuseLine("Invalid TDsignal parameter(s) of %s\n", getClassName());
    if (!kEnabled.Read(in, *this)) return RefuseLastLine(in, "parameters : enableCurrPInst, enableOptoLInst  ");
    return ReadMeters(in, *this, kMeters, &DrvNodeInstrument::VorI, "Incorrect value of VorI");
}

void VqElecDrive::OnPublish() {
    ktAppObject::OnPublish();
    PublishName(GetKindName());
    PublishVar("elecsig", elecsig, "electric signal of the electric drive");
    PublishVar("enablecurrinst", enablecurrinst, "enable/disable current instrument");
    PublishVar("enablevoltinst", enablevoltinst, "enable/disable voltage instrument");
    PublishVar("currinst", currinst, "current instrument");
    PublishVar("voltinst", voltinst, "voltage instrument");
    PublishPlaceCommands();
    // VqContactBase::GetDiffScript calls this command by its name, so the two have to change
    // together.
    PublishCommand("refreshdrive", &VqElecDrive::Reposition, "(): refresh the electrical drive");
}
