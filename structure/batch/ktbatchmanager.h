#pragma once

#include <chrono>
#include <ctime>
#include <memory>
#include <vector>

#include "common/objects/ktevents.h"
#include "common/text/ktstring.h"

class ktEditorNode;

/// The FDTD calculation of one document, and how its last run went.
struct KtBatchJob {
    enum State : int { kWaiting, kRunning, kStoringResults, kCompleted, kCalculationFailed, kStoringFailed };

    bool HasFailed() const { return state == kCalculationFailed || state == kStoringFailed; }
    bool IsEditable() const { return state == kWaiting || HasFailed(); }
    char GetStateLetter() const { return "WRSCFF"[state]; }
    /// Sets the three texts, in local time; with dates when start and end fall on different days.
    void SetTimes(std::time_t start, std::time_t end, std::chrono::seconds elapsed);

    /// Not its document, which every undo replaces. Null once the node has gone.
    ktEditorNode* node = nullptr;
    const ktEventSource* nodeEvents = nullptr;  ///< by which the node is known while it is being deleted
    KTString name = "";
    State state = kWaiting;
    KTString startText = "";
    KTString endText = "";
    KTString durationText = "";
    KTString description = "";
    KTString errorMessage = "";
};

class KtBatchManagerObserver {
public:
    enum Progress : int {
        kJobStarted,
        kStoringResults,
        kJobCompleted,
        kStopRequested,
        kStopped,
        kFinished,
        kStoppedWithFailures,
        kFinishedWithFailures,
    };

    virtual void OnBatchProgress(Progress progress) = 0;
    /// A job has left the list with its node, or has another name.
    virtual void OnJobsChanged() {}

protected:
    ~KtBatchManagerObserver() = default;
};

/// Has queued documents calculate and store their results, one after the other, by statements. No document of this
/// program has an FDTD engine behind it, so their jobs fail and say that. Rows count from 0.
class KtBatchManager : private ktEventListener {
public:
    /// Shared, since a statement or a remote client may delete a job's node while somebody works with the job.
    using Jobs = std::vector<std::shared_ptr<KtBatchJob>>;

    const Jobs& GetJobs() const { return jobs_; }
    int GetNumJobs() const { return static_cast<int>(jobs_.size()); }

    /// A node has at most one job. With `overwrite` that becomes a new one where it stands; else the answer is false.
    bool AddJob(ktEditorNode& node, bool overwrite) { return InsertJob(node, GetNumJobs(), overwrite); }
    bool InsertJob(ktEditorNode& node, int row, bool overwrite);
    /// These answer false, and do nothing, where there is no such row.
    bool RemoveJob(int row);
    bool MoveJobUp(int row);
    bool MoveJobDown(int row) { return HasRow(row) && MoveJobUp(row + 1); }

    /// Runs all jobs that are not completed. A failure stays with its job, and the next one runs.
    void Run();
    /// Takes effect before the next job.
    void RequestStop();
    bool IsRunning() const { return running_; }
    bool IsStopRequested() const { return stopRequested_; }

    /// An observer takes itself out before it goes.
    void AddObserver(KtBatchManagerObserver& observer) { observers_.push_back(&observer); }
    void RemoveObserver(KtBatchManagerObserver& observer) { std::erase(observers_, &observer); }

    /// From the project down, such as "project::device".
    static KTString MakeJobName(const ktEditorNode& node);

private:
    bool HasRow(int row) const { return row >= 0 && row < GetNumJobs(); }
    void RunJob(KtBatchJob& job);
    KtBatchJob::State CalculateAndStore(KtBatchJob& job);
    void Report(KtBatchManagerObserver::Progress progress);
    void OnEvent(ktEvent& event, int datum) override;
    // Both answer whether the list has changed.
    bool RenewNames();
    bool DropJobOf(const ktEventSource* nodeEvents);

    Jobs jobs_;
    bool running_ = false;
    bool stopRequested_ = false;
    std::vector<KtBatchManagerObserver*> observers_;
};
