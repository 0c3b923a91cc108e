#pragma once

#include <concepts>

#include "common/commands/statement.h"
#include "common/text/numbertext.h"
#include "editor/objects/ktappobject.h"

/// The call by which a view repeats a change of its object. Reals have six decimals, or more if they need them.
template <class... Numbers>
KTString uiCall(const ktAppObject& object, const char* command, Numbers... numbers) {
    const auto write = []<class Number>(Number number) -> StatementValue {
        if constexpr (std::integral<Number>)
            return number;
        else
            return Verbatim(dtoa(number));
    };
    return Call(object.GetPath(), command, write(numbers)...);
}

/// Appends a statement on a line of its own.
inline void uiAppendLine(KTString& script, const KTString& statement) {
    script += script.Empty() ? statement : "\n" + statement;
}
