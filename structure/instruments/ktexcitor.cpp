/*
 * Keeps the light of an excitor, that is its time envelope, chirp, wavelengths, phase and power,
 * and moves it to and from records. Tables of fields serve copying, the check for expressions and
 * part of the record work, while the current wave line is written and read field by field.
 * ReadExcitor reads the instrument first, then the wave layout that its caller asks for, and
 * checks the wavelength last. The envelope's width and its unit code belong together and are set
 * or reset as a pair.
 */
#include "structure/instruments/ktexcitor.h"

#include "common/commands/valuelimits.h"
#include "common/text/numbertext.h"
#include "structure/instruments/instrumentrecords.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktExcitor, ktInstrument)

namespace {

constexpr ktRecordLine kEnvelope("timeenvshape timeenvwidthspec timeenvwidth timeenvdelay", &ktExcitor::timeEnvShape,
                                 &ktExcitor::timeEnvWidthSpec, &ktExcitor::timeEnvWidth, &ktExcitor::timeEnvDelay);
constexpr ktRecordLine kEnvelopeFunction("timeenvfunction", &ktExcitor::timeEnvExpr);
constexpr ktRecordLine kWave("chirpswitch wavelength endwavelength phase power", &ktExcitor::chirpSwitch,
                             &ktExcitor::wavelength, &ktExcitor::endWavelength, &ktExcitor::phase, &ktExcitor::power);
constexpr ktRecordLine kPhaseFunction("phasefunction", &ktExcitor::phaseExpr);

constexpr ktChoiceField kShapeField{
    "time envelope shape",
    {1, ktExcitor::kUserEnvelope},
    ktExcitor::kSinusoidalPulse,
    "time envelope shape must be 1, 2, 3, 4, and 5 for CW, sinusoidal rise, sinusoidal pulse, rectangular rise, "
    "rectangular pulse and user provided function envelope respectively\n   reverting to default time envelope shape"};
// Differs from kShapeField in the message alone; name, codes and fallback are taken from it.
constexpr ktChoiceField kOldShapeField{
    kShapeField.name, kShapeField.codes, kShapeField.fallback,
    "time envelope shape must be 1, 2 or 3 for CW, sinusoidal rise or sinusoidal pulse envelope respectively\n"
    "   reverting to default time envelope shape"};
constexpr ktChoiceField kWidthSpecField{
    "time envelope width specification",
    {1, ktExcitor::kMicrons},
    ktExcitor::kFemtoseconds,
    "time envelope width specification must be 1, 2, 3 or 4 for width in time steps, width in femtoseconds, nominal "
    "bandwidth in terahertz or nominal bandwidth in microns respectively\n   reverting to default time envelope width"};
constexpr ktChoiceField kChirpField{"chirp specification",
                                    {1, ktExcitor::kUserPhase},
                                    ktExcitor::kNoChirp,
                                    "chirp must be 1 for off, 2 for linear chirp respectively\n   turning off chirp"};

}  // namespace

bool ktExcitor::IsExpressionFree() const {
    // The two function lines are left out because they hold plain text, not ktParameter fields.
    return ktInstrument::IsExpressionFree() && AreExpressionFree(*this, kEnvelope, kWave);
}

void ktExcitor::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktInstrument::CopyFrom(source, map);
    CopyLines(*this, source, kEnvelope, kEnvelopeFunction, kWave, kPhaseFunction);
    id_ = static_cast<const ktExcitor&>(source).id_;
}

void ktExcitor::OnPaste(ktDevice& document) {
    ktInstrument::OnPaste(document);
    id_ = ktIdentity::Next();
}

// Unit and value must change together. With the default unit, 500 steps would be taken for 500 fs.
void ktExcitor::SetWidthInTimeSteps(int steps) {
    timeEnvWidthSpec = kTimeSteps;
    timeEnvWidth = steps;
}

// Record

bool ktExcitor::WriteContent(FBuff& out) {
    if (!ktInstrument::WriteContent(out) || !WriteLines(out, *this, kEnvelope, kEnvelopeFunction)) return false;
    // A plain power goes through LosslessText, so that reading it back gives the same number. An
    // expression is written as its own text.
    const KTString watts = power.IsValue() ? LosslessText(power.GetValue(), "%e") : power.Write();
    // Put together by hand because power has its own format, so the order here must follow kWave,
    // whose text ends the line. A field added to kWave must be added here and in ReadCurrentWave
    // too.
    out.Append(ktFormat("%d %s %s %s %s // %s\n", chirpSwitch, wavelength.Write().Chars(),
                        endWavelength.Write().Chars(), phase.Write().Chars(), watts.Chars(), kWave.Comment()));
    return kPhaseFunction.Write(out, *this);
}

// The wavelength is checked after the wave lines, since they may have set it. With kAbsent the
// check sees the value that the excitor already had.
bool ktExcitor::ReadExcitor(TextBlock& in, Form form) {
    if (!ReadInstrument(in, form.instrument) || !ReadWave(in, form.wave)) return false;
    CheckWavelengthRead();
    return true;
}

bool ktExcitor::ReadWave(TextBlock& in, WaveForm form) {
    switch (form) {
        case WaveForm::kAbsent: return true;
        case WaveForm::kOldest: return ReadOldestWave(in);
        case WaveForm::kSecond: return ReadSecondWave(in);
        default: return ReadCurrentWave(in);
    }
}

bool ktExcitor::ReadCurrentWave(TextBlock& in) {
    if (!kEnvelope.Read(in, *this, "time envelope")) return false;
    kShapeField.Check(timeEnvShape, in, "excitor");
    CheckWidthSpec(in);
    if (!ktReadQuotedLine(in, timeEnvExpr, "time envelope", kEnvelopeFunction.Comment())) return false;

    ktFieldReader line(in, *this, "wave");
    line.NextLine();
    const bool hasWavelengths = line.Take(chirpSwitch) && line.Take(wavelength) && line.Take(endWavelength);
    // A phase that can't be read counts as 0 and doesn't refuse the line by itself. The other four
    // fields are required, and the reader must be at the end after them.
    if (!line.Take(phase)) phase = 0.0;
    if (!hasWavelengths || !line.Take(power) || !line.IsAtEnd())
        return ktRefuseLine("Invalid wave parameters: %s   required format : %s \n", in.getLastLine(), kWave.Comment());
    kChirpField.Check(chirpSwitch, in, "wave");
    return ktReadQuotedLine(in, phaseExpr, "wave", kPhaseFunction.Comment());
}

bool ktExcitor::ReadSecondWave(TextBlock& in) {
    ktFieldReader line(in, *this, "excitor");
    // The text names six fields but only five are bound: phase is optional and taken on its own
    // below, with 0 if it is missing.
    if (!line.Read("wavelength timeenvshape timeenvwidthspec timeenvwidth power phase", wavelength, timeEnvShape,
                   timeEnvWidthSpec, timeEnvWidth, power))
        return false;
    if (!line.Take(phase)) phase = 0.0;
    kOldShapeField.Check(timeEnvShape, in, "excitor");
    CheckWidthSpec(in);
    return true;
}

bool ktExcitor::ReadOldestWave(TextBlock& in) {
    ktFieldReader line(in, *this, "excitor");
    // The width is a whole number of time steps without a unit code, so it goes through a local
    // and SetWidthInTimeSteps. Power may be missing and is then 1 W; this layout has no phase at
    // all.
    int steps = 0;
    if (!line.Read("wavelength timeenvshape timeenvwidth power", wavelength, timeEnvShape, steps)) return false;
    if (!line.Take(power)) power = 1.0;
    SetWidthInTimeSteps(steps);
    kOldShapeField.Check(timeEnvShape, in, "excitor");
    phase = 0.0;
    return true;
}

void ktExcitor::CheckWidthSpec(const TextBlock& in) {
    // A width in an unknown unit is of no use, so a rejected code brings back 20 along with
    // femtoseconds. A valid code leaves the width as read.
    if (!kWidthSpecField.Check(timeEnvWidthSpec, in, "excitor")) timeEnvWidth = kDefaultWidth;
}

void ktExcitor::OnPublish() {
    ktInstrument::OnPublish();
    // The same range that CheckWavelengthRead applies to a record.
    ktPublishInRange(*this, "wavelength", wavelength, ktPositive,
                     "nominal wavelength of the excitor in FDTD calculations in " + ktMicronsString);
    ktPublishChoice(
        *this, "timeenvshape", timeEnvShape, kShapeField.codes,
        "shape of the time envelope in FDTD calculations (1 for CW, 2 for sinusoidal rise, 3 for sinusoidal "
        "pulse, 4 for rectangular rise, 5 for rectangular pulse, 6 for user provided function)");
    ktPublishChoice(
        *this, "timeenvwidthspec", timeEnvWidthSpec, kWidthSpecField.codes,
        "how the width/delay of the time envelope in FDTD calculations is specified (1 for width in time steps, "
        "2 for width in femtoseconds, 3 for nominal bandwidth in terahertz, 4 for nominal bandwidth in microns) "
        "(ignored if time envelope shape is CW)");
    PublishVar("timeenvwidth", timeEnvWidth,
               "width of the time envelope in FDTD calculations (width in time steps if timeenvwidthspec is 1, width "
               "in femtoseconds if timeenvwidthspec is 2, nominal bandwidth in terahertz if timeenvwidthspec is 3, "
               "nominal bandwidth in microns if timeenvwidthspec is 4) (ignored if time envelope shape is CW)");
    PublishVar("timeenvdelay", timeEnvDelay,
               "time delay of the start of a rectangular rise/pulse (in time steps if timeenvwidthspec is 1, width in "
               "femtoseconds if timeenvwidthspec is 2)");
    // Published as timeenvexpr, though the record calls the same field timeenvfunction. phaseexpr
    // and phasefunction differ in the same way, so renaming one side doesn't rename the other.
    PublishVar("timeenvexpr", timeEnvExpr,
               "user provided expression for the time envelope in FDTD calculations (t in unit of fs is reserved for "
               "time)");
    ktPublishChoice(
        *this, "chirpswitch", chirpSwitch, kChirpField.codes,
        "chirp switch in FDTD calculations (1 for off, 2 for linear, 3 for user provided time dependent phase "
        "function)");
    PublishVar("power", power, "power of the excitor in W");
    PublishVar("phase", phase, "initial phase of the excitor in degrees");
    PublishVar("endwavelength", endWavelength,
               "ending wavelength at the end of a chirp pulse in FDTD calculations in " + ktMicronsString);
    PublishVar("phaseexpr", phaseExpr,
               "user provided expression for the time dependent phase of the oscillation in FDTD calculations (t in "
               "unit of fs is reserved for time)");
}
