/*
 * Stores the signal that drives an electrical source: a type code, the numbers for bias and
 * modulation, and a function of time as text. Writing and reading go through the same three lines
 * in the same order, after the instrument's own. Each source also carries an identity that stays
 * out of the record.
 */
#include "structure/instruments/ktelectricalsource.h"

#include "common/commands/valuelimits.h"
#include "structure/instruments/instrumentrecords.h"

KT_IMPLEMENT_CLASS(ktElectricalSource, ktInstrument)

namespace {

using Source = ktElectricalSource;

constexpr ktRecordLine kSignal("timeevolvingsignaltype", &Source::signalSpec);
constexpr ktRecordLine kRamp("startbias endbias modulationamplitude modulationperiod durationperiod ",
                             &Source::startBias, &Source::endBias, &Source::modulationAmplitude,
                             &Source::modulationPeriod, &Source::durationPeriod);
constexpr ktRecordLine kFunction("genericfunction", &Source::genericFunction);

}  // namespace

bool ktElectricalSource::IsExpressionFree() const {
    // Only the ramp line holds ktParameter fields; the type is a plain int and the function plain
    // text.
    return ktInstrument::IsExpressionFree() && kRamp.IsExpressionFree(*this);
}

void ktElectricalSource::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktInstrument::CopyFrom(source, map);
    CopyLines(*this, source, kSignal, kRamp, kFunction);
    // The id is in none of the record lines, so CopyLines leaves it out.
    id_ = static_cast<const Source&>(source).id_;
}

void ktElectricalSource::OnPaste(ktDevice& document) {
    ktInstrument::OnPaste(document);
    // CopyFrom has carried over the id of the source, so a pasted copy needs a new one to be told
    // apart.
    id_ = ktIdentity::Next();
}

// ReadContent doesn't branch on the version, so both minor versions must share one layout.
bool ktElectricalSource::AcceptsVersion(int major, int minor) const {
    return major == 1 && (minor == 0 || minor == 1);
}

bool ktElectricalSource::WriteContent(FBuff& out) {
    return ktInstrument::WriteContent(out) && WriteLines(out, *this, kSignal, kRamp, kFunction);
}

bool ktElectricalSource::ReadContent(TextBlock& in) {
    if (!ktInstrument::ReadContent(in) || !kSignal.Read(in, *this, GetTypeName()) ||
        !kRamp.Read(in, *this, GetTypeName()))
        return false;
    genericFunction = ktReadQuotedLine(in);
    return true;
}

void ktElectricalSource::OnPublish() {
    ktInstrument::OnPublish();
    ktPublishInRange(
        *this, "signalspec", signalSpec, {0, kGenericFunction},
        "type of the time evolving signal, 0 for the sinusoidal signal with bias, 1 for the genric function");
    PublishVar("startbias", startBias, "start bias of the sinusoidal signal");
    PublishVar("endbias", endBias, "end bias of the sinusoidal signal");
    PublishVar("modulationamplitude", modulationAmplitude, "modulation amplitude of the sinusoidal signal");
    PublishVar("modulationperiod", modulationPeriod, "modulation period of the sinusoidal signal");
    PublishVar("durationperiod", durationPeriod, "duration period of the sinusoidal signal");
    PublishVar("genericfunction", genericFunction, "generic time evolving signal");
}
