#include "common/geometry/weightfactor.h"

#include <cmath>
#include <numbers>
#include <vector>

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/text/taketext.h"

namespace {

/// A longer line of a table counts as several.
constexpr std::size_t kLongestLine = 999;

/// Removes the first line from the text and returns it with its line end.
std::string_view TakeLine(std::string_view& text) {
    const std::size_t end = text.find('\n');
    const std::string_view line = text.substr(0, end == text.npos ? end : end + 1);
    text.remove_prefix(line.size());
    return line;
}

std::size_t CountLines(std::string_view text) {
    std::size_t count = 0;
    while (!text.empty()) count += (TakeLine(text).size() + kLongestLine - 1) / kLongestLine;
    return count;
}

/// Up to the first thing that is no number, and no more pairs than there are lines.
std::vector<CSplineData> ReadPairs(std::string_view text) {
    const std::size_t capacity = CountLines(text);
    std::vector<CSplineData> points;
    while (points.size() < capacity) {
        const auto x = TakeNumber(text), y = TakeNumber(text);
        if (!x || !y) break;
        points.push_back({*x, *y});
    }
    return points;
}

double ExponentialRise(double rate, double t) {
    constexpr double kLeastRate = 1e-8;
    if (std::abs(rate) <= kLeastRate) return t;
    // A positive rate is the mirror image of a negative one, which cannot overflow.
    if (rate > 0) return std::exp(rate * (t - 1)) * ExponentialRise(-rate, t);
    return std::expm1(rate * t) / std::expm1(rate);
}

}  // namespace

DWeightFac& DWeightFac::operator=(const DWeightFac& other) {
    kind = other.kind;
    a = other.a;
    lo = other.lo;
    hi = other.hi;
    fileName = other.fileName;
    expression = other.expression;
    prepared = false;
    return *this;
}

void DWeightFac::Init() {
    kind = kSameAsDefault;
    lo = 0;
    hi = 1;
    prepared = false;
    fileSpline.unalloc();
}

void DWeightFac::Prepare() {
    prepared = false;
    if (kind == kSameAsDefault) return CodeError("DWeightFac::Prepare", __FILE__, __LINE__);
    if (kind == kFile && !LoadTable()) return error.set("Failure preparing Weighting Function\n");
    if (kind == kFormula) expression.Compile();
    prepared = true;
}

bool DWeightFac::LoadTable() {
    const std::optional<std::string> content = ReadTextFile(fileName);
    if (!content) return false;
    std::string_view text = *content;
    const KTString title = TakeLine(text).substr(0, kLongestLine);
    const std::vector<CSplineData> points = ReadPairs(text);
    fileSpline.Load(points.data(), static_cast<int>(points.size()), title, false);
    return fileSpline.IsReady();
}

double DWeightFac::Value(double s) {
    if (!prepared) Prepare();
    if (error) return 0;

    const double t = lo + (hi - lo) * s;
    switch (kind) {
        case kFlat: return a;
        case kLinear: return t;
        case kExponential: return ExponentialRise(a, t);
        case kPower: return 1 - std::pow(1 - t, std::max(std::trunc(a), 1.0));
        case kSine: return (1 - std::cos(std::numbers::pi * t)) / 2;
        case kFile: return fileSpline.CalcY1(t);
        case kFormula: return EvaluateFormula(t);
        case kSameAsDefault: break;
    }
    return 0;
}

double DWeightFac::EvaluateFormula(double t) {
    if (KTParameterR* variable = expression.paramList.get_ptr(1)) variable->values[0] = t;
    const double value = expression.Evaluate();
    if (error && error.code != kErrorInternal) error.reset();
    return value;
}
