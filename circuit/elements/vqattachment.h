#pragma once

#include <array>
#include <functional>
#include <optional>
#include <span>

#include "circuit/elements/vqterminal.h"

/// A terminal as statements and records name it: the index of its element in the circuit, and its own on the element.
struct VqTerminalAddress {
    int object = 0;
    int terminal = 0;
};

/// What sits on terminals of elements and follows them. In the circuit's list it stands behind those elements.
class VqAttachment : public VqObject {
public:
    enum class Terminals { kPorts, kContacts };

    ~VqAttachment() override;

    /// One or two. In a circuit none of them is null.
    std::span<VqTerminal* const> GetEnds() const { return std::span(ends_).first(numEnds_); }
    bool IsAttached() const;
    /// Takes one address for each end, in the circuit that is its parent. False, with the reason in `error`, when a
    /// terminal does not exist or is taken; then it is not attached.
    bool AttachAt(std::span<const VqTerminalAddress> addresses);
    /// Goes to where its terminals are now.
    virtual void Reposition() = 0;
    virtual bool IsAtHomePosition(double z, double x) const;

    /// Is told the title and the text of the message for an attachment that is left out of a copy to the clipboard,
    /// because an element of it is. Unless a window sets this, the text is a warning.
    static inline std::function<void(const KTString& title, const KTString& text)> onNotCopied;

    void CopyToClipboard() override;
    /// The copy sits on the copies of the elements. Where the map has none it sits on the originals, behind the source,
    /// and takes nothing over.
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    void OnPaste(ktDevice& circuit) override;
    int GetVersionMinor() const override { return 1; }

protected:
    VqAttachment(Terminals terminals, int numEnds) : terminals_(terminals), numEnds_(numEnds) {}

    /// Whether that end may not go there, because of what sits there or of the ends before it.
    virtual bool IsTaken(const VqTerminal& terminal) const = 0;
    /// What help texts and messages call its kind.
    virtual const char* GetKindName() const { return GetTypeName(); }
    virtual ktPlanPoint GetHomePosition() const;

    VqTerminal* GetEnd(int end) const { return ends_[end - 1]; }
    void PublishPlaceCommands();
    /// The lines of the layer and of the ends.
    bool WritePlace(FBuff& out) const;
    bool ReadPlace(TextBlock& in);

private:
    friend class VqTerminal;

    /// Which end could not be attached, from 0, and why.
    struct Refusal {
        enum Reason { kNoElement, kNoTerminal, kTaken } reason;
        int end;
    };

    const char* TerminalWord() const { return terminals_ == Terminals::kPorts ? "port" : "contact"; }
    KTString EndsComment() const;
    void WarnOfLostTerminals() const;
    using TerminalFinder = VqTerminal* (VqAttachment::*)(VqElement&, int) const;
    VqTerminal* TerminalOf(VqElement& element, int index) const;
    VqTerminal* RecoverTerminal(VqElement& element, int index) const;
    std::optional<Refusal> TryAttach(std::span<const VqTerminalAddress> addresses, TerminalFinder find);
    void SetEnd(int end, VqTerminal* terminal);
    void Detach();

    Terminals terminals_;
    int numEnds_;
    std::array<VqTerminal*, 2> ends_{};
};

/// An attachment between two terminals, drawn as a line through four points.
class VqConnection : public VqAttachment {
public:
    using Route = std::array<ktPlanPoint, 4>;
    /// How far the line runs straight out of a terminal.
    static constexpr double kStubLength = 0.3;

    /// Absolute.
    const Route& GetRoute() const { return route_; }
    void Reroute() { Reposition(); }
    ktPlanRect GetBoundingRect() const override;

protected:
    explicit VqConnection(Terminals terminals) : VqAttachment(terminals, 2) {}

    void SetRoute(const ktPlanPoint& position, const Route& route);

private:
    Route route_{};
};
