/*
 * Samples a mode's field on its grid as floats for the charts, together with extremes that include
 * 0. A single quantity comes straight from the profile, with power converted to milliwatts. The
 * transverse field is read as two complex components, which are multiplied by one common factor
 * before their real parts are kept.
 */
#include "wx/wglib/plots/modefields.h"

#include <algorithm>

#include "common/errors/kterror.h"
#include "wx/wglib/plots/fieldcodes.h"

namespace {

using Complex = std::complex<double>;

constexpr float kMilliwattsPerWatt = 1000;

/// What turns the values so that their real parts hold as much of the field as they can.
Complex CommonPhaseRemover(const Array2d<Complex>& x, const Array2d<Complex>& y) {
    Complex squares;
    for (const Array2d<Complex>* component : {&x, &y})
        for (const Complex& value : *component) squares += value * value;
    // Halving the angle of the summed squares makes that sum real and positive after the turn. If
    // all values are i, the sum points along -1, the factor is -i and the values become 1. An
    // all-zero field gives a factor of 1.
    return std::polar(1.0, -std::arg(squares) / 2);
}

wgSampledField RealPartOf(const Array2d<Complex>& values, Complex factor, const wgGrid& grid) {
    // The values must hold one entry per grid node, both ends included, in the same order as the
    // array filled here.
    wgSampledField field{grid, {0, grid.nx, 0, grid.ny}};
    std::ranges::transform(values, field.values.begin(),
                           [&](Complex value) { return static_cast<float>((factor * value).real()); });
    field.smallest = std::min(0.0f, std::ranges::min(field.values));
    field.largest = std::max(0.0f, std::ranges::max(field.values));
    return field;
}

}  // namespace

std::vector<float*> wgSampledField::Rows() {
    std::vector<float*> rows;
    for (int i = 0; i < values.rows(); ++i) rows.push_back(values[i].begin());
    return rows;
}

wgSampledField wgSampleField(const wgVMProfile& profile, int code) {
    wgSampledField field{profile.GetGrid(), {}};
    const bool isPower = wgQuantityOf(code) == kProfilePowerFlux;
    // Power has no parts, so the real part is read whatever part the code names.
    profile.MakeArray(field.values, isPower ? kProfilePowerFlux | kProfileRealPart : code, true, &field.smallest,
                      &field.largest);
    if (isPower) {
        for (float& value : field.values) value *= kMilliwattsPerWatt;
        field.smallest *= kMilliwattsPerWatt;
        field.largest *= kMilliwattsPerWatt;
    }
    return field;
}

wgTransverseField wgSampleTransverseField(const wgVMProfile& profile, int code) {
    const int part = wgPartOf(code);
    if (part == kProfilePhase) error.set("Can't do a vector plot of the phase\n");

    const bool isMagnetic = (code & (kFlagHx | kFlagHy | kFlagHz)) != 0;
    Array2d<Complex> x, y;
    profile.MakeArray(x, isMagnetic ? kFlagHx : kFlagEx, true);
    profile.MakeArray(y, isMagnetic ? kFlagHy : kFlagEy, true);
    if (error) return {};

    // The real part of -i * v is the imaginary part of v: 3 + 4i becomes 4 - 3i. Both components
    // share the factor, so the direction of the vectors is kept.
    const Complex factor = part == kProfileRealPart        ? Complex(1)
                           : part == kProfileImaginaryPart ? Complex(0, -1)
                                                           : CommonPhaseRemover(x, y);
    return {isMagnetic, RealPartOf(x, factor, profile.GetGrid()), RealPartOf(y, factor, profile.GetGrid())};
}
