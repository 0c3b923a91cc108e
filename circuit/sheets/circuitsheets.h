#pragma once

#include "editor/sheets/ktdevicesheet.h"

class VqDevice;
class VqDeviceLabel;

/// The extents of a circuit's drawing. It is given the circuit itself, and answers with statements: see its base.
class VqDevicePropEditor : public ktDevicePropEditorBase {
public:
    VqDevicePropEditor(wxWindow* parent, const wxPoint& position, VqDevice& circuit);
};

/// Edits a label in a copy of the circuit's list of labels.
class VqDeviceLabelPropEditor : public ktPropertyEditor {
public:
    VqDeviceLabelPropEditor(wxWindow* parent, const wxPoint& position, VqDeviceLabel& label);

    void GetData() override;

private:
    VqDeviceLabel& label_;
    KTString text_;
    int side_;
};
