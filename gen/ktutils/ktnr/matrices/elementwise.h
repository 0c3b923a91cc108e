#pragma once

// What the matrix routines share to treat real and complex elements alike.

#include <cmath>
#include <complex>
#include <cstddef>
#include <memory>
#include <type_traits>

namespace elementwise {

using Complex = std::complex<double>;

template <class T>
inline constexpr bool kIsReal = std::is_same_v<T, double>;

/// The plain product; that of std::complex tests each result for infinities, which keeps loops from being vectorised.
inline double Times(double a, double b) {
    return a * b;
}
inline Complex Times(Complex a, Complex b) {
    return {a.real() * b.real() - a.imag() * b.imag(), a.real() * b.imag() + a.imag() * b.real()};
}

/// The modulus within a factor of the root of 2.
inline double RoughSize(double a) {
    return std::abs(a);
}
inline double RoughSize(Complex a) {
    return std::abs(a.real()) + std::abs(a.imag());
}

/// Takes the slow way of std::abs only where the squares would leave the range.
inline double Modulus(double a) {
    return std::abs(a);
}
inline double Modulus(Complex a) {
    constexpr double kSafe = 1e150;
    const double size = RoughSize(a);
    return size < kSafe && size > 1 / kSafe ? std::sqrt(a.real() * a.real() + a.imag() * a.imag()) : std::abs(a);
}

/// The rows of a matrix, counted from 0.
template <class T>
struct Rows {
    T* first;
    std::ptrdiff_t distance;

    T* operator[](int i) const { return first + i * distance; }
};

/// Uninitialised numbers, on the stack when they are few.
template <class T, std::size_t kOnStack>
class Scratch {
public:
    explicit Scratch(std::size_t count) {
        if (count > kOnStack) heap_ = std::make_unique_for_overwrite<T[]>(count);
    }
    T* data() { return heap_ ? heap_.get() : stack_; }

private:
    T stack_[kOnStack];
    std::unique_ptr<T[]> heap_;
};

}  // namespace elementwise
