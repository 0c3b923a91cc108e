// Where the slab solver meets the documents.

#include "common/errors/kterror.h"
#include "common/numbers/constants.h"
#include "wx/wglib/guides/wgslabwg.h"
#include "wx/wglib/slab/slabmode.h"
#include "wx/wglib/slab/slabsolver.h"

SlabLayer SlabLayer::From(const wgLayer& layer, double thickness) {
    return {thickness, layer.eps.xx.real(), layer.eps.yy.real(), layer.eps.zz.real()};
}

SlabWall SlabWall::From(const wgBCpars& condition) {
    if (condition.type < wgBCpars::kMetal || condition.type > wgBCpars::kImpedance) return {};
    return {static_cast<Type>(condition.type), condition.type == wgBCpars::kImpedance ? condition.par.GetValue() : 0};
}

SlabStack SlabStack::From(const wgSlabWG& slab) {
    SlabStack stack{{}, SlabWall::From(slab.botbc), SlabWall::From(slab.topbc), slab.k0};
    for (const wgLayer& layer : slab.layers) stack.layers.push_back(SlabLayer::From(layer, layer.size));
    return stack;
}

void calcRealSWGModes(const wgSlabWG& slab, std::vector<wgEvswg>& modes, SlabPolarisation polarisation, int nModes,
                      double bsqMax, double bsqMin) {
    calcRealSWGModes(SlabStack::From(slab), modes, polarisation, nModes, bsqMax, bsqMin);
}

bool makeSWGModeRecord(wgSwgModeR& record, SlabPolarisation polarisation, const wgSlabWG& slab, const wgEvswg& mode,
                       double lambda, bool uniform) {
    SlabStack stack = SlabStack::From(slab);
    stack.k0 = physics::kTwoPi / lambda;
    return makeSWGModeRecord(record, polarisation, stack, mode, uniform);
}
