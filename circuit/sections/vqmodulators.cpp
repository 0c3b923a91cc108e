#include "circuit/sections/vqmodulators.h"

#include "circuit/elements/vqcontact.h"
#include "circuit/sections/sectionlines.h"
#include "wx/tdtw/models/modelblocks.h"

KT_IMPLEMENT_CLASS(VqEAModulator, VqGainWGSection)
KT_IMPLEMENT_CLASS(VqTaperEAModulator, VqGainTaperSection)
KT_IMPLEMENT_CLASS(VqSimpleModulator, VqGainWGSection)

using namespace section_lines;

namespace {

constexpr ktRecordLine kSimplePhysical("length gratPhaseShift Tsub resistance", &S::length, &S::gratphaseshift,
                                       &S::tsub, &VqSimpleModulator::resistance);

}  // namespace

// Electro-absorption

template <class GainSection>
VqAbsorbing<GainSection>::VqAbsorbing() {
    static_cast<VqContact*>(this->GetContact(1))->twmenable = true;
}

template <class GainSection>
std::unique_ptr<VqContactBase> VqAbsorbing<GainSection>::NewContact() {
    auto contact = std::make_unique<VqContact>();
    contact->twmenable = true;
    return contact;
}

template <class GainSection>
void VqAbsorbing<GainSection>::OnPublish() {
    GainSection::OnPublish();
    this->PublishModel("eamodel", eamodel, "model for electro-absorption modulator");
}

template <class GainSection>
void VqAbsorbing<GainSection>::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    GainSection::CopyFrom(source, map);
    eamodel = static_cast<const VqAbsorbing&>(source).eamodel;
}

template <class GainSection>
bool VqAbsorbing<GainSection>::WriteContent(FBuff& out) {
    return GainSection::WriteContent(out) && AppendModelBlock(out, eamodel);
}

template <class GainSection>
bool VqAbsorbing<GainSection>::ReadContent(TextBlock& in) {
    return GainSection::ReadContent(in) && this->ReadModel(in, eamodel, "EAModel", "ElectroAborptionModel");
}

template class VqAbsorbing<VqGainWGSection>;
template class VqAbsorbing<VqGainTaperSection>;

// The simple modulator

void VqSimpleModulator::OnPublish() {
    VqWGSection::OnPublish();
    PublishElectrodes();
    PublishVar("resistance", resistance, "Ohmic resistance of simple modulator-detector [Ohms]");
    PublishModel("smmodel", smmodel, "model for electro-absorbtion modulator");
}

void VqSimpleModulator::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqGainWGSection::CopyFrom(source, map);
    CopyLines(*this, source, kSimplePhysical);
    smmodel = static_cast<const VqSimpleModulator&>(source).smmodel;
}

bool VqSimpleModulator::WriteContent(FBuff& out) {
    return VqSection::WriteContent(out) && WriteLines(out, *this, kCrossSection, kSimplePhysical, kPath) &&
           WriteContactsList(out) && AppendModelBlock(out, smmodel) && WriteInstruments(out) && WriteCouplings(out);
}

bool VqSimpleModulator::ReadContent(TextBlock& in) {
    return VqSection::ReadContent(in) && ReadLine(in, kCrossSection, *this, kWaveguide) &&
           ReadLine(in, kSimplePhysical, *this, kPhysical) && ReadPath(in, wgnodepath) && ReadOnlyContact(in) &&
           ReadModel(in, smmodel, "SMModelA", "PM model") && ReadInstruments(in) && ReadCouplings(in);
}

bool VqSimpleModulator::ReadOnlyContact(TextBlock& in) {
    if (!ReadContactsList(in)) return false;
    return GetNumContacts() == 1 || ktRefuseLine("Invalid %s contact in line:\n   %s.\nNumber of contacts must <=1.\n",
                                                 getClassName(), in.getLastLine());
}
