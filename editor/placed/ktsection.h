#pragma once

#include "editor/placed/ktappplacedobject.h"
#include "editor/placed/ktsectionstructure.h"

/// Marks a vertical cut through a structure document. A coordinate s runs along the cut.
class ktSection : public ktAppPlacedObject {
    KT_DECLARE_CLASS(ktSection)
public:
    /// Copies keep it, so that a window finds its section again after an undo.
    int GetIdentityNumber() const { return identity_; }

    virtual const char* GetAxisLabel() const = 0;
    /// Where s is 0.
    ktPlanPoint GetOrigin() const { return CutAt(placement_).origin; }
    double GetStartCoordinate() const { return CutAt(placement_).start; }
    double GetAxisLength() const { return CutAt(placement_).length; }
    ktPlanPoint GetPointAt(double s) const { return CutAt(placement_).At(s); }
    void GetCutLine(ktPlanPoint& start, ktPlanPoint& end) const;

    /// The materials along the cut, from y = 0 to the top of the physical layers. Resolutions are in um.
    ktSectionStructure BuildStructure(double xResolution, double yResolution) const;

    ktPlanRect GetBoundingRectAt(const KTPlacement& placement) const override;
    bool IsShownInSections() const override { return false; }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

protected:
    struct Cut {
        ktPlanPoint At(double s) const { return {origin.x + s * direction.x, origin.y + s * direction.y}; }

        ktPlanPoint origin;
        ktPlanPoint direction;
        double start;
        double length;
    };
    virtual Cut CutAt(const KTPlacement& placement) const = 0;
    /// Of its document; empty without one.
    ktPlanRect GetDocumentRect() const;

private:
    int identity_ = ktIdentity::Next();
};

/// A cut along z through the whole document.
class ktSideSection : public ktSection {
    KT_DECLARE_CLASS(ktSideSection)
public:
    const char* GetTypeName() const override { return "side section"; }
    const char* GetAxisLabel() const override { return "z"; }

private:
    friend class ktSideSectionPropEditor;

    Cut CutAt(const KTPlacement& placement) const override;
};

/// A cut along x through the whole document.
class ktEndSection : public ktSection {
    KT_DECLARE_CLASS(ktEndSection)
public:
    const char* GetTypeName() const override { return "end section"; }
    const char* GetAxisLabel() const override { return "x"; }

private:
    friend class ktEndSectionPropEditor;

    Cut CutAt(const KTPlacement& placement) const override;
};

/// A cut of its own width along its local x.
class ktGenericSection : public ktSection {
    KT_DECLARE_CLASS(ktGenericSection)
public:
    const char* GetTypeName() const override { return "generic section"; }
    const char* GetAxisLabel() const override { return "s"; }

    double GetSizeX() const override { return std::abs(sectionWidth_.GetValue()); }
    void SetSectionWidth(double width);

    bool IsExpressionFree() const override { return ktSection::IsExpressionFree() && sectionWidth_.IsValue(); }
    std::unique_ptr<ktPlacementSnapshot> SavePlacementSnapshot() override;
    void RestorePlacementSnapshot(const ktPlacementSnapshot& snapshot) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;

private:
    friend class ktGenericSectionPropEditor;
    struct Lines;
    struct Snapshot;

    Cut CutAt(const KTPlacement& placement) const override;

    ktParameter<double> sectionWidth_ = 1.0;
};
