#pragma once

#include <memory>
#include <vector>

#include "common/files/sfhandler.h"
#include "common/objects/ktchecksum.h"
#include "common/text/ktstring.h"

class WGuide;
class ktProjectNode;

/// Stands for all that decides the modes of the guide at `weight` between the two. Either may be null.
CheckSum MakeIntWGKey(WGuide* first, WGuide* second, double weight);

/// The waveguides of a circuit that are no nodes of the project: those inside tapers and building blocks, and those of
/// dispersive sections at other wavelengths. They are kept, with their solved modes, for as long as runs use them.
///
/// A copy lives until the second pruning after it was last asked for.
class IntWGList : public KTObject {
public:
    IntWGList();
    ~IntWGList() override;

    /// The node that is told when the stored state has changed; may be null.
    void SetOwnerNode(ktProjectNode* node) { ownerNode_ = node; }
    /// The root of the state files of the list and its copies, for the project's side file.
    SFHandler& GetSFHandler() { return handler_; }

    /// A copy of the guide for the present values of its variables. Null with the reason in `error`.
    WGuide* GetWGCopy(WGuide* guide);
    /// The guide at `weight` (0 to 1) from left to right. Null with the reason in `error`.
    WGuide* GetWeighted(WGuide& left, WGuide& right, double weight);

    /// Null when there is none.
    WGuide* Find(const CheckSum& key);
    /// Keeps a copy of `first`, moved by `weight` towards `second` unless that is null. Null when that fails.
    WGuide* Add(const CheckSum& key, WGuide& first, WGuide* second = nullptr, double weight = 0);
    int GetCount() const { return static_cast<int>(entries_.size()); }

    /// After a run: drops the copies that nobody has asked for since the last pruning.
    void PruneUnused();

protected:
    void OnSaveState(FILE* file) override;
    bool OnLoadState(FILE* file, int version) override;

private:
    struct IntWGEntry;

    void AnnounceNames();

    SFHandler handler_;
    std::vector<std::unique_ptr<IntWGEntry>> entries_;
    std::vector<KTString> names_;  ///< under which copies have stored their modes, also in earlier sessions
    ktProjectNode* ownerNode_ = nullptr;
};
