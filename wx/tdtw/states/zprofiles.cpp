#include "wx/tdtw/states/zprofiles.h"

#include "common/errors/kterror.h"
#include "common/text/numbertext.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/device/clwgsection.h"

namespace {

/// The stretch of the chain that is shown, um.
struct Range {
    double from;
    double to;
};

Range RangeOf(const ModeZPowerData& data, const CLDevice& device, std::span<const SelectedSection> selection) {
    double length = 0;
    for (const SelectedSection& each : selection) length += device.getSec(each.section)->GetLength();
    Range range{0, length};
    ktScan(data.zStartText, "%lf", &range.from);
    ktScan(data.zEndText, "%lf", &range.to);
    return {range.from - 1e-8 * length, range.to + 1e-8 * length};
}

/// From 0. Of a directional coupler it is the one by which the chain comes or goes.
int FindArm(const CLDevice& device, std::span<const SelectedSection> selection, std::size_t i) {
    const SelectedSection& entry = selection[i];
    if (!dynamic_cast<const CLDirCoupler*>(device.getSec(entry.section))) return 0;
    const bool byPrevious = entry.joinedToPrevious && i > 0, byNext = entry.joinedToNext && i + 1 < selection.size();
    if (!byPrevious && !byNext) return 0;
    const CLPortRef* port = device.FindJointBetween(entry.section, selection[byPrevious ? i - 1 : i + 1].section);
    return port ? (port->port - 1) % 2 : 0;
}

/// Moves `position` on by the length of the section.
void AppendPowers(ModeZPowerData& data, const Waves& waves, const SectionStateDscr& dscr, int mode, bool reversed,
                  Range range, double& position) {
    for (int passed = 0; passed <= waves.numSteps; ++passed) {
        const int boundary = reversed ? waves.numSteps - passed : passed;
        if (passed > 0) position += dscr.GetGroupOf(reversed ? boundary : boundary - 1).dz;
        if (position < range.from || position > range.to) continue;
        const auto along =
            static_cast<float>(1e3 * std::norm((reversed ? waves.backward : waves.forward)[boundary][mode]));
        const auto against =
            static_cast<float>(1e3 * std::norm((reversed ? waves.forward : waves.backward)[boundary][mode]));
        data.z.push_back(static_cast<float>(position));
        data.fwdPower.push_back(along);
        data.bwdPower.push_back(against);
        data.totalPower.push_back(along + against);
    }
}

bool CheckHasProfile(const CLDevice& device, std::span<const SelectedSection> selection) {
    int steps = 0;
    for (const SectionStateDscr& dscr : device.stateDscrs) steps += dscr.GetNumSteps();
    if (!device.curState.valid)
        error.set("Could not plot Mode Power, no device state available - please run simulation.\n");
    else if (steps < 2)
        error.set("Could not plot Mode Power, number of zsteps is < 2.\n");
    for (const SelectedSection& each : selection) {
        if (error || !device.getSec(each.section)) return false;
    }
    return !error;
}

}  // namespace

bool ComputeModeZPower(ModeZPowerData& data, const CLDevice& device, std::span<const SelectedSection> selection) {
    for (auto* values : {&data.z, &data.fwdPower, &data.bwdPower, &data.totalPower}) values->clear();
    if (!CheckHasProfile(device, selection)) return false;

    const Range range = RangeOf(data, device, selection);
    double position = 0;
    for (std::size_t i = 0; i < selection.size(); ++i) {
        const int number = selection[i].section;
        const WGSectionState* state = device.curState.sections[number - 1].GetWG();
        if (!state) continue;
        const CLSection& section = *device.getSec(number);
        const int arm = FindArm(device, selection, i);
        const int mode = section.GetModeIndex(data.polarisation, data.modeNumber, 1);
        if (mode == 0)
            error.set("No modes with this polarisation/mode index in section \"%s\".\n", section.name.Chars());
        if (error) return false;
        AppendPowers(data, state->arms[arm], device.stateDscrs[number - 1], mode - 1, selection[i].reversed, range,
                     position);
    }
    return true;
}

bool GetZEltLayerProfile(std::vector<float>& x, std::vector<float>& y, LayerQuantity quantity, int section,
                         double zFraction, int layer, const CLDevice& device, float scale) {
    const std::optional<ZElt> zCell = device.GetZEltStateAt(section, zFraction);
    if (!zCell)
        error.set("Couldn'd find calc data at SecNo%d, zFrac=%.3g\n", section, zFraction);
    else if (layer < 1 || layer > std::ssize(zCell->dscr.layers))
        error.set("Active layer No %d does not exist", layer);
    if (error) return false;

    const ALDscr& cells = zCell->dscr.layers[layer - 1];
    const auto valueOf = [&](int cell) {
        switch (quantity) {
            case LayerQuantity::carrierDensity: return zCell->density[cell];
            case LayerQuantity::currentDensity: return zCell->current[cell] / (cells.cellWidth * zCell->dscr.dz);
            case LayerQuantity::temperature: return zCell->temperature;
        }
        return 0.0;
    };
    x.clear();
    y.clear();
    for (int i = 0; i < cells.numCells; ++i) {
        x.push_back(static_cast<float>((i + 0.5) * cells.cellWidth));
        y.push_back(static_cast<float>(scale * valueOf(cells.firstCell + i)));
    }
    return true;
}
