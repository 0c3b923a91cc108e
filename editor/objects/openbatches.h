#pragma once

#include <cstddef>
#include <memory>
#include <vector>

class ktAppObject;
class ktHeldChange;

/// The changes of one document that have begun and not ended: one for each StartChange of an object in it that waits
/// for its FinishChange, the newest last.
class ktOpenBatches {
public:
    ktOpenBatches();
    ~ktOpenBatches();

    std::size_t GetCount() const { return batches_.size(); }
    /// Finishes the newest ones until so many are left.
    void CloseDownTo(std::size_t count);

    /// Whether a client of the command server has begun one, and is still connected.
    bool HasClientsOnes() const;
    /// Whether a client has begun one and left. A script may use a connection for each statement, so nothing ends them
    /// before the user goes on.
    bool HasLeftOnes() const;
    void FinishLeftOnes();

    // For the objects

    bool HasOneOf(const ktAppObject& object) const;
    /// `held` may be null.
    void Add(ktAppObject& object, std::shared_ptr<ktHeldChange> held);
    /// What came with the newest one of the object.
    std::shared_ptr<ktHeldChange> GetHeld(const ktAppObject& object) const;
    /// Takes out the newest one of the object, and hands back what came with it.
    std::shared_ptr<ktHeldChange> Take(const ktAppObject& object);
    /// The object is going.
    void Forget(const ktAppObject& object);

private:
    struct Batch {
        ktAppObject* object;
        std::shared_ptr<ktHeldChange> held;
        int client;  ///< of the command server, by its number; 0 for the user

        bool IsClientConnected() const;
        bool WasLeft() const { return client != 0 && !IsClientConnected(); }
    };

    std::vector<Batch> batches_;
};
