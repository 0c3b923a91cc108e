#include "wx/wglib/panels/layereditor.h"

#include "common/containers/list.h"
#include "common/errors/kterror.h"
#include "ui/toolkit/theme.h"
#include "wx/wglib/panels/wgpanels.h"

void wgAlignListColumns(DDialogB& dialog) {
    for (const char* control : {"IDC_DATALIST", "IDC_LISTHEADING"})
        dialog.FindChild(control)->SetFont(ktFixedPitchFont());
}

void wgRenewEditedRow(ListEditorDlg& dialog, const wxWindow& control) {
    const wxWindow* panel = control.GetParent();
    while (panel && !panel->IsTopLevel() && !dynamic_cast<const WGPanel*>(panel)) panel = panel->GetParent();
    if (!dynamic_cast<const WGPanel*>(panel)) return;
    const ErrorSetAside earlier;
    dialog.CopySelectionToListElt();
    error.reset();
}

wgLayerEditorDlg::wgLayerEditorDlg(wxWindow* parent, const Form& form, List<wgLayer>& layers,
                                   ktParameter<double>& temperature, const wgMaterialContext& materials,
                                   ktNameSpace* nameSpace)
    : ListEditorDlg(parent, form.layout),
      sizePanel_(new WGPanel(this, "IDP_LAYERDIM", nameSpace)),
      regionPanel_(new WGRegionPanel(this, &selection_, materials.database, materials.wavelength, nameSpace)),
      layers_(layers),
      temperature_(temperature),
      order_(form.order),
      shownTemperature_(wgShownTemperature(temperature, nameSpace)) {
    SetNameSpace(nameSpace);
    wgAlignListColumns(*this);
    SetDlgItemText("IDC_MATFILE", materials.file);
    DConnect(shownTemperature_, "IDC_TSUB");

    sizePanel_->DConnect(selection_.size, "IDC_WIDTH");
    sizePanel_->DConnect(selection_.flags, "IDC_FLAGS");
    DConnectType(sizePanel_, form.sizePlace, "");
    DConnectType(regionPanel_, "IDC_WGREGION", "");
}

void wgLayerEditorDlg::GetData() {
    ListEditorDlg::GetData();
    temperature_ = wgStoredTemperature(shownTemperature_);
}

void wgLayerEditorDlg::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    wgRenewEditedRow(*this, control);
    ListEditorDlg::OnCommand(control, name, event);
}

void wgLayerEditorDlg::ShowTotalSize() {
    SetDlgItemText("IDC_TOTAL", ktFormat("%.14g", GetTotalSize()));
}

void wgLayerEditorDlg::OnGetSelectionString(KTString& text) {
    const wgLayer& layer = selection_;
    const double size = layer.size, index = layer.nr.xx, loss = layer.alphaCM.xx;
    if (!layer.material.Empty())
        text = ktFormat("%-9.14g %-19s %d", size, layer.GetMaterialText().Chars(), layer.cfseg);
    else if (layer.IsIsotropic())
        text = ktFormat("%-9.14g %-9.14g %-9.14g %d", size, index, loss, layer.cfseg);
    else
        text = ktFormat("%-9.14g [xx:%-10.14g ...] %d", size, index, layer.cfseg);
}

void wgLayerEditorDlg::InsertLayer(int row, const wgLayer& layer) {
    layers_.insert(order_ == RowOrder::kLastLayerFirst ? LayerOfRow(row) + 1 : row, layer);
    ShowTotalSize();
}

bool wgLayerEditorDlg::OnDeleteElt(int row) {
    layers_.erase(LayerOfRow(row));
    ShowTotalSize();
    return true;
}

void wgLayerEditorDlg::OnCopyListEltToSelection(int row) {
    selection_ = layers_[LayerOfRow(row)];
}

void wgLayerEditorDlg::OnCopySelectionToListElt(int row) {
    if (error) return;
    layers_[LayerOfRow(row)] = selection_;
    ShowTotalSize();
}

void wgLayerEditorDlg::OnCopyEltToClipboard(int row) {
    clipboard_ = layers_[LayerOfRow(row)];
}
