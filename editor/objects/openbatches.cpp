#include "editor/objects/openbatches.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "common/network/ktserver.h"
#include "editor/constraints/ktheldchange.h"
#include "editor/objects/ktappobject.h"
#include "ui/application/ktappbase.h"
#include "ui/scripting/ktcommandobject.h"

namespace {

int GetWaitingClient() {
    const ktCommandObject* commands = ktAppBase::getCommandObj();
    return commands && commands->IsClientWaiting() ? commandServer.clientCount() : 0;
}

}  // namespace

ktOpenBatches::ktOpenBatches() = default;
ktOpenBatches::~ktOpenBatches() = default;

bool ktOpenBatches::Batch::IsClientConnected() const {
    return commandServer.isConnected() && commandServer.clientCount() == client;
}

void ktOpenBatches::CloseDownTo(std::size_t count) {
    while (batches_.size() > count) batches_.back().object->FinishChange();
}

bool ktOpenBatches::HasClientsOnes() const {
    return std::ranges::any_of(batches_, &Batch::IsClientConnected);
}

bool ktOpenBatches::HasLeftOnes() const {
    return std::ranges::any_of(batches_, &Batch::WasLeft);
}

void ktOpenBatches::FinishLeftOnes() {
    while (HasLeftOnes()) std::ranges::find_if(batches_, &Batch::WasLeft)->object->FinishChange();
}

bool ktOpenBatches::HasOneOf(const ktAppObject& object) const {
    return std::ranges::count(batches_, &object, &Batch::object) > 0;
}

void ktOpenBatches::Add(ktAppObject& object, std::shared_ptr<ktHeldChange> held) {
    batches_.emplace_back(&object, std::move(held), GetWaitingClient());
}

std::shared_ptr<ktHeldChange> ktOpenBatches::GetHeld(const ktAppObject& object) const {
    const auto newest = std::ranges::find(batches_.rbegin(), batches_.rend(), &object, &Batch::object);
    return newest == batches_.rend() ? nullptr : newest->held;
}

std::shared_ptr<ktHeldChange> ktOpenBatches::Take(const ktAppObject& object) {
    const auto newest = std::ranges::find(batches_.rbegin(), batches_.rend(), &object, &Batch::object);
    std::shared_ptr<ktHeldChange> held = std::move(newest->held);
    batches_.erase(std::next(newest).base());
    return held;
}

void ktOpenBatches::Forget(const ktAppObject& object) {
    std::erase_if(batches_, [&](const Batch& batch) { return batch.object == &object; });
}
