#include "wx/wglib/guides/fwguide.h"

#include "common/commands/valuelimits.h"
#include "ktnr/functions/ktspline.h"
#include "wx/wglib/guides/layerlist.h"

KT_IMPLEMENT_CLASS(FWGuide, WGuide)

namespace {

constexpr TBlockSig kSignature{"fwguide", 1, 0};
constexpr char kTemplate[] = R"(begin <fwguide(1.0)>
  "" -1000 // "material database file" temperature[C] (-1000=default)
  1 0 0 // outer boundary: type(1=METAL,2=MAGWALL,4=TRANSPARENT) impedance pml[um]
  0 1 1 50 0 1 // subtype(0=step,1=gauss,2=spline) gaus_sigma gaus_neff spline_nseg rixbase aspect
  1 // size[um] "material" mx my nr11 nr22 nr33 alphaCM11 alphaCM22 alphaCM33 cfseg cornerp T ex ey "flags"
end
)";

constexpr int kMostRings = 1'000'000;

auto ProfileItems(auto& f) {
    return std::tie(f.subtype, f.gaus_sigma, f.gaus_neff, f.spline_nseg, f.rixbase, f.aspect);
}

/// Index (first curve) and loss (second) over the radius, from corner to corner. Two points at one radius make a step.
std::vector<CSpline> RadialSplines(const List<wgLayer>& layers) {
    std::vector<CSpline> splines;
    std::vector<CSplineData> points;
    const auto finishStretch = [&] {
        if (points.size() > 1) splines.emplace_back(points.data(), static_cast<int>(points.size()), "fibre", true);
        points.clear();
    };

    double radius = 0;
    for (const wgLayer& layer : layers) {
        if (!(layer.size > 0)) finishStretch();
        radius += std::max(0.0, layer.size.GetValue());
        const CSplineData point{radius, layer.nr.xx, layer.alpha.xx};
        points.push_back(point);
        if (layer.cornerp) {
            finishStretch();
            points.push_back(point);
        }
    }
    finishStretch();
    return splines;
}

}  // namespace

FWGuide::FWGuide() {
    SetMaterbase(nullptr);
}

// The radial profile

void FWGuide::SetWavelength(double wavelength, Materbase* database) {
    WGuide::SetWavelength(wavelength, database);
    for (wgLayer& layer : layers) layer.SetWavelength(wavelength, database, temp, dispersionCentre);
    if (error) return;
    if (subtype == kSpline)
        MakeSplineProfile();
    else
        MakeLayerProfile(subtype == kGaussian ? std::min(1, layers.size()) : layers.size());
}

void FWGuide::AllocProfile(int rings) {
    nprof = rings;
    profSize.alloc(1, rings);
    profEps.alloc(1, rings);
}

void FWGuide::MakeLayerProfile(int rings) {
    AllocProfile(rings);
    for (int ring = 1; ring <= rings; ++ring) {
        profSize[ring] = layers[ring].size;
        profEps[ring] = layers[ring].eps;
    }
}

void FWGuide::MakeSplineProfile() {
    const std::vector<CSpline> splines = RadialSplines(layers);
    if (splines.empty()) return MakeLayerProfile(layers.size());

    AllocProfile(std::clamp(spline_nseg, 1, kMostRings));
    const double step = GetOuterRadius() / nprof;
    auto spline = splines.begin();
    for (int ring = 1; ring <= nprof; ++ring) {
        const double middle = (ring - 0.5) * step;
        while (middle > spline->xMax() && spline + 1 != splines.end()) ++spline;
        const double radius = std::clamp(middle, spline->xMin(), spline->xMax());
        profSize[ring] = step;
        profEps[ring] = wgPermittivity(spline->CalcY1(radius), spline->CalcY2(radius), lambda);
    }
}

int FWGuide::FindRing(double x, double y) const {
    const double outer = GetOuterRadius();
    const double radius = std::hypot(x / GetAspect() - outer, y * GetAspect() - outer);
    int ring = 0;
    for (double end = 0; ring < nprof && (ring == 0 || end < radius);) end += profSize[++ring];
    return ring;
}

// Questions

double FWGuide::GetOuterRadius() const {
    return subtype == kGaussian && !layers.empty() ? layers[1].size.GetValue() : wgLayers::TotalSize(layers);
}

double FWGuide::GetAspect() const {
    constexpr double kInPlaceOfZero = 1e-10;
    return aspect > 0 ? aspect.GetValue() : kInPlaceOfZero;
}

void FWGuide::GetSize(double& width, double& height) const {
    width = 2 * GetOuterRadius() * GetAspect();
    height = 2 * GetOuterRadius() / GetAspect();
}

bool FWGuide::AllRegions(const std::function<bool(const wgRegion&)>& test) const {
    return std::ranges::all_of(layers, test);
}

bool FWGuide::AllIsotropic() const {
    return (subtype != kStepIndex && subtype != kSpline) || WGuide::AllIsotropic();
}

bool FWGuide::HasValidSizes() const {
    return wgLayers::HaveValidSizes(layers);
}

void FWGuide::AppendStructure(CheckSum& sum, int kind) const {
    sum.Append(subtype);
    for (const ktParameter<double>* value : {&aspect, &gaus_sigma, &gaus_neff}) sum.Append(value->GetValue());
    sum.Append(spline_nseg);
    for (const wgLayer& layer : layers) {
        sum.Append(layer.size.GetValue());
        sum.Append(layer.cornerp);
        layer.AppendCheckSum(sum, kind);
    }
}

bool FWGuide::CheckFormulas() const {
    const KTString label = GetLabel();
    return WGuide::CheckFormulas() && aspect.CheckEvaluates("aspect", label) && wgLayers::CheckFormulas(layers, label);
}

// Copies, the record and statements

void FWGuide::Clear() {
    WGuide::Clear();
    layers.unalloc();
    AllocProfile(0);
}

void FWGuide::OnCopy(const ktNodeObject& source, ktNodeObjCopyList& list) {
    const auto& fibre = static_cast<const FWGuide&>(source);
    ktNameSpace* ns = GetNameSpace();
    wgLayers::Copy(layers, fibre.layers, ns);
    bc.CopyFrom(ns, fibre.bc);
    wgRecord::CopyItems(ProfileItems(*this), ProfileItems(fibre), ns);
    AllocProfile(fibre.nprof);
    std::ranges::copy(fibre.profSize, profSize.begin());
    std::ranges::copy(fibre.profEps, profEps.begin());
    WGuide::OnCopy(source, list);
}

bool FWGuide::ReadTB(TextBlock& block, KTString* matFile) {
    if (!block.CheckStartRead(kSignature)) return false;
    Clear();
    ktNameSpace* ns = GetNameSpace();
    KTString database;
    wgRecord::ReadLine(block, std::tie(matFile ? *matFile : database, temp), ns);
    wgRecord::SettleTemperature(temp);
    wgRecord::ReadPart(block, bc, ns);
    wgRecord::ReadLine(block, ProfileItems(*this), ns);
    wgLayers::Read(block, layers, ns);
    block.EndRead();
    *kept.Ensure() = block;
    return !error;
}

bool FWGuide::WriteTB(TextBlock& block, const KTString* matFile) const {
    const KTString database = matFile ? *matFile : KTString();
    wgRecord::StartWrite(block, kSignature, kept, kTemplate);
    wgRecord::WriteLine(block, std::tie(database, temp));
    block.WriteLine(bc.GetItems());
    wgRecord::WriteLine(block, ProfileItems(*this));
    wgLayers::Write(block, layers);
    block.EndWrite();
    return !error;
}

void FWGuide::OnPublish() {
    WGuide::OnPublish();
    if (IsAskedFor("layers"))
        for (wgLayer& layer : layers) layer.JoinDocument(*this);
    bc.JoinDocument(*this);

    PublishList("layers", layers, "layers, from the centre outwards");
    PublishVar("bc", bc, "outer boundary condition");
    ktPublishInRange(*this, "subtype", subtype, {0, 2}, "0=step-ne, 1=gauss-P, 2=spline-ne");
    PublishVar("gaus_sigma", gaus_sigma, "width of the gaussian profile");
    PublishVar("gaus_neff", gaus_neff, "effective index of the gaussian profile");
    ktPublishInRange(*this, "spline_nseg", spline_nseg, {1}, "rings of the spline profile");
    PublishVar("rixbase", rixbase, "base RIX of imported RIX profile");
    PublishVar("aspect", aspect, "aspect parameter of the window");
}
