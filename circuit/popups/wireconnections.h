#pragma once

#include "circuit/popups/vqpopeditor.h"

class VqContact;

/// Lists the wires on a contact, and edits where each joins it and its resistance.
class VqContactWireConPropEditor : public VqPopEditor<VqContact> {
public:
    using VqPopEditor::VqPopEditor;
    bool Execute(bool readOnly) override;
};
