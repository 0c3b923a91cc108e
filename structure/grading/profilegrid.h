#pragma once

#include <array>
#include <vector>

enum FsInterpolation : int { kCellValue = 0, kLinearInterpolation = 1, kBicubicSpline = 2 };

struct FsProfileAxis {
    int count = 1;    ///< of cells for kCellValue, else of points, from 0 to the size
    double size = 0;  ///< um
};

/// One quantity of a profile, as a function that repeats itself along every axis.
class FsProfileGrid {
public:
    using Axes = std::array<FsProfileAxis, 3>;

    /// In the values x runs fastest, then y. A flat grid has a count of 1 along z; only such a one can be a spline.
    FsProfileGrid(const Axes& axes, FsInterpolation interpolation, std::vector<double> values);

    double ValueAt(double x, double y, double z) const;

private:
    /// Between a point and the next.
    struct Place {
        std::size_t index;
        double fraction;
    };

    static Place PlaceOn(const FsProfileAxis& axis, double coordinate);
    std::size_t IndexOf(std::size_t i, std::size_t j, std::size_t k) const {
        return (k * axes_[1].count + j) * axes_[0].count + i;
    }
    double Bilinear(const Place& x, const Place& y, std::size_t k) const;
    double Bicubic(const Place& x, const Place& y) const;

    Axes axes_;
    FsInterpolation interpolation_;
    std::vector<double> values_;
    // Of a spline, per grid step: the second derivatives along x, along y, and along both
    std::vector<double> bendsX_, bendsY_, bendsXY_;
};
