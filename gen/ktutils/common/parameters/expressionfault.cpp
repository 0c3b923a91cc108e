/*
 * Finds faults in a text by compiling it as an expression without evaluating it; the syntax check
 * does the same with a parser that accepts the text's own names as functions.
 */
#include "common/parameters/expressionfault.h"

#include "common/errors/kterror.h"
#include "common/expressions/ktexpression.h"
#include "common/parameters/usednames.h"
#include "common/text/ascii.h"
#include "common/text/excerpt.h"

std::string ktFindExpressionFault(const std::string& text, const KTFuncParserC& parser) {
    if (Trimmed(text).empty()) return {};

    // An error that was pending before must not pass for a fault of this text in the test after
    // Compile.
    const ErrorSetAside pendingError;
    KTExpressionC expression;
    expression.setFuncParser(parser);
    // Not in a name space: there every piece that is no number, even "1,5", would pass for a variable.
    for (const std::string_view name : UsedNames(text)) expression.DeclareParam(name, "", 0, -1);
    expression.setExpression(text);
    expression.Compile();
    if (!error) return {};
    return '"' + text + "\" is not a valid expression (" + std::string(Trimmed(error.chars(true))) + ").";
}

std::string ktFindSyntaxFault(const std::string& text) {
    // A copy, so that the placeholder functions registered below stay out of the shared parser.
    KTFuncParserC parser = KTFuncParserC::TheFuncParser;
    const auto anything = [](const ParListC&) { return std::complex<double>(); };
    for (const std::string_view name : UsedNames(text)) parser.RegisterFunction(anything, name, kAnyArgumentCount);
    return ktFindExpressionFault(text, parser);
}

bool ktCheckSyntax(const KTString& text) {
    const std::string fault = ktFindSyntaxFault(text.Str());
    // Passed as an argument, the fault may contain percent signs without their being read as
    // format codes.
    if (!fault.empty()) error.set("%s\n", Excerpt(fault).Chars());
    return fault.empty();
}
