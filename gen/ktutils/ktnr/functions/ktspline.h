#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

/// An end gradient that asks for a natural end, where the second derivative is 0.
inline constexpr double kNaturalEnd = 1e100;

/// A point of a table with one or two curves.
struct CSplineData {
    double x = 0;
    double y1 = 0;
    double y2 = 0;
};

/// Finds the interval of a value among rising bounds through a table of even bins, without a search.
class IntervalFinder {
public:
    /// Needs two bounds or more.
    void Prepare(std::vector<double> bounds);
    const std::vector<double>& Bounds() const { return bounds_; }
    /// The position of x counted in bins from the first bound.
    double Bin(double x) const { return (x - bounds_.front()) * binsPerUnit_; }
    int NumBins() const { return static_cast<int>(firstInterval_.size()); }
    /// Counts from 0. A value on a bound belongs to the interval before it, one outside to the nearer end's.
    int Find(double x) const;

private:
    std::vector<double> bounds_;
    std::vector<int> firstInterval_;
    double binsPerUnit_ = 0;
};

/// A cubic spline through a table, taken in the order of x. Outside the table it goes on with the end cubics.
class CSpline {
public:
    CSpline() = default;
    CSpline(const CSplineData* data, int n, const char* name, bool twoCurves) { Load(data, n, name, twoCurves); }

    /// The first derivatives at the ends, or kNaturalEnd, for the next Load.
    void SetGradients(double grad1Start, double grad1End, double grad2Start, double grad2End);
    /// Fewer than two points are an error and leave the spline not ready. The name is for messages and may be null.
    void Load(const CSplineData* data, int n, const char* name, bool twoCurves);
    void unalloc();

    bool IsReady() const { return !intervals_.Bounds().empty(); }
    /// The ends of the table of a ready spline.
    double xMin() const { return intervals_.Bounds().front(); }
    double xMax() const { return intervals_.Bounds().back(); }

    /// 0 when the spline is not ready, lacks the curve, or an error is pending.
    double CalcY1(double x) const { return CalcY(x, curves_[0]); }
    double CalcY2(double x) const { return CalcY(x, curves_[1]); }

private:
    struct Curve {
        double gradStart = kNaturalEnd;
        double gradEnd = kNaturalEnd;
        std::vector<double> y;
        std::vector<double> d2y;
    };

    void LoadCurve(Curve& curve, std::span<const CSplineData> points, double CSplineData::*column);
    double CalcY(double x, const Curve& curve) const;

    IntervalFinder intervals_;
    std::array<Curve, 2> curves_;
    std::string name_;
};

/// Splines over ranges that follow one another; value and slope may jump where they meet.
class MultiCSpline {
public:
    void Initialise(int nseg, const char* name, bool twoCurves);
    /// Each segment must start exactly where the one before ends. The last one makes the spline ready.
    void LoadSegment(const CSplineData* data, int n, double grad1Start, double grad1End, double grad2Start,
                     double grad2End);
    bool IsReady() const { return !segments_.empty() && numLoaded_ == segments_.size(); }

    /// An x well outside the range is an error and gives 0.
    double CalcY1(double x) const;
    double CalcY2(double x) const;
    /// Derivatives are not computed: these test the range and give 0.
    double CalcdY1dx(double x) const;
    double CalcdY2dx(double x) const { return CalcdY1dx(x); }

private:
    const CSpline* LocateSegment(double x) const;

    std::vector<CSpline> segments_;
    std::size_t numLoaded_ = 0;
    IntervalFinder ranges_;
    std::string name_;
    bool twoCurves_ = false;
};

/// Writes a table as C source. `numFormat` is the printf conversion of one double; y1 and y2 may be null.
void WriteSplineDataCode(const double* x, const double* y1, const double* y2, int n, const char* path,
                         const char* numFormat);
