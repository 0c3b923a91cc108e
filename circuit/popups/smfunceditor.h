#pragma once

#include "circuit/popups/vqpopeditor.h"

class SMFuncData;

/// Loads, edits and plots a table of a simple modulator. The table changes only when its dialog ends with OK.
class SMFuncEditor : public VqPopEditor<SMFuncData> {
public:
    using VqPopEditor::VqPopEditor;
    bool Execute(bool readOnly) override;
};
