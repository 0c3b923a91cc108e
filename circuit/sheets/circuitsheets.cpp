/*
 * Provides the sheets for a circuit's drawing and for a single label, the latter editing copies of
 * the text and side that GetData writes back to the label.
 */
#include "circuit/sheets/circuitsheets.h"

#include "circuit/blocks/vqdevicelabels.h"
#include "circuit/document/vqdevice.h"

VqDevicePropEditor::VqDevicePropEditor(wxWindow* parent, const wxPoint& position, VqDevice& circuit)
    : ktDevicePropEditorBase(parent, position, circuit, {'x', 'y', "layout", ""}) {}

VqDeviceLabelPropEditor::VqDeviceLabelPropEditor(wxWindow* parent, const wxPoint& position, VqDeviceLabel& label)
    : ktPropertyEditor(parent, "Label Properties", position, false),
      label_(label),
      text_(label.GetOwnText()),
      side_(label.GetSide()) {
    static constexpr int kSides[] = {VqDeviceLabel::kLeft, VqDeviceLabel::kRight};
    AddProp("name", "label name", text_, "");
    // Other labels get no such row, so their side_ keeps the value read at the start.
    if (label.GetType() == VqDeviceLabel::kPort)
        AddProp("side", "side of BB on which port will appear", side_, "left;right", kSides);
}

// The base call must come first: it brings the rows' values into text_ and side_.
void VqDeviceLabelPropEditor::GetData() {
    ktPropertyEditor::GetData();
    label_.SetText(text_);
    label_.SetSide(VqDeviceLabel::Side{side_});
}
