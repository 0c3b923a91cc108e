/*
 * Turns the elements of a signal into lines of text and back, and into the pieces that a run
 * evaluates. ReadArguments and WriteLine of a class must agree on the order of the values. Before
 * a run, prepare checks the formulas and lets MakePiece work out a SignalPiece of fixed numbers;
 * it returns nullopt, with the reason in `error`, when a setting is out of range. Copying,
 * comparing and publishing go through the tables of settings.
 */
#include "wx/tdtw/signals/signalelements.h"

#include <algorithm>

#include "common/commands/ktcommand.h"
#include "common/errors/kterror.h"
#include "wx/tdtw/signals/instructions.h"
#include "wx/tdtw/signals/runrandom.h"
#include "wx/tdtw/signals/tdsignal.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(TDsignalElt, KTObject)
KT_IMPLEMENT_CLASS(TDramp, TDsignalElt)
KT_IMPLEMENT_CLASS(TDsine, TDsignalElt)
KT_IMPLEMENT_CLASS(TDnrz, TDsignalElt)
KT_IMPLEMENT_CLASS(TDrz, TDnrz)
KT_IMPLEMENT_CLASS(TDimpulse, TDsignalElt)

namespace {

/// Marks a ramp's start level that is a formula, and waits to be used.
constexpr char kUnusedStart[] = "unused";

// Keeps the count within what the cast to size_t and the memory can take: 1e9 bits fill about 125
// MB when packed eight to a byte.
constexpr double kMostBits = 1e9;
/// So that 1.2 / 0.1 counts as 12.
constexpr double kBitCountSlack = 1e-9;

constexpr RunSetting kWidth{"tw", At<&TDsignalElt::tw>, "[ns] length of signal"};

constexpr RunSetting kOfRamps[] = {
    kWidth,
    {"f1", At<&TDramp::f1>, "[mA/V/mW] - start amplitude"},
    {"f2", At<&TDramp::f2>, "[mA/V/mW] - end amplitude"},
    {"usef1", At<&TDramp::usef1>, "[-] 1=use F1 0=get F1 from end of previous elt", kWritable, {0, 1}},
};
// Also the table of TDrz, which inherits GetSettings. This order is that of publishing; a saved
// line has its own, Tw Tp Tr F1 F2 seed.
constexpr RunSetting kOfBits[] = {
    kWidth,
    {"f1", At<&TDnrz::f1>, "[mA/V/mW] off-amplitude"},
    {"f2", At<&TDnrz::f2>, "[mA/V/mW] on-amplitude"},
    {"tp", At<&TDnrz::tp>, "[ns] clock period"},
    {"tr", At<&TDnrz::tr>, "[ns] rise time"},
    {"seed", At<&TDnrz::seed>, "[-] random number seed"},
};
constexpr RunSetting kOfSines[] = {
    kWidth,
    {"fbias", At<&TDsine::fbias>, "[mA/V/mW] - bias level"},
    {"fampl", At<&TDsine::fampl>, "[mA/V/mW] - sine amplitude"},
    {"tp", At<&TDsine::tp>, "[ns] oscillation period at t=0"},
    {"tp2", At<&TDsine::tp2>, "[ns] oscillation period at t=Tw"},
    {"phase", At<&TDsine::phase>, "[deg] phase shift"},
};
constexpr RunSetting kOfImpulses[] = {
    kWidth,
    {"bias", At<&TDimpulse::bias>, "[mA/V/mW] bias level"},
    {"ampl", At<&TDimpulse::ampl>, "[mA/V/mW times ns] area"},
    {"ti", At<&TDimpulse::ti>, "[ns] impulse time"},
};

// The nullopt converts to any optional, so a check can refuse in one return statement.
std::nullopt_t Refuse(const char* reason) {
    error.set("%s", reason);
    return std::nullopt;
}

std::vector<bool> DrawBits(std::size_t count, RunRandom& random) {
    std::vector<bool> bits(count);
    // The elements of a vector<bool> are temporary proxies, to which a plain `auto&` would not
    // bind. Each bit costs one draw.
    for (auto&& bit : bits) bit = random.Bit();
    return bits;
}

}  // namespace

// TDsignalElt

std::unique_ptr<TDsignalElt> TDsignalElt::Create(SignalEltType type) {
    switch (type) {
        case SignalEltType::ramp: return std::make_unique<TDramp>();
        case SignalEltType::sine: return std::make_unique<TDsine>();
        case SignalEltType::nrz: return std::make_unique<TDnrz>();
        case SignalEltType::rz: return std::make_unique<TDrz>();
        case SignalEltType::impulse: return std::make_unique<TDimpulse>();
    }
    return nullptr;
}

// Create picks the class by type, which gives CopySettings the two objects of one class that it
// needs.
std::unique_ptr<KTObject> TDsignalElt::Clone() const {
    std::unique_ptr<TDsignalElt> clone = Create(GetType());
    clone->CopySettings(*this);
    return clone;
}

bool TDsignalElt::EqualsTo(const KTObject& other) const {
    const auto* element = dynamic_cast<const TDsignalElt*>(&other);
    // The types are compared first, because HasSameSettings may only be given an element of the
    // same class.
    return element && element->type_ == type_ && HasSameSettings(*element);
}

ktNameSpace* TDsignalElt::GetNameSpace() {
    return signal_ ? signal_->GetNameSpace() : nameSpace;
}

void TDsignalElt::SetParam(KTCommandElt& element, const char* value, const char* path) {
    // The assignment comes first: if it sets `error`, AnnounceChangeTo reports no change.
    KTObject::SetParam(element, value, path);
    if (signal_) AnnounceChangeTo(signal_->GetOwner());
}

const char* TDsignalElt::SignalName() const {
    return signal_ ? signal_->OwnerText() : "";
}

std::optional<SignalPiece> TDsignalElt::prepare(RunRandom& runRandom) const {
    // Comes before MakePiece, which reads the values of the formulas.
    if (!CheckSettingsEvaluate(SignalName(), GetUnusedSetting())) return std::nullopt;
    return MakePiece(runRandom);
}

void TDsignalElt::OnPublish() {
    KTObject::OnPublish();
    PublishVar("type", type_, "element type", kReadOnly);
    PublishSettings();
}

// TDramp

std::span<const RunSetting> TDramp::GetSettings() const {
    return kOfRamps;
}

// Three forms, which ReadArguments tells apart by the number of words. With tw = 2, f1 = 0 and f2
// = 5 a ramp that uses f1 becomes `ramp 2 0 5`, and one that doesn't becomes `ramp 2 5`. A formula
// in an unused f1 is kept by writing it with the mark behind; a plain number there is dropped.
KTString TDramp::WriteLine() const {
    if (usef1 == 1) return "ramp " + NumbersText("%.5g", {tw, f1, f2}) + " // Tw F1 F2";
    if (!f1.IsValue()) return "ramp " + NumbersText("%.5g", {tw, f1, f2}) + " " + kUnusedStart + " // Tw F1 F2";
    return "ramp " + NumbersText("%.5g", {tw, f2}) + " // Tw F2";
}

bool TDramp::ReadArguments(const char* arguments) {
    ktParameter<double> width, first, second;
    KTString mark;
    const int count = TakeValues(GetNameSpace(), arguments, width, first, second, mark);
    if (count < 2) return true;  // stays a ramp of no width, which no run accepts
    // The only level given is the end level, so `ramp 2 5` ends at 5. It moves to `second` as it
    // stands, formula included, while `first` keeps just its value. Were a formula left there, the
    // next WriteLine would choose the form with the mark.
    if (count == 2) {
        second = first;
        first = first.GetValue();
    }
    // Three values mean that the start level counts, unless the mark follows them.
    usef1 = count >= 3 && mark != kUnusedStart;
    tw = width;
    f1 = first;
    f2 = second;
    return true;
}

std::optional<SignalPiece> TDramp::MakePiece(RunRandom&) const {
    // The negated comparison refuses NaN as well; the other elements test their settings the same
    // way.
    if (!(tw > 0.0)) return Refuse("Tw<=0 in signal element\n");
    // Without a start level the ramp sets out from the end of the previous element.
    return SignalPiece{tw, RampShape{usef1 == 1 ? std::optional<double>(f1.GetValue()) : std::nullopt, f2}};
}

// TDsine

std::span<const RunSetting> TDsine::GetSettings() const {
    return kOfSines;
}

KTString TDsine::WriteLine() const {
    return "sine " + NumbersText("%.6g", {tw, tp, fbias, fampl, tp2, phase}) + " // Tw Tp Fbias Fampl Tp2 phase";
}

bool TDsine::ReadArguments(const char* arguments) {
    // Tp2 and phase may be missing.
    return TakeValues(GetNameSpace(), arguments, tw, tp, fbias, fampl, tp2, phase) >= 4;
}

std::optional<SignalPiece> TDsine::MakePiece(RunRandom&) const {
    if (!(tp > 0.0)) return Refuse("Tp<=0 in sine signal element\n");
    if (!(tp2 >= 0.0)) return Refuse("Tp2<0 in sine signal element\n");
    if (!(tw > 0.0)) return Refuse("Tw<=0 in signal element\n");
    // A tp2 of 0 means that the period stays at tp.
    const double endPeriod = tp2 > 0.0 ? tp2 : tp;
    // The shape takes frequencies and turns, not periods and degrees: tp = 2 and tp2 = 0.5 ns give
    // 0.5 and 2 per ns, and a phase of 90 gives 0.25.
    return SignalPiece{tw, SineShape{fbias, fampl, 1 / tp, 1 / endPeriod, phase / 360}};
}

// TDnrz and TDrz

std::span<const RunSetting> TDnrz::GetSettings() const {
    return kOfBits;
}

KTString TDnrz::WriteLine() const {
    // The seed has a format of its own, since %.6g would write 1000000 as 1e+06.
    return ktFormat("%s %s %s // Tw Tp Tr F1 F2 seed", GetType() == SignalEltType::rz ? "rz" : "nrz",
                    NumbersText("%.6g", {tw, tp, tr, f1, f2}).Chars(), NumbersText("%.0f", {seed}).Chars());
}

bool TDnrz::ReadArguments(const char* arguments) {
    // The seed may be missing.
    return TakeValues(GetNameSpace(), arguments, tw, tp, tr, f1, f2, seed) >= 5;
}

std::optional<SignalPiece> TDnrz::MakePiece(RunRandom& runRandom) const {
    if (!(tw > 0.0)) return Refuse("Tw<=0 in NRZ/RZ signal\n");
    if (!(tp > 0.0)) return Refuse("Tp<=0 in NRZ/RZ signal\n");
    if (!(tr >= 0.0)) return Refuse("Tr was <0 in NRZ/RZ signal\n");
    // The cast below cuts off the fraction. In doubles 1.2 / 0.1 falls just short of 12 and would
    // yield 11 bits without the slack; tw = 1 and tp = 0.3 yield 3.
    const double count = tw / tp + kBitCountSlack;
    if (count < 1) return Refuse("NRZ/RZ signal too short - increase signal width\n");
    if (count > kMostBits) return Refuse("NRZ/RZ signal has too many bits - decrease signal width\n");

    // A pattern with a seed must not disturb the noise of the run.
    RunRandom ownRandom(seed.GetValue());
    // Seed 0 draws from the run, so the pattern depends on all that was drawn before. Another seed
    // gives the same pattern each time.
    std::vector<bool> bits = DrawBits(static_cast<std::size_t>(count), seed == 0 ? runRandom : ownRandom);
    return SignalPiece{tw, BitPatternShape{GetType() == SignalEltType::rz, tp, tr, f1, f2, std::move(bits)}};
}

// TDimpulse

std::span<const RunSetting> TDimpulse::GetSettings() const {
    return kOfImpulses;
}

KTString TDimpulse::WriteLine() const {
    return "impulse " + NumbersText("%.6g", {tw, ti, bias, ampl}) + " // Tw Ti bias ampl";
}

bool TDimpulse::ReadArguments(const char* arguments) {
    // All four values are required, unlike in the sine and bit patterns, whose last ones are
    // optional.
    return TakeValues(GetNameSpace(), arguments, tw, ti, bias, ampl) == 4;
}

std::optional<SignalPiece> TDimpulse::MakePiece(RunRandom&) const {
    if (!(tw > 0.0)) return Refuse("Tw<=0 in IMPULSE signal\n");
    if (!(ti >= 0.0)) return Refuse("Ti<0 in IMPULSE signal\n");
    return SignalPiece{tw, ImpulseShape{ti, bias, ampl}};
}
