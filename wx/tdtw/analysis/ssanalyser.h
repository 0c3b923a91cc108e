#pragma once

#include <vector>

#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"

class TDRunData;
struct SSist;

/// Holds the results of a small-signal analysis. The program makes none: "run" only checks the settings. A modulation
/// response comes from a run with an impulse, and the noise spectra of TDSpectrumAnalyser.
class SSAnalyser : public KTObject {
public:
    /// Both must outlive their use.
    void SetRun(const SSist& settings, const TDRunData& run);
    void Reset();
    void Run();

    std::vector<double> frequencies;  ///< Hz
    std::vector<double> amResponse;   ///< W/A at each of them
    KTString message;
    double fmresponse = 0;
    double amlresponse = 0;
    double amrresponse = 0;
    double linewidth = 0;
    double settlefreq = 0;

protected:
    void OnPublish() override;

private:
    const SSist* settings_ = nullptr;
    const TDRunData* run_ = nullptr;
};
