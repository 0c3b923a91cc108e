#pragma once

#include <complex>
#include <vector>

#include "wx/tdtw/device/clsection.h"

/// What lies at one port of a joint.
struct CLPortRef {
    enum EndKind : int { kOpenEnd = 0, kSectionEnd = 1, kSourceEnd = 2 };

    /// Takes the modes of that port (from 1) of the section.
    void SetModePolarisations(const CLSection& section, int sectionPort);
    void CopyModePolarisations(const CLPortRef& other) { modePols = other.modePols; }
    bool SamePolarisations(const CLPortRef& other) const;
    /// 0 for TE-like modes only, 1 for TM-like ones only, 2 for both.
    int GetPolarisationKind() const;
    int CountTEModes() const;
    int GetNumModes() const { return static_cast<int>(modePols.size()); }

    int element = 0;  ///< the section or the optical source, from 1
    int port = 0;     ///< of that section, from 1
    EndKind endKind = kOpenEnd;
    std::vector<ModePolarisation> modePols;  ///< the TE-like ones first
    int numLHSPorts = 0;                     ///< of that section
};

/// Scatters, without delay, the light that leaves the sections and sources at its ports. Its modes count from 1, port
/// by port.
class CLJoint : public CLElement {
public:
    /// Sizes the matrix and both vectors, all 0.
    void Alloc(int numModes);
    /// The amplitude that leaves in mode `out` for a unit amplitude in mode `in`.
    std::complex<double>& S(int out, int in) { return smat[(out - 1) * inVec.size() + in - 1]; }
    std::complex<double> S(int out, int in) const { return smat[(out - 1) * inVec.size() + in - 1]; }

    int GetNumModes() const;
    /// The joint's number of a mode of a port; both count from 1.
    int GetModeIndex(int port, int mode) const;
    /// As CLSection::GetModeIndex.
    int GetPortModeIndex(int polarisation, int number, int port) const;
    /// Null when no port lies on the section; with an error when two do.
    const CLPortRef* FindSectionPort(int section) const;
    /// Whether it has two ports and passes every mode unchanged between them.
    bool IsLink() const;

    std::vector<CLPortRef> ports;
    std::vector<std::complex<double>> smat;    ///< row by row
    std::vector<std::complex<double>> inVec;   ///< what arrived in the last step, from 0
    std::vector<std::complex<double>> outVec;  ///< what left
    /// A facet between two waveguide sections, whose matrix the preparation makes from their effective indices.
    bool naturalReflection = false;
};
