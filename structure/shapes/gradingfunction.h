#pragma once

#include "common/expressions/ktexpression.h"
#include "structure/shapes/fsshape.h"

/// The generic grading of a shape, ready to be evaluated. It is made when it is first asked for.
struct FsShape::CompiledFunction {
    CompiledFunction(const KTString& text, ktNameSpace* variables) {
        for (const char* name : {"x", "y", "z"}) expression.DeclareParam(name, "", 0, -1);
        expression.setNameSpace(variables);
        expression.setExpression(text);
    }

    bool IsMadeFrom(const KTString& text, const ktNameSpace* variables) const {
        return expression.getExpression() == text && expression.getVariableNameSpace() == variables;
    }

    double Evaluate(double x, double y, double z) {
        expression.paramList[1].values[0] = x;
        expression.paramList[2].values[0] = y;
        expression.paramList[3].values[0] = z;
        return expression.Evaluate();
    }

    KTExpressionR expression;
};
