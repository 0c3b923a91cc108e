#pragma once

#include "common/objects/ktchecksum.h"
#include "wx/wglib/guides/textblockholder.h"

class RWGuide;
class WGuide;

/// How a guide is cut into slices and layers.
struct wgRWGGenParms {
    enum Mode : int { kPerElement = 0, kUniformWithBoundaries = 1, kUniform = 2, kOptimal = 3 };

    void SetDefaults() { *this = wgRWGGenParms(); }

    int resx = 300;  ///< samples across the window
    int resy = 300;
    int segx = 15;   ///< most slices
    int segy = 25;   ///< most layers
    int nxHint = 5;  ///< above 0: replaces the shapes' own
    int nyHint = 5;
    int genMode = kPerElement;
    TextBlockHolder genText;  ///< the guide generated last; not copied
};

/// Makes a rectangular guide of any guide. Its owner registers its state file as "rwgGen" and updates it.
class RWGGenerator : public Updatable {
    KT_DECLARE_CLASS(RWGGenerator)
public:
    /// Source and target are not owned.
    explicit RWGGenerator(WGuide* source);

    void SetTarget(RWGuide* guide) { target = guide; }
    void SetLambda(double wavelength) { lambda = wavelength; }
    void SetParms(const wgRWGGenParms& options);

    RWGuide* target = nullptr;
    double lambda = 0;  ///< um
    wgRWGGenParms parms;

protected:
    void OnDeclareChildren() override;
    void OnEvaluate() override;
    void OnSaveState(FILE* file) override;
    bool OnLoadState(FILE* file, int version) override;

private:
    WGuide* source_;
};
