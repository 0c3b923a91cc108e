#pragma once

#include <complex>

#include "wx/wglib/engines/wgsolverparms.h"
#include "wx/wglib/guides/wggrid.h"
#include "wx/wglib/profiles/fieldline.h"

/// What the mode finder and the inspectors of one waveguide window remember from one use to the next.
struct wgModeFinderSettings {
    enum Plot2DType : int { kContours = 0, kColourMap = 1, kVectors = 2 };

    /// Those of the finder that was closed last.
    static wgModeFinderSettings& Defaults();
    /// The defaults without their scan range, which belongs to another guide.
    static wgModeFinderSettings ForNewWindow();

    // The scan, in eigenvalues as they are shown.
    std::complex<double> start;
    std::complex<double> end;
    bool scanImag = false;
    int nSteps = 50;
    bool showScanner = false;
    /// The finder takes them from the guide each time it opens.
    wgSolverParms parms;

    // The inspectors' charts.
    wgGrid grid{.nx = 60, .ny = 60};
    int fieldCode = kFlagEx;
    int plot2DType = kColourMap;  ///< a Plot2DType; an int because it is bound to a control
    int numContours = 15;
    /// The plot window as typed; an empty limit is the guide's.
    KTString xminText, xmaxText, yminText, ymaxText;
    KTString numberFormat = "%10.6f";  ///< of mode text files
};
