#pragma once

// The tools that put something on a port or a contact. Their cursor tells whether a click would be of use; one that is
// not changes nothing; the status bar says so when the terminal is taken.

#include <optional>

#include "circuit/elements/vqattachment.h"
#include "circuit/tools/placementtools.h"

class VqContactBase;
class VqPort;

/// Looks for its target anew at every event, so that it keeps no pointer into the circuit.
class uiVqTerminalPlacementEditor : public uiVqPlacementEditor {
public:
    using uiVqPlacementEditor::uiVqPlacementEditor;

    bool OnMoving(wxMouseEvent& event, PointT<double>& point) override;

protected:
    /// The terminal under the point, if the tool can use it; else null.
    virtual const VqTerminal* FindTarget(const PointT<double>& point) const = 0;
    /// For a point without a target; empty unless a terminal there is taken.
    virtual const char* DescribeTakenTerminal(const PointT<double>& /*point*/) const { return ""; }
    /// A literal, for the pointer over that target or over none.
    virtual const char* GetCursorName(const VqTerminal* target) const = 0;
    /// The call on the circuit that a click on the target runs; empty for none.
    virtual KTString TakeTarget(const VqTerminal& target) = 0;

    // Both ask the topmost view only, and may give null.

    /// Also the port under the end of a link, a source or a monitor.
    const VqPort* SearchPort(const PointT<double>& point) const;
    const VqContactBase* SearchContact(const PointT<double>& point) const;
    VqTerminalAddress AddressOf(const VqTerminal& terminal) const;
    bool IsLabelled(const VqTerminal& terminal) const;

private:
    bool Place(const wxPoint& pixel, PointT<double> point) final;
    const VqObject* FindObjectAt(const PointT<double>& point) const;
    void ShowCursor(const VqTerminal* target, const wxPoint& pixel);
};

/// Joins two terminals with two clicks. It lets go of the first when it is chosen again or the circuit changes.
class uiVqConnectionPlacementEditor : public uiVqTerminalPlacementEditor {
public:
    void OnEditeeSet() override { firstEnd_.reset(); }

protected:
    /// For the first end and for the second: without a target, then with one.
    using CursorNames = std::array<std::array<const char*, 2>, 2>;

    uiVqConnectionPlacementEditor(VqEditorFrame& frame, const char* command, const CursorNames& cursorNames)
        : uiVqTerminalPlacementEditor(frame), command_(command), cursorNames_(cursorNames) {}

    /// Nothing while the tool waits for it.
    std::optional<VqTerminalAddress> GetFirstEnd() const;

private:
    const char* GetCursorName(const VqTerminal* target) const override;
    KTString TakeTarget(const VqTerminal& target) override;

    const char* command_;
    CursorNames cursorNames_;
    std::optional<VqTerminalAddress> firstEnd_;
    int changeCountAtFirstEnd_ = 0;
};

class uiVqLinkPlacementEditor : public uiVqConnectionPlacementEditor {
public:
    explicit uiVqLinkPlacementEditor(VqEditorFrame& frame);

private:
    const VqTerminal* FindTarget(const PointT<double>& point) const override;
    const char* DescribeTakenTerminal(const PointT<double>& point) const override;
};

class uiVqWirePlacementEditor : public uiVqConnectionPlacementEditor {
public:
    explicit uiVqWirePlacementEditor(VqEditorFrame& frame);

private:
    const VqTerminal* FindTarget(const PointT<double>& point) const override;
};

/// Adds a source, a drive or a monitor with one click.
class uiVqAttachmentPlacementEditor : public uiVqTerminalPlacementEditor {
public:
    enum Kind { kOptoSource, kCurrDrive, kVoltDrive, kMonitor };

    uiVqAttachmentPlacementEditor(VqEditorFrame& frame, Kind kind) : uiVqTerminalPlacementEditor(frame), kind_(kind) {}

private:
    const VqTerminal* FindTarget(const PointT<double>& point) const override;
    const char* DescribeTakenTerminal(const PointT<double>& point) const override;
    const char* GetCursorName(const VqTerminal* target) const override;
    KTString TakeTarget(const VqTerminal& target) override;

    Kind kind_;
};

/// Makes a port, or a contact of a section, one of the building block's own.
class uiVqLabelPlacementEditor : public uiVqTerminalPlacementEditor {
public:
    using uiVqTerminalPlacementEditor::uiVqTerminalPlacementEditor;

private:
    const VqTerminal* FindTarget(const PointT<double>& point) const override;
    const char* GetCursorName(const VqTerminal* target) const override;
    KTString TakeTarget(const VqTerminal& target) override;
};
