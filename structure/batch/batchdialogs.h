#pragma once

#include "structure/batch/ktbatchmanager.h"
#include "ui/dialogs/ddialog.h"

class wxListCtrl;
class wxListEvent;

/// The list of jobs. It is not modal, since the user copies the devices for it in the project tree.
class KtBatchManagerDialog : public DDialog, private KtBatchManagerObserver {
public:
    /// Opens the window over `parent`, or raises the one that is open there. The manager outlives it.
    static void Open(wxWindow& parent, KtBatchManager& manager);
    ~KtBatchManagerDialog() override;

    /// Leaves no row selected.
    void RefreshList();
    void SelectJob(int row);

    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;
    /// During a run it asks that to stop, and closes afterwards.
    void CloseWindow(int code) override;

private:
    KtBatchManagerDialog(wxWindow* parent, KtBatchManager& manager);

    /// -1 for none.
    int GetSelectedRow() const;
    void FitColumns();
    void OnAdd();
    void OnRemove();
    void OnMove(int step);
    void OnRunStop();
    void OnJobActivated(wxListEvent& event);
    void OnUpdateRunButton(wxUpdateUIEvent& event);
    void OnBatchProgress(Progress progress) override;
    void OnJobsChanged() override { RefreshList(); }

    KtBatchManager& manager_;
    wxListCtrl& list_;
    bool closeAfterRun_ = false;
};

/// The description of a job, which OK stores while the job is editable, and why it has failed.
class KtBatchJobPropertiesDialog : public DDialog {
public:
    KtBatchJobPropertiesDialog(wxWindow* parent, KtBatchJob& job);

    void GetData() override;

private:
    KtBatchJob& job_;
    const bool editable_;
};
