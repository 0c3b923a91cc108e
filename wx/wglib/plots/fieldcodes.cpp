/*
 * Turns a field code into places in the two tables and builds titles from the entries there, with
 * the part's name in front when it is wanted and the quantity has parts.
 */
#include "wx/wglib/plots/fieldcodes.h"

#include <algorithm>

namespace {

constexpr std::array kPartNames{"abs", "phase", "real", "imag"};

bool NamesPart(int code, bool withPart) {
    return withPart && wgQuantityOf(code) != kProfilePowerFlux;
}

}  // namespace

void wgDecodeFieldCode(int code, int& quantity, int& part) {
    // Leaving out the last entry makes a failed search end at its place, 8, the index.
    const auto first = kwgFieldQuantities.begin(), last = kwgFieldQuantities.end() - 1;
    quantity = static_cast<int>(std::ranges::find(first, last, wgQuantityOf(code), &wgFieldQuantity::code) - first);
    part = static_cast<int>(std::ranges::find(kwgFieldParts, wgPartOf(code)) - kwgFieldParts.begin());
}

KTString wgFieldTitle(int code, bool withPart) {
    int quantity, part;
    wgDecodeFieldCode(code, quantity, part);
    const char* title = kwgFieldQuantities[quantity].longTitle;
    if (!NamesPart(code, withPart)) return title;
    // A long title carries the field's unit, which a phase does not have.
    return wgPartOf(code) == kProfilePhase ? wgFieldShortTitle(code, true) : ktFormat("%s %s", kPartNames[part], title);
}

KTString wgFieldShortTitle(int code, bool withPart) {
    int quantity, part;
    wgDecodeFieldCode(code, quantity, part);
    const char* title = kwgFieldQuantities[quantity].shortTitle;
    return NamesPart(code, withPart) ? ktFormat("%s(%s)", kPartNames[part], title) : KTString(title);
}
