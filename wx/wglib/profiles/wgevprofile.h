#pragma once

#include <complex>
#include <memory>

#include "common/containers/arrays.h"
#include "common/objects/ktchecksum.h"
#include "wx/wglib/guides/wggrid.h"

class KTCommandArgList;
class WGuide;
class wgCalcEngine;
class wgEngineCache;
class wgEval;
class wgSolverParms;
class wgVMProfile;

/// A mode's field over its whole guide, at unit power. Update builds it, with `engine` or one from `engineCache`.
class wgEVprofile : public Updatable {
    KT_DECLARE_CLASS(wgEVprofile)
public:
    enum Message : int {
        kSetAutoReset = 1000,  ///< data1 is a bool*
        kAutoReset = 1002,     ///< drops the profile, unless that was switched off
    };
    using FieldLine = Array1d<std::complex<double>>;

    explicit wgEVprofile(wgEval* owner) : owner(owner) {}
    wgEVprofile(const wgEVprofile&) = delete;
    /// Shares the built profile. The owner stays; engine and cache become null.
    wgEVprofile& operator=(const wgEVprofile& other);

    /// Null while it is not built.
    wgVMProfile* GetVMP() const;
    /// The cache's engine for the mode's solver, or else `engine`, which may be null.
    wgCalcEngine* getwgCE();
    /// Sets `engine` and forgets the cache.
    void UseEngine(wgCalcEngine* newEngine);

    /// Component 1 to 6 (Ex, Ey, Ez, Hx, Hy, Hz), at unit power, at the points 0 to nseg of a vertical line.
    void SetFieldLineX(FieldLine& line, int cpt, double x, double y1, double y2, int nseg);
    /// The same along a horizontal line.
    void SetFieldLineY(FieldLine& line, int cpt, double y, double x1, double x2, int nseg);

    /// The guide's window; for a complex solver with its absorbing layers.
    static wgGrid MakeGrid(const WGuide& guide, const wgSolverParms& parms, int nx, int ny);

    wgEval* owner;  ///< null in a scratch mode
    int nx = 60;
    int ny = 60;
    // Neither is owned: whoever sets one of them does so again before the next use.
    wgCalcEngine* engine = nullptr;
    wgEngineCache* engineCache = nullptr;

protected:
    void OnDeclareChildren() override;
    void OnEvaluate() override;
    void OnMessage(KTMessage& message) override;
    void OnReset() override;
    /// The commands take the mode's list from the publisher's data.
    void OnPublish() override;

private:
    class LineSampler;

    void FieldLineCommand(KTCommandArgList& call, bool vertical);

    std::shared_ptr<wgVMProfile> vmp_;
    FieldLine fieldLine_;
    bool autoReset_ = true;
};
