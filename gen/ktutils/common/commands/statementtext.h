#pragma once

// Taking statements apart and putting them together. Parse errors are recorded in `error`.

#include <cstddef>
#include <string_view>

#include "common/containers/list.h"
#include "common/text/excerpt.h"
#include "common/text/ktstring.h"

/// Splits "a.b(1,(2,3))" into "a.b" and "1,(2,3)". A text that does not end in ")" is a name without arguments.
void ParseFunc(KTString& name, KTString& argText, const KTString& text);
/// The same, with the arguments split at the commas outside quotes and inner parentheses; their quotes stay.
void ParseFunc(KTString& name, List<KTString>& args, const KTString& text);

/// Splits at the first "=" outside quotes, and is false without one. The left side is trimmed, the right side is not.
bool ParseAssignment(KTString& lhs, KTString& rhs, const KTString& statement);

/// The text as it must stand in a statement: escaped AND enclosed in double quotes.
KTString InsertCtlChars(TextView text);
/// Undoes InsertCtlChars; a text that is not enclosed in double quotes stays as it is.
KTString Unquoted(TextView text);
bool IsQuoted(TextView text);

/// Whether a double quote that opens or closes a text stands here: one not escaped by an odd number of backslashes.
bool IsQuoteMark(std::string_view text, std::size_t position);
/// The position of the first of the characters from `start` on that is outside quotes, or npos.
/// `start` itself must be outside quotes.
std::size_t FindUnquoted(std::string_view text, std::string_view characters, std::size_t start = 0);
