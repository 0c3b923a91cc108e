#pragma once

struct FieldAndSlope {
    double value = 0;
    double slope = 0;  ///< per um
};

/// A solution of f'' = -kappaSquared f across one homogeneous layer. It is known by both ends, since a field that
/// decays through a thick layer cannot be followed from one.
struct LayerField {
    double thickness = 0;     ///< um
    double kappaSquared = 0;  ///< 1/um^2
    FieldAndSlope bottom;
    FieldAndSlope top;

    /// At a distance from the bottom.
    FieldAndSlope At(double distance) const;
    /// The field between two distances from the bottom.
    LayerField Between(double from, double to) const;
    /// f', which obeys the same equation.
    LayerField Derivative() const;
};

/// Follows a field over a distance, which may be negative. For one that does not grow much on the way.
FieldAndSlope CarryField(FieldAndSlope start, double kappaSquared, double distance);

/// The integral of the product of two fields of the same thickness.
double layerOverlap(const LayerField& a, const LayerField& b);
