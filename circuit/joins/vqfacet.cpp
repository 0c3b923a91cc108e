/*
 * Stores, copies and publishes a facet: a type code and, for each polarisation, two power shares
 * and three complex field coefficients. VqJoinMma deals with the matrices; behind them the record
 * has the general flag, the type, and then the TE and the TM coefficients, with one line for the
 * shares and one for each field. Reading follows the same order, and ReadContent leaves out what
 * an older record lacks.
 */
#include "circuit/joins/vqfacet.h"

#include "common/commands/valuelimits.h"
#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(VqFacet, VqJoinMma)

namespace {

using Coefficients = VqFacet::Coefficients;
using FieldCoefficient = ktParameter<std::complex<double>>;

// This and the type are separate lines because an older record has the second without the first.
constexpr ktRecordLine kGeneral("isGeneral", &VqFacet::isgeneral);
constexpr ktRecordLine kType("type ", &VqFacet::type);
// The text is left empty since it differs by polarisation; WriteCoefficients supplies it.
constexpr ktRecordLine kShares("", &Coefficients::reflcoeff, &Coefficients::insloss);
// Writing, reading and copying all walk this table, so its order is the order of the lines in the
// record.
constexpr std::pair<FieldCoefficient Coefficients::*, const char*> kFields[] = {
    {&Coefficients::tlr, "tLR"}, {&Coefficients::rll, "rLL"}, {&Coefficients::rrr, "rRR"}};

void WriteCoefficients(FBuff& out, const Coefficients& coefficients, const char* polarisation) {
    const KTString upper = Upcase(polarisation);
    const KTString comment = "reflCoeff_" + upper + " insLoss_" + upper + " ";
    kShares.WithComment(comment).Write(out, coefficients);
    for (const auto& [member, name] : kFields) {
        // The value, and behind it any expression, which older readers skip.
        const FieldCoefficient& field = coefficients.*member;
        // The number is written even when there is an expression, so ReadField can count on
        // finding a number first.
        out.Append(ktRecordField::Text(field.GetValue(), "%.9g") + (field.IsValue() ? "" : " " + field.Write()) +
                   ktFormat(" // %s_%s - only valid for general facet\n", name, polarisation));
    }
}

bool ReadField(const FBuff& in, FieldCoefficient& field, ktNameSpace* nameSpace) {
    KTString line = ktNextRecordLine(in);
    std::complex<double> value;
    if (!ktRecordField::Take(value, line)) return false;
    // The number goes in first as a plain value; an expression, known by its opening quote, is
    // then taken into the same field.
    field = value;
    const bool hasExpression = Trimmed(line).starts_with('"');
    return (!hasExpression || ktRecordField::Take(field, line, nameSpace)) && ktIsEndOfLine(line);
}

void CopyCoefficients(Coefficients& to, const Coefficients& from, ktNameSpace* nameSpace) {
    kShares.Copy(to, from, nameSpace);
    for (const auto& [member, name] : kFields) (to.*member).CopyFrom(nameSpace, from.*member);
}

}  // namespace

std::vector<const ktParameter<double>*> VqFacet::GetPowerFractions() const {
    // The complex coefficients are left out: they describe fields, not shares of power, so the
    // range 0..1 does not apply to them.
    return {&te.reflcoeff, &te.insloss, &tm.reflcoeff, &tm.insloss};
}

void VqFacet::CopyFrom(const ktAppObject& object, ktCopyMap& map) {
    const auto& source = static_cast<const VqFacet&>(object);
    VqJoinMma::CopyFrom(source, map);
    type = source.type;
    // The copy is given this facet's name space, not that of the source, for the expressions it
    // may hold.
    CopyCoefficients(te, source.te, GetNameSpace());
    CopyCoefficients(tm, source.tm, GetNameSpace());
}

bool VqFacet::WriteContent(FBuff& out) {
    if (!VqJoinMma::WriteContent(out)) return false;
    WriteLines(out, *this, kGeneral, kType);
    WriteCoefficients(out, te, "te");
    WriteCoefficients(out, tm, "tm");
    return true;
}

bool VqFacet::ReadContent(TextBlock& in) {
    // An older facet has no matrices at all.
    const bool modern = HasPolarisations(in);
    // An older record goes straight to VqJoin, because VqJoinMma would demand at least the TE
    // matrix.
    if (!(modern ? VqJoinMma::ReadContent(in) : VqJoin::ReadContent(in))) return false;
    if ((modern && !kGeneral.Read(in, *this)) || !kType.Read(in, *this)) return RefuseLastLine(in);
    return ReadCoefficients(in, te, "te") && (!modern || ReadCoefficients(in, tm, "tm"));
}

bool VqFacet::ReadCoefficients(TextBlock& in, Coefficients& coefficients, const char* polarisation) {
    // Tested before the field lines are read, so that a refusal quotes the line of the shares. The
    // test covers both polarisations each time: while te is being read, the tm shares are still
    // those the facet had before.
    if (!kShares.Read(in, coefficients, GetNameSpace()) || !AreFractionsInRange()) return RefuseLastLine(in);
    for (const auto& [member, name] : kFields)
        if (!ReadField(in, coefficients.*member, GetNameSpace()))
            return ktRefuseLine("Invalid %s parameters: tLR_%s, rLL_%s, rRR_%s\n", getClassName(), polarisation,
                                polarisation, polarisation);
    return true;
}

void VqFacet::OnPublish() {
    VqJoinMma::OnPublish();
    ktPublishInRange(*this, "type", type, {kLossless, kNatural}, "0==lossless, 1==lossy, 2==defined, 3==natural");
    PublishVar("reflcoeffte", te.reflcoeff, "reflection coefficient of the facet for TE-like modes");
    PublishVar("inslosste", te.insloss, "facet insertion loss for TE-like modes");
    PublishVar("tlrte", te.tlr, "transmission to right for TE-like modes");
    PublishVar("rllte", te.rll, "reflection to left for TE-like modes");
    PublishVar("rrrte", te.rrr, "reflection to right for TE-like modes");
    PublishVar("reflcoefftm", tm.reflcoeff, "reflection coefficient of the facet for TM-like modes");
    PublishVar("inslosstm", tm.insloss, "facet insertion loss for TM-like modes");
    PublishVar("tlrtm", tm.tlr, "transmission to right for TM-like modes");
    PublishVar("rlltm", tm.rll, "reflection to left for TM-like modes");
    PublishVar("rrrtm", tm.rrr, "reflection to right for TM-like modes");
}
