#pragma once

// The stages of PrepareRun, in its order. Each answers false with the reason in `error`. Wavelengths are in um, time
// steps in ns.

#include <vector>

#include "wx/tdtw/models/modeselection.h"
#include "wx/tdtw/steps/gratingcell.h"

class CLDevice;
class CLWGSection;
class TDRunData;
class TDist;
struct XSection;
struct ZEltDscr;

/// Indices and losses of the section's modes in one of its cross-sections. Empty when it fails.
std::vector<ModeParams> CalcSectionModeParams(const CLWGSection& section, const XSection& crossSection, double lambda);

/// Chooses the time step, and cuts every waveguide section into z-cells that light crosses in that time.
bool SetupSectionCells(CLDevice& device, const TDist& settings, TDRunData& run);
/// Gives the facets that ask for it the reflection of the index step between their sections.
bool SetupNaturalReflections(CLDevice& device);

/// Finds the active layers of a group of z-cells and cuts them into core cells.
bool FindActiveLayers(ZEltDscr& group, const CLWGSection& section, bool tryToMerge);
/// How much of each mode lies in each core cell, and how much spontaneous emission it takes.
bool SetupActiveZElements(CLDevice& device, double lambda);

bool PrepareFilterSections(CLDevice& device, double dt, double lambda);
bool CheckRunMemory(const CLDevice& device, const TDRunData& run, const TDist& settings);
bool PrepareTWElectrodes(CLDevice& device);

/// Computes the gratings that waveguides define, and gives each gain grating to its layer.
bool BindGratingLayers(CLDevice& device);
/// What the gratings do in each z-cell, section by section.
bool CalcZEltGratingCoupling(CLDevice& device, double k0, std::vector<SectionGrating>& gratings);

/// Dark, without carriers, at the temperature of the substrate.
void AllocDeviceState(CLDevice& device);
bool SetTransparencyInitialState(CLDevice& device, double timesTransparency);
