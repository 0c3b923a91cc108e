#pragma once

#include "editor/tools/uieditortool.h"

class ktAppPlacedObject;
class ktEditorFrame;

/// The base of the tools that add an object with a click. A derived tool runs its statement in OnLeftDown.
class uiPlacementEditor : public uiEditorTool {
    KT_DECLARE_CLASS(uiPlacementEditor)
public:
    /// The frame owns the tool.
    explicit uiPlacementEditor(ktEditorFrame& frame) : frame_(frame) {}

    bool OnMoving(wxMouseEvent& event, PointT<double>& point) override;
    /// Shows the tool's cursor, or a cross, while the pixel lies in the drawing area.
    virtual void UpdatePlacementCursor(const wxPoint& pixel);
    void SetCursor(const wxCursor& cursor) { cursor_ = cursor; }

protected:
    ktEditorFrame& GetFrame() const { return frame_; }

private:
    ktEditorFrame& frame_;
    wxCursor cursor_;
};

/// The base of the tools that add an object by dragging out its rectangle. A preview lies in the document meanwhile.
class uiShapePlacementEditor : public uiPlacementEditor {
    KT_DECLARE_CLASS(uiShapePlacementEditor)
public:
    using uiPlacementEditor::uiPlacementEditor;

    bool OnStartDrag(wxMouseEvent& event, PointT<double>& point) override;
    bool OnMoving(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftUp(wxMouseEvent& event, PointT<double>& point) override;

protected:
    virtual void DragTo(const wxMouseEvent& event, PointT<double> point);
    /// Takes the preview out and runs the statement, which may delete the tool.
    virtual void FinishPlacement(const wxMouseEvent& event);
    virtual KTString GetPlacementHelp() const;
    virtual std::unique_ptr<ktAppPlacedObject> CreatePreview() = 0;
    /// Here: the rectangle between the start point and this one.
    virtual void UpdatePreview(const PointT<double>& point, bool ctrl);
    virtual bool IsPreviewDegenerate() const;
    /// The statement that adds an object like the preview.
    virtual KTString GetAddCommand() const = 0;
    void OnDragCancelled() override;

    /// Both only during a drag.
    ktAppPlacedObject& GetPreview() const { return *preview_; }
    const PointT<double>& GetStartPoint() const { return startPoint_; }

private:
    void RemovePreview();

    PointT<double> startPoint_;
    ktAppPlacedObject* preview_ = nullptr;
};
