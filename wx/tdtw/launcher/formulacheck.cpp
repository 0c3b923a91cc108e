#include "wx/tdtw/launcher/formulacheck.h"

#include <algorithm>

#include "common/commands/ktcommand.h"
#include "editor/document/ktdevice.h"

namespace {

/// Enough for a coupling set in its list in a section; objects may publish one another in a circle.
constexpr int kDeepestPart = 3;

template <class T>
bool Evaluates(void* parameter, const KTString& name, const KTString& ownerName) {
    return static_cast<const ktParameter<T>*>(parameter)->CheckEvaluates(name, ownerName);
}

bool CheckMembers(KTObject& object, const KTString& ownerName, int depth);

bool CheckValue(const KTCommandElt& member, void* value, const KTString& ownerName, int depth) {
    if (!value) return true;
    switch (member.getType()) {
        case kTypeIntParameter: return Evaluates<int>(value, member.getName(), ownerName);
        case kTypeFloatParameter: return Evaluates<float>(value, member.getName(), ownerName);
        case kTypeDoubleParameter: return Evaluates<double>(value, member.getName(), ownerName);
        case kTypeComplexParameter: return Evaluates<std::complex<double>>(value, member.getName(), ownerName);
        case kTypeObject: {
            auto& part = *static_cast<KTObject*>(value);
            return depth == kDeepestPart || dynamic_cast<ktDevice*>(&part) || CheckMembers(part, ownerName, depth + 1);
        }
        default: return true;
    }
}

bool CheckMembers(KTObject& object, const KTString& ownerName, int depth) {
    List<KTCommandElt> members;
    object.getChildList(members);
    return std::ranges::all_of(members, [&](const KTCommandElt& member) {
        return std::ranges::all_of(member.getArray(),
                                   [&](void* value) { return CheckValue(member, value, ownerName, depth); });
    });
}

}  // namespace

bool CheckFormulas(KTObject& object, const KTString& ownerName) {
    return CheckMembers(object, ownerName, 0);
}
