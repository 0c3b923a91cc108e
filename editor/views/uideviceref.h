#pragma once

#include <map>

#include "editor/views/uiappplacedobject.h"

class ktDevice;
class ktObjectLayer;

/// The view of a device reference. Its child views are those of the sub-device's objects; a derived view draws them
/// and tests them for hits.
class uiDeviceRef : public uiAppPlacedObject {
    KT_DECLARE_CLASS(uiDeviceRef)
public:
    /// Null once that is deleted.
    ktDevice* GetReferencedDevice() const;

    void OnAdd(uiCanvas& canvas) override;
    void SetParentUi(uiAppObject& parent) override;
    void OnEvent(ktEvent& event, int datum) override;
    void CreateChildView(ktAppObject& child) override;
    void CreateChildViews() override;
    void RemoveChildView(uiAppObject& child) override;

    RectT<double> getBoundingRect() const override;
    RectT<double> getLocalInvalidateRect() const override;
    bool CanMove() const override { return !GetSection(); }
    bool CanRotate() const override { return !GetSection(); }
    /// The centre of the content, which stays in its place as the reference turns.
    PointT<double> getRotationCentre() const override;
    void Rotate(double angle) override;
    void GenerateRotateCommand(double startAngle) override;
    /// Of an array, only the first copy takes part.
    void SnapToEdges(ktMatrixStack& stack, uiSnapEdges& edges) const override;
    /// Placement and array only: the sub-device has a window of its own.
    void OnEditProperties() override;

    using LeafVisitor = std::function<void(uiAppPlacedObject& view)>;
    /// In a section: visits the views of the objects inside that lie on the layer and have that sign, through nested
    /// references and once for each copy of an array near the cut. Meanwhile the stack leads to the coordinates of the
    /// object's document.
    void ForEachViewOn(const ktObjectLayer& layer, bool negative, ktMatrixStack& stack, const LeafVisitor& visit) const;
    /// Appends their GetSectionPolygon, where that is not empty.
    void CollectSectionPolygons(std::vector<std::vector<PointT<double>>>& polygons, ktMatrixStack& stack, double step,
                                const ktObjectLayer& layer, bool negative) const;

protected:
    using Views = std::vector<uiAppPlacedObject*>;
    /// The child views of the objects on that layer with that sign, and those of the references among the objects.
    const Views& GetViewsOn(const ktObjectLayer& layer, bool negative) const;
    const std::vector<uiDeviceRef*>& GetNestedReferences() const { return GetContent().references; }

private:
    struct Content {
        int changeCount;
        std::map<std::pair<const ktObjectLayer*, bool>, Views> layers{};
        std::vector<uiDeviceRef*> references{};
    };

    const Content& GetContent() const;
    /// The first copy in its own coordinates, with all that its walls can reach.
    RectT<double> GetRectInSection() const;
    void FollowSubDevice();

    const ktDevice* shownDevice_ = nullptr;  ///< only to be compared
    mutable std::optional<Content> content_;
};
