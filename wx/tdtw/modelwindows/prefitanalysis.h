#pragma once

// The modal windows in which a gain fit is prepared.

class TdtwGainFitSettings;
class ktNameSpace;
class wxWindow;
struct GainSpectra;

void EditGainFitSettings(wxWindow* parent, TdtwGainFitSettings& settings, ktNameSpace* nameSpace);

/// Shows the spectra and their ranges; the settings can be edited from there too.
void ShowPreFitAnalysis(wxWindow* parent, const GainSpectra& spectra, TdtwGainFitSettings& settings,
                        ktNameSpace* nameSpace);
