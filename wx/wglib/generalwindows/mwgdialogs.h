#pragma once

// The modal dialogs of a general guide. Each works on a copy, and answers true when OK has changed the original.

#include "common/text/ktstring.h"

class MWGHoleOverride;
class MWGShape;
class MWGuide;
class ktNameSpace;
class wxPoint;
class wxWindow;

/// "Rectangle", "Ellipse", "Polygon" or "Holey Fibre".
const char* GetShapeTypeName(const MWGShape& shape);

/// However it ends, the shape of its last row is then the selected one.
bool EditGeneralGuide(wxWindow* parent, MWGuide& guide, const KTString& materialFile);
/// The index counts from 1.
bool EditShape(wxWindow* parent, MWGuide& guide, int index);
bool EditSnapSpacings(wxWindow* parent, MWGuide& guide);
/// True after OK, changed or not.
bool EditHoleOverride(wxWindow* parent, const wxPoint& screenPosition, MWGHoleOverride& change, ktNameSpace* nameSpace);
