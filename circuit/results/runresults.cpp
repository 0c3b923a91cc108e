/*
 * Tells whether results of the last run can be shown for a circuit or section, and opens their
 * dialogs. The path runs from the circuit through its node to the calculator, and from there to
 * the engine's device, which counts only while its state is valid. Sections are matched to the
 * device by elementNumber, counted from 1, so that number is checked before it indexes the
 * device's lists. The Can functions stay silent, while the Show functions for sections look the
 * device up again and tell the user what is missing.
 */
#include "circuit/results/runresults.h"

#include <algorithm>

#include "circuit/document/vqdevice.h"
#include "circuit/document/vqdevicenode.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqmonitor.h"
#include "circuit/results/sectionchain.h"
#include "circuit/results/vqinspectzeltdlg.h"
#include "circuit/results/zprofiledialogs.h"
#include "circuit/sections/vqwgsection.h"
#include "common/process/ktrun.h"
#include "ui/toolkit/placement.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/calculatorwindow/instrumentsmenu.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/resultwindows/tdresults.h"

namespace {

TDCalculator* FindCalculator(const VqDevice* circuit) {
    const VqDeviceNode* node = circuit ? circuit->GetCircuitNode() : nullptr;
    return node ? &node->GetTDCalculator() : nullptr;
}

/// Null before a run has been prepared.
const CLDevice* FindComputedDevice(const VqDevice* circuit) {
    const TDCalculator* calculator = FindCalculator(circuit);
    const CLDevice* device = calculator ? calculator->GetEngineDevice() : nullptr;
    return device && device->curState.valid ? device : nullptr;
}

/// The sections of a sub-circuit that nothing refers to take no part in a run.
bool IsComputed(const VqSection& section) {
    const CLDevice* device = FindComputedDevice(section.GetCircuit());
    const int number = section.elementNumber;
    // With 3 sections in the device, the numbers 1 to 3 pass and 0 or 4 fail. The indexing by
    // number - 1 in IsActiveIn relies on this.
    return device && number >= 1 && number <= device->GetNumSections();
}

/// Null, after telling the user, unless all the sections are in it.
const CLDevice* DeviceOf(const VqDevice* circuit, std::span<const VqSection* const> sections) {
    const CLDevice* device = FindComputedDevice(circuit);
    // The device is tested first, and an empty span passes, since all_of holds for no elements.
    if (device && std::ranges::all_of(sections, [](const VqSection* each) { return IsComputed(*each); })) return device;
    error.set("Device not computed!\n");
    error.display();
    return nullptr;
}

const CLDevice* DeviceOf(const VqSection& section) {
    const VqSection* const sections[] = {&section};
    return DeviceOf(section.GetCircuit(), sections);
}

bool IsActiveIn(const CLDevice& device, const VqSection& section) {
    return device.stateDscrs[section.elementNumber - 1].IsActive();
}

}  // namespace

bool CanShowZProfiles(const VqDevice& circuit) {
    return !running && FindComputedDevice(&circuit);
}

bool CanShowXSectionState(const VqWGSection& section) {
    // The order matters: IsComputed proves that the device exists and holds the number before it
    // is dereferenced and indexed.
    return !running && IsComputed(section) && IsActiveIn(*FindComputedDevice(section.GetCircuit()), section);
}

// Monitors

std::vector<const Instrument*> GetMonitorInstruments(const VqMonitor& monitor) {
    std::vector<const Instrument*> instruments;
    if (const TDCalculator* calculator = FindCalculator(monitor.GetCircuit())) {
        // The calculator's order is kept, since ShowMonitorInstrument takes a place in this result
        // as the place in the menu.
        std::ranges::copy_if(calculator->settings.instruments, std::back_inserter(instruments),
                             [&](const Instrument* each) { return each->GetOwner() == &monitor; });
    }
    return instruments;
}

void ShowMonitorInstrument(wxWindow& parent, const VqMonitor& monitor, int menuId) {
    const std::vector<const Instrument*> entries = GetMonitorInstruments(monitor);
    const int entry = menuId - InstrumentsMenu::kFirstId;
    if (entry < 0 || entry >= std::ssize(entries)) return;
    // An entry in the list proves that there is a calculator, so the pointer needs no test here.
    TDCalculator& calculator = *FindCalculator(monitor.GetCircuit());
    const RunList<Instrument>& all = calculator.settings.instruments;
    // The readings are asked for by the place in the full list, from 1. If the monitor owns the
    // instruments at indices 2 and 5, its second menu item gives entry 1, index 5 and number 6.
    ShowInstrumentReadings(parent, calculator,
                           static_cast<int>(std::ranges::find(all, entries[entry]) - all.begin()) + 1);
}

void ShowMonitorSpectra(wxWindow& parent, const VqMonitor& monitor) {
    if (TDCalculator* calculator = FindCalculator(monitor.GetCircuit()))
        ShowSpectra(parent, *calculator, monitor.GetName());
}

// Sections

void ShowZProfile(wxWindow& parent, const VqDevice& circuit, ZProfileKind kind,
                  std::span<const VqSection* const> sections) {
    const std::vector<SelectedSection> chain = GetSelectedSectionChain(sections);
    // An empty chain comes with an error, and showing it ends the command before the device is
    // looked up.
    if (error.display()) return;
    const CLDevice* device = DeviceOf(&circuit, sections);
    if (!device) return;
    switch (kind) {
        case ZProfileKind::activeLayerData: VqALZDataDlg(&parent, *device, chain).DoExecute(); break;
        case ZProfileKind::modePower: VqModeZPowerDlg(&parent, *device, chain).DoExecute(); break;
        case ZProfileKind::modeData: VqModeZDataDlg(&parent, *device, chain).DoExecute(); break;
    }
}

void ShowContactProfile(wxWindow& parent, const VqWGSection& section, const PointT<double>& point) {
    const PointT<double> local = section.GetPlacement().ToObj(point);
    const auto* contact =
        dynamic_cast<const VqContact*>(section.GetContact(section.GetContactIndexAt(local.x, local.y)));
    if (!contact) return warnfn("Please click on a contact of the section.");
    if (const CLDevice* device = DeviceOf(section)) VqContactZDlg(&parent, *device, contact->contactNumber).DoExecute();
}

void ShowXSectionState(wxWindow& parent, const VqWGSection& section, const wxPoint& screenPosition) {
    constexpr double kMiddle = 0.5;
    const CLDevice* device = DeviceOf(section);
    if (!device) return;
    // DeviceOf has proved that the number is in range, which this lookup needs.
    if (!IsActiveIn(*device, section)) {
        error.set("Section is passive!\n");
        error.display();
        return;
    }
    VqInspectZEltDlg dialog(&parent, *device, section.elementNumber, kMiddle);
    // Placed before DoExecute, which returns only once the dialog is closed.
    ktPlaceDialog(dialog, screenPosition);
    dialog.DoExecute();
}
