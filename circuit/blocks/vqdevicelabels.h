#pragma once

#include <memory>
#include <vector>

#include "editor/objects/ktappobject.h"

class VqContactBase;
class VqDeviceLabelsList;
class VqPort;
class VqTerminal;

/// Marks a port or a contact of a circuit as a terminal, which a reference to the circuit shows as its own.
class VqDeviceLabel : public KTObject {
public:
    // The codes of records and statements. In a query, kAny matches all.
    enum Type : int { kAnyType = 0, kPort = 1, kContact = 2 };
    enum Side : int { kAnySide = 0, kLeft = 1, kRight = 2 };

    Type GetType() const { return GetPort() ? kPort : kContact; }
    /// One of the two is null.
    VqPort* GetPort() const;
    VqContactBase* GetContact() const;

    /// Of the reference's symbol; a port on neither side is not shown.
    Side GetSide() const { return Side{side_}; }
    void SetSide(Side side);
    /// The label's own text, or else one like "L1", "R2" or "C1".
    KTString GetText() const;
    const KTString& GetOwnText() const { return text_; }
    void SetText(const KTString& text);

    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

protected:
    void OnPublish() override;

private:
    friend class VqDeviceLabelsList;

    VqDeviceLabel(VqDeviceLabelsList& list, VqTerminal& terminal, KTString text, Side side);

    VqDeviceLabelsList& list_;
    VqTerminal* terminal_;
    const ktEventSource* terminalEvents_;  ///< by which the terminal is known while it is being deleted
    KTString text_;
    int side_;
};

/// The labels of a circuit, which is its parent: at most one for each port or contact, and only while that exists.
class VqDeviceLabelsList : public ktAppObject {
    KT_DECLARE_CLASS(VqDeviceLabelsList)
public:
    using Type = VqDeviceLabel::Type;
    using Side = VqDeviceLabel::Side;

    const char* GetTypeName() const override { return "device labels list"; }

    /// In the order of the list.
    std::vector<VqDeviceLabel*> GetLabels(Type type = Type::kAnyType, Side side = Side::kAnySide) const;
    int CountLabels(Type type, Side side) const { return static_cast<int>(GetLabels(type, side).size()); }
    /// The n-th of those, from 1; null when there are fewer.
    VqDeviceLabel* GetLabel(int n, Type type, Side side) const;
    /// Its position, from 1, among the labels of its type, its side or both; -1 when it is not in the list.
    int GetLabelRank(const VqDeviceLabel& label, bool matchType, bool matchSide) const;
    /// Null when the port or contact has none.
    VqDeviceLabel* FindLabel(const VqTerminal& terminal) const;

    /// The label that the terminal had is removed.
    void AddLabel(VqTerminal& terminal, const KTString& text, Side side);
    void RemoveLabel(const VqTerminal& terminal);

    /// The copy marks the terminals at the same places of its own circuit, which must have its objects already.
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    void OnEvent(ktEvent& event, int datum) override;

    int GetVersionMinor() const override { return 1; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;

private:
    /// A terminal as records and statements name it; all count from 1.
    struct Place {
        int object = 0;
        int index = 0;
        Type type = Type::kAnyType;
    };

    Place PlaceOf(const VqDeviceLabel& label) const;
    /// Null when there is none.
    VqTerminal* TerminalAt(const Place& place) const;
    void RemoveAll();
    void Toggle(const Place& place);
    bool ReadLabel(const KTString& line);
    bool ReadOldLabels(const KTString& line, Type type, Side side);

    std::vector<std::unique_ptr<VqDeviceLabel>> labels_;
};
