#pragma once

#include "common/expressions/ktexpression.h"
#include "common/text/ktstring.h"
#include "ktnr/functions/ktspline.h"

/// One curve of a WeightFunc: the weight at a relative position from 0 to 1.
class DWeightFac {
public:
    /// With t the position within the range lo..hi:
    enum Kind {
        kFlat,          ///< a
        kLinear,        ///< t
        kExponential,   ///< (exp(a t) - 1) / (exp(a) - 1)
        kPower,         ///< 1 - (1 - t)^n, n being the whole part of a, and at least 1
        kSine,          ///< (1 - cos(pi t)) / 2
        kFile,          ///< a spline through the file's table: a title line, then lines of t and weight
        kFormula,       ///< the expression, whose first declared parameter is t
        kSameAsDefault  ///< no curve of its own: preparing it is an internal fault
    };

    DWeightFac() { Init(); }
    /// A copy is not prepared.
    DWeightFac(const DWeightFac& other) { *this = other; }
    DWeightFac& operator=(const DWeightFac& other);
    void CopyFrom(const DWeightFac& other) { *this = other; }

    /// No curve and the whole range; the number, the file name and the expression stay.
    void Init();
    /// Loads the table or compiles the formula. Failures go to `error`; a table that fails is tried again.
    void Prepare();
    /// Prepares when needed; 0 while an error is pending. A formula's arithmetic errors are cleared.
    double Value(double s);

    Kind kind;
    double a = 0;
    double lo;
    double hi;
    KTString fileName;
    bool prepared;
    CSpline fileSpline;
    KTExpressionR expression;

private:
    bool LoadTable();
    double EvaluateFormula(double t);
};
