#pragma once

// The property sheets of sections. Each edits the section that it is given: hand it a copy.

#include "editor/sheets/ktobjectsheets.h"

class ktEndSection;
class ktGenericSection;
class ktSideSection;

class ktSideSectionPropEditor : public ktAppObjectPropEditor {
public:
    ktSideSectionPropEditor(wxWindow* parent, const wxPoint& position, ktSideSection& section);
};

class ktEndSectionPropEditor : public ktAppObjectPropEditor {
public:
    ktEndSectionPropEditor(wxWindow* parent, const wxPoint& position, ktEndSection& section);
};

class ktGenericSectionPropEditor : public ktAppPlacedObjectPropEditor {
public:
    ktGenericSectionPropEditor(wxWindow* parent, const wxPoint& position, ktGenericSection& section);
};
