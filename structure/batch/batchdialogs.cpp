#include "structure/batch/batchdialogs.h"

#include <wx/listctrl.h>
#include <wx/msgdlg.h>
#include <wx/settings.h>
#include <wx/sizer.h>
#include <wx/statbox.h>
#include <wx/textctrl.h>
#include <wx/weakref.h>

#include "common/process/ktrun.h"
#include "editor/nodes/kteditornode.h"
#include "ui/mainwindow/useractions.h"
#include "ui/projects/nodeclipboard.h"
#include "ui/toolkit/stopbutton.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr char kAdd[] = "IDC_ADDJOB";
constexpr char kRemove[] = "IDC_REMOVEJOB";
constexpr char kMoveUp[] = "IDC_MOVEJOBUP";
constexpr char kMoveDown[] = "IDC_MOVEJOBDOWN";
constexpr char kRun[] = "IDC_RUNJOBS";
constexpr char kDescription[] = "IDC_DESCRIPTION";

constexpr int kNameColumn = 1;
/// Each with a text as wide as its usual content.
constexpr std::pair<const char*, const char*> kColumns[] = {
    {"State", "State"}, {"Device", "Device"}, {"Start", "00:00:00"}, {"End", "00:00:00"}, {"Duration", "00 m 00 s"}};

/// Pure red is hard to read on a dark ground.
wxColour FailureColour() {
    return ktIsDarkTheme() ? ktMixColours(*wxRED, *wxWHITE, 0.4) : *wxRED;
}

void ShowText(wxWindow& control, const KTString& text, bool editable) {
    auto& field = dynamic_cast<wxTextCtrl&>(control);
    ktInsetText(field);
    field.ChangeValue(ToWx(text));
    field.SetEditable(editable);
    if (!editable) field.SetBackgroundColour(ktReadOnlyFieldColour());
}

}  // namespace

// The list of jobs

void KtBatchManagerDialog::Open(wxWindow& parent, KtBatchManager& manager) {
    for (wxWindow* child : parent.GetChildren())
        if (dynamic_cast<KtBatchManagerDialog*>(child) && child->IsShown()) return child->Raise();
    (new KtBatchManagerDialog(&parent, manager))->Show();
}

KtBatchManagerDialog::KtBatchManagerDialog(wxWindow* parent, KtBatchManager& manager)
    : DDialog(parent, "IDD_BATCHMANAGER"), manager_(manager), list_(dynamic_cast<wxListCtrl&>(*FindChild("IDC_JOBS"))) {
    for (const auto& [title, sample] : kColumns) list_.AppendColumn(title);
    list_.Bind(wxEVT_LIST_ITEM_ACTIVATED, &KtBatchManagerDialog::OnJobActivated, this);
    list_.Bind(wxEVT_SIZE, [this](wxSizeEvent& event) {
        FitColumns();
        event.Skip();
    });
    for (const char* button : {kAdd, kRemove, kMoveUp, kMoveDown})
        FindChild(button)->Bind(wxEVT_UPDATE_UI,
                                [this](wxUpdateUIEvent& event) { event.Enable(!manager_.IsRunning()); });
    FindChild(kRun)->Bind(wxEVT_UPDATE_UI, &KtBatchManagerDialog::OnUpdateRunButton, this);
    manager_.AddObserver(*this);
    SetupWindow();
    RefreshList();
}

KtBatchManagerDialog::~KtBatchManagerDialog() {
    manager_.RemoveObserver(*this);
}

void KtBatchManagerDialog::RefreshList() {
    list_.DeleteAllItems();
    for (const auto& job : manager_.GetJobs()) {
        const long row = list_.InsertItem(list_.GetItemCount(), wxString(job->GetStateLetter()));
        for (int column = 0; const KTString& text : {job->name, job->startText, job->endText, job->durationText})
            list_.SetItem(row, ++column, ToWx(text));
        if (job->HasFailed()) list_.SetItemTextColour(row, FailureColour());
    }
    FitColumns();
}

// The names get what the other columns leave.
void KtBatchManagerDialog::FitColumns() {
    int rest = list_.GetClientSize().x - wxSystemSettings::GetMetric(wxSYS_VSCROLL_X, this);
    int widths[std::size(kColumns)];
    for (int column = 0; column < std::ssize(widths); ++column) {
        int& width = widths[column] = list_.GetTextExtent(kColumns[column].second).x;
        for (int row = 0; row < list_.GetItemCount(); ++row)
            width = std::max(width, list_.GetTextExtent(list_.GetItemText(row, column)).x);
        rest -= width += 3 * list_.GetCharWidth();
    }
    widths[kNameColumn] += std::max(rest, 0);
    for (int column = 0; column < std::ssize(widths); ++column) list_.SetColumnWidth(column, widths[column]);
}

int KtBatchManagerDialog::GetSelectedRow() const {
    return static_cast<int>(list_.GetNextItem(-1, wxLIST_NEXT_ALL, wxLIST_STATE_SELECTED));
}

void KtBatchManagerDialog::SelectJob(int row) {
    constexpr long kStates = wxLIST_STATE_SELECTED | wxLIST_STATE_FOCUSED;
    list_.SetFocus();
    if (row < 0 || row >= list_.GetItemCount()) return;
    list_.SetItemState(row, kStates, kStates);
    list_.EnsureVisible(row);
}

void KtBatchManagerDialog::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name == kRun) return OnRunStop();
    if (!manager_.IsRunning()) {
        if (name == kAdd) return OnAdd();
        if (name == kRemove) return OnRemove();
        if (name == kMoveUp) return OnMove(-1);
        if (name == kMoveDown) return OnMove(1);
    }
    DDialog::OnCommand(control, name, event);
}

void KtBatchManagerDialog::OnAdd() {
    const WatchedNode node(dynamic_cast<ktEditorNode*>(ktGetPrjNodeRefFromClipboard()));
    if (!node) {
        wxMessageBox("No device found on the clipboard. Please copy a device first.", GetTitle(),
                     wxOK | wxICON_INFORMATION, this);
        return;
    }
    const int selected = GetSelectedRow();
    const auto add = [&](bool overwrite) {
        auto& editorNode = static_cast<ktEditorNode&>(*node.get());
        return selected < 0 ? manager_.AddJob(editorNode, overwrite)
                            : manager_.InsertJob(editorNode, selected, overwrite);
    };
    if (add(false)) {
        RefreshList();
        if (selected >= 0) SelectJob(selected);
    } else if (wxMessageBox("Specified job already exists. Overwrite?", GetTitle(), wxYES_NO | wxICON_QUESTION, this) ==
                   wxYES &&
               node) {
        add(true);
        RefreshList();
    }
}

void KtBatchManagerDialog::OnRemove() {
    const int row = GetSelectedRow();
    if (!manager_.RemoveJob(row)) return;
    RefreshList();
    SelectJob(std::min(row, manager_.GetNumJobs() - 1));
}

void KtBatchManagerDialog::OnMove(int step) {
    const int row = GetSelectedRow();
    if (row < 0) return;
    const bool moved = step < 0 ? manager_.MoveJobUp(row) : manager_.MoveJobDown(row);
    if (moved) RefreshList();
    SelectJob(moved ? row + step : row);
}

void KtBatchManagerDialog::OnRunStop() {
    if (manager_.IsRunning()) return manager_.RequestStop();
    const wxWeakRef<wxWindow> alive(this);
    manager_.Run();
    if (alive && closeAfterRun_) Close();
}

void KtBatchManagerDialog::OnBatchProgress(Progress progress) {
    RefreshList();
    wxWindow& button = *FindChild(kRun);
    button.UpdateWindowUI();
    if (progress == kJobStarted && !manager_.IsStopRequested()) ktShowStopButton(button);
}

void KtBatchManagerDialog::OnUpdateRunButton(wxUpdateUIEvent& event) {
    event.SetText(manager_.IsRunning() ? "Cancel" : "Run");
    // A calculation from elsewhere is not to be interrupted by statements.
    event.Enable(manager_.IsRunning() ? !manager_.IsStopRequested() : !running);
}

void KtBatchManagerDialog::OnJobActivated(wxListEvent& event) {
    const std::shared_ptr<KtBatchJob> job = manager_.GetJobs().at(event.GetIndex());
    KtBatchJobPropertiesDialog(this, *job).DoExecute();
}

void KtBatchManagerDialog::CloseWindow(int code) {
    closeAfterRun_ = manager_.IsRunning();
    if (!closeAfterRun_)
        DDialog::CloseWindow(code);
    else if (!manager_.IsStopRequested())
        manager_.RequestStop();
}

// One job

KtBatchJobPropertiesDialog::KtBatchJobPropertiesDialog(wxWindow* parent, KtBatchJob& job)
    : DDialog(parent, "IDD_BATCHJOB"), job_(job), editable_(job.IsEditable()) {
    wxWindow& description = *FindChild(kDescription);
    ShowText(description, job.description, editable_);
    if (!editable_) description.GetParent()->SetLabel("Description");

    wxWindow& failure = *FindChild("IDC_FAILURE");
    ShowText(failure, job.errorMessage.Empty() ? "[no error message available]" : job.errorMessage, false);
    GetSizer()->Show(failure.GetContainingSizer(), job.HasFailed());
    GetSizer()->SetSizeHints(this);
    SetSize(FromDIP(wxSize(470, 270)));
    CentreOnParent();
    description.SetFocus();
}

void KtBatchJobPropertiesDialog::GetData() {
    if (editable_) job_.description = FromWx(dynamic_cast<wxTextCtrl&>(*FindChild(kDescription)).GetValue());
}
