#pragma once

// Positions are fractions of the grating's period; heights are fractions of the grating layer, from its bottom.

#include <complex>
#include <string>
#include <vector>

#include "common/parameters/ktparameter.h"
#include "wx/tdtw/models/announcing.h"

class TextBlock;

/// One grating profile: the shape of the boundary between a grating layer and the layer next to it.
class GratingDef : public Announcing<> {
    KT_DECLARE_CLASS(GratingDef)

public:
    enum Shape : int { kSinusoid = 0, kTrapezoid = 1, kUserFile = 2 };
    /// Where the neighbouring layer lies.
    enum Side : int { kAbove = 0, kBelow = 1 };

    struct Point {
        double position = 0;
        double height = 0;
    };
    struct Tooth {
        double start = 0;
        double end = 0;
    };

    /// A profile whose user file is missing is read all the same, with a warning. One that is damaged answers false
    /// and keeps the text, so that it holds its place in the set and is saved as it was.
    bool ReadTB(TextBlock& block);
    bool WriteTB(TextBlock& block, const char* name) const;
    /// Takes the name, and the points of that file. A failure is in `error` and leaves no points.
    bool LoadUserFile(const KTString& fileName);
    /// Whether couplings can be computed from it; if not, `error` says why. Reads the user file as it is now.
    bool Prepare();

    /// One period with its phase shift, closed along the side away from the neighbour. Reads the user file as it is
    /// now; empty, with an error, when that has no points.
    std::vector<Point> GetOutline();
    /// The stretches of one period that lie below the boundary at this height. The phase shift may move them beyond 0
    /// and 1.
    std::vector<Tooth> GetTeeth(double height) const;
    /// The share of the period that holds the grating layer's own material at this height.
    double GetFillFraction(double height) const;
    /// That pattern's coefficient of the harmonic m, which must not be 0.
    std::complex<double> GetFourierCoef(double height, int m) const;

    /// Takes the shape from an edited copy, and reads its user file anew. False when the two are the same.
    bool TakeShapeOf(const GratingDef& edited);
    /// An assignment replaces a damaged text, as TakeShapeOf does.
    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

    int type = kTrapezoid;
    int interfacePosn = kAbove;
    double phaseShift = 0;  ///< degrees
    float minHeight = 0;
    float maxHeight = 1;
    // The trapezoid rises up to zg1, falls from zg2 on and is down again at zg3.
    float zg1 = 0;
    float zg2 = 0.5;
    float zg3 = 0.5;
    KTString userFile;

    // Given by the set
    int gOrder = 1;
    double gPeriod = 0;  ///< um
    ktParameter<double> chirpFunc = 1.0;
    ktParameter<double> apodFunc = 1.0;
    KTString folder;  ///< where a user file with a relative name lies; empty for the working folder

protected:
    void OnPublish() override;

private:
    bool ReadLines(TextBlock& block);
    void LoadUserFileOrWarn();
    /// One period without phase shift, with heights from 0 to 1; the last point repeats the first, one period on.
    std::vector<Point> GetBasicShape() const;

    std::vector<Point> userPoints_;
    std::string unreadText_;
};
