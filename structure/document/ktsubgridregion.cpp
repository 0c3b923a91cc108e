#include "structure/document/ktsubgridregion.h"

#include "common/commands/statement.h"
#include "common/geometry/rectangles.h"
#include "common/records/recordline.h"
#include "editor/layers/ktmasklayer.h"
#include "editor/objects/diffscript.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktSubGridRegion, ktAppObject)
KT_IMPLEMENT_CLASS(ktShapeSubGridRegion, ktSubGridRegion)

namespace {

constexpr ktRecordLine kValues("", &ktSubGridRegion::factor, &ktSubGridRegion::z, &ktSubGridRegion::x,
                               &ktSubGridRegion::y);

KTString NamesOfValues(const ktSubGridRegion& region) {
    return ktFormat("factor %s %s", region.HasBorderZX() ? "borderz borderx" : "sizez sizex",
                    region.HasBorderY() ? "bordery" : "sizey");
}

/// From 1; 0 without a region.
int IndexOfRegion(const ktAppObject& object) {
    for (int i = 1; i <= object.GetNumChildren(); ++i)
        if (dynamic_cast<ktShapeSubGridRegion*>(object.GetChild(i))) return i;
    return 0;
}

}  // namespace

// ktSubGridRegion

bool ktSubGridRegion::IsExpressionFree() const {
    return kValues.IsExpressionFree(*this);
}

void ktSubGridRegion::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppObject::CopyFrom(source, map);
    CopyLines(*this, source, kValues);
}

bool ktSubGridRegion::WriteContent(FBuff& out) {
    return kValues.WithComment(NamesOfValues(*this)).Write(out, *this);
}

bool ktSubGridRegion::ReadContent(TextBlock& in) {
    return kValues.WithComment(NamesOfValues(*this)).Read(in, *this, "shape");
}

// ktShapeSubGridRegion

void ktShapeSubGridRegion::GetRegionRect(ktPlanRect& rect) const {
    rect = {};
    if (!GetPlacedObject()) return;
    rect = GetPlacedObject()->GetPlacedBoundingRect();
    ktGrowRect(rect, z, x);
}

void ktShapeSubGridRegion::GetRegionBox(ktPlanRect& rect, double& ymin, double& ymax) const {
    GetRegionRect(rect);
    ymin = ymax = 0;
    const ktAppPlacedObject* shape = GetPlacedObject();
    if (!shape) return;
    if (shape->Is3D() && shape->GetYRange(ymin, ymax)) {
        ymin += shape->GetPositionY();
        ymax += shape->GetPositionY();
    } else if (const auto* mask = dynamic_cast<const ktMaskLayer*>(shape->GetObjectLayer())) {
        ymin = mask->GetBottomY();
        ymax = mask->GetTopY();
    }
    ymin -= y;
    ymax += y;
}

KTString ktShapeSubGridRegion::GetDiffScript(ktAppObject& edited, const ktCopyMap& map) {
    const auto& wanted = static_cast<const ktShapeSubGridRegion&>(edited);
    const KTString script = ktSubGridRegion::GetDiffScript(edited, map);
    if (!GetPlacedObject() || kValues.AreEqual(*this, wanted)) return script;
    return script + ktScriptLine(Call(GetPlacedObject()->GetPath(), "setsubgridregion", wanted.factor, wanted.z,
                                      wanted.x, wanted.y));
}

// The region of a shape

ktShapeSubGridRegion* FindShapeSubGridRegion(const ktAppObject& object) {
    return static_cast<ktShapeSubGridRegion*>(object.GetChild(IndexOfRegion(object)));
}

void SetShapeSubGridRegion(ktAppPlacedObject& shape, const KTString& factor, const KTString& borderZ,
                           const KTString& borderX, const KTString& borderY) {
    auto wanted = std::make_unique<ktShapeSubGridRegion>();
    const auto take = [&](auto& parameter, const KTString& text, const char* name) {
        parameter.SetValueOrExpression(shape.GetNameSpace(), text);
        return parameter.CheckEvaluates(name, wanted->GetTypeName());
    };
    if (!take(wanted->factor, factor, "factor") || !take(wanted->z, borderZ, "borderz") ||
        !take(wanted->x, borderX, "borderx") || !take(wanted->y, borderY, "bordery"))
        return;
    if (wanted->factor.GetValue() < 1) {
        error.set("The sub-gridding factor must be at least 1\n");
    } else if (ktShapeSubGridRegion* region = FindShapeSubGridRegion(shape)) {
        const ktChange change(*region);
        CopyLines(*region, *wanted, kValues);
    } else {
        shape.AddChild(std::move(wanted));
    }
}

void RemoveShapeSubGridRegion(ktAppPlacedObject& shape) {
    shape.RemoveChildAt(IndexOfRegion(shape));
}
