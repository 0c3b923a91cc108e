#include "structure/document/fsdevicenode.h"

#include "structure/document/fsdevice.h"

KT_IMPLEMENT_CLASS(FsDeviceNode, ktEditorNode)

FsDeviceNode::FsDeviceNode() {
    SetDevice(std::make_unique<FsDevice>());
}

void FsDeviceNode::Prepare() {
    {
        const ErrorSetAside pendingError;
        GetDevice()->PrepareForUse();
        if (error) error.display();
    }
    ktEditorNode::Prepare();
}
