#include "wx/tdtw/steps/thermalstep.h"

#include <algorithm>

#include "wx/tdtw/device/clwgsection.h"
#include "wx/tdtw/steps/contactplace.h"

namespace {

/// In W: what entered the z-cell in the last step, less what left it.
double LightKept(const WGSectionState& section, int z) {
    const Waves& waves = section.before;
    double power = 0;
    for (int m = 0; m < section.nModes; ++m) {
        power += std::norm(waves.forward[z][m]) - std::norm(waves.forward[z + 1][m]);
        power += std::norm(waves.backward[z + 1][m]) - std::norm(waves.backward[z][m]);
    }
    return power;
}

}  // namespace

ThermalStep::ThermalStep(CLDevice& device, const StepConstants& constants) {
    const std::vector<ContactPlace> places = FindContactPlaces(device);
    for (std::size_t i = 0; i < places.size(); ++i) {
        if (!places[i].electrode) continue;
        WGSectionState* section = device.curState.sections[i].GetWG();
        int z = 0;
        for (const ZEltDscr& group : device.stateDscrs[i].zEltDscrs) {
            const XSection& crossSection = *group.crossSection;
            const double R = crossSection.thermModel.Rtherm, C = crossSection.thermModel.Ctherm;
            if (R > 0) {
                // A cell that settles within less than a step must not overshoot.
                stretches_.push_back({section, places[i].state, z, group.numSteps, places[i].firstCell + z,
                                      crossSection.Tsub, R / group.dz, std::min(1.0, constants.dt / (R * C))});
            } else {
                std::fill_n(section->temperature.begin() + z, group.numSteps, crossSection.Tsub);
            }
            z += group.numSteps;
        }
    }
}

void ThermalStep::Advance() {
    for (const Stretch& stretch : stretches_) {
        for (int i = 0; i < stretch.numSteps; ++i) {
            const int z = stretch.firstStep + i, cell = stretch.firstElectrodeCell + i;
            const double heat = stretch.contact->GetCellVoltage(cell) * stretch.contact->shuntCurrent[cell] +
                                LightKept(*stretch.section, z);
            double& T = stretch.section->temperature[z];
            T += stretch.approach * (stretch.Tsub + heat * stretch.kelvinPerWatt - T);
        }
    }
}
