#pragma once

// Plan coordinates are (z, x), z to the right and x upwards, and stand in a point's x and y; y is the height. Lengths
// are in um, angles in degrees anticlockwise from z. "Local" means before the object's placement.

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "common/geometry/placement.h"
#include "editor/objects/ktappobject.h"

class KTShape;
class UICObject;
class ktLineShapeIntersections;
class ktObjectLayer;
class ktPhysicalLayer;

using ktPlanPoint = PointT<double>;
using ktPlanRect = RectT<double>;

/// As a coordinate, with either sign: leave this one as it is.
inline constexpr double ktUnchanged = 1.7e308;

/// The upright rectangle round a local one that is put in that place.
ktPlanRect ktGetPlacedRect(const ktPlanRect& local, const KTPlacement& placement);

struct ktPlacedSnapshot : ktPlacementSnapshot {
    ktParameter<double> z, x, angle, y;
    // Of an array
    std::array<ktParameter<int>, 2> counts;
    std::array<ktParameter<double>, 2> spacings;
};

/// A document object with a position and an angle; in some classes also with a height, an object layer, or copies of
/// itself along two axes.
class ktAppPlacedObject : public ktAppObject {
    KT_DECLARE_CLASS(ktAppPlacedObject)
public:
    static constexpr double kFarOutside = -1e15;

    // Position

    const KTPlacement& GetPlacement() const { return placement_; }
    ktPlanPoint GetPosition() const { return placement_.GetPlanePosition(); }
    double GetPositionY() const { return placement_.y; }
    void GetPlacementParameters(ktParameter<double>& x, ktParameter<double>& y, ktParameter<double>& z,
                                ktParameter<double>& angle) const;
    /// A coordinate that gets another value loses its expression, with a warning.
    void SetPosition(double z, double x, double angle);
    void SetPositionZX(double z, double x) { SetPosition(z, x, ktUnchanged); }
    void SetPositionY(double y);
    /// Adds to the position; an expression gets the offset as a further term.
    void Displace(const ktPlanPoint& offset);
    /// Moves the origin and leaves the outline where it is, in the classes that can.
    virtual void SetOrigin(double /*z*/, double /*x*/) {}
    virtual double GetAngleAt(double /*z*/, double /*x*/) const { return placement_.angle; }

    // Size

    virtual double GetSizeZ() const { return 0; }
    virtual double GetSizeX() const { return 0; }
    virtual double GetSizeY() const { return 0; }
    virtual double GetExtentZ() const { return GetSizeZ(); }
    virtual double GetExtentX() const { return GetSizeX(); }
    virtual void SetSize3D(double /*z*/, double /*x*/, double /*y*/) {}
    virtual void SetSizeZ(double) {}
    virtual void SetSizeX(double) {}
    virtual void SetSizeY(double) {}

    /// Local. That of a polygon holds the origin too; its outline rectangle holds the vertices alone.
    virtual ktPlanRect GetBoundingRect() const;
    virtual ktPlanRect GetBoundingRectAt(const KTPlacement& placement) const;
    virtual ktPlanRect GetOutlineRect() const { return GetBoundingRect(); }
    virtual ktPlanRect GetOutlineRectAt(const KTPlacement& placement) const { return GetBoundingRectAt(placement); }
    virtual double GetBoundingRadius() const;
    /// Placed, without and with the copies of an array.
    ktPlanRect GetBounds() const { return GetBoundingRectAt(placement_); }
    virtual ktPlanRect GetPlacedBoundingRect() const { return WithArrayCopies(GetBounds()); }
    ktPlanRect WithArrayCopies(ktPlanRect placed) const;
    /// An axis whose minimum is not below its maximum is left alone.
    void SetBounds(double zmin, double zmax, double xmin, double xmax);
    void SetRotBounds(double sizeZ, double sizeX, double z, double x);

    // Outline. Points are local unless said otherwise; a negative tolerance is none.

    virtual bool ContainsLocal(const ktPlanPoint& point, double tolerance) const;
    /// Of an absolute point.
    bool ContainsPoint(const ktPlanPoint& point, double tolerance = -1) const;
    bool ContainsPoint(const ktObjectLayer* layer, const ktPlanPoint& point, double tolerance = -1) const;
    /// To the outline, the nearest or along a direction: positive inside.
    virtual double GetSignedDistance(const ktPlanPoint&) const { return kFarOutside; }
    virtual double GetDistanceAlong(const ktPlanPoint&, double /*angle*/) const { return kFarOutside; }
    /// Adds the stretches inside the object of the endless line through the point, as distances from it.
    virtual void IntersectLine(ktLineShapeIntersections&, const ktPlanPoint&, double /*angle*/) const {}
    /// Merges into `distances` where the object, put in that place, and its children cross the line, counted from its
    /// start. With a layer, only what lies on it.
    void AddLineIntersections(List<double>& distances, const KTPlacement& placement, const ktPlanPoint& start,
                              const ktPlanPoint& end, const ktObjectLayer* layer, double tolerance) const;

    /// Corners and vertices count from 1. Only an object with vertices lets them be inserted and removed.
    virtual int GetNumCorners() const { return 0; }
    virtual ktPlanPoint GetCorner(int) const { return {}; }
    virtual int GetNumVertices() const { return 0; }
    virtual ktPlanPoint GetVertex(int) const { return {}; }
    virtual bool CanTurnSides() const { return false; }
    /// Side i runs from corner i to the next; the point is absolute. False when that would leave invalid geometry.
    virtual bool MoveSide(int /*side*/, const ktPlanPoint&, double /*leastSizeZ*/, double /*leastSizeX*/) {
        return false;
    }
    virtual bool MoveSideOntoEdge(int /*side*/, const ktPlanPoint&, double /*edgeAngle*/, double /*leastSizeZ*/,
                                  double /*leastSizeX*/) {
        return false;
    }
    /// Curves are given by points about `step` apart. Empty and null for an object without an outline.
    virtual std::vector<ktPlanPoint> GetOutline(double /*step*/) const { return {}; }
    virtual std::unique_ptr<KTShape> NewCoreShape(double step) const;

    // Height. The three queries count from the y position, and are false where the object is not.

    virtual bool Is3D() const { return false; }
    virtual bool GetYRange(double& /*bottom*/, double& /*top*/) const { return false; }
    virtual bool GetBottomY(const ktPlanPoint&, double& /*y*/) const { return false; }
    virtual bool GetTopY(const ktPlanPoint&, double& /*y*/) const { return false; }
    /// Adds the heights that the object takes up at a point, if it lies on that layer.
    virtual void GetVerticalIntersections(const ktObjectLayer& layer, const ktPlanPoint& point, double tolerance,
                                          ktLineShapeIntersections& heights) const;

    // Layers and material

    virtual ktObjectLayer* GetObjectLayer() const { return objectLayer_; }
    /// With `listen`, a change of the layer is one of the object.
    void SetObjectLayer(ktObjectLayer* layer, bool listen = false);
    /// From 1; -1 without a layer. A copy on the clipboard has no layer, but still its index.
    int GetObjectLayerIndex() const;
    virtual bool HasPartsOnOtherLayers() const;
    virtual bool UsesPhysicalLayer(const ktPhysicalLayer&) const { return false; }
    virtual bool IsNegative() const { return false; }
    virtual bool IsGraded() const { return false; }
    virtual bool HasLateralGrading() const { return false; }
    virtual bool IsShownInSections() const { return true; }

    // Arrays. The axes are 1, along the object's z, and 2, along its x.

    virtual int GetNumArrayAxes() const { return 0; }
    virtual double GetDefaultAxis1Spacing() const { return GetSizeZ(); }
    virtual double GetDefaultAxis2Spacing() const { return GetSizeX(); }
    bool IsArray() const { return GetAxis1NumObjects() > 1 || GetAxis2NumObjects() > 1; }
    int GetAxis1NumObjects() const { return NumObjectsOn(1); }
    int GetAxis2NumObjects() const { return NumObjectsOn(2); }
    /// A stored 0 stands for the default.
    double GetAxis1Spacing() const;
    double GetAxis2Spacing() const;
    double GetStoredAxisSpacing(int axis) const { return axes_.at(axis - 1).spacing; }
    /// From one copy to the next, and from the first to the last.
    ktPlanPoint GetAxis1Step() const;
    ktPlanPoint GetAxis2Step() const;
    ktPlanPoint GetAxis1Span() const;
    ktPlanPoint GetAxis2Span() const;
    /// The largest of both sizes and both spans.
    double GetSize() const;
    void SetAxisNumObjects(int axis, int n);
    void SetAxisSpacing(int axis, double spacing);

    // Life

    /// Not owned; may be null.
    UICObject* GetView() const { return view_; }
    void SetView(UICObject* view) { view_ = view; }
    /// A copy from the clipboard is about to enter the document: it finds again what it remembers by number.
    virtual void OnPaste(ktDevice&) {}
    /// The modern form of an object of an obsolete class.
    virtual std::unique_ptr<ktAppPlacedObject> CreateReplacement() { return nullptr; }

    bool IsExpressionFree() const override;
    std::unique_ptr<ktPlacementSnapshot> SavePlacementSnapshot() override;
    void RestorePlacementSnapshot(const ktPlacementSnapshot& snapshot) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;

    /// The placement and the axes, with their expressions.
    void CopyPlacement(const ktAppPlacedObject& source);
    /// The placed part of a derived class's snapshot.
    void FillSnapshot(ktPlacedSnapshot& snapshot);
    /// One parameter of a snapshot, there and back; `name` is for the refusal of a batch.
    void SaveParameter(ktParameter<double>& saved, const ktParameter<double>& parameter);
    void RestoreParameter(ktParameter<double>& parameter, const ktParameter<double>& saved, const char* name);
    /// Stores a constant unless the value is the present one or ktUnchanged; warns when an expression is lost.
    void Overwrite(ktParameter<double>& parameter, double value, const char* name);

    KTPlacement placement_;

private:
    friend class ktAppPlacedObjectPropEditor;

    struct Axis {
        ktParameter<int> count = 1;
        ktParameter<double> spacing;
    };
    struct Lines;

    int NumObjectsOn(int axis) const;
    void PublishAxes();

    std::array<Axis, 2> axes_;
    ktObjectLayer* objectLayer_ = nullptr;
    bool listensToLayer_ = false;
    int rememberedLayerIndex_ = -1;
    UICObject* view_ = nullptr;
};

/// A placed object that is nothing else, for previews and property sheets.
class ktAppPlacedObjectConcrete : public ktAppPlacedObject {
    KT_DECLARE_CLASS(ktAppPlacedObjectConcrete)
public:
    const char* GetTypeName() const override { return typeName_; }
    void SetTypeName(const KTString& name) { typeName_ = name; }
    int GetNumArrayAxes() const override { return numArrayAxes_; }
    void SetNumArrayAxes(int count) { numArrayAxes_ = std::clamp(count, 0, 2); }
    /// With the expressions, so give it a parent first.
    void CopyPlacementFrom(const ktAppPlacedObject& object) { CopyPlacement(object); }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

private:
    KTString typeName_ = "Object";
    int numArrayAxes_ = 0;
};
