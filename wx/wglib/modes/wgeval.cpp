/*
 * Keeps one mode together: solver parameters, eigenvalue, eigenvector and the checksums of the
 * guide it was found in. The parameters have to be set first, because whether they name a complex
 * solver decides how the vector is packed and unpacked and which guide checksums are taken. Those
 * checksums later tell whether a guide still fits the mode, and they feed the checksum on which
 * derived results depend. Saving and loading share one fixed field order. Comparison goes from
 * cheap tests on parameters and numbers to the built profiles, which need an engine.
 */
#include "wx/wglib/modes/wgeval.h"

#include <algorithm>
#include <array>

#include "common/commands/ktcommand.h"
#include "common/numbers/constants.h"
#include "wx/wglib/engines/complexmath.h"
#include "wx/wglib/engines/wgcalcengine.h"
#include "wx/wglib/engines/wgenginecache.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/guides/staterecord.h"
#include "wx/wglib/profiles/wgvmprofile.h"

KT_IMPLEMENT_CLASS(wgEval, Checkable)

namespace {

constexpr std::array<char, 4> kRecordMarker{'+', '+', '+', '+'};
constexpr int kLongestSolverText = 100'000;

// The first versions of the mode record that have these fields.
constexpr int kOldestRecord = 13;
constexpr int kWithCurvature = 15;
constexpr int kWithTextLength = 16;
constexpr int kWithSymmetries = 17;
constexpr int kWithEffectiveArea = 19;

// Fields that an older record lacks become 0. Returns false for a short file, an overlong text or
// a wavelength that is not positive and finite; by then parms may be partly overwritten.
bool ReadSolverParms(FILE* file, int version, wgSolverParms& parms) {
    constexpr int kOldTextLength = 100;
    double lambda = 0, curvature = 0;
    parms.hsymmetry = parms.vsymmetry = 0;
    if (!wgState::Get(file, lambda) || (version >= kWithCurvature && !wgState::Get(file, curvature)) ||
        !wgState::Get(file, parms.solvid) ||
        (version >= kWithSymmetries && !wgState::Get(file, parms.hsymmetry, parms.vsymmetry)))
        return false;
    parms.lambda = lambda;
    parms.hCurv = curvature;

    // Before version 16 the text has no count in front and fills 100 bytes. Taking it through
    // c_str() below ends it at the first null byte, so the padding is dropped.
    const std::optional<int> length = version >= kWithTextLength ? wgState::GetCount(file, 1) : kOldTextLength;
    if (!length || *length > kLongestSolverText) return false;
    std::string text(*length, '\0');
    if (!wgState::GetElements(file, text.data(), *length)) return false;
    parms.buff = text.c_str();
    return lambda > 0 && std::isfinite(lambda);
}

bool ReadNumbers(FILE* file, Array1d<int>& numbers) {
    const std::optional<int> count = wgState::GetCount(file, sizeof(int));
    if (count) numbers.alloc(1, *count);
    return count && numbers.read(file);
}

/// Whether the two have the same profile but for a phase.
bool HaveSameProfile(wgEval a, wgEval b, wgCalcEngine& engine) {
    constexpr double kOverlapTolerance = 0.01;
    // An overlap needs both profiles on the same grid, so each direction takes the larger size: 50
    // x 80 and 60 x 40 both become 60 x 80. The modes are passed by value, so the caller's sizes
    // and engines stay as they are.
    a.profile.nx = b.profile.nx = std::max(a.profile.nx, b.profile.nx);
    a.profile.ny = b.profile.ny = std::max(a.profile.ny, b.profile.ny);
    for (wgEval* mode : {&a, &b}) {
        mode->profile.UseEngine(&engine);
        mode->profile.Update();
    }
    if (error) return false;
    return a.getVMP() == b.getVMP() ||
           std::abs(std::abs(wgCalcVMPOverlap(*a.getVMP(), *b.getVMP())) - 1) < kOverlapTolerance;
}

}  // namespace

wgEval::wgEval(bool detachedProfile)
    : profile(detachedProfile ? nullptr : this),
      synthBeta(this),
      farField(this),
      modedata(this),
      detachedProfile_(detachedProfile) {}

// Runs the normal constructor first, so that the members that point to their owner get this mode
// and not the other one. The copy is never detached, even if the other is.
wgEval::wgEval(const wgEval& other) : wgEval() {
    *this = other;
}

wgEval& wgEval::operator=(const wgEval& other) {
    if (this == &other) return *this;
    Checkable::operator=(other);
    svp = other.svp;
    structureSum = other.structureSum;
    guideStateSum = other.guideStateSum;
    eigenvalue_ = other.eigenvalue_;
    evec_ = other.evec_;
    evecSum_ = other.evecSum_;
    solutionData = other.solutionData;
    solutionData2 = other.solutionData2;
    bad = other.bad;

    // If either side is detached, only the grid sizes are carried over and the engine is dropped.
    if (detachedProfile_ || other.detachedProfile_) {
        profile.nx = other.profile.nx;
        profile.ny = other.profile.ny;
        profile.UseEngine(nullptr);
    } else {
        profile = other.profile;
    }
    synthBeta.inputSum = other.synthBeta.inputSum;
    synthBeta.SetCheckSum(other.synthBeta.GetCheckSum());
    modedata = other.modedata;
    // Set after the assignment, so that the owner is this mode whatever the assignment copied.
    modedata.owner = this;
    return *this;
}

// The eigenvalue

double wgEval::ko() const {
    if (svp.lambda > 0) return physics::kTwoPi / svp.lambda;
    CodeError("wgEval::ko", __FILE__, __LINE__);
    // After the error is reported, 1 keeps divisions by ko() finite.
    return 1;
}

std::complex<double> wgEval::getBeta() const {
    return wgSqrtBranch(eigenvalue_);
}

std::complex<double> wgEval::GetEv() const {
    return {wgEvToShown(eigenvalue_.real(), svp.lambda), wgEvToShown(eigenvalue_.imag(), svp.lambda)};
}

std::complex<double> wgEval::eval() const {
    const std::complex<double> beta = getBeta();
    return {wgBetaToShown(beta.real(), svp.lambda), wgBetaToShown(beta.imag(), svp.lambda)};
}

double wgEval::ShownIndex() const {
    // The sign is kept apart from the root: a shown eigenvalue of -4 gives -2 for a real solver.
    return svp.IsComplex() ? std::sqrt(GetEv()).real() : std::copysign(std::sqrt(std::abs(reval())), reval());
}

void wgEval::Set(double re, double im, const wgSolverParms& parms) {
    svp.CopyFrom(nullptr, parms);
    eigenvalue_ = {re, im};
    // The mode data were worked out for the former eigenvalue. The vector and the guide checksums
    // are left alone here.
    modedata.flags = 0;
}

void wgEval::SetEv(const std::complex<double>& shown, const wgSolverParms& parms) {
    // Converts with the wavelength of parms, since svp still holds the old one until Set has run.
    Set(wgShownToEv(shown.real(), parms.lambda), wgShownToEv(shown.imag(), parms.lambda), parms);
}

// The eigenvector

void wgEval::StoreEvec(Vector<double> vector) {
    evec_ = std::move(vector);
    // In one piece: a vector has a million elements, and this sum is never stored.
    const std::string_view bytes(reinterpret_cast<const char*>(evec_.begin()), evec_.get_dim() * sizeof(double));
    // Emptied first, or the sum would also depend on the vectors stored before.
    evecSum_ = {};
    evecSum_.Append(static_cast<long>(std::hash<std::string_view>()(bytes)));
}

void wgEval::setEvec(const Vector<double>& vector) {
    if (error) return;
    // The solver in svp must be set before the vector, since it decides which overload is
    // accepted. An empty vector is refused as well.
    if (svp.IsComplex() || vector.get_dim() == 0) return CodeError("wgEval::setEvec", __FILE__, __LINE__);
    StoreEvec(vector);
    modedata.flags = 0;
}

void wgEval::setEvec(const Vector<std::complex<double>>& vector) {
    if (error) return;
    if (!svp.IsComplex() || vector.get_dim() == 0) return CodeError("wgEval::setEvec", __FILE__, __LINE__);
    Vector<double> parts(2 * vector.get_dim());
    for (int i = 1; i <= vector.get_dim(); ++i) {
        // Indices start at 1, so element 3 goes to places 5 and 6.
        parts[2 * i - 1] = vector[i].real();
        parts[2 * i] = vector[i].imag();
    }
    StoreEvec(std::move(parts));
    modedata.flags = 0;
}

void wgEval::getEvec(Vector<double>& vector) const {
    if (!HasEvec()) return CodeError("wgEval::getEvec", __FILE__, __LINE__);
    if (!svp.IsComplex()) {
        vector = evec_;
        return;
    }
    vector.alloc(evec_.get_dim() / 2);
    // Takes the odd places only: the imaginary parts of a complex mode are dropped.
    for (int i = 1; i <= vector.get_dim(); ++i) vector[i] = evec_[2 * i - 1];
}

void wgEval::getEvec(Vector<std::complex<double>>& vector) const {
    if (!HasEvec()) return CodeError("wgEval::getEvec", __FILE__, __LINE__);
    const bool isComplex = svp.IsComplex();
    // 200 stored numbers are 100 elements for a complex solver and 200 for a real one.
    vector.alloc(evec_.get_dim() / (isComplex ? 2 : 1));
    for (int i = 1; i <= vector.get_dim(); ++i)
        vector[i] = isComplex ? std::complex<double>(evec_[2 * i - 1], evec_[2 * i]) : evec_[i];
}

bool wgEval::HasSameEvec(const wgEval& other) const {
    return std::ranges::equal(evec_, other.evec_);
}

// What the mode belongs to

void wgEval::TakeCheckSums(const WGuide& guide) {
    // synthBeta gets the lossy sum even for a real solver, whereas structureSum follows the kind
    // of solver. svp must therefore be set already.
    synthBeta.inputSum = guide.getCheckSum(kSumLossy);
    structureSum = svp.IsComplex() ? synthBeta.inputSum : guide.getCheckSum(kSumReal);
    guideStateSum = guide.getCheckSum(svp.IsComplex() ? kSumLossyWithWalls : kSumRealWithWalls);
}

bool wgEval::MatchesGuide(WGuide& guide) const {
    // The wavelength is set before the sum is taken, so that guide and mode are compared at the
    // same one. The kind of sum is chosen as in TakeCheckSums; otherwise an unchanged guide would
    // not match.
    guide.SetWavelength(svp.lambda, guide.materbase);
    return !error && guide.getCheckSum(svp.IsComplex() ? kSumLossy : kSumReal) == structureSum;
}

wgVMProfile* wgEval::getVMP() const {
    wgVMProfile* built = profile.GetVMP();
    if (!built) CodeError("wgEval::getVMP", __FILE__, __LINE__);
    return built;
}

wgCalcEngine* wgEval::GetEngine() const {
    return profile.engineCache ? profile.engineCache->GetEngine(svp.solvid) : profile.engine;
}

void wgEval::OnDeclareChildren() {
    CheckSum* inputs = getEvtCsum();
    if (!inputs) return;
    inputs->Append(guideStateSum);
    inputs->Append(wgSolverParmsCheckSum(svp));
    inputs->Append(eigenvalue_);
    for (const int number : solutionData) inputs->Append(number);
    for (const int number : solutionData2) inputs->Append(number);
    // Stands for the whole vector, which need not be run through again. structureSum, bad and the
    // mode data are not part of this checksum.
    inputs->Append(evecSum_);
}

void wgEval::OnPublish() {
    KTObject::OnPublish();
    // Uses the stored eigenvalue and ko(), so unlike eval() it does not depend on how eigenvalues
    // are shown.
    const auto effectiveIndex = [this] { return getBeta() / ko(); };
    PublishFunction("beta", &wgEval::getBeta, "[1/um] propagation constant");
    PublishFunction("neff", effectiveIndex, "effective index");
    PublishVar("modedata", modedata, "mode data", kReadOnly);
    PublishVar("profile", profile, "profile arrays");
    PublishVar("solvid", svp.solvid, "solver that generated this mode", kReadOnly);
    wgCalcEngines.GetInfo(svp.solvid).PublishParms(*this);
}

// The record

void wgEval::OnSaveState(FILE* file) {
    // Keeps the byte that OnLoadState reads after the flags. Any change of order or type here
    // needs a new kRecordVersion and a version test in OnLoadState.
    constexpr char kUnusedByte = 0;
    const wgModeData& data = modedata;
    wgState::Put(file, kRecordMarker, svp.lambda.GetValue(), svp.hCurv.GetValue(), svp.solvid, svp.hsymmetry,
                 svp.vsymmetry);
    wgState::PutSequence(file, svp.buff.Chars(), svp.buff.Length());
    wgState::Put(file, data.alpha, data.tefrac, data.gammaE, data.gammaEy, data.sideploss, data.fillFac,
                 data.dispersion, data.neffg, data.a_eff, data.dispersionSum, data.flags, kUnusedByte);
    wgState::Put(file, structureSum, synthBeta.inputSum, guideStateSum, eigenvalue_);
    wgState::PutSequence(file, evec_.begin(), evec_.get_dim());
    wgState::Put(file, HasEvec());
    wgState::PutSequence(file, solutionData.begin(), solutionData.get_dim());
    wgState::PutSequence(file, solutionData2.begin(), solutionData2.get_dim());
    wgState::Put(file, bad);
}

bool wgEval::OnLoadState(FILE* file, int version) {
    std::array<char, 4> marker;
    // Fields are read straight into the mode, so after a false return it may be half filled.
    if (version < kOldestRecord || !wgState::Get(file, marker) || marker != kRecordMarker ||
        !ReadSolverParms(file, version, svp))
        return false;

    char unusedByte;
    wgModeData& data = modedata;
    if (!wgState::Get(file, data.alpha, data.tefrac, data.gammaE, data.gammaEy, data.sideploss, data.fillFac,
                      data.dispersion, data.neffg) ||
        (version >= kWithEffectiveArea && !wgState::Get(file, data.a_eff)) ||
        !wgState::Get(file, data.dispersionSum, data.flags, unusedByte) ||
        !wgState::Get(file, structureSum, synthBeta.inputSum, guideStateSum, eigenvalue_) ||
        !std::isfinite(wgAbs1(eigenvalue_)))
        return false;
    // Mode data from older records are reset, except tefrac.
    if (version < kOfPresentSolvers) {
        const int tefrac = data.tefrac;
        data = wgModeData(this);
        data.tefrac = tefrac;
    }

    const std::optional<int> length = wgState::GetCount(file, sizeof(double));
    // The length is tested only below, so a failed count makes an empty vector here.
    Vector<double> vector(length.value_or(0));
    char hasVector;
    if (!length || !wgState::GetElements(file, vector.begin(), *length) || !wgState::Get(file, hasVector)) return false;
    // StoreEvec also works out evecSum_, which is not in the record.
    StoreEvec(hasVector ? std::move(vector) : Vector<double>());
    return ReadNumbers(file, solutionData) && ReadNumbers(file, solutionData2) && wgState::Get(file, bad);
}

// Comparing

bool AreEqual(const wgEval& a, const wgEval& b, bool useProfiles) {
    // In units of the effective index: at 1.5 um, where ko is 4.189, propagation constants of
    // 6.2832 and 6.2836 differ by 0.000095 and still pass.
    constexpr double kLargestIndexDifference = 1e-4;
    if (error) return false;
    if (&a == &b) return true;
    if (a.guideStateSum != b.guideStateSum || !wgSolverParmsSameKey(a.svp, b.svp) ||
        !a.svp.hCurv.ValueEquals(b.svp.hCurv) || !std::ranges::equal(a.solutionData, b.solutionData) ||
        std::abs(a.getBeta() - b.getBeta()) / a.ko() > kLargestIndexDifference)
        return false;

    const bool haveSameVector = a.HasSameEvec(b) && std::ranges::equal(a.solutionData2, b.solutionData2);
    if (!useProfiles) return haveSameVector;
    // Identical numbers settle it without an engine or built profiles.
    if (haveSameVector && a.GetEvRaw() == b.GetEvRaw()) return true;

    auto* engine = dynamic_cast<wgRCalcEngine*>(a.GetEngine() ? a.GetEngine() : b.GetEngine());
    if (!engine) {
        CodeError("wgEval::AreEqual", __FILE__, __LINE__);
        return false;
    }
    // Profiles built from a guide with another structure would not be those of the mode, so the
    // vectors decide.
    if (!a.MatchesGuide(*engine->guide)) return haveSameVector;
    const int answer = engine->AreEqual(a, b);
    // A negative answer means that the engine has not decided, and then the profiles are compared.
    return answer >= 0 ? answer != wgCalcEngine::kDifferent : HaveSameProfile(a, b, *engine);
}

int wgInsertEvalInOrder(List<wgEval>& list, const wgEval& mode, bool checkDuplicates) {
    if (checkDuplicates && std::ranges::any_of(list, [&](const wgEval& other) { return AreEqual(mode, other, true); }))
        return -1;
    // Stops at the first eigenvalue that is not larger, so an equal one ends up behind the new
    // mode: 7 put into 9, 7, 5 gets position 2.
    int position = 1;
    while (position <= list.size() && list[position].GetEvReal() > mode.GetEvReal()) ++position;
    list.insert(position, mode);
    return position;
}
