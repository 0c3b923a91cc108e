/*
 * Implements what joins have in common: the mode settings, the scattering matrices in records, and
 * the commands that edit them. Each level writes its base's part first and reads it back in the
 * same order, so a record holds the element, the modes and then one matrix or the TE and TM pair.
 * PublishMatrix ties a matrix to its commands, and GetDiffScript emits calls to those commands by
 * name, so the endings in both places must agree. VqJoinMma also checks the power shares that its
 * derived classes list in GetPowerFractions.
 */
#include "circuit/joins/vqjoin.h"

#include <algorithm>

#include "circuit/elements/clipboardblock.h"
#include "circuit/elements/recordparts.h"
#include "circuit/elements/vqport.h"
#include "common/commands/callchecks.h"
#include "common/commands/valuelimits.h"
#include "common/geometry/tolerance.h"

// VqJoin and VqJoinMma still have pure virtual methods and cannot be instantiated, so of these
// three only VqGeneralJoin gets a factory.
KT_IMPLEMENT_CLASS_NO_FACTORY(VqJoin, VqElement)
KT_IMPLEMENT_CLASS(VqGeneralJoin, VqJoin)
KT_IMPLEMENT_CLASS_NO_FACTORY(VqJoinMma, VqJoin)

namespace {

constexpr ktRecordLine kModes("modepol nummodes ", &VqJoin::modepol, &VqJoin::nummodes);

// Returns true in every case, so that it can stand in the && chains of WriteContent.
bool WriteMatrix(FBuff& out, const VqSMatrix& matrix) {
    TextBlock block;
    WriteSMatrixBlock(block, matrix);
    out.Append(block);
    return true;
}

}  // namespace

// VqJoin

bool VqJoin::ContainsLocal(const ktPlanPoint& point, double tolerance) const {
    // Only the length is widened, by the hit radius of a port. With the default symbol length of
    // 0.5, a point counts up to |x| = 0.25 + kHitRadius, plus the tolerance.
    return ktIsAtMostWithin(std::abs(point.x), GetSymbolLength() / 2 + VqPort::kHitRadius, tolerance) &&
           ktIsAtMostWithin(std::abs(point.y), GetSymbolWidth() / 2, tolerance);
}

void VqJoin::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqElement::CopyFrom(source, map);
    CopyLines(*this, source, kModes);
}

bool VqJoin::WriteContent(FBuff& out) {
    return VqElement::WriteContent(out) && kModes.Write(out, *this);
}

bool VqJoin::ReadContent(TextBlock& in) {
    // A record without polarisations has no line of modes; modepol and nummodes then keep the
    // values they had.
    return VqElement::ReadContent(in) && (!HasPolarisations(in) || kModes.Read(in, *this) || RefuseLastLine(in));
}

bool VqJoin::ReadMatrix(TextBlock& in, VqSMatrix& matrix, const char* title) {
    TextBlock block;
    // The formatted title is a temporary, but it lives until the whole condition is evaluated, so
    // Chars() stays valid during the call.
    if (!LoadNestedBlock(in, block,
                         *title ? ktFormat("Failed to load %s SMatrix text block!\n", title).Chars()
                                : "Failed to load SMatrix data!\n"))
        return false;
    // Adds to the reader's own message which matrix failed: "TE-SMatrix" with a title, plain
    // "SMatrix" without.
    return ReadSMatrixBlock(block, matrix, getClassName()) ||
           ktRefuseLine("Invalid %s%sSMatrix parameter(s) of %s\n", title, *title ? "-" : "", getClassName());
}

void VqJoin::PublishMatrix(VqSMatrix& matrix, const char* ending, const char* pasteDescription) {
    // The lambdas outlive this call, so they hold a pointer to the matrix; it has to be a member
    // of this join or live as long as the join does.
    const auto paste = [this, target = &matrix] {
        VqSMatrix pasted;
        if (!ReadClipboardBlock([&](TextBlock& block) { return ReadSMatrixBlock(block, pasted, getClassName()); }))
            return;
        // Reached only with a complete matrix in hand, so a clipboard that cannot be read causes
        // no change.
        const ktChange change(*this);
        *target = std::move(pasted);
        // A pasted matrix takes effect only in a general join, so the paste switches a join with
        // coefficients over. Setting a single element leaves that flag alone.
        SetGeneral(true);
    };
    PublishFunction(
        KTString("setsmatelt") + ending,
        [this, target = &matrix](KTCommandArgList& call) { SetElementCommand(*target, call); },
        "( i, j, real, imag[, size] ): set the element of general scattering matrix; size first gives a matrix of "
        "zeros");
    PublishCommand(KTString("pastesmat") + ending, paste, pasteDescription);
}

// A fifth argument first makes the matrix one of that size, with all elements 0.
void VqJoin::SetElementCommand(VqSMatrix& matrix, KTCommandArgList& call) {
    if (!ktCheckCount(call, 4, 5)) return;
    const bool resizes = call.nargs() == 5;
    const int i = call[1], j = call[2], size = resizes ? call[5].to_int() : matrix.GetSize();
    const std::complex<double> value(call[3].to_double(), call[4].to_double());
    // The conversions above report through the global error, so it is tested before anything
    // depends on their results.
    if (error) return;
    if (size > VqSMatrix::kMaxSize)
        return error.set("A scattering matrix can have at most %d rows\n", VqSMatrix::kMaxSize);
    // This also refuses sizes below 1: with size 0, even element (1,1) has an index above the
    // size.
    if (std::min(i, j) < 1 || std::max(i, j) > size)
        return error.set("The %d x %d scattering matrix of \"%s\" has no element (%d,%d)\n", size, size, name_.Chars(),
                         i, j);
    const ktChange change(*this);
    // Drops all earlier elements: ( 1, 1, 0.5, 0, 3 ) leaves a 3 x 3 matrix with 0.5 at (1,1) and
    // zeros elsewhere.
    if (resizes) matrix = VqSMatrix(size);
    matrix(i, j) = value;
}

// VqGeneralJoin

void VqGeneralJoin::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqJoin::CopyFrom(source, map);
    smatrix = static_cast<const VqGeneralJoin&>(source).smatrix;
}

KTString VqGeneralJoin::GetDiffScript(ktAppObject& edited, const ktCopyMap& map) {
    // The cast relies on the edited object being of this same class.
    return VqJoin::GetDiffScript(edited, map) +
           SMatrixDiffScript(GetPath(), "setsmatelt", smatrix, static_cast<VqGeneralJoin&>(edited).smatrix);
}

bool VqGeneralJoin::WriteContent(FBuff& out) {
    return VqJoin::WriteContent(out) && WriteMatrix(out, smatrix);
}

bool VqGeneralJoin::ReadContent(TextBlock& in) {
    return VqJoin::ReadContent(in) && ReadMatrix(in, smatrix, "");
}

void VqGeneralJoin::OnPublish() {
    VqJoin::OnPublish();
    ktPublishInRange(*this, "modepol", modepol, {0, 2}, "0==TE-like 1==TM-like 2== Any");
    ktPublishInRange(*this, "nummodes", nummodes, {1}, "");
    PublishMatrix(smatrix, "", "(): paste scattering matrix text block from clipboard to the join");
}

// VqJoinMma

VqJoinMma::VqJoinMma(int numLhsPorts, int numRhsPorts)
    : VqJoin(numLhsPorts, numRhsPorts), matrixTE(GetNumPorts()), matrixTM(GetNumPorts()) {}

bool VqJoinMma::AreFractionsInRange() const {
    // Both limits are allowed, and a NaN is refused because it fails either comparison.
    return std::ranges::all_of(GetPowerFractions(), [](const ktParameter<double>* share) {
        return !share->IsValue() || (share->GetValue() >= 0 && share->GetValue() <= 1);
    });
}

bool VqJoinMma::CheckValues() const {
    if (AreFractionsInRange()) return true;
    error.set("The power coefficients of the %s \"%s\" must lie between 0 and 1\n", GetTypeName(), name_.Chars());
    return false;
}

void VqJoinMma::CopyFrom(const ktAppObject& object, ktCopyMap& map) {
    const auto& source = static_cast<const VqJoinMma&>(object);
    VqJoin::CopyFrom(source, map);
    // Copied here although WriteContent below does not store it: each derived class keeps
    // isgeneral in a record line of its own.
    isgeneral = source.isgeneral;
    matrixTE = source.matrixTE;
    matrixTM = source.matrixTM;
}

KTString VqJoinMma::GetDiffScript(ktAppObject& object, const ktCopyMap& map) {
    const auto& edited = static_cast<const VqJoinMma&>(object);
    const KTString path = GetPath();
    // The names are "setsmatelt" with the endings "te" and "tm" that OnPublish passes to
    // PublishMatrix.
    return VqJoin::GetDiffScript(object, map) + SMatrixDiffScript(path, "setsmateltte", matrixTE, edited.matrixTE) +
           SMatrixDiffScript(path, "setsmatelttm", matrixTM, edited.matrixTM);
}

bool VqJoinMma::WriteContent(FBuff& out) {
    return VqJoin::WriteContent(out) && WriteMatrix(out, matrixTE) && WriteMatrix(out, matrixTM);
}

bool VqJoinMma::ReadContent(TextBlock& in) {
    if (!VqJoin::ReadContent(in) || !ReadMatrix(in, matrixTE, "TE")) return false;
    // An older record has one matrix, which then serves both polarisations. In a newer one the TM
    // matrix follows and replaces this copy.
    matrixTM = matrixTE;
    return !HasPolarisations(in) || ReadMatrix(in, matrixTM, "TM");
}

void VqJoinMma::OnPublish() {
    VqJoin::OnPublish();
    ktPublishInRange(*this, "modepol", modepol, {0, 2}, "mode polarisation: 0==TE-like 1==TM-like 2== Any");
    ktPublishInRange(*this, "nummodes", nummodes, {1}, "");
    PublishMatrix(matrixTE, "te", "(): paste TE scattering matrix text block from clipboard to the join");
    PublishMatrix(matrixTM, "tm", "(): paste TM scattering matrix text block from clipboard to the join");
    PublishVar("isgeneral", isgeneral, ktFormat("true if the %s is general", GetTypeName()));
}
