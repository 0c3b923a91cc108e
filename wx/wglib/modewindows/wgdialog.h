#pragma once

#include "ui/dialogs/ddialog.h"

/// A dialog whose fields take expressions in a name space, which may be null.
class WGDialog : public DDialog {
public:
    WGDialog(wxWindow* parent, const char* name, ktNameSpace* nameSpace) : DDialog(parent, name) {
        SetNameSpace(nameSpace);
    }
};
