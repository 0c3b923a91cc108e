#pragma once

#include <limits>
#include <memory>
#include <vector>

#include "common/parameters/ktparameter.h"
#include "wx/tdtw/signals/runmember.h"
#include "wx/tdtw/signals/signalplayer.h"

class KTCommandArgList;
class RunRandom;
class TDsignalElt;
class TextBlock;

/// What a signal drives: volts, mA, mW, or nm away from the centre wavelength.
enum SourceType : int { kVoltageSource = 0, kCurrentSource = 1, kPowerSource = 2, kWavelengthSource = 3 };

/// A time profile: elements laid end to end, repeated for as long as the run lasts, behind a first-order filter.
class TDsignal : public RunMember {
    KT_DECLARE_CLASS(TDsignal)

public:
    explicit TDsignal(SourceType type = kVoltageSource);
    TDsignal(const TDsignal& other);
    TDsignal& operator=(const TDsignal&) = delete;
    ~TDsignal() override;

    /// The owner stays. Without one it takes present values, not expressions.
    TDsignal& CopyFrom(const TDsignal& other);
    std::unique_ptr<KTObject> Clone() const override;
    bool EqualsTo(const KTObject& other) const override;
    bool Read(TextBlock& block);
    void Write(TextBlock& block) const;

    int GetNumElements() const { return static_cast<int>(elements_.size()); }
    /// Counted from 1. The first for any lower index, null behind the last.
    TDsignalElt* GetElement(int index) const;
    /// Puts the element behind the first `before` ones; at the end when there are not so many, or for -1.
    TDsignalElt& InsertElement(std::unique_ptr<TDsignalElt> element, int before = -1);
    bool DeleteElement(int index);
    void ClearElements();
    /// The period, ns.
    double GetTotalWidth() const;

    /// Checks the elements and fixes their numbers until the next call; failures are in `error`.
    /// Bit patterns without a seed draw from `runRandom`. See SignalPlayer for the end of the run, in ns.
    void prepare(RunRandom& runRandom, double endOfRun = std::numeric_limits<double>::infinity());
    /// At t in ns; the first call of a run is for 0, the others follow at growing times.
    double getValue(double t) {
        if (player_.IsEmpty()) [[unlikely]]
            return ValueWithoutPreparation(t);
        return player_.ValueAt(t);
    }
    /// What was prepared last. A copy replays the run's signal without disturbing it.
    const SignalPlayer& GetPlayer() const { return player_; }

    int srctype;                ///< a SourceType
    ktParameter<double> trise;  ///< time constant of the filter, ns
    int driveNode = -1;         ///< the engine contact that it drives, from 1; set by the launcher

protected:
    std::vector<double*> GetCarriedValues() override;
    KTString GetCarriedName() const override;
    void OnPublish() override;

private:
    double ValueWithoutPreparation(double t);
    bool ReadElements(TextBlock& block, bool& clean);
    TDsignalElt* InsertCommand(KTCommandArgList& args);
    void DeleteCommand(KTCommandArgList& args);

    std::vector<std::unique_ptr<TDsignalElt>> elements_;
    SignalPlayer player_;
    int publishedCount_ = 0;
};
