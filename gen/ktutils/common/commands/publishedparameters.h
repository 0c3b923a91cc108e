#pragma once

#include <functional>

#include "common/text/ktstring.h"

class KTObject;

/// An int, float, double or complex parameter, as VisitValue takes it. Valid only while it is visited.
struct ktPublishedParameter {
    TextView name;
    void* value;
    int type;
    const void* publisherData;
};

/// Shows the visitor each parameter among the members of the object, until it answers false; then so does this. It
/// makes no list, and so is much faster than KTObject::getChildList.
bool ktVisitParameters(KTObject& object, const std::function<bool(const ktPublishedParameter&)>& visit);
/// True while the object publishes for such a visit, which needs no functions.
bool ktIsVisitingParameters(const KTObject& object);
