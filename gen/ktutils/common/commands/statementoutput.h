#pragma once

// What statements print.

#include "common/commands/ktcommandelt.h"

/// A single value with the statement's comment behind it, or the comment and one line for each cell.
KTString FormatResult(const KTCommandElt& result, const KTString& comment);
/// The element's info line and, for an object, those of its members in the order of their names.
KTString FormatHelp(const KTCommandElt& element);
