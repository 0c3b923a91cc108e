#pragma once

// The pictures of a mode's profile. The codes are those of fieldcodes.h. A guide, which may be null, is drawn over or
// under the field. A failure is in `error`, and opens no window.

#include "ui/charts/engine/vztypes.h"

class WGuide;
class vzPlotraneW;
class wgVMProfile;
class wxFrame;
class wxWindow;

/// The number of the colour-map scheme for a quantity, in the solver settings: one for signed fields, one for the rest.
int& wgMapSchemeOf(int code);
/// What every new vector chart looks like; at first as the chart defaults say.
vzVectorPlotProperties& wgVectorPlotProps();

// These replace what the chart shows.

/// With a colour bar.
void wgPlotModeColourMap(const wgVMProfile& profile, vzPlotraneW& chart, int code, const WGuide* guide);
/// So many contours from 0 to the largest magnitude.
void wgPlotModeContour(const wgVMProfile& profile, vzPlotraneW& chart, int code, int contours, const WGuide* guide);

// These open a window, which keeps what it needs of profile and guide. A null title is "Mode Profile".

/// An array chart in the configured style, at first a surface.
wxFrame* wgPlotModeArray(const wgVMProfile& profile, wxWindow* parent, int code, const char* title,
                         const WGuide* guide);
/// Arrows of the transverse electric or magnetic field.
wxFrame* wgPlotModeVectors(const wgVMProfile& profile, wxWindow* parent, int code, const char* title,
                           const WGuide* guide);
/// Contours with the two cuts through a point, at first the field's peak.
wxFrame* wgPlotModeSections(const wgVMProfile& profile, wxWindow* parent, int code, const char* title,
                            const WGuide* guide);
