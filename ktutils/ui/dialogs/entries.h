#pragma once

// Numbers as the user types them into fields and cells.

#include <wx/string.h>

#include <optional>

/// The number that an entry consists of, blanks aside.
std::optional<double> ktReadNumberEntry(const wxString& entry);
/// The number in a printf format; "%g" for an empty one.
wxString ktWriteNumberEntry(double number, const wxString& format);
