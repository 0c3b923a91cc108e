#include <gtest/gtest.h>

#include <functional>

#include "common/objects/ktevents.h"
#include "common/objects/ktobject.h"

namespace {

/// Notes "name id/datum " for each event, then reacts.
class Watcher : public ktEventListener {
public:
    Watcher(std::string name, std::string& log) : name_(std::move(name)), log_(log) {}

    void OnEvent(ktEvent& event, int datum) override {
        log_ += name_ + std::to_string(event.id) + "/" + std::to_string(datum) + " ";
        // A copy, since the reaction may destroy this watcher.
        if (const auto react = reaction) react(event);
    }

    std::function<void(ktEvent&)> reaction;

private:
    std::string name_;
    std::string& log_;
};

class Events : public testing::Test {
protected:
    std::string Raise(int id) {
        source->RaiseEvent(id);
        return std::exchange(log, "");
    }

    std::string log;
    std::unique_ptr<ktEventSource> source = std::make_unique<ktEventSource>();
    std::unique_ptr<Watcher> a = std::make_unique<Watcher>("a", log);
    std::unique_ptr<Watcher> b = std::make_unique<Watcher>("b", log);
};

TEST_F(Events, ArriveInOrderOfSubscriptionOnceForEachFilterAndDatum) {
    b->ListenTo(*source, KTEVT_CHANGED, 1);
    a->ListenTo(*source);
    b->ListenTo(*source, KTEVT_CHANGED, 1);
    b->ListenTo(*source, KTEVT_CHANGED, 2);
    RaisePropChanged(*source);
    EXPECT_EQ(log, "a4/0 b6/1 a6/0 b6/2 ");
}

TEST_F(Events, RemovingOneFilterLeavesTheOtherUntilTheListenerDies) {
    a->ListenTo(*source, 1);
    a->ListenTo(*source, 2);
    a->RemoveSource(*source, 1);
    EXPECT_EQ(Raise(1), "");
    EXPECT_EQ(Raise(2), "a2/0 ");
    a.reset();
    EXPECT_FALSE(source->HasListeners());
}

TEST_F(Events, ResubscribingDuringARaiseKeepsThePlace) {
    a->ListenTo(*source);
    b->ListenTo(*source);
    a->reaction = [&](ktEvent&) {
        a->RemoveAllSources();
        a->ListenTo(*source);
    };
    EXPECT_EQ(Raise(1), "a1/0 b1/0 ");
    EXPECT_EQ(Raise(2), "a2/0 b2/0 ");
}

TEST_F(Events, AReceiverMayDestroyALaterOne) {
    a->ListenTo(*source);
    b->ListenTo(*source);
    a->reaction = [&](ktEvent&) { b.reset(); };
    EXPECT_EQ(Raise(1), "a1/0 ");
}

TEST_F(Events, AReceiverMayDestroyTheSourceInANestedRaise) {
    a->ListenTo(*source);
    b->ListenTo(*source);
    a->reaction = [&](ktEvent& event) {
        if (event.id == KTEVT_PROPCHANGED) source->RaiseEvent(KTEVT_WILL_DELETE);
        if (event.id == KTEVT_WILL_DELETE) source.reset();
    };
    RaisePropChanged(*source);
    EXPECT_EQ(log, "a4/0 a9/0 a10/0 b10/0 ");
}

TEST_F(Events, ADelegateGetsWhatIsPassedOnEvenByADyingReceiver) {
    a->ListenTo(*source, 0, 7);
    a->setDelegate(b.get());
    EXPECT_EQ(Raise(1), "a1/7 ");
    b->reaction = [](ktEvent& event) { event.Delegate(); };
    a->reaction = [&](ktEvent& event) {
        event.Delegate();
        if (event.id == 3) a.reset();
    };
    EXPECT_EQ(Raise(2), "a2/7 b2/7 ");
    EXPECT_EQ(Raise(3), "a3/7 b3/7 ");
}

TEST_F(Events, ADeadDelegateGetsNothing) {
    a->ListenTo(*source);
    a->setDelegate(b.get());
    a->reaction = [&](ktEvent& event) {
        event.Delegate();
        a.reset();
        b.reset();
    };
    EXPECT_EQ(Raise(1), "a1/0 ");
}

TEST_F(Events, AHandlerHearsOfANodesEndButNotOfItsCopys) {
    struct Handler : KTObject {
        void OnEvent(ktEvent& event, int) override { deleted.push_back(event.data1); }
        std::vector<void*> deleted;
    } handler;
    ktEventListener listener;
    listener.setEventHandler(handler);
    auto node = std::make_unique<ktEventNode>();
    void* const sourcePart = static_cast<ktEventSource*>(node.get());
    listener.ListenTo(*node, KTEVT_DELETING);
    std::make_unique<ktEventNode>(*node).reset();
    node.reset();
    EXPECT_EQ(handler.deleted, std::vector{sourcePart});
}

}  // namespace
