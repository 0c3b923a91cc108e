#pragma once

#include <gmock/gmock.h>

#include <complex>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

/// Wide enough for the tables' values, some of which no double holds.
using Reference = std::complex<long double>;
using Row = std::vector<Reference>;

/// The columns of the tables of complex functions. Each function is followed by its derivative.
enum Column { kX, kEta, kOrder, kRegular, kIrregular = 5, kOutgoing = 7, kIncoming = 9 };

inline std::vector<Row> ReadTable(const std::string& name) {
    std::ifstream file("data/" + name + ".txt");
    std::vector<Row> rows;
    for (std::string line; std::getline(file, line);) {
        std::istringstream numbers(line);
        Row row;
        for (long double real, imaginary; numbers >> real >> imaginary;) row.emplace_back(real, imaginary);
        if (!row.empty()) rows.push_back(row);
    }
    EXPECT_FALSE(rows.empty()) << name;
    return rows;
}

inline Reference Unscaled(Reference mantissa, long double exponent) {
    return mantissa * std::exp(exponent);
}

inline testing::AssertionResult TenDigits(Reference value, Reference reference) {
    if (std::abs(value - reference) <= 1e-10L * std::abs(reference)) return testing::AssertionSuccess();
    return testing::AssertionFailure() << value << " misses " << reference << " by " << std::abs(value - reference);
}
