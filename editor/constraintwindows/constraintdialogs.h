#pragma once

// Both dialogs write into the constraints that they are given: hand them copies, and run the differences afterwards.

#include <vector>

#include "ui/dialogs/ddialog.h"

class ktAppPlacedObject;
class ktCommandManager;
class ktConstraint;
class ktConstraintEditPanelBase;
class ktDevice;
class wxListBox;

/// Runs the statement, and answers whether the document's constraints have taken its change back.
bool ktIsRefusedBySolver(ktDevice& document, ktCommandManager* commands, const KTString& statement);
/// Runs the script unless it is empty, and tells the user when its change was taken back.
void ktRunConstraintChange(ktDevice& document, ktCommandManager* commands, const KTString& script, wxWindow* parent);

/// The settings of one constraint.
class ktConstraintDialog : public DDialog {
public:
    ktConstraintDialog(wxWindow* parent, const wxPoint& position, ktConstraint& constraint);

    void GetData() override;

private:
    ktConstraintEditPanelBase* panel_;
};

/// Lists the constraints that hold an object, to change or to remove them.
class ktMultiConstraintDialog : public DDialog {
public:
    /// Without an object it lists all of the document.
    ktMultiConstraintDialog(wxWindow* parent, const wxPoint& position, ktDevice& document,
                            const ktAppPlacedObject* object);

    void GetData() override;

private:
    void ShowSelected();
    void RemoveSelected();

    ktDevice& document_;
    std::vector<ktConstraint*> constraints_;  ///< one for each row
    wxListBox* list_;
    wxWindow* panelArea_;
    ktConstraintEditPanelBase* panel_ = nullptr;
};
