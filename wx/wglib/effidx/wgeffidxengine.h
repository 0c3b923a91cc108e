#pragma once

#include <memory>
#include <optional>

#include "wx/wglib/effidx/slicemodes.h"
#include "wx/wglib/engines/wgcalcengine.h"
#include "wx/wglib/guides/rwggenerator.h"
#include "wx/wglib/guides/rwguide.h"

class EffIdxField;

/// The effective-index method: solves each slice of a rectangular guide as a slab, then the row of the slices, each
/// with the effective index of its vertical mode, as a slab again. Other guides are cut into slices first.
class wgEffIdxEngineR : public wgRCalcEngine {
    KT_DECLARE_CLASS(wgEffIdxEngineR)
public:
    explicit wgEffIdxEngineR(WGuide* guide);

    CheckSum Evaluate() override;
    void SetCalcParms(const wgSolverParms& parms) override;
    void SetEval(const wgEval& mode, int purpose) override;
    void StoreSolution(wgEval& mode) override;
    WGuide* GetWGuide() override { return layeredGuide_.get(); }
    void FindModes(const wgRivexParms& options, const wgSolverParms& parms, const wgProgressFn& progress,
                   const wgFoundModeFn& onFound, wgEVsearchContext& context) override;
    void PrepareEval(wgEval& /*mode*/) override {}
    wgLayerTable IntegrateOverLayers(const std::vector<wgStrip>& strips) override;
    void CalcModeData(wgModeData& data, int& flags) override;
    bool getNormFact(double& factor) override;
    int AreEqual(const wgEval& a, const wgEval& b) override;
    void AmplitudeLine(double x, double y0, double y1, int n, wgFieldLine& line, int components) override;

    /// After Evaluate, with at least so many vertical orders.
    const SliceModes& GetSlices(int orders);

protected:
    void OnDeclareChildren() override;
    void OnEvaluate() override;
    void OnSaveState(FILE* file) override;
    bool OnLoadState(FILE* file, int version) override;

private:
    struct Wanted;

    bool IsGenerated() const { return layeredGuide_.get() != workGuide.get(); }
    void CutIntoSlices();
    std::vector<EffIdxSolution> getEffIdxBetas(const Wanted& wanted);
    void AddModesOfOrder(std::vector<EffIdxSolution>& found, EffIdxFamily family, int order, const Wanted& wanted);
    std::unique_ptr<EffIdxField> MakeField();

    wgRef<RWGuide> layeredGuide_;  // the working guide itself, or what the generator makes of it
    RWGGenerator generator_;
    EffIdxWalls walls_;
    int dimension_ = kEffIdx3D;
    SliceModes slices_;
    std::optional<EffIdxSolution> solution_;  // the current mode
};
