#include "wx/tdtw/steps/jointstep.h"

#include <algorithm>

#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/calculator/tdsettings.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/device/refuse.h"

namespace {

// Lossless matrices that were stored with nine decimals gain up to 4e-9.
constexpr double kRelativeGainTolerance = 1e-8;
constexpr double kGainTolerance = 1e-10;  // W

double Power(const std::vector<std::complex<double>>& amplitudes) {
    double power = 0;
    for (const auto& amplitude : amplitudes) power += std::norm(amplitude);
    return power;
}

/// False as well for what is no number.
bool IsPassive(const CLJoint& joint) {
    const double in = Power(joint.inVec), out = Power(joint.outVec);
    return out - in <= kRelativeGainTolerance * (out + in) + kGainTolerance;
}

}  // namespace

JointStep::JointStep(CLDevice& device, const TDist& settings, const TDRunData& run) {
    for (CLJoint& joint : device.joints) {
        if (error || !Connect(joint, device, settings, run)) return;
        AddMatrix(joint);
    }
}

bool JointStep::Connect(CLJoint& joint, CLDevice& device, const TDist& settings, const TDRunData& run) {
    const auto refuseModes = [&] {
        return TD_REFUSE("unexpected number of modes in a section attached to joint \"%s\"", joint.name.Chars());
    };
    if (std::ssize(joint.inVec) != joint.GetNumModes()) return refuseModes();
    std::ranges::fill(joint.inVec, 0);
    std::ranges::fill(joint.outVec, 0);

    int first = 0;
    for (const CLPortRef& port : joint.ports) {
        if (port.endKind == CLPortRef::kSectionEnd) {
            if (!device.getSec(port.element)) return false;
            PortFields& fields = device.curState.sections[port.element - 1].ports;
            if (port.port < 1 || port.port > fields.GetNumPorts() ||
                fields.GetNumModes(port.port) != port.GetNumModes())
                return refuseModes();
            for (int m = 0; m < port.GetNumModes(); ++m) {
                const int channel = fields.GetOffset(port.port) + m;
                arrivals_.push_back({&fields.leaving[channel], &joint.inVec[first + m]});
                departures_.push_back({&joint.outVec[first + m], &fields.entering[channel]});
            }
        } else if (port.endKind == CLPortRef::kSourceEnd) {
            const OptoSignal* source = settings.optoSignals[port.element];
            if (!source || source->modeIndex < 1 || source->modeIndex > port.GetNumModes()) {
                CodeError("::PropagateJoints : wrong ID of OptoSignal", __FILE__, __LINE__);
                return false;
            }
            arrivals_.push_back(
                {&run.sourceValues[port.element - 1].amplitude, &joint.inVec[first + source->modeIndex - 1]});
        }
        first += port.GetNumModes();
    }
    return true;
}

void JointStep::AddMatrix(CLJoint& joint) {
    const bool isLink = joint.IsLink();
    if (!isLink) mixing_.push_back(&joint);

    const int modes = joint.GetNumModes();
    for (int out = 0; out < modes; ++out) {
        for (int in = 0; in < modes; ++in) {
            const Amplitude factor = joint.S(out + 1, in + 1);
            if (factor == 0.0) continue;
            if (isLink)
                links_.push_back({&joint.inVec[in], &joint.outVec[out]});
            else
                terms_.push_back({factor, &joint.inVec[in], &joint.outVec[out]});
        }
    }
}

void JointStep::Advance() {
    for (const auto& [from, to] : arrivals_) *to = *from;

    for (const auto& [from, to] : links_) *to = *from;
    for (CLJoint* joint : mixing_) std::ranges::fill(joint->outVec, 0);
    for (const auto& [factor, in, out] : terms_) *out += factor * *in;
    for (const CLJoint* joint : mixing_)
        if (!IsPassive(*joint))
            return error.set("Power gain at joint \"%s\" - check joint coefs\n", joint->name.Chars());

    for (const auto& [from, to] : departures_) *to = *from;
}
