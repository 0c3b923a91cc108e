#pragma once

// The modal dialog of a run's results, with all its pages or with one. Where there are none yet, the user is told so.

class KTString;
class TDCalculator;
class wxWindow;
struct OScopeSettings;

/// False with the reason in `error`.
bool CheckHasResults(const TDCalculator& calculator);

void ShowRunResults(wxWindow& parent, TDCalculator& calculator, OScopeSettings& scope);
/// With the instrument at this position, from 1, selected.
void ShowInstrumentReadings(wxWindow& parent, TDCalculator& calculator, int position);
void ShowSpectra(wxWindow& parent, TDCalculator& calculator, const KTString& monitorName);
