#pragma once

// The signal is replaced only when its dialog ends with OK.

#include "circuit/popups/vqpopeditor.h"

class OptoSignal;
class TDsignal;

class VqOptoSigPropEditor : public VqPopEditor<OptoSignal> {
public:
    using VqPopEditor::VqPopEditor;
    bool Execute(bool readOnly) override;
};

class VqElecSigPropEditor : public VqPopEditor<TDsignal> {
public:
    using VqPopEditor::VqPopEditor;
    bool Execute(bool readOnly) override;
};
