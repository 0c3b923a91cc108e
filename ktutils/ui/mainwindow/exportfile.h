#pragma once

#include <optional>

#include "common/text/ktstring.h"

class wxWindow;

/// The path for a file name that was typed into a dialog: without a folder the file lies beside the project to whose
/// window the dialog belongs. Nothing when it exists and the user keeps it.
std::optional<KTString> ktAskExportPath(wxWindow& dialog, const KTString& typedName);
