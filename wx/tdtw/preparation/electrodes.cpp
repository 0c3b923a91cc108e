// The contacts as ladders of cells. Their shunts belong to the electrical step, which knows what they cover.

#include <cmath>

#include "common/numbers/constants.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/device/clwgsection.h"
#include "wx/tdtw/device/refuse.h"
#include "wx/tdtw/preparation/stages.h"

namespace {

constexpr double kMetresPerUm = 1e-6;

/// A line is given by its index and impedance or by its inductance and capacitance; this computes the other pair.
bool CompleteLineParameters(CLContact& contact) {
    if (contact.twModel == CLContact::kFromIndexAndImpedance) {
        if (!(contact.zcon > 0 && contact.neff >= 1))
            return TD_REFUSE(
                "Invalid travelling wave electrode model parameters for contact \"%s\":\nrequire neff>=1 and Z>0.\n",
                contact.name.Chars());
        contact.inductancePUL = contact.zcon * contact.neff / physics::kLightSpeed;
        contact.capacitancePUL = contact.neff / (contact.zcon * physics::kLightSpeed);
        return true;
    }
    const double l = contact.inductancePUL, c = contact.capacitancePUL;
    if (!(l > 0 && c > 0 && physics::kLightSpeed * std::sqrt(l * c) >= 1))
        return TD_REFUSE(
            "Invalid travelling wave electrode model parameters for contact \"%s\":\n"
            "L and/or C value(s) incorrect, require 1/sqrt(LC) <= c.\n",
            contact.name.Chars());
    contact.neff = physics::kLightSpeed * std::sqrt(l * c);
    contact.zcon = std::sqrt(l / c);
    return true;
}

bool CheckValues(const CLContact& contact) {
    const char* name = contact.name.Chars();
    if (!(contact.drivePosn >= 0 && contact.drivePosn <= 1))
        return TD_REFUSE("Value of driveZ is invalid for contact \"%s\"; require 0 <= driveZ <= 1.\n", name);
    if (!(contact.termPosn >= 0 && contact.termPosn <= 1))
        return TD_REFUSE("Value of termZ is invalid for contact \"%s\"; require 0 <= termZ <= 1.\n", name);
    if (!(contact.w1 >= 0 && contact.w2 >= 0))
        return TD_REFUSE("Contact \"%s\" has invalid end width(s): width1 and width2 cannot be < 0.\n", name);
    if (contact.w1 == 0 && contact.w2 == 0)
        return TD_REFUSE("Contact \"%s\" has invalid end width(s): at least one of width1 and width2 must be > 0.\n",
                         name);
    if (!(contact.driveR > 0)) return TD_REFUSE("Value of driveR for contact \"%s\" is <= 0.\n", name);
    if (!(contact.termR > 0)) return TD_REFUSE("Value of termR for contact \"%s\" is <= 0.\n", name);
    return !contact.twmEnable || contact.resistancePUL >= 0 ||
           TD_REFUSE("Resistance per length of contact \"%s\" is < 0.\n", name);
}

/// A photocurrent needs a capacitance to charge, and only a line has one.
bool CheckSectionUnder(const CLContact& contact, const CLSection& section, const SectionStateDscr& dscr) {
    if (!dscr.IsActive())
        return TD_REFUSE("Electrode on passive section - not allowed\nin section \"%s\"\n", section.name.Chars());
    if (contact.twmEnable) return true;
    if (dscr.kind == kEAModulatorSection)
        return TD_REFUSE(
            "Travelling wave electrode model (TWEM) is disabled for contact \"%s\" on EA-modulator-detector section "
            "\"%s\".\nContacts on EA-modulator-detector sections must have the TWEM enabled (twemModel=true).",
            contact.name.Chars(), section.name.Chars());
    if (dscr.kind == kSimpleModulatorSection && dscr.zEltDscrs.front().crossSection->smModel.enablePhotoCurrent)
        return TD_REFUSE(
            "Travelling wave electrode model (TWEM) is disabled for contact \"%s\" on simple modulator-detector "
            "\"%s\".\nContacts on simple modulator-detectors with photocurrent enabled must have the TWEM enabled "
            "(twemModel=true).",
            contact.name.Chars(), section.name.Chars());
    return true;
}

/// The first cell whose end reaches z (um).
int FindCell(const TWElectrode& electrode, double z) {
    constexpr double kRounding = 1e-12;
    double end = 0;
    for (int cell = 0; cell < electrode.GetNumCells(); ++cell) {
        end += electrode.cells[cell].length;
        if (z <= end * (1 + kRounding)) return cell;
    }
    return electrode.GetNumCells() - 1;
}

bool MakeElectrode(CLDevice& device, int number, TWElectrode& electrode) {
    CLContact& contact = device.contacts[number - 1];
    if (!CompleteLineParameters(contact) || !CheckValues(contact)) return false;

    for (int section = contact.firstSec; section <= contact.lastSec; ++section) {
        const SectionStateDscr& dscr = device.stateDscrs[section - 1];
        if (!CheckSectionUnder(contact, *device.getSec(section), dscr)) return false;
        for (const ZEltDscr& group : dscr.zEltDscrs) {
            const double metres = group.dz * kMetresPerUm;
            electrode.cells.insert(electrode.cells.end(), group.numSteps,
                                   {.length = group.dz,
                                    .inductance = contact.inductancePUL * metres,
                                    .resistance = contact.resistancePUL * metres,
                                    .capacitance = contact.capacitancePUL * metres});
        }
    }

    const double length = contact.GetLength(device);
    electrode.driveCell = FindCell(electrode, contact.drivePosn * length);
    electrode.termCell = FindCell(electrode, contact.termPosn * length);
    electrode.driveResistance = contact.driveR;
    electrode.termResistance = contact.termR;
    for (const int index : contact.wires) {
        const CLWire& wire = device.wires[index - 1];
        electrode.wires.push_back({FindCell(electrode, wire.GetConnPosn(number) * length), wire.resistance});
    }
    return true;
}

}  // namespace

bool PrepareTWElectrodes(CLDevice& device) {
    device.electrodes.assign(device.contacts.size(), {});
    for (int number = 1; TWElectrode & electrode : device.electrodes)
        if (!MakeElectrode(device, number++, electrode)) return false;
    return true;
}
