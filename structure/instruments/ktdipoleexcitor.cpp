/*
 * Adds polarisation and coherence to the general excitor, and turns two older kinds of dipole into
 * the present one. A record is read as the excitor's lines first and the dipole's own after them,
 * with the version choosing the layout. An old dipole brings its polarisation into today's
 * numbering while reading, and CreateReplacement then hands its data to a new ktDipoleExcitor.
 * That one can't be turned, so the angle of a ZX dipole decides which size lies along which axis.
 */
#include "structure/instruments/ktdipoleexcitor.h"

#include "common/numbers/ktnumeric.h"
#include "editor/objects/ktcopymap.h"
#include "structure/instruments/instrumentrecords.h"

KT_IMPLEMENT_CLASS(ktDipoleExcitor, ktExcitor)
KT_IMPLEMENT_CLASS(ktDipoleZXExcitor, ktExcitor)
KT_IMPLEMENT_CLASS(ktDipoleYExcitor, ktExcitor)

namespace {

constexpr const char* kSubject = "dipole excitor";

// One table gives the order of the fields for reading, writing, copying and the check for
// expressions, so a change of order here changes the record layout.
constexpr ktRecordLine kDipole("polarisation coherent coherencespec coherence", &ktDipoleExcitor::polarisation,
                               &ktDipoleExcitor::coherent, &ktDipoleExcitor::coherenceSpec,
                               &ktDipoleExcitor::coherence);

constexpr ktChoiceField kPolarisationField{
    "polarisation",
    {1, ktDipoleExcitor::kAlongZ},
    ktDipoleExcitor::kAlongZ,
    "polarisation must be 1, 2 or 3 for x-, y- or z-polarisation respectively\n   reverting to default polarisation"};
constexpr ktChoiceField kCoherenceField{
    "coherence specification",
    {1, ktDipoleExcitor::kBandwidthInMicrons},
    ktDipoleExcitor::kCoherenceTime,
    "coherence specification must be 1, 2, 3 or 4 for coherence time in femtoseconds, coherence length in microns, "
    "coherence bandwidth in terahertz or coherence bandwidth in microns respectively\n"
    "   reverting to default coherence"};

}  // namespace

void ktDipoleExcitor::SetPolarisation(int code) {
    const ktChange change(*this);
    polarisation = code >= kAlongX && code <= kAlongZ ? code : kAlongZ;
}

bool ktDipoleExcitor::IsGeometryValid() const {
    // Stricter than the base, which lets a flat instrument with some length be turned.
    return ktExcitor::IsGeometryValid() && DoubleIsZero(placement_.angle);
}

bool ktDipoleExcitor::IsExpressionFree() const {
    return ktExcitor::IsExpressionFree() && kDipole.IsExpressionFree(*this);
}

void ktDipoleExcitor::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktExcitor::CopyFrom(source, map);
    CopyLines(*this, source, kDipole);
}

bool ktDipoleExcitor::WriteContent(FBuff& out) {
    return ktExcitor::WriteContent(out) && kDipole.Write(out, *this);
}

bool ktDipoleExcitor::ReadContent(TextBlock& in) {
    // Version 1.0 has the second wave layout and an incoherence factor, 1.1 the second wave layout
    // and the coherence line, 1.2 the current wave layout and the coherence line.
    if (!ReadExcitor(in, {.wave = in.VersionAtLeast(1, 2) ? WaveForm::kCurrent : WaveForm::kSecond}) ||
        !(in.VersionAtLeast(1, 1) ? ReadCoherence(in) : ReadIncoherenceFactor(in)))
        return false;
    kPolarisationField.Check(polarisation, in, kSubject);
    // A plain angle is dropped without a message. An expression stays in place, and
    // IsGeometryValid then judges its result.
    if (placement_.angle.IsValue()) placement_.angle = 0.0;
    return true;
}

bool ktDipoleExcitor::ReadCoherence(TextBlock& in) {
    if (!kDipole.Read(in, *this, kSubject)) return false;
    // The number means nothing without its unit, so a rejected code resets both and the pair
    // becomes 100 fs.
    if (!kCoherenceField.Check(coherenceSpec, in, kSubject)) coherence = kDefaultCoherence;
    return true;
}

bool ktDipoleExcitor::ReadIncoherenceFactor(TextBlock& in) {
    // Read only to get past the field and to name it in the message, which a coherent dipole
    // doesn't need. coherenceSpec and coherence stay as they were.
    double factor = 0;
    if (!ktFieldReader(in, *this, kSubject).Read("polarisation coherent incoherence", polarisation, coherent, factor))
        return false;
    if (!coherent)
        wlprintf(
            "Ignoring obsolete incoherence factor: %lf\n   in dipole excitor parameters: %s"
            "   coherence is now specified through the CoherenceSpec and Coherence parameters\n",
            factor, in.getLastLine());
    return true;
}

void ktDipoleExcitor::OnPublish() {
    ktExcitor::OnPublish();
    ktPublishChoice(*this, "polarisation", polarisation, kPolarisationField.codes,
                    "polarisation of the dipole (1 for x-polarisation, 2 for y-polarisation, 3 for z-polarisation)");
    PublishVar("coherent", coherent, "1 for coherent or 0 for incoherent");
    ktPublishChoice(
        *this, "coherencespec", coherenceSpec, kCoherenceField.codes,
        "how the coherence of the dipole is specified (1 for coherence time in femtoseconds, 2 for coherence "
        "length in microns, 3 for coherence bandwidth in terahertz, 4 for coherence bandwidth in microns) "
        "(ignored if dipole is coherent)");
    PublishVar("coherence", coherence,
               "coherence of the dipole (coherence time in femtoseconds if coherencespec is 1, coherence length in "
               "microns if coherencespec is 2, coherence bandwidth in terahertz if coherencespec is 3, coherence "
               "bandwidth in microns if coherencespec is 4) (ignored if dipole is coherent)");
}

// From old files

void ktDipoleExcitor::TakeOver(const ktObsoleteDipole& old) {
    // Calls the excitor's CopyFrom and not the dipole's own, because an obsolete dipole has no
    // coherence fields to copy. The id goes over to the replacement too.
    ktCopyMap map;
    ktExcitor::CopyFrom(old, map);
    placement_.angle = 0.0;
    polarisation = old.polarisation;
}

void ktDipoleExcitor::ConvertFromY(const ktDipoleYExcitor& old) {
    TakeOver(old);
}

void ktDipoleExcitor::ConvertFromZX(const ktDipoleZXExcitor& old) {
    TakeOver(old);
    const double angle = old.GetPlacement().angle;
    // The 45 degrees put the limits midway between the axes, so round-off near 0 or 90 can't tip
    // the choice. An angle of 90 gives 135 and swaps; 180 gives 225, limited to 45, and doesn't.
    if (ktLimitAngle(angle + 45, 180) >= 90) std::swap(sizeZ, sizeX);
    // Multiples of 90 degrees come out as 45 here. An angle of 30 gives 75, so the unturned shape
    // is only an approximation and a message is due.
    if (!DoublesAreEqual(ktLimitAngle(angle + 45, 90), 45))
        SyntaxErr(
            "Approximating rotated dipole excitor with unrotated dipole excitor\n"
            "   dipole excitors may no longer be unrotated\n");
}

void ktObsoleteDipole::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktExcitor::CopyFrom(source, map);
    polarisation = static_cast<const ktObsoleteDipole&>(source).polarisation;
}

ktExcitor::Form ktObsoleteDipole::GetFormOf(const TextBlock& in) {
    return {in.VersionAtLeast(1, 2) ? RecordForm::kTopAndBottom : RecordForm::kLayerIndex,
            in.VersionAtLeast(1, 4)   ? WaveForm::kCurrent
            : in.VersionAtLeast(1, 3) ? WaveForm::kOldest
                                      : WaveForm::kAbsent};
}

// A rejected code has already become kAlongZ in today's numbering, so it must skip the conversion,
// which would make 3 into 2. Of the valid codes in 1.0, 1 becomes 3, 2 becomes 1 and 3 becomes 2.
bool ktObsoleteDipole::FinishPolarisation(const TextBlock& in) {
    // The first version counted z, x, y.
    if (kPolarisationField.Check(polarisation, in, kSubject) && in.IsVersion(1, 0))
        polarisation = polarisation == 1 ? ktDipoleExcitor::kAlongZ : polarisation - 1;
    return true;
}

std::unique_ptr<ktAppPlacedObject> ktDipoleZXExcitor::CreateReplacement() {
    auto dipole = std::make_unique<ktDipoleExcitor>();
    dipole->ConvertFromZX(*this);
    return dipole;
}

bool ktDipoleZXExcitor::ReadContent(TextBlock& in) {
    if (!ReadExcitor(in, GetFormOf(in))) return false;
    ktFieldReader line(in, *this, kSubject);
    if (in.VersionAtLeast(1, 3)) {
        if (!line.Read("width polarisation", sizeX, polarisation)) return false;
    } else if (int steps = 0; in.IsVersion(1, 2)) {
        if (!line.Read("width polarisation wavelength timeenvshape timeenvwidth", sizeX, polarisation, wavelength,
                       timeEnvShape, steps))
            return false;
        SetWidthInTimeSteps(steps);
    }
    return FinishPolarisation(in);
}

std::unique_ptr<ktAppPlacedObject> ktDipoleYExcitor::CreateReplacement() {
    auto dipole = std::make_unique<ktDipoleExcitor>();
    dipole->ConvertFromY(*this);
    return dipole;
}

bool ktDipoleYExcitor::ReadContent(TextBlock& in) {
    if (!ReadExcitor(in, GetFormOf(in))) return false;
    ktFieldReader line(in, *this, kSubject);
    if (in.VersionAtLeast(1, 3)) return line.Read("polarisation", polarisation) && FinishPolarisation(in);

    bool zeroLength = false;
    int steps = 0;
    const bool read = in.IsVersion(1, 2) ? line.Read("polarisation wavelength timeenvshape timeenvwidth", polarisation,
                                                     wavelength, timeEnvShape, steps)
                                         : line.Read("zerolength polarisation wavelength timeenvshape timeenvwidth",
                                                     zeroLength, polarisation, wavelength, timeEnvShape, steps);
    if (!read) return false;
    // Changes only the type of the specs, so both keep the layer that the layer index gave them
    // and meet at its centre, which leaves no height.
    if (zeroLength)
        for (ktYSpec* spec : {&GetUpperSpec(), &GetLowerSpec()}) spec->SetSpecType(ktYSpec::kCentreOfLayer);
    SetWidthInTimeSteps(steps);
    return FinishPolarisation(in);
}
