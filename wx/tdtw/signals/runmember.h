#pragma once

#include <functional>
#include <vector>

#include "wx/tdtw/signals/runsettings.h"

class RunListBase;

/// Tells an object of a circuit that a statement has changed one of its signals or instruments, unless that has failed.
/// Else the project would not count as modified, and an undo would lose the change. The owner may be null.
void AnnounceChangeTo(KTObject* owner);

/// A signal or an instrument: it belongs to an object of the circuit, and the run settings list it.
/// One that is destroyed leaves that list by itself. Copies have neither owner nor list.
class RunMember : public RunConfigured {
public:
    RunMember() = default;
    RunMember(const RunMember&) : RunConfigured() {}
    RunMember& operator=(const RunMember&) { return *this; }
    ~RunMember() override;

    /// `name` is the owner's own member, so that renaming needs no second call.
    virtual void SetOwner(KTObject& owner, const KTString& name);
    /// Both are null without an owner.
    KTObject* GetOwner() const { return owner_; }
    const KTString* GetOwnerName() const { return ownerName_; }
    /// The owner's name for a message; empty without one.
    const char* OwnerText() const;
    /// That of the owner.
    ktNameSpace* GetNameSpace() override { return owner_ ? owner_->GetNameSpace() : nameSpace; }
    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

    /// What it carries from step to step, for a saved state.
    virtual KTString GetCarriedLines();
    /// Takes it up again and out of these lines, if they hold it under the same name and settings. Only once prepared.
    virtual void GoOnFrom(KTString& carriedLines);

protected:
    /// An average or a phase, for instance.
    virtual std::vector<double*> GetCarriedValues() { return {}; }
    /// What tells it from the other members of its owner.
    virtual KTString GetCarriedName() const { return getClassName(); }

private:
    friend class RunListBase;

    KTString CarriedHead() const;

    KTObject* owner_ = nullptr;
    const KTString* ownerName_ = nullptr;
    RunListBase* list_ = nullptr;
};

class RunListBase {
public:
    /// Called after a member has left because it is being destroyed.
    std::function<void()> onLoss;

protected:
    RunListBase() = default;
    RunListBase(const RunListBase&) = delete;
    RunListBase& operator=(const RunListBase&) = delete;
    ~RunListBase() = default;

    void Enrol(RunMember& member);
    static void Release(RunMember& member) { member.list_ = nullptr; }

private:
    friend class RunMember;

    virtual void Erase(const RunMember& member) = 0;
};

/// Signals or instruments that others own, in order. It never holds one that is gone.
template <class Member>
class RunList final : public RunListBase {
public:
    RunList() = default;
    ~RunList() { clear(); }

    /// The member leaves the list that it was in.
    void append(Member* member) {
        Enrol(*member);
        members_.push_back(member);
    }
    void clear() {
        for (Member* member : members_) Release(*member);
        members_.clear();
    }

    int size() const { return static_cast<int>(members_.size()); }
    bool empty() const { return members_.empty(); }
    /// Counted from 1; null outside the list.
    Member* operator[](int position) const {
        return position >= 1 && position <= size() ? members_[position - 1] : nullptr;
    }
    auto begin() const { return members_.begin(); }
    auto end() const { return members_.end(); }

private:
    void Erase(const RunMember& member) override {
        std::erase_if(members_, [&](const RunMember* each) { return each == &member; });
    }

    std::vector<Member*> members_;
};
