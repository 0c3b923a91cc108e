#pragma once

#include <wx/dialog.h>

/// A borderless window that shows one of the program's pictures from its construction to its destruction.
class ktSplashWindow : public wxDialog {
public:
    /// It stands a little above the screen's centre, shifted by the fractions of its own size.
    ktSplashWindow(const wxString& bitmapName, double xFraction, double yFraction);
};
