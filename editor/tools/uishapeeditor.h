#pragma once

#include <wx/window.h>

#include <vector>

#include "editor/tools/uieditortool.h"
#include "editor/views/uiappplacedobject.h"
#include "ui/canvas/handles.h"

/// What the modifier keys do over an object, and besides where objects snap: the longest hint in the status bar.
inline constexpr const char* kSelectionHelp = "Shift: select multiple objects, Alt or Ctrl+Shift: hidden ones";
inline constexpr const char* kAndNoSnappingHelp = ", Ctrl: no snapping";

/// Moves, resizes and reshapes the edited views by mouse and arrow keys, with snapping, and draws their handles.
/// A derived tool says which views these are, and where they lie.
class uiShapeEditorBase : public uiEditorTool {
    KT_DECLARE_CLASS(uiShapeEditorBase)
public:
    uiShapeEditorBase();
    ~uiShapeEditorBase() override;

    void Draw(uiDrawOptions& options) override;
    RectT<double> getBoundingRect() const override { return GetEditeeBoundingRect(); }
    RectT<double> getInvalidateRect() const override;
    /// Begins a move, whatever lies under the pointer.
    bool OnStartDrag(wxMouseEvent& event, PointT<double>& point) override;
    bool OnMoving(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftUp(wxMouseEvent& event, PointT<double>& point) override;
    /// Takes the arrow keys only: all others are for the window's commands.
    bool OnKeyEvent(wxKeyEvent& event) override;
    bool OnKeyUpEvent(wxKeyEvent& event) override;
    bool IsEditeeHandleHit(const wxPoint& pixel) override;
    bool IsEditeeHandleEnabled(const wxPoint& pixel) override;

protected:
    /// The wholly or partly selected views that a gesture changes.
    virtual std::vector<UICObject*> GetEditees() const = 0;
    /// Null for a group.
    virtual UICObject* GetSoleEditee() const { return getEditee(); }
    /// The view whose edit handles and rotation centre are shown; null for none.
    virtual uiAppObject* GetHandleOwner() const { return nullptr; }
    virtual PointT<double> GetEditeePosition() const = 0;
    virtual RectT<double> GetEditeeBoundingRect() const = 0;
    /// Without the copies of arrays.
    virtual RectT<double> GetEditeeResizeRect() const = 0;
    virtual RectT<double> GetEditeeInvalidateRect() const = 0;
    virtual bool CanMoveEditee() const = 0;
    virtual bool CanResizeEditee() const = 0;

    /// Each asks the edited views for their statements, inside a batch.
    virtual void GenerateEditeeMoveCommand();
    virtual void GenerateEditeeResizeCommand();
    virtual void GenerateEditeeSizeCommand();

    /// Without the copies of an array.
    static RectT<double> ResizeRectOf(const UICObject& view);
    /// Shows the cursor and the help for what lies under the pointer.
    void UpdateCursor(const wxPoint& pixel);
    void OnDragCancelled() override;

private:
    /// What the pointer is over, or has taken hold of.
    struct Grip {
        enum Kind { kBody, kResizeHandle, kEditHandle, kRotationCentre } kind = kBody;
        /// Resize handles count from 0, anticlockwise from the right; edit handles from 1.
        int index = 0;
        bool enabled = true;
        PointT<double> point{};
        const wxCursor* cursor = nullptr;
    };
    struct Drag;

    // shapehandles.cpp
    bool IsEditeeTurned() const;
    Grip HitHandle(const wxPoint& pixel) const;
    uiResizeHandlesInfo ComputeResizeHandles(const RectTransform& transform) const;
    uiResizeHandlesInfo ComputeTurnedHandles(const RectTransform& transform) const;
    void DrawResizeHandles(uiDrawOptions& options) const;
    void ShowGrip(const Grip& grip, bool overEditee) const;

    // uishapeeditor.cpp
    void StartGesture(const Grip& grip, const uiModifiers& keys, Mouse mouse);
    /// False, with the gesture cancelled, when one of its views has gone.
    bool CheckEditees();
    void StartDrag(const Grip& grip, const wxMouseEvent& event, const PointT<double>& point);
    void DragTo(const wxMouseEvent& event, const PointT<double>& point);
    uiSnapMode GetSnapMode() const;
    PointT<double> SnappedDisplacement(PointT<double> displacement) const;
    void NudgeEditee(int key, bool ctrl, bool shift);
    void ResizeUpright(const PointT<double>& displacement, bool snap);
    void ResizeTurned(const PointT<double>& point);
    void MoveEditee(const PointT<double>& displacement);
    void ResizeEditee(const RectT<double>& rect);
    void FinishGesture();
    void GenerateCommand();
    void WatchForEndOfNudge();

    std::unique_ptr<Drag> drag_;
    wxWeakRef<wxWindow> watchedCanvas_;
};

/// Edits the active view of a layer. The canvas associates it with the classes of the views.
class uiShapeEditor : public uiShapeEditorBase {
    KT_DECLARE_CLASS(uiShapeEditor)
protected:
    std::vector<UICObject*> GetEditees() const override;
    uiAppObject* GetHandleOwner() const override;
    PointT<double> GetEditeePosition() const override;
    RectT<double> GetEditeeBoundingRect() const override;
    RectT<double> GetEditeeResizeRect() const override;
    RectT<double> GetEditeeInvalidateRect() const override;
    bool CanMoveEditee() const override;
    bool CanResizeEditee() const override;
};
