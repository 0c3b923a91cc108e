#pragma once

// Statements are composed here and never glued by hand, so that no quote is forgotten and no digit is lost:
//
//     Call(object.GetPath(), "setposition", z, x)       path.setposition(0.30000000000000004,2)
//     Call(path, "insert", Verbatim("RAMP"), 1)         path.insert(RAMP,1)
//     Assign(path, "name", "arm \"A\"")                 path.name="arm \"A\""
//     Assign(path, "length", section.length)            path.length=2*w
//
// An empty path leaves out the dot. Nothing ends the statement: join several with ";\n".

#include <complex>
#include <initializer_list>
#include <type_traits>

#include "common/parameters/ktparameter.h"
#include "common/text/ktstring.h"

/// A value as it stands in a statement.
class StatementValue {
public:
    StatementValue(int value);
    StatementValue(float value);
    StatementValue(double value);
    StatementValue(const std::complex<double>& value);
    StatementValue(const char* text) : StatementValue(KTString(text)) {}
    StatementValue(const KTString& text);
    template <class T>
    requires std::is_enum_v<T> StatementValue(T code) : StatementValue(static_cast<int>(code)) {}
    /// Its expression, else its value.
    template <class T>
    StatementValue(const ktParameter<T>& parameter)
        : StatementValue(parameter.IsValue() ? StatementValue(parameter.GetValue())
                                             : Expression(parameter.GetExpression())) {}

    /// What stands behind the "=" of an assignment.
    const KTString& Assigned() const { return assigned_; }
    /// What stands between the commas of a call.
    const KTString& Argument() const { return argument_; }

protected:
    StatementValue(KTString assigned, KTString argument);

private:
    static StatementValue Expression(const KTString& text);

    KTString assigned_;
    KTString argument_;
};

/// A keyword or a path, which goes into the statement as it is.
struct Verbatim : StatementValue {
    explicit Verbatim(const KTString& text) : StatementValue(text, text) {}
};

KTString Assign(TextView path, TextView member, const StatementValue& value);
KTString Call(TextView path, TextView command, std::initializer_list<StatementValue> arguments);

KTString Call(TextView path, TextView command, const auto&... arguments) {
    return Call(path, command, {StatementValue(arguments)...});
}
