#pragma once

#include "circuit/blocks/vqbbvariable.h"
#include "ui/nodes/variablenamedialog.h"

class wxChoice;

/// Asks for the name of a variable of a building block, and for its type when the initial name is empty.
class VqBBVariableNameDialog : public ktVariableNameDialog {
public:
    VqBBVariableNameDialog(const ktNameSpace* nameSpace, wxWindow* parent, const wxString& title,
                           const wxString& initialName, const wxPoint& position = wxDefaultPosition);

    /// Only of a dialog that asks for it.
    VqBBVariableBase::Type GetVariableType() const;

private:
    wxChoice* type_ = nullptr;
};
