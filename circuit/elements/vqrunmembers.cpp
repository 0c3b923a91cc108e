/*
 * Adds the instruments of a list to one group, in list order.
 */
#include "circuit/elements/vqrunmembers.h"

#include "wx/tdtw/instruments/instrumentlist.h"

void VqRunMembers::Add(VqInstrumentGroup group, const InstrumentList& list) {
    for (const auto& instrument : list) Add(group, *instrument);
}
