#include "common/objects/ktevents.h"

#include <algorithm>

#include "common/objects/ktobject.h"

constinit int ktEventIDServer::msCurrentEventID = ktEventIDServer::kLastFixedID;

namespace {

/// A raise in progress. Sources and listeners that die take themselves out of it.
class Raise {
public:
    explicit Raise(ktEventSource& source) : source_(&source), outer_(innermost) { innermost = this; }
    ~Raise() { innermost = outer_; }
    Raise(const Raise&) = delete;
    Raise& operator=(const Raise&) = delete;

    bool SourceIsAlive() const { return source_ != nullptr; }

    /// Calls the listener, and then its delegates for as long as each passes the event on.
    void Deliver(ktEvent& event, ktEventListener* listener, int datum) {
        while (listener && SourceIsAlive()) {
            receiver_ = listener;
            event.delegated = false;
            listener->OnEvent(event, datum);
            if (!event.delegated) return;
            listener = receiver_ ? receiver_->GetDelegate() : delegateOfDeadReceiver_;
        }
    }

    static void Forget(const ktEventSource& source) {
        for (Raise* raise = innermost; raise; raise = raise->outer_) {
            if (raise->source_ == &source) raise->source_ = nullptr;
        }
    }

    static void Forget(const ktEventListener& listener) {
        for (Raise* raise = innermost; raise; raise = raise->outer_) {
            if (raise->receiver_ == &listener) {
                raise->receiver_ = nullptr;
                raise->delegateOfDeadReceiver_ = listener.GetDelegate();
            }
            if (raise->delegateOfDeadReceiver_ == &listener) raise->delegateOfDeadReceiver_ = nullptr;
        }
    }

private:
    static constinit inline thread_local Raise* innermost = nullptr;

    ktEventSource* source_;
    ktEventListener* receiver_ = nullptr;
    ktEventListener* delegateOfDeadReceiver_ = nullptr;
    Raise* outer_;
};

}  // namespace

ktEventSource::~ktEventSource() {
    RaiseEvent(KTEVT_DELETING, this);
    RemoveAllListeners();
    Raise::Forget(*this);
}

bool ktEventSource::RaiseEvent(ktEvent& event) {
    Raise raise(*this);
    event.source = this;
    ++raiseDepth_;
    // By index and by copy, because a receiver may add subscriptions.
    for (std::size_t i = 0; i < subscriptions_.size(); ++i) {
        const Subscription subscription = subscriptions_[i];
        if (subscription.removed) continue;
        if (subscription.id != ktEventListener::kEveryEvent && subscription.id != event.id) continue;
        raise.Deliver(event, subscription.listener, subscription.datum);
        if (!raise.SourceIsAlive()) {
            event.source = nullptr;
            return false;
        }
    }
    --raiseDepth_;
    PurgeUnlessRaising();
    return true;
}

bool ktEventSource::HasListeners() const {
    return !std::ranges::all_of(subscriptions_, &Subscription::removed);
}

void ktEventSource::RemoveAllListeners() {
    for (Subscription& subscription : subscriptions_) {
        if (subscription.removed) continue;
        subscription.listener->RemoveSourceElt(*this);
        subscription.removed = purgePending_ = true;
    }
    PurgeUnlessRaising();
}

bool ktEventSource::Revive(const ktEventListener& listener, int id, int datum) {
    for (Subscription& subscription : subscriptions_) {
        if (subscription.listener == &listener && subscription.id == id && subscription.datum == datum) {
            subscription.removed = false;
            return true;
        }
    }
    return false;
}

int ktEventSource::RemoveListener(ktEventListener& listener, int id) {
    int remaining = 0;
    for (Subscription& subscription : subscriptions_) {
        if (subscription.listener != &listener || subscription.removed) continue;
        if (id == ktEventListener::kEveryEvent || id == subscription.id)
            subscription.removed = purgePending_ = true;
        else
            ++remaining;
    }
    PurgeUnlessRaising();
    return remaining;
}

void ktEventSource::PurgeUnlessRaising() {
    if (raiseDepth_ > 0 || !purgePending_) return;
    std::erase_if(subscriptions_, [](const Subscription& subscription) { return subscription.removed; });
    purgePending_ = false;
}

ktEventListener::~ktEventListener() {
    RemoveAllSources();
    Raise::Forget(*this);
    setDelegate(nullptr);
    for (ktEventListener* delegator : delegators_) delegator->delegate_ = nullptr;
}

void ktEventListener::OnEvent(ktEvent& event, int datum) {
    if (handler_) handler_->OnEvent(event, datum);
}

void ktEventListener::ListenTo(ktEventSource& source, int id, int datum) {
    const bool isKnown = std::ranges::find(sources_, &source) != sources_.end();
    if (!isKnown) sources_.push_back(&source);
    // Spares the thousands of listeners of a busy source the search through one another.
    const bool mayBeSubscribed = isKnown || source.purgePending_;
    if (!mayBeSubscribed || !source.Revive(*this, id, datum)) source.subscriptions_.push_back({this, id, datum});
}

void ktEventListener::RemoveSource(ktEventSource& source, int id) {
    if (source.RemoveListener(*this, id) == 0) RemoveSourceElt(source);
}

void ktEventListener::RemoveAllSources(int id) {
    std::erase_if(sources_, [&](ktEventSource* source) { return source->RemoveListener(*this, id) == 0; });
}

void ktEventListener::setDelegate(ktEventListener* delegate) {
    if (delegate_) std::erase(delegate_->delegators_, this);
    delegate_ = delegate;
    if (delegate_) delegate_->delegators_.push_back(this);
}

void ktEventListener::RemoveSourceElt(ktEventSource& source) {
    std::erase(sources_, &source);
}

void RaisePropChanged(ktEventSource& source) {
    if (source.RaiseEvent(KTEVT_PROPCHANGED)) source.RaiseEvent(KTEVT_CHANGED);
}
