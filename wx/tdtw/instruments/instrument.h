#pragma once

#include <memory>
#include <span>

#include "common/containers/arrays.h"
#include "common/text/ktstring.h"
#include "wx/tdtw/signals/runmember.h"

class CLDevice;
class TDRunData;
struct InstrumentKind;

/// Records a quantity of a run at every output step. Copies without an owner hold the present values of the settings,
/// not their expressions.
class Instrument : public RunMember {
    KT_DECLARE_CLASS(Instrument)

public:
    static constexpr int kMaxValueName = 40;

    Instrument(const Instrument&) = delete;
    Instrument& operator=(const Instrument&) = delete;

    const InstrumentKind& GetKind() const;
    /// What it measures, as in a title: "Junction Gain". Null for a kind without a sheet.
    virtual const char* GetQuantityName() const;
    /// The name that the user gave, else one made of the owner's name, the quantity and its unit.
    KTString getValueName() const;

    /// Takes the settings of an instrument of the same kind. Owner and readings stay.
    void CopyFrom(const Instrument& other);
    std::unique_ptr<KTObject> Clone() const override;
    bool EqualsTo(const KTObject& other) const override;
    /// Without a line end.
    KTString WriteLine() const;
    /// With `versioned`, junction instruments expect their version behind the name. Formulas need an owner.
    /// False for a line with a decimal comma, which would cut its number.
    bool ReadLine(const char* line, bool versioned = false);

    /// Makes room for the columns 0 to `points`. With a setting out of range it warns and records nothing in this run.
    void prepare(const CLDevice& device, const TDRunData& run, int points);
    bool IsPrepared() const { return prepared_; }
    /// Bytes.
    double GetMemorySize(int points) const { return static_cast<double>(points) * nval_ * sizeof(float); }
    /// Follows one time step, which ended at t [ns]. Only for a prepared instrument.
    virtual void OnScanStep(const CLDevice& /*device*/, double /*t*/) {}
    /// The present reading; 0 unless prepared.
    double getValue(const CLDevice& device, const TDRunData& run) { return prepared_ ? Measure(device, run) : 0; }
    /// Stores the present reading in the run's present column. One that is no number sets `error` instead.
    void RecordStep(const CLDevice& device, const TDRunData& run);

    /// The last column recorded; column 0 is t = 0.
    int GetLastPoint() const { return npoint_; }
    /// From t = 0 on; empty when the last run recorded nothing.
    std::span<const float> GetTimes() const { return Row(0); }
    std::span<const float> GetValues() const { return Row(1); }

    int preplot = 0;                         ///< 1: plotted while the run goes
    char valueName[kMaxValueName + 1] = {};  ///< empty for the default

protected:
    Instrument() = default;
    KTString GetCarriedName() const override;
    void OnPublish() override;

    virtual KTString DefaultValueName(const char* owner) const = 0;
    /// What follows the head of the line, with the comment.
    virtual KTString WriteSettings() const = 0;
    virtual void ReadSettings(const char* text, int version) = 0;
    /// 0 for the kinds whose lines carry none.
    virtual int GetLineVersion() const { return 0; }
    /// Checks the settings and fixes what the run needs of them.
    virtual bool Start(const CLDevice& device, const TDRunData& run) = 0;
    virtual double Measure(const CLDevice& device, const TDRunData& run) = 0;

    /// Writes the warning; false, for `return Refuse(...)` in Start.
    [[gnu::format(printf, 1, 2)]] static bool Refuse(const char* format, ...);

private:
    std::span<const float> Row(int row) const;

    bool prepared_ = false;
    int nval_ = 1;
    int npoint_ = 0;
    Array2d<float> record_;  ///< row 0 the times [ns], row 1 the values
};
