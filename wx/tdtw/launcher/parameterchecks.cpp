#include "wx/tdtw/launcher/parameterchecks.h"

#include <algorithm>

#include "circuit/elements/vqelement.h"
#include "common/errors/kterror.h"

bool CheckShares(const VqElement& element, std::initializer_list<double> shares) {
    if (std::ranges::all_of(shares, [](double share) { return share >= 0 && share <= 1; })) return true;
    error.set("The coefficients of %s \"%s\" are shares of the power, and must lie between 0 and 1.\n",
              element.GetTypeName(), element.GetName().Chars());
    return false;
}
