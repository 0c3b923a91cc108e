#pragma once

#include <string>

#include "common/expressions/ktfuncparser.h"

/// Why the text is no expression, as a sentence; empty when it is one, or blank. Whether its variables exist is not
/// asked: some are defined only while a calculation runs.
std::string ktFindExpressionFault(const std::string& text, const KTFuncParserC& parser = KTFuncParserC::TheFuncParser);

/// The same of a text whose functions need not exist either: it may become an expression once its names have a meaning.
std::string ktFindSyntaxFault(const std::string& text);
/// False, with the fault in `error`, when there is one.
bool ktCheckSyntax(const KTString& text);

/// Gives a parameter (with its name space) or a variable what a statement says. False, and no change, for a text that
/// is neither a number nor an expression.
template <class Target, class... NameSpace>
bool ktSetFromStatement(Target& target, const KTString& text, NameSpace*... nameSpace) {
    if (target.SetValue(text)) return true;
    if (!ktCheckSyntax(text)) return false;
    target.SetExpression(nameSpace..., text);
    return true;
}
