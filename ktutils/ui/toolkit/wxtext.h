#pragma once

// The one road by which text crosses between our UTF-8 and the toolkit. The toolkit's own conversions follow the
// locale and silently give an empty string for what they cannot convert.

#include <wx/string.h>

#include <string>
#include <string_view>

wxString ToWx(std::string_view utf8);
std::string FromWx(const wxString& text);
