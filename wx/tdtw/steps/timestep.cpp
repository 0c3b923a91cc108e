#include "wx/tdtw/steps/timestep.h"

#include <algorithm>

#include "common/errors/kterror.h"
#include "common/numbers/constants.h"
#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/calculator/tdsettings.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/device/clwgsection.h"
#include "wx/tdtw/steps/photocurrent.h"

namespace {

StepConstants MakeConstants(const TDist& settings, TDRunData& run) {
    return {.dt = run.dt,
            .seconds = run.dt * 1e-9,
            .lambda0 = run.lambda0,
            .k0 = run.k0,
            .photonEnergy = physics::kElementaryCharge * physics::kPhotonEvUm / run.lambda0,
            .acceleration = settings.GetCarrierAccelFactor(),
            .opticalNoise = settings.enoptonoise != 0,
            .injectionNoise = settings.enelecnoise != 0,
            .recombinationNoise = settings.ennenoise != 0,
            .random = &run.random};
}

}  // namespace

TimeStep::TimeStep(CLDevice& device, const TDist& settings, TDRunData& run, std::vector<SectionGrating> gratings)
    : device_(device),
      constants_(MakeConstants(settings, run)),
      electrical_(device, settings, run),
      thermal_(device, constants_),
      carriers_(device, constants_),
      joints_(device, settings, run) {
    for (std::size_t i = 0; i < device.sections.size() && !error; ++i) {
        SectionState& state = device.curState.sections[i];
        if (device.stateDscrs[i].IsActive()) active_.push_back(&state);
        optics_.push_back(
            MakeSectionOptics({*device.sections[i], device.stateDscrs[i], state, constants_}, std::move(gratings[i])));
    }
}

void TimeStep::Advance() {
    for (SectionState* section : active_) section->GetWG()->Rotate();
    carriers_.OfferPhotocurrents();
    electrical_.Advance();
    thermal_.Advance();
    carriers_.Advance();
    OpticalStep();
    PropagateJoints();
}

void TimeStep::OpticalStep() {
    if (error) return;
    for (std::size_t i = 0; i < optics_.size(); ++i) {
        optics_[i]->Advance();
        if (error) return ExplainByVoltage(i);
    }
}

/// What a modulator does to light follows its contact, which may swing or be lifted far beyond its drive.
void TimeStep::ExplainByVoltage(std::size_t section) const {
    const SectionStateDscr& dscr = device_.stateDscrs[section];
    if (dscr.kind != kEAModulatorSection && dscr.kind != kSimpleModulatorSection) return;
    const auto [least, most] = std::ranges::minmax(device_.curState.sections[section].GetWG()->cells.voltage);
    const bool isSimple = dscr.kind == kSimpleModulatorSection;
    const bool takesLight = !isSimple || dscr.zEltDscrs.front().crossSection->smModel.enablePhotoCurrent;
    const bool canBeLifted = takesLight && most * physics::kElementaryCharge <= constants_.photonEnergy;
    if (canBeLifted && most > -least) return ExplainLift(most);
    if (least == most && (isSimple || most == 0)) return;  // no line; or the fault is in its model
    error.set(
        "\nIts contact is at %.2f to %.2f V. A line begins at 0 V, and swings to up to twice a sudden change:\n"
        "let its tables or functions reach that far, let the drive begin at 0 V and give it a rise time,\n"
        "or match driveR or termR to the line.\n",
        least, most);
}

void TimeStep::PropagateJoints() {
    if (error) return;
    joints_.Advance();
    // The heat balance and the gain filters look back at an active section's ends as well.
    for (SectionState* section : active_) AdmitLight(section->ports, section->GetWG()->arms.front());
}
