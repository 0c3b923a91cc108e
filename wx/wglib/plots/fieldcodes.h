#pragma once

// The quantities of a mode that can be shown. A field code is one of them plus a part, as in wgVMProfile::MakeArray.

#include <array>

#include "common/text/ktstring.h"
#include "wx/wglib/profiles/wgvmprofile.h"

struct wgFieldQuantity {
    int code;
    const char* longTitle;  ///< with the unit, in the markup of chart texts
    const char* shortTitle;
};

/// In the order in which the user is offered them.
inline constexpr std::array<wgFieldQuantity, 9> kwgFieldQuantities{{
    {kFlagEx, "(E_x) [V/m]", "Ex"},
    {kFlagEy, "(E_y) [V/m]", "Ey"},
    {kFlagEz, "(E_z) [V/m]", "Ez"},
    {kFlagHx, "(H_x) [mA/m]", "Hx"},
    {kFlagHy, "(H_y) [mA/m]", "Hy"},
    {kFlagHz, "(H_z) [mA/m]", "Hz"},
    {kProfilePowerFlux, "power density [mW/m^2]", "Pz"},
    {kProfileEnergyDensity, "energy density [nJ/m^3]", "Intensity"},
    {kProfileIndex, "ref. index", "Ne"},
}};
inline constexpr std::array kwgFieldParts{kProfileModulus, kProfilePhase, kProfileRealPart, kProfileImaginaryPart};

constexpr int wgPartOf(int code) {
    return code & kProfileImaginaryPart;
}
constexpr int wgQuantityOf(int code) {
    return code & ~kProfileImaginaryPart;
}
/// Whether it is one of the six components, which have a sign.
constexpr bool wgIsFieldComponent(int code) {
    const int quantity = wgQuantityOf(code);
    return quantity != kProfilePowerFlux && quantity != kProfileEnergyDensity && quantity != kProfileIndex;
}

/// The places in the two tables. An unknown quantity counts as the index.
void wgDecodeFieldCode(int code, int& quantity, int& part);

/// Such as "real (E_x) [V/m]" and "real(Ex)". The power density has no parts.
KTString wgFieldTitle(int code, bool withPart);
KTString wgFieldShortTitle(int code, bool withPart);
