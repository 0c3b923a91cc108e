/*
 * Implements the main window for editing a circuit and ties together its canvas, menus, calculator
 * window and sub-device palette. Everything hangs on the device that SetDevice installs:
 * GetCircuit, IsReadOnly and GetCalculator derive their answers from it at each call, and
 * SetDevice passes a new circuit on to the tools and the child windows. Events of the circuit and
 * its calculator arrive in OnDeviceEvent, which outdates the palette and redraws or retitles as
 * needed. The calculator window and the palette are created late, so code that uses them first
 * tests for null. Closing asks the calculator window first and then detaches it from the circuit.
 */
#include "circuit/frame/vqeditorframe.h"

#include <wx/menu.h>
#include <wx/msgdlg.h>

#include <map>

#include "circuit/blocks/vqbbdevice.h"
#include "circuit/blocks/vqbbref.h"
#include "circuit/blocks/vqdeviceref.h"
#include "circuit/document/vqdevicenode.h"
#include "circuit/elements/vqattachment.h"
#include "circuit/frame/objectcommands.h"
#include "circuit/frame/vqbbdeviceframe.h"
#include "circuit/frame/vqsubdevicepalette.h"
#include "circuit/results/vqresultcommands.h"
#include "circuit/tools/vqelementtools.h"
#include "circuit/views/vqviews.h"
#include "common/process/ktrun.h"
#include "ui/canvas/uilayer.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/calculatorwindow/tdframe.h"

wxIMPLEMENT_ABSTRACT_CLASS(VqEditorFrame, ktEditorFrame);

namespace {

constexpr char kDevicePropertiesLabel[] = "&Device Properties...";
constexpr char kCalculatorLabel[] = "&TDTW Calculator";

// The circuit opens in a window of the given class that shares the parent's node view. The
// function passed along creates the window, and is needed when none shows the circuit yet.
template <class Frame>
void OpenInnerCircuit(VqEditorFrame& parent, VqDevice& circuit) {
    parent.OpenDependentFrame(circuit, [&parent] {
        return new Frame(parent.getNodeView(), &parent, wxID_ANY, {}, wxDefaultPosition,
                         parent.FromDIP(wxSize(712, 440)));
    });
}

}  // namespace

VqEditorFrame::VqEditorFrame(ktNodeView* view, wxWindow* parent, wxWindowID id, const wxString& title,
                             const wxPoint& position, const wxSize& size, long style)
    : ktEditorFrame(view, parent, id, title, position, size, style), tools_(std::make_unique<VqElementTools>(*this)) {
    VqRegisterViews();
    BindCircuitCommands();
    BindCommand(kVqIdSubDevicePalette, [this] { ToggleSubDevicePalette(); });
    VqBindObjectCommands(*this);
    VqBindResultCommands(*this);
    // Handlers bound with Bind run in reverse order of binding, so this one sees the close event
    // before those bound earlier, and can veto it or skip it on to them.
    Bind(wxEVT_CLOSE_WINDOW, &VqEditorFrame::OnClosingRequested, this);
}

// Defined here because the header only declares VqElementTools, and the unique_ptr needs the
// complete type to delete it.
VqEditorFrame::~VqEditorFrame() = default;

// The circuit

VqDevice* VqEditorFrame::GetCircuit() const {
    return dynamic_cast<VqDevice*>(GetDevice());
}

bool VqEditorFrame::IsReadOnly() const {
    // A block's circuit in its own library is not referenced and stays editable. Without a device
    // the answer is false as well.
    const auto* block = dynamic_cast<const VqBBDevice*>(GetDevice());
    return block && block->IsReferenced();
}

bool VqEditorFrame::IsSubCircuit() const {
    return GetDevice() && GetDevice()->IsSubDevice();
}

TDCalculator* VqEditorFrame::GetCalculator() const {
    const VqDeviceNode* node = GetCircuit() ? GetCircuit()->GetCircuitNode() : nullptr;
    return node ? &node->GetTDCalculator() : nullptr;
}

bool VqEditorFrame::SetDevice(ktDevice* device) {
    // The base class goes first: GetCircuit() and GetCalculator() below must already see the new
    // device. If it refuses, the child windows keep the old circuit.
    if (!ktEditorFrame::SetDevice(device)) return false;
    if (calculatorWindow_) calculatorWindow_->SetDevice(GetCircuit());
    ListenToCalculator();
    tools_->OnCircuitReplaced();
    if (subDevicePalette_) subDevicePalette_->Outdate();
    return true;
}

void VqEditorFrame::SetTitle(const wxString& title) {
    ktEditorFrame::SetTitle(title);
    if (calculatorWindow_) calculatorWindow_->UpdateTitle();
}

void VqEditorFrame::ListenToCalculator() {
    // The event can come from the calculator or from its window, and either may be absent.
    // OnDeviceEvent answers it with a redraw.
    if (TDCalculator* calculator = GetCalculator())
        GetDeviceListener().ListenTo(calculator->GetEventSource(), TDEVT_ZSTEPREF_CHANGED);
    if (calculatorWindow_) GetDeviceListener().ListenTo(calculatorWindow_->GetEventSource(), TDEVT_ZSTEPREF_CHANGED);
}

void VqEditorFrame::OnDeviceEvent(ktEvent& event) {
    if (subDevicePalette_) subDevicePalette_->Outdate();
    // This event ends here and is not passed to the base class.
    if (event.id == TDEVT_ZSTEPREF_CHANGED) return Refresh();  // the section that defines the z-step carries a mark
    // The window of a block has the name of its reference in its title.
    if (event.id == KTEVT_PROPCHANGED && !GetDependentFrames().empty()) SetTitle(GetTitle());
    ktEditorFrame::OnDeviceEvent(event);
}

/// That in the calculator's window.
bool VqEditorFrame::CommitEdit() {
    // A calculator window that is missing or hidden counts as committed. If a visible one returns
    // false, its entry was not accepted and the caller gets that answer.
    return !calculatorWindow_ || !calculatorWindow_->IsShown() || calculatorWindow_->CommitEdit();
}

void VqEditorFrame::OnClosing() {
    if (subDevicePalette_) subDevicePalette_->Hide();
    if (!calculatorWindow_) return;
    // Forced, so the calculator window cannot veto any more. Taking its circuit away afterwards
    // leaves it without a pointer to a device that is going.
    calculatorWindow_->Close(true);
    calculatorWindow_->SetDevice(nullptr);
}

/// The calculator's window would go along, and with it the buttons that pause and stop a run, or a wrong entry.
void VqEditorFrame::OnClosingRequested(wxCloseEvent& event) {
    // A close that cannot be vetoed skips the question. Otherwise Close() without force returns
    // false when the calculator window refuses, and this window then stays open too.
    const bool asks = event.CanVeto() && calculatorWindow_ && calculatorWindow_->IsShown();
    asks && !calculatorWindow_->Close() ? event.Veto() : event.Skip();
}

// The circuits inside it

bool VqEditorFrame::HasViewFrame(const ktAppObject& object) const {
    // The kind of object alone decides here. ShowViewFrame also needs the circuit behind the
    // reference, and does nothing without one.
    return dynamic_cast<const VqDeviceRef*>(&object) || dynamic_cast<const VqBBRef*>(&object);
}

void VqEditorFrame::ShowViewFrame(ktAppObject& object) {
    if (const auto* reference = dynamic_cast<VqDeviceRef*>(&object); reference && reference->GetSubDevice())
        ShowSubDeviceFrame(*reference->GetSubDevice());
    else if (const auto* block = dynamic_cast<VqBBRef*>(&object); block && block->GetDevice())
        ShowBBDeviceFrame(*block->GetDevice());
}

void VqEditorFrame::ToggleSubDevicePalette() {
    // Created at the first call and then kept, so later calls just show or hide the same palette.
    if (!subDevicePalette_)
        subDevicePalette_ = new VqSubVqDevicePalette(*this, ktGetPalettePosition(*this, kVqIdSubDevicePalette));
    subDevicePalette_->ToggleShown();
}

void VqEditorFrame::ShowSubDeviceFrame(VqDevice& circuit) {
    OpenInnerCircuit<VqEditorFrame>(*this, circuit);
}

void VqEditorFrame::ShowBBDeviceFrame(VqBBDevice& circuit) {
    OpenInnerCircuit<VqBBDeviceFrame>(*this, circuit);
}

// The canvas

void VqEditorFrame::CreateCanvas() {
    ktEditorFrame::CreateCanvas();
    GetCanvas()->ReserveRulerSpace(false, false);
    GetCanvas()->EnableRulers(false, false);
    GetCanvas()->KeepProportions();
}

void VqEditorFrame::SetupCanvasClassData(UICClassData& data) {
    // Added before the base class fills the menu, so that the properties come first.
    data.getMenu().Append(kVqIdDeviceProperties, kDevicePropertiesLabel);
    data.getMenu().AppendSeparator();
    ktEditorFrame::SetupCanvasClassData(data);
}

void VqEditorFrame::AddCanvasLayers(uiCanvas& canvas) {
    ktEditorFrame::AddCanvasLayers(canvas);
    // The extra layer follows those of the base class, and starts hidden if an overlay covers the
    // circuit.
    canvas.AddLayer(uiLayer::kAppearsInOthers | uiLayer::kColour | (IsCoveredByOverlay() ? 0 : uiLayer::kVisible));
}

int VqEditorFrame::GetCanvasLayerForObject(const ktAppObject& object) const {
    if (const auto* part = dynamic_cast<const VqObject*>(&object)) return GetCanvasLayer(part->GetObjectLayerIndex());
    return ktEditorFrame::GetCanvasLayerForObject(object);
}

void VqEditorFrame::SetObjectLayerVisible(int index, bool visible) {
    ktEditorFrame::SetObjectLayerVisible(index, visible);
    // Hiding the current layer drops an active placement tool, which would otherwise go on working
    // on a layer that cannot be seen. The test asks VqElementTools and not this class's
    // IsToolCommand, which would also include the base class's tools.
    if (!visible && index == GetCurrentObjectLayer() && VqElementTools::IsToolCommand(GetCurrentTool())) ResetTool();
}

void VqEditorFrame::RegisterEditors() {
    ktEditorFrame::RegisterEditors();
    VqAssociateShapeEditor(*GetCanvas(), GetShapeEditor());
}

bool VqEditorFrame::IsToolCommand(int id) const {
    return VqElementTools::IsToolCommand(id) || ktEditorFrame::IsToolCommand(id);
}

/// Of the attachments that are left out, the user hears once for each kind, also when nothing else was to be copied.
bool VqEditorFrame::RunCopyStatement(const KTString& statement) {
    if (!GetCommandManager()) return false;
    std::map<KTString, KTString> messages;
    // The map is keyed by title and emplace keeps the first text, so five attachments of one kind
    // that are left out give one message box.
    VqAttachment::onNotCopied = [&](const KTString& title, const KTString& text) { messages.emplace(title, text); };
    GetCommandManager()->Execute(statement, false);
    // The callback refers to the local map and must be gone before this function returns.
    VqAttachment::onNotCopied = nullptr;
    // Read before the error is reset below. When there are messages they replace the error's own
    // display, but the caller still learns that the copy failed.
    const bool copied = !error;
    if (messages.empty())
        error.display();
    else
        error.reset();
    for (const auto& [title, text] : messages) wxMessageBox(ToWx(text), ToWx(title), wxOK | wxICON_WARNING, this);
    return copied;
}

std::vector<const ktAppObject*> VqEditorFrame::GetCarriers(const ktAppObject& object) const {
    std::vector<const ktAppObject*> elements;
    // An attachment rests on the elements at its ends, one entry for each end, even if two ends
    // share an element. For other objects the list is empty.
    if (const auto* attachment = dynamic_cast<const VqAttachment*>(&object))
        for (const VqTerminal* end : attachment->GetEnds()) elements.push_back(end->GetElement());
    return elements;
}

// Toolbar and menus

bool VqEditorFrame::AddDeviceToolButtons() {
    tools_->AddButtons(TakesBlocks());
    return true;
}

bool VqEditorFrame::AddToolButtonsHook1(wxAuiToolBar& /*bar*/) {
    if (IsReadOnly()) return false;
    AddToolButton(kVqIdDeviceProperties, "IDB_Vq_device_properties", "Device properties",
                  "Edit the properties of the device");
    if (!IsSubCircuit())
        AddToolButton(kVqIdCalculator, "IDB_Vq_tdtw_calc", "TDTW Calculator", "Open the TDTW calculator of the device",
                      wxITEM_CHECK);
    return true;
}

void VqEditorFrame::BuildEditMenu(wxMenu& menu) {
    AppendEditMenuItems(menu);
    AppendOptionsMenuItem(menu);
    menu.AppendSeparator();
    menu.Append(kVqIdDeviceProperties, kDevicePropertiesLabel);
    if (TakesBlocks()) menu.Append(kVqIdBBLibraries, "&BB Libraries...");
    menu.Append(kVqIdPreferences, "&Preferences...");
}

void VqEditorFrame::CreateZoomMenu(wxMenu& menu) {
    // The menu takes ownership of this sub-menu when it is appended.
    auto* profiles = new wxMenu;
    profiles->Append(kVqIdActiveLayerData, "&Active layer data");
    profiles->Append(kVqIdModePower, "&Mode power");
    profiles->Append(kVqIdModeData, "&Mode data");

    // The calculator has the same id here, in the tools menu and on the toolbar, so one binding
    // serves all three.
    if (!IsReadOnly()) menu.AppendCheckItem(kVqIdCalculator, kCalculatorLabel);
    menu.Append(kVqIdZProfileMenu, "&Z-profile", profiles);
    menu.AppendSeparator();
    ktEditorFrame::CreateZoomMenu(menu);
}

void VqEditorFrame::BuildInsertMenu(wxMenu& menu) {
    tools_->BuildInsertMenu(menu, TakesBlocks());
}

void VqEditorFrame::BuildToolsMenu(wxMenu& menu) {
    AppendToolMenuItems(menu);
    // Leaving before the separator keeps a read-only window's menu from ending in one.
    if (IsReadOnly()) return;
    menu.AppendSeparator();
    menu.Append(kVqIdGainFitter, "&Multiple Lorentzian Gain Fitter");
    menu.AppendCheckItem(kVqIdCalculator, kCalculatorLabel);
}
