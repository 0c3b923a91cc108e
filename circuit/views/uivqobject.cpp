/*
 * Gives the views of circuit objects their common behaviour: keeping to the right layer, building
 * the context menu and running property sheets. A sheet works on copies of the model; their
 * differences become a script, which runs as a statement once sheet and copies are gone. Since
 * that may destroy the view or its canvas, both are held by weak references and tested before
 * further use.
 */
#include "circuit/views/uivqobject.h"

#include <wx/menu.h>
#include <wx/weakref.h>

#include "circuit/blocks/vqbbdevice.h"
#include "circuit/views/sheetcopies.h"
#include "common/geometry/rectangles.h"
#include "editor/frame/kteditorframe.h"
#include "editor/sheets/runsheet.h"
#include "ui/canvas/contextmenu.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"
#include "ui/sheets/propertysheet.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// Where the object's view goes among those of the layer, which stand in the order of the circuit's list.
int FindPlaceIn(const uiLayer& layer, const VqObject& object) {
    const VqDevice& circuit = *object.GetCircuit();
    const int index = circuit.GetObjectIndex(&object);
    // Layers count from 1. If the views there have the indices 2, 5 and 9, an object with index 7
    // goes to place 3, and one with index 11 to place 4, behind the last. Views of other kinds of
    // objects are passed over.
    for (int i = 1; i <= layer.getNumObjects(); ++i) {
        const auto* other = dynamic_cast<const ktAppPlacedObject*>(layer.getObject(i)->getPrjObject());
        if (other && circuit.GetObjectIndex(other) > index) return i;
    }
    return layer.getNumObjects() + 1;
}

}  // namespace

VqObject& uiVqObject::GetObject() const {
    return static_cast<VqObject&>(GetPlacedObject());
}

bool uiVqObject::IsReadOnly() const {
    // An object without a circuit, or in one that is no building block, fails the cast and can be
    // edited.
    const auto* block = dynamic_cast<const VqBBDevice*>(GetObject().GetCircuit());
    return block && block->IsReferenced();
}

bool uiVqObject::Contains(const PointT<double>& point) const {
    return GetObject().ContainsPoint(point);
}

// Its layer

void uiVqObject::OnEvent(ktEvent& event, int datum) {
    // Only a view that stands directly on the canvas changes layer by itself; one with a parent
    // view stays with that parent.
    if (event.id == KTEVT_CHANGED && GetCanvas() && GetEditorFrame() && !getParentUi()) FollowToLayer();
    uiAppPlacedObject::OnEvent(event, datum);
}

void uiVqObject::FollowToLayer() {
    uiCanvas& canvas = *GetCanvas();
    const int wanted = GetEditorFrame()->GetCanvasLayerForObject(GetObject());
    // A layer number out of range leaves the view where it is, and so does the layer that holds it
    // already.
    if (wanted < 1 || wanted > canvas.getNumLayers() || canvas.getLayer(wanted).Holds(this)) return;

    // The selection is given up while the view is still on the canvas, and listeners are told, so
    // that it does not go on naming a detached view.
    if (IsSelected()) {
        canvas.UnselectAll();
        canvas.OnUnorderedSelectionChanged();
    }
    canvas.DetachObject(this);
    uiLayer& layer = canvas.getLayer(wanted);
    layer.ReinsertObject(this, FindPlaceIn(layer, GetObject()), true);
}

// Its menu

wxMenu* uiVqObject::GetRightClickMenu(const PointT<double>& point) {
    // Stored first, because NewContextMenu may choose its entries by what lies under this point.
    msRightClickPosition = GetMenuPosition(point);
    std::unique_ptr<wxMenu> menu = NewContextMenu();
    // Relies on NewContextMenu never answering null or an empty menu.
    menu->FindItemByPosition(0)->Enable(false);  // the title, which would look like a command
    if (ktEditorFrame* frame = GetEditorFrame()) {
        const wxMenuItemList& items = menu->GetMenuItems();
        // Entries of a subclass may end with a separator already; a second one would leave a
        // double line.
        if (!items.empty() && !items.GetLast()->GetData()->IsSeparator()) menu->AppendSeparator();
        frame->AppendCanvasMenus(*menu);
    }
    return uiKeepContextMenu(std::move(menu));
}

std::unique_ptr<wxMenu> uiVqObject::NewPropertiesMenu(const KTString& title) {
    auto menu = std::make_unique<wxMenu>(ToWx(Capitalize(title)));
    menu->Append(uiCanvas::kPropertiesId, "&Properties...");
    return menu;
}

std::unique_ptr<wxMenu> uiVqObject::NewContextMenu() {
    std::unique_ptr<wxMenu> menu = NewPropertiesMenu(GetObject().GetTypeName());
    AddContextMenuItems(*menu);
    return menu;
}

// Its sheets

void uiVqObject::OnEditProperties() {
    // The statement may delete this view, so OnEdited is called only if the reference still holds.
    const wxWeakRef<UICObject> self(this);
    EditThroughCopies(
        [this](wxWindow* parent, const wxPoint& position, VqSheetCopies& copies) {
            return CreatePropertyEditor(parent, position, copies.Of(GetObject()));
        },
        [this](VqSheetCopies& copies) -> KTString {
            const KTString refusal = FindRefusal(copies.Of(GetObject()));
            if (refusal.Empty()) return copies.GetChangeScript(GetObject());
            // A refusal is reported through the error text, and the empty script means that
            // nothing runs.
            error.set("%s", refusal.Chars());
            return "";
        },
        [this](VqSheetCopies& copies) { OnCopyAccepted(copies.Of(GetObject())); });
    if (self) OnEdited();
}

void uiVqObject::EditThroughCopies(const SheetMaker& makeSheet, const ScriptMaker& makeScript,
                                   const std::function<void(VqSheetCopies&)>& onAccepted) {
    if (!GetCanvas()) return;
    const wxWeakRef<uiCanvas> canvas(GetCanvas());
    const wxWeakRef<UICObject> self(this);
    // Asked now, since the view may no longer exist when the answer is needed.
    const bool readOnly = IsReadOnly();

    KTString script = "";
    {
        // The copies go first: a statement that fails replaces the circuit that is their parent.
        VqSheetCopies copies;
        // Declared after the copies and so destroyed before them, as the sheet edits objects that
        // they own.
        const std::unique_ptr<ktPropertyEditor> sheet = makeSheet(canvas->GetParent(), uiGetDialogPosition(), copies);
        // Guards the callbacks, which may use the view: they are skipped if it vanished while the
        // sheet was open, or if it is read-only.
        const auto isEditing = [&] { return self && !readOnly; };
        script = ktRunSheet(
            *sheet, GetObject(), [&] { return isEditing() ? makeScript(copies) : ""; }, readOnly);
        // Comes before the statement, while the copies still exist, and not when the user gave up
        // the changes.
        if (isEditing() && !sheet->AreChangesGivenUp()) onAccepted(copies);
    }
    if (self && !script.Empty()) RunStatement(script);
    // The canvas can outlive the view, so it gets the focus back even if the view is gone.
    if (canvas) canvas->SetFocus();
}

// uiVqAttachment

RectT<double> uiVqAttachment::getLocalInvalidateRect() const {
    constexpr double kMargin = 0.1;
    // The edges are put in order first, so that growing moves each of them outwards.
    RectT<double> rect = ktGetNormalRect(GetObject().GetBoundingRect());
    ktGrowRect(rect, kMargin);
    return rect;
}

RectT<double> uiVqAttachment::getInvalidateRect() const {
    return ktGetPlacedRect(getLocalInvalidateRect(), GetObject().GetPlacement());
}
