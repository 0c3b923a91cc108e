#pragma once

#include "ui/canvas/classdata.h"
#include "ui/canvas/uicanvas.h"
#include "wx/wglib/generalwindows/mwgpicture.h"
#include "wx/wglib/shapes/shapeediting.h"

class MWGuide;
class WGuideFrame;

/// Shows a general guide and lets the user edit its shapes. It asks its frame for the guide at every use.
class MwgCanvas : public uiCanvas {
public:
    /// The items of the context menu.
    enum CommandId : int {
        kIdProperties = 60,
        kIdDeleteShape = 61,
        kIdAddRectangle = 63,
        kIdAddEllipse,
        kIdAddPolygon,
        kIdBringToFront,
        kIdSendToBack,
        kIdBringForward,
        kIdSendBackward,
        kIdCloneShape = 626,
        kIdAddHole,
        kIdRemoveHole,
    };

    /// For all general guides.
    static inline bool snapsToGrid = true;
    static void ToggleSnapping();

    explicit MwgCanvas(WGuideFrame& frame);
    ~MwgCanvas() override;

    /// Null once the frame is closed.
    MWGuide* GetGuide() const;
    wgSnapGrid GetSnapGrid() const;
    void RefreshView();
    /// Drops the copies of shapes, whose expressions belong to the project.
    void ForgetShapes();

    void EditWaveguide();
    void EditSnapParameters();
    /// Of the shape or hole at the point, or else of the guide.
    void ShowProperties(const PointT<double>& point);

    /// The shape at this address, if the guide still has one there with that geometry; else null.
    MWGShape* FindUnchanged(const MWGShape* address, const MWGShape& geometry) const;
    /// Null selects none.
    void SelectOnly(MWGShape* shape);
    void ApplyDrag(MWGShape& shape, const MWGShape& dragged, int grip);
    void CancelDrag();
    bool CanUndoLastMove() const { return lastMove_.shape && FindUnchanged(lastMove_.shape, *lastMove_.after); }
    void UndoLastMove();

    void DrawTempObjects(wxDC* dc, bool withSelections) override;
    wxMenu* GetBackgroundRightClickMenu(const PointT<double>& point) override;

private:
    struct Hole {
        explicit operator bool() const { return number > 0; }

        MWGHoleyFibre* fibre = nullptr;
        int number = 0;
    };
    struct Move {
        const MWGShape* shape = nullptr;
        std::unique_ptr<MWGShape> before, after;
    };

    Hole FindHoleAt(const PointT<double>& point) const;
    void AnnounceChange();
    void DrawMarks(wxDC& dc) const;
    void OnContextCommand(wxCommandEvent& event);
    void RunListCommand(int id, const PointT<double>& point);
    void SetHoleRemoved(const PointT<double>& point, bool removed);
    void EditHole(const Hole& hole, const PointT<double>& point);
    void OnChar(wxKeyEvent& event);

    WGuideFrame& frame_;
    UICClassData background_;
    MwgPicture picture_;
    std::vector<PointT<double>> removedHoles_;
    std::optional<PointT<double>> editedHole_;
    std::unique_ptr<wxMenu> contextMenu_;
    PointT<double> menuPoint_;
    Move lastMove_;
};
