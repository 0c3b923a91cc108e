#pragma once

#include "common/containers/list.h"
#include "common/text/ktstring.h"
#include "ktnr/functions/ktspline.h"

class TextBlock;

/// The values of KTFunction1DBase::funcType.
enum Function1DType : int { kFunctionPolynomial = 0, kFunctionSpline = 1 };

/// A function of one variable, with optional limits on its argument and its value.
class KTFunction1DBase {
public:
    /// A value limit of this size is none.
    static constexpr double kNoLimit = 1e99;

    virtual ~KTFunction1DBase() = default;
    /// Needed after a change, before Value.
    virtual void Prepare() = 0;
    /// An x outside the limits is recorded with kErrorOutOfRange and gives 0.
    virtual double Value(double x) const = 0;
    virtual bool ReadTB(TextBlock& block) = 0;
    virtual bool WriteTB(TextBlock& block) const = 0;
    virtual void Init() = 0;

    void UnPrepare() { prepared = false; }
    bool IsPrepared() const { return prepared; }

    // The texts are not owned. The "Aux" ones hold units.
    const char* name = "";
    const char* xName = "";
    const char* xAux = "";
    const char* valueName = "functionValue";
    const char* valueAux = "";

    int funcType = kFunctionPolynomial;
    double xMin = 0;
    double xMax = 0;
    double yMin = -kNoLimit;
    double yMax = kNoLimit;
    bool xLimitsOn = false;
    bool yLimitsOn = false;  ///< Prepare derives it from yMin and yMax.

protected:
    double xLo = 0;
    double xHi = 0;
    bool prepared = false;
};

/// A polynomial, or a natural cubic spline through data points. A single point gives a constant.
class UserDefFunction : public KTFunction1DBase {
public:
    static constexpr int kMaxCoefficients = 10;

    void Prepare() override;
    double Value(double x) const override;
    /// A failure goes to the warnings window.
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) const override;
    /// Resets all but the data points.
    void Init() override;

    /// Makes this the prepared polynomial "nc c0 c1 ... [xMin xMax]".
    bool ReadDefLine(const char* line);
    KTString WriteDefLine() const;

    /// Replaces the points by the x-y pairs of a text file, in any order, up to its first blank line.
    bool ReadData(const KTString& fileName);
    /// Inserts in the order of x and returns the position, from 1; -1 when there is no place for it.
    int AddData(double x, double y);
    /// Zeros for a position without a point.
    void GetData(int i, double& x, double& y) const;
    void DeleteData(int i);

    /// Whether all its coefficients or points are 0.
    bool IsZero() const;
    /// Compares what is in use, but no texts.
    bool EqualsTo(const UserDefFunction& other) const;
    /// Multiplies the values, but not their limits.
    void Rescale(double factor);

    double coef[kMaxCoefficients] = {};
    int polydegree = 0;
    List<double> xData;
    List<double> yData;

private:
    std::span<const double> Coefficients() const { return std::span(coef, polydegree + 1); }
    int PositionFor(double x) const;
    bool ReadCoefficients(TextBlock& block, int count);
    bool ReadPoints(TextBlock& block, int count);

    CSpline dataSpline;
};
