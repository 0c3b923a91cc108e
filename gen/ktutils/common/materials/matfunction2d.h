#pragma once

#include <cstdio>

#include "ktnr/functions/function2d.h"

/// A function of two variables that a material file may define.
class MatFunction2D : public KTFunction2D {
public:
    MatFunction2D() = default;
    MatFunction2D(const char* functionName, const char* firstVariable, const char* secondVariable);

    /// The Function2DKind that the first word names, "POLY2D" or "SPLINE2D"; else -1.
    static int DecideFuncType(const char* text);
    /// Reads the lines from "rows cols x1min x1max x2min x2max" to "ENDDEF" and prepares the function. The keyword and
    /// the material are for the message in `error`.
    bool LoadMatFunc(FILE* file, int type, const char* keyword, const char* material);

    bool IsDefined() const { return held != nullptr; }
    void SetUndefined() { Init(); }
};
