/*
 * Runs a compiled formula in one loop over its instructions. Run provides the stack and Execute
 * works on it, keeping the newest value in x and the older ones below top. Variables, vector
 * elements and series go to static helpers, which return false after setting the error, whereupon
 * Execute gives up with 0. A series runs its body as a program of its own, once per index.
 * Although Run is const, it updates the cached variable lookups and the series index inside the
 * program.
 */
#include "common/expressions/program.h"

#include <cmath>
#include <limits>

#include "common/errors/kterror.h"
#include "common/numbers/ktnumeric.h"
#include "common/parameters/ktnamespace.h"
#include "common/text/excerpt.h"

namespace formula {
namespace {

constexpr std::size_t kLocalStackSize = 32;

double Negated(double x) {
    return -x;
}

/// A real number keeps the imaginary part +0, so that sqrt(-1) is +j and arg(-1) is +pi.
Complex Negated(Complex z) {
    // Subtracting from 0.0 gives +0 where a plain minus gives -0: 1 becomes -1+0j, not -1-0j,
    // whose square root would be -j.
    return {-z.real(), 0.0 - z.imag()};
}

double Squared(double x) {
    return x * x;
}

Complex Squared(Complex z) {
    return z.imag() == 0 ? Squared(z.real()) : z * z;
}

[[gnu::cold]] double DivisionByZero() {
    error.set("division by zero");
    return 0;
}

bool TruncatesToInt(double x) {
    // With a 32-bit int 2147483647.9 passes, as it truncates to the largest int, 2147483648 does
    // not, and NaN fails both comparisons.
    return x > std::numeric_limits<int>::min() - 1.0 && x < std::numeric_limits<int>::max() + 1.0;
}

}  // namespace

template <class T>
T Program<T>::Run(bool checkBounds) const {
    if (stackSize_ > kLocalStackSize) [[unlikely]]
        return Execute(std::vector<T>(stackSize_).data(), checkBounds);

    // In a union, because the constructor of a complex number would clear the values at every call.
    union LocalStack {
        LocalStack() {}
        T values[kLocalStackSize];
    } stack;
    return Execute(stack.values, checkBounds);
}

template <class T>
T Program<T>::Execute(T* stack, bool checkBounds) const {
    T x{};
    T* top = stack;
    for (const Instruction* step = code_.data();; ++step) {
        switch (step->op) {
            case Op::kLoad:
                *top++ = x;
                x = *step->value;
                break;
            case Op::kLoadVariable:
                *top++ = x;
                // The value goes to the free slot above the pushed ones, so stackSize_ must leave
                // room for one slot beyond them.
                if (!ReadVariable(*step->variable, *top)) return 0;
                x = *top;
                break;
            case Op::kElement:
                if (!ReadElement(*step->vector, x, checkBounds, *top)) return 0;
                x = *top;
                break;

            case Op::kAdd: x = *--top + x; break;
            case Op::kSubtract: x = *--top - x; break;
            case Op::kMultiply: x = *--top * x; break;
            case Op::kDivide:
                if (x == 0.0) return DivisionByZero();
                x = *--top / x;
                break;
            case Op::kAddValue: x += *step->value; break;
            case Op::kSubtractValue: x -= *step->value; break;
            case Op::kMultiplyValue: x *= *step->value; break;
            case Op::kDivideByValue:
                if (*step->value == 0.0) return DivisionByZero();
                x /= *step->value;
                break;
            case Op::kSubtractFromValue: x = *step->value - x; break;
            case Op::kDivideValue:
                if (x == 0.0) return DivisionByZero();
                x = *step->value / x;
                break;
            case Op::kNegate: x = Negated(x); break;
            case Op::kSquare: x = Squared(x); break;

            case Op::kCall:
                *top = x;
                // The arguments must lie side by side: for f(a,b,c) a and b are on the stack, c
                // joins them from x, and top goes back by 2 to a. A count of 0 moves top up
                // instead, which keeps the old x as a load does.
                top -= step->count - 1;
                x = step->function({step->count, top});
                break;
            case Op::kSeries:
                --top;
                if (!RunSeries(*step->series, *top, x, *top)) return 0;
                x = *top;
                break;

            case Op::kEqual: x = *--top == x; break;
            case Op::kNotEqual: x = *--top != x; break;
            case Op::kLess: x = std::real(*--top) < std::real(x); break;
            case Op::kLessOrEqual: x = std::real(*--top) <= std::real(x); break;
            case Op::kGreater: x = std::real(*--top) > std::real(x); break;
            case Op::kGreaterOrEqual: x = std::real(*--top) >= std::real(x); break;

            case Op::kSkipIfZero:
                // The loop's own ++step follows, so a count of 3 at instruction 5 continues at 9.
                // The pop below happens on either path, so both branches start with the same stack
                // height.
                if (x == 0.0) step += step->count;
                x = *--top;
                break;
            case Op::kSkip: step += step->count; break;
            case Op::kReturn: return x;
            default: __builtin_unreachable();
        }
    }
}

template <class T>
bool Program<T>::ReadVariable(const Variable& variable, T& value) {
    // The name is looked up again only when the version has changed. A failed lookup is remembered
    // too, but the value itself is read at each run.
    if (variable.namesVersion != ktNameSpace::GetNamesVersion()) {
        variable.namesVersion = ktNameSpace::GetNamesVersion();
        variable.found = variable.nameSpace->GetVariable(variable.nameSpace->FindVariable(variable.name, true));
    }
    if (!variable.found) {
        error.set("undesolved variable \"%s\"\n", Excerpt(variable.name).Chars());
        return false;
    }
    ktComplexToNumber(variable.found->GetValue(), value);
    return true;
}

template <class T>
bool Program<T>::ReadElement(const Vector& vector, T index, bool checkBounds, T& value) {
    const double i = std::trunc(std::real(index));
    // Comparing as double keeps NaN and huge indices from reaching the cast. The pointer first
    // belongs to index lo, so with lo = 1 an index of 2.9 becomes 2 and reads first[1].
    if (i >= vector.lo && i <= vector.hi) {
        value = vector.first[static_cast<std::ptrdiff_t>(i) - vector.lo];
        return true;
    }
    if (checkBounds) {
        error.set("index %d out of range (%d %d) in variable \"%s\"\n", ktTruncateToInt(i), vector.lo, vector.hi,
                  vector.name.Chars());
        return false;
    }
    value = 0;
    return true;
}

template <class T>
bool Program<T>::RunSeries(const Series& series, T from, T to, T& value) {
    if (!TruncatesToInt(std::real(from)) || !TruncatesToInt(std::real(to))) {
        error.set("bound out of range in function \"%s\"\n", series.isProduct ? "prod" : "sum");
        return false;
    }
    const auto term = [&series](std::int64_t k) {
        series.index = static_cast<double>(k);
        return series.body->Run(true);
    };
    auto k = static_cast<std::int64_t>(std::real(from));
    const auto last = static_cast<std::int64_t>(std::real(to));
    // Bounds in falling order count down, so 3:1 visits 3, 2 and 1, and equal bounds give one
    // term.
    const int step = last >= k ? 1 : -1;
    value = term(k);
    while (k != last) {
        k += step;
        value = series.isProduct ? term(k) * value : term(k) + value;
    }
    return true;
}

template class Program<double>;
template class Program<Complex>;

}  // namespace formula
