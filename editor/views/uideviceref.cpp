#include "editor/views/uideviceref.h"

#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "editor/frame/kteditorframe.h"
#include "editor/layers/ktmasklayer.h"
#include "editor/objects/diffscript.h"
#include "editor/objects/ktcopymap.h"
#include "editor/placed/ktdeviceref.h"
#include "editor/placed/ktsection.h"
#include "editor/sections/ktcutline.h"
#include "editor/sheets/ktobjectsheets.h"
#include "editor/sheets/runsheet.h"
#include "editor/views/snapedges.h"
#include "editor/views/uiobjectfactory.h"
#include "editor/views/viewstatement.h"

KT_IMPLEMENT_CLASS(uiDeviceRef, uiAppPlacedObject)

using Point = PointT<double>;
using Rect = RectT<double>;

ktDevice* uiDeviceRef::GetReferencedDevice() const {
    return static_cast<ktDeviceRef&>(GetPlacedObject()).GetSubDevice();
}

// Following the sub-device

void uiDeviceRef::OnAdd(uiCanvas& canvas) {
    SetCanvas(&canvas);
    FollowSubDevice();
    uiAppPlacedObject::OnAdd(canvas);
}

void uiDeviceRef::SetParentUi(uiAppObject& parent) {
    uiAppPlacedObject::SetParentUi(parent);
    GetListener().ListenTo(GetAppObject().GetEventNode(), KTEVT_CHANGED);
}

void uiDeviceRef::FollowSubDevice() {
    if (shownDevice_ == GetReferencedDevice()) return;
    while (!GetChildViews().empty()) RemoveChildView(*GetChildViews().back());
    CreateChildViews();
}

void uiDeviceRef::CreateChildViews() {
    ktDevice* device = GetReferencedDevice();
    if (std::exchange(shownDevice_, device) == device || !device) return;
    GetListener().ListenTo(device->GetEventNode(), KTEVT_CHILD_INSERTED);
    for (const auto& object : device->GetObjects()) CreateChildView(*object);
}

void uiDeviceRef::CreateChildView(ktAppObject& child) {
    const auto* object = dynamic_cast<const ktAppPlacedObject*>(&child);
    if (!object || object->GetDevice() != GetReferencedDevice() || object->IsKindOf("ktConstraint")) return;
    std::unique_ptr<uiAppObject> view = GetEditorFrame()
                                            ? GetEditorFrame()->CreateUiObject(child)
                                            : uiObjectFactory::Get().CreateView(child, GetCommandManager());
    if (!view) return;
    if (auto* placed = dynamic_cast<uiAppPlacedObject*>(view.get())) placed->SetSection(GetSection());
    content_.reset();
    AdoptChildView(std::move(view)).CreateChildViews();
}

void uiDeviceRef::RemoveChildView(uiAppObject& child) {
    content_.reset();
    uiAppPlacedObject::RemoveChildView(child);
}

void uiDeviceRef::OnEvent(ktEvent& event, int datum) {
    if (event.id == KTEVT_CHANGED) FollowSubDevice();
    // A nested reference leaves the repainting to the outermost one, which hears of the same change.
    if (event.id != KTEVT_CHANGED || !getParentUi()) uiAppPlacedObject::OnEvent(event, datum);
}

// The content

const uiDeviceRef::Content& uiDeviceRef::GetContent() const {
    const int changeCount = GetReferencedDevice() ? GetReferencedDevice()->GetChangeCount() : 0;
    if (content_ && content_->changeCount == changeCount) return *content_;
    content_ = {changeCount};
    for (const auto& child : GetChildViews()) {
        if (auto* reference = dynamic_cast<uiDeviceRef*>(child.get())) {
            content_->references.push_back(reference);
        } else if (auto* view = dynamic_cast<uiAppPlacedObject*>(child.get())) {
            const ktAppPlacedObject& object = view->GetPlacedObject();
            content_->layers[{object.GetObjectLayer(), object.IsNegative()}].push_back(view);
        }
    }
    return *content_;
}

const uiDeviceRef::Views& uiDeviceRef::GetViewsOn(const ktObjectLayer& layer, bool negative) const {
    static const Views none;
    const auto& layers = GetContent().layers;
    const auto found = layers.find({&layer, negative});
    return found == layers.end() ? none : found->second;
}

void uiDeviceRef::ForEachViewOn(const ktObjectLayer& layer, bool negative, ktMatrixStack& stack,
                                const LeafVisitor& visit) const {
    const Views& views = GetViewsOn(layer, negative);
    if (views.empty() && GetNestedReferences().empty()) return;
    const KTPlacement& placement = GetPlacedObject().GetPlacement();
    const ktCutLine cut = ktCutLine::Of(*GetSection()).Inside(stack).Inside(placement);
    // Its window also shows what lies beside the section.
    const ktCutLine::Stretch endless;
    cut.ForEachCopy(GetPlacedObject(), GetPlacedObject().GetBoundingRect(), endless, [&](const Point& offset) {
        const Point position = placement.ToAbs(offset);
        stack.PushMatrix(getAngle(), position.x, position.y);
        for (const uiDeviceRef* nested : GetNestedReferences()) nested->ForEachViewOn(layer, negative, stack, visit);
        for (uiAppPlacedObject* view : views) visit(*view);
        stack.PopMatrix();
    });
}

void uiDeviceRef::CollectSectionPolygons(std::vector<std::vector<Point>>& polygons, ktMatrixStack& stack, double step,
                                         const ktObjectLayer& layer, bool negative) const {
    ForEachViewOn(layer, negative, stack, [&](const uiAppPlacedObject& view) {
        if (std::vector<Point> polygon = view.GetSectionPolygon(stack, step); !polygon.empty())
            polygons.push_back(std::move(polygon));
    });
}

void uiDeviceRef::SnapToEdges(ktMatrixStack& stack, uiSnapEdges& edges) const {
    if (edges.IsExcluded(this)) return;
    stack.PushMatrix(getAngle(), getPosition().x, getPosition().y);
    for (const auto& child : GetChildViews())
        if (const auto* view = dynamic_cast<const uiAppPlacedObject*>(child.get())) view->SnapToEdges(stack, edges);
    stack.PopMatrix();
}

// Geometry

Rect uiDeviceRef::GetRectInSection() const {
    double reach = 0;
    for (int i = 1; const ktObjectLayer* layer = GetReferencedDevice()->GetObjectLayer(i); ++i)
        if (const auto* mask = dynamic_cast<const ktMaskLayer*>(layer)) reach = std::max(reach, mask->GetWallReach());
    Rect rect = GetPlacedObject().GetBoundingRect();
    ktGrowRect(rect, reach);
    return rect;
}

Rect uiDeviceRef::getLocalInvalidateRect() const {
    return GetSection() && GetReferencedDevice() ? GetRectInSection() : uiAppPlacedObject::getLocalInvalidateRect();
}

Rect uiDeviceRef::getBoundingRect() const {
    if (!GetSection()) return uiAppPlacedObject::getBoundingRect();
    if (!GetReferencedDevice()) return {};
    const ktAppPlacedObject& reference = GetPlacedObject();
    Rect rect = GetRectInSection();
    ktAccumulateRectBasic(rect,
                          ktGetDisplacedRect(rect, reference.GetAxis1Spacing() * (reference.GetAxis1NumObjects() - 1),
                                             reference.GetAxis2Spacing() * (reference.GetAxis2NumObjects() - 1)));

    const KTPlacement& placement = reference.GetPlacement();
    const Point origin = placement.ToObj(GetSection()->GetOrigin());
    const double direction = ktGetAngleRadians(origin, placement.ToObj(GetSection()->GetPointAt(1)));

    Point first, second;
    const int crossings = ktIntersectLineRect(first, second, origin, direction, rect);
    if (crossings == 0) return {};
    const auto [left, right] = std::minmax({ktGetDistanceAlongLine(first, origin, direction),
                                            ktGetDistanceAlongLine(crossings > 1 ? second : first, origin, direction)});
    return {left, GetReferencedDevice()->GetTotalThickness(), right, 0};
}

Point uiDeviceRef::getRotationCentre() const {
    if (GetSection()) return {};
    return GetPlacedObject().GetPlacement().ToAbs(getObjBoundingRect().getCentre());
}

void uiDeviceRef::Rotate(double angle) {
    if (GetSection()) return;
    const Point position = ktGetVector(ktRotateDegrees(getObjBoundingRect().getCentre(), angle), getRotationCentre());
    GetPlacedObject().SetPosition(position.x, position.y, angle);
}

void uiDeviceRef::GenerateRotateCommand(double startAngle) {
    if (GetSection() || DoublesAreEqual(getAngle(), startAngle)) return;
    RunStatement(uiCall(GetPlacedObject(), "setposangle", getPosition().x, getPosition().y, getAngle()));
}

// Properties

void uiDeviceRef::OnEditProperties() {
    const wxWeakRef<UICObject> alive(this);
    KTString script = "";
    {
        const ktAppPlacedObject& reference = GetPlacedObject();
        ktAppPlacedObjectConcrete standIn;
        standIn.SetTypeName(reference.GetTypeName());
        standIn.SetNumArrayAxes(reference.GetNumArrayAxes());
        standIn.SetParent(reference.GetParent());
        standIn.CopyPlacementFrom(reference);

        ktCopyMap map;
        const auto copy = ktDowncast<ktAppPlacedObject>(standIn.Copy(map));
        ktAppPlacedObjectPropEditor sheet(GetCanvas(), uiGetDialogPosition(), *copy);
        script = ktRunSheet(sheet, reference, [&] {
            KTString differences = "";
            if (alive) ktWriteDiffScript(differences, reference.GetPath(), standIn, *copy, map, true);
            return differences;
        });
    }
    if (alive && !script.Empty()) RunStatement(script);
}
