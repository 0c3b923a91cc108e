#pragma once

#include "editor/views/vertexdrag.h"
#include "structure/paths/fspolygon.h"
#include "structure/shapeviews/flatviews.h"

/// Edit handle i is vertex i. The origin has a handle too, which moves it and leaves the outline.
class uiFsPolygon : public uiFsSidedShape {
    KT_DECLARE_CLASS(uiFsPolygon)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
    void AddContextMenuItems(wxMenu& menu) override;
    int GetSnapEdgeCount() const override { return GetShape().GetNumCorners(); }

    bool ShowsRotationCentre() const override { return true; }
    void MoveRotationCentre(const PointT<double>& point) override { GetShape().SetOrigin(point.x, point.y); }
    void GenerateRotationCentreCommand() override;

    std::vector<PointT<double>> GetEditHandles() const override { return uiGetVertexHandles(GetShape()); }
    void OnStartEditHandleDrag(int handle, bool alt, bool shift) override;
    void MoveEditHandle(int handle, const PointT<double>& point, bool ctrl, bool alt) override;
    void GenerateEditHandleCommand(int handle) override;
    KTString GetEditHandleHelp(int) const override { return uiGetVertexHelp(GetShape()); }

protected:
    KTString GetSideScript(int side) const override;

private:
    std::optional<uiVertexDrag<FsPolygon>> vertexDrag_;
};

/// Shows a dialog's copy of a polygon, whose vertices are edited directly. Give it no command manager.
class uiFsPolygonPreview : public uiFsPolygon {
    KT_DECLARE_CLASS(uiFsPolygonPreview)
public:
    void DrawSelection(uiDrawOptions&) override {}
    bool CanMove() const override { return false; }
    bool CanResize() const override { return false; }
    bool ShowsRotationCentre() const override { return false; }
    wxMenu* GetRightClickMenu(const PointT<double>& point) override {
        return uiAppPlacedObject::GetRightClickMenu(point);
    }
    void GenerateEditHandleCommand(int) override {}
};
