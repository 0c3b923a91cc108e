#pragma once

// Sections and waveguide layers name nodes by a path, which is tried from a start node and then from each of its
// ancestors. All give null when nothing of the right kind is found, or when the start is null.

#include "common/text/ktstring.h"

class RWGuide;
class WGuide;
class ktClassInfo;
class ktProjectNode;

ktProjectNode* FindNodeObjectOfKind(const ktProjectNode* start, TextView path, const ktClassInfo* kind);
WGuide* FindWGuideObject(const ktProjectNode* start, TextView path);
RWGuide* FindRWGuideObject(const ktProjectNode* start, TextView path);
