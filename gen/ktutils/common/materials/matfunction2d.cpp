#include "common/materials/matfunction2d.h"

#include "common/errors/kterror.h"
#include "common/materials/keywordarguments.h"
#include "common/text/numbertext.h"
#include "common/text/taketext.h"
#include "ktnr/functions/numberrow.h"

namespace {

bool ReadTable(FILE* file, PolyOrSplineFunc2DBase& function) {
    int rows = 0;
    int columns = 0;
    const int fields = ktScan(ReadRestOfLine(file).c_str(), "%d %d %lf %lf %lf %lf", &rows, &columns, &function.x1min,
                              &function.x1max, &function.x2min, &function.x2max);
    if (fields != 6 || !PolyOrSplineFunc2DBase::IsReadableSize(rows, columns)) return false;
    function.enLims = true;

    function.alloc(rows, columns);
    for (int i = 0; i < rows; ++i) {
        const std::string line = ReadRestOfLine(file);
        if (std::string_view rest = line; !TakeNumbers(rest, function.Row(i))) return false;
    }
    return ReadRestOfLine(file).find("ENDDEF") != std::string::npos;
}

}  // namespace

MatFunction2D::MatFunction2D(const char* functionName, const char* firstVariable, const char* secondVariable) {
    name = functionName;
    x1Name = firstVariable;
    x2Name = secondVariable;
}

int MatFunction2D::DecideFuncType(const char* text) {
    std::string_view rest = TextView(text);
    const std::string_view word = TakeWord(rest);
    return word == "POLY2D" ? kFunction2DPolynomial : word == "SPLINE2D" ? kFunction2DSpline : -1;
}

bool MatFunction2D::LoadMatFunc(FILE* file, int type, const char* keyword, const char* material) {
    SetUndefined();
    if (type == kFunction2DPolynomial)
        held = std::make_unique<PolyFunction2D>();
    else if (type == kFunction2DSpline)
        held = std::make_unique<CSplineFunction2D>();
    else
        CodeError("", __FILE__, __LINE__);
    if (!held) return false;

    if (ReadTable(file, *held))
        Prepare();
    else
        ReportMissingArguments(material, keyword);
    if (!IsPrepared()) SetUndefined();
    return IsDefined();
}
