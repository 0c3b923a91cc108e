// What plots and scripts see of a profile.

#include <algorithm>
#include <cmath>
#include <optional>

#include "common/commands/ktcommand.h"
#include "common/numbers/constants.h"
#include "wx/wglib/profiles/wgvmprofile.h"

namespace {

using Complex = std::complex<double>;

constexpr int kPartBits = kProfileImaginaryPart;
constexpr double kMagneticScale = 1000;

std::optional<FieldComponent> ComponentOf(int quantity) {
    const auto found = std::ranges::find(kFieldComponents, quantity, FlagOf);
    return found == kFieldComponents.end() ? std::nullopt : std::optional(*found);
}

bool IsKnown(int quantity) {
    return ComponentOf(quantity) || quantity == kProfileMaterial || quantity == kProfileIndex ||
           quantity == kProfilePowerFlux || quantity == kProfileEnergyDensity;
}

double ScaleOf(int quantity, bool scaleH) {
    return scaleH && ComponentOf(quantity) >= kHx ? kMagneticScale : 1;
}

/// In nJ/m^3 for fields in V/m and A/m; the mean over a period.
double EnergyDensity(const wgVMPRowBuffer& row, int j) {
    const auto intensity = [&](FieldComponent x, FieldComponent y, FieldComponent z) {
        return std::norm(row.At(x, j)) + std::norm(row.At(y, j)) + std::norm(row.At(z, j));
    };
    const double eps = row.re[wgVMPRowBuffer::kMaterial][j] * physics::kVacuumPermittivity;
    return (eps * intensity(kEx, kEy, kEz) + physics::kVacuumPermeability * intensity(kHx, kHy, kHz)) / 4 * 1e9;
}

Complex ValueAt(const wgVMPRowBuffer& row, int j, int quantity) {
    const double material = row.re[wgVMPRowBuffer::kMaterial][j];
    switch (quantity) {
        case kProfileMaterial: return material;
        case kProfileIndex: return std::sqrt(Complex(material));
        case kProfilePowerFlux: return row.PowerDensity(j);
        case kProfileEnergyDensity: return EnergyDensity(row, j);
        default: return row.At(*ComponentOf(quantity), j);
    }
}

double PartOf(Complex value, int part) {
    switch (part) {
        case kProfileModulus: return std::abs(value);
        case kProfilePhase: return std::arg(value) * 180 / physics::kPi;
        case kProfileRealPart: return value.real();
        default: return value.imag();
    }
}

/// Within what a chart can scale.
double Tamed(double value) {
    return std::abs(value) < 1e-20 ? 0 : std::clamp(value, -1e20, 1e20);
}

}  // namespace

template <class Value, class Convert>
void wgVMProfile::FillArray(Array2d<Value>& out, int quantity, const char* unknownQuantity, Convert convert) const {
    if (error) return;
    if (!IsKnown(quantity)) return CodeError(unknownQuantity, __FILE__, __LINE__);
    if (!MatchesGrid(grid_, quantity)) return CodeError("MakeArray", __FILE__, __LINE__);

    out.alloc(0, grid_.nx, 0, grid_.ny);
    wgVMPRowBuffer row;
    for (int i = 0; i <= grid_.nx && GetRow(row, i); ++i) {
        for (int j = 0; j <= grid_.ny; ++j) {
            const Complex value = ValueAt(row, j, quantity);
            if (std::isnan(value.real()) || std::isnan(value.imag()))
                return CodeError("wgVMProfile::MakeArray - bad vmprofile", __FILE__, __LINE__);
            out[i][j] = convert(value);
        }
    }
}

void wgVMProfile::MakeArray(Array2d<float>& out, int code, bool scaleH, float* smallest, float* largest) const {
    const int quantity = code & ~kPartBits;
    int part = code & kPartBits;
    if (!IsComplex()) {
        const std::optional<FieldComponent> component = ComponentOf(quantity);
        part = component && imaginary_[*component] ? kProfileImaginaryPart : kProfileRealPart;
    }

    const double scale = ScaleOf(quantity, scaleH);
    float low = 0, high = 0;
    FillArray(out, quantity, "wgVMProfile::MakeArray - unexpected cpt", [&](Complex value) {
        const auto shown = static_cast<float>(Tamed(PartOf(value * scale, part)));
        low = std::min(low, shown);
        high = std::max(high, shown);
        return shown;
    });
    if (smallest) *smallest = low;
    if (largest) *largest = high;
}

void wgVMProfile::MakeArray(Array2d<Complex>& out, int code, bool scaleH) const {
    const int quantity = code & ~kPartBits;
    const double scale = ScaleOf(quantity, scaleH);
    FillArray(out, quantity, "wgVMProfile::MakeArray(complex) - unexpected cpt",
              [&](Complex value) { return Complex(Tamed(value.real() * scale), Tamed(value.imag() * scale)); });
}

std::unique_ptr<VMPFieldArray> wgVMProfile::GetFieldArray(int number) const {
    constexpr int kEnergyDensity = std::ssize(kFieldComponents) + 1;
    if (number < 1 || number > kEnergyDensity) {
        error.set("component out of range\n");
        return nullptr;
    }
    auto array = std::make_unique<VMPFieldArray>();
    MakeArray(array->values, number == kEnergyDensity ? kProfileEnergyDensity : FlagOf(kFieldComponents[number - 1]),
              true);
    return error ? nullptr : std::move(array);
}

void wgVMProfile::OnPublish() {
    KTObject::OnPublish();
    // The second argument has no effect: real solvers have no absorbing layers.
    PublishFunction("getfieldarray", &wgVMProfile::GetFieldArray,
                    "(cpt,includePML=1): returns array with a field cpt - cpt=1->7 for ex,ey,ez,hx,hy,hz,I");
    PublishFunction(
        "writeamf",
        [this](const char* fileName, std::optional<const char*> format) {
            writeAMF(fileName, components_, format.value_or(kDefaultNumberFormat));
        },
        "(fname,format(optional)): write cpt to text file");
    PublishFunction(
        "writebmf", [this](const char* fileName) { WriteBMF(fileName, components_); },
        "(fname): write cpt to bmf file");
}

KT_IMPLEMENT_CLASS(VMPFieldArray, KTObject)

void VMPFieldArray::OnPublish() {
    KTObject::OnPublish();
    PublishObj("fieldarray", PublishContainerArray2d(values), "field values [x-index][y-index]");
    PublishFunction(
        "xdim", [this] { return values.rowHi(); }, "max. x-index of fieldarray");
    PublishFunction(
        "ydim", [this] { return values.colHi(); }, "max. y-index of fieldarray");
}
