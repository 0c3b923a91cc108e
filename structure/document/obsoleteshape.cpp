#include "structure/document/obsoleteshape.h"

#include "common/records/recordline.h"
#include "editor/document/ktdevice.h"
#include "structure/paths/fspolygon.h"
#include "structure/shapes/fsboxes.h"
#include "structure/shapes/fsellipses.h"

KT_IMPLEMENT_CLASS(FsAppPlacedShapeObject, ktAppPlacedShapeObject)

namespace {

constexpr ktRecordLine kLayerIndex("objectlayerindex", std::identity());
constexpr ktRecordLine kNegative("negative", std::identity());

std::unique_ptr<FsShape> NewShapeFor(const KTShape& outline) {
    switch (outline.type) {
        case KTShape::kRectangle: return std::make_unique<FsRectangle>();
        case KTShape::kEllipse: return std::make_unique<FsEllipse>();
        case KTShape::kPolygon: return std::make_unique<FsPolygon>();
        default: return nullptr;
    }
}

}  // namespace

std::unique_ptr<ktAppPlacedObject> FsAppPlacedShapeObject::CreateReplacement() {
    std::unique_ptr<FsShape> shape = NewShapeFor(*GetShapeObject().GetShape());
    if (shape) shape->ConvertFromObsolete(*this);
    return shape;
}

void FsAppPlacedShapeObject::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppPlacedShapeObject::CopyFrom(source, map);
    negative_ = static_cast<const FsAppPlacedShapeObject&>(source).negative_;
}

bool FsAppPlacedShapeObject::ReadContent(TextBlock& in) {
    int layer = 0;
    if (!ktAppPlacedShapeObject::ReadContent(in) || !kLayerIndex.Read(in, layer, "shape")) return false;
    const ktDevice* document = GetDevice();
    const bool exists = document && document->GetObjectLayer(layer);
    if (!exists || !document->AcceptsObjectLayer(*this, layer))
        return ktRefuseLine("Invalid object layer index: %d\n   in shape parameters: %s%s", layer, in.getLastLine(),
                            exists ? "   specified object layer is not a mask layer\n" : "");
    SetObjectLayer(document->GetObjectLayer(layer));
    return kNegative.Read(in, negative_, "shape");
}
