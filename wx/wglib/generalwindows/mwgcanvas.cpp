/*
 * Shows a general waveguide and turns drags, menu picks and keys into changes of its shapes.
 * Changes to the shape list are run as commands on the guide's path, while drags, dialogs and hole
 * edits work on the objects directly and then go through AnnounceChange, which tells the rest of
 * the program and redraws. Shapes are numbered from 1, the front one, and 0 stands for no shape at
 * a point. The last drag is kept as a pair of copies, so that it can be taken back as long as its
 * shape is still as the drag left it.
 */
#include "wx/wglib/generalwindows/mwgcanvas.h"

#include <wx/settings.h>

#include <set>

#include "common/commands/statement.h"
#include "common/process/ktrun.h"
#include "ui/canvas/drawoptions.h"
#include "ui/drawing/marks.h"
#include "ui/projects/nodeclipboard.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/frames/wgframes.h"
#include "wx/wglib/generalwindows/mwgdialogs.h"
#include "wx/wglib/generalwindows/mwgshapetool.h"
#include "wx/wglib/plots/wgwindows.h"
#include "wx/wglib/shapes/mwgholeyfibre.h"
#include "wx/wglib/shapes/mwguide.h"

namespace {

constexpr int kHoleReachPixels = 4;
constexpr int kHandlePixels = 4;

// Holds the canvases now alive: the constructor enters each one and the destructor takes it out.
// ToggleSnapping needs the set because the snap switch is shared by all of them.
std::set<MwgCanvas*>& OpenCanvases() {
    static std::set<MwgCanvas*> canvases;
    return canvases;
}

std::vector<PointT<double>> RemovedHoles(const MWGuide& guide) {
    std::vector<PointT<double>> centres;
    for (const auto& shape : guide.shapes) {
        const auto* fibre = dynamic_cast<const MWGHoleyFibre*>(shape.get());
        // A fibre without overrides has no removed holes to mark, so its layout is not worked out.
        // Sizes must be valid before the layout is asked for.
        if (!fibre || fibre->holeoverrides.size() == 0 || !fibre->HasValidSizes()) continue;
        for (const wgHoleLayout::Hole& hole : fibre->GetLayout().holes)
            if (hole.removed) centres.push_back(fibre->placement.ToAbs(hole.centre));
    }
    return centres;
}

}  // namespace

MwgCanvas::MwgCanvas(WGuideFrame& frame) : uiCanvas(&frame, wxDefaultPosition, wxDefaultSize, 0, true), frame_(frame) {
    background_.brush = wxSystemSettings::GetColour(wxSYS_COLOUR_WINDOW);
    setBackgroundUICClass(background_);
    // Handles reach 4 pixels out from their point, so a border of 8 leaves room for those on the
    // outer edge of the guide.
    setBorderWidth(2 * kHandlePixels);
    setRulerLabels(ToWx("µm"), ToWx("µm"));
    KeepProportions();
    EnableScrollBars(true, true);
    setSelectionEditor(std::make_unique<MwgShapeTool>(*this));
    CreateDefaultLayers();
    AddObject(&picture_, 1, false);

    // One handler takes the whole range of ids, 60 to 628. An item added to the enum must
    // therefore lie between kIdProperties and kIdRemoveHole to arrive here.
    Bind(wxEVT_MENU, &MwgCanvas::OnContextCommand, this, kIdProperties, kIdRemoveHole);
    Bind(wxEVT_CHAR, &MwgCanvas::OnChar, this);
    OpenCanvases().insert(this);
}

MwgCanvas::~MwgCanvas() {
    OpenCanvases().erase(this);
    // The picture is a member and is destroyed before the base class, so the canvas must let go of
    // it here.
    ClearObjects();
}

MWGuide* MwgCanvas::GetGuide() const {
    // The cast is unchecked and relies on the frame holding a general guide. Null passes through
    // it unchanged.
    return static_cast<MWGuide*>(frame_.GetGuide());
}

void MwgCanvas::ForgetShapes() {
    CancelDrag();
    lastMove_ = {};
}

// The picture

void MwgCanvas::RefreshView() {
    MWGuide* guide = GetGuide();
    if (!guide) return;
    // Shapes need their placement before the picture can be drawn and before the centres of
    // removed holes can be converted to guide coordinates.
    guide->Prepare(MWGuide::kToPlacement);
    picture_.showsGrid = snapsToGrid;
    const KTString fault = picture_.DrawGuide(*guide);
    const wxString hint = guide->shapes.size() == 0 ? "Right-click to add a shape." : "";
    // The status bar has a single line, so only the first line of a fault is shown; a text without
    // a line break is shown whole.
    frame_.SetStatusText(fault.Empty() ? hint : ToWx(fault).BeforeFirst('\n'));
    removedHoles_ = RemovedHoles(*guide);
    picture_.ReportChange();
    // A picture without width, as when nothing could be drawn, leaves the container as it was.
    if (picture_.getBoundingRect().Width() > 0) SetContainerRect(picture_.getBoundingRect(), 0, 0);
    Refresh();
}

void MwgCanvas::DrawTempObjects(wxDC* dc, bool withSelections) {
    uiCanvas::DrawTempObjects(dc, withSelections);
    if (dc && GetGuide()) ktDrawMark(*dc, [&] { DrawMarks(*dc); });
}

void MwgCanvas::DrawMarks(wxDC& dc) const {
    const auto ifVisible = [this](const PointT<double>& point, auto draw) {
        // The test is made on floating-point pixels, because at a high zoom a far-off point could
        // exceed the range of integer coordinates. Taking the absolute value also lets through
        // points up to one view to the left or above: with a right edge of 800, -799 passes and
        // 800 does not.
        const PointT<double> pixel = transform.ToDevAccurate(point);
        if (std::abs(pixel.x) < areaRect.GetRight() && std::abs(pixel.y) < areaRect.GetBottom())
            draw(ToDev(point.x, point.y));
    };
    const auto square = [&dc](const wxPoint& centre) {
        // One pixel inflated by 4 on each side gives a 9 by 9 square with the point exactly in its
        // middle.
        dc.DrawRectangle(wxRect(centre, wxSize(1, 1)).Inflate(kHandlePixels));
    };
    for (const PointT<double>& hole : removedHoles_)
        ifVisible(hole, [&dc](const wxPoint& centre) { dc.DrawCircle(centre, kHandlePixels); });
    for (const auto& shape : GetGuide()->shapes)
        if (shape->selected)
            for (const PointT<double>& handle : GetHandlePoints(*shape)) ifVisible(handle, square);
    if (editedHole_) ifVisible(*editedHole_, square);
}

// Snapping

void MwgCanvas::ToggleSnapping() {
    snapsToGrid = !snapsToGrid;
    for (MwgCanvas* canvas : OpenCanvases()) canvas->RefreshView();
}

wgSnapGrid MwgCanvas::GetSnapGrid() const {
    return snapsToGrid && GetGuide() ? wgSnapGrid{GetGuide()->snapGridX, GetGuide()->snapGridY} : wgSnapGrid{};
}

void MwgCanvas::EditSnapParameters() {
    if (EditSnapSpacings(this, *GetGuide())) AnnounceChange();
}

// The mouse

void MwgCanvas::AnnounceChange() {
    // After an error the rest of the program is not told of a change, but the canvas is still
    // redrawn to show the state the guide is really in.
    if (!error) wgRaisePropChanged(GetGuide());
    RefreshView();
}

MWGShape* MwgCanvas::FindUnchanged(const MWGShape* address, const MWGShape& geometry) const {
    if (!GetGuide()) return nullptr;
    for (const auto& shape : GetGuide()->shapes)
        if (shape.get() == address && HaveSameGeometry(*shape, geometry)) return shape.get();
    return nullptr;
}

void MwgCanvas::SelectOnly(MWGShape* shape) {
    GetGuide()->SetShapeSelected(shape, true, true);
    DrawTempObjects(nullptr, true);
}

void MwgCanvas::ApplyDrag(MWGShape& shape, const MWGShape& dragged, int grip) {
    // A drag that ends where it began is no change, and the earlier move can still be undone.
    if (HaveSameGeometry(shape, dragged)) return;
    MWGuide& guide = *GetGuide();
    // The copy has to be taken before CopyGeometry overwrites the shape. The second copy is filled
    // in only after Prepare, which may adjust the shape further; undo compares the shape with that
    // copy and would refuse if it were taken too early.
    lastMove_ = {&shape, shape.Clone(guide.GetNameSpace()), nullptr};
    CopyGeometry(shape, dragged);
    // For any grip but kGripWhole the position is prepared again, which takes the shape's number
    // and not its address, hence the search from 1.
    for (int n = 1; grip != kGripWhole && n <= guide.shapes.size(); ++n)
        if (guide.shapes[n].get() == &shape) guide.Prepare(MWGuide::kToPosition, n);
    lastMove_.after = shape.Clone(guide.GetNameSpace());
    AnnounceChange();
}

void MwgCanvas::CancelDrag() {
    getSelectionEditor()->OnCaptureLost();
}

/// What was edited since, such as the material, stays.
void MwgCanvas::UndoLastMove() {
    if (!CanUndoLastMove()) return;
    // CanUndoLastMove has just found the shape, so the result can be followed without a test. The
    // move is forgotten afterwards: there is one step of undo and no redo.
    CopyGeometry(*FindUnchanged(lastMove_.shape, *lastMove_.after), *lastMove_.before);
    lastMove_ = {};
    AnnounceChange();
}

// The context menu and the keys

MwgCanvas::Hole MwgCanvas::FindHoleAt(const PointT<double>& point) const {
    auto* fibre = dynamic_cast<MWGHoleyFibre*>(GetGuide()->FindShapeAt(point));
    if (!fibre || !fibre->HasValidSizes()) return {};
    // The reach stays 4 pixels at any zoom: at 0.05 µm per pixel it becomes 0.2 µm. The sign is
    // dropped below because an axis may run against the pixel direction.
    const PointT<double> reach = wgDisplacement(ToUsr({0, 0}), ToUsr({kHoleReachPixels, kHoleReachPixels}));
    return {fibre, fibre->FindHoleAt(point, std::abs(reach.x), std::abs(reach.y))};
}

wxMenu* MwgCanvas::GetBackgroundRightClickMenu(const PointT<double>& point) {
    if (!GetGuide()) return nullptr;
    // The command arrives later as a menu event without a position, so the point is kept for
    // OnContextCommand.
    menuPoint_ = point;
    const MWGShape* shape = GetGuide()->FindShapeAt(point);
    const Hole hole = FindHoleAt(point);
    // A hole lies within a shape, so it has to be tested first. The menu belongs to the canvas, as
    // the caller gets only a plain pointer, and it lives until the next right-click replaces it.
    contextMenu_ = std::make_unique<wxMenu>(hole    ? "Holey Fibre Hole"
                                            : shape ? GetShapeTypeName(*shape)
                                                    : "General Waveguide");
    wxMenu& menu = *contextMenu_;

    menu.Append(kIdProperties, "&Properties");
    if (hole && GetHoleOverride(*hole.fibre, hole.number).holeremoved) {
        menu.Append(kIdAddHole, "&Add Hole");
    } else if (hole) {
        menu.Append(kIdRemoveHole, "&Remove Hole");
    } else if (shape) {
        menu.Append(kIdDeleteShape, "&Delete shape");
        menu.Append(kIdCloneShape, "&Clone shape");
    }

    auto* add = new wxMenu;
    add->Append(kIdAddRectangle, "&Rectangle");
    add->Append(kIdAddEllipse, "&Ellipse");
    add->Append(kIdAddPolygon, "&Polygon");
    menu.AppendSubMenu(add, "&Add Shape");

    if (shape && !hole) {
        auto* order = new wxMenu;
        order->Append(kIdBringToFront, "Bring to fron&t");
        order->Append(kIdSendToBack, "Send to bac&k");
        order->Append(kIdBringForward, "Bring &forward");
        order->Append(kIdSendBackward, "Send &backward");
        menu.AppendSubMenu(order, "&Order");
    }
    menu.AppendSeparator();
    AddCommonMenus(menu, true);
    return &menu;
}

void MwgCanvas::OnContextCommand(wxCommandEvent& event) {
    if (running || !GetGuide()) return;
    const int id = event.GetId();
    if (id == kIdProperties)
        ShowProperties(menuPoint_);
    else if (id == kIdAddHole || id == kIdRemoveHole)
        SetHoleRemoved(menuPoint_, id == kIdRemoveHole);
    else
        RunListCommand(id, menuPoint_);
    error.display();
}

void MwgCanvas::RunListCommand(int id, const PointT<double>& point) {
    const KTString path = GetCmdName(GetGuide());
    const int index = GetGuide()->FindShapeIndexAt(point), count = GetGuide()->shapes.size();
    // Inserting, deleting or cloning gives up the undo of the last move. Reordering does not go
    // through here, as FindUnchanged looks for the shape at every place in the list.
    const auto changeList = [&](const char* command, const auto&... arguments) {
        lastMove_ = {};
        wgNodeFrame::Run(Call(path, command, arguments...));
    };
    const auto insert = [&](const char* type) { changeList("insertshape", 1, Verbatim(type), point.x, point.y); };
    const auto order = [&](int place) {
        // Clamping makes a step past either end harmless: among 3 shapes, forward from 1 asks for
        // 0 and gets 1, backward from 3 asks for 4 and gets 3.
        wgNodeFrame::Run(Call(path, "ordershape", index, std::clamp(place, 1, count)));
    };

    switch (id) {
        case kIdAddRectangle: return insert("rectangle");
        case kIdAddEllipse: return insert("ellipse");
        case kIdAddPolygon: return insert("polygon");
    }
    // Adding works on empty ground too, so it is dealt with above; everything below needs a shape
    // at the point.
    if (index == 0) return;
    switch (id) {
        case kIdDeleteShape: return changeList("deleteshape", index);
        case kIdCloneShape:
            changeList("cloneshape", index);
            if (!error) SelectOnly(GetGuide()->shapes[1].get());  // it lies exactly on its original
            return;
        case kIdBringToFront: return order(1);
        case kIdSendToBack: return order(count);
        case kIdBringForward: return order(index - 1);
        case kIdSendBackward: return order(index + 1);
    }
}

void MwgCanvas::OnChar(wxKeyEvent& event) {
    if (running || !GetGuide()) return;
    if (event.GetKeyCode() == WXK_DELETE && !event.HasAnyModifiers())
        wgNodeFrame::Run(GetCmdName(GetGuide()) + ".deletesel");
    else if (event.GetKeyCode() == WXK_CONTROL_C)
        ktExportCB();
    else
        event.Skip();
    error.display();
}

// The dialogs

void MwgCanvas::ShowProperties(const PointT<double>& point) {
    const int index = GetGuide()->FindShapeIndexAt(point);
    if (index == 0)
        EditWaveguide();
    else if (const Hole hole = FindHoleAt(point))
        EditHole(hole, point);
    else if (EditShape(this, *GetGuide(), index))
        AnnounceChange();
}

void MwgCanvas::EditWaveguide() {
    if (EditGeneralGuide(this, *GetGuide(), frame_.GetMaterialFile())) AnnounceChange();
    // Needed after a cancel as well, because EditGeneralGuide selects the shape last chosen in its
    // list either way.
    DrawTempObjects(nullptr, true);
}

void MwgCanvas::SetHoleRemoved(const PointT<double>& point, bool removed) {
    const Hole hole = FindHoleAt(point);
    if (!hole) return;
    MWGHoleOverride change = GetHoleOverride(*hole.fibre, hole.number);
    change.holeremoved = removed;
    if (SetHoleOverride(*hole.fibre, change)) AnnounceChange();
}

void MwgCanvas::EditHole(const Hole& hole, const PointT<double>& point) {
    constexpr int kClearOfTheHole = 16;
    // Hole numbers start at 1 and the layout's array at 0, so hole 1 is holes[0]. The mark is set
    // before the dialog opens and cleared after it, to show which hole is being edited.
    editedHole_ = hole.fibre->placement.ToAbs(hole.fibre->GetLayout().holes[hole.number - 1].centre);
    DrawTempObjects(nullptr, true);
    MWGHoleOverride change = GetHoleOverride(*hole.fibre, hole.number);
    const wxPoint position = ClientToScreen(ToDev(point.x, point.y)) + wxPoint(kClearOfTheHole, kClearOfTheHole);
    // A cancelled dialog stops the evaluation before SetHoleOverride, so the edited copy is simply
    // dropped.
    if (EditHoleOverride(this, position, change, GetGuide()->GetNameSpace()) && SetHoleOverride(*hole.fibre, change))
        AnnounceChange();
    editedHole_.reset();
    DrawTempObjects(nullptr, true);
}
