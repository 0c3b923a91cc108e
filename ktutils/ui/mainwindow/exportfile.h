#pragma once

#include <wx/string.h>

#include <optional>

#include "common/text/ktstring.h"

class wxWindow;

/// Empty when the window belongs to no project, or to one without a file.
wxString ktFindProjectFolder(const wxWindow* window);

/// The path for a file name that was typed into a dialog: without a folder the file lies beside the project to whose
/// window the dialog belongs. Nothing when it exists and the user keeps it.
std::optional<KTString> ktAskExportPath(wxWindow& dialog, const KTString& typedName);
