#pragma once

#include <gmock/gmock.h>

#include <complex>
#include <initializer_list>
#include <string>

#include "common/expressions/ktexpression.h"
#include "support/errors.h"

/// A formula that sees the scalars a = 2, b = 3, c = 5 and the vector v[1..3] = 10, 20, 30.
template <class T>
KTExpressionT<T> Formula(const std::string& text) {
    KTExpressionT<T> expression;
    for (const auto& [name, value] : {std::pair{"a", 2}, {"b", 3}, {"c", 5}}) {
        expression.DeclareParam(name, "", 0, -1);
        expression.paramList.last_cpt().values[0] = value;
    }
    expression.DeclareParam("v", "", 1, 3);
    for (int i = 1; i <= 3; ++i) expression.paramList.last_cpt().values[i] = 10 * i;
    expression.setExpression(text);
    return expression;
}

struct FormulaCase {
    std::string text;
    std::complex<double> value;
    std::string message = "";
};

template <class T>
void ExpectResultsOf(std::initializer_list<FormulaCase> cases) {
    for (const FormulaCase& expected : cases) {
        SCOPED_TRACE(expected.text.substr(0, 80));
        const std::complex<double> value = Formula<T>(expected.text).Evaluate();
        EXPECT_LE(std::abs(value - expected.value), 1e-14 * std::abs(expected.value)) << value;
        EXPECT_EQ(TakeError(), expected.message);
    }
}

inline constexpr auto ExpectRealResults = ExpectResultsOf<double>;
inline constexpr auto ExpectComplexResults = ExpectResultsOf<std::complex<double>>;

inline void ExpectResults(std::initializer_list<FormulaCase> cases) {
    ExpectRealResults(cases);
    ExpectComplexResults(cases);
}
