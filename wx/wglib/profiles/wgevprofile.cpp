/*
 * Builds the field of a mode on a grid, scales it to unit power and keeps it until it is reset. An
 * update first declares the resolution and the mode as inputs, then looks for an equal profile in
 * the pool, and only if there is none has the engine build one, which it normalises and offers to
 * others. Field lines take another path: they ask the engine directly for the points and divide by
 * the same factor, so that they agree with the profile. The commands published to scripts lead
 * into these same two paths.
 */
#include "wx/wglib/profiles/wgevprofile.h"

#include <optional>

#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "wx/wglib/engines/wgcalcengine.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/guides/wguide.h"
#include "wx/wglib/modes/wgeval.h"
#include "wx/wglib/profiles/modecommandscope.h"
#include "wx/wglib/profiles/profilepool.h"
#include "wx/wglib/profiles/wgvmprofile.h"

namespace {

/// The engine's own factor is exact; the power on the grid serves where there is none.
void NormaliseToUnitPower(wgVMProfile& profile, wgCalcEngine& engine) {
    double factor = 0;
    const bool byEngine = engine.getNormFact(factor);
    const std::complex<double> divisor = byEngine ? factor : profile.normalise(false);
    // A divisor of zero leaves the samples as they are.
    if (divisor != 0.0) profile.Scale(1.0 / divisor);

    // Measured after scaling, so it shows how far the power on the grid is from the engine's.
    // Without an engine factor it would only compare the grid with itself, hence 1.
    const std::complex<double> remaining = byEngine ? profile.normalise(false) : 1;
    // Both are stored as powers, the squares of field factors. A grid power of 4 gives the divisor
    // 2, fields halved, and 4 stored here.
    profile.appliedFactor = divisor * divisor;
    profile.secondFactor = remaining * remaining;
    profile.normalisation = byEngine ? wgVMProfile::Normalisation::kEngineFactor : wgVMProfile::Normalisation::kOwnNorm;
}

}  // namespace

/// Gives one component of the mode straight from its engine, at the scale of the profile.
class wgEVprofile::LineSampler {
public:
    /// Sizes the result, and makes the engine ready. A failure is in `error`.
    LineSampler(wgEVprofile& profile, FieldLine& result, int cpt, int nseg) {
        if (error) return;
        // The cast gives null for a missing engine as well as for one of another kind, so one test
        // below covers both.
        engine_ = dynamic_cast<wgRCalcEngine*>(profile.getwgCE());
        if (error) return;
        if (!engine_ || !profile.owner)
            CodeError("wgEVprofile::SetFieldLine", __FILE__, __LINE__);
        else if (!profile.owner->MatchesGuide(*engine_->guide))
            error.set("mode not up to date\n");
        else if (nseg < 1 || nseg > kMostSegments)
            error.set("bad nseg\n");
        if (error) return;

        // Holds nseg + 1 points, from 0 to nseg; the limits on `nseg` must therefore be checked
        // before.
        result.alloc(0, nseg);
        if (cpt < 1 || cpt > std::ssize(kFieldComponents)) {
            error.set("unknown component");
            return;
        }
        component_ = kFieldComponents[cpt - 1];
        Prepare(profile);
    }

    /// The points of a vertical line, from `out` on.
    void Sample(double x, double y1, double y2, int segments, std::span<std::complex<double>> out) {
        line_.Clear(segments);
        engine_->AmplitudeLine(x, y1, y2, segments, line_, FlagOf(component_));
        // The engine delivers a component as plain values plus a mark that they are to be
        // multiplied by i, which is done here.
        const std::complex<double> unit = line_.imaginary[component_] ? std::complex<double>(0, 1) : 1;
        // `out` sets the number of points taken, and may be shorter than the line: SetFieldLineY
        // asks for one segment and keeps its first point.
        for (std::size_t k = 0; k < out.size(); ++k) out[k] = unit * line_.values[component_][k] / divisor_;
    }

private:
    static constexpr int kMostSegments = 10'000'000;

    void Prepare(wgEVprofile& profile) {
        engine_->SetCalcParms(profile.owner->svp);
        engine_->SetEval(*profile.owner, wgCalcEngine::kWholeMode);
        engine_->Evaluate();
        if (error) return;

        // Makes the same choice as NormaliseToUnitPower. Without an engine factor the scale is
        // known only from the grid, so the whole profile has to be up to date first; the root
        // turns the stored power back into a field factor.
        if (double factor = 0; engine_->getNormFact(factor)) {
            divisor_ = factor;
        } else {
            profile.Update();
            if (!error) divisor_ = std::sqrt(profile.vmp_->appliedFactor);
        }
        // Matches the profile, which is left unscaled in this case.
        if (divisor_ == 0.0) divisor_ = 1;
    }

    wgRCalcEngine* engine_ = nullptr;
    FieldComponent component_ = kEx;
    std::complex<double> divisor_ = 1;
    wgFieldLine line_{1};
};

KT_IMPLEMENT_CLASS(wgEVprofile, Updatable)

wgEVprofile& wgEVprofile::operator=(const wgEVprofile& other) {
    Updatable::operator=(other);
    vmp_ = other.vmp_;
    nx = other.nx;
    ny = other.ny;
    autoReset_ = other.autoReset_;
    UseEngine(nullptr);
    return *this;
}

wgVMProfile* wgEVprofile::GetVMP() const {
    return vmp_ && vmp_->IsBuilt() ? vmp_.get() : nullptr;
}

wgCalcEngine* wgEVprofile::getwgCE() {
    if (!engineCache) return engine;
    // The cache takes precedence, and its engine is also remembered in `engine`. The owner is
    // needed because its parameters name the solver.
    if (owner) return engine = engineCache->GetEngine(owner->svp.solvid);
    CodeError("wgEVprofile::getwgCE", __FILE__, __LINE__);
    return nullptr;
}

void wgEVprofile::UseEngine(wgCalcEngine* newEngine) {
    engine = newEngine;
    engineCache = nullptr;
}

wgGrid wgEVprofile::MakeGrid(const WGuide& guide, const wgSolverParms& parms, int nx, int ny) {
    double width, height, left = 0, right = 0, bottom = 0, top = 0;
    guide.GetSize(width, height);
    if (parms.IsComplex()) guide.GetPMLWidths(left, right, bottom, top);
    // The guide spans 0 to its width and the layers lie outside it: a width of 4 with layers of 1
    // gives -1 to 5. `0 - left` yields 0 where a plain minus sign would yield -0.
    return {nx, ny, 0 - left, width + right, 0 - bottom, height + top};
}

void wgEVprofile::OnDeclareChildren() {
    if (!owner) return CodeError("wgEVprofile::OnDeclareChildren", __FILE__, __LINE__);
    if (!GetVMP()) sum = {};  // also one that was lost with its cache file is built again
    // With the resolution in the check sum, a change of nx or ny causes a new build and cannot
    // match a pooled profile of another size.
    if (CheckSum* inputs = getEvtCsum()) {
        inputs->Append(nx);
        inputs->Append(ny);
    }
    DeclareChild(*owner);
}

void wgEVprofile::OnEvaluate() {
    if (error) return;
    if (WgSolverSettings.TracesEvaluations()) lprintf("evaluating wgEVprofile:nx=%d, ny=%d\n", nx, ny);

    const CheckSum inputs = getUpdatedCheckSum();
    if (std::shared_ptr<wgVMProfile> shared = wgVMPFind(inputs, owner->getBeta())) {
        vmp_ = std::move(shared);
        return;
    }

    wgCalcEngine* builder = getwgCE();
    if (error) return;
    if (!builder) return CodeError("wgEVprofile::OnEvaluate", __FILE__, __LINE__);
    if (!owner->MatchesGuide(*builder->guide)) return error.set("unable to build profile\n");

    // Lets go of the old profile before the new one takes memory. If the build fails, none is left
    // behind.
    vmp_.reset();
    auto profile = std::make_shared<wgVMProfile>();
    profile->Build(MakeGrid(*builder->workGuide, owner->svp, nx, ny), *owner, *builder, kAllFields);
    if (!error) NormaliseToUnitPower(*profile, *builder);
    if (error) return;
    // Comes after normalisation, because another mode may pick the profile up from here on and
    // would otherwise see unscaled samples.
    wgVMPShare(inputs, profile);
    vmp_ = std::move(profile);
}

void wgEVprofile::SetFieldLineX(FieldLine& line, int cpt, double x, double y1, double y2, int nseg) {
    LineSampler sampler(*this, line, cpt, nseg);
    if (!error) sampler.Sample(x, y1, y2, nseg, {line.begin(), line.end()});
}

void wgEVprofile::SetFieldLineY(FieldLine& line, int cpt, double y, double x1, double x2, int nseg) {
    LineSampler sampler(*this, line, cpt, nseg);
    // The engine samples vertical lines only, so each point is a vertical line of zero length with
    // a call of its own. From x1 = 0 to x2 = 3 with nseg = 6, i = 2 gives x = 1. A bad `nseg` sets
    // `error`, so the division is not reached with zero.
    for (int i = 0; i <= nseg && !error; ++i) sampler.Sample(x1 + i * (x2 - x1) / nseg, y, y, 1, {&line[i], 1});
}

void wgEVprofile::OnMessage(KTMessage& message) {
    if (message.code == kSetAutoReset)
        autoReset_ = *static_cast<const bool*>(message.data1);
    else if (message.code != kAutoReset)
        Updatable::OnMessage(message);
    else if (autoReset_)
        ResetTop();
}

void wgEVprofile::OnReset() {
    // Drops only this holder's share; other modes that use the same profile keep it.
    vmp_.reset();
}

void wgEVprofile::FieldLineCommand(KTCommandArgList& call, bool vertical) {
    const int cpt = call[1];
    const double position = call[2], from = call[3], to = call[4];
    const int nseg = call[5];
    // Converting the arguments may have failed, so this comes before the mode is touched.
    if (error) return;

    const wgModeCommandScope scope(call, owner);
    if (vertical)
        SetFieldLineX(fieldLine_, cpt, position, from, to, nseg);
    else
        SetFieldLineY(fieldLine_, cpt, position, from, to, nseg);
}

void wgEVprofile::OnPublish() {
    Updatable::OnPublish();
    // Scripts see "data" only while a built profile exists.
    if (wgVMProfile* profile = GetVMP()) PublishVar("data", *profile, "array data", kReadOnly);
    ktPublishInRange(*this, "nx", nx, {1}, "X resolution of profile");
    ktPublishInRange(*this, "ny", ny, {1}, "Y resolution of profile");
    PublishObj("fieldline", PublishContainerArray1d(fieldLine_), "filled by setfieldlinex,setfieldliney", kReadOnly);
    PublishFunction(
        "update",
        [this](KTCommandArgList& call) {
            if (const wgModeCommandScope scope(call, owner); scope) Update();
        },
        "(): build array data");
    PublishFunction(
        "unalloc", [this] { ResetTop(); }, "(): unalloc array data");
    PublishFunction(
        "setfieldlinex", [this](KTCommandArgList& call) { FieldLineCommand(call, true); },
        "(cpt,x,y1,y2,nseg): sets fieldline to field cpt on a vert. line. cpt=1->6 for ex,ey,ez,hx,hy,hz. "
        "Must call update first");
    PublishFunction(
        "setfieldliney", [this](KTCommandArgList& call) { FieldLineCommand(call, false); },
        "(cpt,y,x1,x2,nseg): sets fieldline to field cpt on a horiz. line. cpt=1->6 for ex,ey,ez,hx,hy,hz. "
        "Must call update first");
}
