#pragma once

#include "common/commands/ktcommand.h"
#include "common/commands/statement.h"
#include "common/commands/visitvalue.h"

/// All that statements can read of an object and of the objects that it publishes, a line for each. A record that
/// forgets a member still equals that of a copy which has lost it; these lines do not.
inline std::string SettingsOf(KTObject& object, const KTString& name = "") {
    std::string text;
    List<KTCommandElt> members;
    object.getChildList(members);
    for (const KTCommandElt& member : members) {
        if (member.getNdims() != 0 || !member.alloced()) continue;
        if (auto* part = member.getObject()) text += SettingsOf(*part, name + "." + member.getName());
        VisitValue(member.getScalarPtr(), member.getType(), [&]<class T>(const T& value) {
            if constexpr (!std::same_as<T, KTObject> && !std::same_as<T, CharArray>)
                text += Assign(name, member.getName(), value).Str() + "\n";
            return true;
        });
    }
    return text;
}
