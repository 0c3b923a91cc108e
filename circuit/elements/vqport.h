#pragma once

#include "circuit/elements/vqterminal.h"

class VqLink;
class VqMonitor;
class VqOptoSource;
class VqPortRef;
class VqSection;

/// Where light enters and leaves an element. It carries at most one link, one source and one monitor.
class VqPort : public VqTerminal {
    KT_DECLARE_CLASS(VqPort)
public:
    /// A point so near a port hits its element.
    static constexpr double kHitRadius = 0.07;

    explicit VqPort(bool lhs = true) : lhs_(lhs) {}
    ~VqPort() override;

    const char* GetTypeName() const override { return "port"; }
    bool IsLHS() const { return lhs_; }
    /// The left-hand ports come first, each side from the top.
    int GetPortIndex() const { return GetIndex(); }
    int GetIndex() const override;
    ktPlanPoint GetDirection() const override;
    /// That direction in degrees: 0, 90, 180 or -90.
    double GetFacingAngle() const;

    // Each is null when there is none.
    VqLink* GetLink() const;
    VqOptoSource* GetOptoSource() const;
    VqMonitor* GetMonitor() const;
    /// At the other end of its link.
    VqPort* GetLinkedPort() const;
    /// The element of that port, if it is a section.
    VqSection* GetLinkedSection() const;
    /// The port of a building-block reference that stands for this one.
    VqPortRef* GetPortRef() const { return reference_; }

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

private:
    friend class VqPortRef;

    bool lhs_;
    VqPortRef* reference_ = nullptr;
};

/// A port of a building-block reference, which stands for a labelled port of the circuit inside.
class VqPortRef : public VqPort {
    KT_DECLARE_CLASS(VqPortRef)
public:
    explicit VqPortRef(bool lhs = true) : VqPort(lhs) {}
    ~VqPortRef() override { SetTargetPort(nullptr); }

    const char* GetTypeName() const override { return "portRef"; }
    /// Null in a copy, and when the target is gone.
    VqPort* GetTargetPort() const { return target_; }
    void SetTargetPort(VqPort* target);
    bool IsLost() const override { return !target_; }

private:
    VqPort* target_ = nullptr;
};
