#pragma once

#include <wx/gdicmn.h>

#include "editor/tools/uieditortool.h"

class uiAppPlacedObject;

/// The base of the tools that drag one object without selecting it. Nothing changes until the pointer has left the
/// press point; at the release the object goes back to its start, and a statement makes the change.
class uiViewDragEditor : public uiEditorTool {
    KT_DECLARE_CLASS(uiViewDragEditor)
public:
    bool OnMoving(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftUp(wxMouseEvent& event, PointT<double>& point) override;

protected:
    /// The editee; may be null.
    uiAppPlacedObject* GetView() const;
    /// The topmost one; null when there is none, or it is of another kind.
    uiAppPlacedObject* FindViewAt(const PointT<double>& point) const;
    /// Of the editee.
    void StartDrag(const wxMouseEvent& event);
    void OnDragCancelled() override;

    /// Changes the object live.
    virtual void DragTo(uiAppPlacedObject& view, const wxMouseEvent& event, const PointT<double>& point) = 0;
    virtual void GenerateCommand(uiAppPlacedObject& view) = 0;
    virtual void OnDragEnded(uiAppPlacedObject& /*view*/) {}
    virtual void UpdateCursor(const wxPoint& pixel) = 0;

private:
    void PutBack(uiAppPlacedObject& view) const;

    wxPoint pressPixel_;
    bool moved_ = false;
};
