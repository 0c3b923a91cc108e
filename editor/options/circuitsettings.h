#pragma once

#include "common/text/ktstring.h"

/// The defaults of the application. A field's name is also its key in the settings file.
struct CircuitDefaults {
    static constexpr int kUsualSamplesInZElt = 100;

    double defaultLambda = 1.55;  ///< wavelength [um]
    double defaultNeff = 1;       ///< effective phase index of new sections
    double defaultNgroup = 1;     ///< effective group index of new sections
    double vGroupTol = 0.2;       ///< relative tolerance of the z-cell length
    int numSamplesInZElt = kUsualSamplesInZElt;
    KTString bbLibDirPath;  ///< absolute folder of the building-block libraries
    int debug = 0;          ///< verbosity of the solvers
    int msglevel = 1;       ///< diagnostic output, bit by bit
};

extern CircuitDefaults CircuitSettings;
