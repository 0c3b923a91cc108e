#include "editor/layersheets/heightrows.h"

#include <algorithm>

#include "editor/document/ktdevice.h"
#include "editor/layers/ktmateriallayers.h"
#include "editor/layers/ktyspec.h"
#include "editor/layersheets/boundcells.h"
#include "editor/sheets/rowrules.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// A row that counts when the boundary's first row is set to its name.
ktHeightRows::Text Extent(const KTString& typeRow, const char* name, const KTString& kind, const char* how) {
    return {name, "if " + typeRow + " is set to " + name + " then the " + kind + " extends down " + how};
}

}  // namespace

ktHeightRows::Form ktHeightRows::OfYPosition(const KTString& prefix, const KTString& description) {
    const KTString position = "the y-position " + description;
    return {.type = {prefix + "Spec",
                     "use top/bottom of device, top/centre/bottom of layer, or coordinate to specify " + position},
            .layer = {prefix + "Layer", "if " + prefix + "Spec is set to Top/Centre/Bottom of layer then " + position +
                                            " is the top/centre/bottom of this physical layer"},
            .y = {prefix + "Coordinate",
                  "if " + prefix + "Spec is set to Coordinate then " + position + " is this y-coordinate"},
            .depth = {"", ""},
            .types = "Top of device;Bottom of device;Top of layer;Centre of layer;Bottom of layer;Coordinate",
            .firstLayerType = ktYSpec::kTopOfLayer,
            .lastLayerType = ktYSpec::kBottomOfLayer};
}

ktHeightRows::Form ktHeightRows::OfTop(const KTString& kind) {
    return {.type = {"TopSpec", "use TopLayer/TopY to specify the top of the " + kind},
            .layer = Extent("TopSpec", "TopLayer", kind, "from this physical layer inclusive"),
            .y = Extent("TopSpec", "TopY", kind, "from this y-coordinate"),
            .depth = {"", ""},
            .types = "TopLayer;TopY",
            .firstLayerType = ktTopSpec::kTopOfLayer,
            .lastLayerType = ktTopSpec::kTopOfLayer,
            .noLayerAbove = "[Top Layer]"};
}

ktHeightRows::Form ktHeightRows::OfBottom(const KTString& kind) {
    return {.type = {"BottomSpec", "use BottomLayer/BottomY/Depth to specify the bottom of the " + kind},
            .layer = Extent("BottomSpec", "BottomLayer", kind, "to this physical layer inclusive"),
            .y = Extent("BottomSpec", "BottomY", kind, "to this y-coordinate"),
            .depth = Extent("BottomSpec", "Depth", kind, "by this depth from the top boundary"),
            .types = "BottomLayer;BottomY;Depth",
            .firstLayerType = ktBottomSpec::kBottomOfLayer,
            .lastLayerType = ktBottomSpec::kBottomOfLayer,
            .noLayerBelow = "[Bottom Layer]"};
}

ktHeightRows::Form ktHeightRows::OfEtchStop(const KTString& kind) {
    return {.type = {"EtchStopSpec", "use EtchStopLayer/EtchStopY/EtchDepth to specify the etch stop for the " + kind},
            .layer = Extent("EtchStopSpec", "EtchStopLayer", kind, "to this physical layer exclusive"),
            .y = Extent("EtchStopSpec", "EtchStopY", kind, "to this y-coordinate"),
            .depth = Extent("EtchStopSpec", "EtchDepth", kind, "by this etch depth from the top boundary"),
            .types = "EtchStopLayer;EtchStopY;EtchDepth",
            .firstLayerType = ktEtchStopSpec::kTopOfLayer,
            .lastLayerType = ktEtchStopSpec::kTopOfLayer,
            .noLayerBelow = "[No Etch Stop]"};
}

ktHeightRows::ktHeightRows(ktPropertyEditor& sheet, const ktDevice& device, ktVerticalSpec& spec, Form form)
    : sheet_(sheet), device_(device), spec_(&spec), form_(std::move(form)) {
    const ktPhysicalLayerList* stack = device.GetPhysicalLayerList();
    if (form_.noLayerAbove) layers_.push_back(0);
    for (int i = stack ? stack->GetNumLayers() : 0; i >= 1; --i) layers_.push_back(i);
    if (form_.noLayerBelow || layers_.empty()) layers_.push_back(0);
    Load();

    typeRow_ = sheet.AddProp(form_.type.name, form_.type.help, typeChoice_, form_.types, nullptr);
    layerRow_ = sheet.AddProp(form_.layer.name, form_.layer.help, layerChoice_, GetLayerLabels(), nullptr);
    yRow_ = sheet.AddProp(form_.y.name, form_.y.help, y_, ktMicronsString, spec.GetNameSpace());
    if (!form_.depth.name.Empty())
        depthRow_ = sheet.AddProp(form_.depth.name, form_.depth.help, depth_, ktMicronsString, spec.GetNameSpace());
    UpdateRowStates();
}

void ktHeightRows::Load() {
    const auto layer = std::ranges::find(layers_, spec_->GetLayerIndex());
    typeChoice_ = spec_->GetSpecType() - 1;
    layerChoice_ = layer == layers_.end() ? 0 : static_cast<int>(layer - layers_.begin());
    y_.CopyFrom(spec_->GetNameSpace(), spec_->GetYParameter());
    depth_.CopyFrom(spec_->GetNameSpace(), spec_->GetDepthParameter());
}

std::vector<KTString> ktHeightRows::GetLayerLabels() const {
    const char* none = form_.noLayerAbove ? form_.noLayerAbove : form_.noLayerBelow ? form_.noLayerBelow : "";
    std::vector<KTString> labels;
    for (const int i : layers_)
        labels.push_back(i > 0 ? device_.GetPhysicalLayerList()->GetLayer(i)->GetDescription() : KTString(none));
    return labels;
}

void ktHeightRows::UpdateRowStates() {
    const int type = ktGetChoice(typeRow_) + 1;
    ktEnableRow(sheet_, layerRow_, type >= form_.firstLayerType && type <= form_.lastLayerType);
    ktEnableRow(sheet_, yRow_, type == form_.lastLayerType + 1);
    ktEnableRow(sheet_, depthRow_, type == form_.lastLayerType + 2);
}

void ktHeightRows::Apply() {
    for (const Row* row : {typeRow_, layerRow_, yRow_, depthRow_})
        if (row) ktStoreCell(sheet_, row);
    const int type = typeChoice_ + 1;
    spec_->SetSpecType(type);
    if (type >= form_.firstLayerType && type <= form_.lastLayerType) spec_->SetLayer(layers_.at(layerChoice_));
    spec_->SetParameters(y_, depth_);
}

void ktHeightRows::Show() {
    Load();
    // The labels of a row's record are those of the first spec.
    const auto showChoice = [&](Row* row, const wxArrayString& labels, int choice) {
        wxPropCellValue cell = *row->GetValue();
        cell = labels;
        cell.SetIndex(choice);
        sheet_.GetPanel().GetGrid().SetRowValue(row, cell);
    };
    wxArrayString layerLabels;
    for (const KTString& label : GetLayerLabels()) layerLabels.Add(ToWx(label));
    showChoice(typeRow_, wxSplit(form_.types, ';'), typeChoice_);
    showChoice(layerRow_, layerLabels, layerChoice_);
    for (Row* row : {yRow_, depthRow_})
        if (row) ktRenewCell(sheet_, row);
    UpdateRowStates();
}

void ktHeightRows::SwitchTo(ktVerticalSpec& spec, Form form) {
    Apply();
    spec_ = &spec;
    form_ = std::move(form);
    wxPropEditor& grid = sheet_.GetPanel().GetGrid();
    for (const auto& [row, text] :
         {std::pair(typeRow_, form_.type), {layerRow_, form_.layer}, {yRow_, form_.y}, {depthRow_, form_.depth}}) {
        grid.SetRowName(row, ToWx(text.name));
        grid.SetRowTooltip(row, ToWx(text.help));
    }
    Show();
}
