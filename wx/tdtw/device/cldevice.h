#pragma once

#include <complex>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "wx/tdtw/calculator/portplace.h"
#include "wx/tdtw/device/clcontact.h"
#include "wx/tdtw/device/cljoint.h"
#include "wx/tdtw/states/cells.h"
#include "wx/tdtw/states/devicestate.h"

class IntWGList;
class Mater;
class TDCalculator;
class TdtwLorentzModelDBase;
class TimeStep;
class ktProjectNode;

/// What a run works on. The launcher makes it from the circuit; PrepareRun cuts it into cells and gives it its state.
/// Functions count sections, joints and contacts from 1.
class CLDevice {
public:
    /// FindIZ packs section + kStepFactor * step.
    static constexpr int kStepFactor = 32768;

    CLDevice();
    ~CLDevice();
    CLDevice(const CLDevice&) = delete;
    CLDevice& operator=(const CLDevice&) = delete;

    int GetNumSections() const { return static_cast<int>(sections.size()); }
    // An index that does not exist is an internal fault and gives null.
    CLSection* getSec(int index) const;
    CLJoint* getJoin(int index);
    const CLJoint* getJoin(int index) const { return const_cast<CLDevice*>(this)->getJoin(index); }
    /// The sections first, then the joints.
    CLElement* getElement(int index);
    /// The port of `section` in the one joint between the two. Null, with an error, when there is none or several.
    const CLPortRef* FindJointBetween(int section, int otherSection) const;

    /// Of all sections together, and of the widest and highest waveguide; um.
    double GetLength() const;
    double GetWidth() const;
    double GetHeight() const;

    // False with the reasons in `error`.
    bool Prepare();
    /// Solves the waveguides at the wavelength (um) and picks each section's modes.
    bool SelectModes(double lambda);
    bool Validate();
    /// A copy that stays as it is when the material's file is edited before the run has ended.
    const Mater& Keep(const Mater& material);

    // Reading the state of a prepared run.

    /// One amplitude (root of W) for each mode of the port; empty when there is no such port. The span stays valid,
    /// and follows the run, for as long as the device lives.
    std::span<const std::complex<double>> GetPortField(const PortPlace& place, FieldDirection direction) const;
    /// The z-step, from 1, at a position in um or as a fraction of the length; 0 when there is none.
    int FindStep(int section, double position, bool positionIsFraction) const;
    /// The same packed with the section; 0 without a state or such a section.
    int FindIZ(int section, double position, bool positionIsFraction) const;
    /// A z-step (from 1) of an active section; nothing for any other.
    std::optional<ZElt> GetZElt(int section, int step) const;
    std::optional<ZElt> GetZEltStateAt(int section, double zFraction) const;

    KTString name;
    std::vector<std::unique_ptr<CLSection>> sections;
    std::vector<CLJoint> joints;
    std::vector<CLContact> contacts;
    std::vector<CLWire> wires;

    // Of the circuit's node; none is owned.
    ktProjectNode* node = nullptr;
    TDCalculator* tdCalculator = nullptr;
    IntWGList* intWGCache = nullptr;
    TdtwLorentzModelDBase* gainModels = nullptr;

    bool prepared = false;  ///< the answer of the last Prepare

    // Filled by PrepareRun.
    std::vector<SectionStateDscr> stateDscrs;  ///< one for each section
    std::vector<TWElectrode> electrodes;       ///< one for each contact
    DeviceState curState;
    std::unique_ptr<TimeStep> timeStep;

private:
    std::map<const Mater*, std::unique_ptr<Mater>> materials_;  ///< by what they are copies of
};
