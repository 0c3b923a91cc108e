#pragma once

// The records of axes, and where their ticks and numbers go.

#include <cmath>
#include <string>
#include <vector>

#include "common/geometry/ticksteps.h"

class vzPlotraneW;

enum vzAxis : int { kvzX, kvzY, kvzZ, kvzParameterAxis };

enum vzAxisOption : int {
    kvzAxisRight = 0x01,
    kvzAxisTop = 0x02,
    kvzAxisThroughZero = 0x10,  ///< Drawn once the other axis is defined.
    kvzAxisHidden = 0x20,       ///< Scaled, but not drawn.
    kvzAxisNoNumbers = 0x40,    ///< And no title.
    kvzAxisLog = 0x80,
    kvzAxisGrid = 0x100,
    kvzAxisNoTicks = 0x200,
    kvzAxisAutoMin = 0x400,  ///< With either of these two the axis is only stored, for the next auto plot.
    kvzAxisAutoMax = 0x800,
    kvzAxisRoundToMinor = 0x1000,  ///< How an auto plot rounds its limits.
    kvzAxisNoRounding = 0x2000,
};

struct vzAxisParams {
    double min = 0, max = 1;
    double step = 0;  ///< 0 is automatic; a negative one is the number of intervals wanted.
    std::string title;
    int options = 0;
    bool defined = false;
    bool pending = false;  ///< Waits to be drawn.
    int pair = 0;
};

inline void vzResetAxisParams(vzAxisParams* params) {
    *params = {};
}

/// Maps the values of an axis, or on a logarithmic one their logarithms, to units.
struct vzScale {
    double offset = 0, factor = 0;

    double ToUnits(double value) const { return offset + factor * value; }
    double ToValue(double units) const { return (units - offset) / factor; }
};

struct vzTick {
    double value = 0;
    bool major = false;
    std::string number;  ///< Empty for a tick without one.
};

struct vzAxisTicks {
    std::vector<vzTick> ticks;  ///< Ascending, and never more than a few thousand.
    /// Such as "+1.55": what must be added to every number, where they would otherwise be too long. Mostly empty.
    std::string offset;
};

/// The ticks between two limits in either order. `step` is as in vzAxisParams, but 0 asks for 7 intervals. Numbers
/// have more than `digits` digits where they need them to be true.
vzAxisTicks vzMakeTicks(double from, double to, double step, bool logarithmic, int digits, bool withSign = true);

/// The text of one number of an axis whose numbers run from `first` to `last`.
std::string vzFormatAxisNumber(double value, double first, double last, double step, bool logarithmic, int digits);

/// Sets the scale of an axis from its record, for the plot rectangle or the 3D box. Limits that cannot be drawn are
/// replaced, in the record too.
void vzAxisScale(vzPlotraneW& widget, int axis, bool box3d);
/// Turns a step of 0 or below into the step to use. On a wide logarithmic axis that is a number of intervals.
void vzCalcStep(vzPlotraneW& widget, double lo, double hi, double& step, int axis, int logFlag, int& minorCount);
/// Draws the ticks, grid and numbers of the x or y axis of pair n.
void vzAxisAnnotate(vzPlotraneW& widget, double lo, double hi, double step, int axis, int n);
/// Writes one number beside the x or y axis, at `position` units along it.
void vzAxNum(vzPlotraneW& widget, int position, double value, double first, double last, double step, int axis);
