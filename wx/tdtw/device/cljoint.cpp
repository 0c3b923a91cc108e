#include "wx/tdtw/device/cljoint.h"

#include <algorithm>

#include "common/errors/kterror.h"

void CLPortRef::SetModePolarisations(const CLSection& section, int sectionPort) {
    modePols.assign(std::max(0, section.GetPortTEModes(sectionPort)), kTELike);
    modePols.resize(std::max(0, section.GetPortModes(sectionPort)), kTMLike);
}

bool CLPortRef::SamePolarisations(const CLPortRef& other) const {
    return modePols == other.modePols;
}

int CLPortRef::GetPolarisationKind() const {
    const int te = CountTEModes();
    return te == GetNumModes() ? 0 : te == 0 ? 1 : 2;
}

int CLPortRef::CountTEModes() const {
    return static_cast<int>(std::ranges::count(modePols, kTELike));
}

void CLJoint::Alloc(int numModes) {
    smat.assign(static_cast<std::size_t>(numModes) * numModes, 0);
    inVec.assign(numModes, 0);
    outVec.assign(numModes, 0);
}

int CLJoint::GetNumModes() const {
    return GetModeIndex(static_cast<int>(ports.size()) + 1, 0);
}

int CLJoint::GetModeIndex(int port, int mode) const {
    for (int earlier = 0; earlier < port - 1; ++earlier) mode += ports.at(earlier).GetNumModes();
    return mode;
}

int CLJoint::GetPortModeIndex(int polarisation, int number, int port) const {
    if (port < 1 || port > std::ssize(ports)) {
        CodeError("CLJoint::GetPortModeIndex: no such port", __FILE__, __LINE__);
        return 0;
    }
    return ModeIndexAtPort(polarisation, number, ports[port - 1].CountTEModes(), ports[port - 1].GetNumModes());
}

const CLPortRef* CLJoint::FindSectionPort(int section) const {
    const CLPortRef* found = nullptr;
    for (const CLPortRef& port : ports) {
        if (port.endKind != CLPortRef::kSectionEnd || port.element != section) continue;
        if (found) {
            error.set("Ambiguous connection in selected sections.\n");
            return nullptr;
        }
        found = &port;
    }
    return found;
}

bool CLJoint::IsLink() const {
    if (ports.size() != 2 || ports[0].GetNumModes() != ports[1].GetNumModes()) return false;
    const int modes = ports[0].GetNumModes();
    for (int out = 1; out <= 2 * modes; ++out)
        for (int in = 1; in <= 2 * modes; ++in)
            if (S(out, in) != (std::abs(out - in) == modes ? 1.0 : 0.0)) return false;
    return true;
}
