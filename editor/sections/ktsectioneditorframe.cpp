#include "editor/sections/ktsectioneditorframe.h"

#include <wx/aui/auibar.h>

#include "editor/constraints/ktconstraints.h"
#include "editor/layers/ktmasklayer.h"
#include "editor/placed/ktsection.h"
#include "editor/sections/layerpreviews.h"
#include "editor/sections/sectiondrawing.h"
#include "editor/sections/uimaskobjectsection.h"
#include "editor/sections/uiscale.h"
#include "editor/views/uiobjectfactory.h"
#include "ui/canvas/uilayer.h"
#include "ui/toolkit/wxtext.h"

wxIMPLEMENT_ABSTRACT_CLASS(ktSectionEditorFrame, ktEditorFrame);

namespace {

constexpr int kBackgroundLayer = 1;
constexpr double kFitMargin = 0.03;
constexpr double kScrollMargin = 1.0;
/// For rulers, scroll bars, the toolbar and the status bar. The least size holds all buttons.
const wxSize kTrimmings(50, 110);
const wxSize kLeastSize(480, 280);

const char* GetKindTitle(const ktSection& section) {
    if (dynamic_cast<const ktSideSection*>(&section)) return "Side Section";
    return dynamic_cast<const ktEndSection*>(&section) ? "End Section" : "Generic Section";
}

}  // namespace

void ktSectionEditorFrame::Open(ktEditorFrame& plan, ktSection& section) {
    for (ktEditorFrame* dependent : plan.GetDependentFrames()) {
        if (const auto* open = dynamic_cast<ktSectionEditorFrame*>(dependent); open && open->section_ == &section) {
            dependent->Iconize(false);
            return dependent->Raise();
        }
    }
    plan.AdoptDependentFrame(*new ktSectionEditorFrame(section, plan), *plan.GetDevice());
}

ktSectionEditorFrame::ktSectionEditorFrame(ktSection& section, ktEditorFrame& plan)
    : ktEditorFrame(plan.getNodeView(), &plan, wxID_ANY, {}),
      plan_(plan),
      section_(&section),
      sectionIdentity_(section.GetIdentityNumber()) {
    wxSize size = uiGetSectionAreaSize(section.GetAxisLength(), plan.GetDevice()->GetTotalThickness()) + kTrimmings;
    size.IncTo(kLeastSize);
    SetClientSize(FromDIP(size));

    // The menus that views share with the plan have these. The plan's window knows what they mean.
    BindCommand(kCmdRemoveSubGridRegion, [this] {
        wxCommandEvent command(wxEVT_MENU, kCmdRemoveSubGridRegion);
        plan_.ProcessWindowEvent(command);
    });
    ForbidCommand(kCmdGridSettings, [] { return true; });
}

void ktSectionEditorFrame::BuildFrame() {
    ktEditorFrame::BuildFrame();
    ktUpdateStructureScale(*this);
}

// The document

bool ktSectionEditorFrame::CanShowDevice(ktDevice* device) {
    for (const auto& object : device->GetObjects()) {
        if (auto* section = dynamic_cast<ktSection*>(object.get());
            section && section->GetIdentityNumber() == sectionIdentity_) {
            section_ = section;
            return true;
        }
    }
    return false;
}

bool ktSectionEditorFrame::SetDevice(ktDevice* device) {
    if (!ktEditorFrame::SetDevice(device)) return false;
    GetDeviceListener().ListenTo(section_->GetEventNode(), KTEVT_WILL_REMOVE);
    GetDeviceListener().ListenTo(device->GetRootDevice().GetEventNode(), KTEVT_CHANGED);
    return true;
}

void ktSectionEditorFrame::OnDeviceEvent(ktEvent& event) {
    if (event.id == KTEVT_WILL_REMOVE) return void(Close(true));
    ktEditorFrame::OnDeviceEvent(event);
    if (event.id != KTEVT_CHANGED || !GetCanvas() || !GetDevice()) return;
    FitContainer();
    GetCanvas()->Invalidate();
    if (GetCanvas()->getSelectionFocus()) GetCanvas()->OnUnorderedSelectionChanged();
}

void ktSectionEditorFrame::UpdateTitle() {
    SetTitle(plan_.GetTitle() + ": " + GetKindTitle(*section_));
}

// The canvas

RectT<double> ktSectionEditorFrame::GetSectionRect() const {
    const double start = section_->GetStartCoordinate();
    RectT<double> rect(start, GetDevice()->GetTotalThickness(), start + section_->GetAxisLength(), 0);
    if (dynamic_cast<const ktEndSection*>(section_)) std::swap(rect.left, rect.right);
    return rect;
}

void ktSectionEditorFrame::FitContainer() {
    if (!GetCanvas() || !GetDevice()) return;
    RectT<double> rect = GetSectionRect();
    // A view needs an area.
    if (!(rect.top > 0)) rect.top = 1;
    if (rect.left == rect.right) rect.right += 1;
    const ktCutLine line = ktCutLine::Of(*section_);
    const bool isFitted = std::exchange(container_, rect) == rect;
    if (!isFitted) GetCanvas()->setContainerRect(rect, kFitMargin, kScrollMargin);
    if (std::exchange(line_, line) == line && isFitted) return;
    // Their values were calculated for another plane.
    ClearFieldPlots();
    ClearStructureOverlayLayer();
}

std::pair<const char*, const char*> ktSectionEditorFrame::GetAxisLabels() const {
    return {section_->GetAxisLabel(), "y"};
}

int ktSectionEditorFrame::GetObjectLayerCanvasFlags(int index) const {
    return plan_.GetCanvas()->getLayer(GetCanvasLayer(index)).getFlags() & ~uiLayer::kVisible;
}

void ktSectionEditorFrame::AddCanvasLayers(uiCanvas& canvas) {
    while (canvas.getNumLayers() < plan_.GetCanvas()->getNumLayers()) canvas.AddLayer(0);
    SyncCanvasLayers();
}

void ktSectionEditorFrame::SyncCanvasLayers() {
    if (!GetCanvas()) return;
    ktEditorFrame::SyncCanvasLayers();
    for (int i = GetCanvasLayerAfterObjectLayers() + 1; i <= GetCanvas()->getNumLayers(); ++i)
        GetCanvas()->getLayer(i).setFlags(plan_.GetCanvas()->getLayer(i).getFlags());
    ktUpdateStructureScale(*this);
}

void ktSectionEditorFrame::OnObjectLayerInserted(int index) {
    ktEditorFrame::OnObjectLayerInserted(index);
    if (GetCanvas()) AddPreviewOf(index);
}

// The views

void ktSectionEditorFrame::AddBackgroundObjects() {
    GetCanvas()->AddObject(new uiSectionBackground(*this), kBackgroundLayer, true);
}

void ktSectionEditorFrame::AddExtraCanvasObjects() {
    for (int i = 1; GetDevice()->GetObjectLayer(i); ++i) AddPreviewOf(i);
    // The first layer above those of the objects
    GetCanvas()->AddObject(new uiMaterialLabels(*this), GetMaskPreviewCanvasLayer(), true);
}

void ktSectionEditorFrame::AddPreviewOf(int objectLayer) {
    if (auto preview = uiLayerSectionPreview::Create(*GetDevice()->GetObjectLayer(objectLayer), *this))
        GetCanvas()->AddObject(preview.release(), GetCanvasLayer(objectLayer), true);
}

std::unique_ptr<uiAppObject> ktSectionEditorFrame::CreateUiObject(ktAppObject& object) {
    const auto* placed = dynamic_cast<const ktAppPlacedObject*>(&object);
    if (!placed || !placed->IsShownInSections() || dynamic_cast<const ktConstraint*>(&object) ||
        !uiObjectFactory::Get().IsRegistered(object.getClassInfo()))
        return nullptr;

    std::unique_ptr<uiAppObject> view;
    if (dynamic_cast<const ktMaskLayer*>(placed->GetObjectLayer()) && !placed->Is3D()) {
        view = std::make_unique<uiMaskObjectSection>();
        view->setPrjObject(&object);
        view->SetCommandManager(GetCommandManager());
    } else {
        view = ktEditorFrame::CreateUiObject(object);
    }
    static_cast<uiAppPlacedObject&>(*view).SetSection(section_);
    return view;
}

/// Or Delete would remove objects that the user has not seen.
void ktSectionEditorFrame::SelectAll(uiCanvas& canvas) {
    ktEditorFrame::SelectAll(canvas);
    List<UICObject*> selection;
    canvas.getSelectionList(selection);
    for (UICObject* view : selection) {
        if (view->CanSelect() && view->getBoundingRect() != RectT<double>()) continue;
        view->UnselectParts();
        view->Unselect();
    }
    canvas.OnUnorderedSelectionChanged();
}

// Menus and toolbar

void ktSectionEditorFrame::SetupCanvasClassData(UICClassData& data) {
    data.getMenu().Append(kCmdPreview, "Show &Preview");
    data.getMenu().Append(kCmdPreviewMaterials, "Show &Materials");
    data.getMenu().AppendSeparator();
    ktEditorFrame::SetupCanvasClassData(data);
}

void ktSectionEditorFrame::CreateZoomMenu(wxMenu& menu) {
    menu.AppendCheckItem(kCmdPreview, "&Preview");
    menu.AppendCheckItem(kCmdPreviewMaterials, "&Materials");
    menu.AppendSeparator();
    ktEditorFrame::CreateZoomMenu(menu);
}

bool ktSectionEditorFrame::AddToolButtonsHook1(wxAuiToolBar&) {
    AddPaletteButtons();
    return true;
}

void ktSectionEditorFrame::AddPreviewToolButtons() {
    AddPreviewButton();
    AddPreviewMaterialsButton();
}
