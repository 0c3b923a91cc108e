#pragma once

#include <map>
#include <memory>
#include <set>

class CLDevice;
class CLJoint;
class Instrument;
class PortInstrument;
class TDRunData;
class TDist;
class VqBBRef;
class VqContact;
class VqDevice;
class VqJoin;
class VqMonitor;
class VqOptoSource;
class VqPort;
class VqSection;
struct CLPortRef;

/// Turns a circuit, with the circuits inside its building blocks, into the device that a run works on. It tells the
/// circuit's elements, contacts, signals and instruments their numbers in that device. One launcher builds one device.
class TDTWEngineLauncher {
public:
    /// Also lists the monitors of `run`. Null, with the reason in `error`, for a circuit that cannot be run.
    std::unique_ptr<CLDevice> Build(VqDevice& circuit, TDist& settings, TDRunData& run);

private:
    struct Source {
        VqOptoSource* object;
        int number;  ///< among the run's optical signals, from 1
    };

    // The stages, each of which needs the numbers of those before. False with the reason in `error`.
    bool CreateSections(const VqDevice& circuit);
    bool PrepareSignals(const TDist& settings);
    bool CreateWires(const VqDevice& circuit);
    bool CreateJoints(const VqDevice& circuit);
    bool PrepareRunData(const VqDevice& circuit, TDRunData& run);
    bool PrepareTDist(const TDist& settings);

    bool CreateSection(VqSection& section);
    bool CreateSectionsOf(VqBBRef& block);
    bool CreateCLContact(VqContact& contact, int sectionNumber);

    bool CreateCLJoint(VqJoin& join);
    bool ConnectLinkedPorts(const VqJoin& join, CLJoint& joint) const;
    bool ConnectOpenPorts(const VqJoin& join, CLJoint& joint) const;
    bool CreateSectionJoint(const VqPort& port);
    CLPortRef SectionEnd(const VqPort& port) const;
    bool ConnectSource(const VqPort& port, CLPortRef& end) const;

    bool PlaceInstrument(Instrument& instrument) const;
    bool PlaceAtPort(PortInstrument& instrument, const VqMonitor& monitor) const;

    CLDevice* device_ = nullptr;
    /// By the port of the section or join that they feed.
    std::map<const VqPort*, Source> sources_;
    std::set<const VqPort*> linkedPorts_;
    std::map<const VqMonitor*, int> monitorPositions_;
};

/// Shows the couplings that the preparation has computed from the waveguides in the circuit's sections. That is no
/// change of the circuit.
void CopyBackCouplingParms(CLDevice& device, const VqDevice& circuit);
