/*
 * Adapts the view of placed objects to shapes, whose type decides what can be edited. The
 * overrides deal with the shape itself and pass the work on arrays back to the base class. Handle
 * numbers tie the two together, as the array's handle and the vertices share one sequence. The
 * second class keeps the live editing of vertices but empties the functions that would run
 * statements.
 */
#pragma once

#include "editor/placed/ktplacedshape.h"
#include "editor/views/uiappplacedobject.h"
#include "editor/views/vertexdrag.h"

/// The view of a ktAppPlacedShapeObject. The vertices of a polygon are its edit handles, behind that of an array.
class uiAppShapeObject : public uiAppPlacedObject {
    KT_DECLARE_CLASS(uiAppShapeObject)
public:
    // The cast is unchecked, so this view may only be attached to a ktAppPlacedShapeObject.
    ktAppPlacedShapeObject& GetShapeObject() const { return static_cast<ktAppPlacedShapeObject&>(GetPlacedObject()); }

    void Draw(uiDrawOptions& options) override;
    void DrawAt(uiDrawOptions& options, const KTPlacement& placement) override;
    /// With the present pen and brush.
    virtual void DrawShape(const KTShape& shape, uiDrawOptions& options, const KTPlacement& placement);
    bool Contains(const PointT<double>& point) const override;
    bool ContainsAt(const PointT<double>& point) const override;
    bool CanResize() const override { return true; }
    bool CanRotate() const override { return true; }

    bool ShowsRotationCentre() const override { return IsPolygon(); }
    void MoveRotationCentre(const PointT<double>& point) override;
    void GenerateRotationCentreCommand() override;

    // Handles count from 1, the base's first. Without an array, handle 2 is vertex 2; with one,
    // handle 1 is the array's and handle 2 is vertex 1.
    std::vector<PointT<double>> GetEditHandles() const override;
    void OnStartEditHandleDrag(int handle, bool alt, bool shift) override;
    void MoveEditHandle(int handle, const PointT<double>& point, bool ctrl, bool alt) override;
    void GenerateEditHandleCommand(int handle) override;
    KTString GetEditHandleHelp(int handle) const override;

    uiSnapMode GetSnapMode() const override;
    int GetSnapEdgeCount() const override { return GetPlacedObject().GetNumCorners(); }
    PointT<double> GetSnapPoint(int side) const override;
    void GetSnapEdge(int side, PointT<double>& start, PointT<double>& end) const override;
    void GenerateMoveSideCommand(int side, const PointT<double>& start, const PointT<double>& end) override;

protected:
    const KTShape& GetShape() const { return *GetShapeObject().GetShapeObject().GetShape(); }

private:
    bool IsPolygon() const { return GetShape().type == KTShape::kPolygon; }
    /// 0 for the handle of an array.
    int VertexOf(int handle) const { return GetPlacedObject().GetNumArrayAxes() > 0 ? handle - 1 : handle; }

    // Filled only while the last handle drag begun was on a polygon's vertex; it stays so until
    // the next drag starts.
    std::optional<uiVertexDrag<ktAppShapeObject>> vertexDrag_;
};

/// A polygon that is edited directly, without statements. A move shifts its vertices and leaves its origin.
class uiEditablePolygon : public uiAppShapeObject {
    KT_DECLARE_CLASS(uiEditablePolygon)
public:
    void DrawAt(uiDrawOptions& options, const KTPlacement& placement) override;
    void DrawSelection(uiDrawOptions&) override {}
    bool CanResize() const override { return false; }
    bool ShowsRotationCentre() const override { return false; }
    void OnStartMove() override;
    void Move(const PointT<double>& offset) override;
    // Goes past uiAppPlacedObject's version straight to that of uiAppObject.
    void RestoreDragStart() override { uiAppObject::RestoreDragStart(); }

    void GenerateMoveCommand(const PointT<double>&) override {}
    void GenerateRotationCentreCommand() override {}
    void GenerateEditHandleCommand(int) override {}
    void GenerateMoveSideCommand(int, const PointT<double>&, const PointT<double>&) override {}

private:
    // A copy from the start of the move, in vertex order; Move writes it back by index, so the
    // order must not change in between.
    std::vector<PointT<double>> startVertices_;
};
