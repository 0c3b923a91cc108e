#include "editor/history/ktcommandmanager.h"

#include <algorithm>

#include "common/numbers/ktnumeric.h"
#include "common/parameters/ktnamespace.h"
#include "editor/document/ktdevice.h"
#include "editor/objects/diffscript.h"
#include "editor/objects/ktclipboard.h"
#include "editor/objects/ktdeviceowner.h"
#include "ui/application/ktappbase.h"
#include "ui/scripting/ktcommandobject.h"

namespace {

KTString WithoutEnding(const KTString& text) {
    return text.View().substr(0, text.View().find_last_not_of(" \t\r\n;") + 1);
}

struct Removal {
    static std::optional<Removal> Parse(const KTString& text) {
        for (const std::string_view command : {".removeconstraint(", ".removeobject("}) {
            const std::size_t start = text.View().find(command), argument = start + command.size();
            int index = 0;
            if (start != std::string_view::npos && text.View().ends_with(')') &&
                ktStringToNumber(text.View().substr(argument, text.Length() - argument - 1), index))
                return Removal{text, text.View().substr(0, start), command == ".removeconstraint(", index};
        }
        return std::nullopt;
    }

    KTString text;
    KTString path;
    bool ofConstraint;
    int index;
};

/// All texts of a batch were composed against the document as it was before. So removals run in an order that leaves
/// the indices of the remaining ones alone: constraints first, since objects take theirs along, and from the top down.
void OrderRemovals(std::vector<KTString>& texts) {
    std::vector<Removal> removals;
    for (const KTString& text : texts) {
        const std::optional<Removal> removal = Removal::Parse(text);
        if (!removal || (!removals.empty() && removal->path != removals.front().path)) return;
        removals.push_back(*removal);
    }
    std::ranges::sort(removals, std::greater(), [](const Removal& r) { return std::pair(r.ofConstraint, r.index); });
    std::ranges::transform(removals, texts.begin(), &Removal::text);
}

/// What the step would paste. Objects of another document are copied, so that their expressions outlive that one.
ktClipboardState ClipboardFor(ktDevice& document) {
    ktClipboardState state = ktClipboardState::Present();
    if (state.objects && state.objects->GetDocument() != &document) state.objects = state.objects->CopyFor(&document);
    return state;
}

std::string TextOf(ktDevice& document) {
    FBuff record;
    document.WriteBlock(record);
    return std::string(record.Text());
}

std::int64_t PseudoTimeOf(ktDevice& document) {
    const ktNameSpace* scope = document.GetNameSpace();
    return scope ? scope->GetPseudoTime() : 0;
}

}  // namespace

ktCommandManager::ktCommandManager(ktDeviceOwner& owner, int historyLimit)
    : owner_(owner), historyLimit_(historyLimit) {}

ktCommandManager::~ktCommandManager() = default;

void ktCommandManager::TakeBaseCopy() {
    steps_.clear();
    position_ = 0;
    origin_ = Origin::kNone;
    presentVariables_ = nullptr;
    baseVariables_ = PresentVariables();
    baseCopy_ = CopyDocument();
    ListenToDocument();
}

void ktCommandManager::RecordChange() {
    if (origin_ == Origin::kOutside) return TakeBaseCopy();
    Record({.variables = PresentVariables(), .nextIdentity = ktIdentity::Get(), .checkpoint = CopyDocument()});
}

/// The copy does not follow the variables.
std::unique_ptr<ktDevice> ktCommandManager::CopyDocument() {
    // A statement that is about to run has noted the counter already.
    const int nextIdentity = ktIdentity::Get();
    ktCopyMap map;
    std::unique_ptr<ktDevice> copy = ktCopyOf(*owner_.GetDevice(), map);
    copy->ListenToNameSpace(false);
    ktIdentity::Set(nextIdentity);
    return copy;
}

/// How many steps the newest copy holds that holds no more than so many; 0 is the base copy.
int ktCommandManager::FindCheckpoint(int position) const {
    while (position > 0 && !steps_[position - 1].checkpoint) --position;
    return position;
}

void ktCommandManager::ListenToDocument() {
    RemoveAllSources();
    ListenTo(owner_.GetDevice()->GetEventNode(), KTEVT_PROP_WILL_CHANGE);
    ListenTo(owner_.GetDevice()->GetEventNode(), KTEVT_PROPCHANGED);
}

ktVariablesSnapshot ktCommandManager::PresentVariables() {
    ktDevice& document = *owner_.GetDevice();
    if (!presentVariables_ || presentVariablesTime_ != PseudoTimeOf(document)) {
        ktNameSpace* scope = document.GetNameSpace();
        presentVariables_ = scope ? std::make_shared<ktNameSpaceSnapshot>(scope) : nullptr;
        presentVariablesTime_ = PseudoTimeOf(document);
    }
    return presentVariables_;
}

bool ktCommandManager::IsOtherTextRunning() const {
    const ktCommandObject* commands = ktAppBase::getCommandObj();
    return !executing_ && commands && commands->getExecuteDepth() > 0;
}

void ktCommandManager::OnEvent(ktEvent& event, int) {
    if (event.id == KTEVT_PROP_WILL_CHANGE) {
        // A drag or a sheet begins to change the document live; its statement will repeat that on the base copy.
        if (origin_ == Origin::kOutside && !IsOtherTextRunning() && !executing_) TakeBaseCopy();
        return;
    }
    ++propertyChanges_;
    if (IsOtherTextRunning())
        origin_ = Origin::kOutside;
    else if (origin_ == Origin::kNone)
        origin_ = Origin::kInside;
}

void ktCommandManager::Execute(const KTString& statement, bool record) {
    if (batchDepth_ > 0) return batchTexts_.push_back(statement);
    if (statement.Empty()) return;
    error.reset();

    ktDevice& document = *owner_.GetDevice();
    std::optional<ktHistoryStep> step;
    if (auto statements =
            record ? ktGetReplayableStatements(statement, owner_.GetDevicePath(&document)) : std::nullopt) {
        if (origin_ == Origin::kOutside) TakeBaseCopy();
        step = {std::move(*statements), PresentVariables(), ktIdentity::Get()};
        if (statement.Contains(".paste")) step->clipboard = ClipboardFor(document);
    }

    ktCommandObject& commands = *ktAppBase::getCommandObj();
    const std::size_t logSize = commands.GetCommandLogSize();
    const std::weak_ptr<bool> alive = alive_;
    const std::size_t openBatches = ktAppObject::GetNumOpenBatches();
    const int changesBefore = propertyChanges_;
    const bool wasExecuting = std::exchange(executing_, true);
    commands.Execute(statement);
    if (error) ktAppObject::CloseBatches(openBatches);
    if (alive.expired()) return;
    executing_ = wasExecuting;

    const bool changed = propertyChanges_ != changesBefore;
    // Closing a batch that an earlier statement opened reports what the statements in between have done.
    const bool closedOthersBatch = ktAppObject::GetNumOpenBatches() < openBatches;
    const bool repeatable = step && origin_ == Origin::kInside && !closedOthersBatch;
    if (step) step->logged = commands.GetLoggedSince(logSize);
    if (repeatable && !error)
        Record(std::move(*step));
    else if (repeatable)
        TakeBackFailure(step->logged);
    else if (changed)
        origin_ = Origin::kOutside;
    else if (step && error)
        commands.RemoveFromCommandLog(step->logged);  // a macro would end there
}

void ktCommandManager::EndBatch() {
    if (batchDepth_ == 0 || --batchDepth_ > 0) return;
    std::vector<KTString> texts = std::exchange(batchTexts_, {});
    std::ranges::transform(texts, texts.begin(), WithoutEnding);
    std::erase(texts, "");
    OrderRemovals(texts);
    KTString joined = "";
    for (const KTString& text : texts) joined += ktScriptLine(text);
    // Objects that are tied together move in any order, since constraints see them only when all have arrived.
    const ktDevice& document = *owner_.GetDevice();
    const bool moves = ktSplitStatements(joined).size() > 1 && !Removal::Parse(texts.front());
    if (moves && !document.GetConstraints().empty())
        joined = ktInChangeBracket(owner_.GetDevicePath(&document), joined);
    Execute(joined);
}

void ktCommandManager::Record(ktHistoryStep step) {
    steps_.resize(position_);
    steps_.push_back(std::move(step));
    ++position_;
    origin_ = Origin::kNone;

    std::ptrdiff_t toReplay = 0;
    for (int i = FindCheckpoint(position_); i < position_; ++i) toReplay += std::ssize(steps_[i].statements);
    if (toReplay >= longestReplay_) steps_.back().checkpoint = CopyDocument();
    if (position_ > historyLimit_) FoldOldestStep();
}

void ktCommandManager::FoldOldestStep() {
    const ktHistoryStep& oldest = steps_.front();
    if (oldest.checkpoint) baseCopy_ = oldest.checkpoint;
    const bool folded =
        oldest.checkpoint || ktReplay(owner_, PresentVariables(), baseVariables_).Run(oldest, *baseCopy_);
    presentVariablesTime_ = PseudoTimeOf(*owner_.GetDevice());  // the replay has moved it, but no variable
    if (!folded) {
        error.reset();
        return TakeBaseCopy();
    }
    baseVariables_ = oldest.variables;
    steps_.pop_front();
    --position_;
}

void ktCommandManager::Undo() {
    if (!CanUndo()) return;
    error.reset();
    if (Rebuild(position_ - 1)) ktAppBase::getCommandObj()->RemoveFromCommandLog(steps_[position_].logged);
}

void ktCommandManager::Redo() {
    if (!CanRedo()) return;
    error.reset();
    if (Rebuild(position_ + 1)) ktAppBase::getCommandObj()->AppendToCommandLog(steps_[position_ - 1].logged);
}

void ktCommandManager::TakeBackFailure(const KTString& logged) {
    const ErrorSetAside failure;
    if (Rebuild(position_)) return ktAppBase::getCommandObj()->RemoveFromCommandLog(logged);
    error.reset();
    origin_ = Origin::kOutside;
}

/// Replaces the document by one that holds so many steps.
bool ktCommandManager::Rebuild(int position) {
    std::unique_ptr<ktDevice> rebuilt;
    {
        const int start = FindCheckpoint(position);
        ktReplay replay(owner_, PresentVariables(), start > 0 ? steps_[start - 1].variables : baseVariables_);
        ktCopyMap map;
        rebuilt = ktCopyOf(start > 0 ? *steps_[start - 1].checkpoint : *baseCopy_, map);
        for (int i = start; i < position && !error; ++i) replay.Run(steps_[i], *rebuilt);
        if (!error) replay.ReturnToPresent(*rebuilt);
    }
    presentVariablesTime_ = PseudoTimeOf(*rebuilt);
    if (error) return false;
    // What a refused statement has left as it was stays in place, with the names and the selection of its objects.
    if (position == position_ && TextOf(*rebuilt) == TextOf(*owner_.GetDevice())) {
        origin_ = Origin::kNone;
        return true;
    }

    ktDevice& document = *rebuilt;
    RemoveAllSources();
    const std::unique_ptr<ktDevice> replaced = owner_.SetDevice(std::move(rebuilt));
    ktAppBase::getCommandObj()->RenameInGvars(*replaced, owner_.GetDevicePath(&document));
    document.NotifyPropChanged();
    document.NotifyChanged();
    ListenToDocument();
    position_ = position;
    origin_ = Origin::kNone;
    return true;
}
