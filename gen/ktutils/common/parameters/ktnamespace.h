#pragma once

#include <complex>
#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "common/objects/ktevents.h"
#include "common/parameters/ktnamedvariable.h"
#include "common/text/ktstring.h"

class ktNameSpaceSnapshot;

/// A scope of named variables, which it owns. Its names hide those of its parent.
///
/// Its event source raises KTEVT_NAME_SPACE_VARIABLE_WILL_CHANGE (data1: the name space) and
/// KTEVT_NAME_SPACE_VARIABLE_CHANGED (data2: the variable), the latter also for variables of its parents.
class ktNameSpace : public ktEventListener {
public:
    /// A variable's code is its 0-based position plus this step for each scope up the chain of parents.
    static constexpr int kParentStep = 0x10000;

    ktNameSpace();
    ktNameSpace(const ktNameSpace&) = delete;
    ktNameSpace& operator=(const ktNameSpace&) = delete;
    ~ktNameSpace() override;

    /// May be null; becomes null when the parent dies.
    void setParent(ktNameSpace* parent);
    ktNameSpace* getParent() const { return parent_; }

    /// The variable's code, or -1.
    int FindVariable(const KTString& name, bool searchParents = true) const;
    /// What a name means in the expression of a variable: its own name is that of a scope further up, if there is one.
    int FindWithin(const ktNamedVariable& variable, const KTString& name) const;
    /// Makes this the scope of a text that becomes the expression of the other scope's variable.
    void SetDefinedVariable(const ktNamedVariable* variable) { definedVariable_ = variable; }
    /// Null for an empty slot and for a code that names none, such as -1.
    ktNamedVariable* GetVariable(int code) const;
    /// The number of slots, empty ones included. Positions never move.
    int getSize() const { return static_cast<int>(variables_.size()); }

    /// Clears the preloaded mark of every variable.
    void PrepareToLoad();
    /// Deletes every variable.
    void unalloc();

    /// Advances with every change of a variable of this scope or its parents.
    std::int64_t GetPseudoTime() const {
        std::int64_t time = 0;
        for (const ktNameSpace* scope = this; scope; scope = scope->parent_) time += scope->ownTime_;
        return time;
    }
    /// What a name was found to mean, in any name space, holds for as long as this number stays the same.
    static std::uint64_t GetNamesVersion() { return namesVersion_; }

    ktEventSource& GetEventSource() { return eventSource_; }
    void OnEvent(ktEvent& event, int datum) override;

private:
    friend class ktNamedVariable;
    friend class ktNameSpaceSnapshot;

    int Find(const KTString& name, bool searchParents, const ktNamedVariable* passedOver) const;
    int AddVariable(ktNamedVariable* variable);
    void RemoveVariable(ktNamedVariable* variable);
    void RenameVariable(ktNamedVariable* variable, const KTString& name);
    bool Holds(const ktNamedVariable* variable) const;
    /// Puts a variable, or null, into a slot and returns what was there.
    ktNamedVariable* Exchange(int position, ktNamedVariable* variable);
    void NotifyVariableWillChange();
    void NotifyVariableChanged(ktNamedVariable* variable);
    void AdvanceTime() {
        ++ownTime_;
        ++ktNamedVariable::clock_;
    }

    static inline std::uint64_t namesVersion_ = 1;

    std::vector<ktNamedVariable*> variables_;
    std::vector<int> emptiedSlots_;
    std::unordered_multimap<std::string, int> positions_;
    std::int64_t ownTime_ = 1;
    ktNameSpace* parent_ = nullptr;
    const ktNamedVariable* definedVariable_ = nullptr;
    std::vector<ktNameSpace*> children_;
    ktNameSpaceSnapshot* restoredSnapshot_ = nullptr;
    ktEventSource eventSource_;
};

/// The variables of a name space at one moment, which can stand in for the present ones for a while. Raises no events.
class ktNameSpaceSnapshot {
public:
    explicit ktNameSpaceSnapshot(ktNameSpace* nameSpace);
    ktNameSpaceSnapshot(const ktNameSpaceSnapshot&) = delete;
    ktNameSpaceSnapshot& operator=(const ktNameSpaceSnapshot&) = delete;
    /// Puts the present back if need be.
    ~ktNameSpaceSnapshot();

    /// Takes the place of any other restored snapshot of the name space.
    void Restore();
    void Unrestore();

private:
    friend class ktNameSpace;

    struct SavedVariable {
        KTString name;
        std::optional<KTString> expression;
        std::complex<double> value;
        std::uint64_t changedAt;
    };

    ktNamedVariable* MakeStandIn(const SavedVariable& saved, int position) const;

    ktNameSpace* nameSpace_;
    bool restored_ = false;
    std::vector<std::optional<SavedVariable>> saved_;
    /// While restored: the present content of each replaced slot, by position.
    std::unordered_map<int, ktNamedVariable*> setAside_;
};
