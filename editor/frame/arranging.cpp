// Aligning the selection, the order of the objects, and the vertices of a polygon.

#include <wx/msgdlg.h>

#include <ranges>

#include "common/commands/statement.h"
#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "editor/constraints/ktconstraints.h"
#include "editor/frame/aligndialog.h"
#include "editor/frame/kteditorframe.h"
#include "editor/history/previewchange.h"
#include "editor/history/runstatement.h"
#include "editor/views/uiappplacedobject.h"

namespace {

using Alignment = ktEditorFrame::Alignment;
using Point = PointT<double>;

constexpr int kAlignmentsPerRow = 4;
constexpr int kFewestVertices = 3;

/// The coordinate that is lined up, given the edges at the left or top and at the right or bottom.
double LineOf(Alignment alignment, double leftOrTop, double rightOrBottom) {
    switch (alignment) {
        case Alignment::kKeep: break;
        case Alignment::kLeftOrTop: return leftOrTop;
        case Alignment::kCentre: return (leftOrTop + rightOrBottom) / 2;
        case Alignment::kRightOrBottom: return rightOrBottom;
    }
    // For kKeep the reference and each object both get 0, so their difference moves nothing along
    // this axis.
    return 0;
}

// Needs at least one view, as the list counts from 1 and the first rectangle starts the union.
RectT<double> BoundsOf(const List<UICObject*>& views) {
    RectT<double> all = views[1]->getBoundingRect();
    for (const UICObject* view : views) ktAccumulateRectBasic(all, view->getBoundingRect());
    return all;
}

int CountClickedVertices() {
    const ktAppPlacedObject* object = GetLastRightClickPrjObject();
    return object ? object->GetNumVertices() : 0;
}

/// From 1. `distance` gets the click, a vertex and the next one, in pixels; of two equally near the first wins.
int FindNearestVertex(const ktAppPlacedObject& polygon, const uiCanvas& canvas, auto distance) {
    const int count = polygon.GetNumVertices();
    const auto pixel = [&](int i) {
        return canvas.getRectTransform().ToDevAccurate(polygon.GetPlacement().ToAbs(polygon.GetVertex(i)));
    };
    const Point click(canvas.getPopupPoint().x, canvas.getPopupPoint().y);
    // The last vertex is followed by the first: with four vertices, i = 4 gives 4 % 4 + 1 = 1. The
    // range must not be empty, so the polygon needs a vertex.
    return std::ranges::min(std::views::iota(1, count + 1), {},
                            [&](int i) { return distance(click, pixel(i), pixel(i % count + 1)); });
}

}  // namespace

void ktEditorFrame::BindArrangingCommands() {
    const auto canAlign = [this] {
        const int whole = canvas_->GetNumSelectedObjects();
        return whole > 1 && whole == canvas_->GetNumPartSelectedObjects();
    };
    // The button repeats the alignment last chosen from the items. The range bound below also
    // holds the menu's own id, which AlignByCommand drops.
    const auto align = [this](int id) { AlignByCommand(id == kCmdAlignButton ? currentAlignment_ : id); };
    const auto chooseAlignment = [this](int item) {
        // Item and command ids run in parallel: the item at offset 2 stands for kCmdAlignLeft + 2.
        // The choice is kept for the button.
        AlignByCommand(currentAlignment_ = kCmdAlignLeft + item - kCmdFirstAlignItem);
    };
    BindCommands(kCmdAlignMenu, kCmdAlignBottomRight, align, canAlign);
    BindCommand(kCmdAlignMore, std::bind_front(&ktEditorFrame::OpenAlignDialog, this), canAlign);
    BindCommands(kCmdFirstAlignItem, kCmdLastAlignItem, chooseAlignment);
    BindCommand(kCmdBlankItem, {}, [] { return false; });

    const auto canOrder = [this] {
        const ktAppPlacedObject* object = GetSingleSelectedObject();
        return object && !dynamic_cast<const ktConstraint*>(object);
    };
    const auto order = [this, canOrder](int id) {
        // Asked again here because the items of the order list are bound without a condition, and
        // the object is dereferenced.
        if (canOrder()) ChangeOrder(id == kCmdOrderButton ? currentOrder_ : id, *GetSingleSelectedObject());
    };
    BindCommands(kCmdOrderMenu, kCmdSendToBack, order, canOrder);
    BindCommands(kCmdFirstOrderItem, kCmdLastOrderItem,
                 [this, order](int item) { order(currentOrder_ = kCmdBringForward + item - kCmdFirstOrderItem); });
    BindCommands(kCmdContextOrderMenu, kCmdSendClickedToBack, [this](int id) {
        if (const ktAppPlacedObject* object = GetLastRightClickPrjObject()) ChangeOrder(id, *object);
    });

    BindCommand(kCmdInsertVertex, std::bind_front(&ktEditorFrame::OnInsertVertex, this),
                [] { return CountClickedVertices() > 0; });
    // Strictly more than three, so that a removal leaves at least a triangle.
    BindCommand(kCmdRemoveVertex, std::bind_front(&ktEditorFrame::OnRemoveVertex, this),
                [] { return CountClickedVertices() > kFewestVertices; });
}

ktAppPlacedObject* ktEditorFrame::GetSingleSelectedObject() const {
    if (canvas_->GetNumPartSelectedObjects() != 1) return nullptr;
    List<UICObject*> selection;
    canvas_->getSelectionList(selection);
    const auto* view = selection.empty() ? nullptr : dynamic_cast<uiAppPlacedObject*>(selection[1]);
    return view ? &view->GetPlacedObject() : nullptr;
}

// Aligning

void ktEditorFrame::AlignByCommand(int id) {
    if (id < kCmdAlignLeft || id > kCmdAlignBottomRight) return;
    // The offset from the button's id is the column plus four times the row: 6 gives 6 % 4 = 2
    // across and 6 / 4 = 1 down. A 0 in either is kKeep.
    const int cell = id - kCmdAlignButton;
    AlignSelection(static_cast<Alignment>(cell % kAlignmentsPerRow), static_cast<Alignment>(cell / kAlignmentsPerRow));
}

void ktEditorFrame::OpenAlignDialog() {
    // The frame can be destroyed while the dialog runs its own event loop, so `alive` is tested
    // before any member is read.
    const wxWeakRef<ktEditorFrame> alive(this);
    ktAlignDialog dialog(this, uiGetDialogPosition());
    if (dialog.DoExecute() == kDialogOk && alive && device_)
        AlignSelection(dialog.GetHorizontalAlignment(), dialog.GetVerticalAlignment());
}

// Moves the objects on trial, and writes statements only if all of them have reached their
// targets. Either way they return to their old places within the batch's block, so that the
// statements and not the trial change the document.
void ktEditorFrame::AlignSelection(Alignment horizontal, Alignment vertical) {
    List<UICObject*> selection;
    canvas_->getSelectionList(selection);
    if (selection.size() < 2 || selection.size() != canvas_->GetNumPartSelectedObjects()) return;

    const auto anchorOf = [&](const RectT<double>& r) {
        return Point(LineOf(horizontal, r.left, r.right), LineOf(vertical, r.top, r.bottom));
    };
    // A focused object is the measure for the others, and its own shift comes to 0. Without a
    // focus the common bounds of the selection are used.
    const UICObject* focus = canvas_->getSelectionFocus();
    const Point reference = anchorOf(focus ? focus->getBoundingRect() : BoundsOf(selection));

    struct Move {
        uiAppObject* view;
        Point from, to;
    };
    std::vector<Move> moves;
    for (UICObject* selected : selection) {
        auto* view = dynamic_cast<uiAppObject*>(selected);
        // An object that cannot move is passed over; it does not count as not arrived, though the
        // common bounds include it.
        if (!view || !view->CanMove()) continue;
        const Point from = view->getPosition(), anchor = anchorOf(view->getBoundingRect());
        // The position need not lie on the line, so the distance between the lines is added to it:
        // reference 10, left edge 4 and position 7 give 13.
        moves.push_back({view, from, {from.x + (reference.x - anchor.x), from.y + (reference.y - anchor.y)}});
        // putBack returns to this place, so it has to be saved before tryOut moves anything.
        view->SaveDragStart();
    }

    const auto hasArrived = [](const Move& move) { return DPointsAreEqual_(move.view->getPosition(), move.to); };
    const auto tryOut = [&] {
        const ktPreviewChange preview;
        for (const Move& move : moves) move.view->Move(move.to);
        // Tested after the last move, so that an object which a later move has displaced counts as
        // not arrived.
        return std::ranges::all_of(moves, hasArrived);
    };
    const auto putBack = [&] {
        // As one change of the document, so that its constraints see no state in between.
        const ktPreviewChange preview;
        const ktChange change(*device_);
        for (const Move& move : moves) move.view->RestoreDragStart();
    };

    // The statements are composed while the objects are where they shall go, and then take them there.
    const bool canAlign = tryOut();
    {
        const ktStatementBatch batch(commandManager_);
        if (canAlign)
            for (const Move& move : moves) move.view->GenerateMoveCommand(move.from);
        putBack();
        for (const Move& move : moves) move.view->ForgetDragStart();
    }
    if (canAlign)
        canvas_->OnUnorderedSelectionChanged();
    else
        wxMessageBox("The selected objects could not be aligned.", "Align", wxOK | wxICON_EXCLAMATION, this);
}

// Order

void ktEditorFrame::ChangeOrder(int id, const ktAppObject& object) {
    const int from = device_->GetObjectIndex(&object);
    if (from < 1) return;
    int to = device_->GetNumObjects();
    if (id == kCmdBringForward || id == kCmdBringClickedForward) to = from + 1;
    if (id == kCmdSendBackward || id == kCmdSendClickedBackward) to = from - 1;
    if (id == kCmdBringToFront || id == kCmdBringClickedToFront) to = device_->GetNumObjects() + 1;
    if (id == kCmdSendToBack || id == kCmdSendClickedToBack) to = 1;
    // With five objects, bringing the fifth to the front gives 6, which clamps to 5 and is
    // dropped; for the third, the statement gets 6 as it stands.
    if (std::clamp(to, 1, device_->GetNumObjects()) == from) return;  // or an undo would have no effect
    ktRunStatement(commandManager_, Call(device_->GetPath(), "changeorder", from, to));
}

// Vertices

void ktEditorFrame::OnInsertVertex() {
    const ktAppPlacedObject& polygon = *GetLastRightClickPrjObject();
    const int edge = FindNearestVertex(polygon, *canvas_, [](const Point& click, const Point& from, const Point& to) {
        return ktGetDistanceFromLine(click, from, to);
    });
    // Vertices are kept in the polygon's own coordinates, so the click is taken back through its
    // placement.
    const Point vertex = polygon.GetPlacement().ToObj(canvas_->getPopupPointUsr());
    // Edge i runs from vertex i to the next, and the new vertex takes the index behind i. With
    // four vertices edge 2 gives 3, and the closing edge 4 gives 1.
    ktRunStatement(commandManager_,
                   Call(polygon.GetPath(), "insertvertex", edge % polygon.GetNumVertices() + 1, vertex.x, vertex.y));
}

void ktEditorFrame::OnRemoveVertex() {
    const ktAppPlacedObject& polygon = *GetLastRightClickPrjObject();
    const int vertex = FindNearestVertex(polygon, *canvas_, [](const Point& click, const Point& corner, const Point&) {
        return ktGetDistance(click, corner);
    });
    ktRunStatement(commandManager_, Call(polygon.GetPath(), "removevertex", vertex));
}
