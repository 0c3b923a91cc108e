#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "common/containers/points.h"
#include "editor/objects/ktappobject.h"

class ktAppPlacedObject;
class ktConstraint;
class ktHeldChange;

/// Keeps the constraints of one document true after every change, and takes a change back that cannot be reconciled.
/// Where that does not help, as after a change of a variable, those that contradict one another are left out until they
/// agree again. Which ones these are follows from the document alone.
///
/// From a KTEVT_START_PROP_CHANGES of the document, whose data2 is a bool*, to its KTEVT_FINISH_PROP_CHANGES, that flag
/// is set whenever the manager moves something.
class ktConstraintManager : private ktEventListener {
public:
    /// Nothing is solved while one of these lives.
    class Rest {
    public:
        explicit Rest(ktConstraintManager& manager) : manager_(manager) { ++manager_.rests_; }
        ~Rest() { --manager_.rests_; }
        Rest(const Rest&) = delete;
        Rest& operator=(const Rest&) = delete;

    private:
        ktConstraintManager& manager_;
    };

    explicit ktConstraintManager(ktDevice& document);
    ~ktConstraintManager() override;

    /// Those that hold the object, in the document's order.
    std::vector<ktConstraint*> CollectConstraints(const ktAppPlacedObject& object) const;

    /// "1 (Lock), 3 (Stacking)": those that keep the object where it is.
    KTString DescribeHolders(const ktAppPlacedObject& object) const;
    /// Names those that are left out, if there are any.
    void WarnOfContradictions() const { WarnOf(FindOutcome().leftOut); }

    /// Each is set when a change is taken back.
    void AddFailureFlag(bool* flag) { failureFlags_.push_back(flag); }
    void RemoveFailureFlag(bool* flag) { std::erase(failureFlags_, flag); }

    // For the document

    /// Before and after a change.
    void KeepState();
    void Solve();
    /// The change hears whether the constraints refuse it when they are solved next.
    void Await(std::shared_ptr<ktHeldChange> change);
    /// In a batch of the document: those that have been made since it began.
    const std::vector<std::shared_ptr<ktHeldChange>>& GetAwaited() const { return awaited_; }
    /// The warning is given when the constraints have been solved, unless they have put the parameter's formula back.
    void WarnWhenSolved(const ktAppPlacedObject& object, const ktParameter<double>& overwritten, KTString warning) {
        overwritings_.push_back({&object, &overwritten, std::move(warning)});
    }
    void WarnOfOverwritings();
    /// The object is about to go: so do its constraints, but a stack of more than two only loses it.
    void Release(ktAppPlacedObject& object);
    /// The constraint is about to go.
    void Forget(ktConstraint& constraint);

private:
    using Constraints = std::vector<const ktConstraint*>;
    using Places = std::unordered_map<ktAppPlacedObject*, std::unique_ptr<ktPlacementSnapshot>>;

    /// The constraints, and the objects that they hold.
    struct State {
        Places objects;
        std::unordered_map<ktConstraint*, std::unique_ptr<ktConstraint>> constraints;
        Constraints leftOut;
    };
    /// What comes of the constraints as they are now.
    struct Outcome {
        std::vector<std::pair<ktAppPlacedObject*, PointT<double>>> moves;
        Constraints leftOut;
    };

    /// Of a formula by a value
    struct Overwriting {
        const ktAppPlacedObject* object;
        const ktParameter<double>* parameter;
        KTString warning;
    };

    void OnEvent(ktEvent& event, int datum) override;
    State SaveState() const;
    void RestoreState(const State& state);
    Outcome FindOutcome(const State* only = nullptr) const;
    void Apply(const Outcome& outcome, const Places& before);
    void Refuse(const State& before);
    void WarnOf(const Constraints& leftOut) const;
    KTString Describe(const Constraints& constraints) const;

    ktDevice& document_;
    std::optional<State> kept_;
    std::vector<std::shared_ptr<ktHeldChange>> awaited_;
    std::vector<Overwriting> overwritings_;
    Places previewStarts_;  ///< where all was before a preview began
    std::vector<bool*> failureFlags_;
    bool* movedFlag_ = nullptr;
    int rests_ = 0;
};
