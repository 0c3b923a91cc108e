#include "wx/tdtw/instruments/driveinstruments.h"

#include <algorithm>

#include "common/commands/ktcommand.h"
#include "common/errors/kterror.h"
#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/signals/instructions.h"

KT_IMPLEMENT_CLASS(DrvNodeInstrument, Instrument)
KT_IMPLEMENT_CLASS(ContactInstrument, Instrument)
KT_IMPLEMENT_CLASS(ElecSignalInstrument, Instrument)
KT_IMPLEMENT_CLASS(OptoSignalInstrument, Instrument)

namespace {

constexpr double kToMilli = 1e3;

constexpr RunSetting kOfDrives[] = {{"vori", At<&DrvNodeInstrument::VorI>, "0=V 1=I", kReadOnly}};
constexpr RunSetting kOfContacts[] = {
    {"what", At<&ContactInstrument::what>, "0=V 1=Ilong 2=Ijunc", kReadOnly},
    {"zfrac", At<&ContactInstrument::zFrac>, "fractional z-position to measure (0<=zFrac<=1)"},
};
constexpr RunSetting kOfSources[] = {{"porlam", At<&OptoSignalInstrument::PorLam>, "1=power 2=lambda", kReadOnly}};

bool HasContact(const CLDevice& device, int contactNumber) {
    return contactNumber >= 1 && contactNumber <= std::ssize(device.curState.electrodes);
}

/// The first cell whose far end reaches that fraction of the electrode's length, or else the last.
int FindCell(const TWElectrode& electrode, double fraction) {
    double length = 0;
    for (const TWElectrode::Cell& cell : electrode.cells) length += cell.length;
    const double place = fraction * length * (1 - 1e-9);
    int cell = 0;
    for (double end = 0; cell + 1 < electrode.GetNumCells(); ++cell) {
        if ((end += electrode.cells[cell].length) >= place) break;
    }
    return cell;
}

}  // namespace

// DrvNodeInstrument

std::span<const RunSetting> DrvNodeInstrument::GetSettings() const {
    return kOfDrives;
}

const char* DrvNodeInstrument::GetQuantityName() const {
    return VorI == kVoltage ? "Voltage" : "Current";
}

KTString DrvNodeInstrument::DefaultValueName(const char* owner) const {
    return ktFormat("%s %s", owner, VorI == kVoltage ? "Voltage [V]" : "Current [mA]");
}

KTString DrvNodeInstrument::WriteSettings() const {
    return ktFormat("%c // type valueName prePlot VorI", VorI == kVoltage ? 'V' : 'I');
}

void DrvNodeInstrument::ReadSettings(const char* text, int) {
    if (KTString word; TakeValues(text, word) == 1 && !word.Empty())
        VorI = Upcase(word).Firstchar() == 'V' ? kVoltage : kCurrent;
}

bool DrvNodeInstrument::Start(const CLDevice& device, const TDRunData&) {
    return HasContact(device, contactNumber) || Refuse("instrument/drivenode : cannot find contact\n");
}

double DrvNodeInstrument::Measure(const CLDevice& device, const TDRunData&) {
    const TWElectrodeState& contact = device.curState.electrodes[contactNumber - 1];
    return VorI == kVoltage ? contact.driveVoltage : contact.driveCurrent * kToMilli;
}

// ContactInstrument

std::span<const RunSetting> ContactInstrument::GetSettings() const {
    return kOfContacts;
}

const char* ContactInstrument::GetQuantityName() const {
    switch (what) {
        case kVoltage: return "Contact Voltage";
        case kLongitudinalCurrent: return "Contact Current";
        default: return "Contact Junction Current";
    }
}

KTString ContactInstrument::DefaultValueName(const char* owner) const {
    constexpr const char* kQuantities[] = {"Voltage [V]", "I-long [mA]", "Ijunc [mA/zStep]"};
    return ktFormat("%s %s", owner, kQuantities[static_cast<unsigned>(what) % std::size(kQuantities)]);
}

KTString ContactInstrument::WriteSettings() const {
    return ktFormat("%d %s // type valueName prePlot what zFrac", what, NumbersText("%.5g", {zFrac}).Chars());
}

void ContactInstrument::ReadSettings(const char* text, int) {
    what = kVoltage;
    zFrac = 0;
    TakeValues(GetNameSpace(), text, what, zFrac);
}

bool ContactInstrument::Start(const CLDevice& device, const TDRunData&) {
    if (!HasContact(device, contactNumber)) return Refuse("instrument/contact : cannot find contact\n");
    cell_ = FindCell(device.electrodes[contactNumber - 1], zFrac);
    return true;
}

double ContactInstrument::Measure(const CLDevice& device, const TDRunData&) {
    const TWElectrodeState& contact = device.curState.electrodes[contactNumber - 1];
    switch (what) {
        case kVoltage: return contact.GetCellVoltage(cell_);
        case kLongitudinalCurrent: return contact.branchCurrent[cell_] * kToMilli;
        case kJunctionCurrent: return contact.GetJunctionCurrent(cell_) * kToMilli;
        default: return 0;
    }
}

// ElecSignalInstrument

KTString ElecSignalInstrument::WriteSettings() const {
    return "// type valueName prePlot";
}

double ElecSignalInstrument::Measure(const CLDevice&, const TDRunData& run) {
    return run.driveValues.empty() ? 0 : run.driveValues.front();
}

// OptoSignalInstrument

std::span<const RunSetting> OptoSignalInstrument::GetSettings() const {
    return kOfSources;
}

const char* OptoSignalInstrument::GetQuantityName() const {
    return PorLam == kPower ? "Optical Power" : "Optical Wavelength";
}

KTString OptoSignalInstrument::DefaultValueName(const char* owner) const {
    return ktFormat("%s OSignal %s", owner, PorLam == kPower ? "power [mW]" : "wavelength [nm]");
}

KTString OptoSignalInstrument::WriteSettings() const {
    return ktFormat("%d // type valueName prePlot PorLam", PorLam);
}

void OptoSignalInstrument::ReadSettings(const char* text, int) {
    TakeValues(text, PorLam);
}

bool OptoSignalInstrument::Start(const CLDevice&, const TDRunData& run) {
    if (PorLam != kPower && PorLam != kWavelength) return Refuse("instrument/optosignal : PorLam out of range\n");
    if (sourceNumber < 1 || sourceNumber > std::ssize(run.sourceValues))
        return Refuse("instrument/optosignal : cannot find source\n");
    return true;
}

double OptoSignalInstrument::Measure(const CLDevice&, const TDRunData& run) {
    const SourceValue& source = run.sourceValues[sourceNumber - 1];
    return PorLam == kPower ? source.power * kToMilli : source.wavelengthOffset;
}
