#pragma once

#include <vector>

#include "ktnr/fitting/nl2testset.h"

/// A silent solve of one of the test problems, on arrays of exactly the sizes asked for.
struct Solve {
    explicit Solve(int problem, int rows = 0, int parameters = 0) : n(rows), p(parameters), userInts{0, problem} {
        XINIT(n, p, x.data(), problem);
        x.resize(p + 1);
        iv.assign(NL2IntCount(p), -77);
        v.assign(NL2RealCount(n, p), -7e77);
        DFAULT(iv.data(), v.data());
        iv[nl2::kPrintSwitch] = 0;
    }

    /// Without a Jacobian by finite differences. Returns the status.
    int Run(NL2Residuals residuals = TESTR, NL2Jacobian jacobian = TESTJ) {
        if (jacobian)
            NL2SOL(n, p, x.data(), residuals, jacobian, iv.data(), v.data(), userInts, nullptr, nullptr);
        else
            NL2SNO(n, p, x.data(), residuals, iv.data(), v.data(), userInts, nullptr, nullptr);
        return iv[nl2::kStatus];
    }

    double SumOfSquares() const { return 2 * v[nl2::kF]; }

    int n;
    int p;
    int userInts[2];
    std::vector<double> x = std::vector<double>(41);
    std::vector<int> iv;
    std::vector<double> v;
};
