/*
 * Fills the property sheets of the three kinds of section: each constructor passes the section to
 * its base and adds one length in microns, taken straight from a field of that section.
 */
#include "editor/sections/sectionsheets.h"

#include "editor/placed/ktsection.h"

ktSideSectionPropEditor::ktSideSectionPropEditor(wxWindow* parent, const wxPoint& position, ktSideSection& section)
    : ktAppObjectPropEditor(parent, position, section) {
    AddParameter("PositionX", OfThis("x-position"), section.placement_.x, ktMicronsString);
}

ktEndSectionPropEditor::ktEndSectionPropEditor(wxWindow* parent, const wxPoint& position, ktEndSection& section)
    : ktAppObjectPropEditor(parent, position, section) {
    AddParameter("PositionZ", OfThis("z-position"), section.placement_.z, ktMicronsString);
}

ktGenericSectionPropEditor::ktGenericSectionPropEditor(wxWindow* parent, const wxPoint& position,
                                                       ktGenericSection& section)
    : ktAppPlacedObjectPropEditor(parent, position, section) {
    // Position and angle are no concern of this constructor; it adds what a generic section has
    // beyond its placement.
    AddParameter("SectionWidth", "width of the section", section.sectionWidth_, ktMicronsString);
}
