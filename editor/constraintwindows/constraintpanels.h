#pragma once

#include "ui/dialogs/ddialog.h"

class ktConstraint;

/// Shows the settings of one constraint. A text that is no number leaves its value as it is.
class ktConstraintEditPanelBase : public DPanel {
public:
    /// Writes what the controls show into the constraint.
    void ApplyToConstraint();

protected:
    using DPanel::DPanel;

    void ConnectAlignmentPoint(int& index, const char* choice);
    /// The bound variables are up to date.
    virtual void Store() = 0;
};

/// The panel of the constraint's kind, as a child of the parent. It writes into the constraint: hand it a copy.
ktConstraintEditPanelBase* CreateConstraintEditPanel(ktConstraint& constraint, wxWindow* parent);
