#include "structure/sectionviews/ktexcitationviewframe.h"

#include "editor/document/ktdevice.h"
#include "editor/frame/backgroundviews.h"
#include "editor/options/kteditoroptions.h"
#include "editor/overlays/uioverlay.h"
#include "editor/placed/ktsection.h"
#include "editor/sections/sectiondrawing.h"
#include "editor/tools/uiselectioneditor.h"
#include "structure/instruments/ktprofileexcitors.h"
#include "structure/sectionviews/uidesignsection.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/windowowner.h"

namespace {

constexpr int kStructureLayer = 1, kExcitationLayer = 2;
constexpr double kFitMargin = 0.03;
constexpr double kScrollMargin = 1.0;
/// For the rulers and the status bar. The least size holds the status bar's text.
const wxSize kTrimmings(33, 34);
const wxSize kLeastSize(340, 160);

bool IsInZXPlane(const ktProfileExcitor& excitor) {
    return dynamic_cast<const ktProfileExcitorZX*>(&excitor);
}

const char* GetKindTitle(const ktProfileExcitor& excitor) {
    if (dynamic_cast<const ktModeExcitorZX*>(&excitor)) return "Mode Excitation";
    if (dynamic_cast<const ktPlaneExcitorZX*>(&excitor)) return "Plane Wave Excitation";
    if (dynamic_cast<const ktGaussianExcitorZX*>(&excitor)) return "Gaussian Excitation";
    return dynamic_cast<const ktBeamExcitorY*>(&excitor) ? "Beam Excitation" : "Excitation";
}

}  // namespace

std::vector<ktExcitationViewFrame*> ktExcitationViewFrame::GetAllOf(const wxWindow& plan) {
    std::vector<ktExcitationViewFrame*> frames;
    for (wxWindow* child : plan.GetChildren())
        if (auto* frame = dynamic_cast<ktExcitationViewFrame*>(child); frame && frame->excitor_)
            frames.push_back(frame);
    return frames;
}

void ktExcitationViewFrame::Open(wxFrame& plan, ktProfileExcitor& excitor) {
    for (ktExcitationViewFrame* frame : GetAllOf(plan)) {
        if (frame->excitor_ != &excitor) continue;
        frame->Iconize(false);
        return frame->Raise();
    }
    auto* frame = new ktExcitationViewFrame(plan, excitor);
    frame->Show();
    frame->canvas_->ZoomToFit();
}

ktExcitationViewFrame::ktExcitationViewFrame(wxFrame& plan, ktProfileExcitor& excitor)
    : wxFrame(&plan, wxID_ANY, {}, wxDefaultPosition, wxDefaultSize, ktFrameStyle(&plan)),
      excitor_(&excitor),
      excitorId_(excitor.GetId()) {
    SetExtraStyle(GetExtraStyle() | wxWS_EX_BLOCK_EVENTS);
    SetIcons(plan.GetIcons());
    CreateStatusBar();
    CreateCanvas();
    SetExcitor(&excitor);
    UpdateTitle();

    const RectT<double> plane = GetPlaneRect();
    wxSize size = uiGetSectionAreaSize(std::abs(plane.Width()), std::abs(plane.Height())) + kTrimmings;
    size.IncTo(kLeastSize);
    SetClientSize(FromDIP(size));
    ktPlaceBeside(*this, plan);

    const auto toggle = [this](wxCommandEvent&) { ToggleMaterials(); };
    const auto label = [](wxUpdateUIEvent& event) {
        event.SetText(EditorOptions.sectionViewShowMaterials ? "Hide &Materials" : "Show &Materials");
    };
    Bind(wxEVT_MENU, toggle, kCmdToggleMaterials);
    Bind(wxEVT_UPDATE_UI, label, kCmdToggleMaterials);
    const auto plot = [this](wxCommandEvent&) {
        const auto [across, up] = GetAxisLabels();
        excitation_->Plot(across, up);
    };
    Bind(wxEVT_MENU, plot, kCmdPlotExcitation);
    Bind(
        wxEVT_UPDATE_UI, [this](wxUpdateUIEvent& event) { event.Enable(excitation_->CanPlot()); }, kCmdPlotExcitation);
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) {
        SetExcitor(nullptr);
        Destroy();
    });
}

ktExcitationViewFrame::~ktExcitationViewFrame() {
    SetExcitor(nullptr);
    delete canvas_;  // it uses background_
}

std::pair<const char*, const char*> ktExcitationViewFrame::GetAxisLabels() const {
    return IsInZXPlane(*excitor_) ? std::pair("s", "y") : std::pair("z", "x");
}

void ktExcitationViewFrame::CreateCanvas() {
    background_.pen = *wxBLACK_PEN;
    background_.brush = wxBrush(ktGetCanvasGroundColour());
    excitationClass_.getMenu().Append(kCmdPlotExcitation, "&Plot Excitation");
    excitationClass_.getMenu().AppendSeparator();
    for (UICClassData* data : {&background_, &excitationClass_}) {
        data->getMenu().Append(kCmdToggleMaterials, "Hide &Materials");
        data->getMenu().AppendSeparator();
        uiCanvas::AddCommonMenus(data->getMenu(), true);
    }

    canvas_ = new uiCanvas(this, wxDefaultPosition, wxDefaultSize, 0, true);
    canvas_->setSelectionEditor(std::make_unique<uiSelectionEditor>());
    canvas_->setBackgroundUICClass(background_);
    canvas_->setRulerLabels(GetAxisLabels().first, GetAxisLabels().second);
    canvas_->EnableRulers(true, true);
    canvas_->AddLayer(uiLayer::kDefaultFlags);
    canvas_->AddLayer(uiLayer::kDefaultFlags);
    canvas_->AddLayer(uiLayer::kColour | uiLayer::kShowsOthers);
    canvas_->SetNormalTool();
}

void ktExcitationViewFrame::UpdateTitle() {
    SetTitle(static_cast<wxFrame*>(GetParent())->GetTitle() + ": " + GetKindTitle(*excitor_));
}

void ktExcitationViewFrame::ToggleMaterials() {
    EditorOptions.sectionViewShowMaterials = !EditorOptions.sectionViewShowMaterials;
    for (wxWindow* window : wxTopLevelWindows)
        if (const auto* frame = dynamic_cast<ktExcitationViewFrame*>(window)) frame->canvas_->Refresh();
}

void ktExcitationViewFrame::SetExcitation(ktGriddedValues field) {
    ClearPlot();
    if (!excitation_->AddValues(std::move(field))) return;
    canvas_->SetLayerVisible(uiDesignSection::kOutlineLayer, true);
    SetStatusText("");
}

void ktExcitationViewFrame::ClearPlot() {
    excitation_->Clear();
    canvas_->SetLayerVisible(uiDesignSection::kOutlineLayer, false);
    SetStatusText("The excitation's field is not calculated.");
}

// Following the excitor

void ktExcitationViewFrame::SetExcitor(ktProfileExcitor* excitor) {
    RemoveAllSources();
    for (const int layer : {kStructureLayer, kExcitationLayer}) canvas_->getLayer(layer).ClearObjects();
    excitation_ = nullptr;
    cut_.reset();
    excitor_ = excitor;
    if (!excitor) return;

    ktDevice& document = *excitor->GetDevice();
    ListenTo(excitor->GetEventNode(), KTEVT_WILL_REMOVE);
    ListenTo(document.GetEventNode(), KTEVT_OBJDELETING);
    ListenTo(document.GetEventNode(), KTEVT_CHANGED);
    ListenTo(document.GetRootDevice().GetEventNode(), KTEVT_CHANGED);
    if (IsInZXPlane(*excitor)) {
        cut_ = std::make_unique<ktGenericSection>();
        cut_->SetParent(&document);
        canvas_->AddObject(new uiDesignSection(*cut_, false), kStructureLayer, true);
    }
    excitation_ = new uiOverlay(ktOverlay::kField, document, &excitationClass_);
    excitation_->SetTitles(GetKindTitle(*excitor), "");
    canvas_->AddObject(excitation_, kExcitationLayer, true);
    ClearPlot();
    FollowExcitor();
}

void ktExcitationViewFrame::FollowInto(ktDevice& document) {
    for (const auto& object : document.GetObjects())
        if (auto* excitor = dynamic_cast<ktProfileExcitor*>(object.get()); excitor && excitor->GetId() == excitorId_)
            return SetExcitor(excitor);
    Close(true);
}

void ktExcitationViewFrame::OnEvent(ktEvent& event, int) {
    event.id == KTEVT_CHANGED ? FollowExcitor() : void(Close(true));
}

/// As one sees it who looks along the launched wave.
RectT<double> ktExcitationViewFrame::GetPlaneRect() const {
    const double halfZ = excitor_->GetSizeZ() / 2, halfX = excitor_->GetSizeX() / 2;
    if (IsInZXPlane(*excitor_)) return {halfX, excitor_->GetYMax(), -halfX, excitor_->GetYMin()};
    return {-halfZ, halfX, halfZ, -halfX};
}

void ktExcitationViewFrame::FollowExcitor() {
    if (cut_) {
        cut_->SetPosition(excitor_->GetPosition().x, excitor_->GetPosition().y, excitor_->GetPlacement().angle);
        cut_->SetSectionWidth(excitor_->GetSizeX());
    }
    RectT<double> rect = GetPlaneRect();
    // A view needs an area.
    if (rect.left == rect.right) rect = {rect.left + 0.5, rect.top, rect.right - 0.5, rect.bottom};
    if (rect.top == rect.bottom) rect = {rect.left, rect.top + 0.5, rect.right, rect.bottom - 0.5};
    if (std::exchange(container_, rect) != rect) {
        canvas_->SetContainerRect(rect, kFitMargin, kScrollMargin);
        ClearPlot();
    }
    canvas_->Refresh();
}
