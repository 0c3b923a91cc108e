#include "editor/constraints/ktconstraints.h"

#include "common/commands/callchecks.h"
#include "common/geometry/vectors.h"
#include "common/records/recordline.h"
#include "editor/document/ktdevice.h"
#include "editor/objects/choice.h"
#include "editor/objects/ktcopymap.h"
#include "editor/placed/ktsection.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktConstraint, ktAppPlacedObject)
KT_IMPLEMENT_CLASS(ktLockConstraint, ktConstraint)
KT_IMPLEMENT_CLASS_NO_FACTORY(ktABConstraint, ktConstraint)
KT_IMPLEMENT_CLASS(ktCartesianConstraint, ktABConstraint)
KT_IMPLEMENT_CLASS(ktStackingConstraint, ktConstraint)

namespace {

constexpr const char* kNumberFormat = "%.16lg";

constexpr ktChoice kPoints{1, 9};

bool CheckPoint(int alignment) {
    return ktCheckArgument("alignment", alignment, {1, 9});
}
constexpr ktChoice kEdges{ktStackingConstraint::kFree, ktStackingConstraint::kHighEdge};

// The records name objects by their index.

struct LockRecord {
    int object, alignment;
    double z, x;
};
constexpr ktRecordLine kLock("object alignment lockz lockx", &LockRecord::object, &LockRecord::alignment,
                             Formatted(&LockRecord::z, kNumberFormat), Formatted(&LockRecord::x, kNumberFormat));

struct CartesianRecord {
    bool horizontal, vertical;
    int sub, subAlignment, dom, domAlignment;
    double h, v;
};
constexpr ktRecordLine kCartesian("horizontal vertical subobject subalignment domobject domalignment extenth extentv",
                                  &CartesianRecord::horizontal, &CartesianRecord::vertical, &CartesianRecord::sub,
                                  &CartesianRecord::subAlignment, &CartesianRecord::dom, &CartesianRecord::domAlignment,
                                  Formatted(&CartesianRecord::h, kNumberFormat),
                                  Formatted(&CartesianRecord::v, kNumberFormat));

struct StackRecord {
    bool horizontal;
    int alignment, numObjects;
};
constexpr ktRecordLine kStack("horizontal alignment numobjects", &StackRecord::horizontal, &StackRecord::alignment,
                              &StackRecord::numObjects);
constexpr ktRecordLine kStacked("object", std::identity());

/// A side or an end section reaches across the document wherever it is. Such a rectangle can be met, but neither moves
/// nor follows: the wish for it to move is one that never comes true.
ktConstraintWish WishBetweenRects(ktAppPlacedObject& object, ktAppPlacedObject& followed, bool alongZ, double miss) {
    const auto isFixed = [alongZ](const ktAppPlacedObject& each) {
        return each.IsKindOf(alongZ ? ktSideSection::getStaticClassInfo() : ktEndSection::getStaticClassInfo());
    };
    return {&object, isFixed(object) ? &object : isFixed(followed) ? nullptr : &followed, alongZ, miss};
}

}  // namespace

// ktConstraint

std::array<ktPlanPoint, 9> ktConstraint::GetAlignmentPoints(const ktAppPlacedObject& object) {
    const ktPlanRect r = object.GetOutlineRect();
    std::array<ktPlanPoint, 9> points;
    for (int i = 0; i < 9; ++i)
        points[i] = object.GetPlacement().ToAbs(
            {std::lerp(r.left, r.right, i % 3 / 2.0), std::lerp(r.top, r.bottom, i / 3 / 2.0)});
    return points;
}

ktAppPlacedObject* ktConstraint::GetConstrainedObject(int i) const {
    return i >= 1 && i <= GetNumObjects() ? objects_[i - 1] : nullptr;
}

void ktConstraint::SetObjects(std::vector<ktAppPlacedObject*> objects) {
    const ktChange change(*this);
    objects_ = std::move(objects);
    if (following_) FollowObjects();
}

void ktConstraint::FollowObjects() {
    following_ = true;
    GetEventNode().RemoveAllSources();
    for (ktAppPlacedObject* object : objects_)
        for (const int id : {KTEVT_WILL_CHANGE, KTEVT_CHANGED}) GetEventNode().ListenTo(object->GetEventNode(), id);
}

void ktConstraint::OnEvent(ktEvent& event, int) {
    // For its views only: the document hears of the change from the object itself.
    if (event.id == KTEVT_WILL_CHANGE || event.id == KTEVT_CHANGED) GetEventNode().RaiseEvent(event.id, this);
}

void ktConstraint::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppPlacedObject::CopyFrom(source, map);
    std::vector<ktAppPlacedObject*> objects = static_cast<const ktConstraint&>(source).objects_;
    for (ktAppPlacedObject*& object : objects) object = map.Map(object);
    SetObjects(std::move(objects));
}

ktPlanPoint ktConstraint::PointOf(int object, int alignment) const {
    const ktAppPlacedObject* held = GetConstrainedObject(object);
    return held ? GetAlignmentPoints(*held)[std::clamp(alignment, 1, 9) - 1] : ktPlanPoint();
}

int ktConstraint::IndexOf(int object) const {
    return GetDevice() ? GetDevice()->GetObjectIndex(GetConstrainedObject(object)) : -1;
}

bool ktConstraint::ReadObjects(const std::vector<int>& indices, const TextBlock& in) {
    std::vector<ktAppPlacedObject*> objects;
    for (const int index : indices) {
        ktAppPlacedObject* object = GetDevice() ? GetDevice()->GetObjectAt(index) : nullptr;
        if (!object || std::ranges::count(objects, object) > 0)
            return ktRefuseLine("Invalid object index: %d\n   in constraint parameters: %s", index, in.getLastLine());
        objects.push_back(object);
    }
    SetObjects(std::move(objects));
    return true;
}

// ktLockConstraint

void ktLockConstraint::SetAlignment(int alignment) {
    if (!ktIsAlignmentPoint(alignment)) return;
    const ktChange change(*this);
    alignment_ = alignment;
}

void ktLockConstraint::SetLockPoint(const ktPlanPoint& point) {
    const ktChange change(*this);
    lockPoint_ = point;
}

std::vector<ktConstraintWish> ktLockConstraint::GetWishes() const {
    const ktPlanPoint miss = ktGetVector(PointOf(1, alignment_), lockPoint_);
    return {{GetObject(), nullptr, true, miss.x}, {GetObject(), nullptr, false, miss.y}};
}

void ktLockConstraint::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktConstraint::CopyFrom(source, map);
    const auto& lock = static_cast<const ktLockConstraint&>(source);
    alignment_ = lock.alignment_;
    lockPoint_ = lock.lockPoint_;
}

bool ktLockConstraint::WriteContent(FBuff& out) {
    return kLock.Write(out, LockRecord{IndexOf(1), alignment_, lockPoint_.x, lockPoint_.y});
}

bool ktLockConstraint::ReadContent(TextBlock& in) {
    LockRecord record{};
    if (!kLock.Read(in, record, "constraint")) return false;
    SetAlignment(record.alignment);
    lockPoint_ = {record.z, record.x};
    return ReadObjects({record.object}, in);
}

void ktLockConstraint::OnPublish() {
    ktConstraint::OnPublish();
    ktPublishChoice(*this, "alignment", alignment_, kPoints,
                    "the locked point of the object, 1 (top left) to 9 (bottom right)");
    PublishVar("lockz", lockPoint_.x, "z of the point that it is locked to");
    PublishVar("lockx", lockPoint_.y, "x of the point that it is locked to");
    PublishEdit(
        "setalignment",
        [this](int alignment) {
            if (!CheckPoint(alignment)) return;
            SetAlignment(alignment);
            UpdateLockPoint();
        },
        "( alignment ): lock another point of the object where it is");
}

// ktABConstraint

void ktABConstraint::SetSubAlignment(int alignment) {
    if (!ktIsAlignmentPoint(alignment)) return;
    const ktChange change(*this);
    subAlignment_ = alignment;
}

void ktABConstraint::SetDomAlignment(int alignment) {
    if (!ktIsAlignmentPoint(alignment)) return;
    const ktChange change(*this);
    domAlignment_ = alignment;
}

void ktABConstraint::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktConstraint::CopyFrom(source, map);
    const auto& other = static_cast<const ktABConstraint&>(source);
    subAlignment_ = other.subAlignment_;
    domAlignment_ = other.domAlignment_;
}

// ktCartesianConstraint

void ktCartesianConstraint::SetExtentH(double extent) {
    const ktChange change(*this);
    extents_.x = extent;
}

void ktCartesianConstraint::SetExtentV(double extent) {
    const ktChange change(*this);
    extents_.y = extent;
}

void ktCartesianConstraint::UpdateExtents() {
    const ktChange change(*this);
    extents_ = ktGetVector(GetDomPoint(), GetSubPoint());
}

std::vector<ktConstraintWish> ktCartesianConstraint::GetWishes() const {
    const ktPlanPoint miss = ktGetVector(GetSubPoint(), ktGetPointAlong(GetDomPoint(), extents_, 1));
    std::vector<ktConstraintWish> wishes;
    if (horizontal_) wishes.push_back({GetSubmissiveObject(), GetDominantObject(), true, miss.x});
    if (vertical_) wishes.push_back({GetSubmissiveObject(), GetDominantObject(), false, miss.y});
    return wishes;
}

void ktCartesianConstraint::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktABConstraint::CopyFrom(source, map);
    const auto& other = static_cast<const ktCartesianConstraint&>(source);
    horizontal_ = other.horizontal_;
    vertical_ = other.vertical_;
    extents_ = other.extents_;
}

bool ktCartesianConstraint::WriteContent(FBuff& out) {
    return kCartesian.Write(out, CartesianRecord{horizontal_, vertical_, IndexOf(1), subAlignment_, IndexOf(2),
                                                 domAlignment_, extents_.x, extents_.y});
}

bool ktCartesianConstraint::ReadContent(TextBlock& in) {
    CartesianRecord record{};
    if (!kCartesian.Read(in, record, "constraint")) return false;
    horizontal_ = record.horizontal;
    vertical_ = record.vertical;
    SetSubAlignment(record.subAlignment);
    SetDomAlignment(record.domAlignment);
    extents_ = {record.h, record.v};
    return ReadObjects({record.sub, record.dom}, in);
}

void ktCartesianConstraint::OnPublish() {
    ktABConstraint::OnPublish();
    ktPublishChoice(*this, "subalignment", subAlignment_, kPoints,
                    "the point of the submissive object, 1 (top left) to 9 (bottom right)");
    ktPublishChoice(*this, "domalignment", domAlignment_, kPoints,
                    "the point of the dominant object, 1 (top left) to 9 (bottom right)");
    PublishVar("extenth", extents_.x, "distance in z from the dominant to the submissive point");
    PublishVar("extentv", extents_.y, "distance in x from the dominant to the submissive point");
    PublishEdit(
        "setsubalignment",
        [this](int alignment) {
            if (!CheckPoint(alignment)) return;
            SetSubAlignment(alignment);
            UpdateExtents();
        },
        "( alignment ): take another point of the submissive object, without moving it");
    PublishEdit(
        "setdomalignment",
        [this](int alignment) {
            if (!CheckPoint(alignment)) return;
            SetDomAlignment(alignment);
            UpdateExtents();
        },
        "( alignment ): take another point of the dominant object, without moving anything");
}

// ktStackingConstraint

void ktStackingConstraint::SetAlignment(int alignment) {
    if (!IsAlignment(alignment)) return;
    const ktChange change(*this);
    alignment_ = alignment;
}

std::vector<ktConstraintWish> ktStackingConstraint::GetWishes() const {
    const auto sharedEdge = [this](const ktPlanRect& r) {
        const double share = (alignment_ - kLowEdge) / 2.0;
        return horizontal_ ? std::lerp(r.bottom, r.top, share) : std::lerp(r.left, r.right, share);
    };
    std::vector<ktPlanRect> rects;
    for (const ktAppPlacedObject* object : GetObjects()) rects.push_back(object->GetPlacedBoundingRect());

    std::vector<ktConstraintWish> wishes;
    for (std::size_t i = 1; i < rects.size(); ++i) {
        const ktPlanRect &own = rects[i], &before = rects[i - 1];
        const double along = horizontal_ ? before.right - own.left : before.top - own.bottom;
        wishes.push_back(WishBetweenRects(*GetObjects()[i], *GetObjects()[i - 1], horizontal_, along));
        if (alignment_ != kFree)
            wishes.push_back(WishBetweenRects(*GetObjects()[i], *GetObjects()[0], !horizontal_,
                                              sharedEdge(rects[0]) - sharedEdge(own)));
    }
    return wishes;
}

void ktStackingConstraint::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktConstraint::CopyFrom(source, map);
    const auto& other = static_cast<const ktStackingConstraint&>(source);
    horizontal_ = other.horizontal_;
    alignment_ = other.alignment_;
}

bool ktStackingConstraint::WriteContent(FBuff& out) {
    kStack.Write(out, StackRecord{horizontal_, alignment_, GetNumObjects()});
    for (int i = 1; i <= GetNumObjects(); ++i) kStacked.Write(out, IndexOf(i));
    return true;
}

bool ktStackingConstraint::ReadContent(TextBlock& in) {
    StackRecord record{};
    if (!kStack.Read(in, record, "constraint")) return false;
    horizontal_ = record.horizontal;
    SetAlignment(record.alignment);
    std::vector<int> indices;
    while (std::ssize(indices) < record.numObjects)
        if (!kStacked.Read(in, indices.emplace_back(), "constraint")) return false;
    return ReadObjects(indices, in);
}

void ktStackingConstraint::OnPublish() {
    ktConstraint::OnPublish();
    ktPublishChoice(*this, "alignment", alignment_, kEdges, "1=none, 2=bottom or left, 3=centre, 4=top or right");
    const auto setAlignment = [this](int alignment) {
        if (ktCheckArgument("alignment", alignment, {kFree, kHighEdge})) SetAlignment(alignment);
    };
    PublishCommand("setalignment", setAlignment, "( alignment ): set the edge that the objects share");
}
