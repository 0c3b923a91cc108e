#pragma once

#include "common/parameters/ktparameter.h"
#include "wx/wglib/guides/wgpart.h"

/// What a mode list searches for.
class wgRivexParms : public wgPart {
    KT_DECLARE_CLASS(wgRivexParms)
public:
    /// With its sign, an open end of the window.
    static constexpr double kOpenEnd = 1e50;

    /// Re-creates the expressions in `ns`; without one it takes their values.
    void CopyFrom(ktNameSpace* ns, const wgRivexParms& source);
    bool CheckFormulas() const;

    /// The window as bounds on the shown eigenvalue: the signed squares of `evstart` and `evend`.
    void GetEvRange(double& hi, double& lo) const;
    void SetEvRange(double hi, double lo);
    bool AcceptsTEFraction(int tefrac) const {
        return mintefrac.GetValue() <= tefrac && tefrac <= maxtefrac.GetValue();
    }

    ktParameter<int> maxnmodes = 10;  ///< 0: all in the window
    /// As shown: effective indices or propagation constants [1/um].
    ktParameter<double> evstart = kOpenEnd;
    ktParameter<double> evend = -kOpenEnd;
    int speed = 0;
    ktParameter<int> mintefrac = 0;  ///< per cent
    ktParameter<int> maxtefrac = 100;
    ktParameter<int> nx = 60;  ///< segments of the profiles, and of the finite-difference grid
    ktParameter<int> ny = 60;
    bool autorun = true;

protected:
    void OnPublish() override;
};

bool wgRivexParmsDiffer(const wgRivexParms& a, const wgRivexParms& b);
