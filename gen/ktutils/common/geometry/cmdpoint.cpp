/*
 * Copies, compares and publishes points whose coordinates may be expressions. Assignment hands
 * CopyFrom the name space of the receiving point, not of the source, so a point needs its parent
 * before it is assigned to.
 */
#include "common/geometry/cmdpoint.h"

KT_IMPLEMENT_CLASS(CMDPoint, KTObject)

CMDPoint& CMDPoint::operator=(const CMDPoint& other) {
    KTObject::operator=(other);
    CopyFrom(GetNameSpace(), other);
    return *this;
}

void CMDPoint::CopyFrom(ktNameSpace* ns, const CMDPoint& other) {
    x.CopyFrom(ns, other.x);
    y.CopyFrom(ns, other.y);
}

bool CMDPoint::EqualsTo(const KTObject& other) const {
    const auto* point = dynamic_cast<const CMDPoint*>(&other);
    // An object of another class gives a null pointer here and compares as unequal.
    return point && x.ExpressionEquals(point->x) && y.ExpressionEquals(point->y);
}

void CMDPoint::OnPublish() {
    KTObject::OnPublish();
    PublishVar("x", x, "x coordinate in " + ktMicronsString);
    PublishVar("y", y, "y coordinate in " + ktMicronsString);
}

void CMDPointList::SetParent(KTObject* newParent) {
    // Kept in the list as well, because later inserts build their points with it.
    parent = newParent;
    for (CMDPoint& point : *this) point.SetParent(newParent);
}
