#include "common/parameters/ktnamespace.h"

#include <algorithm>
#include <utility>

#include "common/errors/kterror.h"

ktNameSpace::ktNameSpace() = default;

// Children are detached while the event source they listen to still exists; each detachment takes
// the child out of children_, which ends the loop. The variables go last.
ktNameSpace::~ktNameSpace() {
    eventSource_.RemoveAllListeners();
    while (!children_.empty()) children_.back()->setParent(nullptr);
    setParent(nullptr);
    unalloc();
}

void ktNameSpace::setParent(ktNameSpace* parent) {
    if (parent == parent_) return;
    // A cycle would make the walks up the chain of parents endless.
    for (const ktNameSpace* scope = parent; scope; scope = scope->parent_)
        if (scope == this) return CodeError("a name space cannot be its own ancestor", __FILE__, __LINE__);

    if (parent_) {
        RemoveSource(parent_->eventSource_);
        std::erase(parent_->children_, this);
    }
    // Must come before parent_ changes, because the sum runs over the old chain. With an own time
    // of 3 and an old parent's of 10 it becomes 13; under a new parent of time 1 the total is then
    // 15 after the advance, not 5.
    ownTime_ = GetPseudoTime();  // so that the time does not run back with a younger parent
    parent_ = parent;
    if (parent_) {
        ListenTo(parent_->eventSource_, KTEVT_NAME_SPACE_VARIABLE_CHANGED, 0);
        parent_->children_.push_back(this);
    }
    ++namesVersion_;
    AdvanceTime();
}

int ktNameSpace::FindVariable(const KTString& name, bool searchParents) const {
    return Find(name, searchParents, nullptr);
}

int ktNameSpace::FindWithin(const ktNamedVariable& variable, const KTString& name) const {
    return Find(name, true, definedVariable_ ? definedVariable_ : &variable);
}

/// The variable to pass over is found only when no scope further up has one of its name.
int ktNameSpace::Find(const KTString& name, bool searchParents, const ktNamedVariable* passedOver) const {
    int levels = 0, last = -1;
    for (const ktNameSpace* scope = this; scope; scope = searchParents ? scope->parent_ : nullptr, ++levels) {
        const auto [first, end] = scope->positions_.equal_range(name.Str());
        if (first == end) continue;
        // Two slots can share a name while a snapshot is being swapped in or out; the lowest
        // position then wins, whatever the order in the map.
        const int position = std::min_element(first, end)->second;
        // Position 3 two scopes up gives 3 + 2 * 65536 = 131075, from which GetVariable recovers
        // the 2 levels by division and the 3 by remainder.
        const int code = position + levels * kParentStep;
        if (scope->variables_[position] != passedOver) return code;
        last = code;
    }
    return last;
}

ktNamedVariable* ktNameSpace::GetVariable(int code) const {
    if (code < 0) return nullptr;
    const ktNameSpace* scope = this;
    for (int levels = code / kParentStep; levels > 0 && scope->parent_; --levels) scope = scope->parent_;
    const int position = code % kParentStep;
    return position < scope->getSize() ? scope->variables_[position] : nullptr;
}

void ktNameSpace::PrepareToLoad() {
    for (ktNamedVariable* variable : variables_)
        if (variable) variable->ResetPreloaded();
}

void ktNameSpace::unalloc() {
    // The snapshot goes back first, since the variables it has set aside are not in the slots that
    // the loop visits.
    if (restoredSnapshot_) restoredSnapshot_->Unrestore();
    // By index: a listener may add variables meanwhile.
    for (std::size_t position = 0; position < variables_.size(); ++position) delete variables_[position];
}

void ktNameSpace::OnEvent(ktEvent& event, int) {
    if (event.id == KTEVT_NAME_SPACE_VARIABLE_CHANGED) eventSource_.RaiseEvent(event.id, event.data1, event.data2);
}

int ktNameSpace::AddVariable(ktNamedVariable* variable) {
    // A position that somebody may still hold is given out again only when codes leave no other.
    if (getSize() >= kParentStep && !emptiedSlots_.empty() && !restoredSnapshot_) {
        const int position = emptiedSlots_.back();
        emptiedSlots_.pop_back();
        variables_[position] = variable;
        return position;
    }
    variables_.push_back(variable);
    return getSize() - 1;
}

void ktNameSpace::RemoveVariable(ktNamedVariable* variable) {
    const int position = variable->index_;
    if (Holds(variable))
        Exchange(position, nullptr);
    else if (restoredSnapshot_ && !variable->temporary_)
        restoredSnapshot_->setAside_[position] = nullptr;
    // A temporary variable only borrows the index of a slot, so its end must not offer that slot
    // for reuse.
    if (!variable->temporary_ && position < kParentStep) emptiedSlots_.push_back(position);
}

void ktNameSpace::RenameVariable(ktNamedVariable* variable, const KTString& name) {
    const bool held = Holds(variable);
    // Exchange finds the map entry by the variable's current name, so the variable has to leave
    // its slot under the old name and return under the new one. One that is set aside just takes
    // the name.
    if (held) Exchange(variable->index_, nullptr);
    variable->name_ = name;
    if (held) Exchange(variable->index_, variable);
}

bool ktNameSpace::Holds(const ktNamedVariable* variable) const {
    return variable->index_ >= 0 && variable->index_ < getSize() && variables_[variable->index_] == variable;
}

ktNamedVariable* ktNameSpace::Exchange(int position, ktNamedVariable* variable) {
    ktNamedVariable* previous = std::exchange(variables_[position], variable);
    if (previous && !previous->name_.Empty()) {
        const auto [first, last] = positions_.equal_range(previous->name_.Str());
        positions_.erase(std::find_if(first, last, [position](const auto& entry) { return entry.second == position; }));
    }
    if (variable && !variable->name_.Empty()) positions_.emplace(variable->name_.Str(), position);
    ++namesVersion_;
    return previous;
}

void ktNameSpace::NotifyVariableWillChange() {
    eventSource_.RaiseEvent(KTEVT_NAME_SPACE_VARIABLE_WILL_CHANGE, this, nullptr);
}

void ktNameSpace::NotifyVariableChanged(ktNamedVariable* variable) {
    eventSource_.RaiseEvent(KTEVT_NAME_SPACE_VARIABLE_CHANGED, this, variables_[variable->index_]);
}

// Snapshots

ktNameSpaceSnapshot::ktNameSpaceSnapshot(ktNameSpace* nameSpace)
    : nameSpace_(nameSpace), saved_(nameSpace->variables_.size()) {
    for (const ktNamedVariable* variable : nameSpace->variables_) {
        if (!variable) continue;
        saved_[variable->index_] = {variable->name_,
                                    variable->IsValue() ? std::nullopt : std::optional(variable->text_),
                                    variable->value_, variable->changedAt_};
    }
}

ktNameSpaceSnapshot::~ktNameSpaceSnapshot() {
    Unrestore();
}

void ktNameSpaceSnapshot::Restore() {
    if (restored_) return;
    if (nameSpace_->restoredSnapshot_) nameSpace_->restoredSnapshot_->Unrestore();

    // Slots added since the snapshot get an empty entry, so their variables are set aside as well.
    saved_.resize(nameSpace_->variables_.size());
    for (int position = 0; position < nameSpace_->getSize(); ++position) {
        const ktNamedVariable* present = nameSpace_->variables_[position];
        const std::optional<SavedVariable>& saved = saved_[position];
        const bool unchanged = saved ? present && present->changedAt_ == saved->changedAt : !present;
        if (unchanged) continue;
        setAside_[position] = nameSpace_->Exchange(position, saved ? MakeStandIn(*saved, position) : nullptr);
    }
    restored_ = true;
    nameSpace_->restoredSnapshot_ = this;
    nameSpace_->AdvanceTime();
}

void ktNameSpaceSnapshot::Unrestore() {
    if (!restored_) return;
    restored_ = false;
    nameSpace_->restoredSnapshot_ = nullptr;
    for (const auto& [position, present] : std::exchange(setAside_, {})) delete nameSpace_->Exchange(position, present);
    nameSpace_->AdvanceTime();
}

ktNamedVariable* ktNameSpaceSnapshot::MakeStandIn(const SavedVariable& saved, int position) const {
    auto* standIn = new ktNamedVariable(nameSpace_, ktNamedVariable::kTemporary, position);
    if (saved.expression)
        standIn->SetExpression(*saved.expression);
    else
        standIn->SetValue(saved.value);
    standIn->name_ = saved.name;  // not SetName: another slot may have the name until its own turn comes
    standIn->changedAt_ = saved.changedAt;
    return standIn;
}
