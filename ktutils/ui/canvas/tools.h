#pragma once

// The three tools that every canvas brings along.

#include <wx/cursor.h>
#include <wx/gdicmn.h>

#include "ui/canvas/objecteditor.h"

/// An editor that holds the mouse from a press to its release.
class uiDraggingEditor : public UICObjectEditor {
public:
    bool IsDragging() const { return dragging_; }
    void OnCaptureLost() override;
    /// A drag does not carry over to another layer.
    void setLayer(uiLayer* newLayer) override;

protected:
    void BeginDrag(const wxMouseEvent& press);
    void EndDrag();
    /// In client coordinates.
    const wxPoint& PressPosition() const { return press_; }

private:
    bool dragging_ = false;
    wxPoint press_;
};

/// The normal tool of an ordered layer: selects a run of objects by mouse, arrow keys and Shift.
class uiOrderedSelectionEditor : public uiDraggingEditor {
public:
    void Draw(uiDrawOptions& options) override;
    bool OnMoving(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftUp(wxMouseEvent& event, PointT<double>& point) override;
    bool OnKeyEvent(wxKeyEvent& event) override;
    virtual void setBounds(const RectT<double>&) {}

private:
    int CursorAt(const wxMouseEvent& event) const;
    void MoveCursor(int cursor, bool keepAnchor);
    void PopUpMenuOfSelection();
};

/// A click zooms in, with Shift out; a drag zooms to the box and returns to the normal tool.
class uiZoomEditor : public uiDraggingEditor {
public:
    void Draw(uiDrawOptions& options) override;
    RectT<double> getBoundingRect() const override { return zoomBox_; }
    bool OnMoving(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftUp(wxMouseEvent& event, PointT<double>& point) override;
    bool OnKeyDownEvent(wxKeyEvent& event) override;
    bool OnKeyUpEvent(wxKeyEvent& event) override;
    void OnCaptureLost() override;

protected:
    void SetCursor(wxPoint point, bool shift);

private:
    void ZoomToBox();

    RectT<double> zoomBox_;
    wxCursor zoomInCursor_;
    wxCursor zoomOutCursor_;
};

/// Drags the drawing with the mouse.
class uiScrollHandEditor : public uiDraggingEditor {
public:
    bool OnMoving(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftUp(wxMouseEvent& event, PointT<double>& point) override;

protected:
    /// Puts the spot that was pressed under the pointer, as far as the canvas's extent allows.
    bool ScrollTo(wxMouseEvent& event, PointT<double>& point);

private:
    RectT<double> startView_;
    wxCursor moveCursor_;
};
