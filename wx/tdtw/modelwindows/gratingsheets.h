#pragma once

// The modal sheets of a grating set. Both change it directly, and answer whether they did.

class GratingDef;
class GratingSet;
class wxWindow;

bool EditGratingSet(wxWindow& frame, GratingSet& set);
bool EditGratingProfile(wxWindow& frame, GratingDef& profile);
