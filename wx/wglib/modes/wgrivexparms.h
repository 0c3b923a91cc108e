#pragma once

#include <cmath>

#include "common/parameters/ktparameter.h"
#include "wx/wglib/guides/wgpart.h"

/// An end of the search window, in the unit in which it was entered: the modes that it lets through stay the same when
/// eigenvalues are shown otherwise.
class wgWindowEnd {
public:
    /// With its sign, no bound.
    static constexpr double kOpen = 1e50;

    explicit wgWindowEnd(double openEnd) : bound(openEnd) {}

    bool IsOpen() const { return std::abs(bound.GetValue()) >= kOpen; }
    /// Its signed square, as beta squared [1/um^2].
    double GetEigenvalue(double lambda) const;
    void SetEigenvalue(double betaSquared);

    /// As eigenvalues are shown and entered now. An expression stays one as long as it needs no conversion.
    ktParameter<double> GetShown(double lambda) const;
    void SetShown(const ktParameter<double>& shown);

    bool operator==(const wgWindowEnd&) const = default;

    ktParameter<double> bound;
    bool isIndex = false;  ///< an effective index, and no propagation constant [1/um]
};

/// What a mode list searches for.
class wgRivexParms : public wgPart {
    KT_DECLARE_CLASS(wgRivexParms)
public:
    /// Re-creates the expressions in `ns`; without one it takes their values.
    void CopyFrom(ktNameSpace* ns, const wgRivexParms& source);
    bool CheckFormulas() const;
    /// Both set `error` for what no search could use.
    bool CheckGrid() const;
    bool CheckWindow(double lambda) const;

    /// The window as bounds on beta squared [1/um^2]; wgWindowEnd::kOpen stands for none.
    void GetEvRange(double& hi, double& lo, double lambda) const;
    void SetEvRange(double hi, double lo);
    bool AcceptsTEFraction(int tefrac) const {
        return mintefrac.GetValue() <= tefrac && tefrac <= maxtefrac.GetValue();
    }

    ktParameter<int> maxnmodes = 10;  ///< 0: all in the window
    wgWindowEnd evstart{wgWindowEnd::kOpen};
    wgWindowEnd evend{-wgWindowEnd::kOpen};
    int speed = 0;
    ktParameter<int> mintefrac = 0;  ///< per cent
    ktParameter<int> maxtefrac = 100;
    ktParameter<int> nx = 60;  ///< segments of the profiles, and of the finite-difference grid
    ktParameter<int> ny = 60;
    bool autorun = true;

    /// Called by the owner before it publishes the options, with the wavelength that belongs to them.
    void JoinWavelength(const ktParameter<double>& lambda) { lambda_ = &lambda; }
    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

protected:
    void OnPublish() override;

private:
    const ktParameter<double>* lambda_ = nullptr;
    ktParameter<double> shownStart_;  // what a statement reads and assigns
    ktParameter<double> shownEnd_;
};

bool wgRivexParmsDiffer(const wgRivexParms& a, const wgRivexParms& b);
