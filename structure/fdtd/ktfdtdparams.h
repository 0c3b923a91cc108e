#pragma once

#include <array>

#include "structure/fdtd/ktfdtdmaterials.h"
#include "structure/fdtd/ktscannerparameters.h"

/// The settings of the carrier solver of an FDTD calculation.
class ktActiveFdtdParameters : public ktParameterSet {
    KT_DECLARE_CLASS(ktActiveFdtdParameters)
public:
    /// The type of its block inside the FDTD parameters.
    static constexpr char kBlockType[] = "ktActiveFDTDParameters";

    ktActiveFdtdParameters();

    const char* GetTypeName() const override { return "Active FDTD parameters"; }
    int GetVersionMinor() const override { return 2; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> carrierAccelFactor = 1.0;
    ktParameter<int> carrierSpatialResolution = 1;  ///< grid cells
    ktParameter<double> initialCarrierDensity = 1e-20;
};

/// The settings of a finite-difference time-domain calculation of a structure. The constructor describes each.
class ktFDTDParameters : public ktParameterSet {
    KT_DECLARE_CLASS(ktFDTDParameters)
public:
    enum BoundaryCondition : int { kElectric = 1, kMagnetic = 2, kPeriodic = 3 };
    static constexpr double kDefaultDuration = 4096;

    /// Its thickness and condition count, and are saved, only while it is overridden.
    struct Side {
        bool overridden = false;
        ktParameter<int> pmlThickness = 8;
        int boundaryCondition = kElectric;
    };

    ktFDTDParameters();

    const char* GetTypeName() const override { return "FDTD parameters"; }
    /// Where one side alone was made periodic, the opposite one becomes so too, and the user is told.
    void PairPeriodicSides();
    KTString GetChildPath(const ktAppObject& child) const override;
    int GetVersionMinor() const override { return 17; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    int numDimensions = 2;
    int durationSpec = 1;
    ktParameter<double> duration = kDefaultDuration;
    ktParameter<double> centralWavelength;
    int gridType = 1;
    ktParameter<double> gridSpacing = 0.05;

    ktParameter<int> pmlThickness = 8;
    int pmlStructure = 1;
    ktParameter<double> pmlFactor = 1.0, pmlExponent = 2.0;
    int boundaryCondition = kElectric;
    std::array<Side, 6> sides;  ///< -x, +x, -y, +y, -z, +z

    ktParameter<double> minWavelength, maxWavelength;
    ktParameter<double> mixingTolerance = 10.0, epsilonTolerance = 10.0;
    ktParameter<double> gradingRixTolerance = 0.05, gradingAlphaTolerance = 10000.0;
    ktParameter<double> gradingPermeabilityTolerance = 0.05, gradingParamTolerance = 0.01;
    ktFDTDMaterialParamsDatabase database;

    ktParameter<double> sensorMinWavelength;
    ktParameter<int> sensorTimeUndersample = 4;
    bool sensorIntegrateFlux = false;
    ktParameter<double> sensorSpectrumRange = 100.0, sensorSpectrumStepsFac = 2.0;
    int fourierSpec = 1;
    ktParameter<double> fourierStart = 1.0, fourierLength;
    int fourierWindow = 1;

    ktScannerParameters scanner;
    ktActiveFdtdParameters active;

private:
    void DeclareGrid();
    void DeclareBoundaries();
    void DeclareMaterials();
    void DeclareSensors();

    bool WriteSides(FBuff& out) const;
    bool WriteActiveBlock(FBuff& out);

    bool ReadDuration(TextBlock& in);
    bool ReadGrid(TextBlock& in);
    bool ReadPml(TextBlock& in);
    bool ReadBoundaries(TextBlock& in);
    bool ReadSide(TextBlock& in, std::size_t i);
    bool ReadMaterials(TextBlock& in);
    bool ReadSensors(TextBlock& in);
    bool ReadFourier(TextBlock& in);
    bool ReadLastBlocks(TextBlock& in);
};
