/*
 * Keeps a list of built profiles, keyed by the check sum of their inputs, so that a mode can reuse
 * one instead of building it again. The entries hold weak pointers and thus keep no profile alive;
 * dead ones are cleared out whenever a new one is shared.
 */
#include "wx/wglib/profiles/profilepool.h"

#include <vector>

#include "common/errors/kterror.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/profiles/wgvmprofile.h"

namespace {

struct SharedProfile {
    CheckSum inputs;
    std::weak_ptr<wgVMProfile> profile;
};

constinit std::vector<SharedProfile> availableProfiles;

}  // namespace

std::shared_ptr<wgVMProfile> wgVMPFind(const CheckSum& inputs, std::complex<double> beta) {
    for (const SharedProfile& entry : availableProfiles) {
        if (entry.inputs != inputs) continue;
        std::shared_ptr<wgVMProfile> profile = entry.profile.lock();
        // A profile that has died, is no longer built or has another propagation constant is
        // passed over, as a later entry with the same check sum may still fit.
        if (!profile || !profile->IsBuilt() || profile->getBeta() != beta) continue;
        if (WgSolverSettings.TracesEvaluations()) lprintf("using one in database\n");
        return profile;
    }
    return nullptr;
}

void wgVMPShare(const CheckSum& inputs, const std::shared_ptr<wgVMProfile>& profile) {
    std::erase_if(availableProfiles, [](const SharedProfile& entry) { return entry.profile.expired(); });
    availableProfiles.push_back({inputs, profile});
}
