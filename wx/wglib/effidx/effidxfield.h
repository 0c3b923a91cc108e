#pragma once

#include <optional>
#include <vector>

#include "wx/wglib/effidx/slicemodes.h"
#include "wx/wglib/engines/layersums.h"
#include "wx/wglib/profiles/fieldline.h"

/// The field of an effective-index mode: in each slice its vertical mode G(y), times the lateral mode F(x).
class EffIdxField : public wgFieldLineWS {
public:
    /// The slices must hold the mode's order, and outlive the field. A mode of another guide sets `error`.
    EffIdxField(const SliceModes& slices, const EffIdxSolution& solution);

    const wgSwgModeR& GetLateral() const { return lateral_; }
    /// That the components below carry. Nothing for a mode below cut-off or without lateral bounds.
    std::optional<double> GetPower() const;
    /// All components at the n + 1 points from (x, y0) to (x, y1); zeros outside the guide.
    void Sample(double x, double y0, double y1, int n, wgFieldLine& line);
    /// In closed form.
    wgLayerTable Integrate(const std::vector<wgStrip>& strips) const;

private:
    struct VerticalPoint {
        double g;
        double slope;
        double eps2;
        double eps3;
    };
    struct Column {
        int slice = -1;
        double y0 = 0;
        double y1 = 0;
        int n = 0;

        bool operator==(const Column&) const = default;
    };
    /// Each component is G or G' times a factor that is constant along a vertical line.
    struct Factors;

    void PrepareColumn(const Column& column);
    /// For a lateral mode with this value and slope, in both of which they are linear.
    Factors GetFactors(int slice, double f, double slope) const;
    /// The factor of the main transverse component: beta squared, except in a slice far below cut-off.
    double MainWavenumberSquared(int slice) const;

    const SliceModes& slices_;
    EffIdxFamily family_;
    int order_;
    bool lateralPlaneWave_;
    double k0_;
    double leftMargin_;
    double rightMargin_;
    wgSwgModeR lateral_;

    // Of the line sampled last; the next one mostly lies in the same slice.
    Column column_;
    wgSwgModeR vertical_;
    std::vector<VerticalPoint> points_;
};
