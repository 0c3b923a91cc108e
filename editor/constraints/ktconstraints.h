#pragma once

// The alignment points 1 to 9 of an object are the corners, the middles of the edges and the centre of its outline's
// rectangle, in reading order: 1 is top left and 9 bottom right.

#include <algorithm>
#include <array>
#include <vector>

#include "editor/placed/ktappplacedobject.h"

constexpr bool ktIsAlignmentPoint(int alignment) {
    return alignment >= 1 && alignment <= 9;
}

/// Where a constraint wants one of its objects, in one direction of the plan.
struct ktConstraintWish {
    ktAppPlacedObject* object;
    ktAppPlacedObject* followed;  ///< it goes along with that one; null: it stays
    bool alongZ;                  ///< else along x
    double miss;                  ///< how far it is from there at present [um]
};

/// Holds objects of its document in position, to a point or to one another. It changes whenever they do.
class ktConstraint : public ktAppPlacedObject {
    KT_DECLARE_CLASS(ktConstraint)
public:
    /// Absolute.
    static std::array<ktPlanPoint, 9> GetAlignmentPoints(const ktAppPlacedObject& object);

    /// How many objects a tool may gather for it.
    virtual int GetNumNeeded() const { return -1; }
    /// Not owned; the submissive one before the dominant one.
    const std::vector<ktAppPlacedObject*>& GetObjects() const { return objects_; }
    int GetNumObjects() const { return static_cast<int>(objects_.size()); }
    /// Counts from 1; null out of range.
    ktAppPlacedObject* GetConstrainedObject(int i) const;
    void SetObjects(std::vector<ktAppPlacedObject*> objects);
    /// From now on it raises KTEVT_WILL_CHANGE and KTEVT_CHANGED with its objects.
    void FollowObjects();

    virtual std::vector<ktConstraintWish> GetWishes() const = 0;
    /// Whether it moves that one; another of its objects may be free.
    virtual bool Governs(const ktAppPlacedObject& object) const { return GetConstrainedObject(1) == &object; }

    void OnEvent(ktEvent& event, int datum) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

protected:
    /// Without a placement.
    void OnPublish() override { ktAppObject::OnPublish(); }

    ktPlanPoint PointOf(int object, int alignment) const;
    /// In the document.
    int IndexOf(int object) const;
    /// False, with a message, when an index names no object, or one twice.
    bool ReadObjects(const std::vector<int>& indices, const TextBlock& in);

private:
    std::vector<ktAppPlacedObject*> objects_;
    bool following_ = false;
};

/// Holds a point of an object on a point of the plan.
class ktLockConstraint : public ktConstraint {
    KT_DECLARE_CLASS(ktLockConstraint)
public:
    const char* GetTypeName() const override { return "Lock"; }
    int GetNumNeeded() const override { return 1; }

    ktAppPlacedObject* GetObject() const { return GetConstrainedObject(1); }
    int GetAlignment() const { return alignment_; }
    void SetAlignment(int alignment);
    ktPlanPoint GetLockPoint() const { return lockPoint_; }
    void SetLockPoint(const ktPlanPoint& point);
    /// To where the object's point is now.
    void UpdateLockPoint() { SetLockPoint(PointOf(1, alignment_)); }

    std::vector<ktConstraintWish> GetWishes() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;

private:
    int alignment_ = 5;
    ktPlanPoint lockPoint_;
};

/// Ties a point of a submissive object to one of a dominant object.
class ktABConstraint : public ktConstraint {
    KT_DECLARE_CLASS(ktABConstraint)
public:
    int GetNumNeeded() const override { return 2; }

    ktAppPlacedObject* GetSubmissiveObject() const { return GetConstrainedObject(1); }
    ktAppPlacedObject* GetDominantObject() const { return GetConstrainedObject(2); }
    ktPlanPoint GetSubPoint() const { return PointOf(1, subAlignment_); }
    ktPlanPoint GetDomPoint() const { return PointOf(2, domAlignment_); }
    int GetSubAlignment() const { return subAlignment_; }
    int GetDomAlignment() const { return domAlignment_; }
    void SetSubAlignment(int alignment);
    void SetDomAlignment(int alignment);

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

protected:
    int subAlignment_ = 5;
    int domAlignment_ = 5;
};

/// Keeps the distance of the two points in z, in x or in both.
class ktCartesianConstraint : public ktABConstraint {
    KT_DECLARE_CLASS(ktCartesianConstraint)
public:
    explicit ktCartesianConstraint(bool horizontal = true, bool vertical = true)
        : horizontal_(horizontal), vertical_(vertical) {}

    const char* GetTypeName() const override { return "Cartesian"; }

    /// The first two mean that direction only.
    bool IsHorizontal() const { return horizontal_ && !vertical_; }
    bool IsVertical() const { return vertical_ && !horizontal_; }
    bool IsDual() const { return horizontal_ && vertical_; }
    /// From the dominant point to the submissive one.
    ktPlanPoint GetExtents() const { return extents_; }
    void SetExtentH(double extent);
    void SetExtentV(double extent);
    /// To the present distance.
    void UpdateExtents();

    std::vector<ktConstraintWish> GetWishes() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;

private:
    bool horizontal_;
    bool vertical_;
    ktPlanPoint extents_;
};

/// Lets each object begin where the one before ends, from left to right or from bottom to top.
class ktStackingConstraint : public ktConstraint {
    KT_DECLARE_CLASS(ktStackingConstraint)
public:
    /// Across the stack: which edge of the first object all share. The low one is the bottom, or the left.
    enum Alignment : int { kFree = 1, kLowEdge = 2, kCentre = 3, kHighEdge = 4 };
    static constexpr bool IsAlignment(int code) { return code >= kFree && code <= kHighEdge; }

    explicit ktStackingConstraint(bool horizontal = true, int alignment = kFree)
        : horizontal_(horizontal), alignment_(alignment) {}

    const char* GetTypeName() const override { return "Stacking"; }
    int GetNumNeeded() const override { return 1000; }
    bool Governs(const ktAppPlacedObject& object) const override {
        return GetConstrainedObject(1) != &object && std::ranges::count(GetObjects(), &object) > 0;
    }

    bool IsHorizontal() const { return horizontal_; }
    int GetAlignment() const { return alignment_; }
    void SetAlignment(int alignment);

    std::vector<ktConstraintWish> GetWishes() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;

private:
    bool horizontal_;
    int alignment_;
};
