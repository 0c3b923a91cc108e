/*
 * Computes curves along z from the state of a computed device, for active layers, modes and
 * contacts. The first two walk a chain of sections with a running z that ForEachZCell moves on, so
 * sections follow one another without gaps; a contact is walked by its own cells. Chain values are
 * scaled from the engine's units by a factor that comes with the axis title. Range texts are
 * parsed here too, by the same parsers for the fault messages and the computation. A failed
 * computation may leave some points in the data, which count only when the answer is true.
 */
#include "circuit/results/zprofiledata.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/errors/kterror.h"
#include "common/text/numbertext.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/device/clwgsection.h"

namespace {

using Chain = std::span<const SelectedSection>;

constexpr int kMostLayers = 100;
constexpr double kToMilli = 1e3;
constexpr double kPerUmToPerCm = 1e4;

struct Unit {
    const char* title;
    double factor;  ///< from the engine's um and A
};

Unit UnitOf(ActiveLayerQuantity quantity) {
    switch (quantity) {
        case ActiveLayerQuantity::carrierDensity: return {"carrier density (1e18/cm3)", 1e-6};
        case ActiveLayerQuantity::materialGain: return {"material gain (1/cm)", kPerUmToPerCm};
        case ActiveLayerQuantity::temperature: return {"temperature (C)", 1};
        case ActiveLayerQuantity::currentDensity: return {"current density (A/cm2)", 1e8};
        case ActiveLayerQuantity::currentPerLength: return {"Current (mA/µm)", kToMilli};
        case ActiveLayerQuantity::junctionVoltage: return {"Voltage (V)", 1};
    }
    // Reached only with a value outside the enumeration; the title is then null and the factor 0.
    return {};
}

Unit UnitOf(ModeQuantity quantity) {
    switch (quantity) {
        case ModeQuantity::effectiveIndex: return {"effective index", 1};
        case ModeQuantity::loss: return {"mode loss (1/cm)", kPerUmToPerCm};
        case ModeQuantity::groupIndex: return {"group index", 1};
        case ModeQuantity::confinement: return {"confinement factor", 1};
        case ModeQuantity::sponBetaNA: return {"sponBetaNA", 1};
    }
    return {};
}

// Walking along a chain

bool CheckHasProfile(const CLDevice& device, Chain chain, const char* what) {
    if (!device.curState.valid) {
        error.set("Device not computed!\n");
        return false;
    }
    int steps = 0;
    for (const SelectedSection& entry : chain) {
        if (!device.getSec(entry.section)) return false;
        steps += device.stateDscrs[entry.section - 1].GetNumSteps();
    }
    // Steps are summed over the chain, so two sections of one step pass where a single one fails.
    if (steps < 2) error.set("Could not plot %s, number of zsteps is < 2.\n", what);
    return !error;
}

/// Calls visit(step from 0, its group, z of its near end) for the z-cells in the direction of the chain, and moves z
/// on.
void ForEachZCell(const CLDevice& device, const SelectedSection& entry, double& z, auto visit) {
    const SectionStateDscr& dscr = device.stateDscrs[entry.section - 1];
    for (int passed = 0; passed < dscr.GetNumSteps(); ++passed) {
        // A reversed section is read from its far end: 4 steps come as 3, 2, 1, 0.
        const int step = entry.reversed ? dscr.GetNumSteps() - 1 - passed : passed;
        const ZEltDscr& group = dscr.GetGroupOf(step);
        visit(step, group, z);
        z += group.dz;
    }
}

const WGSectionState* FindState(const CLDevice& device, const SelectedSection& entry) {
    // Null for an element without a waveguide state; callers skip it and add no length.
    return device.curState.sections[entry.section - 1].GetWG();
}

void AddPoint(ZProfileData& data, double z, double value) {
    // The running z is a double and is narrowed only here, so float rounding does not build up
    // along the chain.
    data.x.push_back(static_cast<float>(z));
    data.y.push_back(static_cast<float>(value));
}

// Active layers

/// The part of a cross-section that is looked at.
struct Region {
    /// How much of a core cell of the layer belongs to it, from 0 to 1. A single position takes the whole cell there.
    double ShareOf(const ALDscr& layer, int cell) const {
        // The region's edges, in cell widths from the layer's left edge. From 0.5 to 2.25, cell 0
        // has a share of 0.5, cell 1 of 1, cell 2 of 0.25 and cell 3 of 0.
        const double from = (left - layer.xStart) / layer.cellWidth, to = (right - layer.xStart) / layer.cellWidth;
        // Equal edges have no width, so the overlap below would be 0. With a layer starting at -1
        // and cells 0.5 wide, position 0 lies at 2 and takes cell 2; a position beside the layer
        // takes none.
        if (left == right) return std::floor(from) == cell ? 1 : 0;
        return std::max(std::min(to, cell + 1.0) - std::max<double>(from, cell), 0.0);
    }

    int firstLayer = 1, lastLayer = kMostLayers;
    double left = 0, right = 0;
};

double CellValue(const ZElt& zCell, int cell, ActiveLayerQuantity quantity) {
    using enum ActiveLayerQuantity;
    switch (quantity) {
        case carrierDensity: return zCell.density[cell];
        case materialGain: return zCell.gain[cell];
        case temperature: return zCell.temperature;
        case junctionVoltage:
            return CalcJunctionVoltage(zCell.density[cell], zCell.temperature, zCell.dscr.cells[cell]);
        // Both current quantities start from the cell's current; RegionValue does the division.
        default: return zCell.current[cell];
    }
}

/// Currents add up over the region; all else is averaged over its volume. 0 when it holds no cell.
double RegionValue(const ZElt& zCell, const Region& region, ActiveLayerQuantity quantity) {
    double sum = 0, weightedSum = 0, area = 0, widthOfFirstLayer = 0;
    // A first layer beyond those present leaves the loop empty, the area 0 and the result 0.
    for (int number = region.firstLayer; number <= std::min<int>(region.lastLayer, zCell.dscr.layers.size());
         ++number) {
        const ALDscr& layer = zCell.dscr.layers[number - 1];
        double width = 0;
        for (int cell = 0; cell < layer.numCells; ++cell) {
            const double share = region.ShareOf(layer, cell);
            if (share == 0) continue;
            const double value = CellValue(zCell, layer.firstCell + cell, quantity);
            sum += share * value;
            weightedSum += share * layer.cellWidth * layer.thickness * value;
            width += share * layer.cellWidth;
        }
        area += width * layer.thickness;
        if (widthOfFirstLayer == 0) widthOfFirstLayer = width;
    }
    if (area == 0) return 0;
    switch (quantity) {
        // The currents of the layers are summed, but the width counts once. With 0.004 A, a width
        // of 2 µm and a dz of 10 µm this is 2e-4 A/µm², shown as 2e4 A/cm².
        case ActiveLayerQuantity::currentDensity: return sum / (widthOfFirstLayer * zCell.dscr.dz);
        case ActiveLayerQuantity::currentPerLength: return sum / zCell.dscr.dz;
        // The length dz is the same for the whole cross-section and cancels, so weighting by area
        // is enough. Layers of equal width, 0.01 and 0.03 thick with values 2 and 4, give 3.5.
        default: return weightedSum / area;
    }
}

bool CheckHasLayers(const WGSectionState& state, const SectionStateDscr& dscr) {
    if (!state.active)
        error.set("Cannot plot Z-profile, this section is passive");
    else if (dscr.kind == kSimpleModulatorSection && dscr.GetGroupOf(0).layers.empty())
        error.set("Cannot Z-profile as simple modulator-detector has no diode model (no active material in WG ref).\n");
    return !error;
}

// Modes

bool CheckHasQuantity(const CLSection& section, ModeQuantity quantity) {
    const bool isConfinement = quantity == ModeQuantity::confinement;
    if (!isConfinement && quantity != ModeQuantity::sponBetaNA) return true;
    if (!section.IsActive()) {
        error.set("%s z-profile not available for passive sections.\n",
                  isConfinement ? "Confinement factor" : "sponBetaNA");
    } else if (section.kind == kSimpleModulatorSection) {
        error.set("%s z-profile not available for simple modulator-detectors.\n",
                  isConfinement ? "Confinement factor" : "SponBetaNA");
    }
    return !error;
}

// The mode counts from 0 here. Confinement and sponCoupling belong to the group itself, the other
// values to its cross-section.
double ModeValue(const ZEltDscr& group, int mode, ModeQuantity quantity) {
    switch (quantity) {
        case ModeQuantity::effectiveIndex: return group.crossSection->modes[mode].effIndex;
        case ModeQuantity::loss: return group.crossSection->modes[mode].alpha;
        case ModeQuantity::groupIndex: return group.crossSection->modes[mode].groupIndex;
        case ModeQuantity::confinement: return group.confinement[mode];
        case ModeQuantity::sponBetaNA: return group.sponCoupling[mode];
    }
    return 0;
}

}  // namespace

bool ParseIntRange(const char* text, int maximum, int& first, int& last) {
    double from = 0, to = 0;
    // ParseRealRange has put the two in order, so "3 - 1" reads as 1 to 3; a fraction such as 1.5
    // is refused.
    if (!ParseRealRange(text, from, to) || from != std::trunc(from) || to != std::trunc(to)) return false;
    const double highest = maximum > 0 ? maximum : std::numeric_limits<int>::max();
    // Clamped as double, since converting a number too large for int is undefined. With a maximum
    // of 100, "0 - 250" becomes 1 to 100.
    first = static_cast<int>(std::clamp(from, 1.0, highest));
    last = static_cast<int>(std::clamp(to, 1.0, highest));
    return true;
}

bool ParseRealRange(const char* text, double& first, double& last) {
    double from = 0, to = 0;
    int length = 0;
    // The %n fields note how far the text was read and are not counted. For "1 - 3" the count is 2
    // and the length 5, the end of the text. For "1 -" the count is 1 and the length 2, at the
    // dash, so the text is refused.
    const int count = ktScan(text, "%lf %n- %lf %n", &from, &length, &to, &length);
    if (count < 1 || text[length] != '\0') return false;
    if (count == 1) to = from;
    // The results are written only now, so callers keep their defaults when a text is refused.
    first = std::min(from, to);
    last = std::max(from, to);
    return true;
}

std::string FindLayerRangeFault(const std::string& text) {
    int first = 0, last = 0;
    // Blank is a valid choice, and a maximum of 0 sets no upper limit, as only the form matters
    // here.
    if (Trimmed(text).empty() || ParseIntRange(text.c_str(), 0, first, last)) return {};
    return '"' + text + "\" names no layers. Type a number, such as 2, a range, such as 1 - 3, or nothing for all.";
}

std::string FindLateralRangeFault(const std::string& text) {
    double first = 0, last = 0;
    if (Trimmed(text).empty() || ParseRealRange(text.c_str(), first, last)) return {};
    return '"' + text + "\" is no range. Type a position, such as 0.5, or a range, such as -1 - 1.";
}

bool ComputeActiveLayerZData(const CLDevice& device, Chain chain, ZProfileData& data, const char* layerRange,
                             const char* lateralRange, ActiveLayerQuantity quantity) {
    // Cleared first, so that no points of an earlier curve remain after a failure.
    data = {};
    if (!CheckHasProfile(device, chain, "Active Layer Data")) return false;
    for (const std::string& fault : {FindLayerRangeFault(layerRange), FindLateralRangeFault(lateralRange)})
        if (!error && !fault.empty()) error.set("%s", fault.c_str());
    if (error) return false;
    Region region;
    // Faulty texts have been refused above, so false here means blank, and the region keeps layers
    // 1 to kMostLayers.
    ParseIntRange(layerRange, kMostLayers, region.firstLayer, region.lastLayer);
    // The parse must come before the test of the quantity, since it fills the region. Blank leaves
    // the single position 0, the middle; for the current per length, the infinite edges give each
    // cell a share of 1.
    if (!ParseRealRange(lateralRange, region.left, region.right) && quantity == ActiveLayerQuantity::currentPerLength) {
        region.right = std::numeric_limits<double>::infinity();
        region.left = -region.right;
    }

    const Unit unit = UnitOf(quantity);
    double z = 0;
    for (const SelectedSection& entry : chain) {
        const WGSectionState* state = FindState(device, entry);
        if (!state) continue;
        if (!CheckHasLayers(*state, device.stateDscrs[entry.section - 1])) return false;
        ForEachZCell(device, entry, z, [&](int step, const ZEltDscr& group, double start) {
            // Steps count from 0 in the walk and from 1 in GetZElt. An empty answer would make
            // value() throw.
            const ZElt zCell = device.GetZElt(entry.section, step + 1).value();
            AddPoint(data, start + group.dz / 2, unit.factor * RegionValue(zCell, region, quantity));
        });
    }
    data.yTitle = unit.title;
    return true;
}

bool ComputeModeZData(const CLDevice& device, Chain chain, ZProfileData& data, int polarisation, int modeNumber,
                      ModeQuantity quantity) {
    data = {};
    if (!CheckHasProfile(device, chain, "Mode Data")) return false;

    const Unit unit = UnitOf(quantity);
    double z = 0;
    for (const SelectedSection& entry : chain) {
        if (!FindState(device, entry)) continue;
        const CLSection& section = *device.getSec(entry.section);
        // Counted from 1, with 0 for no such mode, hence mode - 1 below.
        const int mode = section.GetModeIndex(polarisation, modeNumber, 1);
        if (mode == 0)
            error.set("No modes with this polarisation/mode index in section \"%s\".\n", section.name.Chars());
        if (error || !CheckHasQuantity(section, quantity)) return false;
        ForEachZCell(device, entry, z, [&](int, const ZEltDscr& group, double start) {
            const double value = unit.factor * ModeValue(group, mode - 1, quantity);
            // Two points per cell draw a step: cells of 10 µm with values a and b give (0, a),
            // (10, a), (10, b), (20, b).
            AddPoint(data, start, value);
            AddPoint(data, start + group.dz, value);
        });
    }
    data.yTitle = unit.title;
    return true;
}

bool ComputeContactZData(const CLDevice& device, int contact, ContactZData& data) {
    data = {};
    if (contact < 1 || contact > std::ssize(device.contacts))
        CodeError("ComputeContactZData : no such contact", __FILE__, __LINE__);
    else if (!device.curState.valid)
        error.set("Could not plot Contact Z-profile, no device state available - please run simulation.\n");
    if (error) return false;

    // The number was checked against contacts, so the electrodes and their states must run
    // parallel to that list.
    const TWElectrode& electrode = device.electrodes[contact - 1];
    const TWElectrodeState& state = device.curState.electrodes[contact - 1];
    double z = 0;
    for (int cell = 0; cell < electrode.GetNumCells(); ++cell) {
        const double length = electrode.cells[cell].length;
        data.position.push_back(static_cast<float>(z + length / 2));
        data.voltage.push_back(static_cast<float>(state.GetCellVoltage(cell)));
        // The branch current stays a plain current, while the junction current is divided by the
        // cell's length: 0.002 A over 10 µm gives 0.2 mA/µm.
        data.contactCurrent.push_back(static_cast<float>(kToMilli * state.branchCurrent[cell]));
        data.junctionCurrent.push_back(static_cast<float>(kToMilli * state.GetJunctionCurrent(cell) / length));
        z += length;
    }
    return true;
}
