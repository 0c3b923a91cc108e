#pragma once

#include <array>

#include "structure/fdtd/ktscannerparameters.h"

/// The settings of a frequency-domain calculation of a structure. Lengths are in um.
class ktFDParameters : public ktParameterSet {
    KT_DECLARE_CLASS(ktFDParameters)
public:
    struct Side {
        int boundaryCondition = 1;  ///< 1 electric, 2 magnetic
        ktParameter<double> pmlThickness = 1.0;
    };

    ktFDParameters();

    const char* GetTypeName() const override { return "FD parameters"; }
    int GetVersionMinor() const override { return 4; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    int discretisation = 1;  ///< 1 optimised, 2 regular
    ktParameter<double> resolution = 0.05;
    ktParameter<double> priority = 0.98;  ///< from 0 for uniform triangles to 1 for large angles
    ktParameter<double> wavelength = 1.55;
    std::array<Side, 4> sides;  ///< left, right, bottom, top
    ktScannerParameters scanner;

private:
    bool ReadMesh(TextBlock& in);
    bool ReadBoundaryConditions(TextBlock& in);
};
