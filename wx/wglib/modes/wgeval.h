#pragma once

#include <complex>

#include "common/containers/arrays.h"
#include "common/containers/list.h"
#include "ktnr/matrices/ktmatrix.h"
#include "wx/wglib/engines/wgsolverparms.h"
#include "wx/wglib/modes/shownvalues.h"
#include "wx/wglib/modes/wgmodedata.h"
#include "wx/wglib/profiles/wgevprofile.h"
#include "wx/wglib/profiles/wgffpublish.h"

class WGuide;
class wgVMProfile;

/// One mode of a guide. With the solver id 0 it is the empty mode, which stands for "not found".
class wgEval : public Checkable {
    KT_DECLARE_CLASS(wgEval)
public:
    /// The version of the record that OnSaveState writes.
    static constexpr int kRecordVersion = 21;
    /// The first version whose modes and mode data are those that the solvers give now.
    static constexpr int kOfPresentSolvers = 21;

    /// A scratch mode with a detached profile cannot build one, and takes none when it is assigned to.
    explicit wgEval(bool detachedProfile = false);
    /// Copies have no engine and no engine cache.
    wgEval(const wgEval& other);
    wgEval& operator=(const wgEval& other);

    bool IsEmpty() const { return svp.solvid == solverid::kNull; }

    /// 2 pi / lambda [1/um].
    double ko() const;
    /// Beta squared [1/um^2].
    const std::complex<double>& GetEvRaw() const { return eigenvalue_; }
    double GetEvReal() const { return eigenvalue_.real(); }
    /// 1/um
    std::complex<double> getBeta() const;

    // As shown; see shownvalues.h.
    std::complex<double> GetEv() const;
    double reval() const { return GetEv().real(); }
    std::complex<double> eval() const;
    /// Negative for a negative eigenvalue of a real solver.
    double ShownIndex() const;

    // All four take the values of the parameters and clear the flags of the mode data.
    void Set(double re, double im, const wgSolverParms& parms);
    void SetRealRaw(double eigenvalue, const wgSolverParms& parms) { Set(eigenvalue, 0, parms); }
    void SetReal(double shown, const wgSolverParms& parms) { SetEv(shown, parms); }
    void SetEv(const std::complex<double>& shown, const wgSolverParms& parms);

    /// A real vector for a real solver, a complex one for a complex solver.
    void setEvec(const Vector<double>& vector);
    void setEvec(const Vector<std::complex<double>>& vector);
    void getEvec(Vector<double>& vector) const;
    void getEvec(Vector<std::complex<double>>& vector) const;
    bool HasEvec() const { return evec_.get_dim() > 0; }
    /// Without a copy; real and imaginary parts alternate for a complex solver.
    const Vector<double>& GetStoredEvec() const { return evec_; }
    bool HasSameEvec(const wgEval& other) const;

    /// Records that the mode belongs to the guide, which is set to the mode's wavelength already.
    void TakeCheckSums(const WGuide& guide);
    /// Whether the guide still has the structure of this mode. It is left at the mode's wavelength.
    bool MatchesGuide(WGuide& guide) const;

    /// The profile must have been built.
    wgVMProfile* getVMP() const;
    /// That of the profile's cache, or else the profile's own; may be null.
    wgCalcEngine* GetEngine() const;

    void OnSaveState(FILE* file) override;
    bool OnLoadState(FILE* file, int version) override;
    /// Public, since a list entry shows the members as its own.
    void OnPublish() override;

    /// Constants, so that the mode stays what it is when variables change.
    wgSolverParms svp;
    CheckSum structureSum;   ///< of the guide when the mode was found
    CheckSum guideStateSum;  ///< the same with the walls
    wgEVprofile profile;
    wgEVsynthBeta synthBeta;
    wgFFPublish farField;
    wgModeData modedata;
    /// The engine's own numbers, from 1. Modes that differ in `solutionData` are never equal.
    Array1d<int> solutionData;
    Array1d<int> solutionData2;
    int bad = 0;  ///< the engine found the eigenvalue imprecise

protected:
    void OnDeclareChildren() override;

private:
    void StoreEvec(Vector<double> vector);

    bool detachedProfile_;
    std::complex<double> eigenvalue_;
    Vector<double> evec_;
    CheckSum evecSum_;
};

/// Whether b is the same mode as a. With `useProfiles` one of them must have an engine, or a cache, in its profile.
bool AreEqual(const wgEval& a, const wgEval& b, bool useProfiles);

/// Keeps the largest eigenvalue first. Returns the position, or -1 for a duplicate.
int wgInsertEvalInOrder(List<wgEval>& list, const wgEval& mode, bool checkDuplicates);
