#include "wx/tdtw/launcher/parameterchecks.h"

#include <algorithm>

#include "circuit/elements/vqelement.h"
#include "common/commands/ktcommand.h"
#include "common/parameters/ktparameter.h"

namespace {

template <class T>
bool Evaluates(const KTCommandElt& member, const KTString& ownerName) {
    if (member.getType() != kValueTypeOf<ktParameter<T>> || member.getNdims() != 0) return true;
    return static_cast<const ktParameter<T>*>(member.getScalarPtr())->CheckEvaluates(member.getName(), ownerName);
}

}  // namespace

bool CheckFormulas(KTObject& object, const KTString& ownerName) {
    List<KTCommandElt> members;
    object.getChildList(members);
    return std::ranges::all_of(members, [&](const KTCommandElt& member) {
        return Evaluates<int>(member, ownerName) && Evaluates<double>(member, ownerName) &&
               Evaluates<std::complex<double>>(member, ownerName);
    });
}

bool CheckShares(const VqElement& element, std::initializer_list<double> shares) {
    if (std::ranges::all_of(shares, [](double share) { return share >= 0 && share <= 1; })) return true;
    error.set("The coefficients of %s \"%s\" are shares of the power, and must lie between 0 and 1.\n",
              element.GetTypeName(), element.GetName().Chars());
    return false;
}
