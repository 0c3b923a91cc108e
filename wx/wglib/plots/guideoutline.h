#pragma once

// The cross-section of a guide, drawn into an open graph of a chart. The limits are in um; the drawing is turned by
// `angle` degrees. With a pen below 0 the chart's own draws the lines.

#include <vector>

#include "common/containers/points.h"
#include "ui/charts/engine/vztypes.h"

class FWGuide;
class KTObject;
class MWGuide;
class RWGuide;
class vzPlotraneW;

enum wgOutlineFlag : int {
    kwgOverlay = 1,      ///< the chart has its axes already, and is not ended
    kwgOutlineOnly = 2,  ///< nothing is filled
};

inline constexpr char kwgHorizontalTitle[] = "horizontal/\\mm";
inline constexpr char kwgVerticalTitle[] = "vertical/\\mm";

/// The fills of a guide's lowest and highest index.
inline constexpr vzColour kwgLowIndexColour{180, 180, 255};
inline constexpr vzColour kwgHighIndexColour{51, 102, 255};

/// Turns around the centre of the limits. What is no guide draws nothing.
void wgPlotGuideOutline(const KTObject* guide, vzPlotraneW& chart, double xmin, double ymin, double xmax, double ymax,
                        double angle, int flags, int pen);

// These turn around (cx, cy).
void wgPlotRWGuide(const RWGuide& guide, vzPlotraneW& chart, double xmin, double ymin, double xmax, double ymax,
                   double angle, int flags, int pen, double cx, double cy, vzColour lowIndex = kwgLowIndexColour,
                   vzColour highIndex = kwgHighIndexColour);
void wgPlotMWGuide(const MWGuide& guide, vzPlotraneW& chart, double xmin, double ymin, double xmax, double ymax,
                   double angle, int flags, int pen, double cx, double cy, vzColour lowIndex, vzColour highIndex);
void wgPlotFWGuide(const FWGuide& guide, vzPlotraneW& chart, double xmin, double ymin, double xmax, double ymax,
                   double angle, int flags, int pen, double cx, double cy);

/// `c1` at `low`, `c2` at `high`; `c1` when the two are equal.
vzColour WeightColourInRange(double value, double low, double high, vzColour c1, vzColour c2);

/// A layer of a rectangular guide, as etched, in the colour of its index.
struct wgLayerFill {
    RectT<double> place;  ///< um
    vzColour colour;      ///< transparent for a material as long as the guide has no wavelength
};
/// Slice by slice, each from the bottom.
std::vector<std::vector<wgLayerFill>> wgLayerFills(const RWGuide& guide, vzColour lowIndex = kwgLowIndexColour,
                                                   vzColour highIndex = kwgHighIndexColour);
