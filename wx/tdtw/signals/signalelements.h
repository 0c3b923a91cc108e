#pragma once

// The elements of a drive signal. Times are in ns; levels in the unit of what is driven (mA, V, mW or nm).
// Clones hold the present values of the parameters, not their expressions.

#include <memory>
#include <optional>

#include "wx/tdtw/signals/runsettings.h"
#include "wx/tdtw/signals/signalplayer.h"

class RunRandom;
class TDsignal;

enum class SignalEltType : int { ramp = 1, sine = 2, nrz = 3, rz = 4, impulse = 5 };

class TDsignalElt : public RunConfigured {
    KT_DECLARE_CLASS(TDsignalElt)

public:
    TDsignalElt(const TDsignalElt&) = delete;
    TDsignalElt& operator=(const TDsignalElt&) = delete;

    /// With all parameters 0.
    static std::unique_ptr<TDsignalElt> Create(SignalEltType type);

    SignalEltType GetType() const { return static_cast<SignalEltType>(type_); }
    std::unique_ptr<KTObject> Clone() const override;
    bool EqualsTo(const KTObject& other) const override;
    /// That of its signal.
    ktNameSpace* GetNameSpace() override;
    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

    /// Checks the element and fixes its numbers for a run. None, with the reason in `error`, when it cannot be played.
    std::optional<SignalPiece> prepare(RunRandom& runRandom) const;
    /// Its instruction in the signal's block.
    virtual KTString WriteLine() const = 0;
    /// Takes what follows the keyword; false when too few numbers stand there. Expressions need its signal's name
    /// space.
    virtual bool ReadArguments(const char* arguments) = 0;

    ktParameter<double> tw;  ///< how long the element lasts

protected:
    explicit TDsignalElt(SignalEltType type) : type_(static_cast<int>(type)) {}
    void OnPublish() override;

    virtual std::optional<SignalPiece> MakePiece(RunRandom& runRandom) const = 0;
    const char* SignalName() const;

private:
    friend class TDsignal;

    int type_;
    TDsignal* signal_ = nullptr;
};

class TDramp : public TDsignalElt {
    KT_DECLARE_CLASS(TDramp)

public:
    TDramp() : TDsignalElt(SignalEltType::ramp) {}
    KTString WriteLine() const override;
    bool ReadArguments(const char* arguments) override;

    ktParameter<double> f1, f2;  ///< at the start and the end
    int usef1 = 0;               ///< 1: start at f1; else where the element before ended

protected:
    std::span<const RunSetting> GetSettings() const override;
    std::optional<SignalPiece> MakePiece(RunRandom&) const override;
};

class TDsine : public TDsignalElt {
    KT_DECLARE_CLASS(TDsine)

public:
    TDsine() : TDsignalElt(SignalEltType::sine) {}
    KTString WriteLine() const override;
    bool ReadArguments(const char* arguments) override;

    ktParameter<double> fbias, fampl;
    ktParameter<double> tp, tp2;  ///< the period at the start and at the end; tp2 = 0 keeps it
    ktParameter<double> phase;    ///< degrees

protected:
    std::span<const RunSetting> GetSettings() const override;
    std::optional<SignalPiece> MakePiece(RunRandom&) const override;
};

/// Random bits, each held for a whole clock period.
class TDnrz : public TDsignalElt {
    KT_DECLARE_CLASS(TDnrz)

public:
    TDnrz() : TDsignalElt(SignalEltType::nrz) {}
    KTString WriteLine() const override;
    bool ReadArguments(const char* arguments) override;

    ktParameter<double> f1, f2;  ///< off and on
    ktParameter<double> tp, tr;  ///< clock period and rise time
    ktParameter<int> seed;       ///< 0: the bits follow the seed of the run

protected:
    explicit TDnrz(SignalEltType type) : TDsignalElt(type) {}
    std::span<const RunSetting> GetSettings() const override;
    std::optional<SignalPiece> MakePiece(RunRandom& runRandom) const override;
};

/// Random bits that return to the off level in the second half of each clock period.
class TDrz : public TDnrz {
    KT_DECLARE_CLASS(TDrz)

public:
    TDrz() : TDnrz(SignalEltType::rz) {}
};

class TDimpulse : public TDsignalElt {
    KT_DECLARE_CLASS(TDimpulse)

public:
    TDimpulse() : TDsignalElt(SignalEltType::impulse) {}
    KTString WriteLine() const override;
    bool ReadArguments(const char* arguments) override;

    ktParameter<double> bias;
    ktParameter<double> ampl;  ///< the area of the impulse: level times ns
    ktParameter<double> ti;    ///< when it comes

protected:
    std::span<const RunSetting> GetSettings() const override;
    std::optional<SignalPiece> MakePiece(RunRandom&) const override;
};
