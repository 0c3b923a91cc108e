#pragma once

#include "editor/nodes/kteditornodeview.h"

/// Opens the editor window of a structure document.
class FsDeviceNodeView : public ktEditorNodeView {
    KT_DECLARE_CLASS(FsDeviceNodeView)
protected:
    ktEditorFrame* NewEditorFrame(wxWindow* parent) override;
};
