#pragma once

class wxWindow;

/// Shows what `calcDiagnostics` has collected, if its level asks for that, and empties it.
void DisplayCalcDiagnostics(wxWindow* parent);
