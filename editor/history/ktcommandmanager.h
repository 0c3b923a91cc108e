#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <vector>

#include "common/objects/ktevents.h"
#include "editor/history/replay.h"

/// Runs every edit of one document as a statement, and keeps the last steps. Undo and redo replay the steps up to the
/// wanted one on a copy of a base copy, which holds everything older, and put the result in the document's place:
/// no pointer into the document survives them, nor a statement that fails half-way.
class ktCommandManager : private ktEventListener {
public:
    static constexpr int kDefaultHistoryLimit = 20;
    /// About 0.15 s.
    static constexpr int kDefaultLongestReplay = 10'000;

    /// The owner outlives the manager.
    explicit ktCommandManager(ktDeviceOwner& owner, int historyLimit = kDefaultHistoryLimit);
    ~ktCommandManager() override;

    /// Forgets the steps: what the document is now cannot be undone.
    void TakeBaseCopy();
    /// Makes a step of a change that no statement repeats, by keeping a copy of the document. Call it right after.
    void RecordChange();
    /// False until the first edit or TakeBaseCopy.
    bool HasBaseCopy() const { return baseCopy_ != nullptr; }

    /// Errors stay in `error`; what a failed text had changed before is taken back where the history allows it.
    /// The statement may delete the node, and this manager with it.
    void Execute(const KTString& statement, bool record = true);
    /// What is executed in between runs at the outermost end, as one step.
    void BeginBatch() { ++batchDepth_; }
    void EndBatch();

    /// Both are false after a change from outside, such as by a script, which an undo would lose.
    bool CanUndo() const { return origin_ != Origin::kOutside && position_ > 0; }
    bool CanRedo() const { return origin_ != Origin::kOutside && position_ < std::ssize(steps_); }
    /// A failure leaves everything as it was, and its reason in `error`.
    void Undo();
    void Redo();
    /// Whenever so many statements would have to be replayed, a copy of the document is kept to start from.
    void SetLongestReplay(int numStatements) { longestReplay_ = numStatements; }

private:
    /// How the document has changed since the last step, undo, redo or base copy.
    enum class Origin { kNone, kInside, kOutside };

    void OnEvent(ktEvent& event, int datum) override;
    void ListenToDocument();
    bool IsOtherTextRunning() const;
    ktVariablesSnapshot PresentVariables();
    std::unique_ptr<ktDevice> CopyDocument();
    int FindCheckpoint(int position) const;
    void Record(ktHistoryStep step);
    void FoldOldestStep();
    bool Rebuild(int position);
    void TakeBackFailure(const KTString& logged);

    ktDeviceOwner& owner_;
    const int historyLimit_;
    int longestReplay_ = kDefaultLongestReplay;
    std::shared_ptr<ktDevice> baseCopy_;
    ktVariablesSnapshot baseVariables_;
    std::deque<ktHistoryStep> steps_;
    int position_ = 0;  ///< how many of the steps the document holds
    Origin origin_ = Origin::kOutside;

    ktVariablesSnapshot presentVariables_;
    std::int64_t presentVariablesTime_ = 0;

    int batchDepth_ = 0;
    std::vector<KTString> batchTexts_;
    bool executing_ = false;
    int propertyChanges_ = 0;
    std::shared_ptr<bool> alive_ = std::make_shared<bool>();
};
