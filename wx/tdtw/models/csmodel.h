#pragma once

#include "common/containers/list.h"
#include "wx/tdtw/models/announcing.h"

class TextBlock;

/// The path of the current from the contacts to one active layer.
class CSModelConnection : public Announcing<> {
    KT_DECLARE_CLASS(CSModelConnection)

public:
    bool EqualsTo(const KTObject& other) const override;

    double r = 0;  ///< ohm um^2
    // Kept in the record; no run uses them.
    int unusedIndex = 1;
    double unusedValue = 0;

protected:
    void OnPublish() override;
};

/// The current flow of an active section: one connection for each active layer.
class CSModelA : public Announcing<> {
    KT_DECLARE_CLASS(CSModelA)

public:
    static constexpr const char* kBlockType = "csmodela";

    void Clear();
    bool EqualsTo(const KTObject& other) const override;
    bool ReadTB(TextBlock& block);
    bool WriteTB(TextBlock& block) const;
    /// Whether every resistance is positive; if not, `error` says so.
    bool Check() const;

    List<CSModelConnection> connections;
    // Kept in the record; no run uses them.
    double relLeakRate = 0;
    double spreadLength = 0;  ///< um

protected:
    void OnPublish() override;
};
