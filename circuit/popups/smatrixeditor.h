#pragma once

#include <wx/frame.h>
#include <wx/weakref.h>

#include "circuit/popups/vqpopeditor.h"

class VqElement;
class ktPropertyEditor;

/// Opens a scattering matrix of a join, or the spectrum of a FIR section, as text. The sheet stays usable meanwhile.
class VqSMatEditor : public VqPopEditor<VqElement> {
public:
    /// The last is for the elements that have but one.
    enum Matrix { kTE, kTM, kOnly };

    VqSMatEditor(ktPropertyEditor* sheet, Matrix matrix, const char* title);

    /// Always true: the element may change at any time from now on.
    bool Execute(bool readOnly) override;

private:
    ktPropertyEditor& sheet_;
    Matrix matrix_;
    wxWeakRef<wxFrame> frame_;
};
