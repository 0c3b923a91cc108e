#pragma once

#include "circuit/sheets/sheetbases.h"

class VqContact;

/// For a contact of a copied section. It also edits the wires that sit on that contact, so these must be copies too.
class VqContactPropEditor : public VqObjectPropEditor {
public:
    VqContactPropEditor(wxWindow* parent, const wxPoint& position, VqContact& contact);

private:
    void AddOutline(VqContact& contact);
    /// Gives the rows of the terminator, which only a travelling-wave electrode has.
    ktRowRules::Rows AddConnections(VqContact& contact);
    void AddElectrodeModel(VqContact& contact, ktRowRules::Rows terminator);
    void AddInstruments(VqContact& contact);
};
