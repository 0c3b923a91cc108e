#pragma once

// Functions of two variables. Copies are deep, and prepared when their source is.

#include <memory>
#include <span>
#include <vector>

class TextBlock;

/// The values of KTFunction2DBase::funcKind.
enum Function2DKind : int { kFunction2DPolynomial = 3, kFunction2DSpline = 4 };

/// What messages and editors call a function of two variables. The texts are not owned; the "Aux" ones hold units.
struct Function2DLabels {
    const char* name = "";
    const char* x1Name = "";
    const char* x1Aux = "";
    const char* x2Name = "";
    const char* x2Aux = "";
    const char* valueName = "";
    const char* valueAux = "";
};

class KTFunction2DBase : public Function2DLabels {
public:
    virtual ~KTFunction2DBase() = default;
    /// Needed after a change, before Value. Silly limits or sizes are recorded in `error`.
    virtual void Prepare() = 0;
    /// Multiplies the values.
    virtual void Rescale(double /*factor*/) {}
    /// 0 after a failure. An argument outside the limits has kErrorOutOfRange and the subcode 1 or 2.
    virtual double Value(double x1, double x2) const = 0;
    virtual bool ReadTB(TextBlock& block) = 0;
    virtual bool WriteTB(TextBlock& block) const = 0;
    virtual void Init() { Labels() = {}; }

    Function2DLabels& Labels() { return *this; }
    bool IsPrepared() const { return prepared; }

    double x1min = 0;
    double x1max = 0;
    double x2min = 0;
    double x2max = 0;
    bool enLims = false;  ///< The limits apply.
    int funcKind = 0;

protected:
    double x1lo = 0;
    double x1hi = 0;
    double x2lo = 0;
    double x2hi = 0;
    bool prepared = false;
};

/// A function given by a table with a row for each power, or grid value, of x1.
class PolyOrSplineFunc2DBase : public KTFunction2DBase {
public:
    /// Whether readers accept a table of this size.
    static bool IsReadableSize(int count1, int count2);

    void Rescale(double factor) override;
    /// A table of zeros, unless the size stays the same.
    virtual void alloc(int count1, int count2);
    virtual void unalloc() { alloc(0, 0); }

    /// Indexed from 0; valid until the size changes.
    double** getCoefs();
    std::span<double> Row(int i) { return std::span(coefs_).subspan(RowStart(i), numCoef2); }
    std::span<const double> Row(int i) const { return std::span(coefs_).subspan(RowStart(i), numCoef2); }
    void getDegree(int& degree1, int& degree2) const;
    void SetLimits(double x1From, double x1To, double x2From, double x2To);

protected:
    std::size_t RowStart(int i) const { return static_cast<std::size_t>(i) * numCoef2; }
    /// `typeName` heads the messages.
    bool CheckSizes(const char* typeName) const;
    bool PrepareLimits(bool mayBeEqual);
    bool CheckLimits(const char* typeName, double x1, double x2) const;

    /// Writes the start of the block and the table. `lead` and `leadLegend` open the first line and its comment.
    void WriteTable(TextBlock& block, const char* lead, const char* leadLegend) const;
    static void WriteRow(TextBlock& block, std::span<const double> row);
    /// The counterpart of WriteTable; `lead` may be null.
    bool ReadTable(TextBlock& block, int* lead);
    static bool ReadRow(TextBlock& block, std::span<double> row);

    int numCoef1 = 0;
    int numCoef2 = 0;

private:
    std::vector<double> coefs_;
    std::vector<double*> rowPointers_;
};

/// The sum of coefs[i][j] x1^i x2^j.
class PolyFunction2D : public PolyOrSplineFunc2DBase {
public:
    PolyFunction2D();

    void Prepare() override;
    double Value(double x1, double x2) const override;
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) const override;
    void Init() override { *this = {}; }
};

/// Values on a grid, joined by natural cubic splines. Each grid rises or falls; nothing is extrapolated.
class CSplineFunction2D : public PolyOrSplineFunc2DBase {
public:
    enum Type : int { kBicubic = 0, kLinearInX1 = 1 };

    CSplineFunction2D();

    void Prepare() override;
    /// 0 when not prepared or while an error is pending.
    double Value(double x1, double x2) const override;
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) const override;
    void Init() override { *this = {}; }
    void alloc(int count1, int count2) override;

    /// Takes x1[1..count1], x2[1..count2] and values[1..count1][1..count2], and prepares. The limits stay.
    void Load(const double* x1, const double* x2, const double* const* values, int count1, int count2, int newType);
    void setType(int newType) { type = newType; }
    int getType() const { return type; }

    // Prepare spaces the grid evenly between the limits.
    bool autoGrid1 = true;
    bool autoGrid2 = true;

private:
    double RowValue(int row, int interval2, double x2) const;
    double BicubicValue(double x1, double x2) const;
    double LinearValue(double x1, double x2) const;

    int type = kLinearInX1;
    std::vector<double> x1Grid;
    std::vector<double> x2Grid;
    std::vector<double> d2Rows;
    mutable std::vector<double> work_;
};

/// Holds a polynomial, a spline or nothing, and gives it its own labels.
class KTFunction2D : public KTFunction2DBase {
public:
    KTFunction2D() = default;
    KTFunction2D(const KTFunction2D& other) : KTFunction2DBase(other) { *this = other; }
    /// Keeps its own labels.
    KTFunction2D& operator=(const KTFunction2D& other);

    void Prepare() override;
    void Rescale(double factor) override;
    double Value(double x1, double x2) const override { return held ? held->Value(x1, x2) : 0; }
    bool ReadTB(TextBlock& block) override { return held && held->ReadTB(block); }
    bool WriteTB(TextBlock& block) const override { return held && held->WriteTB(block); }
    /// Drops the held function.
    void Init() override;

    std::unique_ptr<PolyOrSplineFunc2DBase> held;
};
