#pragma once

#include <wx/bitmap.h>
#include <wx/colour.h>
#include <wx/string.h>

class wxWindow;

/// Each channel keeps 1/factor of its distance from white. A factor between 0 and 1 darkens.
wxColour ktBrightenColour(const wxColour& colour, double factor);

/// Each channel is divided by the factor. A factor between 0 and 1 brightens.
wxColour ktDarkenColour(const wxColour& colour, double factor);

/// Whether red, green and blue each differ by at most the tolerance.
bool ktColoursMatch(const wxColour& a, const wxColour& b, int tolerance);

/// Turns pure blue with its shades and tints into `colour` with its shades and tints; the rest stays.
wxBitmap ktChangeBlueBitmapColour(const wxBitmap& bitmap, const wxColour& colour);

/// The Greek letter for a Latin one, as its code in ISO 8859-7; other characters stay.
char ktRomanToGreek(char letter);

wxSize ktCalcDropDownWindowSize(int columns, int rows, int toolWidth, int toolHeight);

/// The size of a text of several lines in the window's font. A final line feed adds no line.
void ktGetTextExtent(const wxWindow* window, const wxString& text, int& width, int& height);

/// Rounded as one would say it: "less than 10 seconds", "2 hours 10 minutes".
wxString ktGetTimeRemainingDescription(int seconds);
