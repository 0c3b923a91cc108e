/*
 * Combines a power signal and a wavelength signal into the complex field of an optical source.
 * Both signals share the owner of the source and are read, written, prepared and carried over
 * together, with the power first. During a run GetFieldAmplitude evaluates both and sums the
 * wavelength offset up to a phase, so it must be called after prepare and with growing times.
 * GoOnFrom also has to follow prepare, which sets the phase back to 0.
 */
#include "wx/tdtw/signals/optosignal.h"

#include <cmath>

#include "common/files/textblock.h"
#include "common/numbers/constants.h"
#include "common/records/blocktypes.h"
#include "ktnr/special/widemath.h"
#include "wx/tdtw/signals/detuning.h"
#include "wx/tdtw/signals/signalelements.h"

KT_IMPLEMENT_CLASS(OptoSignal, KTObject)

namespace {

constexpr TBlockSig kBlock{"optosignal", 1, 0};
constexpr double kDefaultWidth = 1000;  // ns

/// What stands for a signal that the block lacks.
constexpr char kZeroSignal[] =
    "begin <tdsignal(1.0)>\n   PSOURCE 0    // srcType Tr\n   ramp 1 0 0   // Tw F1 F2\nend\n";

bool ReadNested(TextBlock& block, TDsignal& signal, SourceType type) {
    TextBlock nested;
    if (block.EOB() || !nested.LoadBlock(block)) nested.LoadBlock(kZeroSignal);
    const bool read = signal.Read(nested);
    signal.srctype = type;
    return read;
}

}  // namespace

void OptoSignal::SetOwner(KTObject& owner, const KTString& name) {
    RunMember::SetOwner(owner, name);
    powerSignal.SetOwner(owner, name);
    lambdaSignal.SetOwner(owner, name);
}

void OptoSignal::SetDefaults() {
    ClearElements();
    auto impulse = std::make_unique<TDimpulse>();
    impulse->ampl = 1;
    powerSignal.InsertElement(std::move(impulse)).tw = kDefaultWidth;
    lambdaSignal.InsertElement(std::make_unique<TDramp>()).tw = kDefaultWidth;
}

void OptoSignal::ClearElements() {
    powerSignal.ClearElements();
    lambdaSignal.ClearElements();
}

OptoSignal& OptoSignal::CopyFrom(const OptoSignal& other) {
    powerSignal.CopyFrom(other.powerSignal);
    lambdaSignal.CopyFrom(other.lambdaSignal);
    lambda0 = other.lambda0;
    return *this;
}

std::unique_ptr<KTObject> OptoSignal::Clone() const {
    return std::make_unique<OptoSignal>(*this);
}

// Compares the two signals only; `lambda0` and `modeIndex` do not count.
bool OptoSignal::EqualsTo(const KTObject& other) const {
    const auto* signal = dynamic_cast<const OptoSignal*>(&other);
    return signal && powerSignal.EqualsTo(signal->powerSignal) && lambdaSignal.EqualsTo(signal->lambdaSignal);
}

void OptoSignal::Write(TextBlock& block) const {
    block.StartWrite(kBlock);
    // Nothing marks which signal is which, so Read relies on this order.
    for (const TDsignal* signal : {&powerSignal, &lambdaSignal}) {
        TextBlock nested;
        signal->Write(nested);
        block.Append(nested);
    }
    block.EndWrite();
}

bool OptoSignal::Read(TextBlock& block) {
    block.StartRead(kBlock);
    if (!block.IsType(kBlock) || !block.IsVersion(kBlock)) return false;
    if (!ReadNested(block, powerSignal, kPowerSource) || !ReadNested(block, lambdaSignal, kWavelengthSource) ||
        !ktCheckAllRead(block, kBlock.type))
        return false;
    block.EndRead();
    return true;
}

// Both signals draw from the same generator, so changing their order would change the bits that a
// given seed yields.
void OptoSignal::prepare(RunRandom& runRandom, double endOfRun) {
    powerSignal.prepare(runRandom, endOfRun);
    lambdaSignal.prepare(runRandom, endOfRun);
    power_ = offset_ = phase_ = time_ = 0;
}

KTString OptoSignal::GetCarriedLines() {
    return RunMember::GetCarriedLines() + powerSignal.GetCarriedLines() + lambdaSignal.GetCarriedLines();
}

void OptoSignal::GoOnFrom(KTString& carriedLines) {
    RunMember::GoOnFrom(carriedLines);
    powerSignal.GoOnFrom(carriedLines);
    lambdaSignal.GoOnFrom(carriedLines);
}

std::complex<double> OptoSignal::GetFieldAmplitude(double t) {
    const double previousOffset = offset_;
    // Both signals are evaluated even when the source is off, which keeps the last power and
    // offset up to date.
    power_ = powerSignal.getValue(t) * 1e-3;
    offset_ = lambdaSignal.getValue(t);
    if (lambda0 == 0) return 0;

    // The mean of the offsets at both ends of the step stands for the whole step. With lambda0 =
    // 1.55 um and offsets of 0 and 2 nm, lambda is 1.551 um.
    const double lambda = lambda0 + (offset_ + previousOffset) / 2 * 1e-3;
    // Written as a negation so that NaN is caught too. A mean offset of -1600 nm at 1.55 um would
    // give -0.05 um.
    if (!(lambda > 0)) {
        error.set("The wavelength of \"%s\" is %.4g um.\n", OwnerText(), lambda);
        return 0;
    }
    phase_ += DetuningOf(lambda, lambda0) * (t - time_) * 1e-9;
    // Whole turns are dropped to keep the phase within -pi to pi, where it loses no digits in a
    // long run.
    if (std::abs(phase_) > physics::kPi) phase_ = std::remainder(phase_, physics::kTwoPi);
    time_ = t;
    // Only now, so that the phase runs on while the source is dark.
    if (power_ <= 0) return 0;
    return WidePolar(std::sqrt(power_), phase_);
}

void OptoSignal::OnPublish() {
    RunMember::OnPublish();
    PublishVar("powersignal", powerSignal, "[mW] power in time");
    PublishVar("lambdasignal", lambdaSignal, "[nm] wavelength in time, counted from lambdacentre");
}
