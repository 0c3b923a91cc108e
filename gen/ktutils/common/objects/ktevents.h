#pragma once

#include <vector>

class KTObject;
class ktEventListener;
class ktEventSource;

inline constexpr int KTEVT_START_PROP_CHANGES = 1;
inline constexpr int KTEVT_FINISH_PROP_CHANGES = 2;
inline constexpr int KTEVT_PROP_WILL_CHANGE = 3;
inline constexpr int KTEVT_PROPCHANGED = 4;
inline constexpr int KTEVT_WILL_CHANGE = 5;
inline constexpr int KTEVT_CHANGED = 6;
inline constexpr int KTEVT_OBJDELETING = 7;
inline constexpr int KTEVT_WILL_REMOVE = 8;
inline constexpr int KTEVT_WILL_DELETE = 9;
inline constexpr int KTEVT_DELETING = 10;
inline constexpr int KTEVT_CHILD_INSERTED = 11;
inline constexpr int KTEVT_MOVED_UP = 12;
inline constexpr int KTEVT_MOVED_DOWN = 13;
inline constexpr int KTEVT_NAME_SPACE_VARIABLE_WILL_CHANGE = 14;
inline constexpr int KTEVT_NAME_SPACE_VARIABLE_CHANGED = 15;

/// Hands out event ids; may be called from the initialiser of a global.
class ktEventIDServer {
public:
    /// The ids 16 to 22 are the constants of the variables node's events.
    static constexpr int kLastFixedID = 22;

    static int GetEventID() { return ++msCurrentEventID; }

private:
    static int msCurrentEventID;
};

/// What a source tells its listeners. The meaning of the data depends on the id.
class ktEvent {
public:
    explicit ktEvent(int id, void* data1 = nullptr, void* data2 = nullptr) : id(id), data1(data1), data2(data2) {}

    /// Called by a receiver to have the event passed on to its delegate.
    void Delegate() { delegated = true; }
    ktEventSource* getSource() const { return source; }

    int id;
    void* data1;
    void* data2;
    bool delegated = false;
    ktEventSource* source = nullptr;
};

/// Raises events: calls its listeners at once, in the order of their subscription. A receiver may subscribe,
/// unsubscribe, raise further events and destroy listeners or the source. Copies carry no subscriptions.
class ktEventSource {
public:
    ktEventSource() = default;
    ktEventSource(const ktEventSource&) {}
    ktEventSource& operator=(const ktEventSource&) { return *this; }
    /// Raises KTEVT_DELETING with the source as data1.
    virtual ~ktEventSource();

    /// False when a receiver destroyed the source.
    bool RaiseEvent(ktEvent& event);
    bool RaiseEvent(int id, void* data1 = nullptr, void* data2 = nullptr) {
        if (subscriptions_.empty()) return true;
        ktEvent event(id, data1, data2);
        return RaiseEvent(event);
    }

    bool HasListeners() const;
    void RemoveAllListeners();

private:
    friend class ktEventListener;

    struct Subscription {
        ktEventListener* listener;
        int id;
        int datum;
        bool removed = false;
    };

    // The listener tells how many subscriptions it has here, so that no search goes on when all are seen.

    bool HasListener(const ktEventListener& listener) const;
    /// Live or removed; null when there is none.
    Subscription* FindSubscription(const ktEventListener& listener, int id, int datum, int count);
    /// Returns how many of them remain.
    int RemoveListener(const ktEventListener& listener, int id, int count);
    void MarkRemoved(std::size_t i);
    void PurgeUnlessRaising();

    static constexpr std::size_t kNone = -1;

    std::vector<Subscription> subscriptions_;
    std::size_t firstRemoved_ = kNone;  ///< or one before it
    int raiseDepth_ = 0;
};

/// Receives events, in an override of OnEvent or in that of its handler. Copies carry no subscriptions.
class ktEventListener {
public:
    static constexpr int kEveryEvent = 0;

    ktEventListener() = default;
    ktEventListener(const ktEventListener&) {}
    ktEventListener& operator=(const ktEventListener&) { return *this; }
    virtual ~ktEventListener();

    /// Passes the event to the handler, if there is one.
    virtual void OnEvent(ktEvent& event, int datum);

    /// The datum comes back with each event. Subscribing again with the same id and datum changes nothing.
    void ListenTo(ktEventSource& source, int id = kEveryEvent, int datum = 0);
    void ListenTo(ktEventSource* source, int id = kEveryEvent, int datum = 0) {
        if (source) ListenTo(*source, id, datum);
    }
    void RemoveSource(ktEventSource& source, int id = kEveryEvent);
    void RemoveSource(ktEventSource* source, int id = kEveryEvent) {
        if (source) RemoveSource(*source, id);
    }
    void RemoveAllSources(int id = kEveryEvent);

    /// The handler, usually the listener's owner, must outlive the subscriptions.
    void setEventHandler(KTObject& handler) { handler_ = &handler; }
    /// May be null. A delegate that is destroyed is forgotten.
    void setDelegate(ktEventListener* delegate);
    ktEventListener* GetDelegate() const { return delegate_; }

private:
    friend class ktEventSource;

    struct Link {
        ktEventSource* source;
        int count;  ///< of live subscriptions
    };

    std::vector<Link>::iterator FindLink(const ktEventSource& source);
    void ForgetSubscription(const ktEventSource& source);

    std::vector<Link> links_;                   // oldest first
    std::vector<ktEventListener*> delegators_;  // the listeners whose delegate this one is
    ktEventListener* delegate_ = nullptr;
    KTObject* handler_ = nullptr;
};

/// A listener that is a source as well.
class ktEventNode : public ktEventListener, public ktEventSource {};

/// Raises KTEVT_PROPCHANGED, then KTEVT_CHANGED.
void RaisePropChanged(ktEventSource& source);
inline void RaisePropChanged(ktEventSource* source) {
    if (source) RaisePropChanged(*source);
}
