/*
 * Delivers events from sources to listeners by direct calls, and keeps both sides consistent when
 * either is changed or destroyed in the middle of a delivery. A live subscription is held by its
 * source and counted in the listener's link to that source, so the two must change together. While
 * a source is raising, removed entries are only marked, because the loop works by index; the
 * outermost raise purges them at its end. A per-thread chain of the raises in progress lets a
 * destructor tell the loops further up the call stack that their source or receiver is gone.
 */
#include "common/objects/ktevents.h"

#include <algorithm>
#include <functional>

#include "common/objects/ktobject.h"

// Has its value before any initialiser runs; the first id handed out is 23.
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
            // Cleared for each receiver, or a single delegation would carry the event down the
            // whole chain of delegates.
            event.delegated = false;
            listener->OnEvent(event, datum);
            if (!event.delegated) return;
            // A receiver that delegated and was then destroyed can no longer be asked, so the
            // delegate that Forget noted at its death takes over.
            listener = receiver_ ? receiver_->GetDelegate() : delegateOfDeadReceiver_;
        }
    }

    static void Forget(const ktEventSource& source) {
        for (Raise* raise = innermost; raise; raise = raise->outer_) {
            if (raise->source_ == &source) raise->source_ = nullptr;
        }
    }

    static void Forget(const ktEventListener& listener) {
        // Goes through the outer raises as well, since one listener may be the receiver in several
        // nested ones.
        for (Raise* raise = innermost; raise; raise = raise->outer_) {
            if (raise->receiver_ == &listener) {
                raise->receiver_ = nullptr;
                raise->delegateOfDeadReceiver_ = listener.GetDelegate();
            }
            // The delegate noted for a dead receiver may die too before the event reaches it.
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
    // Destructors of derived classes have already run, so receivers may use data1 only as a
    // ktEventSource.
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
        // The size is read anew on each pass, so a subscription that a receiver appends gets this
        // event too.
        const Subscription subscription = subscriptions_[i];
        if (subscription.removed) continue;
        if (subscription.id != ktEventListener::kEveryEvent && subscription.id != event.id) continue;
        raise.Deliver(event, subscription.listener, subscription.datum);
        if (!raise.SourceIsAlive()) {
            // The members no longer exist here, raiseDepth_ included, so only the caller's event
            // may still be touched.
            event.source = nullptr;
            return false;
        }
    }
    --raiseDepth_;
    PurgeUnlessRaising();
    return true;
}

bool ktEventSource::HasListeners() const {
    // An empty list gives false as well, because all_of holds when there are no elements.
    return !std::ranges::all_of(subscriptions_, &Subscription::removed);
}

void ktEventSource::RemoveAllListeners() {
    for (std::size_t i = subscriptions_.size(); i-- > 0;) {
        if (subscriptions_[i].removed) continue;
        // Called once for each live subscription, because the link counts them; the listener drops
        // the link at zero.
        subscriptions_[i].listener->ForgetSubscription(*this);
        MarkRemoved(i);
    }
    PurgeUnlessRaising();
}

bool ktEventSource::HasListener(const ktEventListener& listener) const {
    return std::ranges::any_of(subscriptions_, [&](const Subscription& subscription) {
        return subscription.listener == &listener && !subscription.removed;
    });
}

ktEventSource::Subscription* ktEventSource::FindSubscription(const ktEventListener& listener, int id, int datum,
                                                             int count) {
    // Entries that wait for the purge are not in count, so while there may be some the search goes
    // on to the front even after count has reached 0.
    const bool mayBeRemoved = firstRemoved_ < subscriptions_.size();
    for (std::size_t i = subscriptions_.size(); i-- > 0 && (count > 0 || mayBeRemoved);) {
        Subscription& subscription = subscriptions_[i];
        if (subscription.listener != &listener) continue;
        if (subscription.id == id && subscription.datum == datum) return &subscription;
        count -= !subscription.removed;
    }
    return nullptr;
}

int ktEventSource::RemoveListener(const ktEventListener& listener, int id, int count) {
    int remaining = 0;
    for (std::size_t i = subscriptions_.size(); i-- > 0 && count > 0;) {
        const Subscription& subscription = subscriptions_[i];
        if (subscription.listener != &listener || subscription.removed) continue;
        --count;
        // With live subscriptions to the ids 4, 6 and 0, removing id 4 marks one and returns 2:
        // the one to every event (0) stays. Removing id 0 marks all three and returns 0.
        if (id == ktEventListener::kEveryEvent || id == subscription.id)
            MarkRemoved(i);
        else
            ++remaining;
    }
    PurgeUnlessRaising();
    return remaining;
}

void ktEventSource::MarkRemoved(std::size_t i) {
    subscriptions_[i].removed = true;
    // Only a lower bound: when ListenTo revives an entry this stays put, and the next purge merely
    // starts too early.
    firstRemoved_ = std::min(firstRemoved_, i);
}

void ktEventSource::PurgeUnlessRaising() {
    // Erasing during a raise would shift later entries under the loop's index, and a listener
    // would miss the event.
    if (raiseDepth_ > 0 || firstRemoved_ >= subscriptions_.size()) return;
    const auto first = subscriptions_.begin() + firstRemoved_;
    subscriptions_.erase(std::remove_if(first, subscriptions_.end(), std::mem_fn(&Subscription::removed)),
                         subscriptions_.end());
    firstRemoved_ = kNone;
}

ktEventListener::~ktEventListener() {
    RemoveAllSources();
    // Must come while delegate_ is still set, because Forget reads it to let an event in progress
    // go on to the delegate.
    Raise::Forget(*this);
    setDelegate(nullptr);
    for (ktEventListener* delegator : delegators_) delegator->delegate_ = nullptr;
}

void ktEventListener::OnEvent(ktEvent& event, int datum) {
    if (handler_) handler_->OnEvent(event, datum);
}

void ktEventListener::ListenTo(ktEventSource& source, int id, int datum) {
    // A layer has thousands of listeners, and a document listens to thousands of objects: the shorter list tells.
    const bool isKnown =
        source.subscriptions_.size() < links_.size() ? source.HasListener(*this) : FindLink(source) != links_.end();
    // A new link starts at 0, so the search below then looks only for a removed entry to revive.
    Link& link = isKnown ? *FindLink(source) : links_.emplace_back(&source, 0);
    ktEventSource::Subscription* equal = source.FindSubscription(*this, id, datum, link.count);
    if (equal && !equal->removed) return;
    // Reviving the entry in place keeps the listener's old turn in the order of calls.
    if (equal)
        equal->removed = false;
    else
        source.subscriptions_.push_back({this, id, datum});
    ++link.count;
}

void ktEventListener::RemoveSource(ktEventSource& source, int id) {
    const auto link = FindLink(source);
    if (link == links_.end()) return;
    link->count = source.RemoveListener(*this, id, link->count);
    if (link->count == 0) links_.erase(link);
}

void ktEventListener::RemoveAllSources(int id) {
    // RemoveListener leaves links_ alone, so the loop may run over it; links that reached 0 go
    // afterwards.
    for (Link& link : links_) link.count = link.source->RemoveListener(*this, id, link.count);
    std::erase_if(links_, [](const Link& link) { return link.count == 0; });
}

/// From the back: what was subscribed last is mostly what is asked for, and what goes first.
std::vector<ktEventListener::Link>::iterator ktEventListener::FindLink(const ktEventSource& source) {
    const auto found =
        std::find_if(links_.rbegin(), links_.rend(), [&](const Link& link) { return link.source == &source; });
    return found == links_.rend() ? links_.end() : std::prev(found.base());
}

void ktEventListener::setDelegate(ktEventListener* delegate) {
    if (delegate_) std::erase(delegate_->delegators_, this);
    delegate_ = delegate;
    if (delegate_) delegate_->delegators_.push_back(this);
}

void ktEventListener::ForgetSubscription(const ktEventSource& source) {
    const auto link = FindLink(source);
    if (--link->count == 0) links_.erase(link);
}

void RaisePropChanged(ktEventSource& source) {
    // Skips the second event when a receiver of the first destroyed the source.
    if (source.RaiseEvent(KTEVT_PROPCHANGED)) source.RaiseEvent(KTEVT_CHANGED);
}
