/*
 * Sets up the plan window: its canvas layers, editors and menus, and the windows it opens for
 * single objects. The constructor binds commands by their ids, which is what the menu items send.
 * The upper canvas layers are numbered from the end of the object layers; AddCanvasLayers creates
 * them, and SyncCanvasLayers shows or hides them by the state of the device and the overlays. A
 * sub-device opens in another window of this same class.
 */
#include "structure/frame/fseditorframe.h"

#include <wx/aui/auibar.h>
#include <wx/menu.h>

#include "editor/layers/ktmasklayer.h"
#include "editor/placed/ktsection.h"
#include "editor/sections/ktsectioneditorframe.h"
#include "editor/sections/sectiontools.h"
#include "editor/sections/uiscale.h"
#include "editor/views/uiappobject.h"
#include "structure/calculationsheets/calculationsheets.h"
#include "structure/document/fsdeviceref.h"
#include "structure/frame/placementbuttons.h"
#include "structure/generator/generatordialog.h"
#include "structure/instruments/ktprofileexcitors.h"
#include "structure/instrumentviews/instrumentviews.h"
#include "structure/sectionviews/ktexcitationviewframe.h"
#include "structure/shapes/fsshape.h"
#include "structure/shapeviews/fsshapeviews.h"
#include "structure/shapeviews/uifsdeviceref.h"
#include "ui/canvas/contextmenu.h"
#include "ui/canvas/uilayer.h"

// Abstract for the class information of wxWidgets: without a default constructor, the window
// cannot be created by its class name.
wxIMPLEMENT_ABSTRACT_CLASS(FsEditorFrame, ktEditorFrame);

namespace {

constexpr int kCmdStoreResults = 116;
constexpr int kCmdRestoreResults = 117;
constexpr int kCmdDeviceProperties = 4473;

// The Tools menu and the context menu of the canvas both take these items, so they send the same
// ids.
void AppendCalculationItems(wxMenu& menu) {
    menu.Append(kCmdFDTDParameters, "&FDTD Parameters...");
    menu.Append(kCmdFDParameters, "Fre&quency-Domain Parameters...");
}

}  // namespace

FsEditorFrame::FsEditorFrame(ktNodeView* view, wxWindow* parent, wxWindowID id, const wxString& title,
                             const wxPoint& position, const wxSize& size, long style)
    : ktEditorFrame(view, parent, id, title, position, size, style),
      sectionTools_(std::make_unique<ktSectionTools>(*this)) {
    FsRegisterShapeViews();
    // The lambdas here ask for the device at each call and do not keep it, so they follow the
    // window when its device is replaced.
    BindCommand(kCmdDeviceProperties, [this] { EditDeviceProperties(*GetDevice(), uiGetDialogPosition()); });
    BindCommands(kCmdStoreResults, kCmdRestoreResults, {}, [this] { return GetDevice()->HasStoredResults(); });
    FsBindCalculationSheets(*this);
    FsBindGradingFileGenerator(*this);
    BindSectionCommands();
    FsBindInstrumentCommands(*this);
}

// Stands here, where ktSectionTools is a complete type; the header only declares it, and the
// unique_ptr could not delete it there.
FsEditorFrame::~FsEditorFrame() = default;

// The canvas layers

int FsEditorFrame::GetCanvasLayerForObject(const ktAppObject& object) const {
    if (const auto* shape = dynamic_cast<const FsShape*>(&object))
        return GetCanvasLayer(shape->GetObjectLayerIndex(), shape->IsNegative());
    if (dynamic_cast<const FsDeviceRef*>(&object)) return GetMaskPreviewCanvasLayer();
    return ktEditorFrame::GetCanvasLayerForObject(object);
}

int FsEditorFrame::GetObjectLayerCanvasFlags(int index) const {
    const bool isMask = dynamic_cast<const ktMaskLayer*>(GetDevice()->GetObjectLayer(index));
    return uiLayer::kColour | (isMask ? uiLayer::kAppearsInOthers : 0);
}

void FsEditorFrame::CreateCanvas() {
    ktEditorFrame::CreateCanvas();
    GetCanvas()->KeepProportions();
}

void FsEditorFrame::AddCanvasLayers(uiCanvas& canvas) {
    ktEditorFrame::AddCanvasLayers(canvas);
    // The count must agree with the getters of the upper layers, which run from + 1 to + 8.
    // SyncCanvasLayers reaches these layers by number, so it has to come after the loop.
    for (int i = 1; i <= GetNumUpperCanvasLayers(); ++i) canvas.AddLayer(uiLayer::kColour);
    SyncCanvasLayers();
}

void FsEditorFrame::SyncCanvasLayers() {
    ktEditorFrame::SyncCanvasLayers();
    if (!GetCanvas()) return;
    // While an overlay covers the plan, five layers are hidden whatever their own switches say,
    // and the outline layer comes up; the structure and field layers follow their switches alone.
    // Covered, with the field on and the structure off, the field and outline layers show and the
    // other six do not.
    const bool plain = !IsCoveredByOverlay();
    const auto shows = [this](ktOverlay overlay) { return GetDevice()->IsLayerVisible(overlay); };
    const auto set = [this](int layer, bool visible, int flags = 0) {
        GetCanvas()->getLayer(layer).setFlags(uiLayer::kColour | flags | (visible ? uiLayer::kVisible : 0));
    };
    set(GetMaskPreviewCanvasLayer(), plain, uiLayer::kAppearsInOthers);
    set(GetComputationalCanvasLayer(), plain && shows(ktOverlay::kComputational), uiLayer::kShowsOthers);
    set(GetInstrumentCanvasLayer(), plain && shows(ktOverlay::kInstrument));
    set(GetConstraintCanvasLayer(), plain && shows(ktOverlay::kConstraint));
    set(GetSectionCanvasLayer(), plain && shows(ktOverlay::kSection));
    set(GetStructureCanvasLayer(), shows(ktOverlay::kStructure));
    set(GetFieldCanvasLayer(), shows(ktOverlay::kField));
    set(GetOutlineCanvasLayer(), !plain, uiLayer::kShowsOthers);
    ktUpdateStructureScale(*this);
}

void FsEditorFrame::RegisterEditors() {
    ktEditorFrame::RegisterEditors();
    FsAssociateShapeEditor(*GetCanvas(), GetShapeEditor());
    ktSectionTools::AssociateEditor(*GetCanvas(), GetShapeEditor());
    FsAssociateInstrumentEditor(*GetCanvas(), GetShapeEditor());
    AssociateTextAndConstraintEditors();
}

// Toolbar and menus

bool FsEditorFrame::AddToolButtonsHook1(wxAuiToolBar& bar) {
    FsAddPlacementButtons(*this);
    bar.AddSeparator();
    AddPaletteButtons();
    return true;
}

void FsEditorFrame::BuildInsertMenu(wxMenu& menu) {
    // Append hands the new submenu to the parent menu, which owns and deletes it, so nothing is
    // freed here.
    const auto addSubMenu = [&menu](int id, const wxString& title) -> wxMenu& {
        return *menu.Append(id, title, new wxMenu)->GetSubMenu();
    };
    FsInstrumentTools::BuildInstrumentMenu(addSubMenu(FsInstrumentTools::kMenu, "&Instrument"));
    BuildConstraintMenu(addSubMenu(kCmdConstraintMenu, "&Constraint"));
    BuildSectionMenu(addSubMenu(kCmdSectionMenu, "S&ection"));
    menu.Append(kCmdTextTool, "&Text");
}

void FsEditorFrame::BuildToolsMenu(wxMenu& menu) {
    ktEditorFrame::BuildToolsMenu(menu);
    menu.AppendSeparator();
    menu.Append(kCmdStoreResults, "S&tore Results...");
    menu.Append(kCmdRestoreResults, "R&estore Results...");
    menu.AppendSeparator();
    AppendCalculationItems(menu);
    menu.AppendSeparator();
    menu.Append(kCmdGradingFileGenerator, "&Grading File (prof2d) Generator...");
}

void FsEditorFrame::CreateObjectMenus() {
    ktEditorFrame::CreateObjectMenus();
    ktSectionTools::RegisterViews(*this);
    RegisterViewClasses();
    FsRegisterInstrumentViews(*this);
    wxMenu& menu = uiFsDeviceRef::GetClassData().getMenu();
    // The menu belongs to the class data of uiFsDeviceRef and not to this window, so a second
    // window finds it filled and must not append the items again. What each window needs has to
    // stand above this line.
    if (menu.GetMenuItemCount() > 0) return;
    uiSetMenuTitle(menu, "Device Reference");
    menu.Append(uiCanvas::kPropertiesId, "&Properties...");
    menu.Append(kCmdShowClicked, "&Show Sub-Device");
    menu.AppendSeparator();
    AppendCanvasMenus(menu);
}

void FsEditorFrame::SetupCanvasClassData(UICClassData& data) {
    data.getMenu().Append(kCmdDeviceProperties, "&Device Properties...");
    AppendCalculationItems(data.getMenu());
    data.getMenu().AppendSeparator();
    ktEditorFrame::SetupCanvasClassData(data);
}

// The windows of sub-devices, sections and excitors

bool FsEditorFrame::HasViewFrame(const ktAppObject& object) const {
    // A class named here needs its branch in ShowViewFrame, and the other way round.
    return dynamic_cast<const FsDeviceRef*>(&object) || dynamic_cast<const ktSection*>(&object) ||
           dynamic_cast<const ktProfileExcitor*>(&object);
}

void FsEditorFrame::ShowViewFrame(ktAppObject& object) {
    if (auto* section = dynamic_cast<ktSection*>(&object)) return ktSectionEditorFrame::Open(*this, *section);
    if (auto* excitor = dynamic_cast<ktProfileExcitor*>(&object)) return ktExcitationViewFrame::Open(*this, *excitor);
    const auto* reference = dynamic_cast<FsDeviceRef*>(&object);
    // A reference without a sub-device opens nothing, though HasViewFrame is true for it.
    if (!reference || !reference->GetSubDevice()) return;
    // The new window has this one as its parent and shares its node view. Being an FsEditorFrame
    // too, it can open the sub-devices of its own references in turn.
    OpenDependentFrame(*reference->GetSubDevice(), [this] {
        return new FsEditorFrame(getNodeView(), this, wxID_ANY, {}, wxDefaultPosition, FromDIP(wxSize(712, 440)));
    });
}
