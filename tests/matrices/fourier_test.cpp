#include <numbers>

#include "ktnr/matrices/ktml.h"
#include "samples.h"
#include "support/errors.h"

namespace {

TEST(Fourier, AnyLengthMatchesTheDefiningSum) {
    // More lengths than there are plans kept.
    for (int n = 1; n <= 70; ++n) {
        const auto input = RandomMatrix<Complex>(1, n);
        for (int sign : {-1, 1}) {
            std::vector<Complex> values(input.data(), input.data() + n);
            std::vector<double> fromOne{99};
            for (Complex value : values) fromOne.insert(fromOne.end(), {value.real(), value.imag()});
            ComplexFFT(values, sign);
            ComplexFFT(fromOne.data(), n, sign);
            EXPECT_EQ(fromOne[0], 99);
            for (int k = 0; k < n; ++k) {
                Complex sum = 0;
                for (int j = 0; j < n; ++j)
                    sum += input(1, j + 1) * std::polar(1.0, sign * 2 * std::numbers::pi * (j * k % n) / n);
                ASSERT_LT(std::abs(values[k] - sum), 1e-12) << n;
                ASSERT_LT(std::abs(Complex(fromOne[2 * k + 1], fromOne[2 * k + 2]) - sum), 1e-12) << n;
            }
        }
    }
}

TEST(Fourier, NoValuesAreAFailure) {
    double values[3] = {};
    EXPECT_EQ(ktml_four1c(values, 0, 1), kKtmlFailed);
    ComplexFFT(values, -1, 1);
    EXPECT_TRUE(TakeError().starts_with("FFT error: "));
}

}  // namespace
