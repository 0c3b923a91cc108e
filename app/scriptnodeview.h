#pragma once

#include "ui/mainwindow/ktnodeview.h"

/// Opens the window of a script node.
class VqScriptNodeView : public ktNodeView {
    KT_DECLARE_CLASS(VqScriptNodeView)
public:
    bool IsDisplayed() override { return getFrame() != nullptr; }
    bool Display() override;
    bool Undisplay() override;
};
