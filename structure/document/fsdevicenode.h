#pragma once

#include "editor/nodes/kteditornode.h"

/// The project node of a structure.
class FsDeviceNode : public ktEditorNode {
    KT_DECLARE_CLASS(FsDeviceNode)
public:
    FsDeviceNode();

    /// Loads the grading profiles. One that fails is reported, and the structure opens without it.
    void Prepare() override;
};
