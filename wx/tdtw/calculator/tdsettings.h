#pragma once

#include "common/text/ktstring.h"
#include "wx/tdtw/instruments/instrument.h"
#include "wx/tdtw/signals/optosignal.h"

class CLDevice;
class TextBlock;

/// The settings of the small-signal analysis.
struct SSist {
    bool operator==(const SSist&) const = default;

    void SetDefaults() { *this = {}; }
    bool Read(TextBlock& block);
    void Write(TextBlock& block, const char* name) const;

    KTString iniStateName;
    double fStart = 10;   ///< MHz
    double fEnd = 10000;  ///< MHz
    int nfStep = 100;
    int logarithmicStep = 1;
    int modulatedSignal = 1;  ///< among the drive signals, from 1
    int nsponMode = 0;        ///< 0 consistent, 1 vjunc, 2 mater
    double fdFac = 1;
    double settleTime = 2;
    double settleTol = 0.001;
};

enum InitialStateType : int { kFromTransparency = 0, kFromStateFile = 1 };

/// What the user sets for a run, under the names that scripts use.
struct TDSettings {
    TDSettings();
    bool operator==(const TDSettings&) const = default;

    double totaltime = 1;     ///< ns
    double graphstep = 0.01;  ///< ns between two readings of the instruments; 0 or less for every step
    double zstep = 10;        ///< um, the length of a cell of the reference section
    /// The name of that section, or its position among the circuit's sections.
    KTString zstepsectionname;
    double lambdacentre;  ///< um
    int randseed = 0;     ///< 0: other noise in each run
    int enoptonoise = 1;
    int enelecnoise = 1;
    int ennenoise = 1;
    int inistatetype = kFromTransparency;
    double nxtransparency = 0.1;  ///< the first carrier density, as a multiple of transparency
    KTString inistatefile;
    int carrieraccelfactor = 0;  ///< an index: see GetCarrierAccelFactor
    int attemptMergeActLayers = 0;
    int rellambda = 0;
    SSist smallSignal;
};

/// The settings of a circuit's runs, with the signals that drive it and the instruments that watch it.
class TDist : public TDSettings {
public:
    /// Also forgets the device and the signals.
    void SetDefaults();
    /// A bad line is reported as a warning; the others are still read.
    bool Read(TextBlock& block);
    void Write(TextBlock& block, const char* name) const;

    /// Checks the settings and prepares all signals. Failures are in `error`.
    void Validate(RunRandom& runRandom);
    /// 1, 2, 4, 10 or 20.
    double GetCarrierAccelFactor() const;
    /// The position in `signals` (from 1) of the one that drives this engine contact; 0 for none.
    int FindSignalByNode(int driveNode) const;

    // The circuit fills these.
    RunList<TDsignal> signals;
    RunList<OptoSignal> optoSignals;
    RunList<Instrument> instruments;

    // The calculator sets these for each run.
    CLDevice* device = nullptr;
    int refSectionIndex = 0;  ///< the engine section that defines the z-step, from 1
};
