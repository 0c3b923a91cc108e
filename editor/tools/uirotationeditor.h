#pragma once

#include "editor/tools/uiviewdrageditor.h"

inline constexpr const char* kAxisSnappingHelp = "Hold down the Ctrl key to disable snapping to axes";

/// The multiple of 90 degrees that lies within 5 degrees of the angle; without one, the angle itself.
double uiSnapToAxes(double angle);

/// Turns the object under the pointer about its rotation centre.
class uiRotationEditor : public uiViewDragEditor {
    KT_DECLARE_CLASS(uiRotationEditor)
public:
    void Draw(uiDrawOptions& options) override;
    RectT<double> getBoundingRect() const override;
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;

protected:
    void DragTo(uiAppPlacedObject& view, const wxMouseEvent& event, const PointT<double>& point) override;
    void GenerateCommand(uiAppPlacedObject& view) override;
    void OnDragEnded(uiAppPlacedObject& view) override;
    void UpdateCursor(const wxPoint& pixel) override;

private:
    /// Seen from the centre, 0 to 360 degrees.
    double DirectionOf(const PointT<double>& point) const;

    PointT<double> centre_;
    double radius_ = 0;
    double pressDirection_ = 0;
    double startAngle_ = 0;
};
