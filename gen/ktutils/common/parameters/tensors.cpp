/*
 * Copies diagonal tensors between name spaces, tests them for isotropy against the xx component,
 * and translates component names into the 1-based indices that the tensors' operator[] takes for
 * the diagonal.
 */
#include "common/parameters/tensors.h"

#include <algorithm>
#include <array>

#include "common/text/ktstring.h"

namespace {

constexpr double kIsotropyTolerance = 1e-10;

bool AreAlike(std::complex<double> a, std::complex<double> b) {
    return std::abs(a.real() - b.real()) + std::abs(a.imag() - b.imag()) <= kIsotropyTolerance;
}

}  // namespace

void DStensor::CopyFrom(ktNameSpace* ns, const DStensor& other) {
    xx.CopyFrom(ns, other.xx);
    yy.CopyFrom(ns, other.yy);
    zz.CopyFrom(ns, other.zz);
}

ktParameter<double>& DStensor::Zero() {
    static ktParameter<double> zero;
    // The caller may have written through an earlier reference, so the shared object is reset at
    // each call, which also clears it for holders of older references.
    zero = 0.0;
    return zero;
}

std::complex<double>& CStensor::Zero() {
    static std::complex<double> zero;
    zero = 0;
    return zero;
}

bool IsIsotropic(const DStensor& t) {
    const double xx = t.xx.GetValue();
    return AreAlike(t.yy.GetValue(), xx) && AreAlike(t.zz.GetValue(), xx);
}

bool IsIsotropic(const CStensor& t) {
    return AreAlike(t.yy, t.xx) && AreAlike(t.zz, t.xx);
}

int getSTensorIdx(const char* name, const char* prefix) {
    constexpr std::array<std::string_view, 6> kComponents{"xx", "yy", "zz", "xy", "xz", "yz"};
    const TextView text(name);
    const TextView start(prefix);
    if (!EqualsIgnoringCase(text.substr(0, start.size()), start)) return 0;
    // For "dnyy" and the prefix "dn" the two characters "yy" are found at position 1, giving 2.
    // Unlike the prefix they must be in lower case, and whatever follows them is ignored.
    const auto found = std::ranges::find(kComponents, text.substr(start.size(), 2));
    return found == kComponents.end() ? 0 : static_cast<int>(found - kComponents.begin()) + 1;
}
