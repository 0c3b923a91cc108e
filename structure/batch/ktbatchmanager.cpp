#include "structure/batch/ktbatchmanager.h"

#include <algorithm>

#include "common/commands/statement.h"
#include "editor/document/ktdevice.h"
#include "editor/nodes/kteditornode.h"
#include "ui/projects/ktprojman.h"

namespace {

using Observer = KtBatchManagerObserver;

constexpr char kCalculate[] = "calculatefdtd";

std::tm LocalTime(std::time_t time) {
    std::tm local{};
    localtime_r(&time, &local);
    return local;
}

KTString ClockText(const std::tm& time) {
    return ktFormat("%d:%02d:%02d", time.tm_hour, time.tm_min, time.tm_sec);
}

KTString DateText(const std::tm& time) {
    return ktFormat("%02d.%02d.%d ", time.tm_mday, time.tm_mon + 1, time.tm_year + 1900);
}

KTString DurationText(std::chrono::seconds elapsed) {
    const std::chrono::hh_mm_ss parts(elapsed);
    const long hours = parts.hours().count(), minutes = parts.minutes().count(), seconds = parts.seconds().count();
    if (hours > 0) return ktFormat("%ld h %ld m %ld s", hours, minutes, seconds);
    return minutes > 0 ? ktFormat("%ld m %ld s", minutes, seconds) : ktFormat("%ld s", seconds);
}

/// Sends the command to the document that the job's node has now. A failure is in `error`.
bool Send(const KtBatchJob& job, const char* command, const auto&... arguments) {
    if (job.node)
        job.node->GetCommandManager().Execute(Call(job.node->GetDevice()->GetPath(), command, arguments...), false);
    else
        error.set("The device has been closed or deleted.\n");
    return !error;
}

bool HasEngine(ktDevice& device) {
    List<KTCommandElt> members;
    device.getChildList(members, false);
    return std::ranges::any_of(members, [](const KTCommandElt& member) { return member.getName() == kCalculate; });
}

KTString TakeFailure(const KtBatchJob& job) {
    const KTString message = Trimmed(error.chars(true));
    if (!job.node || HasEngine(*job.node->GetDevice())) return message;
    return "No FDTD calculation is part of this program.\n" + message;
}

}  // namespace

void KtBatchJob::SetTimes(std::time_t start, std::time_t end, std::chrono::seconds elapsed) {
    const std::tm from = LocalTime(start), to = LocalTime(end);
    const bool sameDay = DateText(from) == DateText(to);
    startText = sameDay ? ClockText(from) : DateText(from) + ClockText(from);
    endText = sameDay ? ClockText(to) : DateText(to) + ClockText(to);
    durationText = DurationText(elapsed);
}

// The list

KTString KtBatchManager::MakeJobName(const ktEditorNode& node) {
    KTString name = node.getName();
    for (const ktProjectNode* above = node.getParent(); above && above->getParent(); above = above->getParent())
        name.Prepend(above->getName() + "::");
    return name;
}

bool KtBatchManager::InsertJob(ktEditorNode& node, int row, bool overwrite) {
    const KtBatchJob job{.node = &node, .nodeEvents = &node.getEventNode(), .name = MakeJobName(node)};
    if (const auto old = std::ranges::find(jobs_, &node, &KtBatchJob::node); old != jobs_.end()) {
        if (overwrite) **old = job;
        return overwrite;
    }
    jobs_.insert(jobs_.begin() + std::clamp(row, 0, GetNumJobs()), std::make_shared<KtBatchJob>(job));
    ListenTo(node.getEventNode(), KTEVT_DELETING);
    if (ktProjectManager* projects = ktProjectManager::getProjectManager())
        ListenTo(projects->getEventNode(), KTEVT_NODE_RENAMED);
    return true;
}

bool KtBatchManager::RemoveJob(int row) {
    if (!HasRow(row)) return false;
    jobs_[row]->node = nullptr;
    jobs_.erase(jobs_.begin() + row);
    return true;
}

bool KtBatchManager::MoveJobUp(int row) {
    if (!HasRow(row) || row == 0) return false;
    std::swap(jobs_[row - 1], jobs_[row]);
    return true;
}

void KtBatchManager::OnEvent(ktEvent& event, int) {
    const bool changed = event.id == KTEVT_DELETING ? DropJobOf(event.getSource()) : RenewNames();
    if (!changed) return;
    for (Observer* observer : std::vector(observers_)) observer->OnJobsChanged();
}

bool KtBatchManager::RenewNames() {
    bool changed = false;
    for (const auto& job : jobs_) {
        const KTString name = MakeJobName(*job->node);
        changed |= std::exchange(job->name, name) != name;
    }
    return changed;
}

bool KtBatchManager::DropJobOf(const ktEventSource* nodeEvents) {
    const auto job = std::ranges::find(jobs_, nodeEvents, &KtBatchJob::nodeEvents);
    if (job == jobs_.end()) return false;
    if ((*job)->state != KtBatchJob::kCompleted)
        wlprintf("The batch job %s has been removed, since its device was closed or deleted\n", (*job)->name.Chars());
    return RemoveJob(static_cast<int>(job - jobs_.begin()));
}

// Running

void KtBatchManager::Run() {
    if (std::exchange(running_, true)) return;
    stopRequested_ = false;
    bool failed = false;
    for (const auto& job : Jobs(jobs_)) {
        if (stopRequested_) break;
        if (!job->node || job->state == KtBatchJob::kCompleted) continue;
        RunJob(*job);
        failed = failed || job->HasFailed();
    }
    if (stopRequested_)
        Report(failed ? Observer::kStoppedWithFailures : Observer::kStopped);
    else
        Report(failed ? Observer::kFinishedWithFailures : Observer::kFinished);
    running_ = stopRequested_ = false;
}

void KtBatchManager::RunJob(KtBatchJob& job) {
    using std::chrono::steady_clock;
    const std::time_t start = std::time(nullptr);
    const steady_clock::time_point began = steady_clock::now();
    job.state = KtBatchJob::kRunning;
    job.startText = ClockText(LocalTime(start));
    job.endText = job.durationText = "";
    Report(Observer::kJobStarted);

    job.state = CalculateAndStore(job);
    job.errorMessage = job.HasFailed() ? TakeFailure(job) : "";
    job.SetTimes(start, std::time(nullptr), duration_cast<std::chrono::seconds>(steady_clock::now() - began));
    if (!job.HasFailed()) Report(Observer::kJobCompleted);
}

KtBatchJob::State KtBatchManager::CalculateAndStore(KtBatchJob& job) {
    if (!Send(job, kCalculate)) return KtBatchJob::kCalculationFailed;
    Send(job, "clearfdtd");
    error.reset();  // the results are there all the same
    job.state = KtBatchJob::kStoringResults;
    Report(Observer::kStoringResults);
    return Send(job, "storeresults", job.description) ? KtBatchJob::kCompleted : KtBatchJob::kStoringFailed;
}

void KtBatchManager::RequestStop() {
    stopRequested_ = true;
    Report(Observer::kStopRequested);
}

void KtBatchManager::Report(Observer::Progress progress) {
    for (Observer* observer : std::vector(observers_)) observer->OnBatchProgress(progress);
}
