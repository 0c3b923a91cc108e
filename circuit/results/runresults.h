#pragma once

// What the circuit editor shows of the last run. Each Show function runs a modal dialog over `parent`, or tells the
// user why it cannot; no error stays pending.

#include <span>
#include <vector>

#include "common/containers/points.h"

class Instrument;
class VqDevice;
class VqMonitor;
class VqSection;
class VqWGSection;
class wxPoint;
class wxWindow;

/// Whether nothing runs and the last run's device is still there: the rule for all z-profiles.
bool CanShowZProfiles(const VqDevice& circuit);
/// The same, and the section is active in that device.
bool CanShowXSectionState(const VqWGSection& section);

/// The entries of the monitor's InstrumentsMenu: its instruments in the calculator's order. None without a calculator.
std::vector<const Instrument*> GetMonitorInstruments(const VqMonitor& monitor);
/// `menuId` is that of the chosen item of that menu.
void ShowMonitorInstrument(wxWindow& parent, const VqMonitor& monitor, int menuId);
void ShowMonitorSpectra(wxWindow& parent, const VqMonitor& monitor);

enum class ZProfileKind { activeLayerData, modePower, modeData };

/// Along these sections, given in any order.
void ShowZProfile(wxWindow& parent, const VqDevice& circuit, ZProfileKind kind,
                  std::span<const VqSection* const> sections);
/// Along the contact at this point of the canvas, in user coordinates.
void ShowContactProfile(wxWindow& parent, const VqWGSection& section, const PointT<double>& point);
void ShowXSectionState(wxWindow& parent, const VqWGSection& section, const wxPoint& screenPosition);
