#pragma once

#include <vector>

#include "wx/tdtw/device/cldevice.h"

/// Where a section lies under the first contact that spans it.
struct ContactPlace {
    const TWElectrode* electrode = nullptr;  ///< null for a section without a contact
    TWElectrodeState* state = nullptr;
    int firstCell = 0;  ///< the electrode's cell over the section's first z-cell
};

/// One for each section.
inline std::vector<ContactPlace> FindContactPlaces(CLDevice& device) {
    std::vector<ContactPlace> places(device.sections.size());
    for (std::size_t c = 0; c < device.contacts.size(); ++c) {
        int cell = 0;
        for (int i = device.contacts[c].firstSec - 1; i < device.contacts[c].lastSec; ++i) {
            if (!places[i].electrode) places[i] = {&device.electrodes[c], &device.curState.electrodes[c], cell};
            cell += device.stateDscrs[i].GetNumSteps();
        }
    }
    return places;
}
