#pragma once

// Both dialogs write into the constraints that they are given: hand them copies, and run the differences afterwards.

#include <functional>
#include <vector>

#include "ui/dialogs/ddialog.h"

class ktAppObject;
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

class ktConstraintDialogBase : public DDialog {
public:
    using DDialog::DDialog;

    /// Runs the dialog, and answers the statements that carry out what was entered; empty after Cancel. It stays open
    /// while they would fail.
    KTString RunFor(const ktAppObject& object, const std::function<KTString()>& makeScript);

    void CloseWindow(int code) override;

private:
    std::function<bool()> isAccepted_;
};

/// The settings of one constraint.
class ktConstraintDialog : public ktConstraintDialogBase {
public:
    ktConstraintDialog(wxWindow* parent, const wxPoint& position, ktConstraint& constraint);

    bool CheckEntries() override;
    void GetData() override;

private:
    ktConstraintEditPanelBase* panel_;
};

/// Lists the constraints that hold an object, to change or to remove them.
class ktMultiConstraintDialog : public ktConstraintDialogBase {
public:
    /// Without an object it lists all of the document.
    ktMultiConstraintDialog(wxWindow* parent, const wxPoint& position, ktDevice& document,
                            const ktAppPlacedObject* object);

    bool CheckEntries() override;
    void GetData() override;

private:
    void ShowSelected();
    void RemoveSelected();

    ktDevice& document_;
    std::vector<ktConstraint*> constraints_;  ///< one for each row
    wxListBox* list_;
    wxWindow* panelArea_;
    ktConstraintEditPanelBase* panel_ = nullptr;
    int shownRow_ = wxNOT_FOUND;
};
