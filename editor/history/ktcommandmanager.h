#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string>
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
    bool HasBaseCopy() const { return base_.checkpoint != nullptr; }

    /// Errors stay in `error`; what a failed text had changed before is taken back where the history allows it.
    /// The statement may delete the node, and this manager with it.
    void Execute(const KTString& statement, bool record = true);
    /// What is executed in between runs at the outermost end, as one step.
    void BeginBatch() { ++batchDepth_; }
    void EndBatch();

    /// Both are false after a change from outside, such as by a script, which an undo would lose, and between a
    /// "startchange" and its "finishchange", also while a client of the command server is at it.
    bool CanUndo() const { return position_ > 0 && CanMove(); }
    bool CanRedo() const { return position_ < std::ssize(steps_) && CanMove(); }
    /// A failure leaves everything as it was, and its reason in `error`.
    void Undo();
    void Redo();
    /// Whenever so many statements would have to be replayed, a copy of the document is kept to start from.
    void SetLongestReplay(int numStatements) { longestReplay_ = numStatements; }

    /// These stand for undo and redo in a macro. The numbers are the caller's.
    void KeepState(int number);
    void ReturnToState(int number);

private:
    /// How the document has changed since the last step, undo, redo or base copy.
    enum class Origin {
        kNone,
        kVariables,  ///< only by what its constraints have moved when a variable changed, which costs no step
        kInside,
        kOutside
    };

    /// A text on its way through the history, with what the document was like before it ran.
    struct Edit {
        KTString text;
        bool record;
        std::optional<ktHistoryStep> step{};        ///< does the same; none when the text concerns more
        std::optional<std::string> recordBefore{};  ///< when a text that changes nothing must be told from others
        bool wasInBracket = false;
        std::size_t numOpenBatches = 0;
        int numPropertyChanges = 0;
        std::size_t logPosition = 0;
    };

    void OnEvent(ktEvent& event, int datum) override;
    void OnWillChange();
    void OnChanged();
    void ListenToDocument();
    bool IsOtherTextRunning() const;
    std::size_t GetNumOpenBatches() const;
    bool IsInBracket() const { return hasOpenedBracket_ && GetNumOpenBatches() > 0; }
    bool CanMove() const;
    ktVariablesSnapshot PresentVariables();
    std::unique_ptr<ktDevice> CopyDocument();
    ktHistoryStep PresentState();

    // The steps of Execute

    void FinishLeftBatches();
    void KeepWhatVariablesMoved();
    Edit Prepare(const KTString& text, bool record);
    bool Run(const Edit& edit);
    void LogText(const Edit& edit);
    void Conclude(Edit& edit);

    /// The last of so many steps, or the base.
    const ktHistoryStep& StepAt(int position) const { return position > 0 ? steps_[position - 1] : base_; }
    int FindCheckpoint(int position) const;
    void Record(ktHistoryStep step);
    void FoldOldestStep();
    void TakeBackFailure();
    bool IsDocumentAtPosition();
    bool Rebuild(int position);
    std::unique_ptr<ktDevice> ReplayTo(int position);
    std::unique_ptr<ktDevice> Replay(const ktHistoryStep& start, int first, int last);
    void PutInPlace(std::unique_ptr<ktDevice> document);
    void LogEdit(std::size_t since, bool doesMore);
    void LogReturn(int state);
    KTString GetNodePath() const;

    ktDeviceOwner& owner_;
    const int historyLimit_;
    int longestReplay_ = kDefaultLongestReplay;
    ktHistoryStep base_;
    std::deque<ktHistoryStep> steps_;
    int position_ = 0;  ///< how many of the steps the document holds
    Origin origin_ = Origin::kOutside;
    std::map<int, ktHistoryStep> keptStates_;

    ktVariablesSnapshot presentVariables_;
    std::int64_t presentVariablesTime_ = 0;

    int batchDepth_ = 0;
    std::vector<KTString> batchTexts_;
    bool executing_ = false;
    bool isFollowingVariable_ = false;
    int numPropertyChanges_ = 0;
    bool hasOpenedBracket_ = false;  ///< a text of this history has, and did not close it
    int state_ = 0;                  ///< for the command log: the number of what the document is now
    std::shared_ptr<bool> alive_ = std::make_shared<bool>();
};
