#pragma once

#include "circuit/frame/vqeditorframe.h"

/// The window of a building block's circuit. In its library the circuit is edited, and gets labels in place of
/// building blocks. The copy inside a reference is only shown.
class VqBBDeviceFrame : public VqEditorFrame {
public:
    VqBBDeviceFrame(ktNodeView* view, wxWindow* parent, wxWindowID id, const wxString& title,
                    const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                    long style = wxDEFAULT_FRAME_STYLE);

    void UpdateTitle() override;

protected:
    bool TakesBlocks() const override { return false; }
    ktDevice* FindCounterpart(ktDevice& holder) const override;
    bool AddDeviceToolButtons() override;
    void BuildInsertMenu(wxMenu& menu) override;

private:
    wxDECLARE_ABSTRACT_CLASS(VqBBDeviceFrame);
};
