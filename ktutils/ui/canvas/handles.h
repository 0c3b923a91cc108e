#pragma once

// The handles by which an object is resized, deformed and turned.

#include <array>

#include "common/containers/points.h"

class wxCursor;
class wxDC;
class wxPoint;

struct uiResizeHandleInfo {
    /// In pixels; for axis-aligned handles.
    int x = 0;
    int y = 0;
    /// In user coordinates; for rotated handles.
    PointT<double> position;
    /// Shown over the handle; not owned.
    const wxCursor* cursor = nullptr;
};

/// The handles that a shape editor computes for its editee.
struct uiResizeHandlesInfo {
    /// 1 when the handles turn with the object, by `angle` degrees.
    int rotated = 0;
    double angle = 0;
    /// The square of a rotated handle, in object coordinates about its position.
    RectT<double> handleRect;
    std::array<uiResizeHandleInfo, 8> handles;
};

/// A small ring, filled with the brush that is set.
void ktDrawDeformHandle(wxDC* dc, const wxPoint& centre);
void ktDrawRotationCentre(wxDC* dc, const wxPoint& centre);
void ktDrawDisabledHandle(wxDC* dc, const wxPoint& centre);
