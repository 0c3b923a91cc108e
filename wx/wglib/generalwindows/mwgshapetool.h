#pragma once

#include <memory>

#include "ui/canvas/tools.h"

class MWGShape;
class MwgCanvas;

/// Selects, moves and reshapes. A drag works on a copy; the guide changes only when the button is released.
class MwgShapeTool : public uiDraggingEditor {
public:
    explicit MwgShapeTool(MwgCanvas& canvas);
    ~MwgShapeTool() override;

    void Draw(uiDrawOptions& options) override;
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;
    bool OnMoving(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftUp(wxMouseEvent& event, PointT<double>& point) override;
    bool OnKeyDownEvent(wxKeyEvent& event) override;
    void OnCaptureLost() override;

private:
    void ShowCursorAt(const PointT<double>& point);

    MwgCanvas& canvas_;
    const MWGShape* grabbed_ = nullptr;  ///< only to be looked for in the guide: a script may have deleted it
    std::unique_ptr<MWGShape> atPress_, dragged_;
    PointT<double> pressPoint_;
    int grip_ = 0;
};
