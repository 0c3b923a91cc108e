#pragma once

#include <cmath>
#include <string>

#include "common/text/ktstring.h"

/// In 1/cm, for N in 1/cm3: a peak that rises with N and moves to shorter wavelengths, and falls more steeply there.
inline double MeasuredGain(double lambda, double T, double N) {
    const double detuning = lambda - (1.56 - 0.004 * N / 1e18 + 0.0003 * (T - 20));
    return 1500 * std::log((N + 3e17) / (1.6e18 + 1e16 * (T - 20))) - 4e5 * detuning * detuning * (1 - 4 * detuning);
}

/// Ten densities at 20, 40 and 60 degrees.
inline std::string SpectraText(double scale = 1) {
    std::string text = "<negainspectrum(1,0)> 81 1.45 1.65  3 20 60  1 // TE\n";
    for (const double T : {20, 40, 60}) {
        text += "10";
        for (int n = 1; n <= 10; ++n) text += ktFormat(" %g", n * 5e17);
        for (int l = 0; l <= 80; ++l)
            for (int n = 1; n <= 10; ++n)
                text += ktFormat("%s%.9g", n == 1 ? "\n" : " ", scale * MeasuredGain(1.45 + 0.0025 * l, T, n * 5e17));
        text += "\n";
    }
    return text;
}
