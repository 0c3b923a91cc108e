#include "wx/tdtw/device/clsection.h"

int ModeIndexAtPort(int polarisation, int number, int numTEModes, int numModes) {
    if (number < 1) return 0;
    if (polarisation == kTELike) return number <= numTEModes ? number : 0;
    return polarisation == kTMLike && number <= numModes - numTEModes ? numTEModes + number : 0;
}

int CLSection::GetModeIndex(int polarisation, int number, int port) const {
    return ModeIndexAtPort(polarisation, number, GetPortTEModes(port), GetPortModes(port));
}
