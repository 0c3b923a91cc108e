#pragma once

// Colours and styles that follow the desktop's light or dark theme.

#include <wx/colour.h>
#include <wx/font.h>

class wxTextCtrl;
class wxWindow;

bool ktIsDarkTheme();

/// `share` 0 gives `from`, 1 gives `to`.
wxColour ktMixColours(const wxColour& from, const wxColour& to, double share);

/// The theme's field background, tinted so that the theme's text stays readable on it. On white it is `tintOnWhite`.
wxColour ktThemeTint(const wxColour& tintOnWhite);

/// Backgrounds of fields that take an expression, that cannot be edited, and that hold a wrong entry.
wxColour ktExpressionFieldColour();
wxColour ktReadOnlyFieldColour();
wxColour ktWrongEntryColour();

/// For scripts and tables, in the size of the desktop's font.
wxFont ktFixedPitchFont();

/// Keeps the lines of a multi-line field off its edges.
void ktInsetText(wxTextCtrl& field);

/// Takes the padding out of the fields, choices and buttons inside `window`, present and future: for dense places.
/// Given a scroll bar, makes that slim.
void ktUseCompactStyle(wxWindow& window);
