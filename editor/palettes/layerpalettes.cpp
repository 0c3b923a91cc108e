/*
 * Fits the general layer palette to the two stacks of a document, the material layers and the
 * object layers. Each constructor hands the base class the editor window's functions for its kind
 * of layer; the overrides choose the list, the way to add a layer and the property sheet. Changes
 * go through ktEditorFrame, and nothing here alters a layer itself.
 */
#include "editor/palettes/layerpalettes.h"

#include <wx/radiobut.h>
#include <wx/stattext.h>

#include "editor/frame/kteditorframe.h"
#include "editor/layers/ktmateriallayers.h"
#include "ui/dialogs/ddialog.h"
#include "ui/toolkit/wxtext.h"

namespace {

class ktAddObjectLayerDialog : public DDialog {
public:
    explicit ktAddObjectLayerDialog(wxWindow* parent) : DDialog(parent, "IDD_ADDOBJECTLAYER") {}

    // The dialog must contain a radio button of this name, as the result of FindChild is used
    // directly.
    bool IsMaskLayerChosen() const { return static_cast<wxRadioButton*>(FindChild("IDC_MASKLAYER"))->GetValue(); }
};

}  // namespace

// ktPhysicalLayerPalette

ktPhysicalLayerPalette::ktPhysicalLayerPalette(ktEditorFrame& frame, const wxPoint& position)
    : ktLayerPalette(frame, kTitle, position,
                     {&ktEditorFrame::GetCurrentPhysicalLayer, &ktEditorFrame::SetCurrentPhysicalLayer,
                      &ktEditorFrame::RemovePhysicalLayer, &ktEditorFrame::DuplicatePhysicalLayer,
                      &ktEditorFrame::RaisePhysicalLayer, &ktEditorFrame::LowerPhysicalLayer}),
      total_(new wxStaticText(this, wxID_ANY, {})) {
    // total_ is made in the initialiser list, so it exists by the time it is handed over here.
    CreateControls(total_);
}

ktLayerList* ktPhysicalLayerPalette::GetLayers(ktDevice& device) const {
    return device.GetPhysicalLayerList();
}

void ktPhysicalLayerPalette::RebuildRows() {
    const ktDevice* device = GetEditorFrame().GetDevice();
    // Without a document the total is 0. The label has three decimals, so 1.25 reads 1.250, with
    // the unit right after it.
    const double total = device ? device->GetTotalThickness() : 0;
    total_->SetLabel(ToWx(ktFormat("Total %.3lf%s", total, ktMicronsString.Chars())));
    ktLayerPalette::RebuildRows();
}

void ktPhysicalLayerPalette::AddLayer() {
    GetEditorFrame().AddPhysicalLayer();
}

void ktPhysicalLayerPalette::EditProperties(ktLayer* layer, const wxPoint& position) {
    // The cast relies on the layer coming from the list that GetLayers returns. Null must not get
    // here; this stack has no background row.
    GetEditorFrame().EditPhysicalLayerProperties(static_cast<ktPhysicalLayer&>(*layer), position);
}

// ktObjectLayerPalette

ktObjectLayerPalette::ktObjectLayerPalette(ktEditorFrame& frame, const wxString& title, const wxPoint& position,
                                           int dimensions)
    : ktLayerPalette(frame, title, position,
                     {&ktEditorFrame::GetCurrentObjectLayer, &ktEditorFrame::SetCurrentObjectLayer,
                      &ktEditorFrame::RemoveObjectLayer, &ktEditorFrame::DuplicateObjectLayer,
                      &ktEditorFrame::RaiseObjectLayer, &ktEditorFrame::LowerObjectLayer}),
      dimensions_(dimensions) {
    CreateControls();
}

ktLayerList* ktObjectLayerPalette::GetLayers(ktDevice& device) const {
    return device.GetObjectLayerList();
}

void ktObjectLayerPalette::AddLayer() {
    ktAddObjectLayerDialog dialog(this);
    // Any answer but OK leaves the document as it was.
    if (dialog.DoExecute() != kDialogOk) return;
    dialog.IsMaskLayerChosen() ? GetEditorFrame().AddMaskLayer() : GetEditorFrame().Add3DObjectLayer();
}

void ktObjectLayerPalette::EditProperties(ktLayer* layer, const wxPoint& position) {
    ktEditorFrame& frame = GetEditorFrame();
    // A null layer means the background, which has separate sheets for 2 and 3 dimensions. Those
    // calls need an open document.
    if (layer)
        frame.EditLayerProperties(static_cast<ktObjectLayer&>(*layer), position, dimensions_);
    else if (dimensions_ == 2)
        frame.EditBackground2D(*frame.GetDevice(), position);
    else
        frame.EditBackground3D(*frame.GetDevice(), position);
}
