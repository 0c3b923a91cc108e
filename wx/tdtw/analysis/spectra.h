#pragma once

// The calculations behind TDSpectrumAnalyser. Each reads its settings and fills its `data`, `xdata` and `tdata`;
// failures are in `error`.

class TDRunData;
class TDSpectrumAnalyser;

/// Power, phase, group delay or dispersion against the optical frequency.
void BuildOpticalSpectra(const TDRunData& run, TDSpectrumAnalyser& analyser, bool single);
/// The spectra of optical power and momentary frequency; against a drive, the responses to it.
void BuildNoiseSpectra(const TDRunData& run, TDSpectrumAnalyser& analyser, bool single);
