#pragma once

#include <optional>

#include "wx/wglib/engines/wgcalcengine.h"
#include "wx/wglib/fibre/stepindexfibre.h"

class FWGuide;
struct wgCalcEngineInfo;

/// The fundamental mode of a step-index fibre of two layers, in its two polarisations and the weak-guidance
/// approximation.
class wgSMFEngine : public wgRCalcEngine {
    KT_DECLARE_CLASS(wgSMFEngine)
public:
    /// Any other guide sets `error`.
    explicit wgSMFEngine(WGuide* guide);

    void SetCalcParms(const wgSolverParms& parms) override;
    void SetEval(const wgEval& mode, int purpose) override;
    void StoreSolution(wgEval& mode) override;
    WGuide* GetWGuide() override { return workGuide.get(); }
    void FindModes(const wgRivexParms& options, const wgSolverParms& parms, const wgProgressFn& progress,
                   const wgFoundModeFn& onFound, wgEVsearchContext& context) override;
    /// A fundamental mode stays one, however much the fibre has changed.
    wgEval& FindRoot(wgEval& result, const wgEval& guess, int maxIterations, bool polishOnly) override;
    wgLayerTable IntegrateOverLayers(const std::vector<wgStrip>& strips) override;
    void CalcModeData(wgModeData& data, int& flags) override;

    void BuildMatrix(double eigenvalue) override;
    void GetMatrix(Array1d<Matrix<double>>& matrices, double eigenvalue, const Array1d<int>& wanted,
                   const wgRivexParms& options) override;
    void AmplitudeLine(double x, double y0, double y1, int n, wgFieldLine& line, int components) override;

private:
    /// Modes store it as their one number.
    enum Polarisation : int { kAlongX = 1, kAlongY = 2 };
    /// What the round modes beyond the first, which only a search by hand finds, store beside it.
    static constexpr int kHigherOrder = 1;

    /// Null, with the reason in `error`, unless the working guide has the right form.
    const FWGuide* GetFibre() const;
    bool CheckLayerWidths() const;
    /// Each polarisation has its own component of the indices.
    void SetPolarisation(Polarisation polarisation);

    StepIndexFibre fibre_;
    Polarisation polarisation_ = kAlongX;
    std::optional<double> betaSquared_;  // of the current mode
};

wgCalcEngineInfo wgSMFEngineInfo();
