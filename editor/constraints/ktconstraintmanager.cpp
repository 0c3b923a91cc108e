#include "editor/constraints/ktconstraintmanager.h"

#include <algorithm>

#include "editor/constraints/ktconstraints.h"
#include "editor/document/ktdevice.h"
#include "editor/history/trial.h"
#include "editor/objects/ktcopymap.h"
#include "ui/application/ktappbase.h"
#include "ui/scripting/ktcommandobject.h"

ktConstraintManager::ktConstraintManager(ktDevice& document) : document_(document) {
    ListenTo(document.GetEventNode(), KTEVT_START_PROP_CHANGES);
    ListenTo(document.GetEventNode(), KTEVT_FINISH_PROP_CHANGES);
}

ktConstraintManager::~ktConstraintManager() = default;

void ktConstraintManager::OnEvent(ktEvent& event, int) {
    movedFlag_ = event.id == KTEVT_START_PROP_CHANGES ? static_cast<bool*>(event.data2) : nullptr;
}

std::vector<ktConstraint*> ktConstraintManager::CollectConstraints(const ktAppPlacedObject& object) const {
    std::vector<ktConstraint*> found;
    for (const auto& constraint : document_.GetConstraints())
        if (std::ranges::count(constraint->GetObjects(), &object) > 0) found.push_back(constraint.get());
    return found;
}

void ktConstraintManager::KeepState() {
    if (rests_ > 0 || kept_) return;
    kept_.emplace();
    for (const auto& constraint : document_.GetConstraints()) {
        ktCopyMap map;
        kept_->constraints[constraint.get()] = ktCopyOf(*constraint, map);
        for (ktAppPlacedObject* object : constraint->GetObjects())
            if (!kept_->objects.contains(object)) kept_->objects[object] = object->SavePlacementSnapshot();
    }
}

void ktConstraintManager::Solve() {
    if (rests_ > 0) return;
    KeepState();
    const Rest atWork(*this);
    // The objects of a constraint that is new have not been kept, but the solver is about to move them.
    for (const auto& constraint : document_.GetConstraints())
        for (ktAppPlacedObject* object : constraint->GetObjects())
            if (!kept_->objects.contains(object)) kept_->objects[object] = object->SavePlacementSnapshot();

    // A chain of n constraints settles in n passes at most, and one more finds nothing to move.
    std::size_t passes = 0;
    while (EnforceAll()) {
        if (movedFlag_) *movedFlag_ = true;
        if (++passes <= document_.GetConstraints().size()) continue;
        TakeBack();
        break;
    }
    kept_.reset();
}

bool ktConstraintManager::EnforceAll() {
    bool moved = false;
    for (const auto& constraint : document_.GetConstraints())
        if (std::ranges::none_of(constraint->GetObjects(), &ktAppObject::IsMisshapen)) moved |= constraint->Enforce();
    return moved;
}

void ktConstraintManager::TakeBack() {
    const KeptState kept = *std::exchange(kept_, std::nullopt);
    const auto putBack = [&] {
        for (const auto& [object, snapshot] : kept.objects) object->RestorePlacementSnapshot(*snapshot);
    };
    putBack();
    for (int i = static_cast<int>(document_.GetConstraints().size()); i >= 1; --i) {
        ktConstraint* constraint = document_.GetConstraints()[i - 1].get();
        if (const auto before = kept.constraints.find(constraint); before != kept.constraints.end()) {
            const ktChange change(*constraint);
            constraint->DeepCopyFrom(*before->second);
        } else {
            document_.RemoveConstraint(i);
        }
    }
    for (bool* flag : failureFlags_) *flag = true;
    const ktCommandObject* commands = ktAppBase::getCommandObj();
    const bool isStatement = (commands && commands->getExecuteDepth() > 0) || ktIsTrialGoingOn();
    if (!isStatement) return;
    // A statement is not to blame for constraints that contradicted one another before it.
    if (EnforceAll())
        putBack();
    else
        error.set("The changes could not be made because they were inconsistent with other constraints.\n");
}

void ktConstraintManager::Release(ktAppPlacedObject& object) {
    const auto without = [&](ktConstraint& constraint) {
        std::vector<ktAppPlacedObject*> objects = constraint.GetObjects();
        std::erase(objects, &object);
        constraint.SetObjects(std::move(objects));
    };
    for (ktConstraint* constraint : CollectConstraints(object)) {
        if (constraint->GetNumObjects() <= 2) {
            document_.RemoveConstraint(ktIndexIn(document_.GetConstraints(), constraint));
            continue;
        }
        without(*constraint);
        if (kept_ && kept_->constraints.contains(constraint)) without(*kept_->constraints[constraint]);
    }
    if (kept_) kept_->objects.erase(&object);
}

void ktConstraintManager::Forget(ktConstraint& constraint) {
    if (kept_) kept_->constraints.erase(&constraint);
}
