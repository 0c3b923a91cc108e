#include "wx/tdtw/instruments/instrument.h"

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstring>
#include <limits>

#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "common/errors/kterror.h"
#include "common/records/recordline.h"
#include "common/text/numbertext.h"
#include "common/text/taketext.h"
#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/instruments/driveinstruments.h"
#include "wx/tdtw/instruments/instrumentkinds.h"
#include "wx/tdtw/signals/instructions.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(Instrument, KTObject)

const char* Instrument::GetQuantityName() const {
    return GetKind().name;
}

KTString Instrument::getValueName() const {
    if (*valueName) return valueName;
    if (GetOwnerName() || dynamic_cast<const ElecSignalInstrument*>(this)) return DefaultValueName(OwnerText());
    CodeError(ktFormat("%s::getValueName : parent name not set", getClassName()), __FILE__, __LINE__);
    return "wrongname";
}

// Copying and saving

void Instrument::CopyFrom(const Instrument& other) {
    if (!IsMainType(other.getClassInfo())) return CodeError("Instrument::CopyFrom : another kind", __FILE__, __LINE__);
    preplot = other.preplot;
    std::memmove(valueName, other.valueName, sizeof valueName);
    CopySettings(other);
}

std::unique_ptr<KTObject> Instrument::Clone() const {
    std::unique_ptr<Instrument> clone = GetKind().create();
    clone->CopyFrom(*this);
    return clone;
}

bool Instrument::EqualsTo(const KTObject& other) const {
    const auto* instrument = dynamic_cast<const Instrument*>(&other);
    return instrument && IsMainType(instrument->getClassInfo()) && instrument->preplot == preplot &&
           std::strcmp(instrument->valueName, valueName) == 0 && HasSameSettings(*instrument);
}

KTString Instrument::WriteLine() const {
    KTString line = GetKind().keyword + (" " + ktRecordField::Text(KTString(valueName)));
    if (GetLineVersion() > 0) line += ktFormat(" v%d", GetLineVersion());
    return line + ktFormat(" %d ", preplot) + WriteSettings();
}

bool Instrument::ReadLine(const char* line, bool versioned) {
    if (HasDecimalComma(SplitInstruction(line).arguments)) return false;
    KTString rest = line, keyword, name, versionWord;
    int version = 1;
    preplot = 0;
    ktRecordField::Take(keyword, rest);
    ktRecordField::Take(name, rest);
    if (versioned && GetLineVersion() > 0 && ktRecordField::Take(versionWord, rest))
        ktScan(versionWord, "v%d", &version);
    ktRecordField::Take(preplot, rest);
    valueName[name.View().copy(valueName, kMaxValueName)] = '\0';
    ReadSettings(rest, version);
    return true;
}

// Running

void Instrument::prepare(const CLDevice& device, const TDRunData& run, int points) {
    record_.unalloc();
    npoint_ = 0;
    prepared_ = Start(device, run);
    if (prepared_) record_.alloc(0, nval_, 0, points);
}

bool Instrument::Refuse(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const KTString warning = ktFormatV(format, arguments);
    va_end(arguments);
    wlprintf("%s", warning.Chars());
    return false;
}

void Instrument::RecordStep(const CLDevice& device, const TDRunData& run) {
    const int column = run.graphRecords;
    if (!prepared_ || column > record_.colHi()) return;
    const double value = Measure(device, run);
    if (!(std::abs(value) <= std::numeric_limits<float>::max())) {
        return error.set("The reading of \"%s\" is no finite number at %g ns.\n", getValueName().Chars(), run.t);
    }
    record_[0][column] = static_cast<float>(run.t);
    record_[1][column] = static_cast<float>(value);
    npoint_ = column;
}

std::span<const float> Instrument::Row(int row) const {
    if (!record_.alloced()) return {};
    return {record_[row].begin(), static_cast<std::size_t>(npoint_) + 1};
}

KTString Instrument::GetCarriedName() const {
    // What it carries holds for the present values of its formulas.
    const std::unique_ptr<Instrument> values = GetKind().create();
    values->CopyFrom(*this);
    const Instruction line = SplitInstruction(GetKind().keyword + (" " + values->WriteSettings()));
    return line.keyword + " " + line.arguments;
}

void Instrument::OnPublish() {
    RunMember::OnPublish();
    PublishSettings();
    PublishVar("valuename", valueName, sizeof valueName, "");
    ktPublishInRange(*this, "preplot", preplot, ktSwitch, "1=plot in monitor");
    PublishVar("prepareok", prepared_, "1=instrument is OK", kReadOnly);
    PublishVar("nval", nval_, "number of values at each measurement point", kReadOnly);
    PublishVar("npoint", npoint_, "number of measurement points available", kReadOnly);
    PublishObj("data", PublishContainerArray2d(record_), "data(iVal,iPoint)", kReadOnly);
}
