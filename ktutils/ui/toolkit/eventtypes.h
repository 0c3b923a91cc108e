#pragma once

#include <wx/event.h>

/// The type of every ktBlockEditorEvent.
inline const wxEventType blockEditorEventType = wxEVT_USER_FIRST + 100;
