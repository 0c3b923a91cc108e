#pragma once

#include <complex>
#include <functional>
#include <memory>
#include <vector>

#include "common/containers/list.h"
#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"
#include "wx/tdtw/calculator/portplace.h"
#include "wx/tdtw/signals/runrandom.h"
#include "wx/tdtw/signals/signalplayer.h"

class CLDevice;
class LIFit;
class SSAnalyser;
class TDSpectrumAnalyser;
class TDist;

enum class RunStatus : int {
    none = 0,
    prepared = 1,  ///< running, or paused with steps left
    finished = 2,
};

enum class PolarisationKind : int { te = 0, tm = 1, both = 2 };

/// A port whose field a run records at every step.
class CLMonitorRef : public KTObject {
public:
    PolarisationKind GetPolarisationKind() const;

    KTString name;
    PortPlace place;
    FieldDirection direction = kLeavingField;
    int numModes = 0;
    int numTEModes = 0;  ///< these come first
    /// [mode, from 0][step], in the root of W. Empty until a run is prepared.
    std::vector<std::vector<std::complex<double>>> fields;

protected:
    void OnPublish() override;
};

/// What an optical source sends in the present step.
struct SourceValue {
    double power = 0;                        ///< W
    double wavelengthOffset = 0;             ///< nm
    std::complex<double> amplitude;          ///< root of W
    std::complex<double> previousAmplitude;  ///< in the step before
};

enum class MonitorFormat : int { realAndImaginary = 1, magnitudeAndPhase = 2 };

/// The record of one run: where it stands, what drives it now, the fields at its monitors, and their analysers.
class TDRunData : public KTObject {
    KT_DECLARE_CLASS(TDRunData)

public:
    static constexpr int kMaxSteps = 100'000'000;

    TDRunData();
    TDRunData(const TDRunData&) = delete;
    TDRunData& operator=(const TDRunData&) = delete;
    ~TDRunData() override;

    void ClearStatus();
    /// Frees all results. The monitors stay listed.
    void Reset();

    // Preparing a run, in this order.

    /// With 0, by a clock that differs between any two runs.
    void SeedRandom(int randseed);
    /// Sets dt, numSteps, graphPoints, lambda0 and k0. False, with `error`, for no or too many steps.
    bool SetTimeAxis(const TDist& settings, double timeStep);
    /// The bytes that time axis, monitors and instruments will take.
    double GetMemorySize(const TDist& settings) const;
    /// Makes room for numSteps steps.
    void AllocRunArrays(const TDist& settings);
    /// With the first state in place: prepares the instruments, takes their reading at t = 0 and sets the status.
    void StartInstruments(const CLDevice& device, const TDist& settings);

    // Within a step. A value that is no number is not recorded, but sets `error`.

    /// Sets t, notes it as the time of the step, and evaluates drives and sources. Also called for step 0.
    void RecordTime(int step, const TDist& settings, double time);
    void SampleMonitors(const CLDevice& device, int step);
    /// Lets each instrument follow the step, and takes a reading of all when one is due.
    void UpdateInstruments(const CLDevice& device, const TDist& settings);

    /// Monitor and mode count from 1. Failures are in `error`.
    void WriteMonitorRecord(int monitor, int mode, MonitorFormat format, const char* fileName) const;

    LIFit& GetLIFit() const { return *liFit_; }
    SSAnalyser& GetSSAnalyser() const { return *ssAnalyser_; }
    TDSpectrumAnalyser& GetSpectrumAnalyser() const { return *spectrumAnalyser_; }

    RunStatus status = RunStatus::none;
    bool pauseRequested = false;  ///< the loop clears it when it pauses
    /// Called once per step, after the monitors are sampled; may be empty.
    std::function<void()> progressCallback;

    double t = 0;        ///< ns
    double dt = 0;       ///< ns
    double lambda0 = 0;  ///< um
    double k0 = 0;       ///< 1/um
    int numSteps = 0;
    int currentStep = 0;  ///< the next one to compute, from 1
    int doneStep = 0;

    int graphPoints = 0;       ///< the last column that instruments have room for
    int graphRecords = 0;      ///< the column of their next reading
    double lastGraphTime = 0;  ///< ns

    std::vector<double> tt;                  ///< [step], ns
    std::vector<double> driveValues;         ///< V or mA, in the order of the settings' signals, from 0
    std::vector<SourceValue> sourceValues;   ///< in the order of the settings' optical signals, from 0
    std::vector<SignalPlayer> drivePlayers;  ///< the same signals, to be played again by an analyser
    List<CLMonitorRef> monitors;             ///< filled by the launcher, with their numbers of modes
    RunRandom random;                        ///< for the noise, and for bit patterns without a seed

protected:
    void OnPublish() override;

private:
    void TakeReadings(const CLDevice& device, const TDist& settings);

    double graphStep_ = 0;  ///< as it was when the instruments made their room
    std::unique_ptr<LIFit> liFit_;
    std::unique_ptr<SSAnalyser> ssAnalyser_;
    std::unique_ptr<TDSpectrumAnalyser> spectrumAnalyser_;
};
