#include "ui/dialogs/entries.h"

#include "common/errors/kterror.h"
#include "common/expressions/ktexpression.h"
#include "common/parameters/usednames.h"
#include "common/text/numbertext.h"
#include "ui/toolkit/wxtext.h"

std::optional<double> ktReadNumberEntry(const wxString& entry) {
    const std::string text = FromWx(entry.Strip(wxString::both));
    const auto number = ScanDecimal(text);
    if (!number || number->length != text.size()) return std::nullopt;
    return number->value;
}

wxString ktWriteNumberEntry(double number, const wxString& format) {
    return ktFormat(format.empty() ? "%g" : FromWx(format).c_str(), number);
}

std::string ktFindExpressionFault(const std::string& text) {
    if (Trimmed(text).empty()) return {};

    const ErrorSetAside pendingError;
    KTExpressionC expression;
    // Not in a name space: there every piece that is no number, even "1,5", would pass for a variable.
    for (const std::string_view name : UsedNames(text)) expression.DeclareParam(name, "", 0, -1);
    expression.setExpression(text);
    expression.Compile();
    if (!error) return {};
    return '"' + text + "\" is not a valid expression (" + std::string(Trimmed(error.chars(true))) + ").";
}
