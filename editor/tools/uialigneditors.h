#pragma once

#include <optional>

#include "editor/tools/uiviewdrageditor.h"

class wxDC;

/// A click on an object shows the snap points of its sides; one of these is then dragged onto an edge of another.
class uiAlignEditorBase : public uiViewDragEditor {
    KT_DECLARE_CLASS(uiAlignEditorBase)
public:
    void Draw(uiDrawOptions& options) override;
    RectT<double> getInvalidateRect() const override;
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;

protected:
    /// How things stood at the press.
    struct Start {
        int side = 0;
        PointT<double> pointer, snapPoint;
        PointT<double> position;
        double angle = 0;
        PointT<double> sideStart, sideEnd;  ///< in the object's own coordinates
    };

    /// The cursor's name is a literal.
    explicit uiAlignEditorBase(std::string_view cursor) : cursor_(cursor) {}

    const Start& GetStart() const { return start_; }
    /// Where the pointer wants the snap point.
    PointT<double> GetTarget(const PointT<double>& pointer) const;
    void UpdateCursor(const wxPoint& pixel) override;
    virtual void DrawSnapPoint(wxDC& dc, const wxPoint& pixel) const = 0;

private:
    std::optional<int> HitSnapPoint(const wxPoint& pixel) const;

    std::string_view cursor_;
    Start start_;
};

/// Moves the side: the object changes its size.
class uiResizeAlignEditor : public uiAlignEditorBase {
    KT_DECLARE_CLASS(uiResizeAlignEditor)
public:
    uiResizeAlignEditor() : uiAlignEditorBase("IDC_resize_align") {}

protected:
    void DragTo(uiAppPlacedObject& view, const wxMouseEvent& event, const PointT<double>& point) override;
    void GenerateCommand(uiAppPlacedObject& view) override;
    void DrawSnapPoint(wxDC& dc, const wxPoint& pixel) const override;
};

/// Moves and turns the whole object, so that the side lies on the edge.
class uiRotateAlignEditor : public uiAlignEditorBase {
    KT_DECLARE_CLASS(uiRotateAlignEditor)
public:
    uiRotateAlignEditor() : uiAlignEditorBase("IDC_rotate_align") {}

protected:
    void DragTo(uiAppPlacedObject& view, const wxMouseEvent& event, const PointT<double>& point) override;
    void GenerateCommand(uiAppPlacedObject& view) override;
    void DrawSnapPoint(wxDC& dc, const wxPoint& pixel) const override;
};
