#include "wx/wglib/profiles/wgvmprofile.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "common/process/ktrun.h"
#include "wx/wglib/engines/wgcalcengine.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/guides/wguide.h"
#include "wx/wglib/modes/wgeval.h"

namespace {

constexpr int kQuantities = wgVMPRowBuffer::kMaterial + 1;

/// Products of such values would be denormal, and slow.
float ToStored(double value) {
    return std::abs(value) < 1e-30 ? 0.0f : static_cast<float>(value);
}

/// The nodes of one axis, drawn together by a hair. One that lies on an interface then falls on its inner side, on the
/// left as on the right, and a symmetric guide gets a symmetric profile.
struct SampleAxis {
    SampleAxis(double low, double high, int segments)
        : first(low + (high - low) / segments * 1e-5), last(high - (first - low)), segments(segments) {}
    double operator[](int i) const { return first + i * (last - first) / segments; }

    double first;
    double last;
    int segments;
};

void Trace(const char* text) {
    if (WgSolverSettings.solverVerbosity > 1) lprintf("%s", text);
}

}  // namespace

void wgVMPRowBuffer::Release() {
    if (store_) std::exchange(store_, nullptr)->Unpin();
    re = im = {};
}

KT_IMPLEMENT_CLASS(wgVMProfile, KTObject)

void wgVMProfile::Build(const wgGrid& grid, const wgEval& mode, wgCalcEngine& engine, int flags) {
    store_.Free();
    if (error) return;
    if (grid.nx < 1 || grid.ny < 1) return error.set("bad nx,ny values\n");
    if (std::max(grid.nx, grid.ny) >= std::numeric_limits<int>::max() / kQuantities)
        return ProfileStore::ReportNoMemory();

    engine.SetCalcParms(mode.svp);
    engine.SetEval(mode, wgCalcEngine::kWholeMode);
    engine.Evaluate();
    if (error) return;
    auto* realEngine = dynamic_cast<wgRCalcEngine*>(&engine);
    if (!realEngine) return CodeError("wgVMProfile::Build", __FILE__, __LINE__);

    grid_ = grid;
    lambda_ = mode.svp.lambda;
    beta_ = mode.getBeta();
    components_ = flags & kAllFields;
    normalisation = Normalisation::kNone;
    appliedFactor = secondFactor = 1;

    Trace("Building real mode profile...");
    if (store_.Allocate(kQuantities * (grid.nx + 1), grid.ny + 1) && store_.Pin()) {
        Sample(*realEngine);
        store_.Unpin();
    }
    if (error) return store_.Free();
    Trace("done\n");
}

void wgVMProfile::Sample(wgRCalcEngine& engine) {
    RunSignal run;
    WGuide& guide = *engine.workGuide;
    if (guide.lambda != lambda_) guide.SetWavelength(lambda_, engine.guide->materbase);

    const SampleAxis x(grid_.xmin, grid_.xmax, grid_.nx), y(grid_.ymin, grid_.ymax, grid_.ny);
    wgFieldLine line(grid_.ny);
    wgGetRixWorkSp workSpace;
    for (int i = 0; i <= grid_.nx && !error; ++i) {
        engine.AmplitudeLine(x[i], y.first, y.last, grid_.ny, line, components_);
        if (error) return;
        for (const FieldComponent component : kFieldComponents) {
            if (components_ & FlagOf(component))
                std::ranges::transform(line.values[component], store_.Re(RowOf(component, i)).begin(), ToStored);
        }

        const std::span<float> material = store_.Re(RowOf(wgVMPRowBuffer::kMaterial, i));
        CStensor eps;
        for (int j = 0; j <= grid_.ny; ++j) {
            guide.GetRix(eps, x[i], y[j], workSpace);
            material[j] = ToStored(eps.xx.real());
        }

        if (i % (grid_.nx / 10 + 1) == 0) Trace(".");
        run.Progress(static_cast<double>(i) / grid_.nx);
    }
    imaginary_ = line.imaginary;
}

void wgVMProfile::CopyFrom(const wgVMProfile& source) {
    store_.CopyFrom(source.store_);
    grid_ = source.grid_;
    lambda_ = source.lambda_;
    beta_ = source.beta_;
    components_ = source.components_;
    imaginary_ = source.imaginary_;
    normalisation = source.normalisation;
    appliedFactor = source.appliedFactor;
    secondFactor = source.secondFactor;
}

bool wgVMProfile::MatchesGrid(const wgGrid& grid, int flags) const {
    return IsBuilt() && grid == grid_ && (flags & kAllFields & ~components_) == 0;
}

std::complex<double> wgVMProfile::getBeta() const {
    if (!IsBuilt()) CodeError("wgVMProfile::getBeta", __FILE__, __LINE__);
    return beta_;
}

bool wgVMProfile::GetRow(wgVMPRowBuffer& row, int i) const {
    row.Release();
    if (!IsBuilt()) {
        if (!error) CodeError("wgVMProfile::GetRow", __FILE__, __LINE__);
        return false;
    }
    if (!store_.Pin()) return false;

    row.store_ = &store_;
    row.imaginary_ = imaginary_;
    i = std::clamp(i, 0, grid_.nx);
    for (int quantity = 0; quantity < kQuantities; ++quantity) {
        row.re[quantity] = store_.Re(RowOf(quantity, i));
        row.im[quantity] = store_.Im(RowOf(quantity, i));
    }
    return true;
}

void wgVMProfile::MakeComplex() {
    if (!IsBuilt() || IsComplex() || !store_.AddImaginaryParts() || !store_.Pin()) return;
    for (const FieldComponent component : kFieldComponents) {
        if (!std::exchange(imaginary_[component], false)) continue;
        for (int i = 0; i <= grid_.nx; ++i)
            std::ranges::swap_ranges(store_.Re(RowOf(component, i)), store_.Im(RowOf(component, i)));
    }
    store_.Unpin();
}

void wgVMProfile::Scale(std::complex<double> factor) {
    if (factor.imag() != 0) MakeComplex();
    if (!IsBuilt() || !store_.Pin()) return;
    for (int row = 0; row < RowOf(wgVMPRowBuffer::kMaterial, 0); ++row) {
        const std::span<float> re = store_.Re(row), im = store_.Im(row);
        if (im.empty()) {
            for (float& value : re) value = ToStored(value * factor.real());
            continue;
        }
        for (std::size_t j = 0; j < re.size(); ++j) {
            const std::complex<double> value = std::complex<double>(re[j], im[j]) * factor;
            re[j] = ToStored(value.real());
            im[j] = ToStored(value.imag());
        }
    }
    store_.Unpin();
}
