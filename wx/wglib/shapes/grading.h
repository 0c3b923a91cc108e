#pragma once

/// How much of an incremental shape's index or composition counts at each of its points.
struct wgGrading {
    enum ProfileType : int { kRectangular = 0, kCircular = 1, kDiffuse = 2 };

    /// u and v run from 0 to 1 across the outline's box, whose size is given in um.
    double Factor(double u, double v, double width, double height) const;

    int profiletype = kRectangular;
    int hfunctype = 0;  ///< circular: cfunctype
    int vfunctype = 0;
    double hsigma = 1;       ///< um; circular: csigma; diffuse: hdiffuseLen
    double hseparation = 1;  ///< diffuse: vdiffuseLen
    double vsigma = 1;       ///< diffuse: sourcew
    double vseparation = 1;
};

/// The distance from the centre of a box, 1 on the ellipse that touches its sides and beyond it.
double wgRadialFraction(double u, double v);
