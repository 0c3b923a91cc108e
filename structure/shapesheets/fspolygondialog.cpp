/*
 * Edits the vertices of a polygon in a modal dialog that a row of the polygon's sheet opens. The
 * table and the canvas both work on shown_, a copy of the polygon. A change on the canvas alters
 * shown_, whose event refreshes cells_ and the rows bound to them; a change in the table goes the
 * other way, from cells_ through ApplyTable into shown_. Closing the dialog writes the vertices of
 * shown_ to the real polygon and ends the modal loop.
 */
#include "structure/shapesheets/fspolygondialog.h"

#include <wx/menu.h>
#include <wx/sizer.h>

#include <algorithm>
#include <ranges>

#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "editor/frame/backgroundviews.h"
#include "editor/frame/editorcommands.h"
#include "editor/frame/gridsettingsdialog.h"
#include "editor/tools/uiselectioneditor.h"
#include "structure/shapesheets/fsshapesheets.h"
#include "structure/shapeviews/uifspolygon.h"
#include "ui/canvas/uilayer.h"
#include "ui/sheets/propertypanel.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/theme.h"

namespace {

constexpr int kCmdScaleToFit = 140;

constexpr int kLeastCanvasSize = 314;
constexpr int kCanvasSize = 440;
constexpr int kNameColumnWidth = 100;
constexpr int kValueColumnWidth = 130;
/// Shares of the polygon's size on each side: around the fitted view, and as far as the view can be moved.
constexpr double kFitMargin = 0.1;
constexpr double kScrollMargin = 1;

// Vertices are numbered from 1, here and in the rest of the dialog.
std::vector<FsPolygon::Vertex> VerticesOf(FsPolygon& polygon) {
    std::vector<FsPolygon::Vertex> vertices;
    for (int i = 1; i <= polygon.GetNumVertices(); ++i) vertices.push_back(polygon.GetVertexParameters(i));
    return vertices;
}

// Replaces all vertices within one change. Each vertex is first added empty and then assigned
// through the reference to its parameters, so that it is taken over whole and not just as a point.
void SetVertices(FsPolygon& polygon, const std::vector<FsPolygon::Vertex>& vertices) {
    const ktChange change(polygon);
    polygon.ClearVertices();
    for (const FsPolygon::Vertex& vertex : vertices) {
        polygon.AddVertex({});
        polygon.GetVertexParameters(polygon.GetNumVertices()) = vertex;
    }
}

void AppendViewCommands(wxMenu& menu) {
    uiCanvas::AddCommonMenus(menu, false);
    menu.AppendSeparator();
    menu.Append(kCmdGridSettings, "&Grid Settings...");
    menu.AppendSeparator();
    menu.Append(kCmdScaleToFit, "Scale to &Fit");
}

}  // namespace

// The sheet and its row

FsPolygonPropEditor::FsPolygonPropEditor(wxWindow* parent, const wxPoint& position, FsPolygon& shape)
    : FsShapePropEditor(parent, position, shape) {
    // The row is bound to the polygon itself, and the pop-up casts that pointer back to FsPolygon,
    // so it must not be bound to anything else. This sheet adds no size rows, which keeps
    // "ResizeToGradingFile" locked for polygons.
    AddSubheader("Shape");
    AddProp("Shape", OfThis("shape"), &shape, std::make_unique<FsPolygonShapePopUp>(this));
}

bool FsPolygonShapePopUp::Execute(bool readOnly) {
    if (readOnly) return false;
    // Returns only when the modal loop has ended. OnClose ends it after writing the vertices, so
    // the polygon is up to date when true is answered.
    FsPolygonPropertiesDialog(getParent(), GetEditorPosn(), *static_cast<FsPolygon*>(getProp())).Execute();
    return true;
}

wxString FsPolygonShapePopUp::GetValueString() {
    return wxString::Format("%d vertices", static_cast<FsPolygon*>(getProp())->GetNumVertices());
}

// The canvas

FsPolygonPropertiesCanvas::FsPolygonPropertiesCanvas(wxWindow* parent, PropertyEditorPnl& table)
    : uiCanvas(parent, wxDefaultPosition, wxDefaultSize, 0, false), table_(table) {}

void FsPolygonPropertiesCanvas::OnMouseEvent(wxMouseEvent& event, PointT<double>& userPoint) {
    if (event.LeftDown() || event.LeftDClick() || event.RightDown() || event.RightDClick()) {
        // A click is dropped while the open cell cannot be closed. Otherwise the typed value is
        // taken over first, and the click then acts on the resulting vertices.
        if (!table_.CloseCell()) return;
        table_.UnsetSelection();
        userPoint = ToUsr(event.GetPosition());  // the view may have been fitted anew
    }
    uiCanvas::OnMouseEvent(event, userPoint);
}

// The dialog

FsPolygonPropertiesDialog::FsPolygonPropertiesDialog(wxWindow* parent, const wxPoint& position, FsPolygon& polygon)
    : wxDialog(parent, wxID_ANY, "Polygon Properties", position, wxDefaultSize,
               wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER),
      polygon_(polygon),
      shapeTool_(std::make_unique<uiShapeEditor>()),
      table_(new PropertyEditorPnl(this, 0, 0, true)),
      canvas_(new FsPolygonPropertiesCanvas(this, *table_)) {
    shown_.SetParent(polygon.GetParent());
    shown_.SetObjectLayer(polygon.GetObjectLayer());
    SetVertices(shown_, VerticesOf(polygon));

    table_->SetNameColumnWidth(FromDIP(kNameColumnWidth));
    table_->SetValueColumnWidth(FromDIP(kValueColumnWidth));
    RebuildVertexRows();
    canvas_->SetMinSize(FromDIP(wxSize(kLeastCanvasSize, kLeastCanvasSize)));
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(table_, wxSizerFlags().Expand().Border(wxTOP | wxRIGHT, 2));
    sizer->Add(canvas_, wxSizerFlags(1).Expand().Border(wxTOP | wxLEFT, 2));
    SetSizerAndFit(sizer);
    // Fitting has made the least canvas size the lower limit of the window. The dialog opens
    // larger by 440 - 314 = 126 units each way and can still be shrunk to that limit.
    SetClientSize(GetClientSize() + FromDIP(wxSize(1, 1) * (kCanvasSize - kLeastCanvasSize)));
    Layout();
    ktPlaceDialog(*this, position);

    // The order matters: the canvas uses the menus' class data, and the handlers use view_, which
    // exists only after SetUpCanvas.
    CreateMenus();
    SetUpCanvas();
    BindEvents();
}

// Listening stops first, and a drag is cancelled while its canvas still exists. Without the
// explicit call, the base class would destroy the children only after shown_, the class data and
// the shape tool are gone.
FsPolygonPropertiesDialog::~FsPolygonPropertiesDialog() {
    RemoveAllSources();
    uiEditorTool::CancelDragOn(canvas_);
    DestroyChildren();  // they refer to the members
}

void FsPolygonPropertiesDialog::CreateMenus() {
    AppendViewCommands(backgroundData_.getMenu());
    wxMenu& menu = polygonData_.getMenu();
    menu.Append(kCmdInsertVertex, "&Add Vertex");
    menu.Append(kCmdRemoveVertex, "&Remove Vertex");
    menu.AppendSeparator();
    AppendViewCommands(menu);
}

void FsPolygonPropertiesDialog::SetUpCanvas() {
    backgroundData_.brush = wxBrush(ktIsDarkTheme() ? wxColour(38, 40, 58) : wxColour(200, 200, 255));
    canvas_->setBackgroundUICClass(backgroundData_);
    // The selection editor is given selectionChanged_, which OnIdle reads and resets.
    canvas_->setSelectionEditor(std::make_unique<uiExclusiveSelectionEditor>(selectionChanged_));
    canvas_->setRulerLabels("z", "x");
    canvas_->ReserveRulerSpace(true, true);
    canvas_->EnableRulers(true, true);
    canvas_->KeepProportions();
    ApplySnapSettings();

    canvas_->AddObject(new uiGrid(&backgroundData_, &grid_), canvas_->AddLayer(uiLayer::kVisible), true);
    const int polygonLayer = canvas_->AddLayer(uiLayer::kVisible | uiLayer::kColour);
    canvas_->setActiveLayer(polygonLayer);
    canvas_->SetNormalTool();
    canvas_->RegisterEditorInstance(shapeTool_.get());
    canvas_->AssociateEditor(shapeTool_.get(), uiFsPolygonPreview::getStaticClassInfo());

    // The view draws shown_, not the polygon being edited, so drags on the canvas do not reach the
    // real polygon before the dialog closes.
    view_ = new uiFsPolygonPreview;
    view_->setUIClassData(&polygonData_);
    view_->setPrjObject(&shown_);
    canvas_->AddObject(view_, polygonLayer, true);
    ScaleToFit();
    SelectPolygon();
}

void FsPolygonPropertiesDialog::BindEvents() {
    // The inner handler copies the action, because it runs long after BindEvents has returned.
    const auto onCommand = [this](int id, auto action) {
        Bind(
            wxEVT_MENU, [=](wxCommandEvent&) { action(); }, id);
    };
    onCommand(kCmdInsertVertex, [this] { AddVertexAt(canvas_->getPopupPoint()); });
    onCommand(kCmdRemoveVertex, [this] { RemoveVertexNear(canvas_->getPopupPoint()); });
    onCommand(kCmdGridSettings, [this] { OnGridSettings(); });
    onCommand(kCmdScaleToFit, [this] { ScaleToFit(); });
    // The command is greyed out at the least number of vertices; RemoveVertexNear checks the same
    // limit itself.
    Bind(
        wxEVT_UPDATE_UI,
        [this](wxUpdateUIEvent& event) { event.Enable(shown_.GetNumVertices() > FsPolygon::kLeastVertices); },
        kCmdRemoveVertex);
    Bind(wxEVT_PROPEDITOR_CHANGED, [this](wxPropEditorEvent&) { ApplyTable(); });
    Bind(wxEVT_PROPEDITOR_CLOSE, [this](wxPropEditorEvent&) { Close(); });
    Bind(wxEVT_IDLE, &FsPolygonPropertiesDialog::OnIdle, this);
    Bind(wxEVT_CLOSE_WINDOW, &FsPolygonPropertiesDialog::OnClose, this);
    // Listening starts after the constructor has filled shown_ and built the rows, so the first
    // filling raises no rebuild.
    ListenTo(shown_.GetEventNode(), KTEVT_PROPCHANGED);
}

// A cell that cannot be closed keeps the dialog open, unless the close event cannot be vetoed. A
// running drag is cancelled before the vertices are copied. Every close that goes through writes
// them to the polygon; there is no path that discards the edits.
void FsPolygonPropertiesDialog::OnClose(wxCloseEvent& event) {
    if (!table_->CloseCell() && event.CanVeto()) return event.Veto();
    uiEditorTool::CancelDragOn(canvas_);
    SetVertices(polygon_, VerticesOf(shown_));
    Hide();
    loop_.End();
}

// The table

void FsPolygonPropertiesDialog::OnEvent(ktEvent&, int) {
    // While ApplyTable writes, shown_ is being refilled from cells_. A rebuild in the middle could
    // replace cells_ while SetVertices is still walking through it.
    if (!applying_) RebuildVertexRows();
}

void FsPolygonPropertiesDialog::RebuildVertexRows() {
    std::vector<FsPolygon::Vertex> vertices = VerticesOf(shown_);
    // With an unchanged count the values are moved into the existing cells. Their addresses stay
    // the same, so the rows remain bound and only need to show the new values, as on each step of
    // a drag.
    if (!cells_.empty() && vertices.size() == cells_.size()) {
        std::ranges::move(vertices, cells_.begin());
        return table_->SetData();
    }

    // The old rows refer to elements of cells_, so they are removed before the vector is replaced.
    // Each vertex gets two rows: four vertices give eight, from Vertex1Z to Vertex4X. After this,
    // cells_ must not be resized without building the rows again.
    table_->Clear();
    table_->AddHeader();
    cells_ = std::move(vertices);
    for (int i = 1; auto& [z, x] : cells_) {
        table_->AddProp(ktFormat("Vertex%dZ", i), ktFormat("z-coordinate of vertex %d", i), z, ktMicronsString,
                        shown_.GetNameSpace());
        table_->AddProp(ktFormat("Vertex%dX", i), ktFormat("x-coordinate of vertex %d", i), x, ktMicronsString,
                        shown_.GetNameSpace());
        ++i;
    }
    table_->Execute();
    // However many rows it has, the table is as tall as the canvas.
    table_->SetMinSize({table_->GetBestSize().x, FromDIP(kLeastCanvasSize)});
}

void FsPolygonPropertiesDialog::ApplyTable() {
    table_->GetData();
    // If the table holds nothing new, shown_ is left alone and the view keeps its present scale
    // and place.
    if (cells_ == VerticesOf(shown_)) return;
    applying_ = true;
    SetVertices(shown_, cells_);
    applying_ = false;
    ScaleToFit();
}

// The picture

void FsPolygonPropertiesDialog::ScaleToFit() {
    const ktPlanRect bounds = shown_.GetBounds();
    const double side = std::max(bounds.Width(), bounds.Height());
    ktPlanRect square = ktGetPointRect(bounds.getCentre());
    // The view is a square about the centre with the longer side: a polygon of 6 by 2 grows the
    // centre point by 3. If the size is zero or not finite, 1 is used, so that the view never
    // collapses.
    ktGrowRect(square, side > 0 && std::isfinite(side) ? side / 2 : 1);
    canvas_->setContainerRect(square, kFitMargin, kScrollMargin);
}

/// Its vertices have handles only while it is selected, and there is nothing else to select.
void FsPolygonPropertiesDialog::SelectPolygon() {
    view_->Select();
    canvas_->getActiveLayer()->setActiveObject(view_);
    canvas_->OnUnorderedSelectionChanged();
    canvas_->DrawTempObjects(nullptr, true);
}

void FsPolygonPropertiesDialog::OnIdle(wxIdleEvent& event) {
    event.Skip();
    // The order of the tests matters: during a drag the flag is not touched, so a change of
    // selection is dealt with once the drag is over. Otherwise the flag is cleared, and a polygon
    // that lost its selection gets it back.
    if (!uiEditorTool::IsAnyDragging() && std::exchange(selectionChanged_, false) && !view_->IsSelected())
        SelectPolygon();
    if (canvas_->HasDirtyRegions()) canvas_->RefreshNow();
}

PointT<double> FsPolygonPropertiesDialog::PixelOfVertex(int i) const {
    return canvas_->getRectTransform().ToDevAccurate(shown_.GetVertex(i));
}

void FsPolygonPropertiesDialog::AddVertexAt(const wxPoint& pixel) {
    const int count = shown_.GetNumVertices();
    // Side i runs from vertex i to the next one, and the last side leads back to vertex 1.
    const auto next = [&](int i) { return ktGetIncrementInRange(i, 1, count); };
    const auto distanceToSide = [&](int i) {
        return ktGetDistanceFromLine(PointT<double>(pixel.x, pixel.y), PixelOfVertex(i), PixelOfVertex(next(i)));
    };
    // Distances are measured in pixels, so the nearest side is the one that looks nearest. The
    // range always holds at least 1, as the minimum of an empty range is undefined. Of four sides,
    // side 2 inserts at 3, and side 4 wraps round and inserts at 1.
    const int side = std::ranges::min(std::views::iota(1, std::max(count, 1) + 1), {}, distanceToSide);
    shown_.InsertVertex(next(side), canvas_->ToUsr(pixel));
}

void FsPolygonPropertiesDialog::RemoveVertexNear(const wxPoint& pixel) {
    // Holds the lower limit whatever state the menu item is in.
    if (shown_.GetNumVertices() <= FsPolygon::kLeastVertices) return;
    const auto distanceTo = [&](int i) { return ktGetDistance(PointT<double>(pixel.x, pixel.y), PixelOfVertex(i)); };
    shown_.RemoveVertex(std::ranges::min(std::views::iota(1, shown_.GetNumVertices() + 1), {}, distanceTo));
}

// The canvas's horizontal axis is z and its vertical axis x, hence the z spacing for X and the x
// spacing for Y.
void FsPolygonPropertiesDialog::ApplySnapSettings() {
    canvas_->setSnapObjects(snap_.enabled);
    canvas_->setSnapSpacingX(snap_.spacingz);
    canvas_->setSnapSpacingY(snap_.spacingx);
}

void FsPolygonPropertiesDialog::OnGridSettings() {
    ktGridSettingsDialog dialog(this, canvas_->getPopupPointScreen(), grid_, snap_);
    if (dialog.DoExecute() != kDialogOk) return;
    // The grid on the canvas points to grid_, so assigning and redrawing is enough for it. The
    // snap settings are held by the canvas itself and have to be handed over again.
    grid_ = dialog.GetGridSettings();
    snap_ = dialog.GetSnapSettings();
    ApplySnapSettings();
    canvas_->Refresh();
}
