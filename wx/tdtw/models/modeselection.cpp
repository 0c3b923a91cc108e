#include "wx/tdtw/models/modeselection.h"

#include <array>
#include <cmath>

#include "common/materials/materbase.h"
#include "common/numbers/constants.h"
#include "ktnr/special/nearestmath.h"
#include "wx/tdtw/models/intwglist.h"
#include "wx/wglib/engines/wgenginecache.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/modes/modeintegrals.h"
#include "wx/wglib/modes/wgevlist.h"

namespace {

/// Calls visit(position, polarisation, ordinal) for each active mode.
void ForActiveModes(const wgEVlist& list, auto visit) {
    std::array<int, 2> seen{};
    for (int position = 1; position <= list.entries.size(); ++position) {
        const wgActiveEVtype& entry = list.entries[position];
        if (entry.state == wgActiveEVtype::kBad) continue;  // left over from another structure
        const ModePolarisation polarisation = GetPolarisation(entry.mode);
        ++seen[polarisation];
        if (entry.state == wgActiveEVtype::kActive) visit(position, polarisation, seen[polarisation]);
    }
}

/// The TE-like ones first; 0 for a mode that is missing.
std::vector<int> PositionsOf(const wgEVlist& list, const ModeSelection& selection) {
    std::vector<int> positions;
    for (const int ordinal : selection.te) positions.push_back(FindModeByPolOrdinal(list, kTELike, ordinal));
    for (const int ordinal : selection.tm) positions.push_back(FindModeByPolOrdinal(list, kTMLike, ordinal));
    return positions;
}

/// The integral of n ng |E|^2 over a layer, to which the energy stored there is proportional. That holds in a metal
/// too, whose negative permittivity its dispersion outweighs: its absorption, and not its permittivity, hardly changes
/// with the wavelength.
double StoredEnergy(const wgLayer& layer, const wgLayerSums& sums, double lambda, double T) {
    const double nx = layer.nr.xx, ny = layer.nr.yy, nz = layer.nr.zz;
    if (!layer.mater) return nx * nx * sums.ex2 + ny * ny * sums.ey2 + nz * nz * sums.ez2;
    return layer.mater->ng(layer.mx, layer.my, lambda, T) * (nx * sums.ex2 + ny * sums.ey2 + nz * sums.ez2);
}

/// The group velocity is the power that flows, divided by the energy stored per length.
void CalcGroupIndex(const RWGuide& guide, const wgLayerTable& sums, double lambda, double T, ModeParams& result) {
    double power = 0, energy = 0, warmerEnergy = 0;
    for (std::size_t slice = 0; const RWGuide::Stack& stack : guide.GetStacks()) {
        for (std::size_t i = 0; i < stack.size(); ++i) {
            const wgLayerSums& layer = sums[slice][i];
            power += layer.power;
            energy += StoredEnergy(*stack[i].layer, layer, lambda, T);
            warmerEnergy += StoredEnergy(*stack[i].layer, layer, lambda, T + 1);
        }
        ++slice;
    }
    if (!(power > 0)) return error.set("A mode of the waveguide carries no power.\n");
    result.groupIndex = SteadyDigits(energy / (physics::kVacuumImpedance * power));
    result.groupIndexPerK = SteadyDigits(warmerEnergy / (physics::kVacuumImpedance * power)) - result.groupIndex;
}

/// Without the last digits, which depend on the processor: a run must not.
ModeParams ParamsOf(WGuide& guide, wgEval& mode, wgCalcEngine& engine, double lambda, double T) {
    ModeParams result;
    if (!(mode.GetEvReal() > 0)) {
        error.set("A mode of the waveguide is not guided: its beta squared is %g.\n", mode.GetEvReal());
        return result;
    }
    result.effIndex = SteadyDigits(std::sqrt(mode.GetEvReal()) / mode.ko());
    result.alpha = SteadyDigits(mode.modedata.alpha);

    if (guide.GetKind() == WGuide::kFibre) {
        mode.modedata.Evaluate(&engine, wgModeData::kGroupIndex);
        result.groupIndex = SteadyDigits(mode.modedata.neffg);
    } else if (guide.GetKind() != WGuide::kRectangular) {
        error.set("Sections support rectangular and fibre waveguides only.\n");
    } else if (const wgLayerTable sums = wgIntegrateOverLayers(mode, engine); !error) {
        guide.SetWavelength(lambda, guide.materbase);
        CalcGroupIndex(static_cast<const RWGuide&>(guide), sums, lambda, T, result);
    }
    return result;
}

}  // namespace

ModePolarisation GetPolarisation(const wgEval& mode) {
    return mode.modedata.tefrac > 50 ? kTELike : kTMLike;
}

bool UpdateWaveguideCalcObjects(WGuide& guide) {
    for (int stage = 1; stage <= WGuide::kNumCalcObjects && !error; ++stage) guide.GetCalcObject(stage)->Update();
    return !error;
}

WGuide* SolveWaveguideAt(WGuide& guide, double lambda, IntWGList* cache) {
    ktParameter<double>& wavelength = guide.evlist->svp.lambda;
    WGuide* solved = &guide;
    if (wavelength.IsValue())
        wavelength = lambda;
    else if (wavelength.GetValue() != lambda)
        solved = cache ? cache->GetAtWavelength(guide, lambda) : nullptr;
    if (!solved) error.set("Could not create waveguide copy\n");
    return solved && UpdateWaveguideCalcObjects(*solved) ? solved : nullptr;
}

bool SelectModes(const wgEVlist& list, int numTE, int numTM, ModeSelection& selection) {
    selection = {};
    ForActiveModes(list, [&](int, ModePolarisation polarisation, int ordinal) {
        std::vector<int>& chosen = polarisation == kTELike ? selection.te : selection.tm;
        if (std::ssize(chosen) < (polarisation == kTELike ? numTE : numTM)) chosen.push_back(ordinal);
    });
    return std::ssize(selection.te) >= numTE && std::ssize(selection.tm) >= numTM;
}

int FindModeByPolOrdinal(const wgEVlist& list, ModePolarisation polarisation, int ordinal) {
    int found = 0;
    ForActiveModes(list, [&](int position, ModePolarisation itsPolarisation, int itsOrdinal) {
        if (itsPolarisation == polarisation && itsOrdinal == ordinal) found = position;
    });
    return found;
}

bool AreModesCompatible(const wgEVlist& list, const ModeSelection& selection) {
    return std::ranges::count(PositionsOf(list, selection), 0) == 0;
}

std::vector<wgEval*> GetSelectedModes(wgEVlist& list, const ModeSelection& selection) {
    std::vector<wgEval*> modes;
    for (const int position : PositionsOf(list, selection)) {
        if (position == 0) return {};
        modes.push_back(&list.entries[position].mode);
    }
    return modes;
}

std::vector<ModeParams> CalcModeParams(WGuide& guide, const ModeSelection& selection, double lambda, double T) {
    if (!AreModesCompatible(*guide.evlist, selection))
        CodeError("CalcModeParams: a selected mode is missing", __FILE__, __LINE__);
    std::vector<ModeParams> params;
    wgEngineCache engines(&guide);
    for (wgEval* mode : GetSelectedModes(*guide.evlist, selection))
        if (!error) params.push_back(ParamsOf(guide, *mode, *engines.GetEngine(mode->svp.solvid), lambda, T));
    if (error) params.clear();
    return params;
}

double MeanGroupIndex(const std::vector<ModeParams>& modes) {
    double sum = 0;
    for (const ModeParams& mode : modes) sum += mode.groupIndex;
    return modes.empty() ? 0 : sum / modes.size();
}
