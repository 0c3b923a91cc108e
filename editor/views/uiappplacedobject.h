#pragma once

#include <array>
#include <functional>
#include <optional>

#include "editor/views/uiappobject.h"

class KTPlacement;
class ktAppPlacedObject;
class ktEditorFrame;
class ktMatrixStack;
class ktSection;
class uiSnapEdges;
class wxBrush;

/// What of an object a move or a nudge lays on the snap grid.
enum class uiSnapMode { kNothing, kPosition, kEdges, kDisplacement };

/// The view of a placed object. Points are (z, x), angles degrees. The tools change the object live through it; each
/// Generate...Command then gets the values from before, and runs the statement that repeats the change, if there is
/// one.
class uiAppPlacedObject : public uiAppObject {
    KT_DECLARE_CLASS(uiAppPlacedObject)
public:
    /// Of the last right click on any such view, for the commands of its menu.
    static inline PointT<double> msRightClickPosition;
    static const wxBrush& GetLightGreyBrush();

    uiAppPlacedObject();
    /// The object no longer knows this view afterwards.
    ~uiAppPlacedObject() override;

    ktAppPlacedObject& GetPlacedObject() const;
    /// May be null. A child view takes its parent's.
    ktEditorFrame* GetEditorFrame() const { return frame_; }
    virtual void SetEditorFrame(ktEditorFrame* frame) { frame_ = frame; }
    /// The section along whose cut the object is shown; null in the plan view.
    const ktSection* GetSection() const { return section_; }
    void SetSection(const ktSection* section) { section_ = section; }
    void SetParentUi(uiAppObject& parent) override;

    // Drawing and hit tests. Those without "At" visit each copy of an array, and do nothing for a class of objects
    // without array axes: its view overrides them. The point of ContainsAt is shifted back onto the first copy.

    void Draw(uiDrawOptions& options) override;
    void DrawLayer(uiDrawOptions& options, int layer) override;
    void DrawSelection(uiDrawOptions& options) override;
    virtual void DrawAt(uiDrawOptions& /*options*/, const KTPlacement& /*placement*/) {}
    virtual void DrawLayerAt(uiDrawOptions& /*options*/, int /*layer*/, const KTPlacement& /*placement*/) {}

    bool Contains(const PointT<double>& point) const override;
    bool ContainsInLayer(const PointT<double>& point, int layer) const override;
    virtual bool ContainsAt(const PointT<double>& /*point*/) const { return false; }
    virtual bool ContainsInLayerAt(const PointT<double>& /*point*/, int /*layer*/) const { return false; }

    /// The same along a section's cut.
    virtual bool HitTest(ktMatrixStack& stack, const PointT<double>& point) const;
    virtual bool HitTestInLayer(ktMatrixStack& stack, const PointT<double>& point, int layer) const;
    virtual bool HitTestAt(ktMatrixStack&, const PointT<double>& /*point*/) const { return false; }
    virtual bool HitTestInLayerAt(ktMatrixStack&, const PointT<double>& /*point*/, int /*layer*/) const {
        return false;
    }
    /// Empty for an object that a cut does not show.
    virtual std::vector<PointT<double>> GetSectionPolygon(ktMatrixStack&, double /*cutPosition*/) const { return {}; }

    /// The child views, inside the object's placement.
    void DrawChildren(uiDrawOptions& options);
    void DrawChildrenLayer(uiDrawOptions& options, int layer);
    void DrawChildrenSelection(uiDrawOptions& options);
    bool ContainsInChildren(const PointT<double>& point) const;
    bool ContainsInChildrenLayer(const PointT<double>& point, int layer) const;

    // Geometry

    PointT<double> getPosition() const override;
    PointT<double> getRotationCentre() const override { return uiAppPlacedObject::getPosition(); }
    double getAngle() const override;
    RectT<double> getObjBoundingRect() const override;
    /// With the copies of an array.
    RectT<double> getBoundingRect() const override;
    RectT<double> getLocalInvalidateRect() const override;
    RectT<double> getInvalidateRect() const override;
    double getBoundingCircle() const override;

    // Moving, resizing and turning

    void Move(const PointT<double>& position) override;
    void Resize(double width, double height, const PointT<double>& position) override;
    void Resize(const RectT<double>& bounds) override;
    void Rotate(double angle) override;
    void GenerateMoveCommand(const PointT<double>& startPosition) override;
    void GenerateResizeCommand(double startWidth, double startHeight, const PointT<double>& startPosition) override;
    void GenerateResizeCommand(const RectT<double>& startBounds) override;
    void GenerateRotateCommand(double startAngle) override;
    void GenerateMoveRotateCommand(const PointT<double>& startPosition, double startAngle);
    void RaiseStartPropertyChanges(bool* abandon) override;
    void RaiseFinishPropertyChanges() override;
    void SaveDragStart() override;
    void RestoreDragStart() override;
    void ForgetDragStart() override;

    // The handle of an array

    std::vector<PointT<double>> GetEditHandles() const override;
    void OnStartEditHandleDrag(int handle, bool alt, bool shift) override;
    void MoveEditHandle(int handle, const PointT<double>& point, bool ctrl, bool alt) override;
    void GenerateEditHandleCommand(int handle) override;
    KTString GetEditHandleHelp(int handle) const override;
    wxBitmap GetEditHandleBitmap(int handle) const override;

    // Snapping and aligning. Sides count from 1, and their points are in the object's own coordinates.

    virtual uiSnapMode GetSnapMode() const { return uiSnapMode::kPosition; }
    virtual int GetSnapEdgeCount() const { return 0; }
    virtual PointT<double> GetSnapPoint(int /*side*/) const { return {}; }
    virtual void GetSnapEdge(int /*side*/, PointT<double>& start, PointT<double>& end) const { start = end = {}; }
    /// Adds the sides, unless this is the excluded view. A view that holds others passes it on to them.
    virtual void SnapToEdges(ktMatrixStack& stack, uiSnapEdges& edges) const;
    /// Moves the side towards an absolute point, or onto an edge near it; the other sides keep their lines.
    virtual void MoveSide(int side, const PointT<double>& point);
    virtual void GenerateMoveSideCommand(int /*side*/, const PointT<double>& /*start*/, const PointT<double>& /*end*/) {
    }
    /// Moves the whole object so that the side's snap point lies on the target. Near an edge it also turns to face it.
    void MoveSnapPoint(int side, const PointT<double>& target);

    // Menus

    void OnRemove(uiCanvas& canvas) override;
    wxMenu* GetRightClickMenu(const PointT<double>& point) override;
    /// Where a point of the canvas lies in the plan.
    PointT<double> GetMenuPosition(const PointT<double>& point) const;

protected:
    /// In pixels: no drag makes anything smaller, unless it was before.
    static constexpr double kLeastSize = 5;

    /// Along a direction, which counts from the object's own z axis. 0 without a canvas.
    double PixelsToDistance(double pixels, double direction) const;
    /// Those of the other objects, for the present drag.
    const uiSnapEdges& GetEdgesToSnapTo();

private:
    struct ArrayDrag {
        bool changesSpacing = false;
        std::array<int, 2> startCounts{};
        std::array<double, 2> startSpacings{};
    };

    /// Visits the offsets of the copies that can meet the area, until the visitor answers true.
    bool AnyCopy(const RectT<double>& area, const std::function<bool(const PointT<double>& offset)>& visit) const;
    void DrawCopies(uiDrawOptions& options, const std::function<void(const KTPlacement&)>& draw);
    void InsidePlacement(uiDrawOptions& options, const std::function<void()>& draw) const;
    bool IsArrayHandle(int handle) const;
    void DragArraySpacing(int axis, double span, bool snap);

    ktEditorFrame* frame_ = nullptr;
    const ktSection* section_ = nullptr;
    ArrayDrag arrayDrag_;
    std::unique_ptr<uiSnapEdges> snapEdges_;  ///< of the present drag
};
