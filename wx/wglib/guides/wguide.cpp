#include "wx/wglib/guides/wguide.h"

#include <algorithm>
#include <cmath>

#include "common/commands/ktcommand.h"
#include "common/materials/materbase.h"
#include "ui/projects/ktprojnode.h"
#include "wx/wglib/guides/wgrecord.h"
#include "wx/wglib/modes/wgevlist.h"

KT_IMPLEMENT_CLASS(WGuide, ktNodeObject)

namespace {

class VacuumMap final : public wgRixMap {
    void Eps(double, double, CStensor& out) override { out = 1.0; }
};

}  // namespace

wgMaterbaseRef& wgMaterbaseRef::operator=(Materbase* database) {
    if (database) database->Ref();
    if (database_) database_->UnRef();
    database_ = database;
    return *this;
}

WGuide::WGuide() : evlist(wgNewEVlist(this)) {
    RenewState();
}

WGuide::~WGuide() = default;

void WGuide::RenewState() {
    static constinit unsigned lastState = 0;
    state = static_cast<int>(++lastState);
}

void WGuide::SetWavelength(double wavelength, Materbase* database) {
    if (error) return;
    if (!(wavelength > 0)) return error.set("wavelength was <=0");
    if (database) database->Refresh();
    materbase = database;
    evlist->materbase = database;
    lambda = wavelength;
    RenewState();
}

void WGuide::SetMaterbase(Materbase* database) {
    materbase = database;
    evlist->SetWaveguide(this, database);
}

void WGuide::Clear() {
    temp = kTemperatureNotSet;
    kept.Clear();
    RenewState();
}

// Questions

void WGuide::GetSize(double& width, double& height) const {
    width = height = 0;
}

void WGuide::GetPMLWidths(double& left, double& right, double& bottom, double& top) const {
    left = right = bottom = top = 0;
}

bool WGuide::IsReal() const {
    return AllRegions(&wgRegion::IsLossless);
}

bool WGuide::AllIsotropic() const {
    return AllRegions(&wgRegion::IsIsotropic);
}

CheckSum WGuide::getCheckSum(int kind) const {
    CheckSum sum;
    if (kind == kSumDesign) {
        sum.Append(temp.GetValue());
        sum.Append(materbase ? materbase->GetFileDate() : 0);
        if (materbase) sum.Append(materbase->fileName.Chars());  // two files may have one date
        if (dispersionCentre != 0) sum.Append(dispersionCentre);
        AppendStructure(sum, kind);
    } else if (!error && lambda > 0) {
        AppendStructure(sum, kind == kSumReal || kind == kSumRealWithWalls ? kSumReal : kSumLossy);
        if (kind == kSumRealWithWalls || kind == kSumLossyWithWalls)
            for (const wgBCpars* wall : GetWalls()) sum.Append(wall->getCheckSum());
    }
    return sum;
}

KTString WGuide::GetLabel() const {
    return getOwnerNode() ? getOwnerNode()->getName() : KTString("waveguide");
}

bool WGuide::CheckFormulas() const {
    const KTString label = GetLabel();
    return temp.CheckEvaluates("temp", label) &&
           std::ranges::all_of(GetWalls(), [&](const wgBCpars* wall) { return wall->CheckFormulas(label); });
}

bool WGuide::CheckSizes() const {
    double width, height;
    GetSize(width, height);
    if (HasValidSizes() && width > 0 && height > 0 && std::isfinite(width) && std::isfinite(height)) return true;
    if (!error) error.set("waveguide has an empty slice or an invalid size\n");
    return false;
}

std::unique_ptr<wgRixMap> WGuide::NewRixMap() const {
    return std::make_unique<VacuumMap>();
}

void WGuide::SampleRixGrid(Array2d<float>& out, const wgGrid& grid, bool imaginary, int component,
                           bool subsample) const {
    if (error) return;
    wgGetRixWorkSp workSpace;
    const auto indexAt = [&](double x, double y) {
        CStensor eps;
        GetRix(eps, x, y, workSpace);
        const std::complex<double> index = std::sqrt(eps[component]);
        return imaginary ? index.imag() : index.real();
    };

    const int reach = subsample ? 1 : 0;
    const int samples = subsample ? 9 : 1;
    out.alloc(0, grid.nx, 0, grid.ny);
    for (int i = 0; i <= grid.nx; ++i) {
        for (int j = 0; j <= grid.ny; ++j) {
            double total = 0;
            for (int a = -reach; a <= reach; ++a)
                for (int b = -reach; b <= reach; ++b)
                    total += indexAt(grid.X(i) + a * grid.dx() / 3, grid.Y(j) + b * grid.dy() / 3);
            out[i][j] = static_cast<float>(total / samples);
        }
    }
}

Updatable* WGuide::GetCalcObject(int i) {
    switch (i) {
        case 1: return &evlist->stateStage;
        case 2: return &evlist->profilesStage;
        case 3: return &evlist->synthBetaStage;
        default: return nullptr;
    }
}

// Copies

void WGuide::SetToWeighted(const WGuide&, const WGuide&, const WeightType&, bool) {
    error.set("Cannot create weighted waveguide - only rectangular waveguides can be mixed\n");
}

void WGuide::OnCopy(const ktNodeObject& source, ktNodeObjCopyList&) {
    const auto& guide = static_cast<const WGuide&>(source);
    materbase = guide.materbase;
    temp.CopyFrom(GetNameSpace(), guide.temp);
    lambda = guide.lambda;
    dispersionCentre = guide.dispersionCentre;
    polishMode = guide.polishMode;
    analDerivs = guide.analDerivs;
    kept.CopyTextOf(guide.kept);
    if (copiesModes_)
        *evlist = *guide.evlist;
    else
        evlist->CopyParmsFrom(*guide.evlist);
    RenewState();
}

void WGuide::CloneWithoutModes(const WGuide& source, ktNameSpace* ns) {
    copiesModes_ = false;
    CloneFrom(source, nullptr, ns);
    copiesModes_ = true;
}

wgRef<WGuide> WGuide::NewCloneWithoutModes(ktNameSpace* ns) const {
    const wgRef<WGuide> clone(static_cast<WGuide*>(getClassInfo()->CreateObject().release()));
    clone->CloneWithoutModes(*this, ns);
    return clone;
}

// Events and statements

void WGuide::OnEvent(ktEvent& event, int datum) {
    // The end of a slab, or of its node, is not the guide's.
    if (event.id == KTEVT_DELETING || event.id == KTEVT_OBJDELETING) return;
    RenewState();
    ktNodeObject::OnEvent(event, datum);
}

void WGuide::SetParam(KTCommandElt& element, const char* value, const char* path) {
    ktNodeObject::SetParam(element, value, path);
    wgAnnounceChange(*this);
}

void WGuide::OnDeclareChildren() {
    DeclareChild(*evlist);
}

void WGuide::OnPublish() {
    PublishVar("evlist", *evlist, "mode list");
    wgPublishTemperature(*this, "temp", temp);
}

// The four walls

void wgBoxedGuide::GetPMLWidths(double& left, double& right, double& bottom, double& top) const {
    left = lhsbc.pml;
    right = rhsbc.pml;
    bottom = botbc.pml;
    top = topbc.pml;
}

void wgBoxedGuide::OnCopy(const ktNodeObject& source, ktNodeObjCopyList& list) {
    WGuide::OnCopy(source, list);
    const auto& guide = static_cast<const wgBoxedGuide&>(source);
    for (const auto wall : {&wgBoxedGuide::lhsbc, &wgBoxedGuide::rhsbc, &wgBoxedGuide::topbc, &wgBoxedGuide::botbc})
        (this->*wall).CopyFrom(GetNameSpace(), guide.*wall);
}

void wgBoxedGuide::WriteWalls(TextBlock& block) const {
    for (const wgBCpars* wall : {&lhsbc, &rhsbc, &topbc, &botbc}) block.WriteLine(wall->GetItems());
}

void wgBoxedGuide::ReadWalls(TextBlock& block) {
    for (wgBCpars* wall : {&lhsbc, &rhsbc, &topbc, &botbc}) wgRecord::ReadPart(block, *wall, GetNameSpace());
}

void wgBoxedGuide::OnPublish() {
    WGuide::OnPublish();
    for (wgBCpars* wall : {&lhsbc, &rhsbc, &topbc, &botbc}) wall->JoinDocument(*this);
    PublishVar("lhsbc", lhsbc, "left boundary condition");
    PublishVar("rhsbc", rhsbc, "right boundary condition");
    PublishVar("topbc", topbc, "top boundary condition");
    PublishVar("botbc", botbc, "bottom boundary condition");
}

void wgGetGuideBCs(wgBCpars& left, wgBCpars& right, wgBCpars& bottom, wgBCpars& top, const WGuide& guide) {
    const std::vector<const wgBCpars*> walls = guide.GetWalls();
    const bool isFibre = guide.GetKind() == WGuide::kFibre;
    for (std::size_t i = 0; wgBCpars * side : {&left, &right, &bottom, &top}) {
        side->CopyFrom(nullptr, *walls[isFibre ? 0 : i++]);
        if (isFibre && side->type != wgBCpars::kMagWall) side->type = wgBCpars::kMetal;
    }
}
