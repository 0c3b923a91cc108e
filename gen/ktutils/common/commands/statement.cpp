#include "common/commands/statement.h"

#include "common/commands/statementtext.h"
#include "common/text/numbertext.h"

namespace {

KTString Member(TextView path, TextView name) {
    return path.empty() ? KTString(name) : KTString(path) + "." + KTString(name);
}

}  // namespace

StatementValue::StatementValue(KTString assigned, KTString argument)
    : assigned_(std::move(assigned)), argument_(std::move(argument)) {}

StatementValue::StatementValue(int value) : assigned_(numtoA(value)), argument_(assigned_) {}

StatementValue::StatementValue(float value) : assigned_(LosslessText(value, "%g")), argument_(assigned_) {}

StatementValue::StatementValue(double value) : assigned_(LosslessText(value, "%.15g")), argument_(assigned_) {}

// Arguments are split at every comma outside quotes.
StatementValue::StatementValue(const std::complex<double>& value)
    : assigned_("(" + StatementValue(value.real()).assigned_ + "," + StatementValue(value.imag()).assigned_ + ")"),
      argument_(InsertCtlChars(assigned_)) {}

StatementValue::StatementValue(const KTString& text) : assigned_(InsertCtlChars(text)), argument_(assigned_) {}

StatementValue StatementValue::Expression(const KTString& text) {
    const std::string_view characters = text.View();
    const bool standsAlone =
        !characters.empty() && characters.find_first_of(";\"\r\n") == characters.npos && !text.Contains("//");
    return {standsAlone ? text : InsertCtlChars(text), InsertCtlChars(text)};
}

KTString Assign(TextView path, TextView member, const StatementValue& value) {
    return Member(path, member) + "=" + value.Assigned();
}

KTString Call(TextView path, TextView command, std::initializer_list<StatementValue> arguments) {
    KTString statement = Member(path, command) + "(";
    for (const StatementValue& argument : arguments) {
        if (&argument != arguments.begin()) statement += ",";
        statement += argument.Argument();
    }
    return statement + ")";
}
