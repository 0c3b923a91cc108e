#pragma once

#include "wx/tdtw/modelwindows/chartpane.h"

class GratingDef;
class GratingSet;

enum GratingPlotKind : int { kGratingProfiles, kGratingPeriod, kGratingApodisation };

/// A picture of each profile, or one function along the section in so many points. Failures are in `error`.
ChartPane::Charts GratingCharts(GratingSet& set, int kind, int numPoints);

/// Opens a line chart of two periods.
void ShowProfileChart(GratingDef& profile);
