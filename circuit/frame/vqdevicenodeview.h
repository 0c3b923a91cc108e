#pragma once

#include "editor/nodes/kteditornodeview.h"

/// Opens the editor window of a circuit.
class VqDeviceNodeView : public ktEditorNodeView {
    KT_DECLARE_CLASS(VqDeviceNodeView)
protected:
    ktEditorFrame* NewEditorFrame(wxWindow* parent) override;
};

/// Opens the editor window of a building block's circuit, in its library.
class VqBBDeviceNodeView : public VqDeviceNodeView {
    KT_DECLARE_CLASS(VqBBDeviceNodeView)
protected:
    ktEditorFrame* NewEditorFrame(wxWindow* parent) override;
};
