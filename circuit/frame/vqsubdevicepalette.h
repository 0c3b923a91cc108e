/*
 * Declares the palette that lists a circuit's sub-circuits and keeps the selected one as an index.
 */
#pragma once

#include "editor/palettes/ktsubdevicepalette.h"

class VqEditorFrame;

/// The sub-circuits of a window's circuit.
class VqSubVqDevicePalette : public ktSubDevicePalette {
public:
    VqSubVqDevicePalette(VqEditorFrame& frame, const wxPoint& position);

    int GetCurrentItem() const override { return current_; }

private:
    // An index without an item becomes -1, so after this call the selection is either an existing
    // item or none.
    void SetCurrentIndex(int i) override { current_ = GetItem(i) ? i : -1; }
    std::unique_ptr<ktAppPlacedObject> CreateItemReference(ktDevice& item) override;
    void OpenItem(ktDevice& item) override;
    bool IsCommandEnabled(Command command) const override;
    void DoCommand(Command command) override;
    void AddNewSubDevice();
    void RemoveSubDevice(int i);

    VqEditorFrame& editor_;
    int current_ = -1;
};
