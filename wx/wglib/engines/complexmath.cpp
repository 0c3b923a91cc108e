#include "wx/wglib/engines/complexmath.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr double kFarFromRealAxis = 50;

}  // namespace

std::complex<double> wgCot(const std::complex<double>& z) {
    if (std::abs(z.imag()) > kFarFromRealAxis) return {0, z.imag() > 0 ? -1.0 : 1.0};
    return 1.0 / std::tan(z);
}

std::complex<double> wgCsc(const std::complex<double>& z) {
    return std::abs(z.imag()) > kFarFromRealAxis ? 0.0 : 1.0 / std::sin(z);
}

std::vector<int> wgSortOrder(std::span<const double> values) {
    std::vector<int> order(values.size());
    std::iota(order.begin(), order.end(), 1);
    std::ranges::stable_sort(order, {}, [&](int position) { return values[position - 1]; });
    return order;
}
