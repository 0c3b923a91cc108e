#pragma once

#include "editor/placed/ktappplacedobject.h"

/// A part of a structure in which an FDTD calculation is to use a finer grid. Statements reach it through its owner.
class ktSubGridRegion : public ktAppObject {
    KT_DECLARE_CLASS(ktSubGridRegion)
public:
    const char* GetTypeName() const override { return "sub-gridding region"; }
    bool IsPublishedChild() const override { return false; }

    /// Whether z and x, and whether y, are borders around an object rather than sizes.
    virtual bool HasBorderZX() const = 0;
    virtual bool HasBorderY() const = 0;
    /// In the coordinates of the document.
    virtual void GetRegionRect(ktPlanRect& rect) const = 0;
    virtual void GetRegionBox(ktPlanRect& rect, double& ymin, double& ymax) const = 0;

    bool IsExpressionFree() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    /// How many times finer the grid is.
    ktParameter<int> factor = 2;
    ktParameter<double> z, x, y;
};

/// The child of a shape that covers its bounds and a border around them.
class ktShapeSubGridRegion : public ktSubGridRegion {
    KT_DECLARE_CLASS(ktShapeSubGridRegion)
public:
    /// Null without one, and then the region is empty.
    ktAppPlacedObject* GetPlacedObject() const { return dynamic_cast<ktAppPlacedObject*>(GetParent()); }

    bool HasBorderZX() const override { return true; }
    bool HasBorderY() const override { return true; }
    void GetRegionRect(ktPlanRect& rect) const override;
    void GetRegionBox(ktPlanRect& rect, double& ymin, double& ymax) const override;

    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
};

/// Null when the object has none.
ktShapeSubGridRegion* FindShapeSubGridRegion(const ktAppObject& object);
/// Makes the shape's region or changes it. Each text is a number or an expression; one that cannot be evaluated, or a
/// factor below 1, is in `error` and changes nothing.
void SetShapeSubGridRegion(ktAppPlacedObject& shape, const KTString& factor, const KTString& borderZ,
                           const KTString& borderX, const KTString& borderY);
void RemoveShapeSubGridRegion(ktAppPlacedObject& shape);
