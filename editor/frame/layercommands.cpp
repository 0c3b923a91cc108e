// The commands for layers, backgrounds and the properties of the document.

#include <wx/msgdlg.h>

#include "common/commands/statement.h"
#include "editor/document/overlaynames.h"
#include "editor/frame/kteditorframe.h"
#include "editor/history/runstatement.h"
#include "editor/layers/ktmasklayer.h"
#include "editor/layersheets/backgroundsheets.h"
#include "editor/layersheets/layersheets.h"
#include "editor/objects/ktcopymap.h"
#include "editor/sheets/ktdevicesheet.h"
#include "editor/sheets/runsheet.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// Null for a sub-document, whose layers are its root's.
ktDevice* DocumentWithLayers(const ktEditorFrame& frame) {
    return frame.GetDevice() && !frame.GetDevice()->IsSubDevice() ? frame.GetDevice() : nullptr;
}

ktPhysicalLayerList* PhysicalLayers(const ktEditorFrame& frame) {
    return DocumentWithLayers(frame) ? frame.GetDevice()->GetPhysicalLayerList() : nullptr;
}

ktObjectLayerList* ObjectLayers(const ktEditorFrame& frame) {
    return DocumentWithLayers(frame) ? frame.GetDevice()->GetObjectLayerList() : nullptr;
}

/// Nothing happens without a target.
void Run(const ktEditorFrame& frame, const ktAppObject* target, const char* command, const auto&... arguments) {
    if (target) ktRunStatement(frame.GetCommandManager(), Call(target->GetPath(), command, arguments...));
}

void Toggle(const ktEditorFrame& frame, const ktLayerList* list, int i) {
    if (const ktLayer* layer = list ? list->GetLayer(i) : nullptr)
        Run(frame, layer, layer->IsVisible() ? "hide" : "show");
}

void RefuseRemoval(wxWindow& frame, const wxString& reason) {
    wxMessageBox(reason, "Remove Layer", wxOK | wxCENTRE | wxICON_ERROR, &frame);
}

wxColour GetDefaultColour(const ktLayer& layer) {
    const auto& list = dynamic_cast<const ktLayerList&>(*layer.GetParent());
    const auto [red, green, blue] = ktLayerList::GetDefaultColour(list.GetLayerIndex(&layer));
    return wxColour(red, green, blue);
}

template <class Sheet, class Layer>
void EditLayer(ktEditorFrame& frame, Layer& layer, const wxPoint& position, auto... sheetArguments) {
    if (!DocumentWithLayers(frame)) return;
    KTString script = "";
    {
        ktCopyMap map;
        const std::unique_ptr<Layer> copy = ktCopyOf(layer, map);
        Sheet sheet(&frame, position, *copy, GetDefaultColour(layer), sheetArguments...);
        script = ktRunSheet(sheet, layer, [&] { return layer.GetChangeScript(*copy, map); });
    }
    if (!script.Empty()) ktRunStatement(frame.GetCommandManager(), script);
}

template <class Sheet>
void EditBackground(ktEditorFrame& frame, ktDevice& device, const wxPoint& position) {
    KTString script = "";
    {
        Sheet sheet(&frame, position, device);
        script = ktRunSheet(sheet, device, [&] { return sheet.GetChangeScript(); });
    }
    if (!script.Empty()) ktRunStatement(frame.GetCommandManager(), script);
}

}  // namespace

// What is visible

void ktEditorFrame::TogglePhysicalLayer(int i) {
    Toggle(*this, PhysicalLayers(*this), i);
}

void ktEditorFrame::ToggleObjectLayer(int i) {
    Toggle(*this, ObjectLayers(*this), i);
}

void ktEditorFrame::ToggleOverlayLayer(ktOverlay overlay) {
    if (!DocumentWithLayers(*this) || (overlay == ktOverlay::kConstraint && !device_->HasConstraints())) return;
    const char* verb = device_->IsLayerVisible(overlay) ? "hide" : "show";
    Run(*this, device_, ktFormat("%s%slayer", verb, ktGetOverlayName(overlay)));
}

void ktEditorFrame::ShowLayerForTool(ktOverlay overlay) {
    ktEditorFrame& main = *GetMainFrame();
    if (!main.device_) return;
    std::vector<ktOverlay> toToggle;
    for (const ktOverlay each : {ktOverlay::kField, ktOverlay::kStructure, overlay})
        if (main.device_->IsLayerVisible(each) != (each == overlay)) toToggle.push_back(each);
    if (toToggle.empty()) return;
    const ktStatementBatch batch(main.commandManager_);
    for (const ktOverlay each : toToggle) main.ToggleOverlayLayer(each);
}

// Physical layers

void ktEditorFrame::AddPhysicalLayer() {
    const ktPhysicalLayerList* stack = PhysicalLayers(*this);
    if (stack && GetCurrentPhysicalLayer() < stack->GetNumLayers())
        Run(*this, stack, "insertlayer", GetCurrentPhysicalLayer() + 1);
    else
        Run(*this, stack, "addlayer");
}

void ktEditorFrame::RemovePhysicalLayer(int i) {
    const ktPhysicalLayerList* stack = PhysicalLayers(*this);
    if (!stack || !stack->GetLayer(i)) return;
    if (stack->GetNumLayers() == 1)
        return RefuseRemoval(*this,
                             "This layer cannot be removed because it is the only physical layer;\n"
                             "there must always be at least one physical layer in a device.");
    if (device_->UsesPhysicalLayer(*stack->GetLayer(i)))
        return RefuseRemoval(
            *this, "This physical layer cannot be removed because\nthere are references to it in the device.");
    Run(*this, stack, "removelayer", i);
}

void ktEditorFrame::DuplicatePhysicalLayer(int i) {
    Run(*this, PhysicalLayers(*this), "duplicatelayer", i);
}

void ktEditorFrame::RaisePhysicalLayer(int i) {
    Run(*this, PhysicalLayers(*this), "movelayer", i, i + 1);
}

void ktEditorFrame::LowerPhysicalLayer(int i) {
    Run(*this, PhysicalLayers(*this), "movelayer", i, i - 1);
}

void ktEditorFrame::EditPhysicalLayerProperties(ktPhysicalLayer& layer, const wxPoint& position) {
    EditLayer<ktPhysicalLayerPropEditor>(*this, layer, position);
}

// Object layers

void ktEditorFrame::AddMaskLayer() {
    Run(*this, ObjectLayers(*this), "addmasklayer");
}

void ktEditorFrame::Add3DObjectLayer() {
    Run(*this, ObjectLayers(*this), "add3dobjectlayer");
}

void ktEditorFrame::RemoveObjectLayer(int i) {
    const ktObjectLayerList* layers = ObjectLayers(*this);
    if (!layers || !layers->GetLayer(i)) return;
    if (layers->GetNumLayers() == 1)
        return RefuseRemoval(*this,
                             "This layer cannot be removed because it is the only object layer;\n"
                             "there must always be at least one object layer in a device.");
    if (device_->UsesObjectLayer(*layers->GetLayer(i)))
        return RefuseRemoval(*this, "This layer cannot be removed because there are references to it in the device.");
    Run(*this, layers, "removelayer", i);
}

void ktEditorFrame::DuplicateObjectLayer(int i) {
    Run(*this, ObjectLayers(*this), "duplicatelayer", i);
}

void ktEditorFrame::RaiseObjectLayer(int i) {
    Run(*this, ObjectLayers(*this), "movelayer", i, i + 1);
}

void ktEditorFrame::LowerObjectLayer(int i) {
    Run(*this, ObjectLayers(*this), "movelayer", i, i - 1);
}

void ktEditorFrame::EditLayerProperties(ktObjectLayer& layer, const wxPoint& position, int dimensions) {
    if (auto* mask = dynamic_cast<ktMaskLayer*>(&layer))
        EditLayer<ktMaskLayerPropEditor>(*this, *mask, position, dimensions);
    else if (auto* bodies = dynamic_cast<ktObject3DLayer*>(&layer))
        EditLayer<ktObject3DLayerPropEditor>(*this, *bodies, position, dimensions);
}

// The document

void ktEditorFrame::EditBackground2D(ktDevice& device, const wxPoint& position) {
    EditBackground<ktDeviceBackgroundPropEditor2D>(*this, device, position);
}

void ktEditorFrame::EditBackground3D(ktDevice& device, const wxPoint& position) {
    EditBackground<ktDeviceBackgroundPropEditor3D>(*this, device, position);
}

void ktEditorFrame::EditDeviceProperties(ktDevice& device, const wxPoint& position) {
    const KTString oldDatabase = device.GetMaterialsDatabaseName();
    ktDevicePropEditor sheet(this, position, device);
    const KTString script = ktRunSheet(sheet, device, [&] { return sheet.GetChangeScript(); });
    if (script.Empty() || !ktRunStatement(commandManager_, script)) return;

    const KTString database = device.GetMaterialsDatabaseName();
    if (database == oldDatabase || device.LoadMaterialsDatabase()) return;
    const KTString reason = error.chars(true);
    wxMessageBox(ToWx(reason.Empty() ? "Failed to load materials database " + database : reason), sheet.GetTitle(),
                 wxOK | wxCENTRE | wxICON_EXCLAMATION, this);
}
