#include "editor/constraintwindows/constraintdialogs.h"

#include <wx/listbox.h>
#include <wx/msgdlg.h>
#include <wx/sizer.h>

#include "editor/constraints/ktconstraintmanager.h"
#include "editor/constraints/ktconstraints.h"
#include "editor/constraintwindows/constraintpanels.h"
#include "editor/document/ktdevice.h"
#include "editor/history/ktcommandmanager.h"
#include "editor/history/trial.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr int kRemoveButtonId = 202;
constexpr int kListId = 204;

ktConstraintEditPanelBase* ShowPanelIn(wxWindow& area, ktConstraint& constraint) {
    ktConstraintEditPanelBase* panel = CreateConstraintEditPanel(constraint, &area);
    if (!area.GetSizer()) area.SetSizer(new wxBoxSizer(wxVERTICAL));
    area.GetSizer()->Add(panel, wxSizerFlags().Expand());
    area.Layout();
    return panel;
}

/// Room for the largest kind, so that the dialog keeps its size.
wxSize GetLargestPanelSize(wxWindow& area) {
    ktCartesianConstraint dual;
    const std::unique_ptr<wxWindow> sample(CreateConstraintEditPanel(dual, &area));
    return sample->GetMinSize();
}

/// "Cartesian( 3, 1 )"
KTString Describe(const ktConstraint& constraint, const ktDevice& document) {
    KTString numbers = "";
    for (const ktAppPlacedObject* object : constraint.GetObjects())
        numbers += ktFormat(numbers.Empty() ? "%d" : ", %d", document.GetObjectIndex(object));
    return constraint.GetTypeName() + ("( " + numbers + " )");
}

}  // namespace

bool ktIsRefusedBySolver(ktDevice& document, ktCommandManager* commands, const KTString& statement) {
    ktWeakEventSource stillThere;
    stillThere.reset(&document.GetEventNode());
    bool refused = false;
    document.GetConstraintManager().AddFailureFlag(&refused);
    if (commands) commands->Execute(statement);
    if (refused) error.reset();  // the caller tells the user in its own words
    error.display();
    if (stillThere.get()) document.GetConstraintManager().RemoveFailureFlag(&refused);
    return refused;
}

void ktRunConstraintChange(ktDevice& document, ktCommandManager* commands, const KTString& script, wxWindow* parent) {
    if (!script.Empty() && ktIsRefusedBySolver(document, commands, script))
        wxMessageBox("Your changes could not be made because they\nwere inconsistent with other constraints.",
                     "Constraint Properties", wxOK | wxICON_EXCLAMATION, parent);
}

// ktConstraintDialogBase

KTString ktConstraintDialogBase::RunFor(const ktAppObject& object, const std::function<KTString()>& makeScript) {
    KTString script = "";
    isAccepted_ = [&] {
        script = makeScript();
        if (!script.Empty()) ktWouldRun(object, script);
        return error.display() == kErrorNone;
    };
    return DoExecute() == kDialogOk ? script : "";
}

void ktConstraintDialogBase::CloseWindow(int code) {
    if (code == kDialogOk) {
        if (!CheckEntries()) return;
        GetData();
        if (isAccepted_ && !isAccepted_()) return;
    }
    DDialog::CloseWindow(code);
}

// ktConstraintDialog

ktConstraintDialog::ktConstraintDialog(wxWindow* parent, const wxPoint& position, ktConstraint& constraint)
    : ktConstraintDialogBase(parent, "IDD_CONSTRAINT"), panel_(ShowPanelIn(*FindChild("IDC_PANELAREA"), constraint)) {
    GetSizer()->SetSizeHints(this);
    ktPlaceDialog(*this, position);
}

bool ktConstraintDialog::CheckEntries() {
    return panel_->CheckEntries() && DDialog::CheckEntries();
}

void ktConstraintDialog::GetData() {
    panel_->ApplyToConstraint();
}

// ktMultiConstraintDialog

ktMultiConstraintDialog::ktMultiConstraintDialog(wxWindow* parent, const wxPoint& position, ktDevice& document,
                                                 const ktAppPlacedObject* object)
    : ktConstraintDialogBase(parent, "IDD_OBJECTCONSTRAINTS"),
      document_(document),
      list_(static_cast<wxListBox*>(FindChild(kListId))),
      panelArea_(FindChild("IDC_PANELAREA")) {
    if (object)
        constraints_ = document.GetConstraintManager().CollectConstraints(*object);
    else
        for (const auto& constraint : document.GetConstraints()) constraints_.push_back(constraint.get());
    for (const ktConstraint* constraint : constraints_) list_->Append(ToWx(Describe(*constraint, document)));
    if (!constraints_.empty()) list_->SetSelection(0);

    list_->Bind(wxEVT_LISTBOX, [this](wxCommandEvent& event) {
        const bool leaves = CheckEntries();
        list_->SetSelection(leaves ? event.GetInt() : shownRow_);
        if (leaves) ShowSelected();
    });
    FindChild(kRemoveButtonId)->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { RemoveSelected(); });
    panelArea_->SetMinSize(GetLargestPanelSize(*panelArea_));
    ShowSelected();
    GetSizer()->SetSizeHints(this);
    list_->SetFocus();
    ktPlaceDialog(*this, position);
}

bool ktMultiConstraintDialog::CheckEntries() {
    return (!panel_ || panel_->CheckEntries()) && DDialog::CheckEntries();
}

void ktMultiConstraintDialog::GetData() {
    if (panel_) panel_->ApplyToConstraint();
}

void ktMultiConstraintDialog::ShowSelected() {
    GetData();
    delete std::exchange(panel_, nullptr);
    shownRow_ = list_->GetSelection();
    if (shownRow_ != wxNOT_FOUND) panel_ = ShowPanelIn(*panelArea_, *constraints_.at(shownRow_));
    FindChild(kRemoveButtonId)->Enable(shownRow_ != wxNOT_FOUND);
}

void ktMultiConstraintDialog::RemoveSelected() {
    const int row = list_->GetSelection();
    if (row == wxNOT_FOUND) return;
    delete std::exchange(panel_, nullptr);
    document_.RemoveConstraint(ktIndexIn(document_.GetConstraints(), constraints_.at(row)));
    constraints_.erase(constraints_.begin() + row);
    list_->Delete(row);
    if (!constraints_.empty()) list_->SetSelection(std::min<int>(row, constraints_.size() - 1));
    ShowSelected();
}
