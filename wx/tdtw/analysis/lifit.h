#pragma once

#include <span>
#include <vector>

#include "common/text/ktstring.h"
#include "wx/tdtw/instruments/instrument.h"

/// The power [mW] at a current [mA]: none below the threshold, a smooth turn-on over `width`, then a line with the
/// slope `efficiency` that bends down by `saturation`.
double LIModel(double current, double threshold, double width, double efficiency, double saturation);

/// Fits LIModel to what two instruments recorded while the current of a laser was swept.
class LIFit : public KTObject {
public:
    enum class Status { none = 0, converged = 1, singularConvergence = 2, falseConvergence = 3, overrun = 4 };

    /// The list must outlive its use.
    void SetInstrumentList(const RunList<Instrument>& instruments);
    /// Drops the points and the status.
    void Reset();
    /// Chooses the so-manyth (from 1) drive current and outgoing facet power of the list; -1 leaves a choice as it is.
    void ChooseDefaultInstruments(int currentOrdinal, int powerOrdinal);

    /// Takes the readings between imin and imax as the points to fit. Failures are in `error`.
    void CollectData();
    /// Takes these in rising order of current, averaged in groups down to about `npointsfit`.
    void PrepareData(std::span<const float> currents, std::span<const float> powers);
    /// One that does not converge keeps its last parameters; the status tells.
    void Fit();

    double FitPower(double current) const { return LIModel(current, ith, idelay, dqe, epsSat); }
    Status GetStatus() const { return status_; }
    const char* GetStatusText() const;
    std::span<const double> GetCurrents() const { return currents_; }
    std::span<const double> GetPowers() const { return powers_; }

    int currinstidx = -1;  ///< positions in the list of instruments, from 1
    int powrinstidx = -1;
    KTString imin, imax;  ///< mA; blank for no limit
    int npointsfit = 200;
    int maxiter = 0;  ///< evaluations of the model; new points set it back

    double ith = 0;     ///< mA
    double idelay = 0;  ///< mA
    double dqe = 0;     ///< W/A
    double epsSat = 0;  ///< mW/mA^2
    double rmsErr = 0;  ///< mW

protected:
    void OnPublish() override;

private:
    void GuessParameters();

    const RunList<Instrument>* instruments_ = nullptr;
    std::vector<double> currents_;
    std::vector<double> powers_;
    Status status_ = Status::none;
    KTString publishedStatus_;
    double fitpowerval_ = 0;
};
