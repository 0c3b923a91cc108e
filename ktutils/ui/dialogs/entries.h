#pragma once

// Numbers and expressions as the user types them into fields and cells.

#include <wx/string.h>

#include <optional>
#include <string>

/// The number that an entry consists of, blanks aside.
std::optional<double> ktReadNumberEntry(const wxString& entry);
/// The number in a printf format; "%g" for an empty one.
wxString ktWriteNumberEntry(double number, const wxString& format);

/// Why the text is no expression, as a sentence; empty when it is one, or blank. Whether its variables exist is not
/// asked: some are defined only while a calculation runs.
std::string ktFindExpressionFault(const std::string& text);
