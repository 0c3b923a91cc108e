#include "ktnr/functions/function2d.h"

#include <algorithm>
#include <array>

#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "common/numbers/ktnumeric.h"
#include "common/records/blocktypes.h"
#include "common/text/numbertext.h"
#include "ktnr/functions/numberrow.h"
#include "ktnr/functions/rangeslack.h"

namespace {

constexpr TBlockSig kSignature = {"Poly2DFunc", 1, 0};
constexpr int kMaxRows = 500;

}  // namespace

bool PolyOrSplineFunc2DBase::IsReadableSize(int count1, int count2) {
    return count1 > 0 && count1 < kMaxRows && count2 > 0 && count2 < kMaxRows;
}

void PolyOrSplineFunc2DBase::alloc(int count1, int count2) {
    if (count1 == numCoef1 && count2 == numCoef2) return;
    numCoef1 = std::max(count1, 0);
    numCoef2 = std::max(count2, 0);
    coefs_.assign(RowStart(numCoef1), 0);
    prepared = false;
}

double** PolyOrSplineFunc2DBase::getCoefs() {
    rowPointers_.resize(numCoef1);
    for (int i = 0; i < numCoef1; ++i) rowPointers_[i] = Row(i).data();
    return rowPointers_.data();
}

void PolyOrSplineFunc2DBase::getDegree(int& degree1, int& degree2) const {
    degree1 = numCoef1 - 1;
    degree2 = numCoef2 - 1;
}

void PolyOrSplineFunc2DBase::SetLimits(double x1From, double x1To, double x2From, double x2To) {
    x1min = x1From;
    x1max = x1To;
    x2min = x2From;
    x2max = x2To;
}

void PolyOrSplineFunc2DBase::Rescale(double factor) {
    for (double& coefficient : coefs_) coefficient *= factor;
    if (prepared) Prepare();
}

bool PolyOrSplineFunc2DBase::CheckSizes(const char* typeName) const {
    if (numCoef1 < 1) error.set("%s \"%s\": numCoef1 (%d) was silly\n", typeName, name, numCoef1);
    if (numCoef2 < 1) error.set("%s \"%s\": numCoef2 (%d) was silly\n", typeName, name, numCoef2);
    if (numCoef1 > kMaxRows) error.set("%s \"%s\": too many x1 coefficients (max %d\n", typeName, name, kMaxRows);
    return !error;
}

bool PolyOrSplineFunc2DBase::PrepareLimits(bool mayBeEqual) {
    if (!enLims) return true;
    if (mayBeEqual ? x1min > x1max || x2min > x2max : x1min >= x1max || x2min >= x2max) {
        error.set("polynomial \"%s\": param limits were silly\n", name);
        return false;
    }
    x1lo = x1min - RangeSlack(x1min, x1max);
    x1hi = x1max + RangeSlack(x1min, x1max);
    x2lo = x2min - RangeSlack(x2min, x2max);
    x2hi = x2max + RangeSlack(x2min, x2max);
    return true;
}

bool PolyOrSplineFunc2DBase::CheckLimits(const char* typeName, double x1, double x2) const {
    const auto refuse = [&](int variable, const char* variableName, double value) {
        error.set("%s \"%s\": x%d:%s was %.3g - out of range\n", typeName, name, variable, variableName, value);
        error.code = kErrorOutOfRange;
        error.subcode = variable;
        return false;
    };
    if (!enLims) return true;
    if (!(x1 >= x1lo && x1 <= x1hi)) return refuse(1, x1Name, x1);
    if (!(x2 >= x2lo && x2 <= x2hi)) return refuse(2, x2Name, x2);
    return true;
}

void PolyOrSplineFunc2DBase::WriteTable(TextBlock& block, const char* lead, const char* leadLegend) const {
    block.StartWrite(kSignature, name);
    block.setCommentSrc(nullptr);
    const KTString limits =
        enLims ? "1 " + NumberRowText(std::array{x1min, x1max, x2min, x2max}, "%5.7g") : KTString("0 0.0 0.0 0.0 0.0 ");
    block.writeline("%s%d %d %s// %snumCoef1 numCoef2 enLims x1min x1max x2min x2max\n", lead, numCoef1, numCoef2,
                    limits.Chars(), leadLegend);
    for (int i = 0; i < numCoef1; ++i) WriteRow(block, Row(i));
}

void PolyOrSplineFunc2DBase::WriteRow(TextBlock& block, std::span<const double> row) {
    block.WriteLine(NumberRowText(row) + '\n');
}

bool PolyOrSplineFunc2DBase::ReadTable(TextBlock& block, int* lead) {
    prepared = false;
    if (!block.CheckStartRead({kSignature.type, kSignature.major, -1})) return false;

    const char* line = block.gets();
    int leadLength = 0;
    if (lead && ktScan(line, "%d%n", lead, &leadLength) != 1) return false;
    int count1 = 0;
    int count2 = 0;
    int limitsFlag = 0;
    const int fields = ktScan(line + leadLength, "%d %d %d %lf %lf %lf %lf", &count1, &count2, &limitsFlag, &x1min,
                              &x1max, &x2min, &x2max);
    if (fields != 7 || !IsReadableSize(count1, count2)) return false;
    enLims = limitsFlag == 1;

    alloc(count1, count2);
    for (int i = 0; i < numCoef1; ++i)
        if (!ReadRow(block, Row(i))) return false;
    return true;
}

bool PolyOrSplineFunc2DBase::ReadRow(TextBlock& block, std::span<double> row) {
    std::string_view line = block.gets();
    return TakeNumbers(line, row);
}

PolyFunction2D::PolyFunction2D() {
    valueName = "functionValue";
    funcKind = kFunction2DPolynomial;
}

void PolyFunction2D::Prepare() {
    prepared = PrepareLimits(false) && CheckSizes("polynomial");
}

double PolyFunction2D::Value(double x1, double x2) const {
    if (!CheckLimits("polynomial", x1, x2) || numCoef2 == 0) return 0;
    double sum = 0;
    for (int i = numCoef1 - 1; i >= 0; --i) sum = sum * x1 + poly(x2, numCoef2 - 1, Row(i).data());
    return sum;
}

bool PolyFunction2D::ReadTB(TextBlock& block) {
    const bool complete = ReadTable(block, nullptr) && ktCheckAllRead(block, "polynomial");
    block.EndRead();
    if (complete) Prepare();
    return complete;
}

bool PolyFunction2D::WriteTB(TextBlock& block) const {
    WriteTable(block, "", "");
    block.EndWrite();
    return true;
}

KTFunction2D& KTFunction2D::operator=(const KTFunction2D& other) {
    if (const auto* polynomial = dynamic_cast<const PolyFunction2D*>(other.held.get())) {
        held = std::make_unique<PolyFunction2D>(*polynomial);
    } else if (const auto* spline = dynamic_cast<const CSplineFunction2D*>(other.held.get())) {
        held = std::make_unique<CSplineFunction2D>(*spline);
    } else {
        if (other.held) CodeError("", __FILE__, __LINE__);
        held.reset();
    }
    prepared = held && held->IsPrepared();
    return *this;
}

void KTFunction2D::Prepare() {
    prepared = false;
    if (!held) return;
    held->Labels() = Labels();
    held->Prepare();
    prepared = held->IsPrepared();
}

void KTFunction2D::Rescale(double factor) {
    if (held) held->Rescale(factor);
}

void KTFunction2D::Init() {
    held.reset();
    prepared = false;
}
