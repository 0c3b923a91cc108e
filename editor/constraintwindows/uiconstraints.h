#pragma once

#include <array>
#include <optional>

#include "editor/views/uiappplacedobject.h"

class ktCartesianConstraint;
class ktConstraint;
class ktStackingConstraint;
class wxColour;

/// Of the lines of constraints, in the present theme.
wxColour uiGetConstraintColour();

/// The view of a constraint. It has a marker on each alignment point that the constraint holds; the user may drag one
/// to another of its object's nine points. Markers and alignment points count from 1.
class uiConstraintBase : public uiAppPlacedObject {
    KT_DECLARE_CLASS(uiConstraintBase)
public:
    using Point = PointT<double>;

    uiConstraintBase() { canMultiSelect = canCopy = false; }

    ktConstraint& GetConstraint() const;

    bool CanMove() const override { return false; }
    RectT<double> getBoundingRect() const override;
    RectT<double> getInvalidateRect() const override;
    void OnRemove(uiCanvas& canvas) override;
    void OnEditProperties() override;

    std::vector<Point> GetMarkers() const;
    std::array<Point, 9> GetAlignmentCandidates(int marker) const;
    /// Shows the marker on that point, without touching the constraint, until it is committed or cancelled.
    void PreviewAlignment(int marker, int alignment);
    void CancelAlignment();
    /// Runs a statement if the marker has left its point. The view may be gone afterwards.
    void CommitAlignment();

protected:
    /// Marker i belongs to the constraint's object i.
    virtual int GetNumMarkers() const { return 0; }
    virtual int GetAlignment(int /*marker*/) const { return 0; }
    virtual const char* GetAlignmentCommand(int /*marker*/) const { return ""; }
    /// The points that its figure spans; none while it lacks an object.
    virtual std::vector<Point> GetFigurePoints() const { return GetMarkers(); }
    const RectTransform& GetTransform() const;

private:
    struct Preview {
        int marker, alignment;
    };

    void SetPreview(std::optional<Preview> preview);

    std::optional<Preview> preview_;
};

/// A padlock on the locked point.
class uiLockConstraint : public uiConstraintBase {
    KT_DECLARE_CLASS(uiLockConstraint)
public:
    void Draw(uiDrawOptions& options) override;
    void DrawSelection(uiDrawOptions& options) override;
    bool Contains(const Point& point) const override;

protected:
    int GetNumMarkers() const override { return 1; }
    int GetAlignment(int marker) const override;
    const char* GetAlignmentCommand(int) const override { return "setalignment"; }
};

/// Marker 1 is that of the submissive object, marker 2 that of the dominant one.
class uiABConstraint : public uiConstraintBase {
    KT_DECLARE_CLASS(uiABConstraint)
protected:
    int GetNumMarkers() const override { return 2; }
    int GetAlignment(int marker) const override;
    const char* GetAlignmentCommand(int marker) const override;
};

/// A dashed line that is as long as the distance which is kept, with leaders from the two points.
class uiCartesianConstraint : public uiABConstraint {
    KT_DECLARE_CLASS(uiCartesianConstraint)
public:
    void Draw(uiDrawOptions& options) override;
    void DrawSelection(uiDrawOptions& options) override;
    bool Contains(const Point& point) const override;

private:
    const ktCartesianConstraint& GetCartesian() const;
    /// Its first end is on the submissive side.
    std::array<Point, 2> GetConnectorLine(const Point& submissive, const Point& dominant) const;
};

/// A dashed line along the stack, with a sign at each of its objects.
class uiStackingConstraint : public uiConstraintBase {
    KT_DECLARE_CLASS(uiStackingConstraint)
public:
    void Draw(uiDrawOptions& options) override;
    void DrawSelection(uiDrawOptions& options) override;
    bool Contains(const Point& point) const override;

protected:
    /// The ends of the line.
    std::vector<Point> GetFigurePoints() const override;

private:
    const ktStackingConstraint& GetStack() const;
};
