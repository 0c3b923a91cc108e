/*
 * Supplies the bodies of the functions a formula can call and the table that ties each body to its
 * name and argument count. A body gets the argument list, computes in double or Complex, and
 * reports a failure through `error`, so a caller has to look there and not at the result. In
 * complex formulas many bodies first test for a zero imaginary part and then use the real routine,
 * which keeps both kinds of formula in agreement. Power has external linkage because the formula
 * compiler compares its address to recognise squares.
 */
#include "common/expressions/builtinfunctions.h"

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/numbers/ktnumeric.h"
#include "ktnr/functions/ktspline.h"
#include "ktnr/special/nearestmath.h"
#include "ktnr/special/widemath.h"

namespace formula {
namespace {

constexpr Complex kJ(0, 1);

/// Below it exp gives exactly 0.
constexpr double kSmallestExponent = -100;

// For double the imaginary part is 0 by definition, so the test holds for every real argument and
// one template serves both kinds of formula.
template <class T>
bool IsReal(const T& x) {
    return std::imag(x) == 0;
}

/// Reports "<fault> function "<name>"" and gives the result of a failed function.
double Refuse(const char* fault, const char* name) {
    error.set("%s function \"%s\"\n", fault, name);
    return 0;
}

constexpr const char* kDomainError = "DOMAIN error in";
constexpr const char* kTooFewArguments = "too few arguments in";
constexpr const char* kComplexArgument = "cannot pass complex number to";

// Functions of one number. The real ones refuse what has no real result. They give the same digits on every processor,
// and so does a run of a circuit with formulas.

/// `ofComplex` serves where there is an imaginary part.
template <class T>
T Apply(double (*ofReal)(double), Complex (*ofComplex)(const Complex&), const T& x) {
    // In a complex formula an argument such as 2+0j falls through to the real routine, so it gives
    // the same digits as 2 in a real formula. With T = double this branch is not compiled and
    // `ofComplex` goes unused.
    if constexpr (std::is_same_v<T, Complex>)
        if (!IsReal(x)) return ofComplex(x);
    return ofReal(std::real(x));
}

double Sqrt(double x) {
    if (x < 0) {
        error.set("negative argument in sqrt\n");
        return 0;
    }
    return std::sqrt(x);
}
Complex Sqrt(Complex z) {
    // A negative number is no error here: -4+0j gives 2j.
    return std::sqrt(z);
}

double Ln(double x) {
    // Zero is refused together with the negative numbers, since the logarithm has no finite value
    // there.
    return x <= 0 ? Refuse(kDomainError, "ln") : NearestLog(x);
}
Complex Ln(Complex z) {
    // Only a positive real number takes the real routine. -1+0j goes to the complex logarithm and
    // gives pi times j, where the real overload reports a domain error.
    return IsReal(z) && z.real() > 0 ? NearestLog(z.real()) : std::log(z);
}

double Log10(double x) {
    return x <= 0 ? Refuse(kDomainError, "log10") : NearestLog10(x);
}
Complex Log10(Complex z) {
    return IsReal(z) && z.real() > 0 ? NearestLog10(z.real()) : std::log10(z);
}

// The complex inverse functions are written out because the library's take the other side of some branch cuts.

double Asin(double x) {
    return std::abs(x) > 1 ? Refuse(kDomainError, "asin") : NearestAsin(x);
}
Complex Asin(Complex z) {
    if (IsReal(z) && std::abs(z.real()) <= 1) return NearestAsin(z.real());
    // This is the identity asin z = -j ln(jz + sqrt(1 - z*z)). For z = 2 the root is 1.732j, the
    // sum 3.732j and its logarithm 1.317+1.571j, which gives 1.571-1.317j. Rearranging the terms
    // can move a result to the other side of the cut.
    return -kJ * std::log(kJ * z + std::sqrt(Complex(1) - z * z));
}

double Acos(double x) {
    return std::abs(x) > 1 ? Refuse(kDomainError, "acos") : NearestAcos(x);
}
Complex Acos(Complex z) {
    if (IsReal(z) && std::abs(z.real()) <= 1) return NearestAcos(z.real());
    // For z = 2 the root is 1.732j, so the sum is 2 - 1.732 = 0.268 and the result 1.317j.
    // Together with Asin(2) that makes pi/2, so the two formulas have to keep matching branches.
    return -kJ * std::log(z + kJ * std::sqrt(Complex(1) - z * z));
}

double Atan(double x) {
    return NearestAtan(x);
}
Complex Atan(Complex z) {
    // For z = 0.5j the quotient is 1.5j / 0.5j = 3, and j/2 times ln 3 gives 0.549j.
    return IsReal(z) ? NearestAtan(z.real()) : kJ / 2.0 * std::log((kJ + z) / (kJ - z));
}

double Exp(double x) {
    return x < kSmallestExponent ? 0 : NearestExp(x);
}
Complex Exp(Complex z) {
    // The real part sets the magnitude and the imaginary part the angle. Going through the real
    // Exp applies the same lower limit, so a real part below -100 gives magnitude 0.
    return NearestPolar(Exp(z.real()), z.imag());
}

template <class T>
T Sign(T x) {
    if (!IsReal(x)) return Refuse(kComplexArgument, "sign");
    return x == 0.0 ? 0 : std::real(x) < 0 ? -1 : 1;
}

// Functions of any number of arguments

template <class T, class Order>
T Extreme(const ParListT<T>& arguments, const char* name, Order isBeyond) {
    // The table sets no fixed count for max and min, so the body has to check it itself; max(3) is
    // refused.
    if (arguments.count < 2) return Refuse(kTooFewArguments, name);
    if (!std::ranges::all_of(arguments, IsReal<T>)) return Refuse(kComplexArgument, name);
    double extreme = std::real(arguments[0]);
    // The order decides between maximum and minimum. With std::greater the arguments 2, 5, 3 move
    // `extreme` from 2 to 5 and leave it there.
    for (const T& argument : arguments)
        if (isBeyond(std::real(argument), extreme)) extreme = std::real(argument);
    return extreme;
}

/// The arguments (x, x0, y0, x1, y1, ...) of an interpolation.
template <class T>
struct Table {
    bool IsComplete(const char* name) const {
        // Two points are the minimum, and the total must be odd: one wanted x and a pair for each
        // point. Five arguments pass, four are a wrong number and three are too few.
        if (size() < 2)
            Refuse(kTooFewArguments, name);
        else if (arguments.count % 2 == 0)
            Refuse("wrong number of arguments in", name);
        else
            return true;
        return false;
    }
    // The wanted x and the x of each point must be real, as they are compared by size. The y
    // values may be complex.
    bool HasRealAbscissae() const {
        for (int k = 0; k < size(); ++k)
            if (!IsReal(arguments[1 + 2 * k])) return false;
        return IsReal(arguments[0]);
    }

    // The integer division drops the leading x: seven arguments make three points.
    int size() const { return arguments.count / 2; }
    double Wanted() const { return std::real(arguments[0]); }
    double X(int k) const { return std::real(arguments[1 + 2 * k]); }
    const T& Y(int k) const { return arguments[2 + 2 * k]; }

    // Only a reference, so a Table must not outlive the argument list it was made from.
    const ParListT<T>& arguments;
};

template <class T>
T LinearInterpolation(const ParListT<T>& arguments) {
    const Table<T> table{arguments};
    if (!table.IsComplete("lininterp")) return 0;
    if (!table.HasRealAbscissae()) return Refuse("cannot pass complex number in this position to", "lininterp");
    for (int k = 1; k < table.size(); ++k)
        if (table.X(k - 1) >= table.X(k)) error.set("the x-arguments must be monotonically increasing");

    const double x = table.Wanted();
    // Finds the segment that ends at point k. The search stops at the last point, and an x outside
    // the table uses the nearest end segment, extended. With (0,0), (1,10), (3,20), x = 2 gives k
    // = 2 and 10 + 1*10/2 = 15, and x = 5 gives 10 + 4*10/2 = 30.
    int k = 1;
    while (k + 1 < table.size() && x > table.X(k)) ++k;
    // An exact hit returns the y as given, without rounding from the formula below.
    if (x == table.X(k)) return table.Y(k);
    return table.Y(k - 1) + (x - table.X(k - 1)) * (table.Y(k) - table.Y(k - 1)) / (table.X(k) - table.X(k - 1));
}

template <class T>
T SplineInterpolation(const ParListT<T>& arguments) {
    const Table<T> table{arguments};
    if (!table.IsComplete("spline")) return 0;
    std::vector<CSplineData> points;
    for (int k = 0; k < table.size(); ++k) {
        // Equal neighbours are refused too, before the points reach the spline.
        if (k > 0 && table.X(k - 1) >= table.X(k)) {
            error.set("spline: the x-arguments must be monotonically increasing");
            return 0;
        }
        points.push_back({table.X(k), std::real(table.Y(k)), std::imag(table.Y(k))});
    }

    // A complex y is treated as two real curves over the same x values, one for the real and one
    // for the imaginary parts, and the result is put together from both.
    constexpr bool kTwoCurves = std::is_same_v<T, Complex>;
    CSpline spline;
    spline.Load(points.data(), table.size(), nullptr, kTwoCurves);
    if constexpr (kTwoCurves)
        return {spline.CalcY1(table.Wanted()), spline.CalcY2(table.Wanted())};
    else
        return spline.CalcY1(table.Wanted());
}

}  // namespace

template <class T>
T Power(const ParListT<T>& arguments) {
    const T base = arguments[0];
    const T exponent = arguments[1];
    // A negative base has a real power only for a whole exponent: (-2)**3 stays real and gives -8,
    // while (-4)**0.5 gives about 2j in a complex formula and an error in a real one.
    const bool leavesTheReals = std::real(base) < 0 && std::floor(std::real(exponent)) != std::real(exponent);

    // The complex power goes through a logarithm, and would make 2**3 a little less than 8.
    if (IsReal(base) && IsReal(exponent) && !leavesTheReals) return NearestPow(std::real(base), std::real(exponent));
    if constexpr (std::is_same_v<T, Complex>) {
        return std::pow(base, exponent);
    } else {
        error.set("negative argument in non-integer power\n");
        return 0;
    }
}

template <class T>
std::vector<FuncDataEltT<T>> BuiltInFunctions() {
    using Arguments = const ParListT<T>&;
    // The lambdas capture nothing, so they convert to plain function pointers. "pow" and "**"
    // share one body, so the compiler's test for a square works for both names.
    std::vector<FuncDataEltT<T>> functions = {
        {[](Arguments a) { return Sqrt(a[0]); }, "sqrt", 1},
        {[](Arguments a) { return Sign(a[0]); }, "sign", 1},
        {Power<T>, "pow", 2},
        {Power<T>, "**", 2},
        {[](Arguments a) { return T(std::abs(a[0])); }, "abs", 1},
        {SplineInterpolation<T>, "spline", kAnyArgumentCount},
        {[](Arguments a) { return Extreme(a, "max", std::greater()); }, "max", kAnyArgumentCount},
        {[](Arguments a) { return Extreme(a, "min", std::less()); }, "min", kAnyArgumentCount},
        {LinearInterpolation<T>, "lininterp", kAnyArgumentCount},
        {[](Arguments a) { return Exp(a[0]); }, "exp", 1},
        {[](Arguments a) { return Apply(WideSin, std::sin, a[0]); }, "sin", 1},
        {[](Arguments a) { return Apply(WideCos, std::cos, a[0]); }, "cos", 1},
        {[](Arguments a) { return Apply(NearestTan, std::tan, a[0]); }, "tan", 1},
        {[](Arguments a) { return Apply(NearestSinh, std::sinh, a[0]); }, "sinh", 1},
        {[](Arguments a) { return Apply(NearestCosh, std::cosh, a[0]); }, "cosh", 1},
        {[](Arguments a) { return Apply(NearestTanh, std::tanh, a[0]); }, "tanh", 1},
        {[](Arguments a) { return Ln(a[0]); }, "ln", 1},
        {[](Arguments a) { return Log10(a[0]); }, "log10", 1},
        {[](Arguments a) { return Asin(a[0]); }, "asin", 1},
        {[](Arguments a) { return Acos(a[0]); }, "acos", 1},
        {[](Arguments a) { return Atan(a[0]); }, "atan", 1},
        // Never called, as the translator handles it; the entry keeps variables from taking the name.
        {[](Arguments) { return T(); }, "if", 3},
    };
    // These three entries exist in complex formulas only; the table for real formulas does not
    // have the names.
    if constexpr (std::is_same_v<T, Complex>) {
        functions.push_back({[](Arguments a) { return T(a[0].real()); }, "real", 1});
        functions.push_back({[](Arguments a) { return T(a[0].imag()); }, "imag", 1});
        functions.push_back({[](Arguments a) { return T(NearestArg(a[0])); }, "arg", 1});
    }
    return functions;
}

// The template bodies are visible in this source file alone, so other files can link only to the
// types instantiated here.
template double Power(const ParListR&);
template Complex Power(const ParListC&);
template std::vector<FuncDataEltR> BuiltInFunctions();
template std::vector<FuncDataEltC> BuiltInFunctions();

}  // namespace formula
