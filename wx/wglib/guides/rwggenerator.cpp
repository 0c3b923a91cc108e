/*
 * Turns a guide of any kind into a rectangular one at a given wavelength and keeps the result as
 * text. OnDeclareChildren adds the source, the wavelength and the numeric options to the checksum.
 * OnEvaluate then either clones the source or has it cut into slices, which Build turns into
 * slabs, and writes the target into parms.genText. That text is what gets saved, and loading reads
 * it back into the target without a new cut. The target must be set before either, and it and the
 * source must outlive the generator.
 */
#include "wx/wglib/guides/rwggenerator.h"

#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "common/numbers/constants.h"
#include "wx/wglib/guides/rwgcutting.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/guides/staterecord.h"

KT_IMPLEMENT_CLASS(RWGGenerator, Updatable)

namespace {

constexpr int kLongestText = 100'000'000;

auto Numbers(auto& p) {
    return std::tie(p.resx, p.resy, p.segx, p.segy, p.nxHint, p.nyHint, p.genMode);
}

wgLayer LayerOf(const wgCutSlice::Layer& cut, double lambda) {
    constexpr double kMicronsPerCentimetre = 1e4;
    wgLayer layer;
    layer.size = cut.size;
    layer.cfseg = cut.cfseg;
    for (int i = 1; i <= 3; ++i) {
        const std::complex<double> index = std::sqrt(cut.eps[i]);
        layer.nr[i] = index.real();
        // An imaginary index k means a power loss of 4*pi*k/lambda, per um as lambda is in um. For
        // k = 0.001 at 1.55 um that is 0.0081 per um, or about 81 per cm.
        layer.alphaCM[i] = 4 * physics::kPi * index.imag() / lambda * kMicronsPerCentimetre;
    }
    return layer;
}

void Build(RWGuide& target, const std::vector<wgCutSlice>& slices, const WGuide& source) {
    target.Clear();
    for (int n = 1; const wgCutSlice& slice : slices) {
        target.InsertSlice(n);
        target.SetSliceWidth(n, slice.width);
        List<wgLayer>& layers = target.slices[n++].slab->layers;
        for (const wgCutSlice::Layer& layer : slice.layers) layers.append(LayerOf(layer, source.lambda));
    }
    wgGetGuideBCs(target.lhsbc, target.rhsbc, target.botbc, target.topbc, source);
    target.temp = source.temp.GetValue();
}

}  // namespace

RWGGenerator::RWGGenerator(WGuide* source) : source_(source) {
    stateVersion = 1;
}

void RWGGenerator::SetParms(const wgRWGGenParms& options) {
    // Goes through the tie so that genText, the result of the last run, stays.
    Numbers(parms) = Numbers(options);
}

void RWGGenerator::OnDeclareChildren() {
    CheckSum* inputs = getEvtCsum();
    if (!inputs) return;
    // The values too: a database or a profile file may have changed under its name.
    if (lambda > 0) source_->SetWavelength(lambda, source_->materbase);
    inputs->Append(source_->getCheckSum(kSumDesign));
    inputs->Append(source_->getCheckSum(kSumLossyWithWalls));
    inputs->Append(lambda);
    std::apply([&](auto... number) { (inputs->Append(number), ...); }, Numbers(parms));
}

void RWGGenerator::OnEvaluate() {
    if (!target) return CodeError("RWGGenerator", __FILE__, __LINE__);
    source_->SetWavelength(lambda, source_->materbase);
    if (error || !source_->CheckSizes()) return;

    if (source_->GetKind() == WGuide::kRectangular && parms.genMode == wgRWGGenParms::kPerElement) {
        target->CloneWithoutModes(*source_);
    } else {
        const std::vector<wgCutSlice> slices = wgCutIntoSlices(*source_, parms);
        // InsertSlice does nothing once an error is set, so Build would reach for slices that do
        // not exist.
        if (error) return;
        Build(*target, slices, *source_);
    }
    target->SetWavelength(lambda, source_->materbase);
    parms.genText.Clear();
    target->WriteTB(*parms.genText.Ensure());
}

void RWGGenerator::OnSaveState(FILE* file) {
    const std::string_view text = parms.genText.Ensure()->Text();
    wgState::PutSequence(file, text.data(), static_cast<int>(text.size()));
}

bool RWGGenerator::OnLoadState(FILE* file, int) {
    const std::optional<int> length = wgState::GetCount(file, 1);
    // The length comes from the file, so it is limited before the text is allocated.
    if (!target || !length || *length > kLongestText) return false;
    std::string text(*length, '\0');
    if (!wgState::GetElements(file, text.data(), *length)) return false;

    // A damaged line would leave a layer at its default.
    const int syntaxErrorsBefore = GetSyntaxErrCount();
    TextBlock& block = *parms.genText.Ensure();
    if (!block.LoadBlock(text.c_str()) || !target->ReadTB(block) || GetSyntaxErrCount() != syntaxErrorsBefore)
        return false;
    // ReadTB leaves a slab that is named by a path unset. It has to be found first, or the
    // wavelength would not reach it.
    target->ResolveSlabs();
    if (lambda > 0) target->SetWavelength(lambda, source_->materbase);
    return !error;
}
